#pragma once

#include "kavro/edits/SavedTransform.h"
#include "kavro/fsmeditor/FSMEditUndo.h"
#include "scenedoc/animation/Animation.h"

// Where a mesh stood, with copies of its keyframes and animations. One that has the same name when they come
// back stays the same object: a window that shows its curve goes on.
class KV_SavedAnimation {
public:
    explicit KV_SavedAnimation(KV_LevelEntity* entity);

    KV_LevelEntity* getEntity() const { return m_place.entity; }
    void restore(); // ends a playback first
    // For a change that has nothing to do with the curves: what is edited meanwhile stays.
    void restoreButCurves();

private:
    KV_SavedTransform m_place;
    KV_Animation m_animation;
};

// A playback of this entity ends where it is.
void KV_stopPlayback(const KV_LevelEntity* entity);

// The keyframes of a mesh before they are changed.
class KV_ChangeKeyframesUndo : public KV_UndoOperation {
public:
    explicit KV_ChangeKeyframesUndo(KV_LevelEntity* entity) : m_saved(entity) {}
    void undo() override;

private:
    KV_SavedAnimation m_saved;
};

// The animations of a mesh before they are changed, and the state machines that name them.
class KV_ChangeAnimationsUndo : public KV_UndoOperation {
public:
    explicit KV_ChangeAnimationsUndo(KV_LevelEntity* entity);
    KV_FSMEditUndo& accessMachines() { return m_machines; } // those of others are saved as they change
    void undo() override;

private:
    KV_SavedAnimation m_saved;
    KV_FSMEditUndo m_machines;
};

KV_ChangeKeyframesUndo* createChangeKeyframesUndo(KV_LevelEntity* entity);
KV_ChangeAnimationsUndo* createChangeAnimationsUndo(KV_LevelEntity* entity);
