/*
 * Builds flat rectangles as strips of one cell and checks what CoverageMapGenerator makes of them.
 * The first test looks at what fitLightmaps() leaves in the scene: the maps with their sizes, the
 * strips' ids and the polygons' coordinates. The second goes on to createCoverageMaps() and finds
 * a strip's maps by the strip's own index.
 */
#include "lighting/bouncehub/CoverageMapGenerator.h"

#include <gtest/gtest.h>

using namespace GI;

namespace {

struct Rectangle {
    float width, height, density = 1, light = 0;
};

// Each rectangle is a strip of its own, of two triangles.
Scene rectangles(const std::vector<Rectangle>& sizes) {
    Scene scene;
    Cell& cell = scene.addCell();
    for (const Rectangle& size : sizes) {
        const auto first = std::uint32_t(cell.vertices.size()),
                   triangle = std::uint32_t(cell.polygons.size());
        // All rectangles begin at the same point and so overlap in space. They share no vertices,
        // as each adds four of its own.
        for (const M_Vector3& corner : {M_Vector3(), M_Vector3(size.width, 0, 0),
                                        M_Vector3(size.width, size.height, 0), M_Vector3(0, size.height, 0)})
            cell.vertices.push_back(corner + M_Vector3(5, 5, 5));
        for (const std::uint32_t half : {0u, 1u}) {
            Polygon polygon;
            polygon.vertexIndices[0] = first;
            // Counted from first, half 0 takes the corners 0, 1, 2 and half 1 takes 0, 2, 3.
            polygon.vertexIndices[1] = first + 1 + half;
            polygon.vertexIndices[2] = first + 2 + half;
            polygon.radiosity = {size.light, 0, 0};
            cell.polygons.push_back(polygon);
        }
        Strip& strip = cell.strips.emplace_back();
        strip.polygonIndices = {triangle, triangle + 1};
        strip.texelDensity = size.density;
    }
    return scene;
}

TEST(CoverageMapGenerator, FitsOneMapToEachStrip) {
    Scene scene = rectangles({{3, 10}, {300, 0.5f}, {0.5f, 0.5f, 1, 1}, {9, 9, 0}, {0, 0}});
    scene.cells[0].strips.emplace_back(); // without polygons
    // This map has to go: only the five below are expected afterwards, numbered from 0.
    scene.addLightMap();
    CoverageMapGenerator(scene).fitLightmaps();

    // In the order of the rectangles. A side of 10 gets 16 texels and one of 3 gets 4, while 300
    // has to do with 256. The small lamp gets 8 by 8, the strips without density or area 4 by 4.
    const std::pair<int, int> sizes[] = {{16, 4}, {256, 4}, {8, 8}, {4, 4}, {4, 4}};
    ASSERT_EQ(scene.lightMaps.size(), std::size(sizes));
    for (std::uint32_t i = 0; i < std::size(sizes); ++i) {
        const ImageF& map = scene.lightMaps.at(i).imagesF[0];
        EXPECT_EQ(std::pair(map.width(), map.height()), sizes[i]) << i;
        EXPECT_EQ(scene.cells[0].strips[i].lightmapID, i);
    }
    EXPECT_EQ(scene.cells[0].strips.back().lightmapID, NoID);

    // The longest side runs along u. A border of 1.5 texels stays free all around.
    std::set<std::pair<float, float>> corners;
    // Two of the six corners coincide with others, so the set is left with four.
    for (int triangle = 0; triangle < 2; ++triangle)
        for (const M_Vector2& uv : scene.cells[0].polygons[std::size_t(triangle)].lightmapLayer.coordinates)
            corners.emplace(uv.x * 16, uv.y * 4);
    EXPECT_EQ(corners,
              (std::set<std::pair<float, float>>{{1.5f, 1.5f}, {1.5f, 2.5f}, {14.5f, 1.5f}, {14.5f, 2.5f}}));
}

TEST(CoverageMapGenerator, MeasuresWhatStripsCover) {
    // With 1.5 texels free at both ends, 13 units fill the other 13 of 16 texels, so a texel is
    // one unit wide.
    Scene scene = rectangles({{13, 13}, {13, 13}, {5, 0}});
    CoverageMapGenerator generator(scene);
    generator.fitLightmaps();
    generator.createCoverageMaps();
    const ImageIntensityF& coverage = scene.coverageMaps.at(1).intensityF[0];
    const ImageIntensity32& strips = scene.stripIDMaps.at(1).intensity32[0];
    ASSERT_EQ(coverage.width(), 16);
    // The strip's edge at 1.5 runs through the middle of the second texel.
    const float along[] = {0, 0.5f, 1, 1};
    for (int i = 0; i < 4; ++i) {
        EXPECT_NEAR(coverage.pixel(i, 8), along[i], 0.04f) << i;
        EXPECT_NEAR(coverage.pixel(8, 15 - i), along[i], 0.04f) << i;
        // A texel that is only half covered carries the strip's id already.
        EXPECT_EQ(strips.pixel(i, 8), i == 0 ? NoID : 1u);
    }
    // A texel is one square unit here, so the coverage adds up to the area of 169.
    float sum = 0;
    for (std::size_t i = 0; i < coverage.pixelCount(); ++i) sum += coverage.pixels()[i];
    EXPECT_NEAR(sum, 13 * 13, 1.5f);

    // A strip without an area covers nothing.
    const ImageIntensity32& none = scene.stripIDMaps.at(2).intensity32[0];
    EXPECT_EQ(std::count(none.pixels(), none.pixels() + none.pixelCount(), NoID),
              std::ptrdiff_t(none.pixelCount()));
}

} // namespace
