/*
 * Registers the command classes of the material pane with the contributions it is given, one
 * addCommand call per class. The order of the calls keeps related commands together, and the
 * function holds no state of its own.
 */
#include "kavro/commands/materials/MaterialTools.h"

#include "kavro/commands/materials/CategoryCommands.h"
#include "kavro/commands/materials/ChosenMaterialCommands.h"
#include "kavro/commands/materials/CleanupCommands.h"
#include "kavro/commands/materials/DeleteMaterialCommand.h"
#include "kavro/commands/materials/RefreshCommands.h"
#include "kavro/framework/Contributions.h"

void KV_addMaterialTools(KV_Contributions& contributions) {
    contributions.addCommand<KV_AddMaterialCategoryCommand>();
    contributions.addCommand<KV_RemoveCategoryCommand>();
    contributions.addCommand<KV_MergeCategoryIntoCommand>();
    contributions.addCommand<KV_MoveToAnotherCategoryCommand>();
    contributions.addCommand<KV_InsertCopyToAnotherCategoryCommand>();

    contributions.addCommand<KV_DeleteMaterialCommand>();
    contributions.addCommand<KV_CopyMaterialsCommand>();
    contributions.addCommand<KV_PasteMaterialsCommand>();
    contributions.addCommand<KV_ReplaceMaterialCommand>();
    contributions.addCommand<KV_PurgeUnusedMaterialsCommand>();

    // The second type matches the constructor's parameter: a bool that chooses between all
    // materials and the chosen ones, and an int that picks a layer. The other commands here have
    // constructors without parameters and are named by class alone.
    contributions.addCommand<KV_RefreshMaterialCommand, bool>();
    contributions.addCommand<KV_RefreshTextureCommand, int>();
    contributions.addCommand<KV_LocateMaterialCommand>();
    contributions.addCommand<KV_MemorizeMaterialCommand>();
    contributions.addCommand<KV_ResetScalingCommand>();
    contributions.addCommand<KV_AddLightLayerCommand>();
}
