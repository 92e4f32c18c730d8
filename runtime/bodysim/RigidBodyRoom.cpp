/*
 * Makes the fixed body of a room from the tree of its geometry and finds the surface material
 * where a ray hit it.
 */
#include "runtime/bodysim/RigidBodyRoom.h"

#include "bedrock/Memory.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/HavokGeometry.h"

X_RigidBodyRoom* X_RigidBodyRoom::allocateRigidBodyRoom(X_HavokGeometry* geometry,
                                                        const M_Matrix4x3& roomToWorld) {
    return R_new<X_RigidBodyRoom>(geometry, roomToWorld);
}

X_RigidBodyRoom::X_RigidBodyRoom(X_HavokGeometry* geometry, const M_Matrix4x3& roomToWorld) {
    // The tree must exist before shareBVTree is called below; one that is already there is used
    // again.
    if (!geometry->accessBVTree()) geometry->calculateMoppAndBuildBVTree();
    hkRigidBodyInfo info;
    info.shape = geometry->shareBVTree();
    // The place is set before the body is made, because addToWorld does not move a fixed body.
    X_Convert::toHTransform(info.transform, roomToWorld);
    info.motion = hkMotion::Fixed;
    info.collisionFilterInfo = geometry->getCollisionMask();
    setEntity(info);
}

void X_RigidBodyRoom::extractCollisionDetails(int& surfaceMaterial, const X_HavokGeometry*& geometry,
                                              const X_LineSegment&, const hkShape::hkRayResults& hit,
                                              const hkCollidable*) const {
    geometry = getGeometry(0);
    // Without a material table or a triangle, surfaceMaterial keeps the caller's value, though
    // geometry is set regardless. A hit on triangle 5 reads materials[5].
    if (const unsigned char* materials = geometry->getSurfaceMaterialIndices();
        materials && hit.triangle >= 0)
        surfaceMaterial = materials[hit.triangle];
}
