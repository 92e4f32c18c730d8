/*
 * Checks what CellSurfaces and its facets make of a cell: blended normals, repeating textures, and
 * an exception when coverage maps have the wrong size or are missing. Two tests build the surfaces
 * from a one-rectangle Room. The one for textures fills in a Facet by hand and needs no scene.
 */
#include "lighting/bounceworker/CellSurfaces.h"

#include "lighting/bounceworker/tests/Room.h"

#include <gtest/gtest.h>

using namespace GI;

namespace {

TEST(CellSurfaces, smoothSurfacesBendBetweenTheirCorners) {
    Scene scene;
    Room room(scene);
    room.add({0, 0, 0}, {0, 0, 4}, {4, 0, 0}, {});
    // Corner vectors lean outwards by 1 at x = 0 and x = 4, so the slope between them is x / 2 -
    // 1: at x = 3 it is 0.5.
    for (Polygon& polygon : room.cell().polygons)
        for (int i = 0; i < 3; ++i)
            polygon.cornerVectors[i] = {room.cell().vertices[polygon.vertexIndices[i]].x > 0 ? 1.0f : -1.0f,
                                        1, 0};
    const CellSurfaces surfaces(scene, room.cell());
    double area = 0;
    for (const TexelSurface& texel : surfaces.texels) {
        if (texel.weight == 0) continue;
        area += double(texel.weight);
        const float slope = texel.point.x / 2 - 1;
        EXPECT_NEAR(texel.normal.x / texel.normal.y, slope, 0.03f);
    }
    EXPECT_NEAR(area, 16, 0.01);
}

TEST(CellSurfaces, picturesRepeat) {
    Image8 picture(2, 1);
    picture.pixel(1, 0).c0 = 7;
    Polygon polygon;
    polygon.textureLayers.resize(1);
    // Ten repeats over ten units: at 3.75 the fraction 0.75 falls on the second pixel, which holds
    // 7.
    polygon.textureLayers[0].coordinates[1] = {10, 0};
    Facet facet;
    facet.corners[1] = {10, 0, 0};
    facet.corners[2] = {0, 10, 0};
    facet.normal = {0, 0, 1};
    facet.source = &polygon;
    facet.texture = &picture;
    for (int i = 0; i < 10; ++i) {
        EXPECT_EQ(facet.surfaceTexel({float(i) + 0.25f, 0, 0}).c0, 0) << i;
        EXPECT_EQ(facet.surfaceTexel({float(i) + 0.75f, 0, 0}).c0, 7) << i;
    }
}

TEST(CellSurfaces, refusesMapsThatDoNotFit) {
    Scene scene;
    Room room(scene);
    room.add({0, 0, 0}, {0, 0, 4}, {4, 0, 0}, {});
    scene.coverageMaps[0].intensityF[0].create(4, 4);
    EXPECT_THROW(CellSurfaces(scene, room.cell()), std::runtime_error);
    scene.coverageMaps.clear();
    EXPECT_THROW(CellSurfaces(scene, room.cell()), std::runtime_error);
}

} // namespace
