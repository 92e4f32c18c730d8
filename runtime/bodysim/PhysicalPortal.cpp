/*
 * Owns the rigid body of a portal: construct() replaces an earlier one and adds the new one to the
 * world.
 */
#include "runtime/bodysim/PhysicalPortal.h"

#include "runtime/bodysim/RigidBodyPortal.h"

// Defined here because the unique_ptr needs the complete body type, which the header only
// declares.
X_PhysicalPortal::X_PhysicalPortal() = default;
X_PhysicalPortal::~X_PhysicalPortal() = default;

void X_PhysicalPortal::construct(const std::vector<M_Vector3>& polygon, const M_Vector3& normal,
                                 X_RuntimePortalBase* runtimePortal) {
    destruct();
    m_body = std::make_unique<X_RigidBodyPortal>(polygon, normal, runtimePortal);
    m_body->addToWorld({});
}

void X_PhysicalPortal::destruct() { m_body.reset(); }
