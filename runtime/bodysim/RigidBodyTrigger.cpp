/*
 * Makes the bodies of triggers: phantoms with a sphere of a given radius, with convex shapes built
 * from geometries, or with the shape of another trigger. The static functions only allocate; the
 * constructors obtain a shape and pass it to setPhantom together with a collision mask.
 */
#include "runtime/bodysim/RigidBodyTrigger.h"

#include "bedrock/Memory.h"
#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/HavokHelpers.h"

X_RigidBodyTrigger* X_RigidBodyTrigger::allocateRigidBodyTrigger(float radius) {
    const R_MemoryScope scope("Physical Simulation");
    return R_new<X_RigidBodyTrigger>(radius);
}
X_RigidBodyTrigger*
X_RigidBodyTrigger::allocateRigidBodyTrigger(const std::vector<X_HavokGeometry*>& geometries) {
    return R_new<X_RigidBodyTrigger>(geometries);
}
X_RigidBodyTrigger* X_RigidBodyTrigger::allocateRigidBodyTrigger(const X_RigidBodyTrigger& source) {
    return R_new<X_RigidBodyTrigger>(source);
}

X_RigidBodyTrigger::X_RigidBodyTrigger(float radius) : m_isGeometric(false) {
    setPhantom(std::make_shared<hkSphereShape>(radius), X_CollisionLayers::Trigger);
}

X_RigidBodyTrigger::X_RigidBodyTrigger(const std::vector<X_HavokGeometry*>& geometries)
    : m_isGeometric(true) {
    setPhantom(X_HavokHelpers::createConvexShapes(geometries, "<unknown geometric trigger>"),
               X_CollisionLayers::Trigger);
}

X_RigidBodyTrigger::X_RigidBodyTrigger(const X_RigidBodyTrigger& source)
    : m_isGeometric(source.m_isGeometric) {
    // The mask comes from the source, not from the constant that the other constructors use, so
    // both bodies start with the same one.
    setPhantom(source.m_phantom->shareShape(), source.getCollisionMask());
    shareGeometries(source);
}
