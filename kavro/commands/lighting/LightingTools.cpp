/*
 * Adds the templates of two dialogs and then hands seven command classes to the contributions. It
 * creates no command itself; what the contributions get is the class and, where needed, the type
 * of its constructor's argument.
 */
#include "kavro/commands/lighting/LightingTools.h"

#include "kavro/commands/lighting/LightSourceCommands.h"
#include "kavro/commands/lighting/LightingCurveCommand.h"
#include "kavro/commands/lighting/LightmapClipboard.h"
#include "kavro/commands/lighting/LightmapResolutionCommand.h"
#include "kavro/commands/lighting/LightmapResolutionDlg.h"
#include "kavro/commands/lighting/RenderLightingCommand.h"
#include "kavro/commands/lighting/ServerSelectionDlg.h"
#include "kavro/framework/Contributions.h"

void KV_addLightingTools(KV_Contributions& contributions) {
    MFC_LightmapResolutionDlg::addTemplate();
    MFC_ServerSelectionDlg::addTemplate();
    // The second type has to match the constructor's parameter, here `useDefaults`. Commands
    // without one are constructed without arguments.
    contributions.addCommand<KV_AssignDefaultLightCommand, bool>();
    contributions.addCommand<KV_RemoveLightSourceCommand>();
    contributions.addCommand<KV_SetLightmapResolutionCommand, KV_SetLightmapResolutionCommand::Mode>();
    contributions.addCommand<KV_CopyLightmapCommand>();
    contributions.addCommand<KV_PasteLightmapCommand>();
    contributions.addCommand<KV_SetLightingCurveCommand>();
    contributions.addCommand<KV_RenderLightingCommand, KV_RenderLightingCommand::Mode>();
}
