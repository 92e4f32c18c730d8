/*
 * Holds the outline of an opening, its normal and transformation, and the way to the room and the
 * exit on the far side. Each link exists twice: as an index or a name, which is saved, and as a
 * pointer, which is looked up in the level. Changing an index or the name leaves the pointers as
 * they were until validateDataPointers() runs again.
 */
#pragma once

#include "runtime/zonestore/ObjectBase.h"

class X_LevelDBRoom;

// An opening between two rooms; each of them has one of its own.
class X_LevelDBExit : public X_LevelDBObjectBase, public X_LevelDBLevelPointerImplementation {
public:
    static constexpr unsigned SmallestSize = 72;

    explicit X_LevelDBExit(X_LevelDBLevel* level = nullptr) : X_LevelDBLevelPointerImplementation(level) {}
    // A copy takes over the bound pointers too, so it leads to the same rooms and exit as the
    // original.
    X_LevelDBExit(const X_LevelDBExit&) = default;

    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;

    const std::vector<M_Vector3>& getVertices() const { return m_vertices; }
    void setVertices(const std::vector<M_Vector3>& vertices) { m_vertices = vertices; }
    const M_Vector3& getNormal() const { return m_normal; }
    void setNormal(const M_Vector3& normal) { m_normal = normal; }
    const M_Matrix4x3& getTransformation() const { return m_transformation; }
    void setTransformation(const M_Matrix4x3& transformation) { m_transformation = transformation; }

    // Each region lists some of the vertices.
    int getConvexRegionCount() const { return int(m_convexRegions.size()); }
    // The index runs from 0 to getConvexRegionCount() - 1 and isn't checked.
    const std::vector<int>& getConvexRegion(int index) const { return m_convexRegions[std::size_t(index)]; }
    // The entries have to be indices into the vertices; loadBase throws on others, while this
    // takes them as they are.
    void setConvexRegions(const std::vector<std::vector<int>>& regions) { m_convexRegions = regions; }

    int getParentRoomIndex() const { return m_parentRoomIndex; }
    void setParentRoomIndex(int index) { m_parentRoomIndex = index; }
    int getDestinationRoomIndex() const { return m_destinationRoomIndex; }
    void setDestinationRoomIndex(int index) { m_destinationRoomIndex = index; }
    const R_String& getDestinationExitName() const { return m_destinationExitName; }
    void setDestinationExitName(const R_String& name) { m_destinationExitName = name; }

    // Bound to what the indices and the name say; null for what the level lacks.
    void validateDataPointers();
    X_LevelDBRoom* getParentRoom() const { return m_parentRoom; }
    X_LevelDBRoom* getDestinationRoom() const { return m_destinationRoom; }
    X_LevelDBExit* getDestinationExit() const { return m_destinationExit; }
    // Lasts until the next validateDataPointers(), which looks the exit up by its name again.
    void setDestinationExit(X_LevelDBExit* exit) { m_destinationExit = exit; }

private:
    // Private, so an exit can be copied when it is made but not assigned over from outside.
    X_LevelDBExit& operator=(const X_LevelDBExit&) = default;

    std::vector<M_Vector3> m_vertices;
    M_Vector3 m_normal;
    M_Matrix4x3 m_transformation;
    std::vector<std::vector<int>> m_convexRegions;
    int m_parentRoomIndex = -1, m_destinationRoomIndex = -1;
    R_String m_destinationExitName;
    // Neither owned nor saved.
    X_LevelDBRoom *m_parentRoom = nullptr, *m_destinationRoom = nullptr;
    X_LevelDBExit* m_destinationExit = nullptr;
};
