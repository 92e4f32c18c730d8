#include "platform/windows/WindowEvents.h"

#include "platform/services/DiskPath.h"
#include "platform/windows/App.h"
#include "platform/windows/Convert.h"
#include "platform/windows/Cursor.h"
#include "platform/windows/Desktop.h"
#include "platform/windows/Keys.h"
#include "platform/windows/Session.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QCursor>
#include <QDialog>
#include <QDropEvent>
#include <QLabel>
#include <QMenuBar>
#include <QMimeData>
#include <QScopedValueRollback>
#include <QThread>
#include <QTimer>
#include <QUrl>
#include <QWindow>
#include <algorithm>
#include <utility>

WindowEvents& WindowEvents::instance() {
    // Never destroyed: windows that are static objects ask once more when the program ends.
    static WindowEvents* const events = new WindowEvents;
    return *events;
}

// ------------------------------------------------------------------------------- messages and their default

LRESULT WindowEvents::send(CWnd& window, const MSG& message, QObject* receiver, QEvent* event) {
    InHand inHand{message, receiver, event, m_inHand};
    m_inHand = &inHand;
    LRESULT result = message.message == WM_CREATE ? -1 : 0; // when the handler fails
    guarded([&] { result = window.WindowProc(message.message, message.wParam, message.lParam); }, message);
    m_inHand = inHand.outer;
    m_reachedDefault = inHand.reachedDefault;
    if (!m_inHand && !m_discarded.empty()) deleteDiscardedLater();
    return result;
}

bool WindowEvents::isPainting() const {
    for (const InHand* message = m_inHand; message; message = message->outer)
        if (message->message.message == WM_PAINT) return true;
    return false;
}

void WindowEvents::discard(QWidget* widget) {
    m_discarded.push_back(widget);
    if (!m_inHand) deleteDiscardedLater();
}

// Qt may still be in the middle of activating the window, and its next event wait for a dialog.
void WindowEvents::deleteDiscardedLater() {
    QMetaObject::invokeMethod(
        this,
        [this] {
            if (!m_inHand) deleteDiscarded(); // or when that has ended
        },
        Qt::QueuedConnection);
}

void WindowEvents::deleteDiscarded() {
    for (const QPointer<QWidget>& widget : std::exchange(m_discarded, {}))
        if (widget) widget->deleteLater();
}

bool WindowEvents::deliverNatively(const CWnd& window, UINT message) {
    if (!m_inHand || m_inHand->message.hwnd != &window || m_inHand->message.message != message) return false;
    m_inHand->reachedDefault = true;
    QEvent* const event = std::exchange(m_inHand->event, nullptr); // once, however often a handler asks
    if (!event) return false;
    deliver(m_inHand->receiver, event);
    return true;
}

void WindowEvents::deliver(QObject* receiver, QEvent* event) {
    const QPointer<QObject> outerReceiver = std::exchange(m_nativeReceiver, receiver);
    QEvent* const outerEvent = std::exchange(m_nativeEvent, event);
    QCoreApplication::sendEvent(receiver, event);
    m_nativeReceiver = outerReceiver;
    m_nativeEvent = outerEvent;
}

// Qt offers a key or click that a widget ignores to the widgets around it. They may use it, but for them it
// is no message.
bool WindowEvents::isPropagated(const QObject* receiver, const QEvent* event) const {
    if (!m_nativeReceiver || receiver == m_nativeReceiver || event->type() != m_nativeEvent->type())
        return false;
    if (event != m_nativeEvent && static_cast<const QInputEvent*>(event)->timestamp() !=
                                      static_cast<const QInputEvent*>(m_nativeEvent)->timestamp())
        return false;
    const auto* const inner = static_cast<const QWidget*>(m_nativeReceiver.data());
    return static_cast<const QWidget*>(receiver)->isAncestorOf(inner);
}

// From the window up to the one that stands on its own, then the main window: that is where keys of the whole
// program are known. A dialog is the end of the way, modal or not.
bool WindowEvents::preTranslate(CWnd* window, MSG message) const {
    HWND next = window;
    bool passedMainWindow = false, ended = false;
    guarded(
        [&] {
            while (CWnd* current = CWnd::FromHandle(next)) {
                const bool isDialog = qobject_cast<QDialog*>(current->widget());
                next = isDialog ? nullptr : current->GetParent();
                passedMainWindow |= isDialog || current == AfxGetMainWnd();
                if (current->PreTranslateMessage(&message)) {
                    ended = true;
                    return;
                }
            }
            if (!passedMainWindow && AfxGetMainWnd()) ended = AfxGetMainWnd()->PreTranslateMessage(&message);
        },
        message);
    return ended;
}

static UINT heldFlags(Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers) {
    return (buttons & Qt::LeftButton ? MK_LBUTTON : 0) | (buttons & Qt::RightButton ? MK_RBUTTON : 0) |
           (buttons & Qt::MiddleButton ? MK_MBUTTON : 0) | (modifiers & Qt::ShiftModifier ? MK_SHIFT : 0) |
           (modifiers & Qt::ControlModifier ? MK_CONTROL : 0);
}

// ------------------------------------------------------------------------------------------------- events

bool WindowEvents::eventFilter(QObject* receiver, QEvent* event) {
    if (event == m_nativeEvent && receiver == m_nativeReceiver) return false;
    if (isTakingInput() && take(receiver, event)) return true;
    if (!isTakingInput() && !taken.empty() && event->isInputEvent()) taken.clear();
    // What somebody types into a field, or chooses there with the wheel, is no change of the document yet.
    const QEvent::Type kind = event->type();
    if (AfxGetApp() &&
        (kind == QEvent::KeyPress || kind == QEvent::MouseButtonPress || kind == QEvent::Wheel))
        AfxGetApp()->m_hasAsked = false;

    switch (kind) {
    case QEvent::ApplicationStateChange:
        if (receiver == qApp)
            applicationActivated(QGuiApplication::applicationState() == Qt::ApplicationActive);
        return false;
    case QEvent::Quit: // at the end of the desktop's session. Qt would close one window after the other
        if (receiver != qApp || !AfxGetApp()) return false;
        AfxGetApp()->sessionEnded();
        return true;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove: {
        const bool ends = receiver->isWidgetType() &&
                          mouse(static_cast<QWidget*>(receiver), static_cast<QMouseEvent*>(event));
        keepInClip(); // after the handlers, which may have put the pointer elsewhere
        return ends;
    }
    case QEvent::ShortcutOverride: {
        // Alt opens no menu while a drag or a flight has the mouse, nor with a key that is held since then.
        const auto& key = static_cast<const QKeyEvent&>(*event);
        if (!(key.modifiers() & Qt::AltModifier)) return false;
        if (!capture && !keyboard.isDown(virtualKey(key))) return false;
        event->accept();
        return true;
    }
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        return receiver->isWidgetType() &&
               key(static_cast<QWidget*>(receiver), static_cast<QKeyEvent*>(event));
    case QEvent::Wheel:
    case QEvent::ContextMenu:
    case QEvent::Close:
    case QEvent::Paint:
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
        if (const auto found = byWidget.find(receiver); found != byWidget.end())
            return input(*found->second, static_cast<QWidget*>(receiver), event);
        return false;
    case QEvent::Resize:
    case QEvent::Move:
    case QEvent::FocusIn:
    case QEvent::FocusOut:
        if (const auto found = byWidget.find(receiver); found != byWidget.end()) {
            const HWND window = found->second;
            deliver(receiver, event);
            if (CWnd* living = CWnd::FromHandle(window))
                state(*living, static_cast<QWidget*>(receiver), event);
            return true;
        }
        return false;
    case QEvent::Hide:
        if (receiver->isWidgetType() && static_cast<QWidget*>(receiver)->isModal())
            dialogClosed(*static_cast<QWidget*>(receiver));
        [[fallthrough]];
    case QEvent::Show:
    case QEvent::EnabledChange:
    case QEvent::Enter:
    case QEvent::Leave:
    case QEvent::WindowActivate:
    case QEvent::WindowDeactivate:
    case QEvent::WindowStateChange:
        if (const auto found = byWidget.find(receiver); found != byWidget.end())
            state(*found->second, static_cast<QWidget*>(receiver), event);
        return false;
    default:
        return false;
    }
}

// What the window may take or leave: the widget gets it only as the message's default.
bool WindowEvents::input(CWnd& window, QWidget* receiver, QEvent* event) {
    MSG message{&window, 0, 0, 0};
    switch (event->type()) {
    case QEvent::Paint:
        if (receiver != window.clientWidget()) return false;
        message.message = WM_PAINT;
        send(window, message, receiver, event);
        return true;
    case QEvent::Close:
        if (receiver != window.widget()) return false;
        message.message = WM_CLOSE;
        event->ignore(); // the window goes by itself when the answer is yes
        send(window, message);
        break;
    case QEvent::Wheel: {
        auto* const wheel = static_cast<QWheelEvent*>(event);
        const int delta = wheel->angleDelta().y();
        if (receiver != window.clientWidget() || !receiver->isEnabled() || !delta) return false;
        keyboard.modifiers = wheel->modifiers();
        message.message = WM_MOUSEWHEEL;
        message.wParam = MAKEWPARAM(static_cast<int>(heldFlags(wheel->buttons(), wheel->modifiers())), delta);
        message.lParam = fromQt(wheel->globalPosition().toPoint()).toParam();
        send(window, message, receiver, event);
        if (!m_reachedDefault) event->accept(); // what a widget leaves scrolls the one around it
        break;
    }
    case QEvent::ContextMenu: {
        const auto& menu = static_cast<const QContextMenuEvent&>(*event);
        const bool isByKey = menu.reason() == QContextMenuEvent::Keyboard; // which goes to what has the focus
        if (receiver != (isByKey ? window.widget() : window.clientWidget())) return false;
        message.message = WM_CONTEXTMENU;
        message.wParam = reinterpret_cast<WPARAM>(message.hwnd);
        message.lParam =
            (isByKey ? window.menuPlace() : std::nullopt).value_or(fromQt(menu.globalPos())).toParam();
        send(window, message, receiver, event);
        event->accept();
        break;
    }
    default:
        return drop(window, static_cast<QDropEvent*>(event));
    }
    requestIdle();
    return true;
}

bool WindowEvents::drop(CWnd& window, QDropEvent* event) {
    if (!event->mimeData()->hasUrls() || !window.findHandler(WM_DROPFILES, 0, 0)) return false;
    event->acceptProposedAction();
    if (event->type() != QEvent::Drop) return true;

    DroppedFiles files;
    for (const QUrl& url : event->mimeData()->urls())
        if (url.isLocalFile()) files.files.push_back(platform::storedName(url.toLocalFile().toStdString()));
    files.point = fromQt(event->position().toPoint());
    if (!files.files.empty()) window.SendMessage(WM_DROPFILES, reinterpret_cast<WPARAM>(&files));
    requestIdle();
    return true;
}

// What happened to the window.
void WindowEvents::state(CWnd& window, const QWidget* receiver, QEvent* event) {
    const QWidget* const widget = window.widget();
    const auto sizeType = [&](bool isMaximized) {
        return widget->isMinimized() ? SIZE_MINIMIZED : isMaximized ? SIZE_MAXIMIZED : SIZE_RESTORED;
    };
    if (event->type() == QEvent::Resize) {
        if (receiver == window.clientWidget())
            window.SendMessage(WM_SIZE, sizeType(window.IsZoomed()),
                               MAKELPARAM(receiver->width(), receiver->height()));
        return;
    }
    if (event->type() == QEvent::Enter) { // also of a pointer that rests while the window comes below it
        const QPoint at = static_cast<QEnterEvent*>(event)->position().toPoint();
        const bool isFree = !capture && !isTakingInput() && !QGuiApplication::mouseButtons();
        if (isFree && receiver == window.clientWidget() && !receiver->childAt(at))
            window.SendMessage(WM_MOUSEMOVE, heldFlags({}, QGuiApplication::keyboardModifiers()),
                               fromQt(at).toParam());
        return;
    }
    if (receiver != widget) return;

    // A menu that opens leaves the focus where it is.
    const auto inMenu = [&] {
        const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
        return reason == Qt::PopupFocusReason || reason == Qt::MenuBarFocusReason;
    };
    switch (event->type()) {
    case QEvent::Move:
        window.SendMessage(WM_MOVE, 0, fromQt(widget->pos()).toParam());
        break;
    case QEvent::FocusIn:
        if (!inMenu()) window.SendMessage(WM_SETFOCUS, reinterpret_cast<WPARAM>(m_lastFocus));
        break;
    case QEvent::FocusOut:
        if (inMenu()) break;
        m_lastFocus = &window;
        window.SendMessage(WM_KILLFOCUS, reinterpret_cast<WPARAM>(static_cast<HWND>(CWnd::GetFocus())));
        break;
    case QEvent::Show:
    case QEvent::Hide:
        if (!event->spontaneous()) window.SendMessage(WM_SHOWWINDOW, event->type() == QEvent::Show);
        break;
    case QEvent::EnabledChange:
        window.SendMessage(WM_ENABLE, widget->isEnabled());
        break;
    case QEvent::Leave:
        if (widget->isWindow()) { // the pointer has got out, from where no more is heard of it
            pointer = QCursor::pos();
            if (CWnd* const captor = CWnd::GetCapture())
                captor->SendMessage(
                    WM_MOUSEMOVE,
                    heldFlags(QGuiApplication::mouseButtons(), QGuiApplication::keyboardModifiers()),
                    fromQt(captor->clientWidget()->mapFromGlobal(pointer)).toParam());
            keepInClip();
        }
        break;
    case QEvent::WindowActivate:
    case QEvent::WindowDeactivate:
        if (widget->isWindow())
            window.SendMessage(WM_ACTIVATE,
                               event->type() == QEvent::WindowActivate ? WA_ACTIVE : WA_INACTIVE);
        break;
    case QEvent::WindowStateChange: {
        static constexpr UINT commands[] = {SC_RESTORE, SC_MINIMIZE, SC_MAXIMIZE}; // in the order of SIZE_
        const auto& change = static_cast<const QWindowStateChangeEvent&>(*event);
        const Qt::WindowStates changed = change.oldState() ^ widget->windowState();
        if (changed & (Qt::WindowMinimized | Qt::WindowMaximized) && !change.isOverride())
            window.SendMessage(WM_SYSCOMMAND, commands[sizeType(widget->isMaximized())]);
        break;
    }
    default:
        break;
    }
}

void WindowEvents::applicationActivated(bool active) {
    if (!active) { // releases go to another program now
        keyboard.forgetAllBut({});
        if (capture) CWnd::ReleaseCapture();
    }
    for (QWidget* widget : QApplication::topLevelWidgets())
        if (CWnd* window = CWnd::fromWidget(widget)) window->SendMessage(WM_ACTIVATEAPP, active);
    requestIdle();
}

// Some desktops give the keys to the main window then, where what is typed are commands. The sheet can ask
// for them only once they are there: an earlier wish counts as older than the desktop's.
void WindowEvents::dialogClosed(const QWidget& dialog) {
    requestIdle(); // there was none while it was open
    if (!QApplication::activeModalWidget()) CWaitCursor::Restore();
    QWidget* const owner = dialog.parentWidget() ? dialog.parentWidget()->window() : nullptr;
    keysGoTo = owner && owner->parentWidget() ? owner : nullptr;
    constexpr int soon = 3000; // milliseconds; a large level may have to be drawn first
    m_desktopChooses.setRemainingTime(soon);
}

void WindowEvents::keysArrive(const QWindow* window) {
    forgetReleasedKeys();
    if (!window || QApplication::activeModalWidget()) return;
    QWidget* const sheet = std::exchange(keysGoTo, nullptr);
    const bool isWrong = sheet && sheet->isVisible() && sheet->windowHandle() != window;
    if (isWrong && !m_desktopChooses.hasExpired()) sheet->activateWindow();
}

// -------------------------------------------------------------------------------------------------- mouse

void WindowEvents::keepInClip() {
    if (!clip.isEmpty() && !clip.contains(pointer))
        SetCursorPos(std::clamp(pointer.x(), clip.left(), clip.right()),
                     std::clamp(pointer.y(), clip.top(), clip.bottom()));
}

static UINT mouseMessage(const QMouseEvent& event) {
    if (event.type() == QEvent::MouseMove) return WM_MOUSEMOVE;
    const UINT down = event.button() == Qt::LeftButton     ? WM_LBUTTONDOWN
                      : event.button() == Qt::RightButton  ? WM_RBUTTONDOWN
                      : event.button() == Qt::MiddleButton ? WM_MBUTTONDOWN
                                                           : 0;
    if (!down) return 0;
    return down + (event.type() == QEvent::MouseButtonPress     ? 0
                   : event.type() == QEvent::MouseButtonRelease ? 1
                                                                : 2);
}

bool WindowEvents::mouse(QWidget* receiver, QMouseEvent* event) {
    const UINT number = mouseMessage(*event);
    if (!number) return false;
    keyboard.modifiers = event->modifiers();
    pointer = event->globalPosition().toPoint();

    CWnd* window = QApplication::activePopupWidget() ? nullptr : CWnd::GetCapture();
    const bool captured = window;
    if (!captured) {
        const auto found = byWidget.find(receiver);
        // A disabled window leaves its clicks to the one that it stands on.
        if (found == byWidget.end() || found->second->clientWidget() != receiver || !receiver->isEnabled()) {
            if (!event->buttons()) SetCursor(0); // what the last window chose is not for this one
            return false;
        }
        window = found->second;
    }
    // So do texts and pictures; all others keep them.
    if (isPropagated(receiver, event) && (captured || !qobject_cast<QLabel*>(m_nativeReceiver))) {
        event->accept();
        return true;
    }
    requestIdle();

    QWidget* const target = window->clientWidget();
    const QPointF position = target->mapFromGlobal(event->globalPosition());
    QMouseEvent moved(event->type(), position, event->scenePosition(), event->globalPosition(),
                      event->button(), event->buttons(), event->modifiers(), event->pointingDevice());
    moved.setTimestamp(event->timestamp());

    const HWND self = window;
    const MSG message{self, number, heldFlags(event->buttons(), event->modifiers()),
                      fromQt(position.toPoint()).toParam()};
    event->accept();
    if (preTranslate(window, message) || !IsWindow(self)) return true;
    if (!captured) {
        const LPARAM hit = MAKELPARAM(HTCLIENT, static_cast<int>(number));
        if (event->type() == QEvent::MouseButtonPress) {
            const HWND top = window->GetTopLevelParent();
            if (window->SendMessage(WM_MOUSEACTIVATE, reinterpret_cast<WPARAM>(top), hit) ==
                MA_ACTIVATEANDEAT)
                return true;
        }
        if (IsWindow(self)) window->SendMessage(WM_SETCURSOR, reinterpret_cast<WPARAM>(self), hit);
    }
    if (IsWindow(self)) send(*window, message, target, captured ? &moved : event);
    event->accept();
    return true;
}

// ------------------------------------------------------------------------------------------------- keys

// Whether a text field would type, edit or move with the key. Qt's widgets say so when asked. They do not
// claim Return and Escape, which end the edit: these belong to whoever can type a letter.
static bool editsText(QObject* receiver, const QKeyEvent& event) {
    const bool isPlain = !(event.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
    const bool isEnd =
        event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter || event.key() == Qt::Key_Escape;
    QKeyEvent question =
        isPlain && isEnd ? QKeyEvent(QEvent::ShortcutOverride, Qt::Key_A, {}, "a")
                         : QKeyEvent(QEvent::ShortcutOverride, event.key(), event.modifiers(), event.text());
    question.ignore();
    receiver->event(&question);
    return question.isAccepted();
}

void WindowEvents::forgetReleasedKeys() {
    // First comes what waits: after a long command, the presses of a key that was held until then.
    QTimer::singleShot(0, this, [this] {
        keyboard.forgetAllBut(heldKeys());
        requestIdle(); // a status bar tells which lock keys are on
    });
}

// Qt does not tell when the desktop has had the keyboard for a moment, as for a key that makes it louder.
bool WindowEvents::nativeEventFilter(const QByteArray& kind, void* event, qintptr*) {
    if (bringsKeys(kind, event)) forgetReleasedKeys();
    return false;
}

// Qt asks about a key before it presses it: the answer that somebody needs it keeps shortcuts away.
bool WindowEvents::take(QObject* receiver, QEvent* event) {
    switch (event->type()) {
    case QEvent::KeyPress:
    case QEvent::KeyRelease: {
        const auto& key = static_cast<const QKeyEvent&>(*event);
        if (event->type() == QEvent::KeyRelease && key.isAutoRepeat()) return true;
        const int code = keyboard.note(key, nullptr).code;
        const bool alt = keyboard.isDown(VK_MENU) && !keyboard.isDown(VK_CONTROL);
        if (event->type() == QEvent::KeyPress) taken.push_back({alt ? WM_SYSKEYDOWN : WM_KEYDOWN, code});
        return true;
    }
    case QEvent::ShortcutOverride:
        event->accept();
        return true;
    case QEvent::Close:
        taken.push_back({WM_QUIT, 0, receiver});
        event->ignore();
        return true;
    case QEvent::FocusOut:
        if (byWidget.contains(receiver)) taken.push_back({WM_KILLFOCUS});
        return false;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        taken.push_back({mouseMessage(static_cast<const QMouseEvent&>(*event))});
        return true;
    case QEvent::MouseButtonRelease:
    case QEvent::MouseMove:
    case QEvent::Wheel:
    case QEvent::ContextMenu:
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
        return true;
    default:
        return false;
    }
}

bool WindowEvents::isTakingInput() const {
    return m_inputTakenIn >= 0 && m_inputTakenIn == QThread::currentThread()->loopLevel();
}

void WindowEvents::takeInput() {
    const QScopedValueRollback taking(m_inputTakenIn, QThread::currentThread()->loopLevel());
    QCoreApplication::processEvents(QEventLoop::X11ExcludeTimers | QEventLoop::ExcludeSocketNotifiers);
}

bool WindowEvents::key(QWidget* receiver, QKeyEvent* event) {
    if (isPropagated(receiver, event)) return false;
    const bool pressed = event->type() == QEvent::KeyPress;
    // A held key is reported as a row of releases and presses.
    if (!pressed && event->isAutoRepeat()) return true;

    CWnd* const window = CWnd::enclosing(receiver);
    // A list that completes what is typed belongs to its field.
    const QWidget* const field = receiver->window()->focusProxy();
    const auto [code, isRepeated, isForeign] = keyboard.note(*event, (field ? field : receiver)->window());
    // A key that opens a dialog, or ends one, and is held a little too long, does nothing in the next window.
    if (pressed && isForeign && !QApplication::activePopupWidget()) return true;
    if (!window || !code) return false;
    // Menus, open lists and message boxes take their keys themselves. Qt offers what a menu leaves to the
    // window.
    // A menu bar that nobody uses any more keeps the focus where no window had it before.
    const auto* const menuBar = qobject_cast<QMenuBar*>(QApplication::focusWidget());
    const bool inMenu = QApplication::activePopupWidget() || (menuBar && menuBar->activeAction());
    if (inMenu || receiver->window() != window->widget()->window()) return false;
    requestIdle();

    const bool alt = keyboard.isDown(VK_MENU) && !keyboard.isDown(VK_CONTROL);
    const UINT flags = (alt ? KF_ALTDOWN : 0) | (pressed ? 0 : KF_UP) | (isRepeated ? KF_REPEAT : 0);
    const LPARAM details = MAKELPARAM(event->count(), static_cast<int>(flags));
    const HWND self = window;
    const UINT number = pressed ? (alt ? WM_SYSKEYDOWN : WM_KEYDOWN) : (alt ? WM_SYSKEYUP : WM_KEYUP);
    const MSG message{self, number, static_cast<WPARAM>(code), details};

    const QScopedValueRollback edits(keyEditsText, pressed && editsText(receiver, *event));
    event->accept();
    if (preTranslate(window, message) || !IsWindow(self)) return true;
    // Parts of Qt's own, such as the line in a combo box, take their keys themselves.
    if (window->widget() != receiver) return false;

    // What a key types comes as a second message. The widget gets the event with the last of the two, and
    // only when neither was kept from it.
    const QString text = pressed ? event->text() : QString();
    const char32_t character = text.isEmpty() ? 0 : text.toUcs4().front();
    const bool types = character >= 0x20 ? character != 0x7F : code == VK_BACK;
    send(*window, message, receiver, types ? nullptr : event);
    const bool reachedDefault = m_reachedDefault;
    event->accept(); // the widgets around this one have been offered it already
    if (!IsWindow(self)) return true;
    if (pressed && reachedDefault && code == VK_F10 && event->modifiers() == Qt::ShiftModifier) {
        QContextMenuEvent menu(QContextMenuEvent::Keyboard, {}, {}); // Qt knows the menu key alone
        QCoreApplication::sendEvent(receiver->window()->windowHandle(), &menu);
    }
    if (!character) return true;

    const MSG typed{self, alt ? WM_SYSCHAR : WM_CHAR,
                    static_cast<unsigned char>(platform::fromUnicode(character)), details};
    if (!preTranslate(window, typed) && IsWindow(self))
        send(*window, typed, receiver, types && reachedDefault ? event : nullptr);
    event->accept();
    return true;
}
