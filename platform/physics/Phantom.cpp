/*
 * Keeps a phantom's box up to date in the simulation and records which collidables overlap it.
 * Each overlap stands in two lists, the phantom's m_overlaps and the other's m_overlappedBy, which
 * meet and part change together before they tell a listener.
 */
#include "platform/physics/Phantom.h"

#include "platform/physics/Simulation.h"

#include <algorithm>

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
    // The transform is kept outside a world too, but there is a box to set only within one.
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
    // Both sides are recorded before the first listener hears of it, because a listener may move
    // or remove either collidable at once.
    enter(a, b);
    enter(b, a);
    tell(a, b, true);
    tell(b, a, true);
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
    tell(a, b, false);
    tell(b, a, false);
}

void hkPhantom::tell(hkCollidable& whose, hkCollidable& other, bool overlaps) {
    if (!whose.isPhantom()) return;
    const auto& phantom = static_cast<hkPhantom&>(whose);
    // Whoever heard of it first may have moved one of the two.
    const auto& known = phantom.m_overlaps;
    // If the list no longer agrees with the news, an earlier listener has undone it and nothing is
    // told. The search runs from the back, where a newcomer has just been added.
    if (!phantom.m_listener || (std::find(known.rbegin(), known.rend(), &other) != known.rend()) != overlaps)
        return;
    if (overlaps)
        phantom.m_listener->overlapAdded(other);
    else
        phantom.m_listener->overlapRemoved(other);
}
