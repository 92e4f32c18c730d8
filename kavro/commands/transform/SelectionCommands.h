#pragma once

#include "kavro/framework/Command.h"

// May move rooms, and says so when a neighbour holds them.
class KV_RoomMovingCommand : public KV_Command {
public:
    const char* getRefusal() const override;
    bool keepsPick() const override { return true; }

protected:
    using KV_Command::KV_Command;
};

// Moves the selection by one step of the grid. Presses in a row are one step to undo.
class KV_MoveSelectionCommand : public KV_RoomMovingCommand {
public:
    // 0 right, 1 left, 2 forward, 3 back, 4 up, 5 down, as the grid lies.
    explicit KV_MoveSelectionCommand(int direction)
        : KV_RoomMovingCommand("Move Selection", "Move what is selected by one step of the grid"),
          m_direction(direction) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    int m_direction;
};

// Turns the selection by 90 degrees.
class KV_RotateSelectionCommand : public KV_RoomMovingCommand {
public:
    explicit KV_RotateSelectionCommand(int axis); // 0 X, 1 Y (up), 2 Z
    bool canExecute() override;
    const char* getRefusal() const override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    int m_axis;
};

// Reflects the selection through the grid's plane.
class KV_MirrorSelectionCommand : public KV_RoomMovingCommand {
public:
    KV_MirrorSelectionCommand() : KV_RoomMovingCommand("Mirror", "Mirror what is selected at the grid") {}
    bool canExecute() override;
    const char* getRefusal() const override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// The names of turns, and about what they go: an axis of the grid, or of the entity itself.
const char* rotationName(int axis);
M_Vector3d rotationAxis(int axis);
