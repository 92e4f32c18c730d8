#pragma once

#include "outside/maths/Matrix4x3.h"

#include <string>
#include <vector>

class KV_LevelEntity;

namespace zoneforge {

struct LevelExport;

// Writes what is seen of a room's or moving object's meshes: bounds, then the triangles of each material.
// `toObject` leads from the level into the object's space.
//
// A moving object's vertices count from the middle of its bounds, which is the result.
void writeRoomMesh(LevelExport& level, const std::vector<const KV_LevelEntity*>& meshes,
                   const M_Matrix4x3& toObject, const std::string& name);
M_Vector3 writeDynamicMesh(LevelExport& level, const std::vector<const KV_LevelEntity*>& meshes,
                           const M_Matrix4x3& toObject, const std::string& name);

} // namespace zoneforge
