/*
 * Tests the export by reading it back with the game's own particle system. The fixture builds
 * effects whose particles take their pictures from a temporary folder, exports them to bytes and
 * hands these to the player or searches them for text. Other tests check what an export does when
 * pictures are missing, unreadable or shared by several particles.
 */
#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "particles/sparkedit/model/Exceptions.h"
#include "particles/sparkedit/model/tests/Effects.h"
#include "particles/sparklib/ParticleSystem.h"
#include "testkit/Errors.h"
#include "testkit/Streams.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Moves on by a single character after each find, so overlapping occurrences count as well.
std::size_t countText(const std::string& text, const std::string& part) {
    std::size_t count = 0;
    for (std::size_t at = 0; (at = text.find(part, at)) != text.npos; ++at) ++count;
    return count;
}

struct RuntimeSet : testing::Test {
    RuntimeSet() { R_File::setArchiveHandling(0); }
    ~RuntimeSet() override { R_File::setArchiveHandling(1); }

    // Adds a particle with an emitter of its own and an enabled emission at the end of the list.
    // The objects are held by pointers, so the returned reference stays valid when more are added.
    // The directory need not exist until the export.
    PSE_Particle& addParticle(const char* directory) {
        PSE_Particle& particle = *effect.particles.emplace_back(std::make_unique<PSE_Particle>());
        PSE_ParticleEmitter& emitter = *effect.emitters.emplace_back(std::make_unique<PSE_ParticleEmitter>());
        effect.addEmission(effect.system.emissions.size(), particle, emitter);
        particle.bitmapDirectory = (folder / directory).c_str();
        particle.bitmaps.containers = {{"a"}};
        particle.bitmaps.extension = ".tga";
        return particle;
    }
    std::string write() {
        return testkit::written([&](R_MemoryFile& file) { effect.writeRuntimeSet(file); });
    }

    testkit::TemporaryFolder folder;
    PSE_Configuration effect;
};

TEST_F(RuntimeSet, IsWhatTheGamePlays) {
    // The four pictures are one name with two blur stages, each with its alpha picture.
    folder.write("a_b0.tga", makeTga(1));
    folder.write("a_b1.tga", makeTga(2));
    folder.write("m_a_b0.tga", makeTga(3));
    folder.write("m_a_b1.tga", makeTga(4));
    PSE_Particle& particle = addParticle("");
    particle.minimumFrameRate = 5;
    particle.bitmaps.blendMode = PS_BlendMode::Alpha;
    particle.bitmaps.blurStages = 2;
    particle.bitmaps.alphaPrefix = "m_";
    particle.bitmaps.alphaExtension = ".tga";
    effect.emitters.front()->values.squareMaximum = {1, 2, 3};
    effect.emitters.front()->values.looping = 1;
    effect.emitters.front()->lightOffset = {4, 5, 6};
    effect.runtime.maximumParticles = 50;
    effect.runtime.useKillRadius = true;
    effect.runtime.killRadius = 7;
    // This emission is disabled and must be left out, so the set has one emission and not two.
    effect.addEmission(1, particle, *effect.emitters.front()).enabled = false;

    const std::string bytes = write();
    const testkit::Reading stream(bytes);
    const PS_ParticleSystem played(stream, 1);
    const PS_Configuration& set = *played.getConfiguration();
    EXPECT_EQ(set.maxParticles, 50u);
    EXPECT_EQ(set.killRadius, 7);
    // Stops the test here if the list is empty, since front() would then be undefined.
    ASSERT_EQ(set.system.emissions.size(), 1u);
    const PS_Emission& emission = set.system.emissions.front();
    EXPECT_EQ(emission.particle.frameRateMin, 5);
    // Only the minimum was set above; 10 is the maximum that a new particle has.
    EXPECT_EQ(emission.particle.frameRateMax, 10);
    EXPECT_EQ(emission.particle.blurCount, 2);
    // One name with 2 blur stages makes 2 entries; the alpha pictures do not count separately.
    EXPECT_EQ(emission.particle.imageSets.at(0).entries.size(), 2u);
    EXPECT_TRUE(emission.emitter.looping);
    EXPECT_EQ(emission.emitter.boxCorner1, M_Vector3(1, 2, 3));
    EXPECT_EQ(emission.emitter.lightOffset, M_Vector3(4, 5, 6));
    float color[3] = {};
    emission.particle.colorGraph.sampleLayers(color, 0.5f);
    EXPECT_NEAR(color[2], 127, 1);
}

TEST_F(RuntimeSet, HoldsEachPictureOnceUnderANameOfItsOwn) {
    // Both files have the same name but different content, so the name alone cannot tell whether a
    // picture is already in the set.
    folder.write("red/a.tga", makeTga('r'));
    folder.write("blue/a.tga", makeTga('b'));
    for (const char* directory : {"red", "red", "blue", "blue"}) addParticle(directory);
    const std::string bytes = write();
    EXPECT_EQ(countText(bytes, makeTga('r')), 1u);
    EXPECT_EQ(countText(bytes, makeTga('b')), 1u);
    // "a.tga" does not occur within "a~2.tga", so the two counts do not disturb each other.
    EXPECT_EQ(countText(bytes, "a.tga"), 2u);
    EXPECT_EQ(countText(bytes, "a~2.tga"), 2u);
}

TEST_F(RuntimeSet, NeedsItsPictures) {
    folder.write("a.tga", makeTga(1));
    // An empty file has to be refused just like a missing one.
    folder.write("empty/a.tga", "");
    addParticle("").name = "Fire";
    EXPECT_EQ(testkit::errorOf([&] { write(); }), "");
    const std::string directory = R_File::getCurrentDirectory();
    for (const char* wrong : {"gone", "empty"}) {
        effect.particles.front()->bitmapDirectory = (folder / wrong).c_str();
        EXPECT_EQ(testkit::errorOf<PSE_ParticleExportException>([&] { write(); }),
                  "Unable to load data \"a.tga\"\nreferred to by particle \"Fire\".\n\n"
                  "Import .PML bitmap container again.");
        // The export has to leave the current directory as it was, even when an exception ends it.
        EXPECT_EQ(R_File::getCurrentDirectory(), directory);
    }
    // The directory is still the wrong one, but pictures of a disabled emission are not needed.
    effect.system.emissions.front()->enabled = false;
    EXPECT_EQ(testkit::errorOf([&] { write(); }), "");
}

TEST_F(RuntimeSet, TellsWhichPicturesTheGameCannotShow) {
    folder.write("a.tga", makeTga(1));
    // The first 30 of 66 bytes: the header is whole, but most of the pixels are missing.
    folder.write("cut/a.tga", makeTga(1).substr(0, 30));
    folder.write("text/a.tga", "no picture");
    // The folder "cut" is used twice, yet its picture is to be reported once.
    for (const char* directory : {"", "cut", "text", "cut"}) addParticle(directory);
    CString errors;
    // With a text for the errors, unreadable pictures are listed there and the export still
    // finishes.
    testkit::written([&](R_MemoryFile& file) { effect.writeRuntimeSet(file, &errors); });
    const std::string start = "Unable to read \"" + folder.path().string();
    EXPECT_THAT(errors.GetString(),
                testing::MatchesRegex(start + "/cut/a.tga\": [^\n]*\n" + start + "/text/a.tga\": [^\n]*\n"));
}

// Any effect is read again as it was written, up to the last byte.
TEST_F(RuntimeSet, OfAnyEffectIsRead) {
    for (unsigned seed = 0; seed < 30; ++seed) {
        fillAtRandom(effect, seed);
        if (seed == 0) effect.runtime.maximumParticles = 1'000'000; // more than there can be
        const std::string bytes = write();
        const testkit::Reading stream(bytes);
        const PS_ParticleSystem played(stream, 1);
        // Disabled emissions are not exported, and an effect drawn without emissions must be
        // readable too.
        EXPECT_EQ(played.getConfiguration()->system.emissions.size(),
                  std::size_t(effect.countEnabledEmissions()));
        // The box is compared whether or not the effect uses it, so it has to be written in either
        // case.
        EXPECT_EQ(played.getConfiguration()->killBoxMax, effect.runtime.killBoxMaximum);
    }
}

} // namespace
