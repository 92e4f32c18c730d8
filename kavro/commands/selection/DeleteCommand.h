#pragma once

#include "kavro/framework/Command.h"

class KV_Selection;

// Deletes entities as one step of the command. Children that are not among them stay in the level, an exit to
// a room that stays becomes wall, and messages to what is gone go too; the user is asked about these first.
KV_CommandResult deleteWithUndo(const KV_Selection& entities, KV_Command* command);

// Deletes what is selected.
class KV_DeleteCommand : public KV_Command {
public:
    KV_DeleteCommand() : KV_Command("Delete Selection", "Delete what is selected") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
