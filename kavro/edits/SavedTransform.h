#pragma once

#include "outside/maths/Matrix4x3.h"
#include "scenedoc/entities/VolumeLighting.h"

#include <map>
#include <string>
#include <vector>

class KV_LevelEntity;

// Where an entity stood in its parent's space, the keyframes of one that moves in the game, and where light
// was measured in a room. What moves and turns entities starts from here with every step, so that a drag can
// go back and forth and leave nothing behind.
class KV_SavedTransform {
public:
    explicit KV_SavedTransform(KV_LevelEntity* entity);

    void restore() const;
    // Puts the entity where `change` takes it from its old place. All keyframes go along, or with
    // `currentKeyframeOnly` just the one that it stands at.
    void place(const M_Matrix4x3d& change, bool currentKeyframeOnly) const;

    KV_LevelEntity* entity;
    M_Matrix4x3d placement;
    std::map<std::string, M_Matrix4x3d> keyframes;
    std::vector<KV_VolumeLighting::Box> lightBoxes;

private:
    void setPlacement(const M_Matrix4x3d& placed) const;
    template <class Function> void setKeyframes(Function&& placeOf) const;
};
using KV_SavedTransforms = std::vector<KV_SavedTransform>;
