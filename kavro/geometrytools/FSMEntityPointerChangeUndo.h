#pragma once

#include "kavro/framework/UndoStack.h"

class KV_LevelEntity;

// Gives an entity's state machine to another one. All messages of the level that named the old owner, as
// their target or among their arguments, name the new one then.
void moveFSM(KV_LevelEntity* from, KV_LevelEntity* to);

class KV_FSMEntityPointerChangeUndo : public KV_UndoOperation {
public:
    KV_FSMEntityPointerChangeUndo(KV_LevelEntity* oldOwner, KV_LevelEntity* newOwner)
        : m_oldOwner(oldOwner), m_newOwner(newOwner) {}
    void undo() override;

private:
    KV_LevelEntity *m_oldOwner, *m_newOwner;
};
