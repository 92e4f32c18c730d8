#pragma once

#include "outside/enginecore/scene/ParticleSystemBase.h"
#include "particles/sparklib/System.h"

// A particle set as it was loaded. All systems that play it share it.
struct PS_Configuration {
    unsigned maxParticles = 0;
    // The editor's: what it thins out at a distance.
    float reservedFloat1 = 0;
    unsigned reservedUnsigned1 = 0;
    float reservedFloat2 = 0;
    unsigned reservedUnsigned2 = 0;
    bool localSpace = true; // particles move with the object; else they stay in the world
    int renderMode = P_ParticleSystemBase::REPLACE_OLDEST;
    PS_System system;

    // Particles are removed outside of the box or else of the sphere, which lie in the object's space.
    bool useKillBox = false, useKillRadius = false;
    float killRadius = 0;
    M_Vector3 killBoxMin, killBoxMax;

    std::vector<P_ParticleMaterial> materials; // all pictures of the set

    void load(R_MemoryFile& file);

private:
    void registerMaterials();
};
