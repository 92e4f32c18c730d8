/*
 * Builds a small level with simulated keys and mouse, first with a steady hand and then with a
 * clumsy one, and checks that both end in the same level. The steady pass records level and grid
 * after each step. Clumsy rounds compare with that record, and where a step went wrong, one undo
 * must restore the state before it, from which it is repeated steadily. A zero timer acts as the
 * keyboard: it repeats and releases the key that press() has noted, even inside a dialog's event
 * loop. Answers to dialogs are therefore queued before the input that opens them.
 */
#include "kavro/edits/tests/Level.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/panes/MaterialView.h"
#include "kavro/rendering/Grid.h"
#include "kavro/tests/WholeEditor.h"
#include "testkit/Random.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QTimer>
#include <functional>
#include <regex>
#include <utility>

namespace {

// Hands as people have them: they slip by some pixels while they click, hold a key for up to a second, and
// press the next one before they let go of the last.
class HandsTest : public EditorTest, protected testkit::Random {
protected:
    HandsTest() {
        frame().MoveWindow(0, 0, 1600, 1000);
        // With an interval of 0 the timer fires whenever an event loop is idle, a dialog's own
        // loop included, so a key that opened a dialog still repeats and is released while press()
        // waits.
        QObject::connect(&m_keyboard, &QTimer::timeout, [this] { repeatKey(); });
        m_keyboard.start(0);
    }

    void press(int key, Qt::KeyboardModifiers with = {}) {
        wake();
        if (key == m_key || with) letGo(); // the finger is needed
        // A different key that is still rolling ends up in last, and its release is queued to
        // follow the new press. With no key down, last is 0 and nothing is queued.
        const auto [last, lastWith] = std::pair(std::exchange(m_key, 0), m_with);
        if (with & Qt::ControlModifier) send(QEvent::KeyPress, Qt::Key_Control, {});
        // The new key is noted before it is sent, because a dialog that it opens runs its loop
        // inside send(), and repeatKey() works from these fields there.
        m_key = key;
        m_with = with;
        // A steady hand gets 0 repeats and no rolling, so the next tick of the timer lets the key
        // go.
        m_repeats = isClumsy && upTo(3) == 0 ? upTo(17) : 0;
        m_rolls = isClumsy && !with && upTo(4) == 0;
        // Failed checks print this log. F3 without repeats reads F3*0, and Ctrl+Z repeated five
        // times reads Ctrl+Z*5.
        log += " " + QKeySequence(int(with) | key).toString().toStdString() + "*" + std::to_string(m_repeats);
        // The press may return only when a dialog has ended.
        if (last) QTimer::singleShot(0, qApp, [=] { send(QEvent::KeyRelease, last, lastWith); });
        send(QEvent::KeyPress, key, with);
        rest();
    }
    void click(CWnd& window, CPoint at, Qt::MouseButton button = Qt::LeftButton) {
        wake();
        gui::move(window, at);
        gui::press(window, at, button);
        // The slips change the position itself, so the button is released where the hand has
        // drifted to, not where it went down.
        for (int slips = isClumsy ? upTo(4) : 0; slips > 0; --slips)
            gui::move(window, at = at + CSize(upTo(3) - 1, upTo(3) - 1));
        gui::release(window, at, button);
        log += " click";
        // A rolling key left by press() is held through the whole click and goes up only here.
        letGo();
        gui::settle();
    }
    // As long as Space is held. Whatever else is hit meanwhile changes nothing.
    void fly() {
        // A copy, which is put back at the end, so that the next step sees the level from where it
        // expects to.
        const KV_Camera camera = *document()->accessCamera();
        const auto somewhere = [this] { return CPoint(300 + upTo(200), 300 + upTo(200)); };
        wake();
        // With m_key at 0 the timer has nothing to do, and the keys of the flight are tracked in
        // held alone.
        letGo();
        log += " flight";
        std::vector<int> held = {Qt::Key_Space};
        send(QEvent::KeyPress, Qt::Key_Space, {});
        for (int i = upTo(8); i > 0; --i) {
            constexpr Qt::Key keys[] = {Qt::Key_W, Qt::Key_A,     Qt::Key_S,   Qt::Key_D, Qt::Key_E,
                                        Qt::Key_X, Qt::Key_Shift, Qt::Key_Alt, Qt::Key_V};
            const int key = anyOf(keys);
            // The number erased tells what to do: 0 means the key was up and is pressed now, 1
            // means it was down and is released. W drawn twice is thus a press and a release.
            // Space is not among the keys, so it stays down until the loop has ended.
            const bool isNew = std::erase(held, key) == 0;
            if (isNew) held.push_back(key);
            send(isNew ? QEvent::KeyPress : QEvent::KeyRelease, key, {});
            gui::move(view(), somewhere());
            if (upTo(4) == 0) gui::click(view(), somewhere());
        }
        for (; !held.empty(); gui::settle()) {
            // The remaining keys go up in random order, so Space may be released before the others
            // or after them.
            std::swap(anyOf(held), held.back());
            send(QEvent::KeyRelease, held.back(), {});
            held.pop_back();
        }
        *document()->accessCamera() = camera;
    }
    void letGo() {
        // The key is cleared first, since wake() may run the event loop, and the timer would then
        // release the same key a second time.
        const int key = std::exchange(m_key, 0);
        if (!key) return;
        wake();
        send(QEvent::KeyRelease, key, m_with);
        if (m_with & Qt::ControlModifier) send(QEvent::KeyRelease, Qt::Key_Control, Qt::ControlModifier);
    }

    void pointAt(const M_Vector3d& place) {
        // The detour by a corner makes the second move a real change of place, even if the pointer
        // stayed where it was while the camera moved.
        gui::move(view(), {10, 10});
        gui::move(view(), placeOf(place));
    }
    void clickAt(const M_Vector3d& place, Qt::MouseButton button = Qt::LeftButton) {
        pointAt(place);
        click(view(), placeOf(place), button);
    }
    // The camera is set on the document itself instead of being flown there, so clumsy keys cannot
    // alter it.
    static void lookAt(const M_Vector3d& target, const M_Vector3d& from) {
        document()->accessCamera()->setPosition(from);
        document()->accessCamera()->setTarget(target);
        (void)picture();
    }
    // In the next dialog, which may open over this one.
    void inDialog(std::function<void(QWidget&)> act, QWidget* outer = QApplication::activeModalWidget()) {
        // Asks again from the event loop until a visible modal dialog other than outer is there.
        // It has to be called before the input that opens the dialog, as that input may return
        // only after the dialog has ended, which is up to act.
        QTimer::singleShot(0, qApp, [=, this] {
            QWidget* const dialog = QApplication::activeModalWidget();
            if (!dialog || dialog == outer || !dialog->isVisible()) return inDialog(act, outer);
            gui::settle();
            rest();
            // The key that opened the dialog has finished its repeats in rest() and goes up here,
            // so that it does not mix with the keys that act presses.
            letGo();
            act(*dialog);
        });
    }
    void endSheet() { // which stands beside the view
        // The sheet is sought among the visible top-level windows, not as a modal widget as in
        // inDialog(). It must be active, because send() gives Return to the window that has the
        // focus.
        for (QWidget* const window : QApplication::topLevelWidgets())
            if (window->isVisible() && window != frame().widget()) window->activateWindow();
        gui::settle();
        press(Qt::Key_Return);
    }
    void chooseMaterial(const char* name) {
        // Takes the first row whose text contains the name. If there is none, row ends at the item
        // count, GetItemRect() fails and the assertion names the material.
        CListCtrl& list = MFC_MaterialView::getInstance()->accessList();
        int row = 0;
        while (row != list.GetItemCount() && list.GetItemText(row, 0).Find(name) < 0) ++row;
        CRect place;
        ASSERT_TRUE(list.GetItemRect(row, place)) << name;
        click(list, place.CenterPoint());
        click(view(), {20, 20}); // which only wakes it
    }
    void draw(const M_Vector3d& from, const M_Vector3d& to) {
        // From (0, 0, 0) to (8, 0, 8) the clicks go to (0, 0, 0), (8, 0, 0), (8, 0, 8) and (0, 0,
        // 8), and a right click on the last corner finishes the shape. Both corners given need the
        // same y for the shape to lie flat.
        const M_Vector3d last(from.x, from.y, to.z);
        for (const M_Vector3d& corner : {from, {to.x, from.y, from.z}, to, last}) clickAt(corner);
        click(view(), placeOf(last), Qt::RightButton);
    }

    bool isClumsy = false;
    std::string log;

private:
    static void wake() { // no desktop gives the focus back here after a dialog
        if (QApplication::activeWindow()) return;
        // A modal dialog blocks the main window, so it is the one to activate while it is open.
        QWidget* const dialog = QApplication::activeModalWidget();
        (dialog ? dialog : frame().widget())->activateWindow();
        gui::settle();
    }
    static void send(QEvent::Type type, int key, Qt::KeyboardModifiers with, bool repeats = false) {
        // Keys below 0x100 carry their character as text, so A gives "a". With Ctrl, or for keys
        // such as F3, the text is empty, and Return gives a carriage return.
        const bool types = key < 0x100 && !(with & Qt::ControlModifier);
        const QString text = types ? QString(QChar(key)).toLower() : key == Qt::Key_Return ? "\r" : "";
        qt_handleKeyEvent(QGuiApplication::focusWindow(), type, key, with, text, repeats);
    }
    // One tick does one thing: it sends a repeat while some are left, and after that releases the
    // key unless it rolls. With no key down, letGo() returns at once.
    void repeatKey() {
        if (m_key && m_repeats > 0)
            --m_repeats, send(QEvent::KeyPress, m_key, m_with, true);
        else if (!m_rolls)
            letGo();
    }
    // Ends when the key is up, or when a rolling key has sent its repeats and just stays down. The
    // timer does the work, so settle() has to let it fire.
    void rest() { // until the hand has done what it began
        while (m_key && (m_repeats > 0 || !m_rolls)) gui::settle();
    }

    QTimer m_keyboard;
    // An m_key of 0 means that no key is down, and m_repeats counts the repeats still to be sent.
    int m_key = 0, m_repeats = 0;
    Qt::KeyboardModifiers m_with;
    bool m_rolls = false; // it stays down until the next one is pressed
};

struct State {
    LevelState level;
    std::pair<double, M_PlanarSpace3d> grid;

    State() {
        MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
        static const std::regex number("Portal_[0-9]+"); // goes on from level to level
        for (auto& [path, entity] : stateOf(document)) {
            // Portal_3 and Portal_17 both become Portal, in the facts and in the paths, so that
            // levels made one after the other can be compared. This needs paths that differ in
            // more than that number, or one entry would replace the other.
            entity.facts = std::regex_replace(entity.facts, number, "Portal");
            level[std::regex_replace(path, number, "Portal")] = entity;
        }
        grid = {document.getGrid()->getResolution(), *document.getGrid()};
    }
    bool hasGridOf(const State& other) const {
        // The origin may lie anywhere in the same plane. With the normal (0, 1, 0), origins (0, 0,
        // 0) and (8, 0, 4) give the product 0 and count as equal, while (0, 2, 0) does not.
        return grid.first == other.grid.first && grid.second.normal == other.grid.second.normal &&
               std::abs(grid.second.normal.dot(grid.second.origin - other.grid.second.origin)) < 1e-9;
    }
};

// What they do by accident is gone with one Ctrl+Z.
TEST_F(HandsTest, MakeTheLevelOfTheGuide) {
    // Each step relies on the mode, camera, grid and material that the former ones left, so their
    // order matters. The names appear in failure messages.
    const std::pair<const char*, std::function<void()>> steps[] = {
        {"pictures and steps of 4 m",
         [this] {
             // Queued in reverse: the answer to the file dialog, then the choice in the menu, and
             // last the right click that sets both off.
             inDialog([](QWidget& dialog) {
                 const QString folder = toQt(testkit::source("samples/textures"));
                 dynamic_cast<QFileDialog&>(dialog).setDirectory(folder);
                 auto* const name = dialog.findChild<QLineEdit*>("fileNameEdit");
                 name->setText(R"("bricks.dds" "lamp.dds" "plaster.dds")");
                 QTest::keyClick(name, Qt::Key_Return);
             });
             whenMenu("Insert Bitmaps");
             gui::click(MFC_MaterialView::getInstance()->accessList(), {100, 200}, Qt::RightButton);
             chooseMaterial("bricks");
             for (int i = 0; i < 2; ++i) press(Qt::Key_Plus, Qt::KeypadModifier);
             press(Qt::Key_F3);
             lookAt({10, 0, 4}, {10, 24, 14});
         }},
        {"first room",
         [this] {
             draw({0, 0, 0}, {8, 0, 8});
         }},
        {"second room",
         [this] {
             draw({12, 0, 0}, {20, 0, 8});
         }},
        {"steps of 2 m", [this] { press(Qt::Key_Minus, Qt::KeypadModifier); }},
        {"doorway",
         [this] {
             // The rooms end at x = 8 and begin at x = 12, and this floor fills the gap between
             // them.
             draw({8, 0, 2}, {12, 0, 4});
         }},
        {"first union",
         [this] {
             press(Qt::Key_F5);
             pointAt({10, 0, 3});
             press(Qt::Key_U);
             clickAt({4, 0, 4});
         }},
        {"second union",
         [this] {
             pointAt({4, 0, 4});
             press(Qt::Key_U);
             clickAt({16, 0, 4});
         }},
        {"grid in the doorway",
         [this] {
             lookAt({10, 1, 3}, {2, 1.5, 3.5});
             press(Qt::Key_F4);
             pointAt({8, 1, 6});
             press(Qt::Key_A);
             press(Qt::Key_F7);
             // The pointer was on the wall at x = 8 and steps are 2 m by now, so one step leads to
             // x = 10, where the portal is drawn next.
             press(Qt::Key_PageDown);
         }},
        {"portal",
         [this] {
             // draw() goes along x and z, but this shape stands upright at x = 10, so its corners
             // are clicked one by one.
             for (const M_Vector3d& corner : {M_Vector3d(10, 0, 2), {10, 0, 4}, {10, 2, 4}, {10, 2, 2}})
                 clickAt(corner);
             inDialog([this](QWidget&) { press(Qt::Key_Return); }); // and weld
             clickAt({10, 1, 3}, Qt::RightButton);
         }},
        {"paint",
         [this] {
             press(Qt::Key_F6);
             chooseMaterial("plaster");
             clickAt({5, 0, 3});
         }},
        {"all painted",
         [this] {
             pointAt({8, 1, 6});
             press(Qt::Key_T);
         }},
        {"grid below the ceiling",
         [this] {
             press(Qt::Key_F12);
             press(Qt::Key_R);
             press(Qt::Key_Minus, Qt::KeypadModifier);
             // The lamp is drawn at height 3.5 next, so these seven moves have to end there.
             for (int i = 0; i < 7; ++i) press(Qt::Key_PageUp);
         }},
        {"lamp",
         [this] {
             lookAt({4, 3.5, 3}, {1, 1, 3.2});
             chooseMaterial("lamp");
             press(Qt::Key_F3);
             draw({3, 3.5, 3}, {4, 3.5, 4});
         }},
        {"lamp inside out",
         [this] {
             press(Qt::Key_F4);
             pointAt({4, 3.8, 3.5});
             press(Qt::Key_F, Qt::ControlModifier);
         }},
        {"light",
         [this] {
             press(Qt::Key_F6);
             pointAt({3.5, 3.5, 3.5});
             press(Qt::Key_L);
             endSheet();
         }},
        {"start",
         [this] {
             press(Qt::Key_F12);
             press(Qt::Key_R);
             press(Qt::Key_F3);
             lookAt({4, 0, 4}, {1, 2, 1});
             pointAt({4, 0, 4});
             inDialog([this](QWidget& dialog) {
                 auto& list = dynamic_cast<CComboBox&>(*CWnd::fromWidget(&dialog)->GetDlgItem(1002));
                 list.SetCurSel(list.FindStringExact(-1, "Jumppoint"));
                 press(Qt::Key_Return);
             });
             press(Qt::Key_N);
             endSheet();
         }},
        {"start moved",
         [this] {
             press(Qt::Key_F5);
             clickAt({4, 0, 4});
             press(Qt::Key_Left);
         }},
        {"start turned",
         [this] {
             // The key toggles a setting that belongs to the program and not to the level, so in a
             // later round it may already be off, and pressing the key would turn it on again.
             if (KV_EditSettings::instance().getRotateAroundVertex()) press(Qt::Key_A);
             pointAt({3, 0, 4});
             press(Qt::Key_5);
         }},
        {"start copied",
         [this] {
             press(Qt::Key_C, Qt::ControlModifier);
             press(Qt::Key_V, Qt::ControlModifier);
         }},
        {"copy deleted", [this] { press(Qt::Key_Delete); }},
        {"slab",
         [this] {
             press(Qt::Key_F3);
             lookAt({6, 0, 6}, {1, 3, 1});
             draw({5, 0, 5}, {7, 0, 7});
         }},
        {"slab inside out",
         [this] {
             press(Qt::Key_F4);
             pointAt({6, 0.5, 7});
             press(Qt::Key_F, Qt::ControlModifier);
         }},
        {"lift",
         [this] {
             press(Qt::Key_F5);
             clickAt({5.5, 1, 5.5});
             inDialog([this](QWidget&) { // one question after the other
                 press(Qt::Key_Return);
                 // Passing nullptr excludes no dialog, so whichever is visible next is taken for
                 // the second question.
                 inDialog([this](QWidget&) { press(Qt::Key_Return); }, nullptr);
             });
             press(Qt::Key_D);
         }},
        {"its keyframe",
         [this] {
             inDialog([this](QWidget& keyframes) {
                 // Queued from inside the keyframes dialog, which thereby becomes outer, so this
                 // waits for the dialog that button 1090 opens. Escape then closes the keyframes
                 // dialog itself.
                 inDialog([this](QWidget& name) {
                     gui::enter(*CWnd::fromWidget(&name), 1001, "up");
                     press(Qt::Key_Return);
                 });
                 gui::press(*CWnd::fromWidget(&keyframes), 1090);
                 press(Qt::Key_Escape);
             });
             pointAt({5.5, 1, 5.5});
             press(Qt::Key_Tab);
         }},
    };
    const auto begin = [this] {
        close();
        press(Qt::Key_N, Qt::ControlModifier);
    };

    begin();
    // The first entry is the new level before any step, so wanted[n] is the state before step n,
    // counted from 0, and wanted[n + 1] the one after it.
    std::vector<State> wanted(1);
    for (const auto& [name, act] : steps) {
        act();
        (void)picture(name);
        wanted.emplace_back();
        const State& before = wanted.end()[-2];
        // A step that changes neither level nor grid would make the later comparisons meaningless.
        ASSERT_TRUE(differences(wanted.back().level, before.level) != "" || !wanted.back().hasGridOf(before))
            << name;
    }
    for (int i = commands(1); i > 0; --i) {
        begin();
        auto before = wanted.begin();
        for (const auto& [name, act] : steps) {
            log = std::to_string(i) + " " + name + ":";
            const State& next = before[1];
            isClumsy = true;
            if (upTo(2)) {
                // A flight comes before the step, so mode and level must still be those that the
                // former step left.
                const std::string mode = modeName();
                fly();
                ASSERT_EQ(modeName(), mode) << log;
                ASSERT_EQ(differences(State().level, before->level), "") << log;
            }
            act();
            letGo();
            isClumsy = false;
            if (differences(State().level, next.level) != "") {
                // Undo is pressed only if the accident changed the level; otherwise it would take
                // back the former step.
                if (differences(State().level, before->level) != "") press(Qt::Key_Z, Qt::ControlModifier);
                ASSERT_EQ(differences(State().level, before->level), "") << log;
                act();
                ASSERT_EQ(differences(State().level, next.level), "") << log;
            }
            // Held keys move it too far, and the opposite ones back.
            static_cast<M_PlanarSpace3d&>(*document()->getGrid()) = next.grid.second;
            // The plane has just been set to the recorded one, but the width of the steps must
            // have come out right by itself.
            ASSERT_EQ(document()->getGrid()->getResolution(), next.grid.first) << log;
            ++before;
        }
    }
}

} // namespace
