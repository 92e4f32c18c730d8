/*
 * Sends random keys, mouse events and focus changes to four windows whose handlers misbehave at
 * random, then checks that no key and no mouse capture is left over. Each step queues the next one
 * with a zero timer, so input goes on inside the dialogs and menus that handlers open. The
 * counters stepsLeft and depth are shared by the steps and the handlers: the first ends the round,
 * the second tells how many dialogs and menus are waiting. When the steps have run out, further
 * ones close what is open until depth is back at 0.
 */
#include "platform/mfc/Exception.h"
#include "platform/windows/CmdTarget.h"
#include "platform/windows/Cursor.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Edit.h"
#include "platform/windows/Keys.h"
#include "platform/windows/Menu.h"
#include "platform/windows/Resource.h"
#include "platform/windows/tests/Modal.h"
#include "testkit/Random.h"

#include <QDialog>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWheelEvent>
#include <array>
#include <map>

namespace {

enum { question = 300 };

// Registers the dialog while globals are initialised, before a test can open it. The comma gives
// the variable its value whatever add returns.
const bool templates = (resources<DialogTemplate>().add(question, R"~(
    DIALOG "Question"
    EDITTEXT 1000; CHECKBOX "&Really", 1001; COMBOBOX 1002
    LISTVIEW 1003, LVS_REPORT
    DEFPUSHBUTTON "OK", 1; PUSHBUTTON "Cancel", 2
)~"),
                        true);

// Windows whose handlers do what handlers may do, at any time: end windows, their own too, and wait for
// dialogs and menus, in which the user goes on.
class RandomInputTest : public testing::Test, protected testkit::Random {
protected:
    struct Wild : CWnd {
        explicit Wild(RandomInputTest& test) : m_test(test) {}
        LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
            // All but those of a window that is being made, drawn or destroyed.
            const bool mayAct = message != WM_CREATE && message != WM_PAINT && message != WM_DESTROY &&
                                message != WM_NCDESTROY;
            // Taken before acting, since the action may destroy this very window. If it did, the
            // message is answered with 0 and not passed on.
            const HWND self = this;
            if (mayAct && m_test.stepsLeft > 0 && m_test.upTo(5) == 0) m_test.actInHandler();
            return IsWindow(self) ? CWnd::WindowProc(message, wParam, lParam) : 0;
        }
        RandomInputTest& m_test;
    };

    Wild& anyWindow() { return windows[static_cast<std::size_t>(upTo(static_cast<int>(windows.size())))]; }

    void createMissing() {
        for (Wild& window : windows)
            if (!IsWindow(&window))
                window.Create(nullptr, "Window", upTo(2) ? WS_OVERLAPPEDWINDOW | WS_VISIBLE : WS_VISIBLE,
                              {upTo(200), upTo(200), 300, 300}, upTo(2) ? nullptr : &windows.front(), 1);
    }

    // Does one random thing to a random window, which may be the one whose handler is running. The
    // window may also be gone, so what needs it checks exists first.
    void actInHandler() {
        Wild& window = anyWindow();
        const bool exists = IsWindow(&window);
        switch (upTo(14)) {
        case 0:
            if (exists) window.DestroyWindow();
            break;
        case 1:
            if (exists) window.SetCapture();
            break;
        case 2:
            CWnd::ReleaseCapture();
            break;
        case 3:
            if (exists) window.SetFocus();
            break;
        case 4:
            if (exists) window.EnableWindow(upTo(2));
            break;
        case 5:
            if (exists) window.ShowWindow(upTo(2) ? SW_SHOW : SW_HIDE);
            break;
        case 6:
            if (exists) window.PostMessage(WM_TIMER, 5);
            break;
        case 7:
            if (exists) window.SetTimer(1, 1);
            break;
        case 8: {
            const CWaitCursor wait;
            wasPressedMeanwhile(VK_ESCAPE);
            break;
        }
        case 9:
            takeWaitingMessage();
            break;
        case 10:
            // Leaves the handler by an exception, so the lines in WindowProc after the call are
            // skipped too.
            AfxThrowFileException("a.txt", "the disk is on fire");
        case 11: {
            // Up to four dialogs and menus wait inside one another: at depth 3 one more opens, at
            // depth 4 none.
            if (depth > 3) break;
            // Puts depth back when the scope is left, by an exception as well. A count that stayed
            // too high would keep the round from ending.
            const QScopedValueRollback deeper(depth, depth + 1);
            CDialog(question, exists ? &window : nullptr).DoModal();
            break;
        }
        case 12: {
            if (depth > 3 || !exists) break;
            CMenu menu;
            menu.CreatePopupMenu();
            for (UINT id = 1; id != 30; ++id) menu.AppendMenu(MF_STRING, id, "entry");
            const QScopedValueRollback deeper(depth, depth + 1);
            menu.TrackPopupMenu(TPM_RIGHTBUTTON, upTo(400), upTo(400), &window);
            break;
        }
        default:
            SetCursor(upTo(2) ? IDC_CROSS : 0);
        }
    }

    // Where input goes: to the menu that is open, else to the dialog, else to any window.
    QWidget* receiver() {
        // Null if the window picked does not exist at the moment, so callers check. Where no child
        // lies under the random point, the window itself is taken.
        QWidget* window = QApplication::activePopupWidget();
        if (!window) window = QApplication::activeModalWidget();
        if (!window) window = anyWindow().widget();
        if (!window) return nullptr;
        QWidget* const child = window->childAt(upTo(window->width()), upTo(window->height()));
        return child ? child : window;
    }

    void press(int place) {
        static constexpr Qt::Key keys[] = {Qt::Key_Shift, Qt::Key_Control, Qt::Key_Alt,    Qt::Key_A,
                                           Qt::Key_Tab,   Qt::Key_Return,  Qt::Key_Escape, Qt::Key_F10,
                                           Qt::Key_Down,  Qt::Key_Space,   Qt::Key_Menu,   Qt::Key_Delete};
        // A key that is down stays in the map until it is let go. Pressing place 3 twice finds
        // Key_A held the second time, which may then be sent as a repeat.
        const auto [key, isNew] = held.try_emplace(place, keys[place % std::size(keys)]);
        send(QEvent::KeyPress, place, key->second, !isNew && upTo(2));
    }
    void letGo(int place) {
        // The key leaves the map before the event is sent. Handlers may open a dialog in which
        // further steps run, and those must not release it again. A place that is not held sends
        // nothing.
        if (const auto key = held.extract(place)) send(QEvent::KeyRelease, place, key.mapped(), false);
    }
    void send(QEvent::Type type, int place, Qt::Key key, bool isRepeated) {
        QWidget* const widget = QApplication::focusWidget() ? QApplication::focusWidget() : receiver();
        if (!widget) return;
        // Shifting 0 to 7 by 25 gives any mix of Shift, Ctrl and Alt, whether or not those keys
        // are held. The scan code depends on the place alone, so press and release of a key carry
        // the same one.
        QKeyEvent event(type, key, Qt::KeyboardModifiers(upTo(8) << 25), static_cast<quint32>(200 + place), 0,
                        0, key == Qt::Key_A ? "a" : "", isRepeated);
        QApplication::sendEvent(widget, &event);
    }

    void mouse() {
        QWidget* const widget = receiver();
        if (!widget) return;
        static constexpr QEvent::Type types[] = {QEvent::MouseButtonPress, QEvent::MouseMove,
                                                 QEvent::MouseButtonRelease, QEvent::MouseButtonDblClick};
        const QEvent::Type type = types[upTo(4)];
        // Shifting 1 by 0, 1 or 2 gives the left, right or middle button. Presses and releases are
        // drawn independently, so a release may come without a press.
        const Qt::MouseButton button =
            type == QEvent::MouseMove ? Qt::NoButton : Qt::MouseButton(1 << upTo(3));
        const QPointF at(upTo(widget->width()), upTo(widget->height()));
        QMouseEvent event(type, at, widget->mapToGlobal(at), button,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : button, {});
        QApplication::sendEvent(widget, &event);
    }

    // The next step is there before this one opens a dialog that waits for it.
    void step() {
        // Once the steps are used up, each call closes the innermost popup or dialog and queues
        // another call as long as one still waits. At depth 0 the chain ends.
        if (--stepsLeft < 0) {
            QWidget* const open = QApplication::activePopupWidget() ? QApplication::activePopupWidget()
                                                                    : QApplication::activeModalWidget();
            if (open) open->close();
            if (depth) QTimer::singleShot(0, qApp, [this] { step(); });
            return;
        }
        QTimer::singleShot(0, qApp, [this] { step(); });
        // Lost windows are made anew only when no dialog or menu is waiting.
        if (!depth) createMissing();
        const int place = upTo(12);
        switch (upTo(8)) {
        case 0:
        case 1:
            return press(place);
        case 2:
        case 3:
            return letGo(place);
        case 4:
            if (QWidget* const widget = receiver()) widget->setFocus();
            return;
        case 5:
            if (QWidget* const widget = receiver()) widget->activateWindow();
            return;
        default:
            return mouse();
        }
    }

    // Wild has no default constructor, as it needs the test it belongs to.
    std::array<Wild, 4> windows{Wild(*this), Wild(*this), Wild(*this), Wild(*this)};
    std::map<int, Qt::Key> held; // by their places on the keyboard
    int depth = 0, stepsLeft = 0;
};

TEST_F(RandomInputTest, NothingStaysHeld) {
    const testkit::Messages errors;
    const int rounds = commands(20);
    for (int round = 0; round != rounds; ++round) {
        stepsLeft = 500;
        // The first step starts the chain. The loop needs both conditions: stepsLeft can be below
        // 0 while dialogs are still open, and depth can be 0 between steps.
        step();
        while (stepsLeft >= 0 || depth) QCoreApplication::processEvents();
        for (Wild& window : windows)
            if (IsWindow(&window)) window.DestroyWindow();
        gui::settle();
        CWnd window;
        window.Create(nullptr, "Last", WS_OVERLAPPEDWINDOW, {0, 0, 100, 100}, nullptr, 0);
        gui::show(window);
        // Keys still held at the end are released in a window that exists. After that, every key
        // state must read 0, toggles included.
        for (int place = 0; place != 12; ++place) letGo(place);
        gui::key(window, Qt::Key_B);
        for (int code = 0; code != 256; ++code) EXPECT_EQ(GetKeyState(code), 0) << code;
        EXPECT_EQ(CWnd::GetCapture(), nullptr);
    }
}

} // namespace
