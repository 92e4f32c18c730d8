/*
 * Moves a ball through the room in short steps and pushes it off the walls after each one, which
 * makes it slide along them. A second, smaller ball follows at the same centre and ends the move
 * where the walls leave no room. Both balls are added, removed and masked together.
 */
#include "runtime/bodysim/PhysicalCamera.h"

#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/RigidBodyCamera.h"

#include <algorithm>

namespace {

constexpr float PointRadius = 0.05f;
constexpr unsigned Walls = X_CollisionLayers::RoomGeneric;
constexpr int MaximumPushes = 4; // after a step: a corner needs one for each wall

} // namespace

// The pushes keep a gap of the tolerance around the ball, so the ball itself is smaller by that
// much: radius 0.3 with tolerance 0.1 gives a ball of 0.2. The simulation must exist before a
// camera is made.
X_PhysicalCamera::X_PhysicalCamera(float radius)
    : m_body(std::make_unique<X_RigidBodyCamera>(
          std::max(0.0f, radius - X_PhysicalSimulation::getInstance()->getTolerance()))),
      m_point(std::make_unique<X_RigidBodyCamera>(PointRadius)) {}

X_PhysicalCamera::~X_PhysicalCamera() = default;

void X_PhysicalCamera::addToSimulation() {
    m_body->addToWorld({});
    m_point->addToWorld({});
}

void X_PhysicalCamera::removeFromSimulation() {
    m_body->removeFromWorld();
    m_point->removeFromWorld();
}

void X_PhysicalCamera::setCollisionMask(bool collides) {
    m_body->setCollisionMask(collides);
    m_point->setCollisionMask(collides);
}

M_Vector3 X_PhysicalCamera::moveAlong(const M_Vector3& from, const M_Vector3& to) {
    // Steps so short that walls push the ball back to where it came from.
    const float length = (to - from).length();
    // A way of 0.12 gives 2 + 1 = 3 steps of 0.04. A way of no length still gets one step, so the
    // ball is pushed off walls even when it stands still. The limit keeps the conversion to int in
    // range.
    const int steps = static_cast<int>(std::min(10000.0f, length / PointRadius)) + 1;
    hkVector4 position, step;
    X_Convert::toHVector4(position, from);
    X_Convert::toHVector4(step, (to - from) / static_cast<float>(steps));
    for (int i = 0; i < steps; ++i) {
        // Starts from the pushed position, not from the straight line, so the move may end beside
        // its target.
        hkVector4 next = position + step;
        for (int pushes = 0; pushes < MaximumPushes && pushAwayFromClosestCollision(next, Walls);) ++pushes;
        // Walls that leave no room for the ball push it into each other. Its centre must stay out of them.
        m_point->setTransform({{}, next});
        // The position is still that of the step before, and that is what gets returned.
        if (m_point->isPenetrating(Walls, nullptr)) break;
        position = next;
    }
    return X_Convert::toMVector3(position);
}

bool X_PhysicalCamera::pushAwayFromClosestCollision(hkVector4& position, unsigned mask) {
    m_body->setTransform({{}, position});
    int closest;
    const auto& collisions = m_body->getCollisionDetails(closest, mask, nullptr);
    const float tolerance = X_PhysicalSimulation::getInstance()->getTolerance();
    // The small slack ends the pushing once rounding leaves the ball a hair short of the full
    // tolerance.
    if (closest < 0 || collisions[closest].distance >= tolerance - 0.001f) return false;
    const X_OverlapClosestPointsDetails& collision = collisions[closest];
    hkVector4 normal = collision.points[collision.closest].separatingNormal;
    // The fourth component holds the contact's distance, which must not get into the position.
    normal.w = 0;
    // With tolerance 0.1, a distance of 0.04 moves the ball by 0.06, and a penetration of -0.02 by
    // 0.12.
    position += normal * (tolerance - collision.distance);
    return true;
}
