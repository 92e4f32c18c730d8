/*
 * Replaces the caller's list with the bodies whose boxes meet a cube, filtered by layer. The
 * radius is half an edge, so with radius 2 a body near a corner may be over 3 away.
 */
#include "runtime/bodysim/RigidBodyCollector.h"

#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/RigidBody.h"

void X_RigidBodyCollector::collect(std::vector<X_RigidBody*>& bodies, const M_Vector3& centre, float radius,
                                   unsigned mask, const X_RigidBody* ignore) {
    const hkVector4 middle(centre.x, centre.y, centre.z), reach(radius, radius, radius);
    X_PhysicalSimulation::requireWorld().queryAabb({middle - reach, middle + reach}, m_found);
    bodies.clear();
    for (const hkCollidable* collidable : m_found)
        if (X_RigidBody* body = X_RigidBody::get(*collidable);
            body && body != ignore && (collidable->getCollisionFilterInfo() & mask))
            bodies.push_back(body);
}
