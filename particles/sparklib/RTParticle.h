#pragma once

#include "outside/enginecore/scene/ParticleSystemBase.h"
#include "particles/sparklib/System.h"

class PS_ParticleSystem;

// A particle while it lives. Places and velocities are in the system's reference space.
struct PS_RTParticle : P_Particle {
    enum Variant : std::uint8_t { MIRROR_V = 1, MIRROR_U = 2, REVERSE = 4, HALF_INTENSITY = 0x80 };

    // Draws what is random in it. Lifetime, position, velocity and scales are set before.
    void start(const PS_Emission& emission);

    // Both answer false when the particle is to be removed.
    bool advance(PS_ParticleSystem& system, float dt, float gravity);
    bool draw(PS_ParticleSystem& system);
    void move(float dt, float gravity, float size);

    M_Vector3 lastDirection; // the last velocity that was not near zero
    M_Vector3 previousPosition;
    const PS_Emission* emission = nullptr;
    float age = 0, lifetime = 0; // seconds
    M_Vector3 position, velocity;
    float sizeScale = 1, rotationScale = 1;
    float initialRotation = 0; // radians
    int imageSet = 0;
    int frameOffset = 0;
    float frameRate = 0;
    std::uint8_t variantFlags = 0;
};
