#pragma once

#include "kavro/framework/Command.h"

// Opens the field for the name of the entity at the tree's caret, as F2 does there.
class KV_RenameEntityCommand : public KV_Command {
public:
    KV_RenameEntityCommand() : KV_Command("Rename", "Give the entity another name") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
