/*
 * Carries a window's messages from the moment they are sent, posted or raised by a timer to the
 * code that answers them. Sending goes through WindowEvents, and a posted message or a timer comes
 * back later through the Qt object that link() gives and is then sent like the rest. WindowProc
 * offers a message to OnWndMsg, which looks in the message map or, for commands and notifications,
 * asks the control itself before the command targets. What nobody has answered ends in
 * DefWindowProc, which Default can also reach from inside a handler.
 */
#include "platform/windows/Convert.h"
#include "platform/windows/Cursor.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/WindowEvents.h"

#include <QPushButton>
#include <QTimer>
#include <QWidget>
#include <algorithm>
#include <cstring>

LRESULT CWnd::SendMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    if (!m_widget) return 0;
    return WindowEvents::instance().send(*this, {this, message, wParam, lParam});
}

// TRUE means only that the message is queued, not that it has been handled. Qt drops the queued
// call if the object from link() is deleted first, so the captured this is not used after that.
BOOL CWnd::PostMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    if (!m_widget) return FALSE;
    return QMetaObject::invokeMethod(
        link(),
        [=, this] {
            if (WindowEvents::instance().isTakingInput()) { // from the middle of something else
                // Queues itself again instead of waiting, so the event loop keeps running until
                // the input has been taken.
                PostMessage(message, wParam, lParam);
                return;
            }
            requestIdle();
            SendMessage(message, wParam, lParam);
        },
        Qt::QueuedConnection);
}

UINT_PTR CWnd::SetTimer(UINT_PTR id, UINT milliseconds, void*) {
    if (!m_widget || !id) return 0;
    // A new id gets a null entry here and its timer below. A known id keeps its timer, which
    // start() then restarts with the new interval, so the handler is connected once.
    QTimer*& timer = m_timers[id];
    if (!timer) {
        timer = new QTimer(link());
        QObject::connect(timer, &QTimer::timeout, link(), [this, id] {
            requestIdle();
            SendMessage(WM_TIMER, id);
        });
    }
    // QTimer counts in int: 0xFFFFFFFF would turn negative and is cut to 2147483647.
    timer->start(static_cast<int>(std::min<UINT>(milliseconds, INT32_MAX)));
    return id;
}

BOOL CWnd::KillTimer(UINT_PTR id) {
    const auto found = m_timers.find(id);
    if (found == m_timers.end()) return FALSE;
    found->second->stop();
    found->second->deleteLater(); // it may be the one whose handler this is
    m_timers.erase(found);
    return TRUE;
}

LRESULT CWnd::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    LRESULT result = 0;
    const HWND self = this; // a handler that leaves the message to others may have taken the window away
    if (OnWndMsg(message, wParam, lParam, &result) || !IsWindow(self)) return result;
    return DefWindowProc(message, wParam, lParam);
}

// TRUE keeps WindowProc from going on to DefWindowProc. For other messages than WM_COMMAND and
// WM_NOTIFY, finding an entry is enough for that.
BOOL CWnd::OnWndMsg(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) {
    if (message == WM_COMMAND) {
        *result = 1;
        return OnCommand(wParam, lParam);
    }
    if (message == WM_NOTIFY) return OnNotify(wParam, lParam, result);

    const MessageMapEntry* const entry = findHandler(message, 0, 0);
    if (!entry) return FALSE;
    MessageCall call{.message = message, .wParam = wParam, .lParam = lParam};
    // What the handler returns is not looked at here, unlike in reflected(), where it decides
    // whether the parent still gets its turn.
    entry->handler(*this, call);
    *result = call.result;
    return TRUE;
}

LRESULT CWnd::DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    // Qt's own handling comes first. Only if it does not take the message do the substitutes below
    // apply.
    if (WindowEvents::instance().deliverNatively(*this, message)) return 0;

    switch (message) {
    case WM_CLOSE:
        DestroyWindow();
        break;
    case WM_NCDESTROY:
        OnNcDestroy();
        break;
    case WM_SETTEXT:
        setWidgetText(toQt(reinterpret_cast<const char*>(lParam)));
        return TRUE;
    case WM_GETTEXTLENGTH:
        return fromQt(widgetText()).GetLength();
    case WM_GETTEXT: {
        // wParam is the size of the buffer with its terminator. For a size of 5 and the text
        // "abcdefg", four bytes and a NUL are written and 4 is returned; with a size of 0, wParam
        // - 1 would wrap around.
        if (!wParam) return 0;
        const CString text = fromQt(widgetText());
        const std::size_t length =
            std::min<std::size_t>(static_cast<std::size_t>(text.GetLength()), wParam - 1);
        auto* const buffer = reinterpret_cast<char*>(lParam);
        std::memcpy(buffer, text.GetString(), length);
        buffer[length] = '\0';
        return static_cast<LRESULT>(length);
    }
    case WM_SETCURSOR:
        SetCursor(0);
        return FALSE;
    case WM_MOUSEACTIVATE:
        // A child passes the question up, and its parent does the same, until a window without
        // WS_CHILD or without a parent answers.
        if (CWnd* parent = m_style & WS_CHILD ? GetParent() : nullptr)
            return parent->SendMessage(message, wParam, lParam);
        return MA_ACTIVATE;
    }
    return 0;
}

LRESULT CWnd::Default() {
    // Takes the parameters from the message being handled, not from the caller. If that message
    // belongs to another window, nothing is done.
    const MSG* const message = WindowEvents::instance().messageInHand();
    return message && message->hwnd == this
               ? DefWindowProc(message->message, message->wParam, message->lParam)
               : 0;
}

BOOL CWnd::OnCommand(WPARAM wParam, LPARAM lParam) {
    const UINT id = LOWORD(wParam);
    CWnd* const control = FromHandle(reinterpret_cast<HWND>(lParam));
    if (control) {
        const int code = HIWORD(wParam);
        // The control's own handler goes first. With m_exchangesData set the command ends here as
        // well, and no command target hears of it.
        if (control->reflected(WM_COMMAND, code, nullptr) || m_exchangesData) return TRUE;
        return OnCmdMsg(id, code, nullptr, nullptr);
    }
    // From a menu or a key. It may have been disabled since it was last shown.
    struct Test : CCmdUI {
        // Notes the verdict of the update handler without touching a menu. Without such a handler,
        // enabled stays TRUE and the command runs.
        void Enable(BOOL on) override { enabled = on, m_bEnableChanged = TRUE; }
        void SetCheck(int) override {}
        void SetRadio(BOOL) override {}
        void SetText(const char*) override {}
        BOOL enabled = TRUE;
    } test;
    test.m_nID = id;
    OnCmdMsg(id, CN_UPDATE_COMMAND_UI, &test, nullptr);
    // A disabled command counts as handled, so that nobody further on carries it out after all.
    return !test.enabled || OnCmdMsg(id, CN_COMMAND, nullptr, nullptr);
}

BOOL CWnd::OnNotify(WPARAM, LPARAM lParam, LRESULT* result) {
    Notification notification{reinterpret_cast<NMHDR*>(lParam)};
    const int code = notifyCode(notification.header->code);
    CWnd* const control = FromHandle(notification.header->hwndFrom);
    // The command targets are asked only if the control has not ended the matter. Both write to
    // the same notification, so its result is that of the last one to set it.
    const bool ends = (control && control->reflected(WM_NOTIFY, notificationCode(code), &notification)) ||
                      OnCmdMsg(static_cast<UINT>(notification.header->idFrom), code, &notification, nullptr);
    *result = notification.result;
    return ends;
}

// What a control answers to its own notification.
bool CWnd::reflected(UINT message, int code, Notification* notification) {
    // The added flag keeps these entries apart from the ones with which a window handles the same
    // message from its children.
    const MessageMapEntry* const entry = findHandler(messagemap::reflected | message, code, m_id);
    if (!entry) return false;
    MessageCall call{.message = message, .id = m_id, .extra = notification ? notification->header : nullptr};
    const bool ends = entry->handler(*this, call);
    if (notification) notification->result = call.result;
    return ends;
}

LRESULT CWnd::sendCommand(int code) {
    CWnd* const parent = GetParent();
    // The id goes into the low word and the code into the high one, as OnCommand takes them apart:
    // id 101 with code 1 gives 0x00010065.
    return parent ? parent->SendMessage(WM_COMMAND, MAKEWPARAM(static_cast<int>(m_id), code),
                                        reinterpret_cast<LPARAM>(GetSafeHwnd()))
                  : 0;
}

LRESULT CWnd::sendNotify(NMHDR& header, int code) {
    header = {GetSafeHwnd(), m_id, static_cast<UINT>(code)};
    CWnd* const parent = GetParent();
    return parent ? parent->SendMessage(WM_NOTIFY, m_id, reinterpret_cast<LPARAM>(&header)) : 0;
}

BOOL CWnd::PreTranslateMessage(MSG*) { return FALSE; }

void CWnd::UpdateDialogControls(CCmdTarget* target, BOOL disableIfNoHandler) {
    for (HWND window : descendants()) {
        CWnd* const control = FromHandle(window);
        // Of all descendants only the direct children count; deeper ones belong to the window in
        // between.
        if (!control || control->GetParent() != this) continue;
        CCmdUI ui;
        ui.m_nID = control->m_id;
        ui.m_pOther = control;
        // The qualified call asks this window's own handlers, past any override of OnCmdMsg. Only
        // a control they leave alone goes on to the target.
        if (CWnd::OnCmdMsg(ui.m_nID, CN_UPDATE_COMMAND_UI, &ui, nullptr)) continue;
        // A list or a field stands for no command.
        const auto* const button = qobject_cast<QPushButton*>(control->m_widget);
        AFX_CMDHANDLERINFO own;
        const bool needsTarget =
            button && !button->isCheckable() && !CWnd::OnCmdMsg(ui.m_nID, CN_COMMAND, nullptr, &own);
        ui.DoUpdate(target, disableIfNoHandler && needsTarget);
    }
}

UINT RegisterWindowMessage(const char* name) {
    static std::map<std::string, UINT> numbers;
    // The size is taken before the insertion: the first name gets 0xC000, the second 0xC001, and a
    // known name keeps its number. The numbers hold for this process only, and name must not be
    // null.
    return numbers.try_emplace(name, 0xC000 + static_cast<UINT>(numbers.size())).first->second;
}
