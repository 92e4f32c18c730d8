#include "kavro/edits/SavedTransform.h"

#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/entities/LevelEntity.h"
#include "scenedoc/entities/MeshInterface.h"

KV_SavedTransform::KV_SavedTransform(KV_LevelEntity* entity)
    : entity(entity), placement(entity->getRotation(), entity->getPosition()) {
    const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
    auto* const animated = mesh && mesh->isDynamic() ? dynamic_cast<KV_AnimationInterface*>(entity) : nullptr;
    if (!animated || !animated->accessKeyframes()) return;
    for (const auto& [name, keyframe] : *animated->accessKeyframes())
        keyframes.emplace_back(name, keyframe->getMatrix());
}

// Each of the two places everything below the entity anew.
static void setPlacement(KV_LevelEntity& entity, const M_Matrix4x3d& placement) {
    if (entity.getRotation() != placement.rotation) entity.setRotation(placement.rotation);
    entity.setPosition(placement.translation);
}

template <class Function> void KV_SavedTransform::setKeyframes(Function&& placeOf) const {
    auto* const animated = keyframes.empty() ? nullptr : dynamic_cast<KV_AnimationInterface*>(entity);
    if (!animated || !animated->accessKeyframes()) return;
    for (const auto& saved : keyframes)
        if (KV_Keyframe* const keyframe = animated->accessKeyframes()->find(saved.first))
            keyframe->setMatrix(placeOf(saved));
    // Animations hold copies of the places that they lead to.
    if (KV_MeshAnimations* const animations = animated->accessAnimations()) animations->updateKeyframes();
}

void KV_SavedTransform::restore() const {
    setPlacement(*entity, placement);
    setKeyframes([](const auto& saved) { return saved.second; });
}

void KV_SavedTransform::place(const M_Matrix4x3d& change, bool currentKeyframeOnly) const {
    const M_Matrix4x3d placed = placement * change;
    setPlacement(*entity, placed);
    setKeyframes([&](const auto& saved) {
        if (!currentKeyframeOnly) return saved.second * change;
        const auto* const animated = dynamic_cast<const KV_AnimationInterface*>(entity);
        return saved.first == animated->getCurrentKeyframe() ? placed : saved.second;
    });
}
