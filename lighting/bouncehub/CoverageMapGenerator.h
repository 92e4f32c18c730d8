#pragma once

#include "gi/scene/Scene.h"

namespace GI {

// Gives each strip of a scene a light map, with two maps that tell the calculation clients what lies in it:
// which part of each texel the strip covers, and which strip that is. All three have the same id.
class CoverageMapGenerator {
public:
    explicit CoverageMapGenerator(Scene& scene) : m_scene(scene) {}

    // Replaces all light maps and lays the polygons onto the new ones, which are black.
    void fitLightmaps();
    void createCoverageMaps();

private:
    void fitStrip(Cell& cell, Strip& strip);

    Scene& m_scene;
};

} // namespace GI
