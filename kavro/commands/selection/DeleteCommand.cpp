/*
 * Deletes a set of entities and cleans up around them: exits into rooms that stay, and messages
 * from entities that stay. deleteWithUndo() first only gathers, through the portal visitor and the
 * message collector, then asks the user if state machines are involved, and changes the level only
 * after that. The changes go into one undo scope in a fixed order: selection, exits, messages,
 * then the entities themselves. Undo runs them backwards, so the order matters.
 */
#include "kavro/commands/selection/DeleteCommand.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/ExitUndo.h"
#include "kavro/edits/SelectionUtils.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/SelectionUndo.h"
#include "kavro/fsmeditor/FSMReferences.h"
#include "platform/mfc/MessageBox.h"
#include "platform/windows/CmdTarget.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <unordered_set>

namespace {

// Finds the exits that lose a side, or their portal, while one of their rooms stays: one polygon of each.
class KV_EnumeratePortalsACV : public KV_AcyclicLevelVisitor,
                               public KV_MeshACVisitor,
                               public KV_PortalACVisitor {
public:
    explicit KV_EnumeratePortalsACV(const KV_Selection& deleted) : m_deleted(deleted) {}
    // Portals below a deleted mesh count even if they are not in the deleted set themselves.
    void visit(KV_LevelEntityMesh& mesh) override {
        for (KV_LevelEntity* child : mesh.getChildren())
            if (auto* const portal = dynamic_cast<KV_LevelEntityPortal*>(child)) visit(*portal);
    }
    void visit(KV_LevelEntityPortal& portal) override {
        KV_Polygon* const polygon = portal.getPortalPolygon();
        KV_Polygon* const farSide = polygon ? polygon->m_pExitDestination.get() : nullptr;
        // An exit can be met from both sides. If A and B lead to each other, the visit of A stores
        // A; a later visit of B finds A as its far side and stops, so the exit is handled once.
        if (!farSide || m_seen.count(polygon) || m_seen.count(farSide)) return;
        // With both rooms deleted no wall is left to close, so the exit needs no work of its own.
        if (m_deleted.isInSelection(polygon->getParent()) && m_deleted.isInSelection(farSide->getParent()))
            return;
        m_seen.insert(polygon);
        exits.push_back(polygon);
        // Taking out the exit ends the portals on both sides, so messages to either must be found,
        // even where that portal is not in the deleted set.
        for (const KV_Polygon* side : {polygon, farSide}) portals.insert(side->getLevelEntityPortal());
    }

    std::vector<KV_Polygon*> exits;
    std::unordered_set<const KV_LevelEntity*> portals; // of both sides

private:
    // Held by reference: the selection must outlive the visitor.
    const KV_Selection& m_deleted;
    std::unordered_set<const KV_Polygon*> m_seen;
};

// If neither room goes, only the portal was deleted and the exit is just removed. Otherwise
// exactly one goes, since the visitor skips exits that lose both. For an exit from A to B,
// deleting B keeps A's polygon and deleting A keeps B's; the kept one loses its portal and is
// sealed.
void deletePortalExit(KV_Polygon* polygon, const KV_Selection& deleted, KV_Command* command) {
    KV_Polygon* const farSide = polygon->m_pExitDestination;
    const bool farRoomGoes = deleted.isInSelection(farSide->getParent());
    if (!farRoomGoes && !deleted.isInSelection(polygon->getParent()))
        return removeExitWithUndo(polygon, command, false);
    KV_Polygon* const staying = farRoomGoes ? polygon : farSide;
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const KV_UndoScope step(document->getUndoStack(), nullptr);
    document->getUndoStack()->push(deleteExitPortalsWithUndo(staying, false));
    document->getUndoStack()->push(sealExitWithUndo(staying, document));
}

// What messages name only makes sense with a state machine, and for a few kinds by its place.
bool isAddressed(const KV_LevelEntity* entity) {
    const int type = entity->getEntityId();
    return entity->hasFSM() || type == KV_TYPE_WAYPOINT || type == KV_TYPE_ITEM || type == KV_TYPE_PORTAL;
}

} // namespace

bool KV_DeleteCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return false;
    const KV_Selection& selection = *document->accessSelection();
    return selection.getCount() > 0 && !selection.isInSelection(document->getLevel());
}

KV_CommandResult KV_DeleteCommand::execute(KV_CommandParams*) {
    return deleteWithUndo(*MFC_KavroDoc::getActive()->accessSelection(), this);
}

KV_CommandResult deleteWithUndo(const KV_Selection& entities, KV_Command* command) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_KavroLevel& level = *document.accessLevel();
    // A set of its own, because `entities` may be the document's selection, which is cleared below
    // while this one is still needed.
    const KV_Selection deleted = KV_SelectionUtils::withPrefabContents(entities);

    KV_EnumeratePortalsACV doors(deleted);
    std::set<const KV_LevelEntity*> addressed;
    bool hasMachine = false;
    for (KV_LevelEntity* entity : deleted.getEntities()) {
        entity->acceptACVisitor(doors);
        if (isAddressed(entity)) addressed.insert(entity);
        hasMachine = hasMachine || (entity->hasFSM() && !entity->getFSM()->isEmpty());
    }
    const KV_MessageTest addresses = EntitySetMember_ReferencedViaTargetOrArgument(addressed);
    KV_ReferringMessages messages([&](const E_FSM::Message& message) {
        return addresses(message) || refersToAny(message, doors.portals);
    });
    // Messages of deleted entities need no care, they go with their senders.
    for (KV_PreIterator i = level.createIterator(); !i.end(); ++i)
        if (!deleted.isInSelection(*i)) messages.collect(*i);
    // Nothing in the level has been changed up to here, so a No can simply return.
    if ((hasMachine || !messages.isEmpty()) &&
        AfxMessageBox("Some object contains a non-empty FSM or an FSM that is referred to. Are you sure you "
                      "want to delete?",
                      MB_YESNO | MB_ICONQUESTION) != IDYES)
        return KV_NOT_EXECUTED;

    const CWaitCursor wait;
    KV_UndoStack& undoStack = *document.getUndoStack();
    {
        const KV_UndoScope step(&undoStack, command);
        // Has to come before the clear(), or undo would bring back an empty selection.
        undoStack.pushSelectionUndo();
        document.accessSelection()->clear();
        for (KV_Polygon* polygon : doors.exits) deletePortalExit(polygon, deleted, command);
        undoStack.push(KV_SelectionUtils::selectNonSelectedChildren(&deleted, false));

        KV_FSMEditUndo* const machines = KV_FSMEditUndo::create();
        undoStack.push(machines);
        // The copies must be taken while the messages still exist.
        messages.saveFSMCopies(*machines);
        messages.deleteMessages();

        // Undone after the entities are back: groups and lights find their polygons through their mesh.
        auto* const polygons = R_new<KV_VirtualNodePolygonUndo>();
        undoStack.push(polygons);
        auto* const removal = R_new<KV_DeleteEntitySelectionUndo>(false);
        undoStack.push(removal);
        for (KV_LevelEntity* entity : deleted.getEntities()) {
            KV_LevelEntity* const parent = entity->getParent();
            if (!parent) continue; // a portal that went with its exit
            if (auto* const group = dynamic_cast<KV_LevelEntityPolygonGroup*>(entity)) {
                polygons->addNode(group);
                group->removeAll();
            }
            if (auto* const light = dynamic_cast<KV_LevelEntityRadiosityLight*>(entity)) {
                polygons->addNode(light);
                light->setRadiosityPolygon(nullptr);
            }
            parent->remove(entity);
            removal->addRelation(entity, parent);
        }
    }
    return KV_DOCUMENT_CHANGED;
}
