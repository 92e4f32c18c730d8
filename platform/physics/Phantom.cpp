#include "platform/physics/Phantom.h"

#include "platform/physics/Simulation.h"

hkPhantom::hkPhantom(std::shared_ptr<const hkShape> shape, const hkTransform& transform, unsigned filterInfo,
                     hkPhantomListener* listener)
    : hkCollidable(std::move(shape), filterInfo, true), m_transform(transform), m_listener(listener) {}

hkPhantom::~hkPhantom() {
    if (getWorld()) getWorld()->remove(*this);
}

void hkPhantom::setTransform(const hkTransform& transform) {
    if (!transform.isFinite()) {
        refuse("A phantom cannot be placed", "Its transform is not finite");
        return;
    }
    m_transform = transform;
    if (getWorld() && getShape())
        setAabb(getShape()->getAabb(transform, getWorld()->getCollisionTolerance()));
}

void hkPhantom::setAabb(const hkAabb& box) {
    if (!getWorld()) return;
    hkWorld::Simulation& simulation = *getWorld()->m_simulation;
    simulation.boxes.setAabb(m_proxy, toBullet(box.min), toBullet(box.max), nullptr);
    simulation.updateOverlaps(*this);
}

void hkPhantom::meet(hkCollidable& a, hkCollidable& b) {
    const auto enter = [](hkCollidable& whose, hkCollidable& other) {
        if (!whose.isPhantom()) return;
        auto& phantom = static_cast<hkPhantom&>(whose);
        phantom.m_overlaps.push_back(&other);
        other.m_overlappedBy.push_back(&phantom);
    };
    enter(a, b);
    enter(b, a);
    for (auto [whose, other] : {std::pair(&a, &b), std::pair(&b, &a)})
        if (hkPhantomListener* listener =
                whose->isPhantom() ? static_cast<hkPhantom*>(whose)->m_listener : nullptr)
            listener->overlapAdded(*other);
}

void hkPhantom::part(hkCollidable& a, hkCollidable& b) {
    const auto leave = [](hkCollidable& whose, hkCollidable& other) {
        if (!whose.isPhantom()) return;
        auto& phantom = static_cast<hkPhantom&>(whose);
        std::erase(phantom.m_overlaps, &other);
        std::erase(other.m_overlappedBy, &phantom);
    };
    leave(a, b);
    leave(b, a);
    for (auto [whose, other] : {std::pair(&a, &b), std::pair(&b, &a)})
        if (hkPhantomListener* listener =
                whose->isPhantom() ? static_cast<hkPhantom*>(whose)->m_listener : nullptr)
            listener->overlapRemoved(*other);
}
