/*
 * Serialises an exit and binds it to its rooms and its counterpart. The file holds indices and a
 * name; validateDataPointers() turns them into pointers once the level's rooms and exits are
 * loaded.
 */
#include "runtime/zonestore/Exit.h"

#include "runtime/zonestore/Level.h"
#include "runtime/zonestore/ObjectContainers.h"
#include "runtime/zonestore/RoomContainer.h"
#include "runtime/zonestore/Vertices.h"

void X_LevelDBExit::loadBase(R_MemoryFile& file) {
    readVertices(file, m_vertices);
    file >> m_normal >> m_transformation >> m_parentRoomIndex >> m_destinationRoomIndex >>
        m_destinationExitName >> m_convexRegions;
    // Needs the vertices read above. With 4 of them, 0 to 3 pass while -1 and 4 throw, so a loaded
    // region names only vertices that are there.
    for (const std::vector<int>& region : m_convexRegions)
        for (const int vertex : region)
            if (vertex < 0 || std::size_t(vertex) >= m_vertices.size()) file.throwDataError();
}

void X_LevelDBExit::saveBase(R_MemoryFile& file) const {
    writeVertices(file, m_vertices);
    file << m_normal << m_transformation << m_parentRoomIndex << m_destinationRoomIndex
         << m_destinationExitName << m_convexRegions;
}

// Needs a level, since both containers are taken from it.
void X_LevelDBExit::validateDataPointers() {
    X_LevelDBRoomContainer& rooms = getLevel()->getRoomContainer();
    m_parentRoom = rooms.find(m_parentRoomIndex);
    m_destinationRoom = rooms.find(m_destinationRoomIndex);
    m_destinationExit = getLevel()->getExitContainer().find(m_destinationExitName);
}
