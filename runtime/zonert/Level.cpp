/*
 * Reads a whole level from one file into a Content and hands out its records by index.
 * Content::read goes through the file strictly in order, while an X_LevelReading carries along
 * what later records need from earlier ones: the materials, the counts of rooms, exits and
 * waypoints, and the state machines. The texts lie in a pool that is shared by the program, so
 * construct and the destructor of Content take care whose pool is the current one.
 */
#include "runtime/zonert/Level.h"

#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/zonert/LevelDynamicMesh.h"
#include "runtime/zonert/LevelFSM.h"
#include "runtime/zonert/LevelFormat.h"
#include "runtime/zonert/LevelMaterials.h"
#include "runtime/zonert/LevelMirror.h"
#include "runtime/zonert/LevelObjects.h"
#include "runtime/zonert/LevelRoom.h"
#include "runtime/zonert/LevelTrigger.h"

#include <cmath>
#include <cstring>

// In this order the file tells it, and what comes later may point to what comes earlier.
struct X_Level::Content {
    // A share of the pool keeps these texts alive even after another level has made its own pool
    // the current one. Being the first member, it is destroyed after all records.
    std::shared_ptr<const std::string> texts;
    float worldSize = 0;
    X_LevelMaterials materials;
    std::vector<X_LevelRoom> rooms;
    std::vector<X_LevelPointLight> pointLights;
    std::vector<X_LevelFlare> flares;
    std::vector<X_LevelLevelItem> levelItems;
    std::vector<X_LevelExit> exits;
    std::vector<X_LevelJumppoint> jumppoints;
    std::vector<X_LevelWaypoint> waypoints;
    GroupMap characterGroups;
    std::vector<X_LevelEnemy> enemies;
    std::vector<X_LevelFSM> fsms;
    std::vector<X_LevelTrigger> triggers;
    std::vector<X_LevelDynamicMesh> dynamicMeshes;
    std::vector<X_LevelMirror> mirrors;

    ~Content() {
        // Another level may have put its pool in place since; only our own may be cleared away.
        if (texts && X_LevelStringPool::share() == texts) X_LevelStringPool::destruct();
    }

    void read(R_MemoryFile& file, const X_SharedDB* database);
};

// Records refer to each other while they are read, so they all stand there, empty, before the first one.
template <class Record> static void makeRecords(std::vector<Record>& records, X_LevelReading& reading) {
    // The vector gets its full size at once and does not grow afterwards, so pointers to its
    // records stay valid while they are filled.
    records = std::vector<Record>(std::size_t(reading.readCount(Record::SmallestSize)));
}
template <class Record> static void readRecords(std::vector<Record>& records, X_LevelReading& reading) {
    makeRecords(records, reading);
    for (Record& record : records) record.construct(reading);
}

void X_Level::Content::read(R_MemoryFile& file, const X_SharedDB* database) {
    X_LevelReading reading(file);
    reading.database = database;
    char mark[sizeof X_LevelFormat::Mark];
    // A file shorter than the mark is refused before anything is read from it.
    if (file.getRemaining() < sizeof mark) reading.refuse();
    file.read(mark, sizeof mark);
    if (std::memcmp(mark, X_LevelFormat::Mark, sizeof mark) != 0) reading.refuse();
    file >> reading.version;
    if (reading.version < X_LevelFormat::OldestVersion)
        R_throw<X_LevelException_TooOldFileVersion>(file.getFilename());

    X_LevelStringPool::construct(file);
    texts = X_LevelStringPool::share();
    file >> worldSize;
    // Zero passes; a negative size, an infinite one and NaN do not.
    if (!std::isfinite(worldSize) || worldSize < 0) reading.refuse();

    materials.construct(reading);
    reading.materials = &materials;

    makeRecords(rooms, reading);
    // The count must be known before the first room is constructed, which is why readRecords does
    // not do here. Exits and waypoints follow the same pattern.
    reading.rooms = int(rooms.size());
    for (X_LevelRoom& room : rooms) room.construct(reading);
    readRecords(pointLights, reading);
    readRecords(flares, reading);
    readRecords(levelItems, reading);
    makeRecords(exits, reading);
    reading.exits = int(exits.size());
    for (X_LevelExit& exit : exits) exit.construct(reading);
    readRecords(jumppoints, reading);
    makeRecords(waypoints, reading);
    reading.waypoints = int(waypoints.size());
    // The pool's size in bytes, halved because a std::uint16_t takes two: 1000 bytes give 500. It
    // is set once before the loop, so all waypoints share one figure.
    reading.linksLeft = int(texts->size() / sizeof(std::uint16_t));
    for (X_LevelWaypoint& waypoint : waypoints) waypoint.construct(reading);

    file.readTag(R_MemoryFile::TypeMap);
    for (int left = reading.readCount(5); left > 0; --left) {
        R_StringI name;
        int index;
        file >> name >> index;
        characterGroups.emplace(name, index); // the first of equal names counts
    }
    readRecords(enemies, reading);

    makeRecords(fsms, reading);
    // Handed over before any machine is read, so that one can point to a parent further down the
    // file. For the same reason circles can be looked for only after the loop, and triggers and
    // dynamic meshes, which may refer to machines, come later still.
    reading.fsms = fsms;
    for (X_LevelFSM& fsm : fsms) fsm.construct(reading);
    X_LevelFSM::refuseCircles(reading);
    readRecords(triggers, reading);
    readRecords(dynamicMeshes, reading);
    // Older files have no mirrors, and the list stays empty.
    if (reading.version >= 28) readRecords(mirrors, reading);

    // Last: whoever cannot enter this level may stay in the one before.
    if (X_PhysicalSimulation* const simulation = X_PhysicalSimulation::getInstance())
        simulation->createWorld(worldSize);
}

X_Level::X_Level() = default;
X_Level::X_Level(R_MemoryFile& file, const X_SharedDB* database) { construct(file, database); }
X_Level::~X_Level() = default;

void X_Level::construct(R_MemoryFile& file, const X_SharedDB* database) {
    // The old content goes first, and its pool with it if that is the current one. A failure below
    // therefore leaves this level empty.
    destruct();
    auto content = std::make_unique<Content>();
    const std::shared_ptr<const std::string> texts = X_LevelStringPool::share(); // of another level
    try {
        content->read(file, database);
    } catch (...) {
        // Content is still alive here. With the other level's pool back in place, its destructor
        // finds a pool that is not its own and leaves it alone.
        X_LevelStringPool::use(texts);
        throw;
    }
    // Moves only the pointer. The Content stays at its address, and so do the records that point
    // to each other.
    m_content = std::move(content);
}

void X_Level::destruct() { m_content.reset(); }

const X_Level::Content& X_Level::content() const {
    // Lets every getter work without a level: counts are 0 and the group map is empty. It has no
    // texts, so its destructor does not touch the pool.
    static const Content empty;
    return m_content ? *m_content : empty;
}

int X_Level::getRoomCount() const { return int(content().rooms.size()); }
int X_Level::getExitCount() const { return int(content().exits.size()); }
int X_Level::getEnemyCount() const { return int(content().enemies.size()); }
int X_Level::getJumppointCount() const { return int(content().jumppoints.size()); }
int X_Level::getWaypointCount() const { return int(content().waypoints.size()); }
int X_Level::getPointLightCount() const { return int(content().pointLights.size()); }
int X_Level::getLevelItemCount() const { return int(content().levelItems.size()); }
int X_Level::getFSMCount() const { return int(content().fsms.size()); }
int X_Level::getTriggerCount() const { return int(content().triggers.size()); }
int X_Level::getDynamicMeshCount() const { return int(content().dynamicMeshes.size()); }
int X_Level::getFlareCount() const { return int(content().flares.size()); }
int X_Level::getMirrorCount() const { return int(content().mirrors.size()); }

// The index is not checked, here or in the getters below; it must lie below the count. The pointer
// is good until the level is destructed or constructed anew.
const X_LevelRoom* X_Level::getRoom(int index) const { return content().rooms.data() + index; }
const X_LevelExit* X_Level::getExit(int index) const { return content().exits.data() + index; }
const X_LevelEnemy* X_Level::getEnemy(int index) const { return content().enemies.data() + index; }
const X_LevelJumppoint* X_Level::getJumppoint(int index) const { return content().jumppoints.data() + index; }
// Adding to data() instead of using [] allows getWaypointArray to ask for index 0 when there are
// no waypoints. That result must not be dereferenced.
const X_LevelWaypoint* X_Level::getWaypoint(int index) const { return content().waypoints.data() + index; }
const X_LevelPointLight* X_Level::getPointLight(int index) const {
    return content().pointLights.data() + index;
}
const X_LevelLevelItem* X_Level::getLevelItem(int index) const { return content().levelItems.data() + index; }
const X_LevelFSM* X_Level::getFSM(int index) const { return content().fsms.data() + index; }
const X_LevelTrigger* X_Level::getTrigger(int index) const { return content().triggers.data() + index; }
const X_LevelDynamicMesh* X_Level::getDynamicMesh(int index) const {
    return content().dynamicMeshes.data() + index;
}
const X_LevelFlare* X_Level::getFlare(int index) const { return content().flares.data() + index; }
const X_LevelMirror* X_Level::getMirror(int index) const { return content().mirrors.data() + index; }

float X_Level::getPhysicalWorldSize() const { return content().worldSize; }
const X_Level::GroupMap& X_Level::getCharacterGroupToIndexMap() const { return content().characterGroups; }
