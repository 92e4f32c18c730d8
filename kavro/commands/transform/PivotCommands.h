/*
 * Commands for the pivot of a mesh and for the switches that decide how things turn and move.
 * KV_SetPivotCommand changes the document and needs a mesh as the active entity; the other three
 * need only an open document.
 */
#pragma once

#include "kavro/framework/Command.h"

// Moves the pivot of the mesh under the mouse to the middle of the grid, and turns it as the grid lies.
class KV_SetPivotCommand : public KV_Command {
public:
    KV_SetPivotCommand() : KV_Command("Set Pivot", "Put the pivot of the mesh onto the grid") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Passes no wanted value, only a toggle, so the outcome depends on what is set at the time.
class KV_SetCoordinateSpaceCommand : public KV_Command {
public:
    KV_SetCoordinateSpaceCommand()
        : KV_Command("Set Coordinate Space",
                     "Turn about the axes of the grid, or about those of the object") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_SetRotationModeCommand : public KV_Command {
public:
    KV_SetRotationModeCommand()
        : KV_Command("Set Rotation Mode", "Turn about the corner under the mouse, or about the pivot") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_ToggleEditPivotOnlyCommand : public KV_Command {
public:
    KV_ToggleEditPivotOnlyCommand()
        : KV_Command("Toggle Edit Pivot Only", "Move and rotate the pivot alone, not the object") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
