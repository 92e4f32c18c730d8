#pragma once

#include "bedrock/List.h"
#include "particles/sparklib/Emitter.h"
#include "particles/sparklib/Particle.h"

struct PS_Emission {
    PS_Particle particle;
    PS_ParticleEmitter emitter;
};

// What a particle set emits. Its own element is kept, but moves nothing.
struct PS_System : PS_Element {
    const std::shared_ptr<PS_ParticleMaterialManager> materialManager = PS_ParticleMaterialManager::get();
    R_DLListInit<PS_Emission> emissions;

    void load(R_MemoryFile& file);
};
