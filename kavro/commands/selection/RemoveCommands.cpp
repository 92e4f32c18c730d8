#include "kavro/commands/selection/RemoveCommands.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityMesh.h"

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
    KV_UndoStack& undoStack = *MFC_KavroDoc::getActive()->getUndoStack();
    const KV_UndoScope step(&undoStack, this);
    // Another step may make the polygons anew, which groups, lights and portals would not hear of.
    if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(parent))
        undoStack.push(R_new<KV_MeshChangeUndo>(mesh, true));
    auto* const undo = R_new<KV_DeleteEntitySelectionUndo>(false);
    undoStack.push(undo);
    while (!parent->getChildren().empty()) undo->take(parent->getChildren().front());
    return KV_DOCUMENT_CHANGED;
}

// Polygon groups, lights and portals go with their mesh.
static bool staysWithMesh(const KV_LevelEntity* entity) { return KV_isVirtualNode(entity->getEntityId()); }

// Rooms stay: their neighbours would be left with exits that lead nowhere.
bool KV_RemoveSaveChildrenCommand::canExecute() {
    const KV_LevelEntity* const entity = onlySelected();
    const KV_LevelEntity* const parent = entity ? entity->getParent() : nullptr;
    return parent && !entity->getChildren().empty() && !KV_HierarchyUtils::isRoom(entity) &&
           std::ranges::all_of(entity->getChildren(), [=](KV_LevelEntity* child) {
               return staysWithMesh(child) || parent->canAdd(child);
           });
}

KV_CommandResult KV_RemoveSaveChildrenCommand::execute(KV_CommandParams*) {
    KV_LevelEntity* const entity = onlySelected();
    KV_LevelEntity* const parent = entity ? entity->getParent() : nullptr;
    if (!parent) return KV_NOT_EXECUTED;
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    {
        const KV_UndoScope step(document.getUndoStack(), this);
        document.getUndoStack()->pushSelectionUndo();
        document.accessSelection()->clear(); // what is selected stands in the level
        KV_LevelEntityAddWithUndoFunctor moves(this, parent);
        for (KV_LevelEntity* child : entity->getChildren())
            if (!staysWithMesh(child) && parent->canAdd(child)) moves(child);
        moves.commit();
        auto* const undo = R_new<KV_DeleteEntitySelectionUndo>(false);
        document.getUndoStack()->push(undo);
        undo->take(entity);
    }
    return KV_DOCUMENT_CHANGED;
}
