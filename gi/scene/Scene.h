#pragma once

#include "gi/scene/Cell.h"
#include "gi/scene/LumigraphContainer.h"
#include "gi/scene/Portal.h"
#include "gi/scene/Texture.h"

#include <exception>
#include <map>

namespace GI {

// A scene file that another version of the lighting programs wrote.
class VersionConflictException : public std::exception {};

// All that goes into a lighting calculation and comes out of it: the level's cells with their portals and
// textures, the light maps, and how good the light shall be.
class Scene {
public:
    static constexpr std::uint32_t Version = 8;

    template <class T> using Table = std::map<std::uint32_t, T>; // by id
    using LightMapOffsets = std::map<std::uint32_t, std::uint64_t>;

    // Both empty all tables and leave the quality values. Only a cleared scene is not constructed: that is
    // how the calculation client knows that it has nothing to do.
    void clear();
    void construct();
    bool constructed() const { return m_constructed; }

    // Each adds an element under an id of its own, past all others of its kind.
    Cell& addCell();
    Portal& addPortal();
    LumigraphContainer& addLumigraphContainer();
    Texture& addTexture();
    Texture& addLightMap();
    Texture& addStripIdMap();
    // Under the id of the light map that it belongs to.
    Texture& addCoverageMap(std::uint32_t id = NoID);

    // Drops the light maps and the maps that go with them; the next ones are numbered from 0 again.
    void clearLightmapData();

    void write(BinStream& stream) const;
    // Throws a StreamError or a VersionConflictException, and leaves the scene cleared then.
    void read(BinStream& stream);
    void dump(std::ostream& out) const;

    Table<Cell> cells;
    Table<Portal> portals;
    Table<LumigraphContainer> lumigraphs;
    Table<Texture> textures;
    Table<Texture> lightMaps;
    Table<Texture> stripIDMaps;
    Table<Texture> coverageMaps;

    std::uint32_t viewportSize = 256; // edge of a hemicube's face, in pixels
    float maxEnergyPerShoot = 400;    // percent
    float minShootEnergy = 300;       // percent; the calculation ends below
    bool ignorePortals = false;

    // When set, write notes here where the record of each light map starts, so that a single one can be
    // written anew in place.
    LightMapOffsets* lightMapOffsets = nullptr;

private:
    void readContents(BinStream& stream);

    bool m_constructed = true;
};

} // namespace GI
