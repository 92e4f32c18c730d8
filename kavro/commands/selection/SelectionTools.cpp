/*
 * Registers the selection commands by type with the KV_Contributions it gets, in three runs:
 * deleting, selecting and copying names; hiding and showing; grouping, lifting and removing. A new
 * command has to be added here to be registered with the others, as GroupingByMouseTest does for
 * its tests by calling this function before they run.
 */
#include "kavro/commands/selection/SelectionTools.h"

#include "kavro/commands/selection/CopyNameCommand.h"
#include "kavro/commands/selection/DeleteCommand.h"
#include "kavro/commands/selection/GroupCommands.h"
#include "kavro/commands/selection/HideCommands.h"
#include "kavro/commands/selection/RemoveCommands.h"
#include "kavro/commands/selection/SelectCommands.h"
#include "kavro/framework/Contributions.h"

void KV_addSelectionTools(KV_Contributions& contributions) {
    contributions.addCommand<KV_DeleteCommand>();
    contributions.addCommand<KV_ClearSelectionCommand>();
    contributions.addCommand<KV_SelectAllCommand>();
    contributions.addCommand<KV_ShowActiveEntityInHiearchyViewCommand>();
    contributions.addCommand<KV_ToggleAutoSelectChildrenCommand>();
    contributions.addCommand<KV_ToggleBFCullingCommand>();
    contributions.addCommand<KV_CopyEntityNameCommand, bool>();

    contributions.addCommand<KV_HideCommand>();
    contributions.addCommand<KV_HideChildrenCommand>();
    contributions.addCommand<KV_InverseHideCommand>();
    contributions.addCommand<KV_UnhideCommand>();
    contributions.addCommand<KV_UnhideChildrenCommand>();
    contributions.addCommand<KV_UnhideAllCommand>();
    contributions.addCommand<KV_UnhideLastCommand>();

    contributions.addCommand<KV_GroupSelectionCommandMode>();
    contributions.addCommand<KV_GroupSelectionCommand>();
    // The bool goes with the constructor, which takes one: SelectionTest makes its command as
    // KV_GroupToRoomCommand(true).
    contributions.addCommand<KV_GroupToRoomCommand, bool>();
    contributions.addCommand<KV_LiftChildrenCommand>();
    contributions.addCommand<KV_LiftThisCommand>();
    contributions.addCommand<KV_RemoveChildrenCommand>();
    contributions.addCommand<KV_RemoveSaveChildrenCommand>();
}
