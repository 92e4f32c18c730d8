#pragma once

#include "kavro/framework/Command.h"

// Paints what has one of the chosen materials with the memorized one, in prefabs too.
class KV_ReplaceMaterialCommand : public KV_Command {
public:
    KV_ReplaceMaterialCommand() : KV_Command("Replace Material") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Deletes materials that nothing is painted with, empty categories, and textures without a material.
class KV_PurgeUnusedMaterialsCommand : public KV_Command {
public:
    KV_PurgeUnusedMaterialsCommand() : KV_Command("Purge Unused Materials") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    bool keepsUndoHistory() const override { return false; }
};
