/*
 * Hands the transform commands and two object modes to the contributions object it is given,
 * through one template call for each class. It keeps no state and runs nothing itself.
 */
#include "kavro/commands/transform/TransformTools.h"

#include "kavro/commands/transform/ClipboardCommands.h"
#include "kavro/commands/transform/ObjectModes.h"
#include "kavro/commands/transform/PivotCommands.h"
#include "kavro/commands/transform/ScaleCommand.h"
#include "kavro/commands/transform/SelectionCommands.h"
#include "kavro/framework/Contributions.h"

void KV_addTransformTools(KV_Contributions& contributions) {
    // The scale command asks for its size in a dialog, whose template is added along with the
    // commands.
    MFC_ScaleSelectionDlg::addTemplate();
    // One class serves several directions: the int is its constructor argument, as 0 for right and
    // 4 for up.
    contributions.addCommand<KV_MoveSelectionCommand, int>();
    contributions.addCommand<KV_RotateSelectionCommand, int>();
    contributions.addCommand<KV_ScaleSelectionCommand>();
    contributions.addCommand<KV_MirrorSelectionCommand>();
    contributions.addCommand<KV_ObjectMoveMode>();
    contributions.addCommand<KV_ObjectRotateMode>();

    contributions.addCommand<KV_CutCopyPasteCommand, int>();
    contributions.addCommand<KV_CopyEntitiesCommand>();
    contributions.addCommand<KV_PasteEntitiesCommand>();

    contributions.addCommand<KV_SetPivotCommand>();
    contributions.addCommand<KV_SetCoordinateSpaceCommand>();
    contributions.addCommand<KV_SetRotationModeCommand>();
    contributions.addCommand<KV_ToggleEditPivotOnlyCommand>();
}
