/*
 * Builds a hand-filled scene and turns a value into the bytes that a stream writes for it, so that
 * tests can compare whole scenes as strings. The elements refer to each other by id: polygon and
 * strip name light map 9, the texture layer names texture 8 and the cell lists portal 12. The
 * layout test spells these numbers out in order and the dump test prints many of them, so a change
 * here has to be repeated there.
 */
#pragma once

#include "gi/scene/Lumigraph.h"
#include "gi/scene/Scene.h"
#include "gi/stream/MemBinStream.h"

#include <string>

// A scene with one element of every kind, no two of its numbers alike.
inline GI::Scene sampleScene() {
    using namespace GI;
    Scene scene;

    // Key 5 and id 6 differ, so that a writer or a dump that took one for the other would be
    // noticed.
    Cell& cell = scene.cells[5];
    cell.id = 6;
    Polygon polygon;
    for (int i = 0; i < 3; ++i) {
        const float f = float(i);
        polygon.vertexIndices[i] = std::uint32_t(2 - i);
        polygon.cornerVectors[i] = {f, f + 0.25f, f + 0.5f};
        polygon.lightmapLayer.coordinates[i] = {f + 10, f + 20};
    }
    polygon.textureLayers.resize(1);
    polygon.textureLayers[0].textureID = 8;
    polygon.textureLayers[0].coordinates[2] = {0.5f, 0.75f};
    polygon.lightmapLayer.textureID = 9;
    polygon.radiosity = {1.5f, 2.5f, 3.5f};
    polygon.userPolygonID = 77;
    polygon.renderSpec = Polygon::RenderSpec(7);
    polygon.detailOffset = 0.125f;
    polygon.smooth = true;
    cell.polygons = {polygon};

    Strip strip;
    strip.id = 77;
    strip.lightmapID = 9;
    strip.polygonIndices = {0};
    strip.gathered = true;
    strip.indexList = 0;
    strip.fullConeAngle = 30;
    strip.cutoffConeAngle = 60;
    cell.strips = {strip};

    cell.vertices = {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}};
    cell.portalIDs = {12, NoID};
    cell.worldTransform[0][3] = 100;
    cell.indexLists = {{77}, {}};
    cell.energy = 1234;

    Portal& portal = scene.portals[12];
    portal.id = 12;
    portal.destinationID = 13;
    portal.normal = {0, 0, 1};
    portal.vertices = {{1, 1, 0}, {2, 2, 0}};
    portal.convexHull = {{3, 3, 0}};
    portal.sampleDensity = 8;
    portal.directions = 16;

    scene.addLumigraphContainer();

    Texture& texture = scene.textures[8];
    texture.id = 8;
    texture.fileName = "wall";
    texture.format = Texture::Format8;
    texture.images8[0].create(2, 1);
    // The second of two pixels. The first keeps its zeros, which pins down the order of the pixels
    // in the file.
    texture.images8[0].pixel(1, 0) = {10, 20, 30, 40};
    texture.images32[0].create(1, 1);
    texture.intensity8[0].create(1, 1);

    Texture& lightMap = scene.lightMaps[9];
    lightMap.construct(Texture::FormatF);
    lightMap.id = 9;
    lightMap.imagesF[0].create(1, 2);
    lightMap.imagesF[0].pixel(0, 1) = {0.5f, 1, 2};
    scene.addStripIdMap().intensity32[0].create(1, 1);
    scene.addCoverageMap(9).intensityF[0].create(1, 1);

    scene.viewportSize = 128;
    scene.ignorePortals = true;
    return scene;
}

template <class T> std::string bytesOf(T& value, bool native = true) {
    GI::OutMemBinStream out;
    out.setNativeByteOrder(native);
    out << value;
    // The size goes along because the bytes contain zeros, at which a string made from the pointer
    // alone would end.
    return std::string(out.getData(), out.getSize());
}
