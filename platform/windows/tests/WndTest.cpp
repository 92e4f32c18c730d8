/*
 * Drives CWnd objects that stand on Qt widgets and checks both directions: Qt events must arrive
 * as Windows messages with the right parameters, and calls on a CWnd must show in its widget. The
 * fixture makes a top window with a line edit inside, and both write what they handle into a log
 * as short text. A test sends input through the gui helpers or as QEvents of its own, then
 * compares the log. Posted events wait in Qt's queue until something takes them, and the tests of
 * long work rest on that. The end checks how controls reach their parent.
 */
#include "platform/mfc/Exception.h"
#include "platform/windows/Cursor.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/tests/Gui.h"

#include <gmock/gmock.h>

#include <QDialog>
#include <QEventLoop>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QTimer>
#include <functional>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// The number is given out at run time, so the message map and the test must both take it from
// here.
const UINT registeredMessage = RegisterWindowMessage("the test's own");

// Writes down what it gets, and passes it on or not.
class Recorder : public CWnd {
    DECLARE_MESSAGE_MAP()

public:
    std::vector<std::string> log;
    bool passesOn = true;
    std::function<void()> onTimer;

    // The text is logged before Default(), so a message stands ahead of those that its default
    // handling sets off. Without passesOn the default handling is skipped: a typed character does
    // not reach the line edit, and WM_CLOSE does not close the window.
    template <class... Arguments> void note(const char* format, Arguments... arguments) {
        CString text;
        text.Format(format, arguments...);
        log.push_back(text.GetString());
        if (passesOn) Default();
    }

    void OnLButtonDown(UINT flags, CPoint point) { note("down %u %d,%d", flags, point.x, point.y); }
    void OnLButtonUp(UINT, CPoint) { note("up"); }
    void OnLButtonDblClk(UINT, CPoint) { note("double"); }
    // A move with nothing held has flags of 0. It is neither logged nor passed on, so the tests
    // need not list it.
    void OnMouseMove(UINT flags, CPoint point) {
        if (flags) note("move %u %d,%d", flags, point.x, point.y);
    }
    // The comma runs note() first and then answers TRUE, which says that the wheel has been dealt
    // with.
    BOOL OnMouseWheel(UINT, short delta, CPoint) { return note("wheel %d", delta), TRUE; }
    void OnCaptureChanged(CWnd*) { note("capture lost"); }
    void OnKeyDown(UINT key, UINT, UINT flags) { note("key %x %x", key, flags); }
    void OnKeyUp(UINT key, UINT, UINT flags) { note("key up %x %x", key, flags); }
    void OnChar(UINT character, UINT, UINT) { note("char %x", character); }
    void OnSysKeyDown(UINT key, UINT, UINT flags) { note("sys %x %x", key, flags); }
    void OnSize(UINT, int cx, int cy) { note("size %d,%d", cx, cy); }
    void OnClose() { note("close"); }
    void OnDestroy() { note("destroy"); }
    // onTimer runs last because it may destroy the window, after which there is nothing left to
    // pass on.
    void OnTimer(UINT_PTR id) {
        note("timer %u", static_cast<UINT>(id));
        if (onTimer) onTimer();
    }
    // The sum shows that both parameters arrive and that the result finds its way back: 2 and 3
    // give 5.
    LRESULT OnRegistered(WPARAM w, LPARAM l) { return static_cast<LRESULT>(w) + l; }
    // Throws out of a command handler, for ErrorsEndAtTheMessage.
    void OnFailing() { AfxThrowFileException("a.txt", "the disk is on fire"); }
};

BEGIN_MESSAGE_MAP(Recorder, CWnd)
ON_WM_LBUTTONDOWN()
ON_WM_LBUTTONUP()
ON_WM_LBUTTONDBLCLK()
ON_WM_MOUSEMOVE()
ON_WM_MOUSEWHEEL()
ON_WM_CAPTURECHANGED()
ON_WM_KEYDOWN()
ON_WM_KEYUP()
ON_WM_CHAR()
ON_WM_SYSKEYDOWN()
ON_WM_SIZE()
ON_WM_CLOSE()
ON_WM_DESTROY()
ON_WM_TIMER()
ON_REGISTERED_MESSAGE(registeredMessage, &Recorder::OnRegistered)
ON_COMMAND(7, &Recorder::OnFailing)
END_MESSAGE_MAP()

struct LineRecorder : Recorder {
    // With a real QLineEdit behind it, a test can see whether a message had its effect on the
    // widget. The cast in text() depends on this, and on the widget still being there.
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT&) override { return new QLineEdit(parent); }
    QString text() const { return static_cast<QLineEdit*>(widget())->text(); }
};

// The rectangles are left, top, right, bottom: the window is 300 by 200 at 100,50 on the screen,
// and the line is 100 by 30 at 10,10 inside it, with the id 3. The window has to be made and shown
// before its log is cleared, or the messages of that would stand in front of what a test expects.
struct WndTest : testing::Test {
    WndTest() {
        window.Create(nullptr, "Title", WS_OVERLAPPEDWINDOW, {100, 50, 400, 250}, nullptr, 0);
        line.Create(nullptr, nullptr, WS_CHILD | WS_VISIBLE, {10, 10, 110, 40}, &window, 3);
        gui::show(window);
        window.log.clear();
        line.log.clear();
    }
    Recorder window;
    // Declared after the window, so it is destroyed first, while its parent still exists.
    LineRecorder line;
};

TEST_F(WndTest, MouseBecomesMessages) {
    // The second press of a double click comes as "double" instead of another "down". In the
    // flags, 1 is the left button and 2 the right. The right button's own press and release have
    // no handler in Recorder, so just the move between them is logged.
    gui::doubleClick(window, {20, 60});
    gui::press(window, {20, 60}, Qt::RightButton);
    gui::move(window, {30, 70});
    gui::release(window, {30, 70}, Qt::RightButton);
    EXPECT_THAT(window.log, ElementsAre("down 1 20,60", "up", "double", "up", "move 2 30,70"));

    window.log.clear();
    gui::click(line, {5, 5}); // the line ignores nothing that its parent would then get
    EXPECT_THAT(window.log, IsEmpty());

    // A disabled child lets the click through to its parent, in the parent's coordinates: 5,5 in
    // the line, which is at 10,10, becomes 15,15.
    line.EnableWindow(FALSE);
    gui::click(line, {5, 5});
    line.EnableWindow();
    EXPECT_THAT(window.log, ElementsAre("down 1 15,15", "up"));
    window.log.clear();

    // While the line has the capture, a click on the window at 50,60 is reported to the line as
    // 40,50. After the release the same click belongs to the window again. The line's log still
    // begins with its very first click, as it has not been cleared since, and the click while
    // disabled has added nothing.
    line.SetCapture();
    gui::click(window, {50, 60});
    CWnd::ReleaseCapture();
    gui::click(window, {50, 60});
    EXPECT_THAT(line.log, ElementsAre("down 1 5,5", "up", "down 1 40,50", "up", "capture lost"));
    EXPECT_THAT(window.log, ElementsAre("down 1 50,60", "up"));

    window.log.clear();
    CWnd plain; // passes everything on, and Qt would look around it for somebody who wants it
    plain.Create(nullptr, nullptr, WS_CHILD | WS_VISIBLE, {10, 100, 110, 140}, &window, 4);
    // With the capture on a child that has no handlers, the drag must end there and not climb to
    // the parent, whose log stays empty.
    plain.SetCapture();
    gui::drag(plain, {5, 5}, {9, 9});
    CWnd::ReleaseCapture();
    EXPECT_THAT(window.log, IsEmpty());
}

TEST_F(WndTest, AWindowsCursorEndsAtItsEdge) {
    // A plain Qt widget without a CWnd. Mouse tracking lets it get moves with no button held.
    QWidget other(window.widget()); // such as a menu bar
    other.setGeometry(200, 100, 50, 50);
    other.setMouseTracking(true);
    other.show();
    gui::move(window, {20, 100});
    const CWaitCursor wait; // the work may stop to ask something
    SetCursor(IDC_CROSS);
    EXPECT_TRUE(QGuiApplication::overrideCursor());
    // 210,110 lies within the other widget, which covers 200 to 249 by 100 to 149, while 20,100
    // was over the window itself. The cursor set for the window must not stay on beyond it, even
    // though the wait object is still alive.
    gui::move(window, {210, 110});
    EXPECT_FALSE(QGuiApplication::overrideCursor());
}

TEST_F(WndTest, HeldKeysRepeatWithoutReleases) {
    QWidget* receiver = window.widget();
    // Takes receiver by reference, so assigning to it later redirects the events. The window gets
    // no text with the key, and the field gets the "r" that a line edit would insert.
    const auto send = [&](QEvent::Type type, bool repeated) {
        constexpr quint32 place = 114;
        QKeyEvent event(type, Qt::Key_R, {}, place, 0, 0, receiver == window.widget() ? "" : "r", repeated);
        QApplication::sendEvent(receiver, &event);
    };
    send(QEvent::KeyPress, false);
    EXPECT_LT(GetKeyState('R'), 0);
    // Qt reports a held key as pairs of release and press, both marked as repeated. Windows knows
    // only further presses, so the two pairs become two lines with 4000, the bit for a key that
    // was already down. The one real release carries c000, which is that bit and 8000 for going
    // up.
    for (int i = 0; i != 2; ++i) {
        send(QEvent::KeyRelease, true);
        send(QEvent::KeyPress, true);
    }
    send(QEvent::KeyRelease, false);
    EXPECT_EQ(GetKeyState('R'), 0);
    EXPECT_THAT(window.log, ElementsAre("key 52 0", "key 52 4000", "key 52 4000", "key up 52 c000"));

    // A key that opens a dialog does nothing there while it is held. Its release may never come.
    window.log.clear();
    // The press goes to the window, and the dialog opens before any release. The repeat that then
    // reaches the field must insert nothing; after a release, a new press types "r" as usual.
    send(QEvent::KeyPress, false);
    QDialog dialog(window.widget());
    QLineEdit field(&dialog);
    dialog.setModal(true);
    dialog.show();
    gui::settle();
    receiver = &field;
    send(QEvent::KeyPress, true);
    EXPECT_EQ(field.text(), "");
    send(QEvent::KeyRelease, false);
    send(QEvent::KeyPress, false);
    EXPECT_EQ(field.text(), "r");
    dialog.hide();
    gui::show(window);
    receiver = window.widget();
    // The press in the field had no release either. Still, this one counts as a first press for
    // the window, with flags of 0.
    send(QEvent::KeyPress, false);
    EXPECT_THAT(window.log, ElementsAre("key 52 0", "key 52 0"));
    // What has waited until a window gets the keys is older than that.
    Q_EMIT qApp->focusWindowChanged(nullptr);
    // Qt calls this press a new one too, but the key has been down since the press before it, so
    // it comes with 4000.
    send(QEvent::KeyPress, false);
    EXPECT_EQ(window.log.back(), "key 52 4000");
}

TEST_F(WndTest, TheLeftAltKeyIsToldFromTheRight) {
    const auto send = [&](QEvent::Type type, Qt::Key key, quint32 place) {
        QKeyEvent event(type, key, Qt::AltModifier, place, 0, 0);
        QApplication::sendEvent(window.widget(), &event);
    };
    // Place 64 is the left Alt key and 108 the right one. VK_MENU goes down for both, VK_LMENU
    // just for 64. The release may name another key than the press did, and must lift the Alt key
    // all the same.
    for (const quint32 place : {64u, 108u})
        for (const Qt::Key released : {Qt::Key_Alt, Qt::Key_Meta}) { // which it is beside Shift
            send(QEvent::KeyPress, Qt::Key_Alt, place);
            EXPECT_LT(GetAsyncKeyState(VK_MENU), 0);
            EXPECT_EQ(GetAsyncKeyState(VK_LMENU) < 0, place == 64);
            send(QEvent::KeyRelease, released, place);
            EXPECT_EQ(GetAsyncKeyState(VK_LMENU), 0);
        }
}

TEST_F(WndTest, LongWorkSeesItsKeyAndDropsOtherInput) {
    // The events are posted, not sent, so they lie in the queue as input does while a program is
    // busy. The queue owns and deletes them, hence the new.
    const auto wait = [&](QEvent* event) { QCoreApplication::postEvent(window.widget(), event); };
    wait(new QMouseEvent(QEvent::MouseButtonPress, {20, 60}, {20, 60}, {20, 60}, Qt::LeftButton,
                         Qt::LeftButton, {}));
    wait(new QKeyEvent(QEvent::KeyPress, Qt::Key_Escape, {}));
    wait(new QKeyEvent(QEvent::KeyPress, Qt::Key_Shift, Qt::ShiftModifier));
    wait(new QCloseEvent);
    // Timers are not input. They have to survive the search for the key and arrive once the work
    // is done.
    window.PostMessage(WM_TIMER, 5);
    window.SetTimer(6, 0);
    // Finding the key uses it up: the second question is answered with false. Shift has gone from
    // the queue as well, yet its state is kept and GetAsyncKeyState knows of it.
    EXPECT_TRUE(wasPressedMeanwhile(VK_ESCAPE));
    EXPECT_FALSE(wasPressedMeanwhile(VK_ESCAPE));
    EXPECT_LT(GetAsyncKeyState(VK_SHIFT), 0);
    EXPECT_THAT(window.log, IsEmpty());
    gui::settle(); // the work is done
    window.KillTimer(6);
    // A superset, because a timer with an interval of 0 may fire more than once before it is
    // killed.
    EXPECT_THAT(window.log, testing::IsSupersetOf({"timer 5", "timer 6"}));
    EXPECT_THAT(window.log, Not(testing::Contains(HasSubstr("down"))));
    // The waiting close was dropped with the other input, or the window would be gone by now.
    EXPECT_TRUE(window.IsWindowVisible());
}

TEST_F(WndTest, LongWorkIsToldItsInputInTurn) {
    const auto wait = [&](QEvent* event) { QCoreApplication::postEvent(window.widget(), event); };
    const auto click = [&](Qt::MouseButton button) {
        wait(new QMouseEvent(QEvent::MouseButtonPress, {20, 60}, {20, 60}, {20, 60}, button, button, {}));
    };
    EXPECT_EQ(takeWaitingMessage(), 0u);
    // What the work has not asked for is not left to the next.
    click(Qt::LeftButton);
    click(Qt::MiddleButton);
    // The work takes the left press and stops asking, with the middle one still waiting. After an
    // ordinary key, the next work must find 0, which means that nothing waits, and not that old
    // press.
    EXPECT_EQ(takeWaitingMessage(), WM_LBUTTONDOWN);
    gui::key(window, Qt::Key_B);
    EXPECT_EQ(takeWaitingMessage(), 0u);
    window.log.clear();

    click(Qt::MiddleButton);
    wait(new QKeyEvent(QEvent::KeyPress, Qt::Key_A, {}, "a"));
    wait(new QFocusEvent(QEvent::FocusOut));
    wait(new QCloseEvent);
    // The messages come in the order in which they were posted. Losing the focus is told as
    // WM_KILLFOCUS and the close as WM_QUIT, and 0 ends the row.
    for (const UINT message : {WM_MBUTTONDOWN, WM_KEYDOWN, WM_KILLFOCUS, WM_QUIT, 0u})
        EXPECT_EQ(takeWaitingMessage(), message);
    // What the work was told does not reach the window's handlers a second time. The close is
    // different: the window stays while the work goes on, and closes when the event loop runs
    // again.
    EXPECT_THAT(window.log, Not(testing::Contains(HasSubstr("down"))));
    EXPECT_TRUE(window.IsWindowVisible());
    // The work is done.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window.IsWindowVisible(); }));
}

TEST_F(WndTest, KeysHaveTheirVirtualCodes) {
    // The expected text is the first line logged, with the virtual key code and the flags in hex.
    // A slash with Shift at place 16 is the key 37, a "7", because its place decides, while the
    // slash of the number pad is 6f. Alt alone makes D a "sys" key with the Alt bit 2000; with
    // Ctrl beside it, D is an ordinary key with flags of 0.
    const struct {
        int key;
        Qt::KeyboardModifiers modifiers;
        // The native scan code of the event, which tells keys apart when the sign on them does
        // not.
        quint32 place;
        // Empty when neither the press nor the release may be logged.
        const char* expected;
    } cases[] = {
        {Qt::Key_7, Qt::KeypadModifier, 0, "key 67 0"},
        {Qt::Key_Home, Qt::KeypadModifier, 0, "key 24 0"},
        {Qt::Key_Slash, Qt::KeypadModifier, 0, "key 6f 0"},
        {Qt::Key_Slash, Qt::ShiftModifier, 16, "key 37 0"},
        {Qt::Key_Dollar, {}, 35, ""},             // beside the French Enter
        {Qt::Key_Apostrophe, {}, 24, "key de 0"}, // a sign where others have Q
        {0x422, {}, 57, "key 4e 0"},              // a Russian letter
        {Qt::Key_Semicolon, {}, 24, "key 51 0"},  // a sign among Greek letters
        {Qt::Key_Q, {}, 38, "key 51 0"},
        {Qt::Key_Comma, {}, 58, "key bc 0"},
        {0, Qt::AltModifier | Qt::ControlModifier, 86, "key 6b 0"}, // plus of the number pad, as X11 sends it
        {0, Qt::AltModifier | Qt::ControlModifier, 82, "key 6d 0"},
        {Qt::Key_F11, {}, 0, "key 7a 0"},
        {Qt::Key_Underscore, {}, 0, "key bd 0"},
        {Qt::Key_D, Qt::AltModifier, 0, "sys 44 2000"},
        {Qt::Key_D, Qt::AltModifier | Qt::ControlModifier, 0, "key 44 0"},
        {Qt::Key_Shift, Qt::ShiftModifier, 0, "key 10 0"},
    };
    for (const auto& test : cases) {
        window.log.clear();
        QKeyEvent pressed(QEvent::KeyPress, test.key, test.modifiers, test.place, 0, 0);
        QKeyEvent released(QEvent::KeyRelease, test.key, test.modifiers, test.place, 0, 0);
        QApplication::sendEvent(window.widget(), &pressed);
        // The release keeps a key from being held into the next case. Two cases in a row expect
        // the key 51, and the second would otherwise come with 4000.
        QApplication::sendEvent(window.widget(), &released);
        EXPECT_EQ(window.log.empty() ? "" : window.log.front(), test.expected);
    }
}

TEST_F(WndTest, HandlersDecideWhatAWidgetGets) {
    // The byte E9 is é in Windows-1252. It has to arrive as one character message, and to come
    // back as the same byte from the Unicode text of the widget.
    gui::type(line, "a\xE9"); // e with an acute accent
    EXPECT_THAT(line.log, testing::Contains("char e9"));
    EXPECT_EQ(fromQt(line.text()), "a\xE9");
    // Now the handlers keep the messages to themselves, so neither the "b" nor the backspace
    // changes the text.
    line.passesOn = false;
    gui::type(line, "b");
    gui::key(line, Qt::Key_Backspace);
    EXPECT_EQ(fromQt(line.text()), "a\xE9");
    line.passesOn = true;
    gui::key(line, Qt::Key_Backspace);
    EXPECT_EQ(fromQt(line.text()), "a");
}

TEST_F(WndTest, ObjectAndWidgetFindEachOtherSafely) {
    const HWND handle = line.GetSafeHwnd();
    EXPECT_EQ(window.GetDlgItem(3), &line);
    // One timer message is posted and one timer is running when the widget dies. Neither may reach
    // the object afterwards.
    line.PostMessage(WM_TIMER, 5);
    line.SetTimer(6, 0);
    delete line.widget(); // as Qt does with what is inside a widget
    gui::settle();
    // The old handle leads to no object any more, and calls on the object without a window do
    // nothing or answer FALSE.
    EXPECT_EQ(CWnd::FromHandle(handle), nullptr);
    EXPECT_EQ(window.GetDlgItem(3), nullptr);
    EXPECT_THAT(line.log, Not(testing::Contains(HasSubstr("timer"))));
    line.SetWindowText("nobody listens");
    EXPECT_FALSE(line.DestroyWindow());

    // The object can have another window, and takes it along when it goes.
    QPointer<QWidget> second;
    {
        LineRecorder temporary;
        // Without WS_VISIBLE the child starts hidden.
        ASSERT_TRUE(temporary.Create(nullptr, nullptr, WS_CHILD, {}, &window, 4));
        second = temporary.widget();
        EXPECT_FALSE(second->isVisible());
    }
    // The widget may be deleted a turn of the event loop later than its object, so the pointer is
    // looked at after that.
    gui::settle();
    EXPECT_FALSE(second);

    window.DestroyWindow();
    EXPECT_EQ(window.GetSafeHwnd(), nullptr);
    EXPECT_EQ(window.log.back(), "destroy");
}

TEST_F(WndTest, AWindowMayDieInItsOwnHandler) {
    window.onTimer = [&] { window.DestroyWindow(); };
    window.SetTimer(1, 0);
    // Destroying the window takes the line along, so the line's lost handle shows that it is done.
    // The timer would fire again and again with its interval of 0, but the log must hold it just
    // once.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !line.GetSafeHwnd(); }));
    EXPECT_THAT(window.log, ElementsAre("timer 1", "destroy"));
}

// A handler that waits for a dialog is still in the middle of the widget's event when the dialog ends the
// window.
TEST_F(WndTest, AWidgetOutlivesItsEvent) {
    struct Asking : CWnd {
        QPointer<QWidget> inEvent;
        LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
            if (message != WM_LBUTTONDOWN) return CWnd::WindowProc(message, wParam, lParam);
            inEvent = widget();
            QEventLoop dialog;
            // The inner loop stands for the dialog. The window is destroyed in one turn and the
            // loop ends in a later one, which leaves time for a deletion that was put off. The
            // widget must outlast even that, as its mouse event is still on the stack.
            QTimer::singleShot(0, &dialog, [&] {
                DestroyWindow();
                QTimer::singleShot(0, &dialog, &QEventLoop::quit);
            });
            dialog.exec();
            EXPECT_TRUE(inEvent);
            return 0;
        }
    } asking;
    asking.Create(nullptr, nullptr, WS_CHILD | WS_VISIBLE, {10, 100, 110, 140}, &window, 4);
    gui::click(asking, {5, 5});
    // The click is over now, and the widget may go.
    gui::settle();
    EXPECT_FALSE(asking.inEvent);
}

TEST_F(WndTest, ClosingAsksTheWindow) {
    // WM_CLOSE closes nothing by itself. Its default handling does, and the handler withholds that
    // the first time.
    window.passesOn = false;
    window.widget()->close();
    EXPECT_TRUE(window.IsWindowVisible());
    window.passesOn = true;
    window.widget()->close();
    EXPECT_FALSE(IsWindow(&window));
}

TEST_F(WndTest, ErrorsEndAtTheMessage) {
    testkit::Messages boxes;
    // The exception must not leave SendMessage: it becomes one message box and a result of 0. The
    // next message is handled as usual.
    EXPECT_EQ(window.SendMessage(WM_COMMAND, 7), 0);
    ASSERT_EQ(boxes.texts.size(), 1u);
    EXPECT_THAT(boxes.texts[0], HasSubstr("the disk is on fire"));
    EXPECT_EQ(window.SendMessage(registeredMessage, 2, 3), 5);
}

TEST_F(WndTest, TextAndPlace) {
    CString text;
    window.SetWindowText("caf\xE9 \x80");
    window.GetWindowText(text);
    EXPECT_EQ(text, "caf\xE9 \x80");
    EXPECT_EQ(window.widget()->windowTitle(), QString::fromUtf8("café €"));
    // Room for three characters and the closing null, so the text is cut to "caf".
    char cut[4];
    EXPECT_EQ(window.GetWindowText(cut, sizeof cut), 3);
    EXPECT_STREQ(cut, "caf");

    // The name mixes encodings: FC is ü in Windows-1252, and the later pairs are UTF-8. The title
    // must show both properly and still give back the same bytes. The d is written as 64 because a
    // plain d after B3 would be read as one more hex digit.
    const char* const fromDisk = "T\xFCr, \xC5\x82\xC3\xB3\x64\xC5\xBA.lv2";
    window.SetWindowText(fromDisk);
    window.GetWindowText(text);
    EXPECT_EQ(text, fromDisk);
    EXPECT_EQ(window.widget()->windowTitle(), QString::fromUtf8("Tür, łódź.lv2"));

    CRect place;
    window.GetWindowRect(place);
    EXPECT_EQ(place, CRect(100, 50, 400, 250));
    line.GetWindowRect(place);
    // The line's place comes in screen coordinates. Taken relative to the window, it is the
    // rectangle it was created with.
    window.ScreenToClient(place);
    EXPECT_EQ(place, CRect(10, 10, 110, 40));
    window.log.clear();
    window.MoveWindow(CRect(0, 0, 200, 100));
    EXPECT_THAT(window.log, ElementsAre("size 200,100"));
}

// A control that lets its parent know, or answers for itself.
class Switch : public CWnd {
    DECLARE_MESSAGE_MAP()

public:
    // What the reflected handler answers: TRUE keeps the click from the parent.
    bool keeps = false;
    int heard = 0;

    using CWnd::sendCommand;
    using CWnd::sendNotify;
    // Counts first, so a click that is kept has been heard too.
    BOOL OnOwnClick() { return ++heard, keeps; }
    // A push button counts as a command in UpdateDialogControls, unlike the plain CWnd in the
    // test.
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT&) override { return new QPushButton(parent); }
};
BEGIN_MESSAGE_MAP(Switch, CWnd)
ON_CONTROL_REFLECT_EX(BN_CLICKED, &Switch::OnOwnClick)
END_MESSAGE_MAP()

class Panel : public CWnd {
    DECLARE_MESSAGE_MAP()

public:
    std::vector<UINT> clicks;

    void OnClick(UINT id) { clicks.push_back(id); }
    // Twice the id, so the result shows that the header names its sender: 10 gives 20.
    void OnNotice(NMHDR* header, LRESULT* result) { *result = static_cast<LRESULT>(header->idFrom) * 2; }
    // Disables 12 and enables the others in its range.
    void OnUpdate(CCmdUI* ui) { ui->Enable(ui->m_nID != 12); }
};
BEGIN_MESSAGE_MAP(Panel, CWnd)
ON_CONTROL_RANGE(BN_CLICKED, 10, 12, &Panel::OnClick)
ON_COMMAND_RANGE(10, 12, &Panel::OnClick)
ON_UPDATE_COMMAND_UI_RANGE(10, 12, &Panel::OnUpdate)
ON_NOTIFY(0u - 12, 10, &Panel::OnNotice)
END_MESSAGE_MAP()

TEST_F(WndTest, AMinimizedWindowComesBackAsLargeAsItWas) {
    // Restoring from minimized has to lead back to the state before it, maximized or normal, with
    // the same geometry. Restoring a window that is maximized, as at the end, makes it normal.
    for (const int show : {SW_SHOWMAXIMIZED, SW_SHOWNORMAL}) {
        window.ShowWindow(show);
        gui::settle();
        const QRect place = window.widget()->geometry();
        window.ShowWindow(SW_MINIMIZE);
        gui::settle();
        EXPECT_TRUE(window.IsIconic());
        window.ShowWindow(SW_RESTORE);
        gui::settle();
        EXPECT_FALSE(window.IsIconic());
        EXPECT_EQ(window.IsZoomed(), show == SW_SHOWMAXIMIZED);
        EXPECT_EQ(window.widget()->geometry(), place);
    }
    window.ShowWindow(SW_SHOWMAXIMIZED);
    window.ShowWindow(SW_RESTORE);
    EXPECT_FALSE(window.IsZoomed());
}

TEST(MessageMapTest, ControlsTellTheirParent) {
    Panel panel;
    Switch first, last, other;
    CWnd field;
    panel.Create(nullptr, nullptr, 0, {0, 0, 9, 9}, nullptr, 0);
    first.Create(nullptr, nullptr, WS_CHILD, {}, &panel, 10);
    last.Create(nullptr, nullptr, WS_CHILD, {}, &panel, 12);
    other.Create(nullptr, nullptr, WS_CHILD, {}, &panel, 13);
    field.Create(nullptr, nullptr, WS_CHILD, {}, &panel, 14);

    // All three switches hear their own click, but the panel notes just the 10: the switch 12
    // keeps its click, and 13 is outside the panel's range.
    first.sendCommand(BN_CLICKED);
    last.keeps = true;
    last.sendCommand(BN_CLICKED);
    other.sendCommand(BN_CLICKED);
    EXPECT_THAT(panel.clicks, ElementsAre(10u));
    EXPECT_EQ(first.heard + last.heard + other.heard, 3);

    NMHDR header;
    EXPECT_EQ(first.sendNotify(header, -12), 20);
    // The panel has no entry for the code -13, so the result stays 0.
    EXPECT_EQ(first.sendNotify(header, -13), 0);

    CWnd frame;
    // TRUE also disables commands that have no handler, which is the case for 13.
    panel.UpdateDialogControls(&frame, TRUE);
    EXPECT_TRUE(first.IsWindowEnabled());
    EXPECT_FALSE(last.IsWindowEnabled());
    EXPECT_FALSE(other.IsWindowEnabled()); // nobody handles it
    EXPECT_TRUE(field.IsWindowEnabled());  // nor this, but it is no command

    // 11 has no control here and goes through as a command. 12 is asked about first and refused by
    // OnUpdate, so the list grows by 11 alone.
    panel.SendMessage(WM_COMMAND, 11);
    panel.SendMessage(WM_COMMAND, 12); // disabled meanwhile, as its update says
    EXPECT_THAT(panel.clicks, ElementsAre(10u, 11u));
}

} // namespace
