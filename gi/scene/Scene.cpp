/*
 * Fills, stores and prints the tables of a scene. The templates at the top do this for a table of
 * one element type, so that the methods of Scene mainly settle the order. write and readContents
 * must name the tables and the closing quality values in the same order, as only a count tells
 * where a table ends. read wraps readContents and clears the scene when something is thrown.
 */
#include "gi/scene/Scene.h"

#include "gi/scene/Records.h"

namespace GI {

namespace {

template <class T>
void writeTable(BinStream& stream, const Scene::Table<T>& table, Scene::LightMapOffsets* offsets = nullptr) {
    stream << std::uint32_t(table.size());
    for (const auto& [id, element] : table) {
        stream << id;
        // Taken behind the id, so the position is that of the element's own record.
        if (offsets) offsets->emplace(id, stream.tell());
        element.write(stream);
    }
}

// Writing goes through the map in ascending order, so the hint at the end makes each insertion
// cheap. Other orders are sorted in all the same.
template <class T> void readTable(BinStream& stream, Scene::Table<T>& table) {
    for (std::uint32_t count = stream.readCount(4 + T::SmallestRecord); count != 0; --count) {
        std::uint32_t id;
        T element;
        stream >> id;
        element.read(stream);
        // Of elements with the same id the first one counts.
        table.emplace_hint(table.end(), id, std::move(element));
    }
    check(stream);
}

template <class T>
void dumpTable(std::ostream& out, const Scene::Table<T>& table, const char* kind, const char* label) {
    out << table.size() << kind;
    for (const auto& [id, element] : table) {
        out << label;
        element.dump(out);
    }
}

// Ids go on behind the largest one, wherever the elements came from, so that they are the same in every
// process that builds the same scene.
template <class T> T& add(Scene::Table<T>& table) {
    // Ids 0, 1 and 7 give 8; the gap stays. After 0xFFFFFFFF the sum wraps to 0, and the loop then
    // looks for the first free number.
    std::uint32_t id = table.empty() ? 0 : table.rbegin()->first + 1;
    // A file may have used the largest numbers already.
    while (id == NoID || table.contains(id)) ++id;
    // A map does not move its elements, so the reference stays valid while others are added, until
    // this one is erased.
    T& element = table[id];
    element.id = id;
    return element;
}

} // namespace

void Scene::clear() {
    cells.clear();
    portals.clear();
    lumigraphs.clear();
    textures.clear();
    clearLightmapData();
    m_constructed = false;
}

void Scene::construct() {
    clear();
    m_constructed = true;
}

Cell& Scene::addCell() { return add(cells); }
Portal& Scene::addPortal() { return add(portals); }
Texture& Scene::addTexture() { return add(textures); }
Texture& Scene::addLightMap() { return add(lightMaps); }
Texture& Scene::addStripIdMap() { return add(stripIDMaps); }

LumigraphContainer& Scene::addLumigraphContainer() {
    LumigraphContainer& container = add(lumigraphs);
    container.setId(container.id);
    return container;
}

Texture& Scene::addCoverageMap(std::uint32_t id) {
    if (id == NoID) return add(coverageMaps);
    Texture& map = coverageMaps[id];
    // construct resets the id too, so it is set afterwards. A map that already has this id is
    // emptied and reused.
    map.construct();
    map.id = id;
    return map;
}

void Scene::clearLightmapData() {
    lightMaps.clear();
    stripIDMaps.clear();
    coverageMaps.clear();
}

void Scene::write(BinStream& stream) const {
    stream << Version;
    writeTable(stream, cells);
    writeTable(stream, portals);
    writeTable(stream, lumigraphs);
    writeTable(stream, textures);
    // emplace keeps existing entries, so positions from an earlier write would survive without
    // this.
    if (lightMapOffsets) lightMapOffsets->clear();
    writeTable(stream, lightMaps, lightMapOffsets);
    writeTable(stream, stripIDMaps);
    writeTable(stream, coverageMaps);
    stream << viewportSize << maxEnergyPerShoot << minShootEnergy << ignorePortals;
}

void Scene::read(BinStream& stream) {
    try {
        readContents(stream);
    } catch (...) {
        clear();
        throw;
    }
}

void Scene::readContents(BinStream& stream) {
    std::uint32_t version;
    stream >> version;
    // Checked before the comparison, so that data too short for a version counts as a stream
    // error, not as a conflict.
    check(stream);
    if (version != Version) throw VersionConflictException();
    // readTable only inserts, so the old elements have to go first.
    construct();
    readTable(stream, cells);
    readTable(stream, portals);
    readTable(stream, lumigraphs);
    readTable(stream, textures);
    readTable(stream, lightMaps);
    readTable(stream, stripIDMaps);
    readTable(stream, coverageMaps);
    stream >> viewportSize >> maxEnergyPerShoot >> minShootEnergy >> ignorePortals;
    check(stream);
}

void Scene::dump(std::ostream& out) const {
    if (!m_constructed) {
        out << "SCENE NOT CONSTRUCTED\n";
        return;
    }
    out << "SCENE\n";
    out << "version number: " << Version << '\n';
    dumpTable(out, cells, " cells\n", "Cell dump - ");
    dumpTable(out, portals, " portals\n", "Portal dump - ");
    dumpTable(out, lumigraphs, " lumigraphs\n", "Lumigraph dump - ");
    dumpTable(out, textures, " textures\n", "Texture dump - ");
    dumpTable(out, lightMaps, " light maps\n", "LightMap dump - ");
}

} // namespace GI
