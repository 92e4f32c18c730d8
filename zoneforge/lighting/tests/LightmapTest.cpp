/*
 * Checks lightmaps by the light they show. Test images are slopes of red and green with a blue of
 * their own, so a texel read from the wrong place or from a neighbour changes the colour. The same
 * bilinear sample() reads both the source image and the packed map, and the two colours are
 * compared. The first two tests take packing and resampling alone; the last one runs a whole
 * document through CombinedLightmaps, plain and compressed.
 */
#include "outside/mathgfx/Dds.h"
#include "samples/levels/RoomBuilder.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/tests/ExportFixture.h"
#include "zoneforge/lighting/CombinedLightmaps.h"
#include "zoneforge/lighting/ImageResampler.h"
#include "zoneforge/lighting/LightmapPacking.h"

#include <random>

using namespace zoneforge;

namespace {

// Bilinear, with the middle of a texel at its half: in 4 texels, 0.5 gives x = 1.5 and mixes
// texels 1 and 2 equally. It needs floor() and not a cast, since 0 gives -0.5, which must round to
// -1 before the clamp.
G_FColor sample(const G_Image& image, const M_Vector2& at) {
    const float x = at.x * float(image.getWidth()) - 0.5f, y = at.y * float(image.getHeight()) - 0.5f;
    const int x0 = int(std::floor(x)), y0 = int(std::floor(y));
    const auto texel = [&](int i, int j) {
        return G_FColor(
            image.getPixel(std::clamp(i, 0, image.getWidth() - 1), std::clamp(j, 0, image.getHeight() - 1)));
    };
    const float u = x - float(x0), v = y - float(y0);
    return texel(x0, y0) * ((1 - u) * (1 - v)) + texel(x0 + 1, y0) * (u * (1 - v)) +
           texel(x0, y0 + 1) * ((1 - u) * v) + texel(x0 + 1, y0 + 1) * (u * v);
}

// At least so many texels from the border.
M_Vector2 keepInside(const M_Vector2& point, const G_Image& image, float texels) {
    const auto inside = [&](float at, int side) {
        // Limited to the middle, because clamp() must not get a lower bound above the upper one:
        // 1.5 texels of a side of 2 would be 0.75.
        const float margin = std::min(texels / float(side), 0.5f);
        return std::clamp(at, margin, 1 - margin);
    };
    return {inside(point.x, image.getWidth()), inside(point.y, image.getHeight())};
}

// Soft light from one side to the other, another one along each axis.
G_Image paintSlope(int width, int height, int seed) {
    G_Image image(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image.getPixel(x, y) = G_Color(std::uint8_t(20 + 200 * x / width),
                                           std::uint8_t(20 + 200 * y / height), std::uint8_t(seed % 250));
    return image;
}

TEST(LightmapPacking, EveryImageIsWholeInItsMap) {
    std::mt19937 random(3);
    // About three sides in four are at most 40 and the others up to 256, the full side of the map.
    const auto side = [&] { return int(1 + random() % (random() % 4 ? 40 : 256)); };
    for (int round = 0; round < 40; ++round) {
        std::vector<G_Image> images;
        // One to 60 images. Steps of 7 below 250 give no two of them the same blue.
        for (int i = int(random() % 60); i >= 0; --i) images.push_back(paintSlope(side(), side(), i * 7));
        const LightmapPacking packing(images, 256);
        for (std::size_t i = 0; i < images.size(); ++i) {
            const LightmapPacking::Place& place = packing.getPlace(i);
            ASSERT_GE(place.map, 0);
            for (const M_Vector2& point : {M_Vector2(0, 0), M_Vector2(0.5f, 0.5f), M_Vector2(0.3f, 1)}) {
                // mapPoint() also stays half a texel inside, so the expected colour has to be
                // taken there too.
                const M_Vector2 held = keepInside(point, images[i], 0.5f);
                const G_FColor wanted = sample(images[i], held);
                const G_FColor found =
                    sample(packing.getMap(place.map).getImage(), packing.mapPoint(i, point));
                ASSERT_NEAR(found.r, wanted.r, 1) << images[i].getWidth() << " x " << images[i].getHeight();
                ASSERT_NEAR(found.g, wanted.g, 1);
                ASSERT_NEAR(found.b, wanted.b, 1) << "a neighbour shines in";
            }
        }
    }
}

TEST(ImageResampler, HalvesWhatLosesLittle) {
    const auto resampled = [](G_Image image) {
        std::vector<G_Image> images;
        images.push_back(std::move(image));
        resampleImages(images);
        return std::pair(images[0].getWidth(), images[0].getHeight());
    };
    G_Image stripes(64, 64);
    // The width is even, so every row begins with black and the stripes change along x only.
    for (int i = 0; i < 64 * 64; ++i) stripes.getPixels()[i] = G_Color(i % 2 ? 255 : 0, 0, 0);
    EXPECT_EQ(resampled(paintSlope(64, 64, 1)), std::pair(32, 32));
    // Sides below 8 stay: 2, 6, 7 and 4 are kept, while 9 is halved and loses its odd texel.
    EXPECT_EQ(resampled(paintSlope(64, 2, 1)), std::pair(32, 2));
    EXPECT_EQ(resampled(paintSlope(6, 64, 1)), std::pair(6, 32));
    EXPECT_EQ(resampled(paintSlope(7, 7, 1)), std::pair(7, 7));
    EXPECT_EQ(resampled(paintSlope(9, 4, 1)), std::pair(4, 4));
    // All rows are equal, so halving the height costs nothing. Only the height is checked.
    EXPECT_EQ(resampled(std::move(stripes)).second, 32);
}

struct LightmapTest : ExportFixture, testing::WithParamInterface<bool> {
    // Panels with lightmaps of all shapes, of which the first is longer than a map of the game.
    void buildGallery() {
        RoomBuilder builder(document);
        KV_LevelEntityMesh& gallery = *builder.addRoom("Gallery", {0, 0, 50}, {90, 8, 60}, {});
        for (int i = 0; i < 80; ++i) {
            const double x = i + 1;
            gallery.addFace({{x, 0, 51}, {x, 4, 51}, {x, 4, 59}, {x, 0, 59}}, builder.plaster);
        }
        builder.addLamp(gallery, {45, 8, 55});
        std::mt19937 random(5);
        // The first polygon with a lightmap gets this size, far wider than a map of 256. The
        // others get 48 to 247 by 48 to 107 texels, about half of them upright.
        int width = 1000, height = 7;
        for (const KV_Polygon& polygon : gallery.m_polygons) {
            KV_Lightmap* const own =
                document.accessLightmapPool()->getLightmap(polygon.m_lightmapMapping.getLightmapID());
            if (!own) continue; // an exit
            own->create(width, height);
            width = int(48 + random() % 200);
            height = int(48 + random() % 60);
            if (random() % 2) std::swap(width, height);
        }
    }
};

INSTANTIATE_TEST_SUITE_P(, LightmapTest, testing::Bool(),
                         [](const auto& run) { return run.param ? "Compressed" : "Plain"; });

// The game sees the light that the document has there, in the middle of each piece of a wall and at its
// corners.
TEST_P(LightmapTest, WallsKeepTheirLight) {
    buildTwoRooms(document);
    buildGallery();
    // Painted after the gallery is built, since create() there sets the sizes that the slopes have
    // to fill.
    for (const auto& [id, lightmap] : document.accessLightmapPool()->lightmaps())
        lightmap->set8BitMap(paintSlope(lightmap->width(), lightmap->height(), int(id) * 40));
    const bool compressed = GetParam();
    ExportOptions options;
    options.ddsLightmaps = compressed;
    LevelExport level(document, options, "");
    ASSERT_TRUE(level.lightmaps.combine(level));
    std::vector<G_Image> maps;
    for (const auto& file : level.lightmaps.getFiles())
        maps.push_back(compressed ? G_decodeDds(G_DdsHeader(file), file)
                                  : G_Image(G_Image::TGA, file.data(), int(file.size())));

    int compared = 0, halved = 0, turned = 0, corners = 0;
    float difference = 0; // at the corners
    for (const KV_LevelEntityMesh* mesh : level.objects.collect<KV_LevelEntityMesh>())
        for (const KV_Polygon& polygon : mesh->m_polygons) {
            const KV_LightmapMapping& mapping = polygon.m_lightmapMapping;
            const auto* const coordinates = level.lightmaps.coordinatesOf(polygon);
            const KV_Lightmap* const own = document.getLightmaps()->getLightmap(mapping.getLightmapID());
            if (!coordinates || !own) continue;
            KV_LightmapCurve curve = *document.getLightmaps()->getLightmapCurve();
            // The scale belongs to the polygon, so its image is made anew with a curve of its own,
            // copied to leave the document's as it is.
            curve.setScale(KV_LightmapCurve::getEqualization(&polygon));
            const std::unique_ptr<G_Image> image = own->getImage(curve);
            halved += own->width() > CombinedLightmaps::MapSize;
            for (std::size_t i = 0; i < polygon.m_triangles.size(); ++i) {
                const KV_Triangle& piece = polygon.m_triangles[i];
                const std::vector<M_Vector2>& places = (*coordinates)[i];
                // The mean of the corners is taken in the map and in the room alike. Where the
                // mapping is linear over the piece, the two means are the same point.
                M_Vector2 there;
                M_Vector3d here;
                for (int corner = 0; corner < piece.size(); ++corner) {
                    there += places[std::size_t(corner)] / float(piece.size());
                    here += piece.getVertexLocal(corner) / piece.size();
                }
                const M_Vector2 step = mapping.getRenderingUV(piece.getVertexLocal(1)) -
                                       mapping.getRenderingUV(piece.getVertexLocal(0));
                const M_Vector2 stepThere = places[1] - places[0];
                // A first edge that runs mainly along the other axis in the map than in its own
                // lightmap is counted as turned.
                turned +=
                    (std::abs(step.x) > std::abs(step.y)) != (std::abs(stepThere.x) > std::abs(stepThere.y));

                const G_FColor wanted = sample(*image, mapping.getRenderingUV(here));
                const G_FColor found = sample(maps[std::size_t(level.lightmaps.indexOf(polygon))], there);
                // A slope over 7 texels changes by almost 30 from one to the next, over 48 by
                // about 4, so small lightmaps are allowed to be further off. Blue does not change
                // within a lightmap and can be held to a narrower limit.
                const bool isLarge = std::min(own->width(), own->height()) >= 48;
                EXPECT_NEAR(found.r, wanted.r, isLarge || !compressed ? 20 : 50)
                    << own->width() << " x " << own->height();
                EXPECT_NEAR(found.g, wanted.g, isLarge ? 20 : 40);
                EXPECT_NEAR(found.b, wanted.b, compressed ? 12 : 8);
                ++compared;
                for (int corner = 0; corner < piece.size(); ++corner, ++corners) {
                    const G_Image& map = maps[std::size_t(level.lightmaps.indexOf(polygon))];
                    const M_Vector2 at = mapping.getRenderingUV(piece.getVertexLocal(corner));
                    // Compared a little inside the border, since the packed coordinates keep away
                    // from it as well.
                    const G_FColor lit = sample(*image, keepInside(at, *image, 1.5f)),
                                   shown = sample(map, places[std::size_t(corner)]);
                    const float off = std::max(std::abs(shown.r - lit.r), std::abs(shown.g - lit.g));
                    difference += off;
                    // Long lightmaps are checked corner by corner, the others only by the mean at
                    // the end.
                    if (own->width() > CombinedLightmaps::MapSize) {
                        EXPECT_LT(off, 20) << "a long wall has lost the light of its height";
                    }
                }
            }
        }
    // These counts make sure that long, turned and ordinary lightmaps really occurred; without
    // them an empty loop would pass. The number of corners is asserted because the mean is divided
    // by it.
    EXPECT_GT(compared, 80);
    EXPECT_GT(halved, 0);
    EXPECT_GT(turned, 0);
    ASSERT_GT(corners, 200);
    EXPECT_LT(difference / float(corners), compressed ? 8 : 2);
}

} // namespace
