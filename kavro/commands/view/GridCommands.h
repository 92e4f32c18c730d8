#pragma once

#include "kavro/framework/Command.h"

class KV_Grid;

// What moves, turns and shows the construction grid. The grid is no part of the level: nothing here is undone
// or saved.
class KV_GridCommand : public KV_Command {
public:
    using KV_Command::KV_Command;
    bool canExecute() override; // while a level is open
    KV_CommandResult execute(KV_CommandParams* params) override;

protected:
    virtual void change(KV_Grid& grid) = 0;
};

class KV_AlterGridScaleCommand : public KV_GridCommand { // to the next step of the level's preferences
public:
    explicit KV_AlterGridScaleCommand(bool increase);

private:
    void change(KV_Grid& grid) override;
    bool m_increase;
};

class KV_AlterGridSizeCommand : public KV_GridCommand {
public:
    explicit KV_AlterGridSizeCommand(bool increase);

private:
    void change(KV_Grid& grid) override;
    bool m_increase;
};

class KV_MoveGridAroundCommand : public KV_GridCommand { // 0 left, 1 forward, 2 right, 3 backward
public:
    explicit KV_MoveGridAroundCommand(int direction);

private:
    void change(KV_Grid& grid) override;
    int m_direction;
};

class KV_MoveGridUpDownCommand : public KV_GridCommand {
public:
    explicit KV_MoveGridUpDownCommand(bool up);

private:
    void change(KV_Grid& grid) override;
    bool m_up;
};

class KV_MoveGridToMouseCommand : public KV_GridCommand {
public:
    KV_MoveGridToMouseCommand()
        : KV_GridCommand("Move Grid to Mouse", "Put the middle of the grid where the mouse points") {}

private:
    void change(KV_Grid& grid) override;
};

class KV_ResetGridCommand : public KV_GridCommand {
public:
    KV_ResetGridCommand() : KV_GridCommand("Reset Grid", "Lay the grid on the ground, with a step of 1") {}

private:
    void change(KV_Grid& grid) override;
};

class KV_RotateGridCommand : public KV_GridCommand { // about its own axis 0, 1 or 2
public:
    explicit KV_RotateGridCommand(int axis);

private:
    void change(KV_Grid& grid) override;
    int m_axis;
};

class KV_ToggleGridVisualizationCommand : public KV_GridCommand {
public:
    KV_ToggleGridVisualizationCommand()
        : KV_GridCommand("Toggle Grid Visualization", "Show or hide the grid") {}

private:
    void change(KV_Grid& grid) override;
};
