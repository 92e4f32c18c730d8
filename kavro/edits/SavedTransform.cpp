/*
 * Every movement is computed from the state saved in the constructor and not from the entity's
 * present one, so repeated steps add up no errors and restore() gets back exactly what was saved.
 * Both place() and restore() go through setPlacement() and then setKeyframes(), which differ only
 * in the values they are given.
 */
#include "kavro/edits/SavedTransform.h"

#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/MeshInterface.h"

static KV_VolumeLighting* lightIn(KV_LevelEntity* entity) {
    auto* const room = dynamic_cast<KV_LevelEntityMesh*>(entity);
    return room ? room->accessVolumeLighting() : nullptr;
}

KV_SavedTransform::KV_SavedTransform(KV_LevelEntity* entity)
    : entity(entity), placement(entity->getRotation(), entity->getPosition()) {
    if (const KV_VolumeLighting* const light = lightIn(entity)) lightBoxes = light->getBoxes();
    const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
    // Only dynamic meshes have their keyframes saved. For others the map stays empty, and
    // setKeyframes() does nothing.
    auto* const animated = mesh && mesh->isDynamic() ? dynamic_cast<KV_AnimationInterface*>(entity) : nullptr;
    if (!animated || !animated->accessKeyframes()) return;
    for (const auto& [name, keyframe] : *animated->accessKeyframes())
        keyframes.emplace(name, keyframe->getMatrix());
}

void KV_SavedTransform::setPlacement(const M_Matrix4x3d& placed) const {
    // Each of the two places everything below the entity anew.
    if (entity->getRotation() != placed.rotation) entity->setRotation(placed.rotation);
    entity->setPosition(placed.translation);
    // Rooms lie right below the level. One that is turned needs new light.
    if (KV_VolumeLighting* const light = lightIn(entity))
        light->moveBoxes(lightBoxes, M_Vector3(placed.translation - placement.translation));
}

template <class Function> void KV_SavedTransform::setKeyframes(Function&& placeOf) const {
    auto* const animated = keyframes.empty() ? nullptr : dynamic_cast<KV_AnimationInterface*>(entity);
    if (!animated) return;
    animated->moveKeyframes([&](const std::string& name, const M_Matrix4x3d& old) {
        const auto saved = keyframes.find(name);
        // A keyframe that was not there when the state was saved keeps its matrix.
        return saved == keyframes.end() ? old : placeOf(*saved);
    });
}

void KV_SavedTransform::restore() const {
    setPlacement(placement);
    setKeyframes([](const auto& saved) { return saved.second; });
}

void KV_SavedTransform::place(const M_Matrix4x3d& change, bool currentKeyframeOnly) const {
    // The saved placement comes first in the product, so `change` acts in the parent's space and
    // not along the entity's own axes.
    const M_Matrix4x3d placed = placement * change;
    setPlacement(placed);
    setKeyframes([&](const auto& saved) {
        if (!currentKeyframeOnly) return saved.second * change;
        const auto* const animated = dynamic_cast<const KV_AnimationInterface*>(entity);
        // The current keyframe gets the entity's new place itself, and the others go back to their
        // saved matrices.
        return saved.first == animated->getCurrentKeyframe() ? placed : saved.second;
    });
}
