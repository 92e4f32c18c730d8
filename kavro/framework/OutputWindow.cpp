#include "kavro/framework/OutputWindow.h"

#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/SceneView.h"
#include "platform/windows/Clipboard.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Sound.h"

#include <ctime>

KV_OutputWindowController& KV_OutputWindowController::instance() {
    static KV_OutputWindowController controller;
    return controller;
}

void KV_OutputWindowController::onKey(unsigned eventId, int virtualKey, int repeatCount, unsigned keyFlags) {
    KV_CommandParams params{keyFlags, virtualKey, repeatCount, m_window};
    KV_ModeMgr::instance().executeCommand(eventId, &params);
}

void KV_OutputWindowController::onMouse(unsigned eventId, unsigned mouseFlags, const POINT& screenPoint) {
    KV_CommandParams params{mouseFlags, screenPoint.x, screenPoint.y, m_window};
    KV_ModeMgr::instance().executeCommand(eventId, &params);
}

void KV_OutputWindowController::onCommand(unsigned id) {
    KV_CommandParams params{0, 0, 0, m_window};
    KV_ModeMgr::instance().executeCommand(id, &params);
}

void KV_OutputWindowController::error(const CString& text) {
    addRow("ERROR: " + text, Error);
    MessageBeep();
}

void KV_OutputWindowController::addRow(const CString& text, RowKind kind) {
    if (!m_window || !m_window->GetSafeHwnd()) return;
    const std::time_t now = std::time(nullptr);
    std::tm time{};
    localtime_r(&now, &time);
    CString row;
    row.Format("[%02d:%02d:%02d] ", time.tm_hour, time.tm_min, time.tm_sec);

    CListCtrl& list = m_window->accessList();
    const int index = list.InsertItem(list.GetItemCount(), row + text);
    list.SetItemData(index, static_cast<DWORD_PTR>(kind));
    if (list.GetItemCount() > RowLimit) list.DeleteItem(0);
    list.EnsureVisible(list.GetItemCount() - 1, FALSE);
    m_window->UpdateWindow();
}

void KV_OutputWindowController::clear() {
    if (m_window) m_window->accessList().DeleteAllItems();
}

bool KV_OutputWindowController::hasRows() const {
    return m_window && m_window->accessList().GetItemCount() > 0;
}

bool KV_OutputWindowController::hasSelectedRow() const {
    return m_window && m_window->accessList().GetNextItem(-1, LVNI_SELECTED) >= 0;
}

void KV_OutputWindowController::copyToClipboard(bool all) {
    if (!m_window) return;
    const CListCtrl& list = m_window->accessList();
    CString text;
    if (all) {
        for (int i = 0; i < list.GetItemCount(); ++i) text += list.GetItemText(i, 0) + "\r\n";
    } else {
        const int selected = list.GetNextItem(-1, LVNI_SELECTED);
        if (selected < 0) return;
        text = list.GetItemText(selected, 0);
    }
    setClipboardText(*m_window, text);
}
