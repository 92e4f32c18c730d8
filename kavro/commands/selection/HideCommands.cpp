/*
 * Shows or hides sets of entities. execute() is one path for all the commands: visit() feeds
 * entities to a callback that changes each one, records it for undo and, when hiding, adds it to
 * the document's list of what was hidden last. A new hide starts that list afresh, and Unhide Last
 * reads and empties it.
 */
#include "kavro/commands/selection/HideCommands.h"

#include "kavro/edits/HideUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/KavroLevel.h"

#include <algorithm>

KV_CommandResult KV_VisibilityCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_Document& level = *document.getDocument();
    KV_HideUndo* const undo = createHideUndo(!m_show);
    undo->command = this;
    if (!m_show) level.resetLastHidden();
    visit(document, [&](KV_LevelEntity* entity) {
        changeVisibility(entity, m_show);
        undo->addEntity(entity);
        if (!m_show) level.addToLastHidden(entity);
    });
    // If no entity came, the undo object is thrown away instead of leaving an empty step on the
    // stack.
    if (undo->hasEntities()) {
        document.getUndoStack()->push(undo);
    } else {
        undo->destroy();
    }
    return KV_DONE;
}

static const KV_EntityList& selectedEntities() {
    // Static, because a reference to it is returned.
    static const KV_EntityList none;
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document ? document->accessSelection()->getEntities() : none;
}

bool KV_SelectionVisibilityCommand::canExecute() {
    // It is enough that one would change: Hide, with m_show false, needs a visible entity, Unhide
    // a hidden one.
    return std::ranges::any_of(
        selectedEntities(), [this](const KV_LevelEntity* entity) { return entity->isVisible() != m_show; });
}

void KV_SelectionVisibilityCommand::visit(MFC_KavroDoc&, const Visitor& change) {
    std::ranges::for_each(selectedEntities(), change);
}

bool KV_ChildrenVisibilityCommand::canExecute() {
    return std::ranges::any_of(selectedEntities(), [this](KV_LevelEntity* entity) {
        for (KV_PreIterator i = entity->createIterator(); !i.end(); ++i)
            if ((*i)->isVisible() != m_show) return true;
        return false;
    });
}

void KV_ChildrenVisibilityCommand::visit(MFC_KavroDoc&, const Visitor& change) {
    // Prefab content follows its prefab: when hiding, it is skipped while the prefab is still
    // visible and taken once the prefab is hidden.
    for (KV_LevelEntity* entity : selectedEntities())
        for (KV_PreIterator i = entity->createIterator(); !i.end(); ++i)
            if ((*i)->getEntityId() != KV_TYPE_PREFAB_CONTENT || (*i)->getParent()->isVisible() == m_show)
                change(*i);
}

// With nothing selected the command would hide the whole level.
bool KV_InverseHideCommand::canExecute() { return !selectedEntities().empty(); }

void KV_InverseHideCommand::visit(MFC_KavroDoc& document, const Visitor& change) {
    const KV_Selection& selection = *document.accessSelection();
    document.accessLevel()->visitTree([&](KV_LevelEntity* entity) {
        if (!selection.isInSelection(entity)) change(entity);
    });
}

bool KV_UnhideAllCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

void KV_UnhideAllCommand::visit(MFC_KavroDoc& document, const Visitor& change) {
    document.accessLevel()->visitTree([&](KV_LevelEntity* entity) {
        if (!entity->isVisible()) change(entity);
    });
}

// One that was deleted meanwhile lives in an older step, and not as long as this one.
static bool isInLevel(const MFC_KavroDoc& document, const KV_LevelEntity* entity) {
    return entity == document.getLevel() || entity->isParent(document.getLevel());
}

bool KV_UnhideLastCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && !document->getDocument()->getLastHidden().empty();
}

// execute() clears the list only when hiding, so it is still full here. It is emptied after the
// loop, so a second run finds nothing to show.
void KV_UnhideLastCommand::visit(MFC_KavroDoc& document, const Visitor& change) {
    for (KV_LevelEntity* entity : document.getDocument()->getLastHidden())
        if (!entity->isVisible() && isInLevel(document, entity)) change(entity);
    document.getDocument()->resetLastHidden();
}
