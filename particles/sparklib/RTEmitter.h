#pragma once

#include "outside/enginecore/scene/PointLight.h"
#include "particles/sparklib/System.h"

class PS_ParticleSystem;

// The clock of an emitter that plays.
struct PS_RTEmitter {
    double time = 0; // seconds since the last reset; after hours, a frame is too short for a float
    float duration = 0, inverseDuration = 0;
    bool finished = false;
    // Of the current step, in parts of the duration.
    float progressStart = 0, progressEnd = 0, progressDelta = 0;

    void reset(const PS_Emitter& emitter); // draws the duration anew
    float advance(float dt);               // answers how much of it lay within the duration
};

// One emission of a set while it plays.
class PS_RTParticleEmitter : public PS_RTEmitter {
public:
    struct Step {
        float used = 0;  // of the time step
        int spawned = 0; // particles
        bool lightOn = false;
    };

    explicit PS_RTParticleEmitter(const PS_Emission& emission);
    PS_RTParticleEmitter(const PS_RTParticleEmitter&) = delete;
    PS_RTParticleEmitter& operator=(const PS_RTParticleEmitter&) = delete;

    void reset();
    Step update(PS_ParticleSystem& system, float dt, float gravity);

    const PS_Emission& getEmission() const { return m_emission; }
    P_PointLight* getLight() const { return m_light.get(); } // null without one

private:
    int countEmitted(); // in this step
    void emit(PS_ParticleSystem& system, int count, float dt, float gravity);
    bool updateLight(PS_ParticleSystem& system);

    const PS_Emission& m_emission;
    float m_emissionAccumulator = 0; // the part of a particle that earlier steps left
    std::unique_ptr<P_PointLight> m_light;
};
