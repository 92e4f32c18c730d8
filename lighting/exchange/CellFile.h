#pragma once

#include "gi/scene/Lumigraph.h"
#include "gi/scene/Scene.h"

#include <optional>
#include <set>
#include <string>
#include <vector>

// The files in the share through which a cell gets to a client, and its light back to the server.
namespace GI {

// --- to a client

std::string cellFileName(std::string_view share, unsigned connection);

// What a client needs to light one cell: the cell's part of the scene, and the sizes of its light maps, which
// do not travel themselves. Behind it, for each of the cell's portals, follows the Lumigraph with the light
// that has arrived there.
void writeCell(BinStream& file, const Scene& scene, const Cell& cell, bool ownLight);
// The light maps are there, and black. Throws a std::exception when they do not fit the cell, or when there
// is none.
void readCell(BinStream& file, Scene& scene);

// --- and back

// Begins with the number of the dispatch, by which the server knows its own.
std::string resultFileName(std::string_view share, std::uint32_t dispatch);
std::uint32_t dispatchOf(std::string_view resultFile); // 0 for other files
constexpr std::string_view AnyResult = "*CELLFINISHED*";

// The light in the scene of readCell, which loses what the server has already.
void writeLight(BinStream& file, Scene& scene);
// Behind it, for each of the cell's portals: the light that leaves through it, or null.
void writeLeavingLight(BinStream& file, Lumigraph* light);

// Both, as the server reads them.
struct FinishedCell {
    Scene::Table<Texture> lightMaps;
    Scene::Table<Texture> coverageMaps;                // with the shared texels: see SharedTexels.h
    std::vector<std::optional<Lumigraph>> portalLight; // in the order of the cell's portals

    // Throws a StreamError unless everything is there and consists of sound numbers that fit the cell.
    void read(BinStream& file, const Scene& scene, const Cell& cell);
};

// The light maps that a cell's polygons use.
std::set<std::uint32_t> lightMapsOf(const Cell& cell);

} // namespace GI
