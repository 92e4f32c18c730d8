#pragma once

#include "outside/maths/Vector3.h"

#include <vector>

class KV_LevelEntity;

namespace zoneforge {

struct LevelExport;

// Writes what is seen of a room's or moving object's meshes, in its space: bounds, then the triangles of each
// material.
//
// A moving object's vertices count from the middle of its bounds, which is the result.
void writeRoomMesh(LevelExport& level, const KV_LevelEntity& room,
                   const std::vector<const KV_LevelEntity*>& meshes);
M_Vector3 writeDynamicMesh(LevelExport& level, const KV_LevelEntity& object,
                           const std::vector<const KV_LevelEntity*>& meshes);
M_Vector3 findCentre(LevelExport& level, const KV_LevelEntity& object, // the same middle
                     const std::vector<const KV_LevelEntity*>& meshes);

} // namespace zoneforge
