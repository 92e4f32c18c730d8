/*
 * Holds the placement of an object as one matrix to its room and one to its parent. Room and
 * parent are each kept twice, as a stored key (the room's index, the parent's name) and as a
 * pointer. Only the keys are saved; validateRoomPointer() turns them into pointers through the
 * level, which must therefore be set before loading.
 */
#pragma once

#include "runtime/zonestore/ObjectBase.h"

class X_LevelDBDynamicMesh;
class X_LevelDBRoom;

// What is placed in a room, and perhaps on a dynamic mesh that moves it. The level binds both once everything
// is read; they are null when it lacks them.
class X_LevelDBLevelObject : public X_LevelDBObjectBase, public X_LevelDBLevelPointerImplementation {
public:
    static constexpr unsigned SmallestSize = 104; // of a stored record; so in all elements

    explicit X_LevelDBLevelObject(X_LevelDBLevel* level = nullptr)
        : X_LevelDBLevelPointerImplementation(level) {}
    X_LevelDBLevelObject(const X_LevelDBLevelObject&) = delete;
    X_LevelDBLevelObject& operator=(const X_LevelDBLevelObject&) = delete;

    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;
    // Without rotations, an object at x = 1 in a room at x = 10 comes to x = 11. The getters named
    // for room space give world space from then on, and a second call would move the object again.
    virtual void transformToWorldSpace(const M_Matrix4x3& roomToWorld);

    const R_String& getName() const { return m_name; }
    const M_Matrix4x3& getObjectToRoomMatrix() const { return m_objectToRoom; }
    const M_Matrix4x3& getObjectToParentMatrix() const { return m_objectToParent; }
    const M_Matrix3& getRotationInRoomSpace() const { return m_objectToRoom.rotation; }
    const M_Vector3& getPositionInRoomSpace() const { return m_objectToRoom.translation; }
    int getOccupiedRoomIndex() const { return m_occupiedRoomIndex; }
    X_LevelDBRoom* getOccupiedRoom() { return m_occupiedRoom; }
    const X_LevelDBRoom* getOccupiedRoom() const { return m_occupiedRoom; }
    const R_String& getParentDynamicMeshName() const { return m_parentName; }
    X_LevelDBDynamicMesh* getParentDynamicMesh() { return m_parent; }
    const X_LevelDBDynamicMesh* getParentDynamicMesh() const { return m_parent; }

protected:
    friend X_LevelDBLevel;

    void setName(const R_String& name) { m_name = name; }
    void setRotationInRoomSpace(const M_Matrix3& rotation) { m_objectToRoom.rotation = rotation; }
    void setPositionInRoomSpace(const M_Vector3& position) { m_objectToRoom.translation = position; }
    void setObjectToRoomMatrix(const M_Matrix4x3& matrix) { m_objectToRoom = matrix; }
    void setObjectToParentMatrix(const M_Matrix4x3& matrix) { m_objectToParent = matrix; }
    // Changes the key alone: the pointer still leads to the former room until
    // validateRoomPointer() or setOccupiedRoom() is called. The name and pointer of the parent are
    // just as separate.
    void setOccupiedRoomIndex(int index) { m_occupiedRoomIndex = index; }
    void setOccupiedRoom(X_LevelDBRoom* room) { m_occupiedRoom = room; }
    void setParentDynamicMeshName(const R_String& name) { m_parentName = name; }
    void setParentDynamicMesh(X_LevelDBDynamicMesh* mesh) { m_parent = mesh; }

    // Looks up both anew in the level's containers; an empty parent name gives null without a
    // search.
    void validateRoomPointer();

private:
    R_String m_name;
    M_Matrix4x3 m_objectToRoom, m_objectToParent;
    // Found in the level's containers and not freed here, as is the parent below.
    X_LevelDBRoom* m_occupiedRoom = nullptr;
    int m_occupiedRoomIndex = -1;
    R_String m_parentName;
    X_LevelDBDynamicMesh* m_parent = nullptr;
};
