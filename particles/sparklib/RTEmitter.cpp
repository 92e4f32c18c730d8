/*
 * Runs one emitter through its time: it works out how far a step takes it, how many particles fall
 * due, gives each a random start, and drives the light. In update, advance must come first,
 * because counting, emitting and the light all read the progress that it leaves. Progress is the
 * time divided by the drawn duration, and it is where the emitter's graphs are sampled. New
 * particles are put into the system's reference space and then advanced by the part of the step
 * that they have already lived.
 */
#include "particles/sparklib/RTEmitter.h"

#include "bedrock/Random.h"
#include "particles/sparklib/ParticleSystem.h"

#include <algorithm>
#include <cmath>

namespace {

// No emitter runs and no particle lives for less.
constexpr float ShortestTime = 0.0001f;

M_Vector3 drawDirection() {
    for (;;) {
        const float x = M_RAND(), y = M_RAND(), z = M_RAND();
        M_Vector3 direction(x, y, z);
        const float squared = direction.lengthSquared();
        // Points outside the unit sphere are drawn again, or directions towards the corners of the
        // cube would come up more often. (0.9, 0.8, 0.1) has a squared length of 1.46 and is
        // dropped. Zero has no direction to normalize.
        if (squared > 0 && squared <= 1) return direction.normalize();
    }
}

M_Vector3 drawPoint(const PS_Emitter& emitter) {
    switch (emitter.shape) {
    case PS_EmitterShape::Box: {
        // Drawn one after the other, since the order in which arguments are evaluated is not fixed
        // and the same random sequence could give other points.
        const float x = M_RAND_01(), y = M_RAND_01(), z = M_RAND_01();
        const M_Vector3 size = emitter.boxCorner1 - emitter.boxCorner2;
        return emitter.boxCorner2 + M_Vector3(x * size.x, y * size.y, z * size.z);
    }
    case PS_EmitterShape::Sphere: {
        const M_Vector3 direction = drawDirection();
        // About half of the points fall within the inner radius and the rest between the two
        // radii. With radii of 2 and 5, half lie at 0 to 2 and half at 2 to 5.
        if (M_RAND() >= 0) return direction * (M_RAND_01() * emitter.innerRadius);
        return direction * (M_RAND_01() * (emitter.outerRadius - emitter.innerRadius) + emitter.innerRadius);
    }
    }
    return {};
}

M_Vector3 drawVelocity(const PS_Emitter& emitter, float progress) {
    const M_Vector3 direction = drawDirection();
    const M_Vector3 random = direction * emitter.speedGraph.sampleRandomBetweenLayers(progress);
    float shared[3] = {};
    emitter.directionGraph.sampleLayers(shared, progress);
    const float x = M_RAND(), y = M_RAND(), z = M_RAND();
    const M_Vector3& spread = emitter.velocitySpread;
    return random + M_Vector3(x * spread.x + shared[0], y * spread.y + shared[1], z * spread.z + shared[2]);
}

} // namespace

void PS_RTEmitter::reset(const PS_Emitter& emitter) {
    time = 0;
    // The lower limit keeps the division below from meeting zero, and a large variation from
    // giving a negative duration.
    duration = std::max(ShortestTime, emitter.duration + M_RAND() * emitter.durationVariation);
    inverseDuration = 1 / duration;
    finished = false;
}

float PS_RTEmitter::advance(float dt) {
    progressStart = float(time * inverseDuration);
    time += dt;
    // In the step in which the emitter ends, only the part up to the end is used. With a duration
    // of 2, a time of 1.9 and a step of 0.3, 0.1 is used, and progress goes from 0.95 to 1 instead
    // of 1.1.
    const float used = time < duration ? dt : dt - float(time - duration);
    progressEnd = float(time * inverseDuration);
    if (progressStart < 1) progressEnd = std::min(progressEnd, 1.0f);
    progressDelta = progressEnd - progressStart;
    return used;
}

PS_RTParticleEmitter::PS_RTParticleEmitter(const PS_Emission& emission) : m_emission(emission) {
    if (emission.emitter.lightEnabled) m_light = std::make_unique<P_PointLight>();
    reset();
}

void PS_RTParticleEmitter::reset() {
    PS_RTEmitter::reset(m_emission.emitter);
    // Starting at one half rounds the total instead of cutting it: an expected 2.6 particles
    // become floor(3.1) = 3, and 2.4 become floor(2.9) = 2.
    m_emissionAccumulator = 0.5f;
    if (!m_light) return;
    m_light->remove();
    m_light->setColor({0, 0, 0});
    m_light->setFalloffRange(0);
    m_light->setPosition(m_emission.emitter.position + m_emission.emitter.lightOffset);
}

PS_RTParticleEmitter::Step PS_RTParticleEmitter::update(PS_ParticleSystem& system, float dt, float gravity) {
    Step step;
    step.used = advance(dt);
    if (progressStart < 1) {
        step.spawned = countEmitted();
        if (step.spawned > 0) emit(system, step.spawned, dt, gravity);
    }
    step.lightOn = m_light && updateLight(system);
    return step;
}

int PS_RTParticleEmitter::countEmitted() {
    // The integral runs over progress, so the duration turns it into time. A steady rate of 20
    // from progress 0.25 to 0.5 with a duration of 2 gives 10 particles. The fraction left over is
    // kept for the next step.
    m_emissionAccumulator +=
        m_emission.emitter.emissionRateGraph.integrateRandomBetweenLayers(progressStart, progressEnd) *
        duration;
    const float whole = std::floor(m_emissionAccumulator);
    m_emissionAccumulator -= whole;
    // An infinite or undefined sum would otherwise stay in the accumulator for all later steps.
    if (!std::isfinite(m_emissionAccumulator)) m_emissionAccumulator = 0;
    // More than a system holds would only take each other's places.
    return whole > 0 ? int(std::min(whole, float(PS_MaximumParticles))) : 0;
}

void PS_RTParticleEmitter::emit(PS_ParticleSystem& system, int count, float dt, float gravity) {
    const PS_ParticleEmitter& emitter = m_emission.emitter;
    const M_Matrix4x3 toReferenceSpace = M_Matrix4x3(system.getReferenceMatrix()).invert();
    M_Vector3 way, parentVelocity; // particles that move with the object go its way anyhow
    if (!system.getConfiguration()->localSpace) system.getPositionDifferenceVector(way);
    system.getParentVelocityVector(parentVelocity);

    // The first one was emitted at the beginning of the step, and so has lived through all of it.
    for (int i = 0; i < count; ++i) {
        const int index = system.createParticle();
        if (index == -1) return; // full, and so it is for the others
        // The share is the part of the step that the particle has lived, and also how far back on
        // the object's way it starts. Four particles get 1, 0.75, 0.5 and 0.25.
        const float share = 1 - float(i) / float(count);
        const float progress = progressStart + share * progressDelta;

        PS_RTParticle& particle = system.accessParticle(index);
        particle.lifetime = std::max(ShortestTime, emitter.lifetimeGraph.sampleRandomBetweenLayers(progress));
        particle.position = (drawPoint(emitter) + emitter.position) * toReferenceSpace + way * share;
        // Only the rotation applies to a velocity; the translation would add the object's place to
        // it.
        particle.velocity = drawVelocity(emitter, progress) * toReferenceSpace.rotation +
                            parentVelocity * emitter.inheritVelocity;
        particle.sizeScale = emitter.sizeScaleGraph.sampleRandomBetweenLayers(progress);
        particle.rotationScale = emitter.rotationScaleGraph.sampleRandomBetweenLayers(progress);
        particle.start(m_emission);
        // A short life can end within this very step, so a particle may go again at once.
        if (!particle.advance(system, share * dt, gravity)) system.killParticle(index);
    }
}

// Answers whether it shines.
bool PS_RTParticleEmitter::updateLight(PS_ParticleSystem& system) {
    const float progress = progressStart + 0.5f * progressDelta;
    float color[3] = {}, range[3] = {};
    // After the emitter's end the colour stays black, which takes the light out of the scene
    // below.
    if (progressStart < 1) m_emission.emitter.lightColorGraph.sampleLayers(color, progress);
    if (color[0] < 1 && color[1] < 1 && color[2] < 1) {
        m_light->remove();
        return false;
    }
    if (!m_light->getParent()) m_light->addTo(&system);
    m_light->setColor({color[0], color[1], color[2]});
    m_emission.emitter.lightRangeGraph.sampleLayers(range, progress);
    m_light->setFalloffRange(range[0]);
    // Each update of the system starts its bounds at zero, so the light has to report its range in
    // every step in which it shines.
    system.extendBounds(range[0] * range[0]);
    return true;
}
