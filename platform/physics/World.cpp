/*
 * Moves bodies, phantoms and joints into and out of a world and hands steps and queries on to its
 * Simulation. The m_world pointer of each object says where it belongs: add sets it, remove clears
 * it and does nothing if it names another world. Callbacks from queries get collidables whose
 * boxes matched, not exact hits on shapes.
 */
#include "platform/physics/World.h"

#include "platform/physics/Simulation.h"

hkWorld::hkWorld(const hkWorldInfo& info) : m_info(info), m_simulation(std::make_unique<Simulation>(*this)) {}

// Joints go first, taken from the back because remove shortens their list. The collidables are
// copied out before the first one leaves, so the walk over the boxes is already over. Phantoms
// leave before bodies.
hkWorld::~hkWorld() {
    while (!m_simulation->joints.empty()) remove(*m_simulation->joints.back());
    hkArray<hkCollidable*> left; // also those whose boxes no query can find any more
    m_simulation->boxes.forEach([&](Broadphase::Proxy& proxy) { left.push_back(proxy.collidable); });
    for (hkCollidable* collidable : left)
        if (collidable->isPhantom()) remove(static_cast<hkPhantom&>(*collidable));
    for (hkCollidable* collidable : left)
        if (!collidable->isPhantom()) remove(static_cast<hkRigidBody&>(*collidable));
}

void hkWorld::step(float seconds) {
    // Written as a negation so that NaN is caught too. Zero returns silently; negative, NaN and
    // infinite times are refused.
    if (!(seconds > 0) || !std::isfinite(seconds)) {
        if (seconds != 0) refuse("A world cannot step", "The time is negative or not finite");
        return;
    }
    m_simulation->step(seconds);
}

void hkWorld::add(hkRigidBody& body) {
    // Also true for this same world: the body is then taken out and put back, and loses its
    // constraints.
    if (body.m_world) body.m_world->remove(body);
    body.m_world = this;
    m_simulation->attach(body);
}

void hkWorld::remove(hkRigidBody& body) {
    if (body.m_world != this) return;
    auto& joints = m_simulation->joints;
    // Runs backwards because remove erases entry i: what moves down into its place was already
    // looked at.
    for (std::size_t i = joints.size(); i-- > 0;)
        if (joints[i]->joins(body)) remove(*joints[i]);
    m_simulation->detach(body);
    body.m_world = nullptr;
    m_simulation->clearOverlaps(body); // last, because whoever hears of it may change anything
}

void hkWorld::add(hkPhantom& phantom) {
    if (phantom.m_world) phantom.m_world->remove(phantom);
    phantom.m_world = this;
    m_simulation->attach(phantom);
}

void hkWorld::remove(hkPhantom& phantom) {
    if (phantom.m_world != this) return;
    m_simulation->detach(phantom);
    phantom.m_world = nullptr;
    m_simulation->clearOverlaps(phantom);
}

void hkWorld::add(hkRagdollConstraint& constraint) {
    // Unlike a body, a constraint is not moved over from another world; it stays where it is.
    if (constraint.m_world) return;
    constraint.m_world = this;
    m_simulation->joints.push_back(&constraint);
    m_simulation->addConstraint(constraint.m_joint.get(), true);
}

void hkWorld::remove(hkRagdollConstraint& constraint) {
    if (constraint.m_world != this) return;
    m_simulation->removeConstraint(constraint.m_joint.get());
    std::erase(m_simulation->joints, &constraint);
    constraint.m_world = nullptr;
}

void hkWorld::queryAabb(const hkAabb& box, hkArray<hkCollidable*>& found) const {
    found.clear();
    m_simulation->boxes.queryAabb(box, [&](Broadphase::Proxy& proxy) { found.push_back(proxy.collidable); });
}

void hkWorld::castRay(const hkVector4& from, const hkVector4& to, hkPrimitiveCastCallback& callback) const {
    // After a refusal the callback is never asked, so its results stay as the caller set them.
    if (!from.isFinite3() || !to.isFinite3()) {
        refuse("A ray cannot be cast", "Its ends are not finite");
        return;
    }
    m_simulation->boxes.castRay(toBullet(from), toBullet(to), true, [&](Broadphase::Proxy& proxy) {
        return callback.addPrimitive(*proxy.collidable);
    });
}

void hkWorld::setContactOverflowListener(hkContactOverflowListener* listener, int maximumPointCount) {
    m_simulation->overflowListener = listener;
    m_simulation->maximumPointCount = maximumPointCount;
}

const hkStepTimes& hkWorld::getStepTimes() const { return m_simulation->times; }
void hkWorld::resetStepTimes() { m_simulation->times = {}; }

hkWorld::Restoring::Restoring(hkWorld* world) : m_world(world) {
    // A count and not a flag, so that such scopes may nest. The world must outlive them.
    if (m_world) ++m_world->m_simulation->restorings;
}
hkWorld::Restoring::~Restoring() {
    if (m_world) --m_world->m_simulation->restorings;
}
