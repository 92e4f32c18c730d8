/*
 * Drives the editor with simulated keys, clicks and menu choices and checks what comes of it in
 * modes, texts, history and output; some tests call the classes directly instead. Probe stands in
 * for a command and counts its runs, while Change stands in for a step and writes its undoing and
 * its destruction to a log. Numbers from freeEvent on give probes a place where nothing else
 * answers. The output window is one object for the whole program, so tests that look at its rows
 * clear it first.
 */
#include "bedrock/System.h"
#include "kavro/framework/CommandsMgr.h"
#include "kavro/framework/CursorTable.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/PopupMenu.h"
#include "kavro/framework/tests/Editor.h"
#include "platform/windows/Keys.h"

#include <gmock/gmock.h>

#include <QClipboard>
#include <QComboBox>
#include <QLabel>
#include <chrono>
#include <functional>
#include <utility>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

constexpr unsigned freeEvent = KV_EVENT_LAST_KEY + 1; // nothing is bound to it or to those behind it

// A command that does what a test wants.
class Probe : public KV_Command {
public:
    explicit Probe(std::function<KV_CommandResult()> act = [] { return KV_DONE; }) : m_act(std::move(act)) {
        m_name = "Probe";
    }
    bool canExecute() override { return isEnabled; }
    KV_CommandResult execute(KV_CommandParams* params) override {
        received = *params;
        // Counted before the action, so that a run that throws counts too.
        ++runs;
        return m_act();
    }
    bool keepsUndoHistory() const override { return keepsHistory; }

    KV_CommandParams received;
    int runs = 0;
    bool isEnabled = true, keepsHistory = true;

private:
    std::function<KV_CommandResult()> m_act;
};

// Logs its name when undone and '~' when destroyed: "j~" is a step taken back, a lone "~" one that
// was dropped without being undone.
class Change : public KV_UndoOperation {
public:
    Change(std::string& log, char name) : m_log(log), m_name(name) {}
    void undo() override {
        m_log += m_name;
        destroy();
    }
    void destroy() override {
        // Has to come before the call of the base, which deletes this object and with it the
        // reference to the log.
        m_log += '~';
        KV_UndoOperation::destroy();
    }

private:
    std::string& m_log;
    char m_name;
};

// Does nothing when entered or left; it is only there to hold items and to have a parent.
class TestMode : public KV_Mode {
public:
    void enter() override {}
    void leave() override {}
};

} // namespace

class CommandsTest : public EditorTest {};

TEST_F(CommandsTest, KeysAndMenusSwitchBetweenTheModes) {
    modes().setMainMode(modes().getMainMode());
    const struct {
        Qt::Key key;
        const char *menu, *name;
    } cases[] = {{Qt::Key_F5, "Object", "Object Mode"},
                 {Qt::Key_F4, "Polygon", "Polygon Mode"},
                 {Qt::Key_F12, "Grid", "Grid Mode"},
                 {Qt::Key_F3, "Build", "Build Mode"}};
    for (const auto& test : cases) {
        gui::key(view(), test.key);
        EXPECT_EQ(modeName(), test.name);
    }
    // The first loop ends in Build Mode and this one begins with Object, so each choice has to
    // switch to another mode than the one before.
    for (const auto& test : cases) {
        EXPECT_TRUE(gui::choose(frame(), {"Modes", test.menu}));
        EXPECT_EQ(modeName(), test.name);
    }
    // From within the flight of the camera too, which ends.
    QTest::keyPress(view().widget(), Qt::Key_Space);
    EXPECT_EQ(modeName(), "CameraMoveMode");
    gui::key(view(), Qt::Key_F5);
    EXPECT_EQ(modeName(), "Object Mode");
    EXPECT_FALSE(modes().isSubModeActive());
    // The key is let go only now, when the flight it began has already ended.
    QTest::keyRelease(view().widget(), Qt::Key_Space);
    gui::key(view(), Qt::Key_F3);
}

TEST_F(CommandsTest, TheStatusBarTellsTheNextStep) {
    // Only the first pair names its type; the braces behind it take it over.
    for (const auto& [key, step] :
         {std::pair(Qt::Key_F5, "select"), {Qt::Key_F12, "grid"}, {Qt::Key_F3, "corners"}}) {
        gui::key(view(), key);
        EXPECT_THAT(statusText(), AllOf(HasSubstr(step), HasSubstr("Space"), HasSubstr("middle")));
    }
    QTest::keyPress(view().widget(), Qt::Key_Space);
    EXPECT_THAT(statusText(), HasSubstr("W, A, S and D"));
    QTest::keyRelease(view().widget(), Qt::Key_Space);
    EXPECT_THAT(statusText(), HasSubstr("corners"));

    // What a tool counts goes before, what a menu says stays until the menu closes.
    frame().pushStatusText("3 m", true);
    // Equality, not a substring: the pushed text takes the whole line, and the hint of the mode is
    // gone meanwhile.
    EXPECT_EQ(statusText(), "3 m");
    frame().SendMessage(WM_MENUSELECT, ID_FILE_SAVE);
    EXPECT_EQ(statusText(), "Save the level");
    frame().SendMessage(WM_MENUSELECT, KV_CommandsMgr::instance().findIdByName("KV_UndoCommand"));
    EXPECT_EQ(statusText(), "") << "it has no help";
    // This stands for the menu being closed. The pushed text was only covered by the help and
    // comes back, until popStatusText gives the line to the hint of the mode again.
    frame().SendMessage(WM_MENUSELECT, 0);
    EXPECT_EQ(statusText(), "3 m");
    frame().popStatusText();
    EXPECT_THAT(statusText(), HasSubstr("corners"));

    EXPECT_TRUE(gui::choose(frame(), {"&File", "&Close"}));
    EXPECT_THAT(statusText(), HasSubstr("Ctrl+N"));
}

TEST_F(CommandsTest, TheToolbarNamesTheModeAndChoosesHowSurfacesAreDrawn) {
    auto* const list = frame().widget()->findChild<QComboBox*>();
    ASSERT_TRUE(list && list->isEnabled());
    // Walks to a row with the arrow keys, as a user would: from row 3 to row 1 `steps` is -2,
    // which makes two presses of Up. The rows stand in the order of the RM_ values, so a mode
    // serves as an index. The list needs the focus for the keys, and the view gets it back.
    const auto choose = [&](int mode) {
        list->setFocus();
        for (int steps = mode - list->currentIndex(); steps != 0; steps += steps < 0 ? 1 : -1)
            QTest::keyClick(list, steps > 0 ? Qt::Key_Down : Qt::Key_Up);
        view().SetFocus();
        gui::settle();
    };
    for (const int mode : {RM_LIGHTMAP_ONLY, RM_DIFFUSE_LIGHTMAP}) {
        choose(mode);
        EXPECT_EQ(document()->getPreferences()->getRenderingMode(), mode);
        EXPECT_EQ(list->currentIndex(), mode);
    }
    // Emptied so that rows found below can only come from the choice that is refused.
    KV_OutputWindowController::instance().clear();
    choose(RM_LIGHT_LAYER_ONLY);
    // The refused choice leaves the mode that the loop has set last, and the list must go back to
    // it too instead of showing what was asked for.
    EXPECT_EQ(document()->getPreferences()->getRenderingMode(), RM_DIFFUSE_LIGHTMAP);
    EXPECT_TRUE(KV_OutputWindowController::instance().hasRows()) << "there is no such layer";
    EXPECT_EQ(list->currentIndex(), RM_DIFFUSE_LIGHTMAP);

    // Tools have names for the menus, not for the label.
    const auto isShown = [](const char* name) {
        for (const QLabel* label : frame().widget()->findChildren<QLabel*>())
            if (label->text() == name) return true;
        return false;
    };
    gui::key(view(), Qt::Key_F5);
    EXPECT_TRUE(isShown("Object Mode"));
    QTest::keyPress(view().widget(), Qt::Key_Space);
    // The flight is a mode of its own, named "CameraMoveMode", but the label keeps the main mode
    // below it.
    EXPECT_TRUE(isShown("Object Mode"));
    QTest::keyRelease(view().widget(), Qt::Key_Space);
    EXPECT_TRUE(isShown("Object Mode"));
}

TEST_F(CommandsTest, TheMenuViewShowsAndHidesWhatStandsAroundTheView) {
    // Finds a window by its exact title among all widgets of the program, and counts it only while
    // it is visible.
    const auto isShown = [](const char* title) {
        for (const QWidget* window : QApplication::allWidgets())
            if (window->isVisible() && window->windowTitle() == title) return true;
        return false;
    };
    const struct {
        const char *entry, *title;
    } cases[] = {
        {"&Output Window", "Output"}, {"&Toolbar", "State"}, {"&Display Filter", "Show objects of type"}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.entry);
        const bool before = isShown(test.title);
        // The first choice flips the state and the second restores it. So it does not matter what
        // was visible at the start, and the window is left as it was found.
        for (const bool shown : {!before, before}) {
            EXPECT_TRUE(gui::choose(frame(), {"View", test.entry}));
            EXPECT_EQ(isShown(test.title), shown);
        }
    }
}

TEST_F(CommandsTest, AnIdIsLookedForInTheModeAndThoseAboveIt) {
    TestMode above, below;
    below.setParent(&above);
    auto* const first = new Probe;
    auto* const second = new Probe;
    above.addItem(new KV_CommandItem(freeEvent, first), "", KV_SCENE_VIEW);
    above.addItem(new KV_CommandItem(freeEvent + 1, first), "", KV_SCENE_VIEW);
    below.addItem(new KV_CommandItem(freeEvent + 1, second), "", KV_SCENE_VIEW);
    // This number stands only in the parent, so the search has to go up to it.
    EXPECT_EQ(below.findItem(freeEvent, false)->getCommand(), first);
    EXPECT_EQ(below.findItem(freeEvent, true), nullptr) << "only main modes pass on what a menu asks";
    // Both modes have this number, and the nearer one wins.
    EXPECT_EQ(below.findItem(freeEvent + 1, false)->getCommand(), second);
    EXPECT_EQ(below.findItem(freeEvent + 2, false), nullptr);

    // A second item for an id gives its key and its views to the first.
    below.addItem(new KV_KeyCommandItem(second, 'K', FVIRTKEY), "", KV_MATERIAL_VIEW);
    KV_KeyBinding binding;
    // The key item was given a command and no number, yet its key is found here, because the same
    // command already stands under freeEvent + 1.
    ASSERT_TRUE(below.findItem(freeEvent + 1, false)->getKeyBinding(binding));
    EXPECT_EQ(binding.key, 'K');
    // The views are joined as a mask, 1 | 4 = 5, and not replaced by those of the second item.
    EXPECT_EQ(binding.views, KV_SCENE_VIEW | KV_MATERIAL_VIEW);
}

TEST_F(CommandsTest, ResultsReachTheDocument) {
    const unsigned id = freeEvent + 3;
    KV_Mode& mode = *modes().getMainMode();
    KV_CommandResult result = KV_DONE;
    // Holds `result` by reference, so each assignment below changes what the next run answers.
    auto* const probe = new Probe([&] { return result; });
    mode.addItem(new KV_CommandItem(id, probe), "", KV_SCENE_VIEW);
    // Static, because records still in the history of the document when the test ends write to the
    // log when they are destroyed later.
    static std::string log;
    log.clear();
    // Gives the history something to lose; whether it is empty tells below if a command has
    // cleared it.
    document()->getUndoStack()->push(R_new<Change>(log, 'a'));

    EXPECT_EQ(modes().executeCommand(id, nullptr), KV_DONE);
    EXPECT_FALSE(document()->IsModified());
    result = KV_DOCUMENT_CHANGED;
    modes().executeCommand(id, nullptr);
    EXPECT_TRUE(document()->IsModified());
    EXPECT_TRUE(document()->isAutosavePending());
    EXPECT_FALSE(document()->getUndoStack()->isEmpty());
    // The command still reports a change, but now says that older steps cannot be kept, and the
    // whole history goes.
    probe->keepsHistory = false;
    modes().executeCommand(id, nullptr);
    EXPECT_TRUE(document()->getUndoStack()->isEmpty());
    probe->isEnabled = false;
    EXPECT_EQ(modes().executeCommand(id, nullptr), KV_NOT_EXECUTED);
    // One run with KV_DONE and two with a change; the disabled command was turned away before
    // execute.
    EXPECT_EQ(probe->runs, 3);

    // What a command was in the middle of when it failed stays one step, and the next begins its own.
    probe->isEnabled = probe->keepsHistory = true;
    // The return type has to be written out: a body that only throws would give void, which does
    // not fit the function a probe takes.
    auto* const failing = new Probe([&]() -> KV_CommandResult {
        const KV_UndoScope step(document()->getUndoStack(), nullptr);
        document()->getUndoStack()->push(R_new<Change>(log, 'b'));
        throw 1;
    });
    mode.addItem(new KV_CommandItem(id + 1, failing), "", KV_SCENE_VIEW);
    // The flag is still set from the runs before, and would hide whether the failing command sets
    // it.
    document()->SetModifiedFlag(FALSE);
    EXPECT_THROW(modes().executeCommand(id + 1, nullptr), int);
    EXPECT_TRUE(document()->IsModified()) << "what it has done until then would go without a question";
    EXPECT_EQ(document()->getUndoStack()->getMacroDepth(), 0);
    document()->getUndoStack()->push(R_new<Change>(log, 'c'));
    // The scope closed its macro while the exception passed through, so 'b' is one step and 'c'
    // the second. With the macro left open, 'c' would be counted into it and the count would stay
    // 0.
    EXPECT_EQ(document()->getUndoStack()->getStepCount(), 2);
}

// The desktop gives the focus before the click. Until then the view does not follow the mouse.
TEST_F(CommandsTest, AClickThatBringsTheViewToTheFrontDoesNothingElse) {
    gui::key(view(), Qt::Key_F12);
    auto* const click = new Probe;
    // From here on, a press of the left button that the view hands on to the mode shows in
    // click->runs.
    modes().getMainMode()->addItem(new KV_CommandItem(KV_EVENT_LEFT_DOWN, click), "", KV_SCENE_VIEW);
    (void)picture();
    // Two places with different things under the mouse: pointedAt answers "Lamp" at one and
    // "guard1" at the other.
    const CPoint lamp = placeOf({0, 2.95, -4}), guard = placeOf({2, 0.3, -2});
    const auto pointedAt = [] { return std::string(document()->getActiveEntity()->getName()); };
    QWidget other; // a window of another program
    const auto leave = [&] {
        other.show();
        other.activateWindow();
        gui::settle();
        EXPECT_EQ(CWnd::GetFocus(), nullptr);
    };
    const auto comeBack = [] {
        frame().widget()->activateWindow();
        gui::settle();
        EXPECT_EQ(CWnd::GetFocus(), &view());
    };
    gui::move(view(), lamp);
    leave();
    gui::move(view(), guard);
    // The mouse is over the guard by now, but without the focus the view keeps what it had before.
    EXPECT_EQ(pointedAt(), "Lamp");
    comeBack();
    EXPECT_EQ(pointedAt(), "guard1") << "keys are about it already";
    gui::click(view(), guard);
    // The first click after the return is taken for the one that brought the window to the front;
    // the second one reaches the mode.
    EXPECT_EQ(click->runs, 0);
    gui::click(view(), guard);
    EXPECT_EQ(click->runs, 1);

    leave();
    comeBack();
    gui::click(view(), guard); // the mouse has not moved at all
    EXPECT_EQ(click->runs, 1);
    leave();
    comeBack(); // by a key
    gui::move(view(), lamp);
    gui::click(view(), lamp);
    // The mouse has moved since the focus came back, so this click is not the one that gave it,
    // and counts at once.
    EXPECT_EQ(click->runs, 2);
    // Set up beforehand, since AfxMessageBox returns only when the box has been closed.
    gui::whenModal([](QWidget& box) { QTest::keyClick(&box, Qt::Key_Return); });
    AfxMessageBox("The view is in front again afterwards.");
    comeBack();
    gui::click(view(), lamp);
    // A box of the program itself came between this time, and the first click afterwards counts.
    EXPECT_EQ(click->runs, 3);

    // The window comes below a mouse that rests.
    leave();
    // The event is sent by hand, as the mouse does not move. It was last over the lamp, so
    // "guard1" can only come from the place in this event.
    const QPointF place = toQt(guard);
    QEnterEvent entered(place, place, place);
    QApplication::sendEvent(view().widget(), &entered);
    comeBack();
    EXPECT_EQ(pointedAt(), "guard1");
    gui::key(view(), Qt::Key_F3);
}

// Long work tells of each of its thousands of entities, and a display takes its time.
TEST_F(CommandsTest, TheWaitingPointerTurnsTenTimesASecondAtMost) {
    // The cache key of a pixmap differs from picture to picture and so identifies the one shown.
    // There is an override cursor only once start() has set it, so this must not be called
    // earlier.
    const auto shown = [] { return QGuiApplication::overrideCursor()->pixmap().cacheKey(); };
    KV_CursorTable pointer;
    pointer.start();
    qint64 last = shown();
    int turns = 0;
    for (const auto start = std::chrono::steady_clock::now();
         std::chrono::steady_clock::now() - start < std::chrono::milliseconds(250);) {
        pointer.step();
        turns += std::exchange(last, shown()) != last;
    }
    EXPECT_GT(turns, 0);
    // Turns a tenth of a second apart fit twice into 250 ms, at 100 and at 200.
    EXPECT_LE(turns, 2);
}

TEST_F(CommandsTest, TheHistoryHoldsTenSteps) {
    KV_UndoStack& stack = *document()->getUndoStack();
    static std::string log;
    log.clear();
    {
        // Makes one step of three records: x, y and the macro behind them. With the nine single
        // ones from 'a' to 'i' that is the ten that WorkLimit allows.
        const KV_UndoScope step(&stack, nullptr);
        for (const char name : {'x', 'y'}) stack.push(R_new<Change>(log, name));
    }
    for (char name = 'a'; name <= 'i'; ++name) stack.push(R_new<Change>(log, name));
    EXPECT_EQ(stack.getStepCount(), 10);
    EXPECT_EQ(log, "");
    stack.push(R_new<Change>(log, 'j'));
    // With 'j' there are eleven steps. Counted from the newest, the macro is the eleventh and goes
    // with the two operations it holds; only these two write to the log.
    EXPECT_EQ(log, "~~") << "the oldest step goes as a whole, without being undone";

    log.clear();
    // Not released, so the press within the next call repeats it like a key that is held, and must
    // not undo a second step.
    QTest::keyPress(view().widget(), Qt::Key_Z, Qt::ControlModifier);
    gui::key(view(), Qt::Key_Z, Qt::ControlModifier); // still the same press
    EXPECT_EQ(log, "j~");
    {
        const KV_UndoScope step(&stack, nullptr);
        for (const char name : {'x', 'y'}) stack.push(R_new<Change>(log, name));
    }
    log.clear();
    // The blank at the end belongs to the text: the step has no command to name it, so an empty
    // name follows "Undo ". With an empty history the entry reads "Undo" without it.
    EXPECT_TRUE(gui::choose(frame(), {"&Edit", "Undo "}));
    EXPECT_EQ(log, "y~x~") << "newest first";
    // Ten less one: popping the macro lowers the count, while the operations it pops itself leave
    // the count alone.
    EXPECT_EQ(stack.getStepCount(), 9);
    stack.clear();
    EXPECT_FALSE(gui::choose(frame(), {"&Edit", "Undo"}));

    // Who only looks at things keeps the work from before.
    log.clear();
    stack.push(R_new<Change>(log, 'w'));
    for (int i = 0; i < 100; ++i) stack.pushSelectionUndo();
    // 'w' and 100 selections make 101 steps. Selections take nothing from WorkLimit, but the
    // newest hundred fill Limit, and 'w' is destroyed without being undone.
    EXPECT_EQ(log, "~") << "but there is an end to it";
    stack.clear();
    stack.push(R_new<Change>(log, 'v'));
    // Makes 31 steps, more than WorkLimit, but only one of them is work, so nothing is trimmed and
    // 'v' can still be undone at the end.
    for (int i = 0; i < 30; ++i) stack.pushSelectionUndo();
    while (!stack.isEmpty()) stack.popLast()->undo();
    EXPECT_EQ(log, "~v~");
    EXPECT_EQ(stack.getStepCount(), 0);
}

TEST_F(CommandsTest, ACancelledChangeLeavesNoStep) {
    KV_UndoStack& stack = *document()->getUndoStack();
    static std::string log;
    log.clear();
    stack.push(R_new<Change>(log, 'a'));
    {
        const KV_UndoScope around(&stack, nullptr);
        // First a macro without operations is cancelled, which must not touch 'a' below it, then
        // one that holds two.
        for (const bool holdsAnything : {false, true}) {
            KV_UndoScope step(&stack, nullptr);
            if (holdsAnything)
                for (const char name : {'x', 'y'}) stack.push(R_new<Change>(log, name));
            // Also takes the stack from the scope. Otherwise its destructor would end the
            // innermost macro still open, which is now `around`.
            step.cancel();
        }
        EXPECT_EQ(log, "y~x~");
        stack.push(R_new<Change>(log, 'b'));
    }
    // 'a' is one step and `around` the other. It holds 'b' alone, as x and y were never counted in
    // it.
    EXPECT_EQ(stack.getStepCount(), 2);
    // Takes the macro off, whose undo then pops the one operation it counts.
    stack.popLast()->undo();
    EXPECT_EQ(log, "y~x~b~");
    stack.popLast()->undo();
    EXPECT_TRUE(stack.isEmpty());
}

// Context menus are built from paths, and end with what the modes above have.
TEST_F(CommandsTest, ContextMenusJoinThoseOfTheModesAbove) {
    KV_PopupMenu menu;
    for (const char* path : {"Edit::Copy", "separator", "Edit::Paste", "edit::Cut"})
        menu.addItem(path, freeEvent);
    menu.build();
    // "Edit", the separator and "edit": names of submenus are told apart by case.
    ASSERT_EQ(menu.getMenu()->GetMenuItemCount(), 3);
    // Copy and Paste share one submenu although a separator stood between them in the list.
    EXPECT_EQ(menu.getMenu()->GetSubMenu(0)->GetMenuItemCount(), 2);
    EXPECT_EQ(menu.getMenu()->GetMenuItemID(1), 0u);

    TestMode above, below;
    below.setParent(&above);
    auto* const chosen = new Probe;
    // Neither a kind of view nor a menu of the bar has this number, so only the entry added here
    // can appear.
    constexpr int popup = 0x40;
    above.addModePopupItem(new KV_PopupCommandItem(chosen, popup), "Choose", KV_SCENE_VIEW);
    // Queued before the menu opens, as only the event loop that runs while it is shown can look at
    // it and close it.
    QTimer::singleShot(0, qApp, [] {
        auto* const shown = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_NE(shown, nullptr);
        ASSERT_EQ(shown->actions().size(), 1);
        EXPECT_EQ(shown->actions().front()->text(), "Choose");
        shown->close();
    });
    // The mode passed in has no entries of its own; the one that is shown comes from its parent.
    KV_PopupMenuRegistry::instance().show(10, 10, &frame(), popup, &below);
}

// For those who have no middle mouse button.
TEST_F(CommandsTest, KeysOpenTheCommandsAtTheMouse) {
    gui::key(view(), Qt::Key_F5);
    // In coordinates of the screen, like the position of the menu it is compared with.
    const QPoint mouse = view().widget()->mapToGlobal(QPoint(50, 40));
    QCursor::setPos(mouse);
    for (const auto& [key, held] :
         {std::pair(Qt::Key_Menu, Qt::NoModifier), {Qt::Key_F10, Qt::ShiftModifier}}) {
        // Made anew for each key, so that a menu that fails to open cannot pass with the place of
        // the one before.
        QPoint place;
        QTimer::singleShot(0, qApp, [&] {
            QWidget* const menu = QApplication::activePopupWidget();
            ASSERT_NE(menu, nullptr);
            place = menu->pos();
            menu->close();
        });
        gui::key(view(), key, held);
        EXPECT_EQ(place, mouse);
        frame().SetActiveWindow(); // no desktop does it here after a menu
        gui::settle();
    }
    gui::key(view(), Qt::Key_F3);
}

TEST_F(CommandsTest, TheOutputWindowKeepsTheLastThousandRows) {
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    output.clear();
    EXPECT_FALSE(KV_CopyOutputWindowCommand().canExecute());
    // Rows 0 to 1099 and the warning make 1101. The last thousand remain, so 0 to 100 are gone and
    // row 101 is the first.
    for (int i = 0; i < 1100; ++i) {
        CString text;
        text.Format("row %d", i);
        output.print(text);
    }
    output.warning("careful");
    output.copyToClipboard(true);
    const std::string copied = QApplication::clipboard()->text().toStdString();
    EXPECT_EQ(std::count(copied.begin(), copied.end(), '\n'), 1000);
    // Skips the first ten characters of the row, which are not checked here; the nine after them
    // reach up to the line break.
    EXPECT_EQ(copied.substr(10, 9), " row 101\n");
    EXPECT_TRUE(copied.ends_with(" WARNING: careful\n"));
    output.clear();
}
