#pragma once

#include "kavro/framework/Command.h"

// Takes everything below the one selected entity out of the level.
class KV_RemoveChildrenCommand : public KV_Command {
public:
    KV_RemoveChildrenCommand() : KV_Command("Remove Children", "Delete what is below the selected entity") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Takes the one selected entity out of the level. Its children move up to its parent.
class KV_RemoveSaveChildrenCommand : public KV_Command {
public:
    KV_RemoveSaveChildrenCommand()
        : KV_Command("Remove Save Children", "Delete the selected entity, but not what is below it") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
