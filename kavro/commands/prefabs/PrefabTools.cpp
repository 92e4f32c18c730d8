/*
 * Registers the manager dialog's template and then every prefab command with the given
 * contributions. A type named after the command, bool or int, is that of its constructor argument,
 * so one class can serve several variants, such as KV_RefreshPrefabCommand with 0, 1 or 2.
 */
#include "kavro/commands/prefabs/PrefabTools.h"

#include "kavro/commands/prefabs/EditPrefabCommands.h"
#include "kavro/commands/prefabs/InstanceCommands.h"
#include "kavro/commands/prefabs/PlacePrefabCommand.h"
#include "kavro/commands/prefabs/PrefabManagerDlg.h"
#include "kavro/framework/Contributions.h"

void KV_addPrefabTools(KV_Contributions& contributions) {
    KV_addPrefabManagerDialog();
    contributions.addCommand<KV_PlacePrefabCommand, bool>();
    contributions.addCommand<KV_StartPrefabEditingCommand, bool>();
    contributions.addCommand<KV_StopPrefabEditingCommand, bool>();
    contributions.addCommand<KV_ChangePrefabCommand>();
    contributions.addCommand<KV_ChangeThisPrefabCommand>();
    contributions.addCommand<KV_RefreshPrefabCommand, int>();
    contributions.addCommand<KV_RemovePrefabsCommand>();
    contributions.addCommand<KV_SelectPrefabsCommand>();
}
