/*
 * Stores an object's placement and binds the object to its room and parent mesh, which the file
 * gives only as an index and a name.
 */
#include "runtime/zonestore/LevelObject.h"

#include "runtime/zonestore/Level.h"
#include "runtime/zonestore/MeshContainers.h"
#include "runtime/zonestore/RoomContainer.h"

void X_LevelDBLevelObject::loadBase(R_MemoryFile& file) {
    file >> m_name >> m_objectToRoom >> m_objectToParent >> m_occupiedRoomIndex >> m_parentName;
    // Finds the room only if it has been read by now; validateRoomPointer() looks again later, and
    // for the parent too.
    m_occupiedRoom = getLevel()->getRoomContainer().find(m_occupiedRoomIndex);
}

void X_LevelDBLevelObject::saveBase(R_MemoryFile& file) const {
    file << m_name << m_objectToRoom << m_objectToParent << m_occupiedRoomIndex << m_parentName;
}

void X_LevelDBLevelObject::validateRoomPointer() {
    m_occupiedRoom = getLevel()->getRoomContainer().find(m_occupiedRoomIndex);
    m_parent = m_parentName.empty() ? nullptr : getLevel()->getDynamicMeshContainer().find(m_parentName);
}

void X_LevelDBLevelObject::transformToWorldSpace(const M_Matrix4x3& roomToWorld) {
    m_objectToRoom *= roomToWorld;
    // A matrix relative to a parent mesh holds wherever the room lies, so it stays. The parent
    // must be bound before this call, or the object is treated as having none.
    if (!m_parent) m_objectToParent *= roomToWorld;
}
