#pragma once

#include "kavro/framework/SubMode.h"
#include "scenedoc/entities/LevelEntity.h"

// Asks for the new parent of what is selected: the next click in the view tells.
class KV_GroupSelectionCommandMode : public KV_SubMode {
public:
    KV_GroupSelectionCommandMode() : KV_SubMode(210, "this is an error and should not be displayed") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    void enter() override;
    void leave() override;
    void onMouseMove(unsigned flags, int x, int y) override;
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;

private:
    KV_Reference<KV_LevelEntity> m_candidate;
};

class KV_GroupSelectionCommand : public KV_Command {
public:
    KV_GroupSelectionCommand()
        : KV_Command("Group Selection", "Groups the selection to a new parent entity.") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override; // below the call's `parent`
};

// Puts what stands in a room, but belongs to none, below it: into the room under the mouse, or into all.
class KV_GroupToRoomCommand : public KV_Command {
public:
    explicit KV_GroupToRoomCommand(bool allRooms);
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    bool m_allRooms;
};

// Moves the children of selected entities up beside them.
class KV_LiftChildrenCommand : public KV_Command {
public:
    KV_LiftChildrenCommand() : KV_Command("Lift Children", "Move children up beside the selected entity") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Moves selected entities, with what is below them, up beside their parents.
class KV_LiftThisCommand : public KV_Command {
public:
    KV_LiftThisCommand() : KV_Command("Lift This", "Move the selected entity up beside its parent") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
