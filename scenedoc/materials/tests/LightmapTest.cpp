// Lightmaps in their pool, the curve that shows them, where they lie on polygons, and light sampled in space.

#include "scenedoc/document/tests/LevelFixture.h"
#include "scenedoc/entities/VolumeLighting.h"
#include "scenedoc/entities/tests/RecordOf.h"
#include "scenedoc/geometry/tests/MeshFixture.h"
#include "scenedoc/materials/Material.h"

#include <cmath>
#include <limits>

using testing::ElementsAre;
using Vector3 = M_Vector3Template<float>;

namespace {

struct Lightmaps : LevelFixture {
    // Makes a lightmap of two texels. The first has values above 255, below 0 and with a fraction,
    // to show how they are converted; the second holds the ID in red, so that a test can tell
    // lightmaps apart. References are counted apart from the allocation, so 0 leaves a lightmap
    // that nobody uses.
    KV_Lightmap* add(std::uint32_t id, int references) {
        KV_Lightmap* lightmap = pool.allocateNew(id);
        lightmap->setValidLightmap(GI::ImageTemplate<GI::ColorF>(2, 1));
        lightmap->setPixel(0, 0, {300, -5, 100.9f});
        lightmap->setPixel(1, 0, {float(id), 0, 0});
        while (references-- > 0) pool.referenceLightmap(id);
        return lightmap;
    }

    KV_LightmapPool pool;
};

TEST_F(Lightmaps, GoWithTheirLastReference) {
    EXPECT_EQ(pool.getNextFreeID(), 0u);
    add(3, 0);
    add(7, 2);
    // One past the highest ID in use, not the first gap, which would be 0.
    EXPECT_EQ(pool.getNextFreeID(), 8u);
    // Neither the ID that stands for no lightmap nor an unknown one may disturb the pool or add a
    // message to those checked below.
    pool.referenceLightmap(KV_LightmapMapping::NoLightmap);
    pool.dereferenceLightmap(KV_LightmapMapping::NoLightmap);
    pool.dereferenceLightmap(99);
    // Drops lightmap 3, which has no references, and says so; lightmap 7 has two and stays until
    // the second is given back.
    pool.debugCheck();
    EXPECT_THAT(messages, ElementsAre("REPORT THIS TO PROGRAMMERS: Lightmaps with zero refcount loaded: 3"));
    EXPECT_EQ(pool.getCount(), 1);
    pool.dereferenceLightmap(7);
    EXPECT_TRUE(pool.getLightmap(7));
    pool.dereferenceLightmap(7);
    EXPECT_FALSE(pool.getLightmap(7));
    add(0, 1);
    // One past this ID would be NoLightmap itself, so the pool has to look for a gap, and with 0
    // taken that is 1.
    add(KV_LightmapMapping::NoLightmap - 1, 1);
    EXPECT_EQ(pool.getNextFreeID(), 1u);
}

TEST_F(Lightmaps, LoseNothingInTheirRecord) {
    add(7, 1)->setPassThrough(true);
    add(3, 1);
    pool.getLightmapCurve()->set(100, 10, 240, 0.5f);
    const std::string saved = recordOf(pool);
    KV_LightmapPool loaded;
    readRecord(loaded, saved);
    // Comparing the bytes of both records covers every stored field; the checks after it look at
    // single values through the interface.
    EXPECT_EQ(recordOf(loaded), saved);
    EXPECT_TRUE(loaded.getLightmap(7)->isPassThrough());
    EXPECT_EQ(loaded.getLightmap(3)->getPixel(1, 0), G_FColor(3, 0, 0, 255));
    EXPECT_EQ(loaded.getLightmapCurve()->mapColorExponential(300),
              pool.getLightmapCurve()->mapColorExponential(300));

    // A record that ends early must throw at whatever byte it is cut, and never pass for a shorter
    // one.
    for (std::size_t length = 0; length < saved.size(); ++length) {
        KV_LightmapPool cut;
        EXPECT_THROW(readRecord(cut, saved.substr(0, length)), R_Exception*) << length;
    }
    R_MemoryFile huge(256u);
    // 0x10000 times 0x10000 is 2 to the power of 32, which becomes 0 in 32 bits, so a size worked
    // out in those would look small enough to read.
    huge << 1 << R_ULong(0) << 0x10000u << 0x10000u << 1.0;
    EXPECT_THROW(readRecord(loaded, testkit::bytesOf(huge)), R_Exception*);
}

TEST_F(Lightmaps, AreReadFromFilesWithoutChunks) {
    R_MemoryFile file(256u);
    // One lightmap with ID 5, one texel wide and two high, with no chunk around it. Each texel has
    // four floats, so the second begins with 5; its fourth value, 8, is not kept, and alpha reads
    // as 255. The curve is not in such a file and keeps its default middle.
    file << 1 << R_ULong(5) << 1u << 2u;
    const float pixels[] = {1, 2, 3, 4, 5, 6, 7, 8};
    file.write(pixels, sizeof pixels);
    readRecord(pool, testkit::bytesOf(file));
    EXPECT_EQ(pool.getLightmap(5)->getPixel(0, 1), G_FColor(5, 6, 7, 255));
    EXPECT_EQ(pool.getLightmapCurve()->getMiddle(), 128);
}

TEST_F(Lightmaps, AreShownThroughTheCurveOrAsTheyAre) {
    KV_Lightmap* lightmap = add(1, 1);
    KV_LightmapCurve& curve = *pool.getLightmapCurve();
    curve.set(128, 0, 255, 1);
    EXPECT_NEAR(lightmap->getImage(curve)->getPixel(0, 0).r, curve.mapColorExponential(300), 1);
    lightmap->setPassThrough(true);
    // Passing through skips the curve but still has to fit bytes: 300 becomes 255, -5 becomes 0
    // and 100.9 loses its fraction.
    EXPECT_EQ(lightmap->getImage(curve)->getPixel(0, 0), G_Color(255, 0, 100));

    G_Image picture(1, 1);
    picture.getPixel(0, 0) = {1, 2, 3};
    lightmap->set8BitMap(picture);
    EXPECT_EQ(lightmap->getPixel(0, 0), G_FColor(1, 2, 3, 255));
    KV_Lightmap copy(*lightmap);
    EXPECT_EQ(copy.getID(), 1u);
    // A copy keeps the ID but must not share the texture it is drawn with. With the same curve,
    // asking the copy again returns the same object.
    EXPECT_NE(copy.getRenderTexture(curve), lightmap->getRenderTexture(curve));
    KV_RenderTexture* drawn = copy.getRenderTexture(curve);
    EXPECT_EQ(copy.getRenderTexture(curve), drawn);
}

TEST(LightmapCurve, BendsAtItsMiddle) {
    KV_LightmapCurve curve;
    EXPECT_EQ(curve.mapColorExponential(0), 0);
    EXPECT_EQ(curve.mapColorExponential(77), 77); // not equalized: as it comes
    curve.set(64, 20, 200, 1);
    EXPECT_FLOAT_EQ(curve.mapColorExponential(0), 20);
    // Up to the middle the curve is a straight line from the minimum to 128. Light 32 is half of
    // 64, so it gives 20 + (128 - 20) / 2 = 74. Beyond the middle it bends towards the maximum,
    // and the two parts must meet at 128.
    EXPECT_FLOAT_EQ(curve.mapColorExponential(32), 74);
    EXPECT_NEAR(curve.mapColorExponential(63.999f), 128, 0.01);
    EXPECT_NEAR(curve.mapColorExponential(64), 128, 0.01);
    EXPECT_NEAR(curve.mapColorExponential(5000), 200, 0.01);
    // The scale applies to the result: 128 becomes 64.
    curve.setScale(0.5f);
    EXPECT_NEAR(curve.mapColorExponential(64), 64, 0.01);

    G_Color color;
    curve.setScale(1);
    // All channels share one factor: 5000 gives 200, so 2500 gives 100, and 0 stays 0 instead of
    // rising to the minimum of 20.
    curve.mapColor(color, {5000, 2500, 0}); // keeps its hue below the maximum
    EXPECT_EQ(color, G_Color(200, 100, 0));

    // A middle of 0 is replaced by 128. The curve had 64 before, so this is not just the old value
    // kept.
    curve.set(0, 0, 255, 1);
    EXPECT_EQ(curve.getMiddle(), 128);
    EXPECT_TRUE(std::isfinite(curve.mapColorExponential(0)));
}

TEST(LightmapCurve, BrightLightApproachesEveryMaximum) {
    // With a maximum of 128 the upper part has no room left to rise, and just above that it has
    // almost none. The curve must neither fall nor miss its maximum there.
    for (const float max : {128.0f, 128.001f, 129.0f, 130.0f, 255.0f}) {
        KV_LightmapCurve curve;
        curve.set(128, 0, max, 1);
        float last = 0;
        for (const float light : {100.0f, 127.99f, 128.0f, 128.5f, 140.0f, 255.0f, 5000.0f}) {
            const float shown = curve.mapColorExponential(light);
            EXPECT_GE(shown, last) << max << " " << light;
            last = shown;
        }
        EXPECT_NEAR(last, max, 0.01);
    }
}

TEST(LightmapCurve, HoldsBrightMaterialsBack) {
    KV_Polygon polygon;
    EXPECT_EQ(KV_LightmapCurve::getEqualization(&polygon), 1);
    KV_TextureList textures;
    KV_Material material;
    polygon.setMaterial(&material);
    // A material without any texture counts as black and is not held back, just like a polygon
    // without a material.
    EXPECT_EQ(KV_LightmapCurve::getEqualization(&polygon), 1); // black
    G_Image white(1, 1);
    white.getPixel(0, 0) = {255, 255, 255};
    // The texture gets the bytes of an image file, since it decodes its picture from its source.
    const G_Image::Buffer file = white.saveBuffer(G_Image::TGA);
    KV_Texture* texture = textures.addNew();
    texture->setSourceFormat(G_Image::TGA);
    texture->setSource({file.begin(), file.end()});
    material.addDiffuseTexture(texture);
    EXPECT_FLOAT_EQ(KV_LightmapCurve::getEqualization(&polygon), 0.5f);
    // The material is destroyed before the polygon, which was declared first, so the polygon has
    // to let go of it here.
    polygon.setMaterial(nullptr);
}

struct LightmapMapping : MeshFixture {};

TEST_F(LightmapMapping, CoversThePolygonAtItsResolution) {
    const KV_Polygon* wall = mesh->addFace({{1, 0, 0}, {1, 5, 0}, {1, 5, 10}, {1, 0, 10}});
    int sizes[2];
    M_PlanarSpace3d space;
    // Four texels per unit plus one: 5 * 4 + 1 = 21 and 10 * 4 + 1 = 41. Which side comes first is
    // left open.
    KV_LightmapMapping::determineLightmapSize(wall, 4, sizes[0], sizes[1], space);
    EXPECT_THAT(sizes, testing::UnorderedElementsAre(21, 41));
    for (const Vector& corner : cornersOf(*wall)) {
        const auto uv = space.project(corner);
        for (int axis = 0; axis < 2; ++axis) {
            // In the outer texels.
            const double texel = uv[axis] * sizes[axis];
            EXPECT_TRUE((texel > 0 && texel < 1) || (texel > sizes[axis] - 1 && texel < sizes[axis]))
                << texel;
        }
    }
    // Sizes stay between 4 and 256. A resolution that is not a number has to end at the lower
    // limit as well.
    for (const auto& [resolution, size] : {std::pair(0.0f, 4), {1e9f, 256}, {std::nanf(""), 4}}) {
        KV_LightmapMapping::determineLightmapSize(wall, resolution, sizes[0], sizes[1], space);
        EXPECT_THAT(sizes, ElementsAre(size, size)) << resolution;
    }
}

TEST_F(LightmapMapping, KeepsTheFrameOfALightmapAndSurvivesFiles) {
    const KV_Polygon* wall = mesh->addFace({{1, 0, 0}, {1, 5, 0}, {1, 5, 10}, {1, 0, 10}});
    KV_LightmapMapping mapping;
    mapping.setResolution(2);
    mapping.setValidLightmapID(5);
    // With a valid lightmap the frame is left alone, since the light in it was laid out for that
    // frame. Passing true fits it anew all the same.
    mapping.initialFitLightmap(wall, false);
    EXPECT_EQ(mapping.getPhysicalSpace().basis, M_Matrix3d());
    mapping.initialFitLightmap(wall, true);
    EXPECT_NE(mapping.getPhysicalSpace().basis, M_Matrix3d());

    KV_LightmapMapping loaded;
    readRecord(loaded, recordOf(mapping));
    EXPECT_EQ(recordOf(loaded), recordOf(mapping));
    EXPECT_EQ(loaded.getLightmapID(), 5u);

    R_MemoryFile flat(512u);
    // Nothing can be projected with a frame of zeros, but the resolution and the ID that follow it
    // must still be read.
    for (int i = 0; i < 17; ++i) flat << 0.0; // a frame without any extent
    flat << 3.0f << R_ULong(6);
    flat.toRead();
    loaded.load(flat);
    EXPECT_EQ(loaded.getLightmapID(), 6u);
    EXPECT_EQ(loaded.getResolution(), 3);
}

struct VolumeLighting : LevelFixture {
    // Red gives the ambient light as a share of 255, so 127.5 is sampled as 0.5. Hue 85 is a third
    // of the way round, which is green, and with intensity 2 the directional light is 2 in green.
    // A direction byte of 255 stands for (255 - 128) / 128.
    static KV_VolumeLighting::LightingData cell(float red) {
        KV_VolumeLighting::LightingData data;
        data.ambient[0] = red;
        data.hue = 85; // green
        data.saturation = 255;
        data.direction[1] = 255;
        data.intensity = 2;
        return data;
    }
};

TEST_F(VolumeLighting, IsBlendedBetweenTheCellsOfTheNearestGrid) {
    KV_VolumeLighting lighting;
    // Starts with values that sampling has to overwrite even when there is no grid.
    Vector3 ambient(9, 9, 9), directional, direction;
    lighting.sample({}, ambient, directional, direction);
    EXPECT_EQ(ambient, Vector3());

    // The cells lie at x = 0, 2 and 4, so x = 1 is halfway between red 0 and 255. Points outside
    // take the nearest place on the grid. The point at 6.9 is 2.9 away from this grid and 3.1 from
    // the other, so this one lights it.
    lighting.addGrid({0, 0, 0}, {4, 0, 0}, 3, 1, 1, {cell(0), cell(255), cell(0)});
    lighting.addGrid({10, 0, 0}, {12, 2, 2}, 2, 2, 2, std::vector(8, cell(127.5f)));
    const struct {
        Vector3 point;
        float red;
    } cases[] = {{{1, 0, 0}, 0.5f}, {{2, 0, 0}, 1},     {{3, 5, 5}, 0.5f},   {{-9, 0, 0}, 0},
                 {{4, 0, 0}, 0},    {{12, 2, 2}, 0.5f}, {{99, 99, 0}, 0.5f}, {{6.9f, 0, 0}, 0}};
    for (const auto& expected : cases) {
        lighting.sample(expected.point, ambient, directional, direction);
        EXPECT_NEAR(ambient.x, expected.red, 0.001) << expected.point.x;
        EXPECT_NEAR(directional.x, 0, 0.001);
        EXPECT_NEAR(directional.y, 2, 0.001);
        EXPECT_NEAR(direction.y, 127.0 / 128, 0.001);
    }
    const float nan = std::numeric_limits<float>::quiet_NaN();
    // No result is expected for such a point; the call just has to return.
    lighting.sample({nan, nan, nan}, ambient, directional, direction);

    const std::string saved = recordOf(lighting);
    KV_VolumeLighting loaded;
    readRecord(loaded, saved);
    EXPECT_EQ(recordOf(loaded), saved);
    for (std::size_t length = 0; length < saved.size(); length += 5)
        EXPECT_THROW(readRecord(loaded, saved.substr(0, length)), R_Exception*) << length;
}

TEST_F(VolumeLighting, ReadsTheOneGridOfOldFilesAndNoImpossibleOnes) {
    const auto write = [](int version, int x, int y, int z) {
        R_MemoryFile file(256u);
        file.createChunk(0, version);
        // Version 0 has no count of grids, because it holds exactly one.
        if (version > 0) file << 1u;
        file << x << y << z << Vector3() << Vector3(1, 1, 1);
        const auto data = cell(1);
        file.write(&data, sizeof data);
        file.closeChunk();
        return testkit::bytesOf(file);
    };
    KV_VolumeLighting lighting;
    readRecord(lighting, write(0, 1, 1, 1));
    EXPECT_EQ(lighting.getGrids().size(), 1u);
    // Two cells are announced and one is there.
    EXPECT_THROW(readRecord(lighting, write(1, 1, 1, 2)), R_Exception*);
    // The product of these sizes is 1, which fits the one cell, so the signs have to be checked by
    // themselves.
    EXPECT_THROW(readRecord(lighting, write(1, -1, -1, 1)), R_Exception*);
    // This product does not even fit 64 bits.
    EXPECT_THROW(readRecord(lighting, write(1, 0x7FFFFFFF, 0x7FFFFFFF, 0x7FFFFFFF)), R_Exception*);
    // The grid of the first read is still there after the failed ones.
    EXPECT_EQ(lighting.getGrids().size(), 1u);
}

} // namespace
