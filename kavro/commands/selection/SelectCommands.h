#pragma once

#include "kavro/framework/Command.h"

class KV_ClearSelectionCommand : public KV_Command { // leaves no step to undo
public:
    KV_ClearSelectionCommand() : KV_Command("Clear Selection", "Select nothing") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_SelectAllCommand : public KV_Command { // that is visible, but the player
public:
    KV_SelectAllCommand() : KV_Command("Select All", "Select everything that is visible") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

void revealInHierarchy(const KV_LevelEntity* entity); // scrolls the tree to it, if there is one

class KV_ShowActiveEntityInHiearchyViewCommand : public KV_Command {
public:
    KV_ShowActiveEntityInHiearchyViewCommand()
        : KV_Command("Show Entity in Hierarchy", "Scroll the tree of the level to the selected entity") {}
    bool canExecute() override; // for one entity, with any of those below it
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_ToggleAutoSelectChildrenCommand : public KV_Command {
public:
    KV_ToggleAutoSelectChildrenCommand()
        : KV_Command("Toggle Autoselect Children", "Let clicks select what is below an entity, too") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_ToggleBFCullingCommand : public KV_Command {
public:
    KV_ToggleBFCullingCommand()
        : KV_Command("Toggle Backface Culling", "Let the mouse reach surfaces that face away") {}
    bool canExecute() override; // not in the texture mode, where the toolbar's button alone does it
    const char* getRefusal() const override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
