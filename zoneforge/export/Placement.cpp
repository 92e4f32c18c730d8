#include "zoneforge/export/Placement.h"

#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/entities/LevelEntity.h"
#include "scenedoc/entities/MeshInterface.h"

namespace zoneforge {

M_Matrix4x3d getPlacementInParent(const KV_LevelEntity* entity) {
    const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
    const auto* const animated = dynamic_cast<const KV_AnimationInterface*>(entity);
    const KV_Keyframe* const start = mesh && mesh->isDynamic() && animated && animated->getKeyframes()
                                         ? animated->getKeyframes()->find(animated->getDefaultKeyframe())
                                         : nullptr;
    return start ? start->getMatrix() : M_Matrix4x3d(entity->getRotation(), entity->getPosition());
}

M_Matrix4x3d getPlacement(const KV_LevelEntity* entity) {
    return entity ? getPlacementInParent(entity) * getPlacement(entity->getParent()) : M_Matrix4x3d();
}

// Not by way of the level, so that equal things have equal places wherever they stand.
M_Matrix4x3d getPlacementIn(const KV_LevelEntity* entity, const KV_LevelEntity* other) {
    if (entity == other) return {};
    if (!entity) return getPlacement(other).invert(); // it does not hang on the other
    return getPlacementInParent(entity) * getPlacementIn(entity->getParent(), other);
}

} // namespace zoneforge
