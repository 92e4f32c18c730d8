/*
 * Commands that change the selection, show it in the hierarchy view or switch how clicks select.
 * They keep no state of their own: the active document, its selection and the views are looked up
 * anew on every call. Where execute() dereferences the document at once, canExecute() must have
 * returned true just before, as nothing else guards against there being no document.
 */
#include "kavro/commands/selection/SelectCommands.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/SelectionUndo.h"
#include "kavro/panes/HierarchyView.h"
#include "scenedoc/entities/KavroLevel.h"

bool KV_ClearSelectionCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && document->accessSelection()->getCount() > 0;
}

KV_CommandResult KV_ClearSelectionCommand::execute(KV_CommandParams*) {
    KV_Selection& selection = *MFC_KavroDoc::getActive()->accessSelection();
    if (selection.getCount() == 0) return KV_NOT_EXECUTED;
    selection.clear();
    return KV_DONE;
}

bool KV_SelectAllCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

KV_CommandResult KV_SelectAllCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    // The record has to be made and pushed before clear(), while the old selection can still be
    // read from the document; undo brings that one back.
    KV_SelectionUndo* const undo = createSelectionUndo();
    undo->command = this;
    document.getUndoStack()->push(undo);
    KV_Selection& selection = *document.accessSelection();
    selection.clear();
    // Visibility is tested for each entity by itself, so a visible child of a hidden parent is
    // selected: with B hidden in A > B > C, A and C are taken.
    for (KV_PreIterator i = document.accessLevel()->createIterator(); !i.end(); ++i)
        if ((*i)->isVisible() && (*i)->getEntityId() != KV_TYPE_PLAYER) selection.add(*i);
    return KV_DONE;
}

void revealInHierarchy(const KV_LevelEntity* entity) {
    if (MFC_HierarchyView* const view = MFC_HierarchyView::getInstance()) view->revealEntity(entity);
}

bool KV_ShowActiveEntityInHiearchyViewCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && MFC_HierarchyView::getInstance() && document->accessSelection()->getOnly();
}

KV_CommandResult KV_ShowActiveEntityInHiearchyViewCommand::execute(KV_CommandParams*) {
    // front() needs a list that is not empty, which getOnly() in canExecute() vouches for.
    revealInHierarchy(MFC_KavroDoc::getActive()->accessSelection()->getEntities().front());
    return KV_DONE;
}

bool KV_ToggleAutoSelectChildrenCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

KV_CommandResult KV_ToggleAutoSelectChildrenCommand::execute(KV_CommandParams*) {
    MFC_HierarchyView* const view = MFC_HierarchyView::getInstance();
    // canExecute() asks only for a document, so the lack of a hierarchy view shows up here.
    if (!view) return KV_NOT_EXECUTED;
    view->setAutoSelectState(!MFC_KavroDoc::getActive()->getAutoSelectChildren()); // its button follows
    return KV_DONE;
}

bool KV_ToggleBFCullingCommand::canExecute() { return !KV_ModeMgr::instance().isCurrentTextureMode(); }
const char* KV_ToggleBFCullingCommand::getRefusal() const {
    return "This key is off in the texture mode: press the button \"Select culled polygons\" in the toolbar.";
}
KV_CommandResult KV_ToggleBFCullingCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    // canExecute() looks at the mode alone, so document and frame are tested here.
    if (!document || !frame) return KV_NOT_EXECUTED;
    frame->toggleSelectCulledPolygons();
    document->pickActiveElement();
    return KV_DONE;
}
