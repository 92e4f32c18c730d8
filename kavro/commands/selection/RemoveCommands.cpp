/*
 * Removes either everything below the one selected entity, or that entity while its children are
 * kept. Both commands only check and choose the set, then hand it to deleteWithUndo(), which does
 * the deleting and makes the undo step.
 */
#include "kavro/commands/selection/RemoveCommands.h"

#include "kavro/commands/selection/DeleteCommand.h"
#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/LevelEntity.h"

#include <algorithm>

static KV_LevelEntity* onlySelected() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && document->accessSelection()->getCount() == 1
               ? document->accessSelection()->getEntities().front()
               : nullptr;
}

bool KV_RemoveChildrenCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && std::ranges::any_of(document->accessSelection()->getEntities(),
                                           [](const auto* entity) { return !entity->getChildren().empty(); });
}

KV_CommandResult KV_RemoveChildrenCommand::execute(KV_CommandParams*) {
    KV_LevelEntity* const parent = onlySelected();
    if (!parent) return KV_NOT_EXECUTED;
    KV_Selection below;
    // Whole subtrees go in, because deleteWithUndo() keeps children that are not in the set.
    for (KV_LevelEntity* child : parent->getChildren()) below.addSubTrees(true, child);
    return deleteWithUndo(below, this);
}

// Polygon groups, lights and portals go with their mesh.
static bool staysWithMesh(const KV_LevelEntity* entity) { return KV_isVirtualNode(entity->getEntityId()); }

bool KV_RemoveSaveChildrenCommand::canExecute() {
    const KV_LevelEntity* const entity = onlySelected();
    const KV_LevelEntity* const parent = entity ? entity->getParent() : nullptr;
    // The parent must take all the children: if it refuses one of three, the command is off. Those
    // that go with the mesh are not asked about.
    return parent && !entity->getChildren().empty() &&
           std::ranges::all_of(entity->getChildren(), [=](KV_LevelEntity* child) {
               return staysWithMesh(child) || parent->canAdd(child);
           });
}

KV_CommandResult KV_RemoveSaveChildrenCommand::execute(KV_CommandParams*) {
    // Checked again, as the run depends on exactly one selected entity whose parent can take its
    // children.
    return canExecute() ? deleteWithUndo(*MFC_KavroDoc::getActive()->accessSelection(), this)
                        : KV_NOT_EXECUTED;
}
