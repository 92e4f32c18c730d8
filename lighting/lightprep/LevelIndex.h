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

    void index(KV_Document& document);

    // The room whose cell holds a mesh: several rooms are one cell when the openings between them do not
    // count. Null for what stands in no room.
    Room roomOf(const KV_LevelEntity* entity) const;
    Room resolveRoom(Room room) const;

    std::uint32_t polygonId(const KV_Polygon* polygon) const { return m_polygonIds.at(polygon); }
    std::uint32_t triangleStripId(const KV_LevelEntityTriMesh* mesh, std::size_t triangle) const {
        return m_firstTriangles.at(mesh) + static_cast<std::uint32_t>(triangle);
    }
    KV_Polygon* polygonById(std::uint32_t id) const; // null for other surfaces
    std::pair<KV_LevelEntityTriMesh*, std::size_t> triangleByStripId(std::uint32_t id) const;

    std::vector<Room> rooms;               // the meshes right below the level's root
    std::vector<KV_LevelEntity*> entities; // all meshes and triangle meshes
    std::vector<KV_Polygon*> exits;        // that lead from one mesh to another
    std::unordered_map<const KV_Polygon*, std::uint32_t> exitPortalId; // filled in by the export

private:
    void findRooms(KV_Document& document);
    void numberSurfaces();
    void joinRooms(const KV_Document& document);

    std::unordered_map<const KV_LevelEntity*, Room> m_roomOf;
    std::unordered_map<Room, Room> m_mergedInto;
    std::vector<KV_Polygon*> m_polygons;
    std::unordered_map<const KV_Polygon*, std::uint32_t> m_polygonIds;
    std::vector<std::pair<KV_LevelEntityTriMesh*, std::size_t>> m_triangles;
    std::unordered_map<const KV_LevelEntityTriMesh*, std::uint32_t> m_firstTriangles;
};

// From the entity's space into the world, while it is being lit: moving meshes stand at their lighting
// keyframe.
M_Matrix4x3d CV_litPlacement(const KV_LevelEntity* entity);

// Whether the lighting calculation passes over the opening behind an exit polygon.
bool CV_isExitIgnored(const KV_Polygon& exit);
