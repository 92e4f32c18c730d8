/*
 * Makes the moving body of a ragdoll bone from a ready shape, switches its collisions on and off
 * and reports its capsule in world space. Switching works through the collision filter info alone,
 * so the body stays in the world meanwhile.
 */
#include "runtime/bodysim/RigidBodyRagdollBone.h"

#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/Convert.h"

X_RigidBodyRagdollBone::X_RigidBodyRagdollBone(float mass, float restitution, float friction,
                                               float inertiaScale,
                                               const std::shared_ptr<const hkShape>& shape,
                                               X_RagdollInstance* ragdoll)
    : m_ragdoll(ragdoll) {
    hkRigidBodyInfo info;
    info.shape = shape;
    info.mass = mass;
    info.inertiaScale = inertiaScale;
    info.restitution = restitution;
    info.friction = friction;
    info.collisionFilterInfo = X_CollisionLayers::RagdollBone;
    // Bones that hang on each other always shake each other a little.
    info.restingSpeed = 0.4f;
    info.restingTurn = 2;
    setEntity(info);
}

X_RigidBodyRagdollBone::~X_RigidBodyRagdollBone() {
    // Comes before clearing the list, as portals may still edit it while the bone leaves.
    removeFromWorld();
    clearOverlaps(m_overlappingPortals);
}

bool X_RigidBodyRagdollBone::collisionsEnabled() const {
    // Compares the whole value instead of testing a bit, which fits the two values that
    // enableCollisions can set.
    return getCollisionMask() == X_CollisionLayers::RagdollBone;
}

void X_RigidBodyRagdollBone::enableCollisions(bool enable) {
    m_entity->setCollisionFilterInfo(enable ? X_CollisionLayers::RagdollBone : X_CollisionLayers::Nothing);
}

void X_RigidBodyRagdollBone::getCapsuleExtent(M_Vector3& start, M_Vector3& end, float& radius) const {
    // The answer for other shapes: both ends at the body's origin, with radius 0.
    start = end = getDisplayToWorldTranslation();
    radius = 0;
    if (isGeometric()) return;
    // The cast is valid because isGeometric() returns false only for a capsule shape.
    const auto& capsule = static_cast<const hkCapsuleShape&>(*m_entity->getShape());
    // The capsule is stored in the body's own space, so both ends go through its transform. The
    // radius needs none, as rotation and translation keep lengths.
    start = X_Convert::toMVector3(m_entity->getTransform().transform(capsule.getStart()));
    end = X_Convert::toMVector3(m_entity->getTransform().transform(capsule.getEnd()));
    radius = capsule.getRadius();
}
