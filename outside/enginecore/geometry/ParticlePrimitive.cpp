/*
 * Wraps a particle buffer of the driver's own kind, and duplicates through an empty primitive from
 * the given driver, so that the copy suits that driver.
 */
#include "outside/enginecore/geometry/ParticlePrimitive.h"

#include "outside/enginecore/driver/CPUDriver.h"

P_ParticlePrimitive::P_ParticlePrimitive(P_CPUDriver* driver)
    : P_Primitive(driver), m_particles(driver->createParticleBuffer()) {}

void P_ParticlePrimitive::allocate(unsigned particles) { m_particles->construct(particles, {}); }

std::unique_ptr<P_Primitive> P_ParticlePrimitive::createDuplicate(P_CPUDriver* driver) const {
    std::unique_ptr<P_ParticlePrimitive> copy = driver->createParticlePrimitive();
    copy->duplicate(*this);
    return copy;
}

void P_ParticlePrimitive::duplicate(const P_ParticlePrimitive& other) {
    m_particles->copyFrom(*other.m_particles);
    // The particles are given in this matrix's space, so without it the copy would lie elsewhere.
    m_matrix = other.m_matrix;
}
