/*
 * Makes one addCommand call for each class, on the object that the caller passes in, and keeps
 * nothing itself. The class is the first template argument, and some calls name further types
 * after it, such as bool for the grid's scale. ViewToolsTest makes the call once, before its tests
 * send the keys and clicks that need these commands.
 */
#include "kavro/commands/view/ViewTools.h"

#include "kavro/commands/view/CameraCommands.h"
#include "kavro/commands/view/GridAlignment.h"
#include "kavro/commands/view/GridCommands.h"
#include "kavro/commands/view/GridModes.h"
#include "kavro/commands/view/SelectEntityCommand.h"
#include "kavro/framework/Contributions.h"

void KV_addViewTools(KV_Contributions& contributions) {
    contributions.addCommand<KV_SceneViewSelectEntityCommand>();

    contributions.addCommand<KV_AlterGridScaleCommand, bool>();
    contributions.addCommand<KV_AlterGridSizeCommand, bool>();
    contributions.addCommand<KV_MoveGridAroundCommand, int>();
    contributions.addCommand<KV_MoveGridUpDownCommand, bool>();
    contributions.addCommand<KV_MoveGridToMouseCommand>();
    contributions.addCommand<KV_ResetGridCommand>();
    contributions.addCommand<KV_RotateGridCommand, int>();
    contributions.addCommand<KV_ToggleGridVisualizationCommand>();
    contributions.addCommand<KV_AlignGridToEdgeCommand, bool, bool>();
    contributions.addCommand<KV_AlignGridToSelectedFaceCommand>();
    contributions.addCommand<KV_AlignGridToTextureCommand>();
    contributions.addCommand<KV_GridMoveMode>();
    contributions.addCommand<KV_GridMoveUpDownMode>();
    contributions.addCommand<KV_GridRotateMode>();

    contributions.addCommand<KV_AlterCameraSpeedCommand, bool>();
    contributions.addCommand<KV_ResetCameraCommand>();
    // ViewToolsTest runs this one by a string that spells the class name, which the compiler does
    // not check.
    contributions.addCommand<KV_GotoNodeCommand>();
}
