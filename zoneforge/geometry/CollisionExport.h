#pragma once

#include "outside/maths/Matrix4x3.h"
#include "runtime/bodysim/RigidBody.h"
#include "zoneforge/geometry/CollisionPieces.h"

#include <map>
#include <string>
#include <vector>

class KV_LevelEntity;

namespace zoneforge {

struct LevelExport;

// What rooms, moving objects and triggers collide with. The bodies of rooms stay in the simulated world until
// the export ends: the AI network is tested against them.
class CollisionExport {
public:
    using Meshes = std::vector<const KV_LevelEntity*>;

    // Each writes the geometries of an object's meshes to the body, in its space. Too many vertices are a
    // fatal error; other faults go into the report.
    void writeRoom(LevelExport& level, const KV_LevelEntity& room, const Meshes& meshes);
    // Moving objects and triggers have a convex one for each mesh, made before: that finds the errors.
    void makeConvex(LevelExport& level, CollisionMode mode, const KV_LevelEntity& object,
                    const Meshes& meshes, const M_Vector3& pivot = {});
    void writeDynamicObject(LevelExport& level, const KV_LevelEntity& object);
    void writeTrigger(LevelExport& level, const KV_LevelEntity& trigger); // those of equal shape share it

    float getPhysicalWorldSize() const { return m_worldSize; } // that the rooms written so far need
    void listErrors(const LevelExport& level, std::vector<std::string>& lines) const;

private:
    using Geometries = std::vector<X_HavokGeometry::Owner>;

    std::map<const KV_LevelEntity*, unsigned> m_errors; // bits of each; their order is that of addresses
    std::vector<X_RigidBody::Owner> m_rooms;
    std::map<std::pair<CollisionMode, const KV_LevelEntity*>, Geometries> m_convex; // a mesh may be both
    std::vector<const Geometries*> m_triggers; // that are written, each shape once
    float m_worldSize = 0;
};

} // namespace zoneforge
