/*
 * Checks what a particle looks like when it is drawn and how it moves. Most tests fill a SetFile,
 * let draw() load and run it until one particle has aged by a second, and compare the data left in
 * the primitive's buffer. The last test needs no system: it calls move() on a particle of its own,
 * which takes its resistance from the emission it points to.
 */
#include "outside/enginecore/geometry/ParticlePrimitive.h"
#include "particles/sparklib/ParticleSystem.h"
#include "particles/sparklib/tests/SetFile.h"

#include <gtest/gtest.h>

// What is drawn of the first particle, a tenth of its life of 10 seconds later.
static P_ParticleBuffer::ParticleData draw(SetFile set) {
    // Ten particles a second for 0.1 seconds make exactly one, which the count below confirms
    // before the first buffer element is read.
    set.emitter.emissionRateGraph = SetFile::curve({10});
    set.emitter.duration = 0.1f;
    set.emitter.lifetimeGraph = SetFile::curve({10});
    PS_ParticleSystem system(set.write(), 9.81f);
    system.update(0.1f);
    system.update(0.9f);
    system.update(0); // the second picture of a frame
    EXPECT_EQ(system.getAliveParticles(), 1u);
    const P_ParticleBuffer& buffer =
        static_cast<P_ParticlePrimitive*>(system.getPrimitive(0))->getParticleBuffer();
    // The element is returned as a copy, because the system that owns the primitive ends with this
    // function.
    return buffer.getParticles()[0];
}

TEST(RTParticle, ShowsItsColourAsItsBlendModeNeedsIt) {
    struct {
        PS_BlendMode mode;
        bool half;
        G_Color expected;
    } const cases[] = {
        {PS_BlendMode::Alpha, false, {200, 100, 50, 127}},
        {PS_BlendMode::AlphaTest, true, {100, 50, 25, 63}},
        {PS_BlendMode::Additive, false, {100, 50, 25, 255}},
        {PS_BlendMode::Additive, true, {50, 25, 12, 255}},
        {PS_BlendMode::Multiplicative, false, {200, 100, 50, 255}},
    };
    // Fractions are cut off, not rounded: half of an alpha of 127.5 is 63.75 and gives 63.
    // Additive particles carry their alpha in the colour instead, so 200.5 * 0.5 gives 100 and the
    // alpha stays 255; half intensity halves that again to 50. Multiplicative ones ignore the
    // alpha curve.
    for (const auto& [mode, half, expected] : cases) {
        SetFile set;
        set.particle.blendMode = mode;
        if (half) set.particle.flags = PS_HalfIntensity;
        set.particle.alphaGraph = SetFile::curve({127.5f});
        set.particle.colorGraph = SetFile::curve({200.5f, 100.5f, 50.5f}, 3);
        const G_Color color = draw(set).color;
        EXPECT_EQ(color, expected) << int(mode) << half << ": " << int(color.r) << ' ' << int(color.a);
    }
}

TEST(RTParticle, StretchesAlongItsMotion) {
    SetFile set;
    // Without gravity the velocity stays at 2 upwards for the whole second, which the expected
    // numbers below rely on.
    set.particle.gravityFactor = 0;
    set.emitter.directionGraph = SetFile::curve({0, 2, 0}, 3);
    set.particle.stretchGraph = SetFile::curve({3});
    P_ParticleBuffer::ParticleData data = draw(set);
    // A stretch of 3 has no effect until a flag asks for alignment.
    EXPECT_EQ(data.mode, P_ParticleBuffer::FACING);
    EXPECT_EQ(data.direction, M_Vector3());

    set.particle.flags = PS_AlignToVelocity;
    data = draw(set);
    EXPECT_EQ(data.mode, P_ParticleBuffer::STRETCHED);
    // The speed of 2 times the stretch of 3, plus the particle's own size of 1.
    EXPECT_NEAR(data.direction.y, 2 * 3 + 1, 0.01);

    set.particle.flags |= PS_Trail;
    // A trail keeps its length apart from its direction: 2 * 3 = 6, without the size.
    data = draw(set);
    EXPECT_EQ(data.mode, P_ParticleBuffer::TRAIL);
    EXPECT_NEAR(data.direction.y, 0.2f, 1e-5);
    EXPECT_NEAR(data.position.y, 2, 1e-5);
    EXPECT_NEAR(data.length, 6, 0.01);

    // One that never moved has no direction.
    set.particle.flags = PS_AlignToVelocity;
    set.emitter.directionGraph = SetFile::curve({0, 0, 0}, 3);
    EXPECT_EQ(draw(set).direction, M_Vector3());
}

// Four frames of two blur stages, the first of which lie in columns: a picture's place tells the frame.
TEST(RTParticle, ShowsTheFirstBlurStageOfItsFrame) {
    SetFile set;
    set.particle.blurCount = 2;
    set.imageSets[0].clear();
    for (int i = 0; i < 8; ++i)
        set.imageSets[0].push_back({std::to_string(i) + ".tga", SetFile::paint(8, 8, {})});
    const auto frame = [&] {
        // draw() returns just texture coordinates, so the same set is loaded once more to find the
        // picture at that place. All eight have equal pixels and differ in name; if they shared a
        // place, the search would stop at 0.tga for any frame.
        const P_ParticleBuffer::ParticleData data = draw(set);
        PS_ParticleSystem system(set.write(), 1);
        const PS_Configuration& loaded = *system.getConfiguration();
        const PS_Particle::ImageSet& images = loaded.system.emissions.front().particle.imageSets[0];
        for (int i = 0; i < 8; ++i) {
            const P_ParticleMaterial& picture = loaded.materials[images.materialIndices[i]];
            if (picture.u == data.u0 && picture.v == data.v0) return images.entries[i]->color->name;
        }
        return std::string();
    };
    struct {
        PS_Animation mode;
        float rate;
        const char* expected;
    } const cases[] = {
        {PS_Animation::Looping, 2, "4.tga"},        {PS_Animation::Looping, 7, "6.tga"},
        {PS_Animation::Looping, -1, "6.tga"},       {PS_Animation::OverLifetime, 9, "0.tga"},
        {PS_Animation::Looping, 1e30f, "anything"}, {PS_Animation(9), 0, "0.tga"},
    };
    // Frame f begins with picture 2 * f. After one second a rate of 2 shows frame 2, so 4.tga; 7
    // wraps round to frame 3, and so does -1. Over the lifetime, a tenth of four frames is still
    // frame 0, whatever the rate. For 1e30 it is enough that some picture of the set is shown.
    for (const auto& [mode, rate, expected] : cases) {
        set.particle.animationMode = mode;
        set.particle.frameRateMin = set.particle.frameRateMax = rate;
        const std::string shown = frame();
        EXPECT_NE(shown, "");
        if (rate < 1e30f) {
            EXPECT_EQ(shown, expected) << int(mode) << ' ' << rate;
        }
    }
}

TEST(RTParticle, FallsAndIsSlowedByTheAir) {
    PS_Emission emission;
    PS_RTParticle particle;
    particle.emission = &emission;
    particle.velocity = {4, 0, 0};
    // A hundred steps make one second. Falling 2.5 at a final speed of 5 needs the mean of the old
    // and new speed in each step; using the new speed alone would give 2.525 and miss the
    // tolerance.
    for (int i = 0; i < 100; ++i) particle.move(0.01f, 10, 1);
    EXPECT_NEAR(particle.velocity.y, -5, 1e-3);
    EXPECT_NEAR(particle.position.y, -2.5f, 1e-3);
    EXPECT_NEAR(particle.position.x, 4, 1e-4);

    // Strong air stops it within a step, without turning it round; the step is split.
    struct {
        PS_Resistance bySpeed, bySize;
        float size;
    } const cases[] = {{PS_Resistance::Constant, PS_Resistance::Constant, 1},
                       {PS_Resistance::Linear, PS_Resistance::Constant, 1},
                       {PS_Resistance::Squared, PS_Resistance::Linear, 2},
                       {PS_Resistance::Constant, PS_Resistance::Squared, 3}};
    for (const auto& [bySpeed, bySize, size] : cases) {
        emission.particle.resistanceSpeedMode = bySpeed;
        emission.particle.resistanceSizeMode = bySize;
        emission.particle.resistance = 50;
        particle.position = {};
        particle.velocity = {4, 0, -4};
        // Taken as one step, linear resistance would multiply the speed by 1 - 50 * 0.5 = -24 and
        // throw the particle backwards.
        particle.move(0.5f, 0, size);
        EXPECT_GE(particle.velocity.x, 0);
        EXPECT_LT(particle.velocity.x, 0.5f);
        // Both parts must shrink by the same factor, so that the direction is kept.
        EXPECT_EQ(particle.velocity.x, -particle.velocity.z);
        EXPECT_GT(particle.position.x, 0);
        EXPECT_LT(particle.position.x, 0.3f);
    }
}
