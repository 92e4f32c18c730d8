/*
 * Carries out the grid commands through one shared path: execute fetches the active document's
 * grid and hands it to the change method of the derived class. canExecute has to be true first, as
 * execute uses the document without a test. Each change works on the grid's present state, so
 * repeated moves and turns add up, and the length of a move is the grid's current resolution.
 */
#include "kavro/commands/view/GridCommands.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/rendering/Grid.h"

#include <algorithm>
#include <iterator>

bool KV_GridCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

KV_CommandResult KV_GridCommand::execute(KV_CommandParams*) {
    change(*MFC_KavroDoc::getActive()->getGrid());
    return KV_DONE;
}

KV_AlterGridScaleCommand::KV_AlterGridScaleCommand(bool increase)
    : KV_GridCommand(increase ? "Increase Grid Scale" : "Decrease Grid Scale",
                     increase ? "Widen the step of the grid" : "Narrow the step of the grid"),
      m_increase(increase) {}

void KV_AlterGridScaleCommand::change(KV_Grid& grid) {
    // Both searches need the steps in ascending order. With 0.5, 1 and 2 and a resolution of 1,
    // increasing gives 2 and decreasing 0.5; from 1.5, which is no step, they give 2 and 1. Past
    // either end, or with an empty list, the resolution stays.
    const std::vector<double>& steps = MFC_KavroDoc::getActive()->getPreferences()->getGridScaleSteps();
    if (m_increase) {
        const auto next = std::upper_bound(steps.begin(), steps.end(), grid.getResolution());
        if (next != steps.end()) grid.setResolution(*next);
    } else {
        const auto next = std::lower_bound(steps.begin(), steps.end(), grid.getResolution());
        if (next != steps.begin()) grid.setResolution(*std::prev(next));
    }
}

KV_AlterGridSizeCommand::KV_AlterGridSizeCommand(bool increase)
    : KV_GridCommand(increase ? "Increase Grid Size" : "Decrease Grid Size",
                     increase ? "Draw twice as much of the grid" : "Draw half as much of the grid"),
      m_increase(increase) {}

void KV_AlterGridSizeCommand::change(KV_Grid& grid) {
    if (m_increase)
        grid.doubleExtent();
    else
        grid.halveExtent();
}

// The order has to match the numbers that change works with: 0 and 1 go against a basis vector, 2
// and 3 along it.
static constexpr const char* directions[] = {"Move Grid Left", "Move Grid Forward", "Move Grid Right",
                                             "Move Grid Backward"};

KV_MoveGridAroundCommand::KV_MoveGridAroundCommand(int direction)
    : KV_GridCommand(direction >= 0 && direction < 4 ? directions[direction] : "",
                     "Move the grid in its plane by one step"),
      m_direction(direction) {}

void KV_MoveGridAroundCommand::change(KV_Grid& grid) {
    if (m_direction < 0 || m_direction > 3) return;
    const double way = m_direction < 2 ? -grid.getResolution() : grid.getResolution();
    // The remainder picks the axis and way the sign: with a resolution of 2, direction 0 adds -2
    // times basis[0], and direction 3 adds 2 times basis[1].
    grid.origin += grid.basis[m_direction % 2] * way;
}

KV_MoveGridUpDownCommand::KV_MoveGridUpDownCommand(bool up)
    : KV_GridCommand(up ? "Move Grid Up" : "Move Grid Down",
                     up ? "Raise the grid by one step" : "Lower the grid by one step"),
      m_up(up) {}

void KV_MoveGridUpDownCommand::change(KV_Grid& grid) {
    grid.origin += grid.normal * (m_up ? grid.getResolution() : -grid.getResolution());
}

void KV_MoveGridToMouseCommand::change(KV_Grid& grid) { grid.moveOriginToCursor(); }
void KV_ResetGridCommand::change(KV_Grid& grid) {
    const CPoint mouse = grid.getMousePoint();
    grid.reset();
    grid.setMousePoint(mouse);                // it has not moved: the next key is for what lies under it
    grid.setResolution(grid.getResolution()); // the status bar shows it
}

static constexpr const char* axes[] = {"Rotate Grid Around X", "Rotate Grid Around Y",
                                       "Rotate Grid Around Z"};

KV_RotateGridCommand::KV_RotateGridCommand(int axis)
    : KV_GridCommand(axis >= 0 && axis < 3 ? axes[axis] : "", "Turn the grid by 90 degrees"), m_axis(axis) {}

void KV_RotateGridCommand::change(KV_Grid& grid) {
    // An axis outside 0 to 2 matches none of these and leaves the grid as it is.
    if (m_axis == 0) grid.rotateAroundX(90);
    if (m_axis == 1) grid.rotateAroundY(90);
    if (m_axis == 2) grid.rotateAroundZ(90);
}

void KV_ToggleGridVisualizationCommand::change(KV_Grid& grid) { grid.toggleVisible(); }
