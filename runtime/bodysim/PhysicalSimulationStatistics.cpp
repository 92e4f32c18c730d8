/*
 * Adds a body's numbers to the static or dynamic counts when it comes, and subtracts them when it
 * goes.
 */
#include "runtime/bodysim/PhysicalSimulationStatistics.h"

#include "runtime/bodysim/RigidBody.h"

std::unique_ptr<X_PhysicalSimulationStatistics> X_PhysicalSimulationStatistics::sm_pInstance;

void X_PhysicalSimulationStatistics::setup() {
    sm_pInstance = std::make_unique<X_PhysicalSimulationStatistics>();
}

void X_PhysicalSimulationStatistics::cleanup() { sm_pInstance.reset(); }

void X_PhysicalSimulationStatistics::count(const X_RigidBody* body, int sign) {
    // Without a world nothing is counted.
    if (!sm_pInstance) return;
    // A body must be as dynamic when it goes as when it came, or both counts drift.
    Counts& counts = body->isDynamic() ? sm_pInstance->m_dynamic : sm_pInstance->m_static;
    counts.bodies += sign;
    if (!body->isGeometric()) return;
    counts.geometricBodies += sign;
    counts.geometries += sign * body->getGeometryCount();
    counts.concaveGeometries += sign * body->getConcaveGeometryCount();
}
