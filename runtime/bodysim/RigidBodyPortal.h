#pragma once

#include "runtime/bodysim/RigidBodyPhantom.h"

class X_RuntimePortalBase;

// The opening between two rooms. It knows who stands in it, and they know the portals that they stand in.
class X_RigidBodyPortal final : public X_RigidBodyPhantom {
public:
    // The polygon lies in the world, and becomes a thin hull along the normal.
    X_RigidBodyPortal(const std::vector<M_Vector3>& polygon, const M_Vector3& normal,
                      X_RuntimePortalBase* runtimePortal);
    ~X_RigidBodyPortal() override;

    X_RigidBodyType::Type getType() const override { return X_RigidBodyType::Portal; }
    bool isGeometric() const override { return true; }

    // Of the hull of the corners.
    static void calculatePlaneEquations(hkArray<hkVector4>& planes, const hkArray<hkVector4>& vertices);

    X_RuntimePortalBase* getRuntimePortalBaseBack() const { return m_runtimePortal; }
    const std::vector<X_RigidBody*>& getOverlappingRigidBodies() const { return m_overlappingBodies; }
    void addOverlappingRigidBody(X_RigidBody* body) override;
    void removeOverlappingRigidBody(X_RigidBody* body) override;

private:
    X_RuntimePortalBase* m_runtimePortal;
    std::vector<X_RigidBody*> m_overlappingBodies;
};
