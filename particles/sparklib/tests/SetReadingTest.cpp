/*
 * Checks that loading a particle set gives either a usable configuration or an error. SetFile
 * supplies a valid set, which the tests write in older versions, spoil one field at a time or
 * damage at random bytes. Where a set is damaged but still loads, it is also played for a few
 * updates.
 */
#include "particles/sparklib/ParticleSystem.h"
#include "particles/sparklib/tests/SetFile.h"
#include "testkit/Errors.h"
#include "testkit/Messages.h"

#include <gmock/gmock.h>

#include <random>

using testing::HasSubstr;

static std::string errorOf(const R_MemoryFile& file) {
    PS_ParticleSystem system;
    const std::string error = testkit::errorOf([&] { system.construct(file, 1); });
    // Holds for every set passed through here: an error leaves no configuration behind, and
    // success leaves one.
    EXPECT_EQ(error.empty(), system.getConfiguration() != nullptr);
    return error;
}

TEST(ParticleSet, OlderVersionsLackTheLaterFields) {
    SetFile file;
    file.particle.frameRateMin = 5;
    file.particle.alphaReference = 7;
    file.killBox = true;
    PS_ParticleSystem current(file.write(), 2);
    const PS_Particle& particle = current.getConfiguration()->system.emissions.front().particle;
    EXPECT_EQ(particle.frameRateMax, 10);
    EXPECT_EQ(particle.alphaReference, 7);
    EXPECT_EQ(particle.flags, 0u);
    EXPECT_TRUE(current.useKillBox());
    EXPECT_EQ(current.getGravity(), 2);

    // These versions leave out the higher frame rate, the stretch, the alpha reference and the
    // kill box. The loader then takes the lower rate of 5 for both ends and turns on half
    // intensity, although the flags are written as 0.
    file.configurationVersion = 5;
    file.particleVersion = 4;
    PS_ParticleSystem old(file.write(), 2);
    const PS_Particle& older = old.getConfiguration()->system.emissions.front().particle;
    EXPECT_EQ(older.frameRateMax, 5);
    EXPECT_EQ(older.alphaReference, 0);
    EXPECT_EQ(older.stretchGraph.getLayerCount(), 0);
    EXPECT_EQ(older.flags, PS_HalfIntensity);
    EXPECT_FALSE(old.useKillBox());
}

TEST(ParticleSet, IsRefusedWhenItMakesNoSense) {
    SetFile whole;
    // The unchanged set must load first, or the errors below could not be put down to the one
    // change made to it.
    EXPECT_EQ(errorOf(whole.write()), "");

    PS_ParticleSystem playing(whole.write(), 1);
    EXPECT_NE(testkit::errorOf([&] { playing.construct("missing.rps", 1); }), "");
    // A failed load also drops the configuration that was playing before.
    EXPECT_FALSE(playing.getConfiguration());
    EXPECT_THAT(testkit::errorOf([&] { playing.construct("fire.pse", 1); }), HasSubstr("export it first"));

    SetFile version = whole;
    version.configurationVersion = 9;
    EXPECT_EQ(errorOf(version.write()), "PS_ParticleSystem: Invalid File Version in PS_Configuration\n"
                                        "Current:        9  Expected:        8\nin test.rps");
    version = whole;
    version.particleVersion = 9;
    EXPECT_THAT(errorOf(version.write()), HasSubstr("Invalid File Version in PS_Particle"));

    R_MemoryFile other(16);
    other << 1 << 2;
    other.toRead();
    EXPECT_THAT(errorOf(other), HasSubstr("Invalid File Structure in PS_Configuration"));

    const std::pair<const char*, std::function<void(SetFile&)>> faults[] = {
        {"blend mode", [](SetFile& set) { set.particle.blendMode = PS_BlendMode(4); }},
        {"no blur stage", [](SetFile& set) { set.particle.blurCount = 0; }},
        {"no frame", [](SetFile& set) { set.imageSets[0].clear(); }},
        {"too many particles", [](SetFile& set) { set.maxParticles = PS_MaximumParticles + 1; }},
        {"more emissions than there are", [](SetFile& set) { set.emissions = -1; }},
        {"a picture that was never carried", [](SetFile& set) { set.imageSets[0][0].image = G_Image(); }},
        {"no picture", [](SetFile& set) { set.imageSets[0][0].name = "white.jpg"; }},
    };
    for (const auto& [name, spoil] : faults) {
        // Starting from a fresh copy keeps the faults from adding up.
        SetFile set = whole;
        spoil(set);
        EXPECT_NE(errorOf(set.write()), "") << name;
    }
}

// Whatever the bytes say, it is an error or an effect that plays.
TEST(ParticleSet, SurvivesDamage) {
    SetFile set;
    set.particle.blendMode = PS_BlendMode::Alpha;
    // Alpha pictures, a light and looping bring more of the format and of the playing code into
    // reach. With a duration of 0.3, the longer updates below go past the emitter's end.
    set.emitter.lightEnabled = true;
    set.emitter.looping = true;
    set.emitter.duration = 0.3f;
    const R_MemoryFile whole = set.write();
    const std::string bytes(reinterpret_cast<const char*>(whole.getAddress()), whole.getSize());

    testkit::Messages messages;
    std::mt19937 random(1);
    int played = 0;
    for (int i = 0; i < 4000; ++i) {
        std::string damaged = bytes;
        // Counting down to 0 inclusive changes one to three bytes.
        for (int changes = random() % 3; changes >= 0; --changes)
            damaged[random() % damaged.size()] = char(random());
        // Every fourth set is also cut short, possibly to nothing.
        if (i % 4 == 0) damaged.resize(random() % damaged.size());
        R_MemoryFile file(damaged.data(), unsigned(damaged.size()), true);
        PS_ParticleSystem system;
        try {
            system.construct(file, 9.81f);
        } catch (R_Exception*) {
            EXPECT_FALSE(system.getConfiguration());
            continue;
        }
        ++played;
        // Includes a step of no time and steps longer than the emitter's duration.
        for (const float dt : {0.02f, 0.0f, 0.5f, 3.0f}) system.update(dt);
    }
    // Both outcomes must be frequent, or the loop would have tested just the refusal or just the
    // playing.
    EXPECT_GT(played, 100);
    EXPECT_LT(played, 3900);
}
