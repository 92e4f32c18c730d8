#pragma once

#include "outside/enginecore/geometry/ParticleBuffer.h"
#include "outside/enginecore/scene/VirtualObject.h"

#include <vector>

// A picture that particles show: a part of a material's texture.
struct P_ParticleMaterial {
    float u = 0, v = 0, width = 1, height = 1;
    P_Material* material = nullptr;
    int blendMode = 0;
};

// What the particles of a system derive from.
struct P_Particle {};

// Knows which places of a particle array are alive, and draws the particles that it is told of.
//
//     system->beginParticleDump();
//     for (int i = system->getFirstAliveParticle(); i != -1; i = system->getNextAliveParticle(i))
//         if (tooOld(i)) system->killParticle(i);
//         else system->addParticle(dataOf(i), materialOf(i));
//     system->endParticleDump();
class P_ParticleSystemBase : public P_VirtualObject {
public:
    // What createParticle does when the system is full.
    enum RenderMode { WAIT = 0, REPLACE_OLDEST = 1, REPLACE_RANDOM = 2 };

    P_ParticleSystemBase(); // visible from everywhere, until a program gives its bounds and has them tested

    ObjectType getType() const override { return TYPE_PARTICLE_SYSTEM; }
    void dump(bool withChildren) const override;

    // The table stays the caller's.
    void baseallocate(unsigned capacity, const std::vector<P_ParticleMaterial>& materials);
    void reset(); // nothing is alive
    unsigned getMaximumParticles() const { return unsigned(m_links.size()); }
    unsigned getAliveParticles() const { return m_aliveCount; }
    void setRenderMode(int mode) { m_renderMode = mode; }
    int getRenderMode() const { return m_renderMode; }

    int createParticle(); // its place; -1 when the system is full and waits
    void killParticle(int particle);
    // From the oldest to the newest; -1 ends the list.
    int getFirstAliveParticle() const { return m_first; }
    int getNextAliveParticle(int particle) const { return m_links[particle].next; }

    // The drawing of one frame. The second argument is a place in the table of materials.
    void beginParticleDump();
    void addParticle(const P_ParticleBuffer::ParticleData& data, int material);
    void endParticleDump();
    const P_ParticleMaterial& getParticleMaterial(int material) const { return (*m_materials)[material]; }

    // From the space in which particles are given to the object's own: the identity for those that move with
    // it.
    void setReferenceMatrix(const M_Matrix4x3& matrix);
    const M_Matrix4x3& getReferenceMatrix() const { return m_referenceMatrix; }

private:
    struct Link {
        int previous = -1; // among the living, or among the free
        int next = -1;     // which a particle keeps when it dies, so that a walk goes on from it
        bool alive = false;
    };

    P_ParticlePrimitive& getParticlePrimitive(int index) const;

    std::vector<Link> m_links;
    int m_first = -1, m_last = -1, m_free = -1;
    unsigned m_aliveCount = 0;
    int m_renderMode = REPLACE_OLDEST;
    const std::vector<P_ParticleMaterial>* m_materials = nullptr;
    std::vector<int> m_primitives; // of each entry of the table
    M_Matrix4x3 m_referenceMatrix;
};

// With the array of the particles themselves.
template <class T> class P_ParticleSystemTemplate : public P_ParticleSystemBase {
public:
    const char* getObjectType() const override { return "P_ParticleSystemTemplate"; }

    T& accessParticle(int particle) { return m_particles[particle]; }
    const T& getParticle(int particle) const { return m_particles[particle]; }

protected:
    std::vector<T> m_particles;
};
