/*
 * Moves entities to other parents and makes each move undoable. Grouping by hand takes two
 * commands: a sub mode waits for a click on the new parent, then runs the second command by name
 * with that parent as parameter. Grouping by room finds the parent from where an entity stands.
 * Lifting moves entities to their grandparent, and its enabled tests build the same lists as the
 * run itself.
 */
#include "kavro/commands/selection/GroupCommands.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/SelectionUtils.h"
#include "kavro/framework/BusyCursor.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/OutputWindow.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <algorithm>

// --- a new parent

static bool canGroup() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && document->accessSelection()->getCount() > 0 &&
           !document->accessSelection()->isInSelection(document->getLevel());
}

bool KV_GroupSelectionCommandMode::canExecute() { return canGroup(); }

KV_CommandResult KV_GroupSelectionCommandMode::execute(KV_CommandParams*) {
    // Nothing is moved yet; the document changes only when the click runs
    // KV_GroupSelectionCommand.
    KV_ModeMgr::instance().enterSubMode(this);
    return KV_DONE;
}

void KV_GroupSelectionCommandMode::enter() {
    KV_SubMode::enter();
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance())
        frame->pushStatusText("Select Parent!", true);
    m_candidate = nullptr;
    onMouseMove(0, 0, 0); // the mouse may rest on the new parent already
}

void KV_GroupSelectionCommandMode::leave() {
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->popStatusText();
    KV_SubMode::leave();
}

void KV_GroupSelectionCommandMode::onMouseMove(unsigned, int, int) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return KV_ModeMgr::instance().exitSubMode();
    // The position is not used, as the document already knows what is under the mouse. That is why
    // enter() can call this with zeros.
    KV_LevelEntity* const entity = document->getActiveEntity();
    if (entity && entity->selected()) return beginForbidden();
    m_candidate = entity;
    endForbidden();
}

void KV_GroupSelectionCommandMode::onMouseButton(UINT message, unsigned, int, int) {
    KV_LevelEntity* parent = m_candidate;
    if (message != WM_LBUTTONDOWN || !parent) return;
    // The click hits the prefab, but in an editable one the new children belong below its content.
    if (auto* const prefab = dynamic_cast<KV_LevelEntityPrefab*>(parent);
        prefab && prefab->isEditable() && prefab->getPrefabContent())
        parent = prefab->accessPrefabContent();
    KV_CommandParams params;
    params.parent = parent;
    // A refused command keeps the mode, so the user can click elsewhere. KV_DONE ends it, even if
    // nothing was grouped.
    if (KV_ModeMgr::instance().executeCommand("KV_GroupSelectionCommand", &params) == KV_NOT_EXECUTED) return;
    KV_ModeMgr::instance().exitSubMode();
}

bool KV_GroupSelectionCommand::canExecute() { return canGroup(); }

KV_CommandResult KV_GroupSelectionCommand::execute(KV_CommandParams* params) {
    KV_LevelEntity* const parent = params->parent;
    KV_Selection& selection = *MFC_KavroDoc::getActive()->accessSelection();
    if (KV_SelectionUtils::reparentSelectionWithUndo(&selection, parent, this)) return KV_DOCUMENT_CHANGED;
    if (!parent) return KV_DONE;
    // Looks for a reason to name: the first selected entity that is already below the parent. With
    // a lamp and a chair selected and the lamp already below Hall, the warning names the lamp and
    // Hall.
    const auto there = std::ranges::find(selection.getEntities(), parent, &KV_LevelEntity::getParent);
    KV_OutputWindowController::instance().warning(
        "Nothing was grouped: " + (there != selection.getEntities().end()
                                       ? (*there)->getName() + " is below " + parent->getName() +
                                             " already. Take it out of the selection."
                                       : parent->getName() + " cannot take all that is selected."));
    return KV_DONE;
}

// --- rooms

KV_GroupToRoomCommand::KV_GroupToRoomCommand(bool allRooms)
    : KV_Command(allRooms ? "Autogroup All" : "Group to Room",
                 allRooms ? "Put everything below the room in which it stands"
                          : "Put what stands in this room below it"),
      m_allRooms(allRooms) {}

static KV_LevelEntityMesh* asRoom(KV_LevelEntity* entity) {
    auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity);
    return mesh && mesh->isRoom() ? mesh : nullptr;
}

bool KV_GroupToRoomCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && (m_allRooms || asRoom(document->getActiveEntity()));
}

KV_CommandResult KV_GroupToRoomCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const KV_BusyCursor busy;
    KV_LevelEntityAddWithUndoFunctor moves(this);
    KV_LevelEntity* const chosen = m_allRooms ? document.accessLevel() : document.getActiveEntity();
    for (KV_LevelEntity* entity : document.accessLevel()->getTopLevelChildren()) {
        MFC_KavroDoc::stepBusyCursor();
        if (KV_HierarchyUtils::isRoom(entity)) continue;
        // The middle is in the entity's own coordinates, the search for the room goes by world
        // ones.
        KV_LevelEntity* const room = KV_HierarchyUtils::getRoomForEntity(
            entity, entity->worldTransform(KV_HierarchyUtils::getMiddle(entity)), chosen);
        // For one room, an entity that stands elsewhere is left alone; for all rooms, whichever
        // room was found will do. canAdd() has the last word in both.
        if (room && (m_allRooms || room == chosen) && room->canAdd(entity)) moves.add(entity, room);
    }
    // Pending moves must be through before the undo is taken out. If there is none, the stack
    // stays as it is and no change is reported.
    moves.flush();
    KV_ParentChildRelationUndo* const undo = moves.detachUndo();
    if (!undo) return KV_DONE;
    document.getUndoStack()->push(undo);
    return KV_DOCUMENT_CHANGED;
}

// --- lifting

namespace {

bool isPartOfClosedPrefab(const KV_LevelEntity* entity) {
    // A prefab is exempt, so it can be lifted as a whole while the entities inside one are held.
    return entity->getEntityId() != KV_TYPE_PREFAB && KV_HierarchyUtils::getParentPrefab(entity, false);
}

bool canLift(const KV_LevelEntity* entity, const KV_LevelEntity* to) {
    return to->onCanAdd(entity->getEntityId()) && !KV_isVirtualNode(entity->getEntityId()) &&
           !isPartOfClosedPrefab(entity);
}

// Selected entities that no selected one takes along.
std::vector<KV_LevelEntity*> topmostSelected() {
    std::vector<KV_LevelEntity*> topmost;
    if (const MFC_KavroDoc* const document = MFC_KavroDoc::getActive())
        for (KV_LevelEntity* entity : document->accessSelection()->getEntities())
            if (entity->getParent() &&
                !KV_HierarchyUtils::getFirstSelectedParent(entity, document->accessSelection()))
                topmost.push_back(entity);
    return topmost;
}

// Children are judged one by one: one that cannot be lifted stays while its siblings go. The
// parent is there to ask, because topmostSelected() leaves out entities without one.
std::vector<KV_LevelEntity*> liftableChildren() {
    std::vector<KV_LevelEntity*> children;
    for (KV_LevelEntity* entity : topmostSelected())
        for (KV_LevelEntity* child : entity->getChildren())
            if (canLift(child, entity->getParent())) children.push_back(child);
    return children;
}

// All of them or none.
std::vector<KV_LevelEntity*> liftableSelected() {
    std::vector<KV_LevelEntity*> entities = topmostSelected();
    // Drops those directly below the root, which have no grandparent; the test that follows relies
    // on this. If level L holds rooms A and B, and B holds a lamp, then with A and the lamp
    // selected A is dropped and only the lamp is tried against L.
    std::erase_if(entities, [](KV_LevelEntity* entity) { return !entity->getParent()->getParent(); });
    if (!std::ranges::all_of(entities, [](KV_LevelEntity* entity) {
            return canLift(entity, entity->getParent()->getParent());
        }))
        entities.clear();
    return entities;
}

// Wants a finished list, since each move changes the child lists it was gathered from. For a child
// of a selected entity the grandparent is that entity's parent, so the same loop serves both
// commands.
KV_CommandResult lift(const std::vector<KV_LevelEntity*>& entities, KV_Command* command) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    {
        const KV_UndoScope step(document.getUndoStack(), command);
        document.getUndoStack()->pushSelectionUndo();
        // Declared after `step`, so it is destroyed first, while the undo scope is still open.
        KV_LevelEntityAddWithUndoFunctor moves(command);
        for (KV_LevelEntity* entity : entities) moves.add(entity, entity->getParent()->getParent());
    }
    return KV_DOCUMENT_CHANGED;
}

} // namespace

bool KV_LiftChildrenCommand::canExecute() { return !liftableChildren().empty(); }
KV_CommandResult KV_LiftChildrenCommand::execute(KV_CommandParams*) { return lift(liftableChildren(), this); }
bool KV_LiftThisCommand::canExecute() { return !liftableSelected().empty(); }
KV_CommandResult KV_LiftThisCommand::execute(KV_CommandParams*) { return lift(liftableSelected(), this); }
