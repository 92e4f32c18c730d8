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
    using Geometries = std::vector<X_HavokGeometry::Owner>;

    // Each writes the geometries of an object's meshes to the body, in its space. Too many vertices are a
    // fatal error; other faults go into the report.
    void writeRoom(LevelExport& level, const KV_LevelEntity& room, const Meshes& meshes);
    void writeDynamicObject(LevelExport& level, const KV_LevelEntity& object, const Meshes& meshes,
                            const M_Vector3& pivot);
    // Triggers of equal shape share it.
    void writeTrigger(LevelExport& level, const KV_LevelEntity& trigger, const Meshes& meshes);
    // What the last two write: a convex piece for each mesh. Finds the same errors.
    Geometries makeConvex(LevelExport& level, CollisionMode mode, const KV_LevelEntity& object,
                          const Meshes& meshes, const M_Vector3& pivot = {});

    float getPhysicalWorldSize() const { return m_worldSize; } // that the rooms written so far need
    void listErrors(const LevelExport& level, std::vector<std::string>& lines) const;

private:
    std::map<const KV_LevelEntity*, unsigned> m_errors; // bits of each; their order is that of addresses
    std::vector<X_RigidBody::Owner> m_rooms;
    std::vector<Geometries> m_triggers;
    float m_worldSize = 0;
};

} // namespace zoneforge
