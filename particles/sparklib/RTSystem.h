#pragma once

#include "particles/sparklib/RTEmitter.h"

// The emitters of a system that plays.
class PS_RTSystem {
public:
    using EmitterList = R_DLListInit<PS_RTParticleEmitter>;

    struct Step {
        float emissionLength = 0; // the longest time that an emitter used
        bool emitting = false, spawned = false, lightsActive = false;
    };

    // One emitter for each emission that has pictures.
    explicit PS_RTSystem(const PS_System& system);

    void reset();
    Step update(PS_ParticleSystem& system, float dt, float gravity);

    EmitterList& getEmitterList() { return m_emitters; }
    const EmitterList& getEmitterList() const { return m_emitters; }

    void stopEmissions(bool stop); // also puts out the lights
    bool areEmissionsStopped() const { return m_emissionsStopped; }
    void setLightsCollisionGroup(int group);
    void setLightsAttenuation(const M_Vector3& attenuation);

private:
    EmitterList m_emitters;
    bool m_emissionsStopped = false;
};
