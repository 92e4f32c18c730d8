/*
 * Registers the dialogs, commands and window classes for entities and their animations with the
 * editor. The commands open the dialogs, so both are set up together in one call.
 */
#include "kavro/commands/entities/EntityTools.h"

#include "kavro/commands/entities/AnimationDialog.h"
#include "kavro/commands/entities/ConversionCommand.h"
#include "kavro/commands/entities/CreateCommand.h"
#include "kavro/commands/entities/GraphWindow.h"
#include "kavro/commands/entities/KeyframeCommands.h"
#include "kavro/commands/entities/KeyframeDialog.h"
#include "kavro/commands/entities/KeyframeSelectDialog.h"
#include "kavro/framework/Contributions.h"

// The types after a command's class are those of its constructor's arguments, such as the int for
// the kind of mesh.
void KV_addEntityTools(KV_Contributions& contributions) {
    MFC_AnimationDlg::addTemplate();
    MFC_KeyFrameDlg::addTemplate();
    MFC_KeyFrameSelectDlg::addTemplate();
    contributions.addCommand<KV_CreateNewEntityCommand>();
    contributions.addCommand<KV_MakeDynamicOrStaticCommand, int>();
    contributions.addCommand<KV_GotoDefaultKeyframesCommand, bool>();
    contributions.addCommand<KV_PlayAnimationCommand>();
    contributions.addCommand<KV_ToggleAnimateModeCommand>();
    contributions.addCommand<KV_ShowAnimationMgrCommand>();
    contributions.addCommand<KV_ShowKeyFrameMgrCommand>();
    // MFC creates the window and its view from these runtime classes, so both need
    // DECLARE_DYNCREATE and a constructor without arguments.
    contributions.graphFrame = RUNTIME_CLASS(KV_GraphEditFrame);
    contributions.graphView = RUNTIME_CLASS(KV_GraphEditView);
}
