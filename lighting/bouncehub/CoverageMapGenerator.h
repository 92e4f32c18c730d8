#pragma once

#include "gi/scene/Scene.h"

#include <span>
#include <vector>

namespace GI {

// Lays the corners of a strip's polygons flat, in light-map texels.
struct StripProjection {
    std::vector<M_Vector3> corners;     // three for each polygon
    std::vector<M_Vector2> coordinates; // from 0 to 1 over the strip
    M_Vector2 extents;                  // of the strip, in texels

    void project(const M_Vector3& uAxis, const M_Vector3& vAxis, float density);
};

// Gives each strip of a scene a light map, with two maps that tell the calculation clients what lies in it:
// which part of each texel the strip covers, and which strip that is.
class CoverageMapGenerator {
public:
    explicit CoverageMapGenerator(Scene& scene) : m_scene(scene) {}

    // Replaces all light maps, and lays the polygons onto the new ones.
    void fitLightmaps();
    void createCoverageMaps(bool withStripIDs);

    // Sets the pixels of a triangle. What reaches past a border comes in again on the opposite side.
    static void rasterizeTriangle(ImageIntensity8& image, std::span<const M_Vector2, 3> corners,
                                  std::uint8_t value);

private:
    void fitStrip(Cell& cell, std::size_t index);
    void createCoverageMap(const Cell& cell, std::uint32_t lightMap, std::size_t strip, bool withStripID);

    Scene& m_scene;
};

} // namespace GI
