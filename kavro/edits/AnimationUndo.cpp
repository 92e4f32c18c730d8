/*
 * Keeps where an entity stood and how it was animated, and brings it back on undo. Both operations
 * lean on KV_SavedAnimation, and the one for animations adds copies of state machines. Each undo
 * ends with destroy(), after which no member may be touched.
 */
#include "kavro/edits/AnimationUndo.h"

#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/entities/LevelEntity.h"

// Throws std::bad_cast for an entity that has no animations.
static KV_Animation& animationOf(KV_LevelEntity* entity) {
    return dynamic_cast<KV_AnimationInterface&>(*entity).animation();
}

KV_SavedAnimation::KV_SavedAnimation(KV_LevelEntity* entity)
    : m_place(entity), m_animation(animationOf(entity)) {}

void KV_SavedAnimation::restore() {
    KV_stopPlayback(getEntity());
    m_place.restore();
    animationOf(getEntity()) = m_animation;
}

// Takes the curves of today into the saved copy, matched by name, and then restores that copy as a
// whole. An animation that has been removed meanwhile finds no match and comes back with its saved
// curves.
void KV_SavedAnimation::restoreButCurves() {
    const KV_MeshAnimations* const animations = animationOf(getEntity()).getAnimations();
    if (animations && m_animation.getAnimations())
        for (const auto& [name, saved] : *m_animation.getAnimations())
            if (const KV_MeshAnimation* const current = animations->find(name)) {
                *saved->getPositionGraph() = *current->getPositionGraph();
                *saved->getRotationGraph() = *current->getRotationGraph();
            }
    restore();
    // The position curve reaches as far as the keyframes are apart.
    if (m_animation.getAnimations()) animationOf(getEntity()).accessAnimations()->updateKeyframes();
}

void KV_stopPlayback(const KV_LevelEntity* entity) {
    MFC_KavroApp* const app = MFC_KavroApp::getInstance();
    // Playback of another entity goes on.
    if (app && app->getPlayingEntity() == entity) app->startAnimation(nullptr, nullptr, nullptr, nullptr);
}

void KV_ChangeKeyframesUndo::undo() {
    m_saved.restoreButCurves();
    destroy();
}

KV_ChangeAnimationsUndo::KV_ChangeAnimationsUndo(KV_LevelEntity* entity) : m_saved(entity) {
    if (entity->hasFSM()) m_machines.saveCopy(entity->getFSM());
}

void KV_ChangeAnimationsUndo::undo() {
    m_saved.restore();
    m_machines.restore();
    destroy();
}

KV_ChangeKeyframesUndo* createChangeKeyframesUndo(KV_LevelEntity* entity) {
    return R_new<KV_ChangeKeyframesUndo>(entity);
}
KV_ChangeAnimationsUndo* createChangeAnimationsUndo(KV_LevelEntity* entity) {
    return R_new<KV_ChangeAnimationsUndo>(entity);
}
