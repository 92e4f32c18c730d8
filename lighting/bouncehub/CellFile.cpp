/*
 * Writes the file from which a client lights one cell, and reads back what it returns. writeCell
 * copies the cell and what it refers to into a small scene of its own, then adds the sizes of the
 * light maps. FinishedCell::read accepts an answer only if it fits the same cell in the server's
 * scene and its numbers are usable as light. Both sides rely on lightMapsOf for the set of light
 * maps.
 */
#include "lighting/bouncehub/CellFile.h"

#include "gi/scene/Records.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace GI {

namespace {

// NaN fails both comparisons and infinity the second, so neither gets into the scene, where it
// would spread with every sum.
bool isLight(float value) { return value >= 0 && value <= std::numeric_limits<float>::max(); }

bool isLight(const ColorF& colour) { return isLight(colour.r) && isLight(colour.g) && isLight(colour.b); }

bool isSound(const Lumigraph& light) {
    const LumigraphSettings& settings = light.settings();
    for (int y = 0; y < settings.spatialResY; ++y)
        for (int x = 0; x < settings.spatialResX; ++x)
            if (!isLight(light.cellLuminance(x, y))) return false;
    // The total is tested too, since values that are finite one by one can add up to more than a
    // float holds.
    return isLight(float(light.energy()));
}

// An id that the table lacks is skipped without an error.
template <class T> void copyElement(const Scene::Table<T>& from, Scene::Table<T>& to, std::uint32_t id) {
    if (const auto element = from.find(id); element != from.end()) to.insert(*element);
}

} // namespace

// Sorted and without duplicates: polygons with the ids 7, 3, 7 and NoID give 3 and 7.
std::set<std::uint32_t> lightMapsOf(const Cell& cell) {
    std::set<std::uint32_t> ids;
    for (const Polygon& polygon : cell.polygons) ids.insert(polygon.lightmapLayer.textureID);
    ids.erase(NoID);
    return ids;
}

void writeCell(BinStream& file, const Scene& scene, const Cell& cell, bool ownLight) {
    Scene part;
    part.viewportSize = scene.viewportSize;
    part.maxEnergyPerShoot = scene.maxEnergyPerShoot;
    part.minShootEnergy = scene.minShootEnergy;
    part.ignorePortals = scene.ignorePortals;
    // A copy, so that clearing the radiosity below leaves the server's own scene untouched.
    Cell& copy = part.cells[cell.id] = cell;
    for (Polygon& polygon : copy.polygons) {
        if (!ownLight) polygon.radiosity = {};
        for (const TextureLayer& layer : polygon.textureLayers)
            copyElement(scene.textures, part.textures, layer.textureID);
    }
    for (const std::uint32_t id : cell.portalIDs) {
        const Portal& portal = scene.portals.at(id);
        part.portals[id] = portal;
        copyElement(scene.lumigraphs, part.lumigraphs, portal.lumigraphID);
    }
    const std::set<std::uint32_t> lightMaps = lightMapsOf(cell);
    for (const std::uint32_t id : lightMaps) {
        copyElement(scene.stripIDMaps, part.stripIDMaps, id);
        copyElement(scene.coverageMaps, part.coverageMaps, id);
    }
    part.write(file);

    // The count is of numbers, not of maps: two light maps give 6, followed by id, width and
    // height for each.
    file << std::uint32_t(3 * lightMaps.size());
    for (const std::uint32_t id : lightMaps) {
        const ImageF& lightMap = scene.lightMaps.at(id).imagesF[0];
        file << id << std::uint32_t(lightMap.width()) << std::uint32_t(lightMap.height());
    }
}

void FinishedCell::read(BinStream& file, const Scene& scene, const Cell& cell) {
    Scene result;
    result.read(file);
    // Only the light maps are kept from the returned scene. They are replaced before the checks,
    // so after an exception this object must not be used.
    lightMaps = std::move(result.lightMaps);
    const std::set<std::uint32_t> expected = lightMapsOf(cell);
    // Equal counts, together with the search for each expected id, rule out extra maps: for 3 and
    // 7, an answer with 3, 7 and 9 fails here, one with 3 and 9 below.
    require(file, lightMaps.size() == expected.size());
    for (const std::uint32_t id : expected) {
        const auto found = lightMaps.find(id);
        require(file, found != lightMaps.end() && !found->second.imagesF.empty());
        const ImageF &light = found->second.imagesF[0], &own = scene.lightMaps.at(id).imagesF[0];
        require(file, light.width() == own.width() && light.height() == own.height() &&
                          std::all_of(light.pixels(), light.pixels() + light.pixelCount(),
                                      [](const ColorF& colour) { return isLight(colour); }));
    }

    portalLight.clear();
    for (std::size_t i = 0; i < cell.portalIDs.size(); ++i) {
        std::uint32_t leaves;
        file >> leaves;
        // Must come before leaves is used, as its value means nothing after a failed read.
        check(file);
        std::optional<Lumigraph>& light = portalLight.emplace_back();
        // The empty entry stays, so that indexes match cell.portalIDs: flags 0 and 1 give no light
        // for the first portal and a lumigraph for the second.
        if (leaves == 0) continue;
        light.emplace().read(file);
        require(file, isSound(*light));
    }
}

} // namespace GI
