#pragma once

#include "runtime/bodysim/RigidBodyEntity.h"

// The walls and floors of a room. They never move.
class X_RigidBodyRoom final : public X_RigidBodyEntity {
public:
    // The geometry belongs to the body from then on, and gets its tree if it has none yet.
    static X_RigidBodyRoom* allocateRigidBodyRoom(X_HavokGeometry* geometry, const M_Matrix4x3& roomToWorld);

    X_RigidBodyRoom(X_HavokGeometry* geometry, const M_Matrix4x3& roomToWorld);
    ~X_RigidBodyRoom() override { removeFromWorld(); }

    X_RigidBodyType::Type getType() const override { return X_RigidBodyType::Room; }
    bool isGeometric() const override { return true; }
    bool isDynamic() const override { return false; }
    void extractCollisionDetails(int& surfaceMaterial, const X_HavokGeometry*& geometry,
                                 const X_LineSegment& segment, const hkShape::hkRayResults& hit,
                                 const hkCollidable* collidable) const override;
};
