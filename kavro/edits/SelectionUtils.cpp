/*
 * Moves selected entities below another parent while what is not selected stays outside. canTake()
 * judges the parent before anything changes. Then, within one undo scope, the children that stay
 * are taken out, and the topmost selected entities move. Both the check and the moves work on the
 * selection that withPrefabContents() returns.
 */
#include "kavro/edits/SelectionUtils.h"

#include "kavro/edits/RelationUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"

#include <algorithm>

using KV_HierarchyUtils::getFirstSelectedParent;
using KV_HierarchyUtils::isRoom;

namespace {

bool canTake(KV_LevelEntity* parent, const KV_Selection& selection) {
    if (!parent || selection.getCount() == 0 || selection.isInSelection(parent) ||
        selection.isInSelection(KV_HierarchyUtils::getLevel(parent)))
        return false;
    // A prefab may be the parent itself, but nothing for which a prefab is found above it.
    if (parent->getEntityId() != KV_TYPE_PREFAB && KV_HierarchyUtils::getParentPrefab(parent, false))
        return false;
    return std::ranges::all_of(selection.getEntities(), [&](KV_LevelEntity* entity) {
        // A single room, or a single entity that is already a direct child of the parent, refuses
        // the whole selection. One whose own parent is selected goes along and need not suit the
        // new parent.
        if (isRoom(entity) || entity->getParent() == parent) return false;
        return selection.isInSelection(entity->getParent()) ||
               (!KV_isVirtualNode(entity->getEntityId()) && parent->canAdd(entity));
    });
}

// The nearest ancestor that is not selected and takes its kind.
KV_LevelEntity* findNewHome(const KV_LevelEntity* entity, const KV_Selection& selection) {
    KV_LevelEntity* home = entity->getParent();
    // Ends with null when no ancestor suits; the caller then leaves the child where it is.
    while (home && (selection.isInSelection(home) || !home->onCanAdd(entity->getEntityId())))
        home = home->getParent();
    return home;
}

} // namespace

namespace KV_SelectionUtils {

KV_Selection withPrefabContents(const KV_Selection& selection) {
    KV_Selection whole;
    // The selection puts each entity in front.
    std::for_each(selection.getEntities().rbegin(), selection.getEntities().rend(),
                  [&](KV_LevelEntity* entity) { whole.add(entity); });
    return whole;
}

KV_ParentChildRelationUndo* selectNonSelectedChildren(const KV_Selection* selection, bool pullUp) {
    const KV_Selection whole = withPrefabContents(*selection);
    std::vector<KV_LevelEntity*> staying;
    whole.getListOfNonSelectedChildren(staying);
    KV_LevelEntityAddWithUndoFunctor moves;
    for (KV_LevelEntity* child : staying)
        if (KV_LevelEntity* const home = findNewHome(child, whole)) moves.add(child, home);
    if (pullUp)
        for (KV_LevelEntity* entity : whole.getEntities()) {
            // With A above B above C and only B not selected, B goes to a home outside of A, and C
            // is hung directly below A.
            KV_LevelEntity* const above = getFirstSelectedParent(entity, &whole);
            if (above && above != entity->getParent() && above->onCanAdd(entity->getEntityId()))
                moves.add(entity, above);
        }
    moves.flush();
    return moves.detachUndo();
}

bool reparentSelectionWithUndo(KV_Selection* selection, KV_LevelEntity* parent, KV_Command* command) {
    const KV_Selection whole = withPrefabContents(*selection);
    if (!canTake(parent, whole)) return false;
    KV_UndoStack* const undoStack = MFC_KavroDoc::getActive()->getUndoStack();
    const KV_UndoScope step(undoStack, command);
    undoStack->push(selectNonSelectedChildren(selection, true));
    KV_LevelEntityAddWithUndoFunctor moves(command, parent);
    // Those with a selected ancestor are left out, as they come along below it.
    for (KV_LevelEntity* entity : whole.getEntities())
        if (!getFirstSelectedParent(entity, &whole)) moves(entity);
    return true;
}

} // namespace KV_SelectionUtils

bool canParentSelection(KV_LevelEntity* entity) {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && canTake(entity, KV_SelectionUtils::withPrefabContents(*document->accessSelection()));
}
