#pragma once

#include "kavro/framework/Command.h"

// Moves the polygon under the mouse by a step of the grid, along its normal or against it.
class KV_MovePolygonCommand : public KV_Command {
public:
    explicit KV_MovePolygonCommand(bool up)
        : KV_Command(up ? "Move Polygon Up" : "Move Polygon Down"), m_up(up) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    bool keepsPick() const override { return true; }

private:
    bool m_up;
};

// Turns it about the edge under the mouse by the angle that the document snaps to.
class KV_RotatePolygonCommand : public KV_Command {
public:
    explicit KV_RotatePolygonCommand(bool clockwise)
        : KV_Command(clockwise ? "Rotate Polygon CW" : "Rotate Polygon CCW"), m_clockwise(clockwise) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    bool keepsPick() const override { return true; }

private:
    bool m_clockwise;
};

// Highlights a polygon whose number in the level the user knows, from a message of another program.
class KV_LocatePolygonCommand : public KV_Command {
public:
    KV_LocatePolygonCommand() : KV_Command("Locate Polygon") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
