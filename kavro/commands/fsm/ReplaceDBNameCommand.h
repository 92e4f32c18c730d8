#pragma once

#include "kavro/framework/Command.h"
#include "kavro/fsmeditor/ArgumentTypes.h"

class KV_FSMEditUndo;
class KV_LevelEntity;

// Gives the messages of the level another name for a record of the game database. The user picks both names;
// with replacements in the parameters he picks the new ones alone, and it cannot be undone.
class KV_ReplaceDBNameInFSMsCommand : public KV_Command {
public:
    KV_ReplaceDBNameInFSMsCommand() : KV_Command("Replace database name in FSMs") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// The names of a type that messages of the level use; of sounds those in one category.
KV_SharedDB::Names collectDatabaseNames(KV_LevelEntity* root, unsigned type,
                                        const R_StringI& soundCategory = {});
// Changes what the map has a new name for. The record may be null.
void replaceDatabaseNames(KV_LevelEntity* root, const ArgumentReplacementMap& replacements,
                          KV_FSMEditUndo* undo);
