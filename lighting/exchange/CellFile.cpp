/*
 * Carries a cell to a client and its light back to the server, as two binary files. writeCell
 * packs a scene reduced to one cell, followed by the sizes of its light maps, from which readCell
 * makes blank maps on the client. Once the cell is lit, writeLight and then one writeLeavingLight
 * per portal produce the answer, and FinishedCell::read compares that with the server's own scene.
 * Reader and writer must keep the same order: the scene first, then the portals' light in the
 * order of cell.portalIDs.
 */
#include "lighting/exchange/CellFile.h"

#include "gi/scene/Records.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/DiskPath.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <limits>

namespace GI {

namespace {

// A NaN fails the comparisons and infinity exceeds max(), so just finite numbers from 0 upwards
// pass.
bool isLight(float value) { return value >= 0 && value <= std::numeric_limits<float>::max(); }

bool isLight(const ColorF& colour) { return isLight(colour.r) && isLight(colour.g) && isLight(colour.b); }

bool isSound(const Lumigraph& light) {
    const LumigraphSettings& settings = light.settings();
    for (int y = 0; y < settings.spatialResY; ++y)
        for (int x = 0; x < settings.spatialResX; ++x)
            if (!isLight(light.cellLuminance(x, y))) return false;
    return isLight(float(light.energy()));
}

std::string hexadecimal(std::uint32_t number) {
    // Eight digits and the closing zero: 0xAB becomes 000000AB. dispatchOf relies on this fixed
    // width.
    char text[9];
    std::snprintf(text, sizeof text, "%08X", number);
    return text;
}

// An id that the table lacks is passed over without an error, unlike the at() lookups of portals
// and light maps.
template <class T> void copyElement(const Scene::Table<T>& from, Scene::Table<T>& to, std::uint32_t id) {
    if (const auto element = from.find(id); element != from.end()) to.insert(*element);
}

} // namespace

std::set<std::uint32_t> lightMapsOf(const Cell& cell) {
    std::set<std::uint32_t> ids;
    // Polygons may share a map; the set keeps each id once, so the counts in writeCell and
    // FinishedCell::read are counts of maps, not of polygons.
    for (const Polygon& polygon : cell.polygons) ids.insert(polygon.lightmapLayer.textureID);
    ids.erase(NoID);
    return ids;
}

std::string cellFileName(std::string_view share, unsigned connection) {
    return unusedNameInShare(share, "CELLDISPATCH") + hexadecimal(connection);
}

void writeCell(BinStream& file, const Scene& scene, const Cell& cell, bool ownLight) {
    Scene part;
    part.viewportSize = scene.viewportSize;
    part.maxEnergyPerShoot = scene.maxEnergyPerShoot;
    part.minShootEnergy = scene.minShootEnergy;
    part.ignorePortals = scene.ignorePortals;
    Cell& copy = part.cells[cell.id] = cell;
    for (Polygon& polygon : copy.polygons) {
        // This resets the radiosity in the copy; the caller's scene keeps its own.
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

    // Counts words, not maps: each map takes an id, a width and a height, so two maps give 6.
    file << std::uint32_t(3 * lightMaps.size());
    for (const std::uint32_t id : lightMaps) {
        const ImageF& lightMap = scene.lightMaps.at(id).imagesF[0];
        file << id << std::uint32_t(lightMap.width()) << std::uint32_t(lightMap.height());
    }
}

void readCell(BinStream& file, Scene& scene) {
    file >> scene;
    require(file, !scene.cells.empty());
    std::vector<std::uint32_t> sizes(file.readCount(4));
    file.readWords(sizes.data(), sizes.size());
    check(file);
    // An incomplete group at the end is left out: with 7 words, i = 6 ends the loop, as 6 + 2 is
    // not below 7.
    for (std::size_t i = 0; i + 2 < sizes.size(); i += 3) {
        const std::uint32_t id = sizes[i], width = sizes[i + 1], height = sizes[i + 2];
        // A map that has come tells whether the size can be true.
        const ImageIntensity32& strips = scene.stripIDMaps.at(id).intensity32.at(0);
        require(file, int(width) == strips.width() && int(height) == strips.height());
        Texture& map = scene.lightMaps[id];
        map.construct(Texture::FormatF);
        map.id = id;
        map.imagesF[0].create(strips.width(), strips.height());
    }
}

std::string resultFileName(std::string_view share, std::uint32_t dispatch) {
    return unusedNameInShare(share, hexadecimal(dispatch) + "CELLFINISHED");
}

std::uint32_t dispatchOf(std::string_view resultFile) {
    // All eight characters must be hexadecimal digits. 000012AB gives 0x12AB, while CELLDISP stops
    // at its first L and gives 0. As 0 stands for other files, it cannot serve as a dispatch
    // number.
    const std::string number = platform::fileNameOf(resultFile).substr(0, 8);
    const char* const end = number.data() + number.size();
    std::uint32_t dispatch = 0;
    return number.size() == 8 && std::from_chars(number.data(), end, dispatch, 16).ptr == end ? dispatch : 0;
}

void writeLight(BinStream& file, Scene& scene) {
    // Empties these tables in the caller's own scene, so whatever is still needed of the cell has
    // to be taken out before.
    scene.textures.clear();
    scene.stripIDMaps.clear();
    scene.cells.clear();
    scene.portals.clear();
    file << scene;
}

void writeLeavingLight(BinStream& file, Lumigraph* light) {
    // Null still writes its 0, which keeps the entries in step with the cell's portals.
    file << std::uint32_t(light != nullptr);
    if (light) file << *light;
}

void FinishedCell::read(BinStream& file, const Scene& scene, const Cell& cell) {
    Scene result;
    result.read(file);
    lightMaps = std::move(result.lightMaps);
    coverageMaps = std::move(result.coverageMaps);
    const std::set<std::uint32_t> expected = lightMapsOf(cell);
    // Equal counts, together with the lookups of each expected id below, rule out both missing and
    // surplus maps.
    require(file, lightMaps.size() == expected.size() && coverageMaps.size() == expected.size());
    for (const std::uint32_t id : expected) {
        const auto found = lightMaps.find(id);
        require(file, found != lightMaps.end() && !found->second.imagesF.empty());
        const ImageF &light = found->second.imagesF[0], &own = scene.lightMaps.at(id).imagesF[0];
        require(file, light.width() == own.width() && light.height() == own.height() &&
                          std::all_of(light.pixels(), light.pixels() + light.pixelCount(),
                                      [](const ColorF& colour) { return isLight(colour); }));
        const ImageIntensityF& coverage = coverageMaps.at(id).intensityF.at(0);
        const ImageIntensity32& strips = scene.stripIDMaps.at(id).intensity32.at(0);
        // darkenShared uses the same coordinates in all three images, so their sizes must agree.
        // Coverage below 0 marks shared texels, hence the range from -1.
        require(file, coverage.width() == own.width() && coverage.height() == own.height() &&
                          strips.width() == own.width() && strips.height() == own.height() &&
                          std::all_of(coverage.pixels(), coverage.pixels() + coverage.pixelCount(),
                                      [](float covered) { return covered >= -1 && covered <= 1; }));
    }

    portalLight.clear();
    for (std::size_t i = 0; i < cell.portalIDs.size(); ++i) {
        std::uint32_t leaves;
        file >> leaves;
        check(file);
        // The entry is added before the flag is looked at, so a portal without leaving light keeps
        // its place as an empty optional.
        std::optional<Lumigraph>& light = portalLight.emplace_back();
        if (leaves == 0) continue;
        light.emplace().read(file);
        require(file, isSound(*light));
    }
}

} // namespace GI
