/*
 * Hands keyframe calls to animation() together with the entity, which a dynamic_cast finds at run
 * time.
 */
#include "scenedoc/animation/AnimationInterface.h"

#include "scenedoc/entities/LevelEntity.h"

void KV_AnimationInterface::gotoKeyframe(const std::string& name) {
    animation().gotoKeyframe(dynamic_cast<KV_LevelEntity*>(this), name);
}

bool KV_AnimationInterface::addKeyframe(const std::string& name) {
    return animation().addKeyframe(dynamic_cast<KV_LevelEntity*>(this), name);
}
