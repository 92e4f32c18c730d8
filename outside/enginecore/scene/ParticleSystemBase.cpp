/*
 * Keeps the places of a fixed number of particles in two lists threaded through m_links, the
 * living from oldest to newest and the free ones, and fills one buffer per distinct material with
 * those to be drawn. baseallocate comes first, as it sets up the places and primitives that the
 * rest relies on. In each frame addParticle belongs between beginParticleDump, which locks and
 * empties the buffers, and endParticleDump, which unlocks them.
 */
#include "outside/enginecore/scene/ParticleSystemBase.h"

#include "bedrock/Random.h"
#include "bedrock/System.h"
#include "outside/enginecore/geometry/ParticlePrimitive.h"

#include <algorithm>

P_ParticleSystemBase::P_ParticleSystemBase() {
    // The particles fill what they like: who knows how far they go gives the bounds.
    for (const Flag flag : {SPHERE_TEST, BOX_TEST, BOUNDS_CALCULATED}) setFlag(flag, false);
}

void P_ParticleSystemBase::dump(bool withChildren) const {
    P_VirtualObject::dump(withChildren);
    Sys->verbose("  %u of %u particles\n", getAliveParticles(), getMaximumParticles());
}

void P_ParticleSystemBase::baseallocate(unsigned capacity, const std::vector<P_ParticleMaterial>& materials) {
    m_materials = &materials;
    m_primitives.clear();
    std::vector<P_Material*> used; // in the order of their primitives
    // Entries that share a material share a primitive: for materials A, B, A the table
    // m_primitives becomes 0, 1, 0 and only two primitives are made, each with room for the full
    // capacity since all particles may use the same one.
    for (const P_ParticleMaterial& entry : materials) {
        const auto found = std::find(used.begin(), used.end(), entry.material);
        m_primitives.push_back(int(found - used.begin()));
        if (found == used.end()) used.push_back(entry.material);
    }
    setPrimitiveCount(int(used.size()));
    for (std::size_t i = 0; i < used.size(); ++i) {
        P_ParticlePrimitive* const primitive = createParticlePrimitive(int(i), used[i]);
        primitive->allocate(capacity);
        primitive->setMatrix(m_referenceMatrix);
    }
    m_links.resize(capacity);
    reset();
}

void P_ParticleSystemBase::reset() {
    m_first = m_last = -1;
    m_aliveCount = 0;
    // The free ones in the order of their places.
    const int count = int(m_links.size());
    // Free places are chained through previous alone: with three places the links lead 0, 1, 2 and
    // then -1.
    for (int i = 0; i < count; ++i) m_links[i] = {i + 1 < count ? i + 1 : -1, -1, false};
    m_free = count ? 0 : -1;
    // A dump without particles leaves each buffer with a used count of zero, so nothing from
    // before the reset is drawn.
    beginParticleDump();
    endParticleDump();
}

int P_ParticleSystemBase::createParticle() {
    if (m_free == -1) {
        // The test for no places at all also guards the next line, where the remainder would
        // divide by zero and m_first would be -1.
        if (m_renderMode == WAIT || m_links.empty()) return -1;
        // With the free list empty every place is alive, so any random index hits a living
        // particle. Killing it puts its place at the head of the free list, from where it is taken
        // at once.
        killParticle(m_renderMode == REPLACE_RANDOM ? R_rand() % int(m_links.size()) : m_first);
    }
    const int particle = m_free;
    m_free = m_links[particle].previous;
    m_links[particle] = {m_last, -1, true};
    (m_last == -1 ? m_first : m_links[m_last].next) = particle;
    m_last = particle;
    ++m_aliveCount;
    return particle;
}

void P_ParticleSystemBase::killParticle(int particle) {
    Link& link = m_links[particle];
    // A second kill of the same place must do nothing, or it would enter the free list twice and
    // be handed to two particles.
    if (!link.alive) return;
    (link.previous == -1 ? m_first : m_links[link.previous].next) = link.next;
    (link.next == -1 ? m_last : m_links[link.next].previous) = link.previous;
    link.alive = false;
    // The place killed last is the first to be used again. Its next link stays valid for a walk
    // only until createParticle overwrites it.
    link.previous = m_free;
    m_free = particle;
    --m_aliveCount;
}

P_ParticlePrimitive& P_ParticleSystemBase::getParticlePrimitive(int index) const {
    return static_cast<P_ParticlePrimitive&>(*getPrimitive(index));
}

void P_ParticleSystemBase::beginParticleDump() {
    for (int i = 0; i < getPrimitiveCount(); ++i) {
        getParticlePrimitive(i).getParticleBuffer().lock();
        getParticlePrimitive(i).getParticleBuffer().setUsedCount(0);
    }
}

void P_ParticleSystemBase::addParticle(const P_ParticleBuffer::ParticleData& data, int material) {
    P_ParticleBuffer& particles = getParticlePrimitive(m_primitives[material]).getParticleBuffer();
    const unsigned particle = particles.getUsedCount();
    // One that is replaced within the frame has been added already.
    if (particle == particles.getMaximumCount()) return;
    particles.setParticleData(particle, data);
    particles.setUsedCount(particle + 1);
}

void P_ParticleSystemBase::endParticleDump() {
    for (int i = 0; i < getPrimitiveCount(); ++i) getParticlePrimitive(i).getParticleBuffer().unlock();
}

void P_ParticleSystemBase::setReferenceMatrix(const M_Matrix4x3& matrix) {
    m_referenceMatrix = matrix;
    for (int i = 0; i < getPrimitiveCount(); ++i) getParticlePrimitive(i).setMatrix(matrix);
}
