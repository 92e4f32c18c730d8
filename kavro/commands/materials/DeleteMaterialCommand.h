#pragma once

#include "kavro/framework/Command.h"

// Deletes the chosen materials. What is painted with them gets the default material, if the user agrees.
class KV_DeleteMaterialCommand : public KV_Command {
public:
    KV_DeleteMaterialCommand() : KV_Command("Delete Material") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Also deletes them when it runs for "Cut".
class KV_CopyMaterialsCommand : public KV_Command {
public:
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_PasteMaterialsCommand : public KV_Command {
public:
    KV_PasteMaterialsCommand() : KV_Command("Paste") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
