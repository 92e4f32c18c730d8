/*
 * Passes on what an update handler decides to a menu entry, found by its position, or to a
 * control. DoUpdate sends this object along the command's way, and the handler calls the setters
 * on it.
 */
#include "platform/windows/CmdUI.h"

#include "platform/windows/Menu.h"
#include "platform/windows/Wnd.h"

void CCmdUI::Enable(BOOL on) {
    m_bEnableChanged = TRUE;
    if (m_pMenu)
        m_pMenu->EnableMenuItem(m_nIndex, MF_BYPOSITION | (on ? MF_ENABLED : MF_GRAYED));
    else if (m_pOther)
        m_pOther->EnableWindow(on);
}

void CCmdUI::SetCheck(int state) {
    if (m_pMenu)
        m_pMenu->CheckMenuItem(m_nIndex, MF_BYPOSITION | (state ? MF_CHECKED : MF_UNCHECKED));
    else if (m_pOther)
        m_pOther->SendMessage(BM_SETCHECK, static_cast<WPARAM>(state));
}

void CCmdUI::SetRadio(BOOL on) { SetCheck(on ? 1 : 0); }

void CCmdUI::SetText(const char* text) {
    // The present state goes along with the new text, so that a check mark or greying is kept.
    if (m_pMenu)
        m_pMenu->ModifyMenu(m_nIndex,
                            MF_BYPOSITION | MF_STRING | m_pMenu->GetMenuState(m_nIndex, MF_BYPOSITION), m_nID,
                            text);
    else if (m_pOther)
        m_pOther->SetWindowText(text);
}

bool CCmdUI::DoUpdate(CCmdTarget* target, bool disableIfNoHandler) {
    if (!m_nID || m_nID == IDC_STATIC) return true;
    m_bEnableChanged = FALSE;
    const bool updated = target->OnCmdMsg(m_nID, CN_UPDATE_COMMAND_UI, this, nullptr);
    // Enable notes that it was called, so a handler's own choice stands. Otherwise OnCmdMsg is
    // asked, without running anything, whether the command has a handler.
    if (disableIfNoHandler && !m_bEnableChanged) {
        AFX_CMDHANDLERINFO handler;
        Enable(target->OnCmdMsg(m_nID, CN_COMMAND, nullptr, &handler));
    }
    return updated;
}
