#pragma once

#include "gi/scene/Lumigraph.h"
#include "gi/scene/Scene.h"

#include <optional>
#include <set>
#include <vector>

namespace GI {

// The part of a scene that a client needs to light one cell, and the sizes of the cell's light maps, which do
// not travel. Behind it a cell file holds the light that has arrived through each of the cell's portals.
void writeCell(BinStream& file, const Scene& scene, const Cell& cell, bool ownLight);

// What a client returns for a cell: the light for its light maps, and the light that leaves through its
// portals.
struct FinishedCell {
    Scene::Table<Texture> lightMaps;
    std::vector<std::optional<Lumigraph>> portalLight; // in the order of the cell's portals

    // Throws a StreamError unless everything is there and consists of sound numbers that fit the cell.
    void read(BinStream& file, const Scene& scene, const Cell& cell);
};

// The light maps that a cell's polygons use.
std::set<std::uint32_t> lightMapsOf(const Cell& cell);

} // namespace GI
