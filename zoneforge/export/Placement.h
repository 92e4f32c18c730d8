#pragma once

#include "outside/maths/Matrix4x3.h"

class KV_LevelEntity;

namespace zoneforge {

// Where things stand when the game begins. What moves stands in its default place then, with all that it
// carries, whichever of its places the editor shows.
M_Matrix4x3d getPlacement(const KV_LevelEntity* entity); // in the level
M_Matrix4x3d getPlacementInParent(const KV_LevelEntity* entity);
M_Matrix4x3d getPlacementIn(const KV_LevelEntity* entity, const KV_LevelEntity* other);

} // namespace zoneforge
