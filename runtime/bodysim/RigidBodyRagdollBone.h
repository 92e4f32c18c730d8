/*
 * Declares the dynamic body of a single ragdoll bone, which points back to its ragdoll and lists
 * the portals it overlaps. The shape passed in decides how it behaves as geometry, while its layer
 * can be switched at run time to stop collisions.
 */
#pragma once

#include "runtime/bodysim/RigidBodyEntity.h"

class X_RagdollInstance;

class X_RigidBodyRagdollBone final : public X_RigidBodyEntity {
public:
    X_RigidBodyRagdollBone(float mass, float restitution, float friction, float inertiaScale,
                           const std::shared_ptr<const hkShape>& shape, X_RagdollInstance* ragdoll);
    ~X_RigidBodyRagdollBone() override;

    X_RigidBodyType::Type getType() const override { return X_RigidBodyType::RagdollBone; }
    // Follows from the shape: a capsule gives false, and getCapsuleExtent relies on that before it
    // casts.
    bool isGeometric() const override { return m_entity->getShape()->getType() != hkShape::Type::Capsule; }
    bool isDynamic() const override { return true; }

    X_RagdollInstance* getRagdoll() const { return m_ragdoll; }
    bool collisionsEnabled() const;
    void enableCollisions(bool enable);
    void disableCollisions() { enableCollisions(false); }
    // Of the axis in the world; a point for a bone that is no capsule.
    void getCapsuleExtent(M_Vector3& start, M_Vector3& end, float& radius) const;
    hkRigidBody& getEntity() { return *m_entity; } // for joints

    const std::vector<X_RigidBody*>& getOverlappingPortals() const { return m_overlappingPortals; }
    // Called by X_RigidBodyPortal when the bone enters; the matching remove follows when it
    // leaves.
    void addOverlappingPortal(X_RigidBody* portal) { addOverlap(m_overlappingPortals, portal); }
    void removeOverlappingPortal(X_RigidBody* portal) { removeOverlap(m_overlappingPortals, portal); }

private:
    // Not freed by the bone.
    X_RagdollInstance* m_ragdoll;
    std::vector<X_RigidBody*> m_overlappingPortals;
};
