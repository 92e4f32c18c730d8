/*
 * Checks the plugin through the functions its module exports, then QMMaterial and QMTexture
 * directly: saving and loading, cloning, shading, sampling, the choice of frames and the message
 * for a lost picture. Tests that need pixels let picture() write the same small image into a
 * temporary folder. The expected colours follow from that image's two pixel values and from the
 * fixed light of Sun, so a change to either changes the numbers in the tests.
 */
#include "maxplugins/qmmaterial/Material.h"

#include "maxplugins/qmmaterial/Resources.h"
#include "maxplugins/qmmaterial/Texture.h"
#include "platform/max/SceneStream.h"
#include "platform/services/Module.h"
#include "testkit/Messages.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

using namespace max;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Two pixels beside each other, over one another twice: dark and half transparent, bright and opaque.
std::string picture(const testkit::TemporaryFolder& folder) {
    // Built with explicit lengths, because the zero bytes of the header would end a C string.
    std::string tga(18, '\0');
    tga[2] = 2, tga[12] = 2, tga[14] = 2, tga[16] = 32, tga[17] = 8;
    // One row is two pixels of four bytes. 0x33 is 51 of 255, the 0.2 that the tests expect, and
    // 0x80 gives an alpha of 128 / 255. Both rows are alike, so the height at which a test samples
    // does not matter.
    for (int row = 0; row < 2; ++row) tga += std::string(3, '\x33') + '\x80' + std::string(4, '\xFF');
    return folder.write("picture.tga", tga);
}

TEST(MaterialPluginTest, SaysWhatItHas) {
    platform::Module plugin;
    ASSERT_TRUE(plugin.load(MODULE));
    auto* const describe = plugin.function<LibDescriptionFunction>("LibDescription");
    EXPECT_THAT(describe(), HasSubstr("QM Material ["));
    EXPECT_EQ(describe(), describe());
    EXPECT_EQ(plugin.function<LibNumberClassesFunction>("LibNumberClasses")(), 2);
    auto* const classes = plugin.function<LibClassDescFunction>("LibClassDesc");
    // With two classes the valid indices are 0 and 1; one past the end and a negative one both
    // give null.
    EXPECT_EQ(classes(2), nullptr);
    EXPECT_EQ(classes(-1), nullptr);
    const std::unique_ptr<Mtl> material(static_cast<Mtl*>(classes(0)->Create()));
    EXPECT_EQ(material->ClassID(), QMMATERIAL_CLASS_ID);
    const std::unique_ptr<Texmap> texture(static_cast<Texmap*>(classes(1)->Create()));
    EXPECT_EQ(texture->ClassID(), QMTEXTURE_CLASS_ID);

    // The strings come from eight buffers used in turn. After seven more calls the first text is
    // still intact; the ninth call gets the first buffer again, so the pointers are equal and the
    // old text is gone.
    const char* const first = GetString(CategoryString);
    for (int i = 0; i < 7; ++i) GetString(UINT(i) + 1);
    EXPECT_STREQ(first, "Zorvel");
    EXPECT_EQ(GetString(11), first);
    EXPECT_STREQ(first, "");
}

// Saves one material in the current layout, then loads it with its version number set back, to see
// which fields an older file is trusted to hold. Fields newer than the file's version keep their
// defaults.
TEST(MaterialTest, FilesOfAllVersionsAreRead) {
    QMMaterial material;
    material.SetName("Wall");
    material.m_reflectionMode = 2;
    material.m_maskChannel = 1;
    material.m_alphaReference = 77;
    material.m_alphaReferenceFloat = 3;
    material.m_diffuse = {0.25f, 0.5f, 1};
    material.m_diffuseOn = material.m_maskOn = true;
    material.SetSubTexmap(QMMaterial::Diffuse, new QMTexture);
    ISave save;
    ASSERT_EQ(material.Save(&save), IO_OK);
    for (const int version : {0x101, 0x102, 0x103}) {
        std::string data = save.data();
        const std::string current = {'\x03', '\x01', 0, 0};
        // The version 0x103 lies in the data with its low byte first. Replacing that one byte is
        // enough, since 0x101 to 0x103 differ in nothing else.
        data[data.find(current)] = char(version);
        ILoad load(data);
        QMMaterial read(TRUE);
        ASSERT_EQ(read.Load(&load), IO_OK);
        EXPECT_EQ(read.GetName(), "Wall");
        EXPECT_EQ(read.m_diffuse, material.m_diffuse);
        EXPECT_EQ(read.m_alphaReferenceFloat, 3);
        EXPECT_TRUE(read.m_diffuseOn);
        EXPECT_FALSE(read.m_maskOn); // without a map
        EXPECT_EQ(read.m_maskChannel, version >= 0x102);
        // The mask channel counts from 0x102 on, the alpha reference from 0x103 on. A 0x102 file
        // thus gives channel 1 but the default reference 240, although 77 is in the data.
        EXPECT_EQ(read.m_alphaReference, version >= 0x103 ? 77 : 240);
    }
    // Cuts the file off at each length short of the whole. The result is not compared with
    // anything; loading just has to come back.
    for (std::size_t length = 1; length < save.data().size(); ++length) {
        ILoad load(std::string_view(save.data()).substr(0, length));
        QMMaterial(TRUE).Load(&load);
    }
}

TEST(MaterialTest, ClonesShareNothing) {
    QMMaterial material;
    material.m_reflectionMode = 2;
    auto* const map = new QMTexture;
    map->SetName("map");
    map->m_filtering = 4;
    material.SetSubTexmap(QMMaterial::Diffuse, map);
    // One map in two slots: the clone has to copy it once and use that copy in both.
    material.SetSubTexmap(QMMaterial::Reflection, map);
    EXPECT_EQ(map->GetUVGen()->GetUVWSource(), UVWSRC_EXPLICIT2);
    RemapDir remap;
    const std::unique_ptr<QMMaterial> copy(static_cast<QMMaterial*>(material.Clone(remap)));
    auto* const copied = static_cast<QMTexture*>(copy->GetSubTexmap(QMMaterial::Diffuse));
    EXPECT_NE(copied, map);
    EXPECT_EQ(copied, copy->GetSubTexmap(QMMaterial::Reflection)); // but what was shared still is
    EXPECT_EQ(copied->m_filtering, 4);
    EXPECT_TRUE(copy->m_reflectionOn);
    // Resetting the original must not reach the copy's map, whose name is read next.
    material.Reset();
    EXPECT_EQ(copied->GetName(), "map");
    EXPECT_EQ(copy->GetSubTexmap(5), nullptr);
    EXPECT_EQ(copy->GetSubTexmapSlotName(7), "Unknown");
}

TEST(MaterialTest, TellsTheRendererWhatItNeeds) {
    QMMaterial material;
    EXPECT_EQ(material.Requirements(0), 0x400);
    material.m_twoSided = material.m_wireFrame = true;
    EXPECT_EQ(material.Requirements(0), 0x403);
    // Vertex alpha alone asks for nothing more while its value is untouched. Lowered to 0.25 it
    // adds 8 to 0x403, which makes 0x40B, and the transparency becomes 1 - 0.25 = 0.75.
    material.m_vertexAlpha = true;
    EXPECT_EQ(material.Requirements(0), 0x403);
    material.m_vertexAlphaValue = 0.25f;
    EXPECT_EQ(material.Requirements(0), 0x40B);
    EXPECT_EQ(material.GetXParency(), 0.75f);
    material.m_invisibleGeometry = true;
    EXPECT_EQ(material.GetXParency(), 1);
}

// A light that gives the same answer for any point: white, from straight above along z, with a
// diffuse part of 0.5. This keeps the expected colours simple enough to work out by hand.
struct Sun : LightDesc {
    bool Illuminate(ShadeContext&, const Point3&, Color& color, Point3& direction, float& cosine,
                    float& diffuse) override {
        color = {1, 1, 1}, direction = {0, 0, 1}, cosine = 1, diffuse = 0.5f;
        return true;
    }
};

TEST(MaterialTest, ShadesAPoint) {
    const testkit::TemporaryFolder folder;
    QMMaterial material;
    material.m_diffuse = {1, 0.5f, 0};
    material.m_specular = {0.25f, 0.25f, 0.25f};
    Sun sun;
    ShadeContext context;
    context.lights = {&sun};
    context.ambientLight = {0.125f, 0, 0};
    material.Shade(context);
    // Diffuse colour times light plus ambient: red 1 * (0.5 + 0.125) = 0.625, green 0.5 * 0.5 =
    // 0.25. The specular colour adds its 0.25 to each channel once its lighting is switched on.
    EXPECT_EQ(context.out.c, Color(0.625f, 0.25f, 0));
    material.m_specularLighting = 1;
    material.Shade(context);
    EXPECT_EQ(context.out.c, Color(0.875f, 0.5f, 0.25f));
    EXPECT_EQ(context.out.t, Color());

    // The picture's left half: a fifth grey, half transparent.
    auto* const map = new QMTexture;
    map->SetMapName(picture(folder).c_str());
    ASSERT_NE(map->GetBitmap(0), nullptr);
    material.SetSubTexmap(QMMaterial::Opacity, map);
    material.m_vertexAlpha = true;
    material.m_vertexAlphaValue = 0.5f;
    material.Shade(context);
    // The map's grey of 0.2 is the opacity, which leaves 0.8 to shine through, and the vertex
    // alpha halves that to 0.4. The tolerance tells this 0.5 from the pixel's own alpha of 128 /
    // 255. The colour is scaled by the opacity alone.
    EXPECT_NEAR(context.out.t.r, 0.8f * 0.5f, 1e-5);
    EXPECT_NEAR(context.out.c.r, 0.875f * 0.2f, 1e-5);
    context.mode = SCMODE_SHADOW;
    material.Shade(context);
    // For shadows the point counts as solid, whatever the map and the vertex alpha say.
    EXPECT_EQ(context.out.t, Color());
}

TEST(TextureTest, SamplesItsPicture) {
    const testkit::TemporaryFolder folder;
    QMTexture map;
    ShadeContext context;
    EXPECT_EQ(map.EvalColor(context), AColor(0, 0, 0, 0));
    map.SetMapName(picture(folder).c_str());
    ASSERT_NE(map.GetBitmap(0), nullptr);
    const auto at = [&](float u) {
        // Without this the context could hand back the colour of the point sampled before.
        context.ClearCache();
        context.uvw[0] = {u, 0.5f, 0};
        return map.EvalColor(context);
    };
    EXPECT_NEAR(at(0.1f).r, 0.2, 1e-4);
    EXPECT_NEAR(at(-0.1f).r, 1, 1e-4); // goes on forever
    // A sample as wide as the whole picture averages both pixels: (0.2 + 1) / 2 = 0.6.
    context.pixelU = 1;
    EXPECT_NEAR(at(0.5f).r, 0.6, 1e-4);
    context.pixelU = 0;
    map.SetPremultAlpha(false);
    // With the flag off the colour is multiplied by the alpha: 0.2 * 128 / 255 is about 0.1.
    EXPECT_NEAR(at(0).r, 0.2 * 128 / 255, 1e-4);
    map.SetAlphaAsRGB(true);
    EXPECT_NEAR(at(0).g, 128 / 255.0, 1e-4);
    EXPECT_GT(map.EvalNormalPerturb(context).x + 1, 0);
    EXPECT_EQ(map.GetFullName(), " (picture.tga)");
}

TEST(TextureTest, PlaysItsFrames) {
    const testkit::TemporaryFolder folder;
    std::string names;
    // The pictures named in the list are never written; the number of lines alone decides the
    // number of frames.
    for (int i = 0; i < 10; ++i) names += "frame.tga\n";
    QMTexture map;
    map.SetMapName(folder.write("all.ifl", names).c_str());
    SetFrameRate(30);
    const auto frames = [&](int condition) {
        map.SetEndCondition(condition);
        std::vector<int> result;
        // At 30 frames a second one frame lasts 160 ticks. The frames chosen lie before the start,
        // on both ends, just past the end and in the third round.
        for (const int frame : {-1, 0, 9, 10, 13, 25}) result.push_back(map.CalcFrame(frame * 160));
        return result;
    };
    map.m_playbackFPS = 30;
    // Ten frames. Condition 0 starts over, so 13 gives 3 and -1 gives 9. Condition 1 runs back and
    // forth with both end frames shown twice: 13 gives 19 - 13 = 6, and 25 gives 5 again.
    // Condition 2 stays on the nearest end.
    EXPECT_THAT(frames(0), ElementsAre(9, 0, 9, 0, 3, 5));
    EXPECT_THAT(frames(1), ElementsAre(0, 0, 9, 9, 6, 5));
    EXPECT_THAT(frames(2), ElementsAre(0, 0, 9, 9, 9, 9));
    map.m_playbackFPS = 15;
    // At half the scene's rate, scene frame 8 shows picture 8 * 15 / 30 = 4. A rate of 0 stands
    // still on the first.
    EXPECT_EQ(map.CalcFrame(8 * 160), 4);
    map.m_playbackFPS = 0;
    EXPECT_EQ(map.CalcFrame(8 * 160), 0);

    map.m_endCondition = 2;
    ISave save;
    map.Save(&save);
    ILoad load(save.data());
    QMTexture read;
    ASSERT_EQ(read.Load(&load), IO_OK);
    EXPECT_EQ(read.GetEndCondition(), 2);
    EXPECT_STREQ(read.GetMapName(), map.GetMapName());

    // Neither what the file has lost nor another picture's frames are asked for.
    folder.write("all.ifl", "frame.tga\nframe.tga\n");
    read.reloadBitmap(0);
    EXPECT_EQ(read.bitmapInfo().LastFrame(), 1);
    map.SetMapName((folder / "lost.tga").c_str());
    EXPECT_EQ(map.bitmapInfo().LastFrame(), 0);
}

// Makes an empty handle without looking at the bitmap, so a non-null result shows merely that the
// texture got as far as asking for one.
struct NoHandles : TexHandleMaker {
    TexHandle* MakeHandle(Bitmap*, unsigned) override { return new TexHandle; }
};

TEST(TextureTest, AMissingPictureIsToldOnce) {
    const testkit::TemporaryFolder folder;
    const testkit::Messages messages;
    NoHandles maker;
    QMTexture map;
    map.SetMapName((folder / "lost.tga").c_str());
    EXPECT_EQ(map.GetActiveTexHandle(0, maker), nullptr);
    // The second request fails as well but must add no second message, since a renderer may ask
    // again for each redraw.
    EXPECT_EQ(map.GetActiveTexHandle(0, maker), nullptr);
    EXPECT_THAT(messages.texts, ElementsAre("File 'lost.tga' not found"));
    map.SetMapName(picture(folder).c_str());
    TexHandle* const shown = map.GetActiveTexHandle(0, maker);
    EXPECT_NE(shown, nullptr);
}

} // namespace
