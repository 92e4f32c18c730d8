/*
 * Carries out the commands of the view by passing them on to the active document and to the
 * managers of modes, menus and escape; the commands themselves keep no more than a view kind or a
 * mode. Undo has two sources: an outline being drawn goes before the stack of the document, and
 * enabling, execution and menu text ask the same two helpers, so that they agree. The result tells
 * the caller whether the document has changed.
 */
#include "kavro/framework/ViewCommands.h"

#include "kavro/framework/EscapeManager.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/PopupMenu.h"

static KV_UndoStack* undoStack() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && !document->getUndoStack()->isEmpty() ? document->getUndoStack() : nullptr;
}

static KV_DeleteHandler* drawnOutline() {
    auto* const mode = dynamic_cast<KV_DeleteHandler*>(KV_ModeMgr::instance().getCurrentMode());
    return mode && mode->hasCorners() ? mode : nullptr;
}

bool KV_UndoCommand::canExecute() { return drawnOutline() || undoStack(); }

KV_CommandResult KV_UndoCommand::execute(KV_CommandParams*) {
    if (KV_DeleteHandler* const outline = drawnOutline()) { // its last corner came after all steps
        outline->onDelete();
        return KV_DONE;
    }
    KV_UndoStack* const stack = undoStack();
    KV_UndoOperation* const operation = stack ? stack->popLast() : nullptr;
    if (!operation) return KV_NOT_EXECUTED;
    // popLast has taken the operation off already, which a macro needs: its undo pops the
    // operations it holds from the same stack. The record destroys itself in there and must not be
    // touched afterwards.
    operation->undo();
    return KV_DOCUMENT_CHANGED;
}

CString KV_UndoCommand::getMenuText() const {
    const KV_UndoStack* const stack = undoStack();
    if (!stack || drawnOutline()) return "Undo\tCtrl+Z";
    // undoStack() gives no empty stack, so there is a last operation here.
    const KV_Command* const command = stack->getLast()->command;
    return "Undo " + (command ? command->getName() : CString()) + "\tCtrl+Z";
}

KV_CommandResult KV_ShowPopupCommand::execute(KV_CommandParams* params) {
    KV_PopupMenuRegistry::instance().show(params->x, params->y, MFC_MainFrame::getInstance(), m_viewKind);
    return KV_DONE;
}

// The key that has closed a dialog is released over the view, and must not end the tool there.
KV_CommandResult KV_EscapeCommand::execute(KV_CommandParams* params) {
    if (!(params->flags & KV_CommandParams::KeyReleased)) KV_EscapeManager::instance().escape();
    return KV_DONE;
}

KV_MainModeSwitchCmd::KV_MainModeSwitchCmd(KV_Mode* mode)
    : KV_Command(("Switch to " + mode->getName()).c_str()), m_mode(mode) {}

KV_CommandResult KV_MainModeSwitchCmd::execute(KV_CommandParams*) {
    KV_ModeMgr::instance().setMainMode(m_mode);
    // Not all modes have the same under the mouse.
    if (MFC_KavroDoc* const document = MFC_KavroDoc::getActive()) document->pickActiveElement();
    return KV_DONE;
}

KV_CommandResult KV_ExitSubModeAndSwitchMainModeCmd::execute(KV_CommandParams* params) {
    KV_ModeMgr::instance().exitSubMode();
    return KV_MainModeSwitchCmd::execute(params);
}
