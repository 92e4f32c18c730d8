#pragma once

#include "bedrock/String.h"
#include "kavro/framework/UndoStack.h"
#include "kavro/fsmeditor/FSMReferences.h"

#include <vector>

class KV_Document;
class KV_LevelEntityEnemy;

// The named groups that enemies belong to, and that messages aim at.

// One group that was added, deleted or renamed, with the enemies that it had.
class KV_ChangeCharacterGroupsUndo : public KV_UndoOperation {
public:
    // Without an old name the group is new, without a new one it goes.
    KV_ChangeCharacterGroupsUndo(const R_StringI& oldName, const R_StringI& newName)
        : oldName(oldName), newName(newName) {}
    void undo() override;

    const R_StringI oldName, newName;
    std::vector<KV_LevelEntityEnemy*> enemies;
};

// Each appends what undoes it.
using KV_UndoRecords = std::vector<KV_UndoOperation*>;
void addCharacterGroup(KV_Document& document, const R_StringI& name, KV_UndoRecords& records);
void renameCharacterGroup(KV_Document& document, const R_StringI& from, const R_StringI& to,
                          KV_UndoRecords& records);
void deleteCharacterGroup(KV_Document& document, const R_StringI& name, KV_UndoRecords& records);

// Whether a message aims at a group.
KV_MessageTest FSMPred_AIGroupReferenced(const R_StringI& group);
