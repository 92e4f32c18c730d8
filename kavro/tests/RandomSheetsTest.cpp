/*
 * Plays a user who opens sheets, types and clicks into them, and works on the document beside
 * them, while a timer deals with modal dialogs that come up. Before a random action the test takes
 * the document's state and the number of the newest undo step. If the action leads to another
 * step, that state is filed under the step's number, and a later undo of the step has to bring it
 * back. If the number stays the same, the document has to be unchanged too, unless a sheet is
 * still adding to its own step.
 */
#include "kavro/edits/MaterialController.h"
#include "kavro/edits/tests/Level.h"
#include "kavro/framework/ViewEvents.h"
#include "kavro/panes/MaterialView.h"
#include "kavro/tests/RandomUser.h"

#include <QPointer>
#include <QTimer>
#include <algorithm>
#include <functional>
#include <map>

namespace {

// Sheets stay open while work goes on beside them. Whatever keys and clicks reach them meanwhile, undo brings
// back what was there, and nothing changes without a step.
class RandomSheetsTest : public RandomUserTest {
protected:
    RandomSheetsTest() { lendHand(); }

    // Somebody works in each dialog for a while, and ends it in one way or another.
    void lendHand() {
        QTimer::singleShot(0, &m_hand, [this] {
            lendHand(); // also while this one waits for a dialog that it has opened
            if (QWidget* const menu = QApplication::activePopupWidget()) menu->close();
            // Held weakly because a touch may close and delete the dialog, so it is checked again
            // before each use.
            const QPointer<QWidget> dialog = QApplication::activeModalWidget();
            // A shot that fires while an earlier one is still busy with the same dialog leaves it
            // alone.
            if (!dialog || dialog == m_inHand) return;
            // With an outer dialog in hand, this one was opened on top of it. It gets no touches
            // and no Return and is just closed, so that dialogs do not nest without end.
            const QPointer<QWidget> outer = std::exchange(m_inHand, dialog);
            for (int i = outer ? 0 : upTo(30); i > 0 && dialog && dialog->isVisible(); --i) touch(*dialog);
            if (dialog && dialog->isVisible() && !outer && upTo(3)) hit(Qt::Key_Return);
            if (dialog && dialog->isVisible()) dialog->close();
            // Hands the outer dialog back to the call that is still working in it.
            m_inHand = outer;
        });
    }

    // The window gets the key, and hands it to whatever has the focus.
    static void hit(int key, Qt::KeyboardModifiers held = {}) {
        // The focus is looked up afresh for the release, since the press may have closed the
        // window or moved the focus. With no focus window, nothing is sent.
        if (QWindow* const window = QApplication::focusWindow()) QTest::keyPress(window, Qt::Key(key), held);
        if (QWindow* const window = QApplication::focusWindow())
            QTest::keyRelease(window, Qt::Key(key), held);
    }

    // One thing that a hand does in a window.
    void touch(QWidget& window) {
        // Tab stands here twice to come up more often, so that the focus wanders through the
        // fields.
        static constexpr int keys[] = {Qt::Key_Tab,    Qt::Key_Tab,       Qt::Key_Backtab, Qt::Key_Up,
                                       Qt::Key_Down,   Qt::Key_Left,      Qt::Key_Home,    Qt::Key_End,
                                       Qt::Key_PageUp, Qt::Key_PageDown,  Qt::Key_Delete,  Qt::Key_Backspace,
                                       Qt::Key_Space,  Qt::Key_1,         Qt::Key_5,       Qt::Key_0,
                                       Qt::Key_Comma,  Qt::Key_Period,    Qt::Key_Minus,   Qt::Key_A,
                                       Qt::Key_D,      Qt::Key_T,         Qt::Key_L,       Qt::Key_E,
                                       Qt::Key_Return, Qt::Key_NumberSign};
        const QPointer<QWidget> there = &window;
        // The lower bound of 1 keeps the range valid for a window without width or height.
        const QPoint at(upTo(std::max(window.width(), 1)), upTo(std::max(window.height(), 1)));
        switch (upTo(8)) {
        case 0:
        case 1:
            QTest::mousePress(window.windowHandle(), Qt::LeftButton, {}, at);
            // The press alone may close or delete the window, and then there is nothing left to
            // release on.
            if (there && there->isVisible())
                QTest::mouseRelease(window.windowHandle(), Qt::LeftButton, {}, at);
            break;
        case 2: {
            QWidget* const under = window.childAt(at);
            QWidget& target = under ? *under : window;
            // The event goes straight to the child under the point, so the position is given in
            // that child's coordinates. 120 is one notch of a usual wheel.
            QWheelEvent wheel(target.mapFrom(&window, at), window.mapToGlobal(at), {},
                              {0, upTo(2) ? 120 : -120}, {}, {}, Qt::NoScrollPhase, false);
            QApplication::sendEvent(&target, &wheel);
            break;
        }
        case 3:
            // Qt's codes for letter keys are those of the capitals, so 'C' gives Ctrl+C.
            hit("ACVXZ"[upTo(5)], Qt::ControlModifier);
            break;
        // Cases 4 to 7 end up here, so half of the touches are plain keys.
        default:
            hit(anyOf(keys));
        }
        gui::settle();
    }

    // Tries one of three ways to a sheet or dialog: keys in the view, a double click on materials,
    // or a command by name. None of them has to succeed; the test looks for an open sheet again in
    // its next round.
    void openOne() {
        selectSome();
        MFC_MaterialView& materials = *MFC_MaterialView::getInstance();
        static constexpr const char* others[] = {
            "KV_DocPreferencesCommand", "KV_SystemPreferencesCommand", "KV_EditSelectedEntityFSMCommand",
            "KV_EditPlayerFSMCommand",  "KV_CreateNewEntityCommand",   "KV_MakeDynamicOrStaticCommand"};
        switch (upTo(3)) {
        case 0:
            m_last = "properties of entities";
            frame().SetActiveWindow();
            gui::key(view(), Qt::Key_F5);
            gui::key(view(), Qt::Key_Return);
            break;
        case 1:
            m_last = "properties of materials";
            materials.getController()->clearSelectedMaterials();
            // Tosses a coin for each material, so the selection may be empty, single or mixed.
            for (KV_Material* material : materials.getController()->getCurrentCategory()->accessList())
                if (upTo(2)) materials.getController()->selectMaterial(material);
            modes().executeCommand(KV_EVENT_MATERIAL_DOUBLE_CLICK, nullptr);
            break;
        default:
            m_last = anyOf(others);
            modes().executeCommand(m_last.c_str());
        }
        gui::settle();
    }

    // Beside the sheet.
    void work() {
        frame().SetActiveWindow();
        gui::settle();
        switch (upTo(5)) {
        case 0:
            m_last = "undo";
            // Goes through the method below and not through Ctrl+Z, so that the outcome is
            // compared.
            undo();
            break;
        case 1:
            m_last = "delete";
            gui::key(view(), Qt::Key_F5);
            gui::key(view(), Qt::Key_Delete);
            break;
        case 2:
            m_last = "select all";
            gui::key(view(), Qt::Key_A, Qt::ControlModifier);
            break;
        case 3:
            m_last = "click";
            gui::click(view(), {upTo(400), upTo(300)});
            break;
        default:
            m_last = "save";
            gui::key(view(), Qt::Key_S, Qt::ControlModifier);
        }
        gui::settle();
    }
    // Undoes the newest step and compares the document with the state filed under that step. If
    // step 7 was the newest, the state from before step 7 has to be back. Nothing is compared when
    // there was no step, when the number did not change, or when the step was not filed.
    void undo() {
        const std::uint64_t step = newestStep();
        modes().executeCommand("KV_UndoCommand");
        const auto found = m_before.find(step);
        if (!step || newestStep() == step || found == m_before.end()) return;
        const auto& [name, former] = found->second;
        ASSERT_EQ(differences(stateOf(*document()), former), "")
            << "undo of " << name << " after " << m_story;
    }

    // The pair holds the name of the action and the state before it.
    std::map<std::uint64_t, std::pair<std::string, LevelState>> m_before; // by the number of the step
    // The latest action, and the list of actions since the document was opened, which failures
    // print.
    std::string m_last, m_story;
    const testkit::Messages m_yes;

private:
    // Context of the timer: once it is destroyed with the fixture, a pending shot no longer runs.
    QObject m_hand;
    QPointer<QWidget> m_inHand;
};

TEST_F(RandomSheetsTest, UndoFollows) {
    const std::string other = folder / "other.lv2";
    std::filesystem::copy_file(file, other);
    const int count = commands(200);
    for (int i = 0; i < count; ++i) {
        SCOPED_TRACE(i);
        if (upTo(60) == 0) {
            open(upTo(2) ? file : other);
            // The filed states belong to the document that was open before, so they must not be
            // compared with this one.
            m_before.clear();
            m_story.clear();
        }
        // Both are taken before the action, because afterwards they tell whether a step was added
        // and what its undo must restore.
        const LevelState state = stateOf(*document());
        const std::uint64_t number = newestStep();
        CWnd* const sheet = openSheet();
        if (!sheet || upTo(20) == 0) {
            openOne();
        } else if (upTo(12) == 0) {
            work();
        } else {
            m_last = "keys and clicks in " + sheet->widget()->windowTitle().toStdString();
            if (!sheet->widget()->isActiveWindow()) sheet->widget()->activateWindow();
            gui::settle();
            // Looks the sheet up before each touch, since the one before may have closed it.
            // Counting down to 0 gives at least one touch.
            for (int j = upTo(10); j >= 0 && openSheet(); --j) touch(*openSheet()->widget());
            if (CWnd* const still = openSheet(); still && upTo(3) == 0) gui::press(*still, upTo(3) + 1);
            gui::settle();
        }
        // A failed ASSERT leaves just the function it stands in, such as undo(), so the test has
        // to stop here itself.
        if (HasFatalFailure()) return;
        m_story += m_last + "\n";
        // What is applied once more goes on with the same step.
        const auto last = m_before.find(number);
        // Here the newest step came from keys and clicks in a sheet. More of them may change the
        // document under the same number, so an unchanged number proves nothing then.
        const bool goesOn = last != m_before.end() && last->second.first.starts_with("keys");
        if (newestStep() != number) {
            // After an undo an older step is the newest again. try_emplace leaves its record
            // alone, so it still holds the state from before that step.
            m_before.try_emplace(newestStep(), m_last, state); // a sheet's step is as old as the sheet
        } else if (!goesOn) {
            ASSERT_EQ(differences(stateOf(*document()), state), "") << "left no step:\n" << m_story;
        }
    }
}

} // namespace
