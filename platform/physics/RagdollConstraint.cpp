#include "platform/physics/RagdollConstraint.h"

#include "platform/physics/Form.h"
#include "platform/physics/World.h"

#include <cmath>

namespace {

// The share of their turning against each other that the two bodies of a joint lose in a second, while it is
// small. Without any, who has fallen keeps swaying.
constexpr btScalar Friction = 4;

} // namespace

hkRagdollConstraint::hkRagdollConstraint(hkRigidBody& parent, hkRigidBody& child,
                                         const hkRagdollLimits& limits)
    : m_parent(&parent), m_child(&child) {
    // Bullet bends as far to one side as to the other, so the parent's frame is turned into the middle.
    const btScalar middle = (limits.minimumBend + limits.maximumBend) / 2;
    const btTransform turned(btQuaternion(btVector3(0, 1, 0), middle));
    auto joint = std::make_unique<btConeTwistConstraint>(
        *parent.m_body, *child.m_body,
        toBullet(parent.m_form->centre.inverse() * limits.parentFrame) * turned,
        toBullet(child.m_form->centre.inverse() * limits.childFrame));
    joint->setLimit(limits.coneAngle, (limits.maximumBend - limits.minimumBend) / 2, limits.twistAngle);
    // Limbs are light against the body that they hang on, and would come off when it lands.
    for (int axis = 0; axis < 3; ++axis) joint->setParam(BT_CONSTRAINT_ERP, 0.6f, axis);
    joint->setOverrideNumSolverIterations(50);
    m_joint = std::move(joint);
}

hkRagdollConstraint::~hkRagdollConstraint() {
    if (m_world) m_world->remove(*this);
}

void hkRagdollConstraint::prepare(float seconds) {
    btRigidBody &parent = m_joint->getRigidBodyA(), &child = m_joint->getRigidBodyB();
    // Bullet wakes what hangs on a body that moves, but not on a keyframed one.
    if (parent.isKinematicObject() && parent.isActive()) child.activate();
    if (child.isKinematicObject() && child.isActive()) parent.activate();
    if (!parent.isActive() || !child.isActive()) return;
    const btMatrix3x3 yielding = parent.getInvInertiaTensorWorld() + child.getInvInertiaTensorWorld();
    if (!std::isnormal(yielding.determinant())) return; // nothing turns them, and nothing need stop them
    const btScalar share = Friction * seconds / (1 + Friction * seconds);
    const btVector3 impulse =
        yielding.inverse() * (parent.getAngularVelocity() - child.getAngularVelocity()) * share;
    parent.applyTorqueImpulse(-impulse);
    child.applyTorqueImpulse(impulse);
}
