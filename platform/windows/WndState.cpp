/*
 * Maps the text, state, place, painting and input calls of a window onto its QWidget, and mostly
 * does nothing or answers with zero when there is none. Text takes a detour through messages, so
 * that a window can answer for itself; the default handling ends in widgetText and setWidgetText.
 * Positions are converted through screen coordinates. Focus and activation are asked of Qt, while
 * the mouse capture is a handle in WindowEvents that all windows share.
 */
#include "platform/windows/Convert.h"
#include "platform/windows/Resource.h"
#include "platform/windows/WindowEvents.h"
#include "platform/windows/Wnd.h"

#include <QApplication>
#include <QIcon>
#include <QScreen>
#include <QWidget>
#include <algorithm>
#include <vector>

// What a window shows, where it stands, and who gets the input.

// --------------------------------------------------------------------------------------------------- text

// A title is only read, while its program may ask for the text that it has set.
static constexpr char titleText[] = "titleText";

QString CWnd::widgetText() const { return m_widget ? m_widget->property(titleText).toString() : QString(); }

void CWnd::setWidgetText(const QString& text) {
    if (!m_widget) return;
    // The property keeps the text as it was set, while the title gets the form meant for display.
    // Reading the title back could therefore give something else.
    m_widget->setProperty(titleText, text);
    m_widget->setWindowTitle(toShown(fromQt(text)));
}

void CWnd::SetWindowText(const char* text) {
    // A null text is sent as an empty one, so handlers of WM_SETTEXT need not expect null from
    // here.
    SendMessage(WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text ? text : ""));
}

int CWnd::GetWindowTextLength() const {
    return static_cast<int>(const_cast<CWnd*>(this)->SendMessage(WM_GETTEXTLENGTH));
}

int CWnd::GetWindowText(char* buffer, int size) const {
    // The buffer is made an empty string before the message goes out. It stays one if there is no
    // widget or a handler writes nothing.
    if (size <= 0) return 0;
    *buffer = '\0';
    return static_cast<int>(const_cast<CWnd*>(this)->SendMessage(WM_GETTEXT, static_cast<WPARAM>(size),
                                                                 reinterpret_cast<LPARAM>(buffer)));
}

// The buffer has at least 1024 bytes: a length of 10 gives 1024, one of 5000 gives 5001, with the
// terminator counted.
void CWnd::GetWindowText(CString& text) const {
    // A window with an answer of its own to WM_GETTEXT need not know its length.
    std::vector<char> buffer(static_cast<std::size_t>(std::max(GetWindowTextLength(), 1023)) + 1);
    GetWindowText(buffer.data(), static_cast<int>(buffer.size()));
    text = buffer.data();
}

void CWnd::SetDlgItemText(int id, const char* text) {
    if (CWnd* control = GetDlgItem(id)) control->SetWindowText(text);
}

int CWnd::GetDlgItemText(int id, CString& text) const {
    // Emptied first, so that a missing control gives an empty text and the length 0, not what the
    // caller had in it.
    text.Empty();
    if (const CWnd* control = GetDlgItem(id)) control->GetWindowText(text);
    return text.GetLength();
}

UINT CWnd::GetDlgItemInt(int id, BOOL* valid, BOOL isSigned) const {
    CString text;
    GetDlgItemText(id, text);
    bool isNumber = false;
    const QString trimmed = toQt(text).trimmed();
    // Signed, "-1" gives 0xFFFFFFFF, which the caller casts back; unsigned it is no number. Since
    // that also returns 0, only valid tells it from a typed 0.
    const UINT value = isSigned ? static_cast<UINT>(trimmed.toInt(&isNumber)) : trimmed.toUInt(&isNumber);
    if (valid) *valid = isNumber;
    return isNumber ? value : 0;
}

// -------------------------------------------------------------------------------------------------- state

BOOL CWnd::EnableWindow(BOOL enable) {
    if (!m_widget) return FALSE;
    // Read before the change, because the caller is told the former state, not whether the call
    // succeeded.
    const bool wasDisabled = !IsWindowEnabled();
    m_widget->setEnabled(enable);
    return wasDisabled;
}

// Qt sets this attribute on a widget that was disabled itself. A child whose parent alone is
// disabled still counts as enabled, which isEnabled() would deny.
BOOL CWnd::IsWindowEnabled() const { return m_widget && !m_widget->testAttribute(Qt::WA_ForceDisabled); }

BOOL CWnd::ShowWindow(int show) {
    if (!m_widget) return FALSE;
    // The result is whether the window was visible before, whatever happens to it below.
    const bool wasVisible = m_widget->isVisible();
    switch (show) {
    case SW_HIDE:
        m_widget->hide();
        break;
    case SW_SHOWMINIMIZED:
    case SW_MINIMIZE:
        m_widget->showMinimized();
        break;
    case SW_SHOWMAXIMIZED:
        m_widget->showMaximized();
        break;
    case SW_RESTORE:
        // One that filled the screen when it was minimized does so again.
        if (m_widget->isWindow() && IsIconic()) {
            // Only the minimized flag goes; showNormal() would drop the maximized one with it.
            m_widget->setWindowState(m_widget->windowState() & ~Qt::WindowMinimized);
            m_widget->show();
            break;
        }
        [[fallthrough]];
    case SW_SHOWNORMAL:
        m_widget->showNormal();
        break;
    case SW_SHOWNOACTIVATE:
        m_widget->setAttribute(Qt::WA_ShowWithoutActivating);
        m_widget->show();
        break;
    default:
        m_widget->show();
    }
    return wasVisible;
}

BOOL CWnd::IsWindowVisible() const { return m_widget && m_widget->isVisible(); }

BOOL CWnd::IsIconic() const { return m_widget && m_widget->isMinimized(); }

BOOL CWnd::IsZoomed() const { return m_widget && m_widget->isMaximized(); }

DWORD CWnd::GetStyle() const {
    // These two bits are taken from the widget, not from the stored style, because showing and
    // enabling do not write to m_style. isHidden() is used so that a child counts as visible even
    // while its parent is not shown. Without a widget the window reads as disabled.
    DWORD style = m_style & ~(WS_VISIBLE | WS_DISABLED);
    if (m_widget && !m_widget->isHidden()) style |= WS_VISIBLE;
    if (!IsWindowEnabled()) style |= WS_DISABLED;
    return style;
}

BOOL CWnd::ModifyStyle(DWORD remove, DWORD add, UINT) {
    const DWORD old = m_style;
    // A bit in both masks ends up set: style 1 with remove 3 and add 2 becomes 2. The new style is
    // stored before the widget follows and before styleChanged gets the old one to compare. If
    // nothing changes, none of that happens.
    m_style = (m_style & ~remove) | add;
    if (m_style == old) return FALSE;
    if ((add | remove) & WS_VISIBLE) ShowWindow(add & WS_VISIBLE ? SW_SHOW : SW_HIDE);
    if ((add | remove) & WS_DISABLED) EnableWindow(!(add & WS_DISABLED));
    styleChanged(old);
    return TRUE;
}

void CWnd::SetIcon(UINT id) {
    const QIcon* const icon = resources<QIcon>().find(id);
    // An unknown id leaves the present icon in place.
    if (icon && m_widget) m_widget->setWindowIcon(*icon);
}

void CWnd::DragAcceptFiles(BOOL accept) {
    if (m_widget) m_widget->setAcceptDrops(accept);
}

// -------------------------------------------------------------------------------------------------- place

// The desktop's decoration counts for the position of a window but not for its size, so that a place that is
// read, stored and set again stays the same.
void CWnd::GetWindowRect(RECT* rect) const {
    *rect = {};
    if (!m_widget) return;
    // pos() is relative to the parent for a child, hence the mapping, but for a top-level window
    // it is the outer corner with the frame.
    const QPoint corner = m_widget->isWindow() ? m_widget->pos() : m_widget->mapToGlobal(QPoint());
    *rect = fromQt(QRect(corner, m_widget->size()));
}

void CWnd::GetClientRect(RECT* rect) const {
    *rect = {};
    if (m_widget) *rect = fromQt(clientWidget()->rect());
}

void CWnd::MoveWindow(const RECT& rect, BOOL repaint) {
    MoveWindow(rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, repaint);
}

void CWnd::MoveWindow(int x, int y, int width, int height, BOOL) {
    if (!m_widget) return;
    m_widget->move(x, y);
    // A rectangle with its sides swapped gives a negative extent, which becomes 0.
    m_widget->resize(std::max(width, 0), std::max(height, 0));
}

// The flags switch steps off, so 0 moves, resizes and raises. Showing comes last, so that the
// window appears where it belongs.
BOOL CWnd::SetWindowPos(const CWnd* insertAfter, int x, int y, int cx, int cy, UINT flags) {
    if (!m_widget) return FALSE;
    if (!(flags & SWP_NOMOVE)) m_widget->move(x, y);
    if (!(flags & SWP_NOSIZE)) m_widget->resize(std::max(cx, 0), std::max(cy, 0));
    if (!(flags & SWP_NOZORDER)) {
        // Qt can stack a widget only under a sibling. Without a window to go under, this one comes
        // to the top.
        if (insertAfter && insertAfter->m_widget)
            m_widget->stackUnder(insertAfter->m_widget);
        else
            m_widget->raise();
    }
    if (flags & SWP_SHOWWINDOW) ShowWindow(SW_SHOW);
    if (flags & SWP_HIDEWINDOW) ShowWindow(SW_HIDE);
    return TRUE;
}

void CWnd::MoveOntoScreen() {
    constexpr int grip = 40; // of its title
    // The window stays where it is if the point 40 pixels right of its top left corner lies on
    // some screen, so that there is enough of the title to drag.
    if (!m_widget || QGuiApplication::screenAt(m_widget->pos() + QPoint(grip, 0))) return;
    const QRect area = m_widget->screen()->availableGeometry();
    // Until it is first shown it has no size of its own.
    const QSize room = area.size() - m_widget->frameSize().expandedTo(m_widget->sizeHint());
    const QPoint place = m_widget->pos() - area.topLeft();
    // The corner may lie between the area's own and the last place where the window still fits. In
    // an area 1920 wide, a window of 800 has room for 1120, so an offset of 3000 becomes 1120 and
    // one of -50 becomes 0. A window larger than the area goes to its top left corner, as the
    // upper bound must not fall below 0 for clamp.
    m_widget->move(area.topLeft() + QPoint(std::clamp(place.x(), 0, std::max(room.width(), 0)),
                                           std::clamp(place.y(), 0, std::max(room.height(), 0))));
}

void CWnd::CenterWindow(CWnd* over) {
    if (!m_widget) return;
    if (!over) over = GetParent();
    // Everything is reckoned in screen coordinates and turned back into the parent's only for a
    // child. Over an area at 100, 100 of 400 by 300, a window of 200 by 100 comes to 200, 200.
    const QRect area = over && over->m_widget
                           ? QRect(over->m_widget->mapToGlobal(QPoint()), over->m_widget->size())
                           : m_widget->screen()->availableGeometry();
    QRect place(QPoint(), m_widget->frameSize());
    place.moveCenter(area.center());
    m_widget->move(m_widget->isWindow() ? place.topLeft()
                                        : m_widget->parentWidget()->mapFromGlobal(place.topLeft()));
}

void CWnd::BringWindowToTop() {
    if (m_widget) m_widget->raise();
}

void CWnd::ClientToScreen(POINT* point) const {
    if (m_widget) *point = fromQt(clientWidget()->mapToGlobal(toQt(*point)));
}

void CWnd::ClientToScreen(RECT* rect) const { MapWindowPoints(nullptr, rect); }

void CWnd::ScreenToClient(POINT* point) const {
    if (m_widget) *point = fromQt(clientWidget()->mapFromGlobal(toQt(*point)));
}

void CWnd::ScreenToClient(RECT* rect) const {
    // Only the shift of the origin is needed, as the size stays the same. With the client area at
    // 100, 50 on the screen the origin becomes -100, -50, and a left edge of 110 becomes 10.
    POINT origin{};
    ScreenToClient(&origin);
    *rect = CRect(*rect) + origin;
}

// Goes by way of the screen; with a null target the points stay in screen coordinates.
void CWnd::MapWindowPoints(const CWnd* to, POINT* points, UINT count) const {
    for (POINT* point = points; point != points + count; ++point) {
        ClientToScreen(point);
        if (to) to->ScreenToClient(point);
    }
}

void CWnd::MapWindowPoints(const CWnd* to, RECT* rect) const {
    POINT origin{};
    MapWindowPoints(to, &origin);
    *rect = CRect(*rect) + origin;
}

// ----------------------------------------------------------------------------------------------- painting

void CWnd::Invalidate(BOOL) {
    // Only asks for a repaint. Qt gathers such requests until the event loop runs or UpdateWindow
    // delivers them.
    if (m_widget) clientWidget()->update();
}

void CWnd::InvalidateRect(const RECT* rect, BOOL erase) {
    if (!rect)
        Invalidate(erase);
    else if (m_widget)
        clientWidget()->update(toQt(*rect));
}

// While one window paints, Qt can paint no other: its turn comes right afterwards.
void CWnd::UpdateWindow() {
    // Delivers the repaint already requested for the whole top-level window at once. Without a
    // pending request nothing is painted.
    if (m_widget && m_widget->isVisible() && !WindowEvents::instance().isPainting())
        QCoreApplication::sendPostedEvents(m_widget->window(), QEvent::UpdateRequest);
}

void CWnd::SetRedraw(BOOL redraw) {
    // Turning updates on again makes Qt repaint the widget, so what changed meanwhile needs no
    // Invalidate.
    if (m_widget) m_widget->setUpdatesEnabled(redraw);
}

// -------------------------------------------------------------------------------------------------- input

CWnd* CWnd::SetFocus() {
    CWnd* const old = GetFocus();
    if (m_widget) m_widget->setFocus(Qt::OtherFocusReason);
    return old;
}

CWnd* CWnd::GetFocus() { return enclosing(QApplication::focusWidget()); }

CWnd* CWnd::SetActiveWindow() {
    CWnd* const old = GetActiveWindow();
    if (m_widget) m_widget->activateWindow();
    return old;
}

CWnd* CWnd::GetActiveWindow() { return enclosing(QApplication::activeWindow()); }

void CWnd::SetForegroundWindow() {
    if (!m_widget) return;
    m_widget->raise();
    m_widget->activateWindow();
}

CWnd* CWnd::SetCapture() {
    WindowEvents& events = WindowEvents::instance();
    CWnd* const old = GetCapture();
    // Set before the old window is told, so that its handler already sees the new owner. A window
    // that takes the capture again gets no message.
    events.capture = GetSafeHwnd();
    if (old && old != this)
        old->SendMessage(WM_CAPTURECHANGED, 0, reinterpret_cast<LPARAM>(static_cast<HWND>(this)));
    return old;
}

CWnd* CWnd::GetCapture() { return FromHandle(WindowEvents::instance().capture); }

void CWnd::ReleaseCapture() {
    CWnd* const old = GetCapture();
    // Cleared first: a handler that calls ReleaseCapture again then finds no owner and sends
    // nothing more.
    WindowEvents::instance().capture = nullptr;
    if (old) old->SendMessage(WM_CAPTURECHANGED);
}
