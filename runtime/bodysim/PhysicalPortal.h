#pragma once

#include "outside/maths/Vector3.h"

#include <memory>
#include <vector>

class X_RigidBodyPortal;
class X_RuntimePortalBase;

// What the game holds of a portal. It is in the world while it is constructed.
class X_PhysicalPortal {
public:
    X_PhysicalPortal();
    ~X_PhysicalPortal();

    void construct(const std::vector<M_Vector3>& polygon, const M_Vector3& normal,
                   X_RuntimePortalBase* runtimePortal);
    void destruct();
    bool isConstructed() const { return m_body != nullptr; }
    X_RigidBodyPortal* getRigidBody() const { return m_body.get(); }

private:
    std::unique_ptr<X_RigidBodyPortal> m_body;
};
