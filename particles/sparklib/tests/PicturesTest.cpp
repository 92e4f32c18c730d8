/*
 * Checks how pictures are packed into textures and how loaded particle systems share the result.
 * The first tests call PS_packPictures directly, which writes places into the pictures it is given
 * and returns the texture sizes. The later ones write a SetFile to memory, load it as a particle
 * system and look at its picture entries, their texture and their materials. Entries are compared
 * by address, so a system whose entry is compared has to stay alive until then.
 */
#include "bedrock/File.h"
#include "particles/sparklib/ParticleSystem.h"
#include "particles/sparklib/TexturePacking.h"
#include "particles/sparklib/tests/SetFile.h"
#include "testkit/Errors.h"
#include "testkit/Messages.h"
#include "testkit/Streams.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <random>

using testing::ElementsAre;
using testing::Pair;

static std::vector<PS_PackedPicture> picturesOf(std::vector<std::pair<int, int>> sizes) {
    std::vector<PS_PackedPicture> pictures;
    for (const auto& [width, height] : sizes) pictures.push_back({width, height});
    return pictures;
}

TEST(TexturePacking, FillsTheRestOfARowBeforeTheNextOne) {
    std::vector<PS_PackedPicture> pictures = picturesOf({{64, 64}, {32, 32}, {32, 32}, {64, 64}, {32, 32}});
    // The two large pictures fill a row 128 wide and the three small ones take 96 of the next. The
    // rows end at 96, yet the texture is expected to be 128 high.
    const std::vector<PS_TextureSize> sizes = PS_packPictures(pictures, {1024, 1024}, false);
    ASSERT_EQ(sizes.size(), 1u);
    EXPECT_EQ(sizes[0].width, 128);
    EXPECT_EQ(sizes[0].height, 128);
    std::vector<std::pair<int, int>> places;
    // The call reorders the vector, so the places are read as it leaves them: both 64s first, then
    // the 32s. Matched to the input order, the 64 at (32, 64) would cover the 32 at (64, 64).
    for (const PS_PackedPicture& picture : pictures) places.emplace_back(picture.x, picture.y);
    EXPECT_THAT(places, ElementsAre(Pair(0, 0), Pair(64, 0), Pair(0, 64), Pair(32, 64), Pair(64, 64)));

    pictures = picturesOf({{64, 64}, {64, 64}});
    // One row of two needs a height of 64; asking for a square raises it to the width of 128,
    // although the limits are not square themselves.
    EXPECT_EQ(PS_packPictures(pictures, {1024, 512}, true)[0].height, 128);
}

TEST(TexturePacking, NeverOverlapsNorLeavesTheTexture) {
    // The fixed seed brings a failing round back on the next run.
    std::mt19937 random(5);
    for (int round = 0; round < 200; ++round) {
        // A round has 1 to 60 pictures of 8 to 160 by 8 to 320 pixels. Any one of them fits into
        // 256 x 512, but together they can need several textures.
        std::vector<std::pair<int, int>> wanted(random() % 60 + 1);
        for (auto& [width, height] : wanted) {
            width = int(random() % 20 + 1) * 8;
            height = int(random() % 40 + 1) * 8;
        }
        std::vector<PS_PackedPicture> pictures = picturesOf(wanted);
        const bool square = round % 3 == 0;
        const std::vector<PS_TextureSize> sizes = PS_packPictures(pictures, {256, 512}, square);
        for (std::size_t i = 0; i < pictures.size(); ++i) {
            const PS_PackedPicture& a = pictures[i];
            // Ends the test before a negative number is used as an index into sizes.
            ASSERT_GE(a.texture, 0);
            EXPECT_LE(a.x + a.width, sizes[a.texture].width);
            EXPECT_LE(a.y + a.height, sizes[a.texture].height);
            for (std::size_t j = 0; j < i; ++j) {
                const PS_PackedPicture& b = pictures[j];
                // Within one texture, being apart on one axis is enough. Edges may touch: with a
                // width of 64, pictures at x 0 and x 64 pass.
                EXPECT_TRUE(a.texture != b.texture || a.x >= b.x + b.width || b.x >= a.x + a.width ||
                            a.y >= b.y + b.height || b.y >= a.y + a.height);
            }
        }
        for (const PS_TextureSize& size : sizes) {
            EXPECT_LE(size.width, 256);
            EXPECT_LE(size.height, 512);
        }
    }
}

static const PS_MaterialEntry& firstEntry(const PS_ParticleSystem& system) {
    return *system.getConfiguration()->system.emissions.front().particle.imageSets[0].entries[0];
}

TEST(ParticleMaterials, ShareEqualPicturesAndNoOthers) {
    SetFile set;
    set.imageSets[0] = {{"a.tga", SetFile::paint(20, 10, {255, 0, 0})}};
    const PS_ParticleSystem red(set.write(), 1), redAgain(set.write(), 1);
    const PS_MaterialEntry& entry = firstEntry(red);
    // Two systems loaded from equal bytes must point to the very same entry, not just to an equal
    // one.
    EXPECT_EQ(&entry, &firstEntry(redAgain));
    EXPECT_EQ(entry.texture->map.getWidth(), 24);
    EXPECT_EQ(entry.texture->map.getHeight(), 16);
    // The far edge lies half a pixel inside the picture, at 20 - 0.5 of 24 across and 10 - 0.5 of
    // 16 down, since blending between pixels would otherwise reach past it.
    EXPECT_FLOAT_EQ(entry.u + entry.width, 19.5f / 24); // and no pixel of its neighbour
    EXPECT_FLOAT_EQ(entry.v + entry.height, 9.5f / 16);
    EXPECT_STREQ(entry.texture->map.getName(), "Spark: test.rps rgb 24x16");

    // The name stays a.tga and just the pixels change, so a match by name alone would wrongly
    // share the red picture.
    set.imageSets[0][0].image = SetFile::paint(20, 10, {0, 255, 0});
    const PS_ParticleSystem green(set.write(), 1);
    EXPECT_NE(&entry, &firstEntry(green));
    EXPECT_EQ(firstEntry(green).texture->map.getImage()->getPixel(0, 0), G_Color(0, 255, 0));

    // Read anew after a flush, the picture is still the same, and so it is beside others that are forgotten.
    for (auto* const forget : {&PS_ParticleMaterialManager::flushMaterialLoadCache,
                               &PS_ParticleMaterialManager::forgetUnusedPictures}) {
        // The green system still uses its entry, so after either call a new load has to find that
        // entry again instead of making a second one.
        forget();
        EXPECT_EQ(&firstEntry(PS_ParticleSystem(set.write(), 1)), &firstEntry(green));
    }
    set.imageSets[0].push_back({"b.tga", SetFile::paint(8, 8, {0, 0, 255})});
    const PS_ParticleSystem more(set.write(), 1);
    EXPECT_EQ(firstEntry(more).texture->map.getImage()->getPixel(0, 0), G_Color(0, 255, 0));
}

TEST(ParticleMaterials, BlendAPictureAsEachParticleTells) {
    const auto write = [](PS_BlendMode mode) {
        SetFile set;
        // The mode also decides whether SetFile writes alpha pictures, so the two files differ in
        // their pictures as well as in one number.
        set.particle.blendMode = mode;
        return set.write();
    };
    const R_MemoryFile alpha = write(PS_BlendMode::Alpha), additive = write(PS_BlendMode::Additive);
    for (const bool alphaFirst : {true, false}) {
        const PS_ParticleSystem first(alphaFirst ? alpha : additive, 1),
            second(alphaFirst ? additive : alpha, 1);
        for (const PS_ParticleSystem* system : {&first, &second}) {
            // With alphaFirst false, the first system gives true == false, hence Additive, and the
            // second gives false == false, hence Alpha.
            const PS_BlendMode mode =
                (system == &first) == alphaFirst ? PS_BlendMode::Alpha : PS_BlendMode::Additive;
            EXPECT_EQ(firstEntry(*system).blendMode, mode);
            EXPECT_EQ(firstEntry(*system).texture->map.hasAlpha(), mode == PS_BlendMode::Alpha);
            EXPECT_EQ(system->getConfiguration()->materials[0].blendMode, int(mode));
        }
        EXPECT_EQ(&firstEntry(PS_ParticleSystem(alpha, 1)), &firstEntry(alphaFirst ? first : second));
    }
}

// Whichever is drawn first.
TEST(ParticleMaterials, NeverHideOtherParticles) {
    for (const PS_BlendMode mode : {PS_BlendMode::Alpha, PS_BlendMode::Additive, PS_BlendMode::Multiplicative,
                                    PS_BlendMode::AlphaTest}) {
        SetFile set;
        set.particle.blendMode = mode;
        const PS_ParticleSystem system(set.write(), 1);
        EXPECT_EQ(firstEntry(system).texture->unlit.getDepthBufferMode(), P_Material::DEPTH_TEST)
            << int(mode);
    }
}

TEST(ParticleMaterials, NameThePictureThatCannotBeRead) {
    const std::string bytes = testkit::written([](R_MemoryFile& file) {
        SetFile set;
        // The default mode is additive and writes no alpha pictures, so alphaSets needs no partner
        // for this one.
        set.imageSets[0].push_back({"damaged.tga", SetFile::paint(99, 8, {})});
        set.writeTo(file);
    });
    std::string damaged = bytes;
    // The pattern is the TGA header's width of 99, low byte first, and the start of its height.
    // The length 3 is given because the text contains a zero. Setting the high byte to 1 makes the
    // width 0x163, or 355, while the pixels remain those of 99.
    damaged[damaged.find(std::string("\x63\0\x08", 3)) + 1] = 1; // wider than its pixels go
    const testkit::Reading file(damaged);
    EXPECT_THAT(testkit::errorOf([&] { const PS_ParticleSystem system(file, 1); }),
                testing::StartsWith("Unable to read \"damaged.tga\": "));
}

TEST(ParticleMaterials, TakeAlphaFromTheSecondPicture) {
    File->setArchiveHandling(0); // names are ordinary paths
    const testkit::TemporaryFolder folder;
    const std::string path = folder.path().string() + "/";
    // Saving has to be on before the system is loaded, as the pictures are combined during
    // loading. It is switched off again right after, so that later tests write no files.
    PS_ParticleMaterialManager::saveCombinedImages(true);
    PS_ParticleMaterialManager::setCombinedImageSavePath(path);
    SetFile set;
    set.particle.blendMode = PS_BlendMode::AlphaTest;
    set.particle.alphaReference = 9;
    set.particle.flags = PS_Lit;
    set.imageSets = {
        {{"a.tga", SetFile::paint(8, 8, {255, 0, 0})}, {"b.tga", SetFile::paint(8, 8, {0, 0, 9})}}};
    // Twice as large as its colours.
    set.alphaSets = {
        {{"a2.tga", SetFile::paint(16, 16, {40, 40, 40})}, {"b2.tga", SetFile::paint(8, 8, {90, 90, 90})}}};
    const PS_ParticleSystem system(set.write(), 1);
    PS_ParticleMaterialManager::saveCombinedImages(false);

    const PS_CombinedTexture& texture = *firstEntry(system).texture;
    // The colour comes from a.tga and the alpha from a2.tga, whose 16 x 16 pixels have to be
    // shrunk to 8 x 8 to match. The second picture then starts at x 8 with its own alpha of 90.
    EXPECT_EQ(texture.map.getImage()->getPixel(0, 0), G_Color(255, 0, 0, 40));
    EXPECT_EQ(texture.map.getImage()->getPixel(8, 0), G_Color(0, 0, 9, 90));
    EXPECT_EQ(G_Image((path + "PSCombination01.tga").c_str()).getWidth(), 16);
    EXPECT_EQ(G_Image((path + "PSCombination01Alpha.tga").c_str()).getPixel(8, 0).r, 90);

    const P_Material* const material = system.getConfiguration()->materials[0].material;
    EXPECT_EQ(material, &texture.lit);
    EXPECT_TRUE(material->isLightingEnabled());
    EXPECT_TRUE(material->isAlphaTestEnabled());
    EXPECT_EQ(material->getAlphaReference(), 9);
    EXPECT_EQ(material->getTexture(0), &texture.map);

    testkit::Messages messages;
    // The pictures are unchanged and the first system is still alive with a reference of 9. Asking
    // for 10 is reported in one message, and loading goes on.
    set.particle.alphaReference = 10;
    const PS_ParticleSystem other(set.write(), 1);
    EXPECT_THAT(messages.texts, ElementsAre("Inconsistent alpha reference"));
}
