#pragma once

#include "outside/maths/Matrix4x3.h"
#include "runtime/bodysim/HavokGeometry.h"

#include <array>
#include <deque>
#include <map>
#include <unordered_map>
#include <vector>

class KV_LevelEntity;
class KV_LevelEntityMesh;
class KV_LevelEntityTriMesh;
class X_SharedDBSurfaceMaterial;

namespace zoneforge {

struct LevelExport;

// Triangles that become one geometry: in rooms those that the same things collide with, else those of one
// mesh.
struct CollisionPiece {
    struct Triangle {
        int corners[3];
        unsigned char material;
    };
    struct PlaceHash {
        std::size_t operator()(const M_Vector3& place) const;
    };

    unsigned mask = 0;     // of X_LevelCollision
    bool isWritten = true; // or only in the way of enemies while the AI network is calculated
    const KV_LevelEntity* entity = nullptr;
    std::vector<M_Vector3> vertices;
    std::vector<Triangle> triangles;
    std::unordered_map<M_Vector3, int, PlaceHash> known;

    int indexOf(const M_Vector3& place); // equal places are one vertex
    X_HavokGeometry::Owner makeGeometry() const;
};

enum class CollisionMode { Room, DynamicObject, Trigger };

// Collects the triangles of meshes and sorts them into pieces.
class CollisionPieces {
public:
    // They lie in the object's space, or about the pivot in it.
    CollisionPieces(const LevelExport& level, CollisionMode mode, const KV_LevelEntity& object,
                    const M_Vector3& pivot = {})
        : m_level(level), m_mode(mode), m_object(object), m_pivot(pivot) {}

    void add(const KV_LevelEntity* entity);
    std::deque<CollisionPiece>& getPieces() { return m_pieces; }
    // Meshes whose materials do not agree on what collides with them.
    const std::vector<const KV_LevelEntity*>& getInconsistent() const { return m_inconsistent; }

private:
    void addMesh(const KV_LevelEntityMesh& mesh);
    void addTriMesh(const KV_LevelEntityTriMesh& mesh);
    void addTriangle(CollisionPiece& piece, const std::array<int, 3>& corners, unsigned char material) const;
    void addBoundingBoxHull(const KV_LevelEntity* entity, unsigned char material,
                            const M_Matrix4x3d& toObject);
    M_Matrix4x3d findWay(const KV_LevelEntity& mesh) const; // into the space of the pieces
    unsigned calculateMask(const KV_LevelEntity* entity, const X_SharedDBSurfaceMaterial& material) const;
    CollisionPiece* findPiece(const KV_LevelEntity* entity, const X_SharedDBSurfaceMaterial* material);
    CollisionPiece& roomPiece(const KV_LevelEntity* entity, unsigned mask, bool isWritten);

    const LevelExport& m_level;
    const CollisionMode m_mode;
    const KV_LevelEntity& m_object;
    const M_Vector3 m_pivot;
    std::deque<CollisionPiece> m_pieces;
    std::map<std::pair<unsigned, bool>, CollisionPiece*> m_roomPieces;
    CollisionPiece* m_current = nullptr; // of a mesh that is no room's
    unsigned m_lastMask = 0;             // 0 before the first one
    std::vector<const KV_LevelEntity*> m_inconsistent;
};

} // namespace zoneforge
