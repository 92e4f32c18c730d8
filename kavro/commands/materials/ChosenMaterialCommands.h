#pragma once

#include "kavro/framework/Command.h"

// Marks in the scene view what is painted with the chosen material, or takes the marks away.
class KV_LocateMaterialCommand : public KV_Command {
public:
    KV_LocateMaterialCommand() : KV_Command("Locate Material") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Puts the chosen material aside for "Replace with".
class KV_MemorizeMaterialCommand : public KV_Command {
public:
    KV_MemorizeMaterialCommand() : KV_Command("Memorize Material") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_ResetScalingCommand : public KV_Command {
public:
    KV_ResetScalingCommand() : KV_Command("Reset Scaling") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Gives the chosen materials a light layer from a file. This cannot be undone.
class KV_AddLightLayerCommand : public KV_Command {
public:
    KV_AddLightLayerCommand() : KV_Command("Add Light Layer") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
