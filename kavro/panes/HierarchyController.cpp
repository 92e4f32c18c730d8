/*
 * Fills the tree from the open document and carries what is done in the tree back to the
 * document's selection and entities. A change of document rebuilds the tree; after that removals
 * act at once, while additions wait in m_added until documentUpdatedNotification inserts them.
 * m_document is set by documentChangedNotification, not by attachDocument, and the methods that
 * work on the selection do nothing while it is null.
 */
#include "kavro/panes/HierarchyController.h"

#include "kavro/edits/SelectionRules.h"
#include "kavro/edits/SelectionUtils.h"
#include "kavro/framework/CommandsMgr.h"
#include "kavro/framework/EditStep.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/panes/HierarchyView.h"
#include "kavro/rendering/RenderingContext.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/fsm/FSMChangeManager.h"

#include <algorithm>
#include <utility>

KV_HierarchyController::KV_HierarchyController(MFC_HierarchyView& view, MFC_HierarchyTree& tree)
    : m_view(view), m_tree(tree) {
    KV_Scenedoc::setHierarchyManagerInterface(this);
}

KV_HierarchyController::~KV_HierarchyController() {
    // Another controller may have taken this place since, and its registration must stay.
    if (KV_Scenedoc::getHierarchyManagerInterface() == this)
        KV_Scenedoc::setHierarchyManagerInterface(nullptr);
    // The document may be gone by now, so only its address is compared, and it is used only when
    // it is still the active one.
    if (!m_document || m_document != MFC_KavroDoc::getActive()) return;
    m_document->removeDocObserver(this);
    m_document->accessSelection()->unregisterObserver(this);
}

void KV_HierarchyController::attachDocument(MFC_KavroDoc* document) {
    if (!document) return;
    // Removing before adding keeps a document that is attached twice from reporting everything
    // twice.
    document->removeDocObserver(this);
    document->addDocObserver(this);
    document->accessSelection()->unregisterObserver(this);
    document->accessSelection()->registerObserver(this);
}

// -------------------------------------------------------------------------------------------------- document

void KV_HierarchyController::documentChangedNotification(MFC_KavroDoc* editorDocument, KV_Document*,
                                                         KV_DocObserver*) {
    m_document = editorDocument;
    // What still waits belongs to the former document and must not get into the new tree.
    m_added.clear();
    m_tree.deleteAll();
    if (!editorDocument || !editorDocument->getLevel()) return;
    m_tree.insertSubtree(editorDocument->accessLevel());
    m_tree.sort();
    m_view.setAutoSelectState(editorDocument->getAutoSelectChildren());
}

void KV_HierarchyController::entityRemovedNotification(KV_LevelEntity* entity) {
    m_tree.removeSubtree(entity);
    // A click may come before the next frame, and must not find it.
    if (m_document && m_document->getRenderingContext()) m_document->getRenderingContext()->forgetDrawn();
}

void KV_HierarchyController::entityAddedNotification(KV_LevelEntity* entity) {
    m_added.emplace_back(entity);
    KV_FSMChangeManager::instance()->setHierarchyHasChanged(); // messages name entities by their paths
}

void KV_HierarchyController::documentUpdatedNotification(KV_DocObserver*) {
    if (!m_document) return;
    // What was added below another new one comes with it, wherever that one stands here.
    std::vector<KV_LevelEntity*> waiting;
    // exchange empties m_added before anything is inserted, so an entity reported meanwhile waits
    // for the next update. References that have become null are passed over.
    for (KV_LevelEntity* entity : std::exchange(m_added, {}))
        if (entity) waiting.push_back(entity);
    // Climbs to the highest ancestor that is still missing and inserts it with all below it. If
    // Lamp and its parent Desk are both new, Lamp climbs to Desk and brings both in; when Desk's
    // turn comes, findItem has it already and it is not inserted twice.
    for (KV_LevelEntity* entity : waiting) {
        if (m_tree.findItem(entity)) continue;
        KV_LevelEntity* top = entity;
        while (top->getParent() && !m_tree.findItem(top->getParent())) top = top->getParent();
        if (top->getParent()) m_tree.insertSubtree(top); // else it is no part of the level
    }
    m_tree.sort();
    m_tree.bringBackCaret();
    m_tree.Invalidate(FALSE);
}

// ------------------------------------------------------------------------------------------------- selection

void KV_HierarchyController::selectionChangedNotification(KV_SelectionObserver*) { m_tree.Invalidate(FALSE); }

void KV_HierarchyController::selectEntity(KV_LevelEntity* entity, bool withRules) {
    if (!m_document) return;
    KV_LevelEntity* const player = m_document->getDocument()->accessPlayer();
    KV_Selection* const selection = m_document->accessSelection();
    // Leaves before anything is added, so a click on the player does not disturb the selection.
    if (entity == player) return;
    if (withRules)
        selectWithRules(entity, selection);
    else
        selection->add(entity);
    selection->remove(player); // which may have come along with its parent
}

void KV_HierarchyController::deselectEntity(KV_LevelEntity* entity, bool withRules) {
    if (!m_document) return;
    if (withRules)
        deselectWithRules(entity, m_document->accessSelection());
    else
        m_document->accessSelection()->remove(entity);
}

void KV_HierarchyController::clearSelection() {
    if (m_document) m_document->accessSelection()->clear();
}

void KV_HierarchyController::notifySelection() {
    if (m_document) m_document->accessSelection()->notifyObservers(this);
}

bool KV_HierarchyController::canDropSelectionOn(KV_LevelEntity* entity) const {
    return m_document && canParentSelection(entity);
}

void KV_HierarchyController::groupSelectionUnder(KV_LevelEntity* entity) {
    if (!m_document) return;
    // Looked up only to label the change; the command is not run here.
    KV_Command* const label = KV_CommandsMgr::instance().findCommandByName("KV_GroupSelectionCommand");
    KV_runEdit(m_document, true, [&] {
        KV_SelectionUtils::reparentSelectionWithUndo(m_document->accessSelection(), entity, label);
    });
    // Comes after KV_runEdit, so the views are updated with the new parents in place.
    m_document->UpdateAllViews(nullptr);
}

// ---------------------------------------------------------------------------------------------------- events

void KV_HierarchyController::sendEvent(unsigned id, unsigned flags, CPoint screenPoint) {
    KV_CommandParams params(flags, screenPoint.x, screenPoint.y, &m_view);
    KV_ModeMgr::instance().executeCommand(id, &params);
}

// Losing the focus passes null, which leaves the frame without an active view until one is set
// again. Without a main frame nothing happens.
void KV_HierarchyController::onFocus(bool hasFocus) {
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance())
        frame->setActiveView(hasFocus ? &m_view : nullptr);
}
