/*
 * Simulates one particle and hands it to its system for drawing. After start has settled the
 * random parts, a step goes through advance, which ages the particle, moves it and calls draw; a
 * false answer from either of these two ends the particle. Gravity and air act in move, which
 * divides the step where the air is too strong for it. What changes with age is read from the
 * emission's curves at age / lifetime.
 */
#include "particles/sparklib/RTParticle.h"

#include "bedrock/Random.h"
#include "outside/mathgfx/FastInverseSqrt.h"
#include "particles/sparklib/ParticleSystem.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float ToRadians = std::numbers::pi_v<float> / 180;

// The first value of a curve; none counts as 0.
float sample(const T_Graph& graph, float t) {
    // Room for the most layers a graph can have, though just the first is wanted.
    float values[T_Graph::MaximumLayers] = {};
    graph.sampleLayers(values, t);
    return values[0];
}

float fastLength(const M_Vector3& v) { return M_fastSqrt(v.lengthSquared()); }

float resistanceFactor(PS_Resistance mode, float value) {
    switch (mode) {
    case PS_Resistance::Linear:
        return value;
    case PS_Resistance::Squared:
        return value * value;
    default:
        return 1;
    }
}

// Air may stop a particle, but not turn it round.
float changeSpeed(float speed, float change) {
    // Gravity is part of the change too: a particle that rises at 1 and would change by -1.5 stops
    // at 0 in this step and falls from the next one on. A speed of 0 takes the change as it is.
    const bool stops = speed > 0 ? -change > speed : speed < 0 && change > -speed;
    return stops ? 0 : speed + change;
}

} // namespace

void PS_RTParticle::start(const PS_Emission& from) {
    const PS_Particle& kind = from.particle;
    // Kept as a pointer, so the emission must outlive the particle.
    emission = &from;
    age = 0;
    // Gives an aligned particle a direction even if it is nearly at rest when it is first drawn.
    lastDirection = velocity;
    previousPosition = position;

    const auto draw = [&](unsigned flag) { return kind.flags & flag && M_RAND_01() < 0.5f; };
    variantFlags = 0;
    // Turned in place, so the scale has to be set afresh before each start.
    if (draw(PS_RandomRotationDirection)) rotationScale = -rotationScale;
    if (draw(PS_RandomMirrorU)) variantFlags |= MIRROR_U;
    if (draw(PS_RandomMirrorV)) variantFlags |= MIRROR_V;
    if (kind.animationMode == PS_Animation::Looping && draw(PS_RandomReverse)) variantFlags |= REVERSE;
    if (kind.flags & PS_HalfIntensity) variantFlags |= HALF_INTENSITY;

    initialRotation = (M_RAND_01() * (kind.rotationMax - kind.rotationMin) + kind.rotationMin) * ToRadians;
    // Needs at least one image set, or this divides by zero; PS_RTSystem makes no emitter for an
    // emission without any.
    imageSet = R_rand() % int(kind.imageSets.size());
    frameOffset = kind.randomStartFrame ? R_rand() % kind.imageSets[imageSet].frameCount : 0;
    frameRate = M_RAND_01() * (kind.frameRateMax - kind.frameRateMin) + kind.frameRateMin;
}

bool PS_RTParticle::advance(PS_ParticleSystem& system, float dt, float gravity) {
    // The air works on the size at the beginning of the step; draw reads the size again at the new
    // age.
    const float size = sample(emission->particle.sizeGraph, age / lifetime) * sizeScale;
    age += dt;
    if (age >= lifetime) return false;
    if (dt > 0) move(dt, gravity, size); // else its trail would have no direction
    return draw(system);
}

void PS_RTParticle::move(float dt, float gravity, float size) {
    const PS_Particle& kind = emission->particle;
    const float fall = kind.gravityFactor * gravity;
    const float sizeFactor = resistanceFactor(kind.resistanceSizeMode, size);
    for (;;) {
        // The velocity halfway through the step, as gravity alone would make it.
        const M_Vector3 middle = velocity - M_Vector3(0, 0.5f * dt * fall, 0);
        const float speed = kind.resistanceSpeedMode == PS_Resistance::Constant ? 1 : fastLength(middle);
        const float resistance =
            kind.resistance * sizeFactor * resistanceFactor(kind.resistanceSpeedMode, speed);
        // Where the air would take more than all of the speed, smaller steps find how it fades.
        if (resistance * dt > 1 && dt >= 0.001f) {
            // At least half of the step, so the division soon ends, and less than all of it, so
            // some is left. With a constant resistance of 4 and a step of 1, this comes to four
            // steps of 0.25, where 4 * 0.25 no longer exceeds 1.
            const float part = std::max(1 / (1.01f * resistance), 0.5f * dt);
            move(part, gravity, size);
            dt -= part;
            continue;
        }

        // Half of what gravity and air would do: effects are tuned to it.
        const M_Vector3 change = 0.5f * (middle * (-resistance * dt) - M_Vector3(0, dt * fall, 0));
        // Each part of a divided step sets this, so a trail starts where the last part began.
        previousPosition = position;
        // Half of the way at the old velocity and half at the new one: slowing from 2 to 1 within
        // 0.1 s covers 0.15.
        position += velocity * (0.5f * dt);
        velocity = {changeSpeed(velocity.x, change.x), changeSpeed(velocity.y, change.y),
                    changeSpeed(velocity.z, change.z)};
        position += velocity * (0.5f * dt);
        return;
    }
}

// Its frame at the part t of its life.
static int frameAt(const PS_RTParticle& particle, int frameCount, float t) {
    int frame;
    if (particle.emission->particle.animationMode == PS_Animation::OverLifetime)
        frame = int(float(frameCount) * t);
    else
        frame = int(std::lrint(particle.age * particle.frameRate) + particle.frameOffset);
    // The second remainder brings negative frames into range: of 4 frames, -1 becomes 3 and 9
    // becomes 1.
    if (frame < 0 || frame >= frameCount) frame = (frame % frameCount + frameCount) % frameCount;
    return particle.variantFlags & PS_RTParticle::REVERSE ? frameCount - frame - 1 : frame;
}

static G_Color colorAt(const PS_RTParticle& particle, float t) {
    const PS_Particle& kind = particle.emission->particle;
    float alpha = sample(kind.alphaGraph, t), color[3] = {};
    kind.colorGraph.sampleLayers(color, t);
    float scale = 1;
    if (particle.variantFlags & PS_RTParticle::HALF_INTENSITY) {
        scale = 0.5f;
        // Additive particles are left out because their alpha scales the colour below and would
        // halve it a second time.
        if (kind.blendMode != PS_BlendMode::Additive) alpha *= 0.5f;
    }
    // Additive blending has the colour carry the alpha: 255 leaves it as it is, 0 makes it black.
    if (kind.blendMode == PS_BlendMode::Additive) scale *= alpha * 0.003921569f;
    if (!PS_hasAlphaPictures(kind.blendMode)) alpha = 255;
    return G_Color(G_FColor(color[0] * scale, color[1] * scale, color[2] * scale, alpha));
}

bool PS_RTParticle::draw(PS_ParticleSystem& system) {
    const PS_Particle& kind = emission->particle;
    const M_Vector3 place = position * system.getReferenceMatrix(); // in the object's space
    if (system.isOutside(place)) return false;

    const float t = age / lifetime;
    P_ParticleBuffer::ParticleData data;
    data.position = position;
    data.width = data.height = sample(kind.sizeGraph, t) * sizeScale;
    data.rotation = sample(kind.rotationGraph, t) * ToRadians * rotationScale + initialRotation;
    data.color = colorAt(*this, t);

    if (kind.flags & PS_AlignToVelocity) {
        const float stretch = sample(kind.stretchGraph, t);
        // Either way speed ends up as the length of lastDirection, so the division below gives a
        // direction of length 1.
        float speed = fastLength(velocity);
        if (speed < 0.001f)
            speed = fastLength(lastDirection);
        else
            lastDirection = velocity;
        if (kind.flags & PS_Trail) {
            data.mode = P_ParticleBuffer::TRAIL;
            // For a trail this field holds a place, not a direction.
            data.direction = previousPosition;
            data.length = speed * stretch;
        } else {
            data.mode = P_ParticleBuffer::STRETCHED;
            // At a speed of 3 and a stretch of 0.5 the length is 2.5; without any stretch it stays
            // 1.
            data.direction = divideSafe(lastDirection, speed) * (speed * stretch + 1);
        }
    }

    const PS_Particle::ImageSet& images = kind.imageSets[imageSet];
    // Each frame has blurCount entries in a row, and the first is taken: frame 3 with 4 stages is
    // entry 12.
    const int material = images.materialIndices[frameAt(*this, images.frameCount, t) * kind.blurCount];
    const P_ParticleMaterial& picture = system.getParticleMaterial(material);
    data.u0 = picture.u;
    data.v0 = picture.v;
    data.u1 = picture.u + picture.width;
    data.v1 = picture.v + picture.height;
    if (variantFlags & MIRROR_U) std::swap(data.u0, data.u1);
    if (variantFlags & MIRROR_V) std::swap(data.v0, data.v1);

    system.addParticle(data, material);
    // A squared radius: at a distance of 1 and with a width of 1 it is 2.
    system.extendBounds(place.lengthSquared() + data.width * data.width);
    return true;
}
