#pragma once

#include "gi/scene/Scene.h"

namespace GI {

// Cells in a row along z, each a floor of 4 by 4 with an opening of 2 by 2 to the next one. The first floor
// gives off the light.
inline Scene chainScene(int cells, float light = 1000) {
    Scene scene;
    for (int i = 0; i < cells; ++i) {
        Cell& cell = scene.addCell();
        const float z = 4 * float(i);
        cell.vertices = {{0, 0, z}, {0, 0, z + 4}, {4, 0, z + 4}, {4, 0, z}};
        cell.polygons.resize(2);
        const std::uint32_t corners[2][3] = {{0, 1, 2}, {0, 2, 3}};
        for (int half = 0; half < 2; ++half) {
            Polygon& polygon = cell.polygons[std::size_t(half)];
            std::copy(std::begin(corners[half]), std::end(corners[half]), polygon.vertexIndices);
            if (i == 0) polygon.radiosity = {light, light, light};
        }
        Strip& strip = cell.strips.emplace_back();
        strip.polygonIndices = {0, 1};
        strip.texelDensity = 1;
    }
    for (int i = 0; i + 1 < cells; ++i) {
        const float z = 4 * float(i + 1);
        for (int side = 0; side < 2; ++side) {
            Portal& portal = scene.addPortal();
            portal.vertices = {{1, 0, z}, {1, 2, z}, {3, 2, z}, {3, 0, z}};
            portal.normal = {0, 0, side == 0 ? -1.0f : 1.0f};
            portal.destinationID = portal.id ^ 1;
            scene.cells[std::uint32_t(i + side)].portalIDs.push_back(portal.id);
        }
    }
    return scene;
}

} // namespace GI
