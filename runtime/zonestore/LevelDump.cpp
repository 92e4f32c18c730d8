/*
 * Prints the contents of a level to the verbose log, section by section. The containers keep the
 * cursor of a walk themselves: getFirst() and getNext() move it, and getCurrentKey(),
 * getCurrentName() and getCurrentIndex() tell the key of the element last returned. So a loop must
 * ask for the key before it moves on, and must not start a second walk of the same container
 * inside the first. Exits and rooms have loops of their own, because they show more than a key.
 */
#include "bedrock/System.h"
#include "runtime/zonestore/Level.h"
#include "runtime/zonestore/MaterialContainer.h"
#include "runtime/zonestore/MeshContainers.h"
#include "runtime/zonestore/ObjectContainers.h"
#include "runtime/zonestore/RoomContainer.h"

#include <unordered_map>

// One overload for each kind of key, so that printKeys() serves containers by name and by number
// alike.
static void print(const R_String& name) { Sys->verbose("  %s\n", name.c_str()); }
static void print(int index) { Sys->verbose("  %d\n", index); }

template <class Container> static void printKeys(const char* title, const Container& container) {
    Sys->verbose("%s", title);
    for (const auto* element = container.getFirst(); element; element = container.getNext())
        print(*container.getCurrentKey());
}

static void printExits(const X_LevelDBExitContainer& exits) {
    Sys->verbose("\nExits\n-----\n");
    // Asking the container for each exit's name would walk it each time.
    std::unordered_map<const X_LevelDBExit*, const char*> names;
    // All names are gathered before any is printed, since an exit may lead to one that comes later
    // in the container.
    for (const X_LevelDBExit* exit = exits.getFirst(); exit; exit = exits.getNext())
        names.emplace(exit, exits.getCurrentName()->c_str());
    for (const X_LevelDBExit* exit = exits.getFirst(); exit; exit = exits.getNext()) {
        // An exit without a destination, or with one outside this container, is shown with nothing
        // after the arrow.
        const auto destination = names.find(exit->getDestinationExit());
        Sys->verbose("  %s -> %s\n", names[exit], destination == names.end() ? "" : destination->second);
    }
}

void X_LevelDBLevel::dump() const {
    printKeys("Material categories\n-------------------\n", *m_materials);
    printExits(*m_exits);
    printKeys("\nLights\n------\n", *m_staticLights);
    printKeys("\nMeshes\n------\n", *m_staticMeshes);
    printKeys("\nStartpoints\n------\n", *m_startpoints);
    printKeys("\nFSMs\n------\n", *m_fsms);
    printKeys("\nCharacters\n------\n", *m_characters);
    printKeys("\nTriggers\n------\n", *m_triggers);
    printKeys("\nDynamic meshes\n------\n", *m_dynamicMeshes);
    printKeys("\nLevel items\n------\n", *m_levelItems);
    printKeys("\nPointlights\n------\n", *m_staticPointLights);
    Sys->verbose("\nRooms\n-----\n");
    for (const X_LevelDBRoom* room = m_rooms->getFirst(); room; room = m_rooms->getNext()) {
        Sys->verbose("  %d ('%s'), contains\n", m_rooms->getCurrentIndex(), room->getName().c_str());
        room->dump();
        Sys->verbose("\n");
    }
    Sys->verbose("\n");
}
