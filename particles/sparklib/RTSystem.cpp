/*
 * Runs the emitters of one system and sums up what they did in a step. Each emitter is updated by
 * itself, and a looping one is reset and updated again until the time step is used up. Emitters
 * that do not loop are marked as finished and then skipped until reset.
 */
#include "particles/sparklib/RTSystem.h"

#include <algorithm>

PS_RTSystem::PS_RTSystem(const PS_System& system) {
    for (const PS_Emission& emission : system.emissions)
        if (!emission.particle.imageSets.empty()) m_emitters.append(emission);
    // Reaches just the lights that exist, so it comes after the emitters are made.
    setLightsAttenuation({1, 0, 2});
}

void PS_RTSystem::reset() {
    for (PS_RTParticleEmitter& emitter : m_emitters) emitter.reset();
    m_emissionsStopped = false;
}

// Those that loop begin anew as often as the time step holds their cycle.
static PS_RTParticleEmitter::Step updateEmitter(PS_RTParticleEmitter& emitter, PS_ParticleSystem& system,
                                                float dt, float gravity) {
    constexpr float ShortestRest = 0.0001f;
    // The shortest ones within a second, and far more than systems hold; what is left is lost.
    constexpr int MostCycles = 10000, MostParticles = 10 * PS_MaximumParticles;

    PS_RTParticleEmitter::Step all = emitter.update(system, dt, gravity);
    if (!emitter.getEmission().emitter.looping) return all;
    float rest = dt - all.used;
    for (int cycles = 0; rest >= ShortestRest && cycles < MostCycles && all.spawned < MostParticles;
         ++cycles) {
        // Without this the clock would stay at its end and use up none of the rest.
        emitter.reset();
        const PS_RTParticleEmitter::Step cycle = emitter.update(system, rest, gravity);
        rest -= cycle.used;
        // Time and particles add up, but the light is as the last cycle left it.
        all = {all.used + cycle.used, all.spawned + cycle.spawned, cycle.lightOn};
    }
    return all;
}

PS_RTSystem::Step PS_RTSystem::update(PS_ParticleSystem& system, float dt, float gravity) {
    Step step;
    for (PS_RTParticleEmitter& emitter : m_emitters) {
        if (emitter.finished) continue;
        const PS_RTParticleEmitter::Step part = updateEmitter(emitter, system, dt, gravity);
        step.emissionLength = std::max(step.emissionLength, part.used);
        step.spawned |= part.spawned > 0;
        step.lightsActive |= part.lightOn;
        // Looks at where the step began, so the step that reaches the end still counts as emitting
        // and the next one finishes the emitter, even if it has no length.
        emitter.finished = emitter.progressStart >= 1 && !emitter.getEmission().emitter.looping;
        step.emitting |= !emitter.finished;
    }
    return step;
}

void PS_RTSystem::stopEmissions(bool stop) {
    // update does not look at this; holding back the emitters is up to the caller.
    m_emissionsStopped = stop;
    if (!stop) return;
    for (PS_RTParticleEmitter& emitter : m_emitters)
        if (P_PointLight* const light = emitter.getLight()) light->remove();
}

void PS_RTSystem::setLightsCollisionGroup(int group) {
    for (PS_RTParticleEmitter& emitter : m_emitters)
        if (P_PointLight* const light = emitter.getLight()) light->setCollisionGroup(group);
}

void PS_RTSystem::setLightsAttenuation(const M_Vector3& attenuation) {
    for (PS_RTParticleEmitter& emitter : m_emitters)
        if (P_PointLight* const light = emitter.getLight()) light->setFalloffCurve(attenuation);
}
