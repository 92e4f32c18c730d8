/*
 * Keeps particles in a vector, whose resize preserves those in front and whose assignment takes
 * them all, so the counts for realloc and copy go unused.
 */
#include "outside/enginecore/geometry/ParticleBuffer.h"

void P_ParticleBuffer::alloc(unsigned count, const P_VertexFormat&) { m_particles.resize(count); }
void P_ParticleBuffer::realloc(unsigned count, const P_VertexFormat&, unsigned) { m_particles.resize(count); }
void P_ParticleBuffer::dealloc() { m_particles.clear(); }
void P_ParticleBuffer::copy(const P_Buffer& other, unsigned) {
    m_particles = static_cast<const P_ParticleBuffer&>(other).m_particles;
}
