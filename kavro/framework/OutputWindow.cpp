/*
 * Shows the editor's messages as coloured rows with the time of day, and copies or clears them by
 * command. Callers reach the window through the one controller, which holds the plain pointer that
 * `setWindow` gives it. A text goes through `addRow` into the list and on to `rowAdded`, which
 * scrolls at once or leaves that to a timer. The row's kind travels along as item data and becomes
 * its colour in `OnCustomDraw`. Input goes the other way, through the controller into
 * `KV_ModeMgr::executeCommand`.
 */
#include "kavro/framework/OutputWindow.h"

#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/ViewEvents.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/windows/Clipboard.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Sound.h"

#include <cstring>
#include <ctime>

KV_OutputWindowController& KV_OutputWindowController::instance() {
    static KV_OutputWindowController controller;
    return controller;
}

void KV_OutputWindowController::onKey(unsigned eventId, int virtualKey, int repeatCount, unsigned keyFlags) {
    // The second and third values are shared by all events: here the key and its repeat count, in
    // `onMouse` the place on the screen.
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

// The sound comes even if there is no window and the row is lost.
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
    // The kind must be stored before the oldest row goes, as that deletion moves the indices down
    // by one.
    list.SetItemData(index, static_cast<UINT_PTR>(kind));
    // Each call adds one row, so removing one is enough: the 1001st pushes out the first.
    if (list.GetItemCount() > RowLimit) list.DeleteItem(0);
    m_window->rowAdded();
}

void KV_OutputWindowController::showLastRows() {
    if (m_window && m_window->GetSafeHwnd()) m_window->showLastRows();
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

// With `all`, each row ends with a line break, the last one too, while a single row goes without.
// If no row is selected, the clipboard is not even opened.
void KV_OutputWindowController::copyToClipboard(bool all) {
    if (!m_window) return;
    const CListCtrl& list = m_window->accessList();
    CString text;
    if (all) {
        for (int i = 0; i < list.GetItemCount(); ++i) text += list.GetItemText(i, 0) + "\r\n";
    } else {
        // The search starts before the first row. The list allows only one selected row, so the
        // first hit is the one.
        const int selected = list.GetNextItem(-1, LVNI_SELECTED);
        if (selected < 0) return;
        text = list.GetItemText(selected, 0);
    }
    if (!m_window->OpenClipboard()) return;
    // One more byte for the closing zero, which ends a CF_TEXT and is copied along with the text.
    const std::size_t size = static_cast<std::size_t>(text.GetLength()) + 1;
    // The memory is taken before the clipboard is emptied, so if there is none the old contents
    // stay.
    if (const platform::GlobalMemory memory = platform::allocateGlobal(size)) {
        std::memcpy(platform::lockGlobal(memory), static_cast<const char*>(text), size);
        EmptyClipboard();
        SetClipboardData(CF_TEXT, memory);
    }
    CloseClipboard();
}

// --- the window

BEGIN_MESSAGE_MAP(MFC_StatusMessagesCtrl, CListCtrl)
ON_WM_CONTEXTMENU()
END_MESSAGE_MAP()

void MFC_StatusMessagesCtrl::OnContextMenu(CWnd*, CPoint point) {
    KV_OutputWindowController::instance().onMouse(KV_EVENT_OUTPUT_MENU, 0, point);
}

// `messageList` ties the list to its entry in the message map. Created under another number, its
// rows would not reach `OnCustomDraw`.
static constexpr UINT messageList = 107, showTimer = 1;

BEGIN_MESSAGE_MAP(MFC_OutputWindow, CSizingControlBarCF)
ON_WM_CREATE()
ON_WM_SIZE()
ON_WM_TIMER()
ON_NOTIFY(NM_CUSTOMDRAW, messageList, &MFC_OutputWindow::OnCustomDraw)
END_MESSAGE_MAP()

int MFC_OutputWindow::OnCreate(CREATESTRUCT* create) {
    if (CSizingControlBarCF::OnCreate(create) == -1 ||
        !m_list.Create(WS_CHILD | WS_VISIBLE | LVS_REPORT | LVS_SINGLESEL | LVS_NOCOLUMNHEADER, CRect(), this,
                       messageList))
        return -1;
    // The header is hidden, and this one column holds the whole row, time and text.
    m_list.InsertColumn(0, "Type", LVCFMT_LEFT, 1000);
    m_list.SetBkColor(RGB(255, 255, 255));
    // The size is in tenths of a point, so 100 means 10 points.
    m_font.CreatePointFont(100, "Fixedsys");
    m_list.SetFont(&m_font);
    return 0;
}

void MFC_OutputWindow::OnSize(UINT type, int width, int height) {
    CSizingControlBarCF::OnSize(type, width, height);
    // A size can arrive before `OnCreate` has made the list.
    if (m_list.GetSafeHwnd()) m_list.MoveWindow(0, 0, width, height);
}

// A long command tells how far it is while nothing else is painted. One that has thousands of rows to say
// must not wait for each of them.
void MFC_OutputWindow::rowAdded() {
    // Rows at 0, 30, 60 and 110 ms: the first is shown at once, the next two only set the timer,
    // and the fourth is past the pause, so it shows them all without waiting for the timer.
    constexpr std::chrono::milliseconds pause(100);
    m_hasNewRows = true;
    if (std::chrono::steady_clock::now() - m_lastShown < pause)
        SetTimer(showTimer, pause.count());
    else
        showLastRows();
}

void MFC_OutputWindow::showLastRows() {
    if (!m_hasNewRows) return;
    scrollToEnd();
    const KV_RenderingPause pause; // Qt paints all windows, and the level may be half changed
    UpdateWindow();
}

// Both ways end here, the direct one and the timer. Killing the timer lets it fire once for a
// batch of rows, and the time noted last starts the next pause.
void MFC_OutputWindow::scrollToEnd() {
    m_hasNewRows = false;
    KillTimer(showTimer);
    m_list.EnsureVisible(m_list.GetItemCount() - 1, FALSE);
    m_lastShown = std::chrono::steady_clock::now();
}

void MFC_OutputWindow::OnTimer(UINT_PTR id) {
    // Scrolling is enough here: a timer message means that the event loop runs, and it will paint
    // as well.
    if (id == showTimer) scrollToEnd();
    CSizingControlBarCF::OnTimer(id);
}

void MFC_OutputWindow::OnCustomDraw(NMHDR* header, LRESULT* result) {
    auto* const row = reinterpret_cast<NMLVCUSTOMDRAW*>(header);
    *result = CDRF_DODEFAULT;
    // The control asks first for the list as a whole. Without this answer it would not ask again
    // for the single rows, and they would all keep the default colour.
    if (row->nmcd.dwDrawStage == CDDS_PREPAINT) {
        *result = CDRF_NOTIFYITEMDRAW;
    } else if (row->nmcd.dwDrawStage == CDDS_ITEMPREPAINT) {
        // This is the kind that `addRow` stored as item data. Only the colour is changed; the
        // control still draws the row itself.
        const LPARAM kind = row->nmcd.lItemlParam;
        row->clrText = kind == KV_OutputWindowController::Error     ? RGB(255, 0, 0)
                       : kind == KV_OutputWindowController::Warning ? RGB(0, 0, 0)
                                                                    : RGB(112, 112, 136);
    }
}

// --- its commands

bool KV_ClearOutputWindowCommand::canExecute() { return KV_OutputWindowController::instance().hasRows(); }
KV_CommandResult KV_ClearOutputWindowCommand::execute(KV_CommandParams*) {
    KV_OutputWindowController::instance().clear();
    return KV_DONE;
}

bool KV_CopyOutputRowCommand::canExecute() { return KV_OutputWindowController::instance().hasSelectedRow(); }
// If the selection has gone since `canExecute`, nothing is copied and the command still reports
// that it is done.
KV_CommandResult KV_CopyOutputRowCommand::execute(KV_CommandParams*) {
    KV_OutputWindowController::instance().copyToClipboard(false);
    return KV_DONE;
}

bool KV_CopyOutputWindowCommand::canExecute() { return KV_OutputWindowController::instance().hasRows(); }
KV_CommandResult KV_CopyOutputWindowCommand::execute(KV_CommandParams*) {
    KV_OutputWindowController::instance().copyToClipboard(true);
    return KV_DONE;
}
