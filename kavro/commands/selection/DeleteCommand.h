#pragma once

#include "kavro/framework/Command.h"

// Deletes what is selected. Children that are not selected stay in the level, an exit to a room that stays
// becomes wall, and messages to what is gone go too.
class KV_DeleteCommand : public KV_Command {
public:
    KV_DeleteCommand() : KV_Command("Delete Selection", "Delete what is selected") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
