/*
 * Fills a room from a stream, writes it back, adds elements by key and prints what the room holds.
 * Reading and writing both walk the kinds through forEachKind, so they cannot disagree on the
 * order. Of the elements only the keys are stored. After reading, these are looked up in the
 * containers of the level, which must be filled by then. Reading, writing and adding dereference
 * the level pointer, so the room needs its level first.
 */
#include "runtime/zonestore/Room.h"

#include "bedrock/System.h"
#include "runtime/zonestore/Level.h"
#include "runtime/zonestore/MeshContainers.h"
#include "runtime/zonestore/ObjectContainers.h"

// Self is const for write and plain for read, so one list serves both. The place of a line is the
// place of its keys in the file: to move or insert one changes the format.
template <class Self, class Call> void X_LevelDBRoom::forEachKind(Self& self, Call call) {
    X_LevelDBLevel& level = *self.getLevel();
    call(self.m_staticMeshes, level.getStaticMeshContainer());
    call(self.m_staticLights, level.getStaticLightContainer());
    call(self.m_exits, level.getExitContainer());
    call(self.m_startpoints, level.getStartpointContainer());
    call(self.m_fsms, level.getFSMContainer());
    call(self.m_characters, level.getCharacterContainer());
    call(self.m_triggers, level.getTriggerContainer());
    call(self.m_dynamicMeshes, level.getDynamicMeshContainer());
    call(self.m_levelItems, level.getLevelItemContainer());
    call(self.m_staticPointLights, level.getStaticPointLightContainer());
}

void X_LevelDBRoom::read(R_MemoryFile& file, Load form) {
    forEachKind(*this, [&](auto& contents, auto&) { contents.readKeys(file); });
    file >> m_name;
    // Takes no bytes from the file, but needs the keys of the first pass.
    forEachKind(*this, [](auto& contents, auto& container) { contents.lookUp(container); });
    (m_properties.*form)(file);
}

void X_LevelDBRoom::write(R_MemoryFile& file, Save form) const {
    forEachKind(*this, [&](const auto& contents, auto&) { contents.writeKeys(file); });
    file << m_name;
    (m_properties.*form)(file);
}

void X_LevelDBRoom::addStaticMesh(int key) { m_staticMeshes.add(key, getLevel()->getStaticMeshContainer()); }
void X_LevelDBRoom::addStaticPointLight(int key) {
    m_staticPointLights.add(key, getLevel()->getStaticPointLightContainer());
}
void X_LevelDBRoom::addFSM(const R_String& key) { m_fsms.add(key, getLevel()->getFSMContainer()); }
void X_LevelDBRoom::addStartpoint(const R_String& key) {
    m_startpoints.add(key, getLevel()->getStartpointContainer());
}
void X_LevelDBRoom::addCharacter(const R_String& key) {
    m_characters.add(key, getLevel()->getCharacterContainer());
}
void X_LevelDBRoom::addLevelItem(const R_String& key) {
    m_levelItems.add(key, getLevel()->getLevelItemContainer());
}

// --- dump

static void printTitle(const char* title) {
    // The underline is as long as the title, five dashes for "Exits"; the temporary string lives
    // until the call is over.
    Sys->verbose(" |     %s\n |     %s\n", title, std::string(std::strlen(title), '-').c_str());
}
static void printKeys(const char* title, const std::vector<int>& keys) {
    printTitle(title);
    for (const int key : keys) Sys->verbose(" |         %d\n", key);
}
static void printKeys(const char* title, const std::vector<R_String>& keys) {
    printTitle(title);
    for (const R_String& key : keys) Sys->verbose(" |         %s\n", key.c_str());
}

void X_LevelDBRoom::dump() const {
    printKeys("Meshes", m_staticMeshes.getKeys());
    printKeys("Lights", m_staticLights.getKeys());
    printKeys("Startpoints", m_startpoints.getKeys());
    printKeys("FSMs", m_fsms.getKeys());
    printKeys("Characters", m_characters.getKeys());
    printKeys("Triggers", m_triggers.getKeys());
    printKeys("Dynamic meshes", m_dynamicMeshes.getKeys());
    printKeys("Level items", m_levelItems.getKeys());
    printKeys("Pointlights", m_staticPointLights.getKeys());
    printTitle("Exits");
    const X_LevelDBExit* exit = getFirstExit();
    // Keys and exits stand at the same places in their lists, so they advance together. If the
    // level lacks the second of three exits, that key prints with an empty name and room -1, and
    // the third still meets its own exit.
    for (const R_String& key : m_exits.getKeys()) {
        Sys->verbose(" |         %s -> %s in room %d\n", key.c_str(),
                     exit ? exit->getDestinationExitName().c_str() : "",
                     exit ? exit->getDestinationRoomIndex() : -1);
        exit = getNextExit();
    }
}
