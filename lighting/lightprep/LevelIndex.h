#pragma once

#include "outside/maths/Matrix4x3.h"

#include <cstdint>
#include <unordered_map>
#include <utility>
#include <vector>

class KV_Document;
class KV_LevelEntity;
class KV_LevelEntityMesh;
class KV_LevelEntityTriMesh;
class KV_Polygon;

// Numbers the surfaces of a level, and tells which room each belongs to. The export writes the numbers into
// the scene, and the import finds the surfaces again by them: both build the index from the same level file.
//
// Polygons of meshes come first, then the triangles of triangle meshes.
class CV_LevelIndex {
public:
    using Room = KV_LevelEntityMesh*;
    using Triangle = std::pair<KV_LevelEntityTriMesh*, std::size_t>; // its place in the mesh

    void index(KV_Document& document); // also selects the rooms to light

    // The room whose cell holds a mesh: rooms are one cell when the opening between them does not count. Null
    // for what stands in no room.
    Room cellOf(const KV_LevelEntity* mesh) const;

    std::uint32_t polygonId(const KV_Polygon* polygon) const { return m_polygonIds.at(polygon); }
    KV_Polygon* polygonById(std::uint32_t id) const; // null for other surfaces
    std::uint32_t firstTriangleId(const KV_LevelEntityTriMesh* mesh) const {
        return m_firstTriangles.at(mesh);
    }
    const Triangle* triangleByStripId(std::uint32_t id) const; // null for other surfaces

    const std::vector<Room>& getRooms() const { return m_rooms; } // the meshes right below the level's root
    const std::vector<KV_LevelEntity*>& getMeshes() const { return m_meshes; } // triangle meshes too
    const std::vector<KV_Polygon*>& getExits() const { return m_exits; }       // from one mesh to another

private:
    void findRooms(KV_Document& document);
    void numberPolygons(const KV_Document& document);
    void numberTriangles();
    void joinRooms(const KV_Polygon& exit, const KV_Document& document);
    Room resolve(Room room) const;

    std::vector<Room> m_rooms;
    std::vector<KV_LevelEntity*> m_meshes;
    std::vector<KV_Polygon*> m_exits;
    std::unordered_map<const KV_LevelEntity*, Room> m_roomOf;
    std::unordered_map<Room, Room> m_mergedInto;
    std::vector<KV_Polygon*> m_polygons;
    std::unordered_map<const KV_Polygon*, std::uint32_t> m_polygonIds;
    std::vector<Triangle> m_triangles;
    std::unordered_map<const KV_LevelEntityTriMesh*, std::uint32_t> m_firstTriangles;
};

// Selects all rooms where none is selected: who has chosen none wants light in all. A level that comes back
// lit has no selection.
void CV_selectRooms(KV_Document& document);

// From the entity's space into the world, while it is being lit: moving meshes stand at their lighting
// keyframe.
M_Matrix4x3d CV_litPlacement(const KV_LevelEntity* entity);

// Whether the lighting calculation takes the opening behind an exit for no border between cells.
bool CV_isIgnored(const KV_Polygon& exit);
