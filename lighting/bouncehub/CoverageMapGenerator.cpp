#include "lighting/bouncehub/CoverageMapGenerator.h"

#include "gi/stream/Console.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <set>
#include <span>
#include <utility>

namespace GI {

namespace {

constexpr int LargestSide = 256;
constexpr float Border = 1.5f; // texels around the strip, which only smooth the light at its edges
constexpr int Samples = 16;    // of the coverage along a texel's side
constexpr int Block = Samples / 2;

// The axes of a strip's light map: along its longest outer edge, and across.
struct Axes {
    M_Vector3 u, v;
};

Axes findAxes(const Cell& cell, const Strip& strip) {
    // Each edge in the direction of the polygon that owns it. Between two polygons it runs both ways.
    std::set<std::pair<std::uint32_t, std::uint32_t>> border;
    M_Vector3 normal;
    for (const std::uint32_t index : strip.polygonIndices) {
        const std::uint32_t(&corners)[3] = cell.polygons[index].vertexIndices;
        for (int i = 0; i < 3; ++i) {
            const std::uint32_t from = corners[i], to = corners[(i + 1) % 3];
            if (border.erase({to, from}) == 0) border.emplace(from, to);
        }
        const M_Vector3& origin = cell.vertices[corners[0]];
        const M_Vector3 n = (cell.vertices[corners[1]] - origin) ^ (cell.vertices[corners[2]] - origin);
        if (n.length() / 2 > 1e-7f) normal = n / n.length();
    }
    M_Vector3 longest;
    for (const auto& [from, to] : border) {
        const M_Vector3 edge = cell.vertices[from] - cell.vertices[to];
        if (edge.length() > longest.length()) longest = edge;
    }
    // A strip without any area has no axes, and none of its texels is covered.
    return {longest.normalizeSafe(), (normal ^ longest).normalizeSafe()};
}

int sideFor(float texels, int smallest, bool smallestWanted) {
    if (smallestWanted) return smallest;
    const float limited = std::fmin(std::ceil(texels), float(LargestSide));
    return std::max(smallest, int(std::bit_ceil(unsigned(std::fmax(limited, 1.0f)))));
}

// Where the line from a to b crosses the lower side of a row. An edge that is nearly level stays between its
// ends.
float crossing(const M_Vector2& a, const M_Vector2& b, int row) {
    return a.x + (b.x - a.x) * std::clamp((float(row) + 1 - a.y) / (b.y - a.y), 0.0f, 1.0f);
}

// Sets the pixels of a triangle. The image's sides are powers of two, and what reaches past one comes in
// again on the opposite side.
void rasterizeTriangle(ImageIntensity8& image, M_Vector2 (&corners)[3]) {
    std::stable_sort(std::begin(corners), std::end(corners),
                     [](const M_Vector2& a, const M_Vector2& b) { return a.y < b.y; });
    const auto& [top, middle, bottom] = corners;
    const auto fill = [&](const M_Vector2& from, const M_Vector2& to) {
        for (int row = int(std::nearbyint(from.y)); row < int(std::nearbyint(to.y)); ++row) {
            const auto [left, right] =
                std::minmax({int(crossing(top, bottom, row)), int(crossing(from, to, row))});
            for (int x = left; x < right; ++x)
                image.pixel(x & (image.width() - 1), row & (image.height() - 1)) = 1;
        }
    };
    fill(top, middle);
    fill(middle, bottom);
}

// How many pixels are set in each block of the mask.
ImageIntensity32 countBlocks(const ImageIntensity8& mask) {
    ImageIntensity32 counts(mask.width() / Block, mask.height() / Block);
    for (int y = 0; y < mask.height(); ++y) {
        const std::uint8_t* pixel = &mask.pixel(0, y);
        std::uint32_t* count = &counts.pixel(0, y / Block);
        for (int x = 0; x < mask.width(); ++x) count[x / Block] += pixel[x];
    }
    return counts;
}

} // namespace

void CoverageMapGenerator::fitLightmaps() {
    consolePrintf("Fitting one map per strip\n\n");
    m_scene.clearLightmapData();
    for (auto& [id, cell] : m_scene.cells) {
        for (Polygon& polygon : cell.polygons) polygon.lightmapLayer.textureID = NoID;
        for (Strip& strip : cell.strips) fitStrip(cell, strip);
    }
}

void CoverageMapGenerator::fitStrip(Cell& cell, Strip& strip) {
    strip.lightmapID = NoID;
    if (strip.polygonIndices.empty()) return;

    const Axes axes = findAxes(cell, strip);
    const float density = std::fmax(strip.texelDensity, 0.1f);
    const auto flat = [&](std::uint32_t vertex) {
        return M_Vector2(cell.vertices[vertex].dot(axes.u), cell.vertices[vertex].dot(axes.v)) * density;
    };
    M_Vector2 low = flat(cell.polygons[strip.polygonIndices[0]].vertexIndices[0]), high = low;
    for (const std::uint32_t index : strip.polygonIndices)
        for (const std::uint32_t vertex : cell.polygons[index].vertexIndices) {
            const M_Vector2 corner = flat(vertex);
            low = {std::min(low.x, corner.x), std::min(low.y, corner.y)};
            high = {std::max(high.x, corner.x), std::max(high.y, corner.y)};
        }

    // A lamp needs more texels than a dark strip of its size: its light leaves in parts.
    const int smallest = cell.polygons[strip.polygonIndices[0]].radiosity == ColorF() ? 4 : 8;
    const M_Vector2 extents = high - low;
    const int width = sideFor(extents.x, smallest, strip.texelDensity == 0);
    const int height = sideFor(extents.y, smallest, strip.texelDensity == 0);
    Texture& lightMap = m_scene.addLightMap();
    lightMap.format = Texture::FormatF;
    lightMap.imagesF[0].create(width, height);
    strip.lightmapID = lightMap.id;

    const auto place = [](float position, float extent, int side) {
        const float share = extent > 0 ? position / extent : 0;
        return ((float(side) - 2 * Border) * share + Border) / float(side);
    };
    for (const std::uint32_t index : strip.polygonIndices) {
        Polygon& polygon = cell.polygons[index];
        polygon.lightmapLayer.textureID = lightMap.id;
        for (int i = 0; i < 3; ++i) {
            const M_Vector2 corner = flat(polygon.vertexIndices[i]) - low;
            polygon.lightmapLayer.coordinates[i] = {place(corner.x, extents.x, width),
                                                    place(corner.y, extents.y, height)};
        }
    }
}

void CoverageMapGenerator::createCoverageMaps() {
    consolePrintf("Creating coverage maps..\n");
    for (const auto& [id, cell] : m_scene.cells) {
        for (std::size_t index = 0; index < cell.strips.size(); ++index) {
            const Strip& strip = cell.strips[index];
            if (strip.lightmapID == NoID) continue;
            const ImageF& lightMap = m_scene.lightMaps.at(strip.lightmapID).imagesF[0];
            const int width = lightMap.width(), height = lightMap.height();

            ImageIntensity8 mask(width * Samples, height * Samples);
            for (const std::uint32_t polygon : strip.polygonIndices) {
                M_Vector2 corners[3];
                for (int i = 0; i < 3; ++i) {
                    const M_Vector2& at = cell.polygons[polygon].lightmapLayer.coordinates[i];
                    corners[i] = {at.x * float(mask.width()), at.y * float(mask.height())};
                }
                rasterizeTriangle(mask, corners);
            }

            Texture& coverage = m_scene.addCoverageMap(strip.lightmapID);
            coverage.format = Texture::FormatIntensityF;
            coverage.intensityF[0].create(width, height);
            Texture& stripIDs = m_scene.addStripIdMap();
            stripIDs.format = Texture::FormatIntensity32;
            stripIDs.intensity32[0].create(width, height);

            // The light of a texel reaches to the middles of its neighbours: over two texels each way.
            const ImageIntensity32 counts = countBlocks(mask);
            for (int y = 0; y < height; ++y) {
                for (int x = 0; x < width; ++x) {
                    std::uint32_t count = 0;
                    for (int j = -1; j < 3; ++j)
                        for (int i = -1; i < 3; ++i)
                            count += counts.pixel((2 * x + i) & (counts.width() - 1),
                                                  (2 * y + j) & (counts.height() - 1));
                    coverage.intensityF[0].pixel(x, y) = float(count) / (4 * Samples * Samples);
                    stripIDs.intensity32[0].pixel(x, y) = count == 0 ? NoID : std::uint32_t(index);
                }
            }
        }
    }
}

} // namespace GI
