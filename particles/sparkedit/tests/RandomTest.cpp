/*
 * Drives the editor with random input and checks after each step that its windows and lists still
 * match the document. One test also undoes and redoes the whole history, the other takes back
 * single edits, and both compare the stored bytes. step() performs one action; a timer answers the
 * modal dialogs that it opens. m_answers is renewed before the actions, so its texts tell whether
 * a field has refused its value since then, and correct() relies on that to get the editor going
 * again.
 */
#include "testkit/Random.h"

#include "particles/sparkedit/Commands.h"
#include "particles/sparkedit/pages/BaseFormView.h"
#include "particles/sparkedit/pages/GraphView.h"
#include "particles/sparkedit/tests/Editor.h"
#include "platform/windows/Button.h"
#include "platform/windows/Edit.h"
#include "platform/windows/Keys.h"

#include <QTimer>
#include <algorithm>
#include <optional>

// A user who does anything, in any order.
class RandomTest : public SparkEditTest {
protected:
    RandomTest() {
        // A modal dialog keeps step() from returning but still runs timers, so the answer has to
        // come from here.
        QObject::connect(&m_dialogs, &QTimer::timeout, [this] { answerDialog(); });
        m_dialogs.start(1);
    }

    // Callers use the result as an index, so it has to stay below count.
    int random(int count) { return m_random.upTo(count); }
    // Needs at least one element. The result refers into the vector, so with a temporary vector it
    // may be used only within the same expression.
    template <class T> const T& any(const std::vector<T>& of) { return m_random.anyOf(of); }

    void answerDialog() {
        QWidget* const dialog = QApplication::activeModalWidget();
        if (!dialog) return;
        // Of the three possible numbers, 1 and 2 press OK and 0 presses Cancel.
        if (CWnd* window = CWnd::fromWidget(dialog))
            window->SendMessage(WM_COMMAND, random(3) ? IDOK : IDCANCEL);
        else
            static_cast<QDialog*>(dialog)->reject(); // a file or a colour
    }

    // Keeps the field and the text together, so that a test can undo the typing and then repeat
    // exactly the same.
    struct Typing {
        CWnd* field;
        const char* text;
        void run() const {
            field->SetFocus();
            // Selects the old text, which the typed text then replaces.
            gui::key(*field, Qt::Key_A, Qt::ControlModifier);
            gui::type(*field, text);
        }
    };
    // Types into a random field and leaves the text unapplied. The result is empty if the page has
    // no line edit, or if the chosen one has no CWnd or is disabled; then nothing was typed.
    std::optional<Typing> type(CView& page) {
        const QList<QLineEdit*> fields = page.widget()->findChildren<QLineEdit*>();
        if (fields.isEmpty()) return {};
        // Numbers of several sizes and forms, a negative one and a text that is no number, so that
        // fields are also given what they may refuse.
        static const std::vector<const char*> texts = {"0", "1", "2.5", "10", "-3", "99999", "", "x", "1e9"};
        const Typing typing{CWnd::fromWidget(fields[random(static_cast<int>(fields.size()))]), any(texts)};
        if (!typing.field || !typing.field->IsWindowEnabled()) return {};
        typing.run();
        return typing;
    }
    void press(CView& page) {
        std::vector<CWnd*> buttons;
        for (QWidget* widget : page.widget()->findChildren<QWidget*>())
            if (auto* button = dynamic_cast<CButton*>(CWnd::fromWidget(widget));
                button && button->IsWindowEnabled())
                buttons.push_back(button);
        if (buttons.empty()) return;
        CWnd& button = *any(buttons);
        CRect place;
        button.GetClientRect(place);
        gui::click(button, {8, place.Height() / 2});
    }
    // Changes the selection by keyboard alone, in a random combo box, tree or list of the page.
    void choose(CView& page) {
        std::vector<CWnd*> lists;
        for (QWidget* widget : page.widget()->findChildren<QWidget*>()) {
            CWnd* const window = CWnd::fromWidget(widget);
            if (dynamic_cast<CComboBox*>(window) || dynamic_cast<CTreeCtrl*>(window) ||
                dynamic_cast<CListCtrl*>(window))
                lists.push_back(window);
        }
        if (lists.empty()) return;
        static const std::vector<Qt::Key> keys = {Qt::Key_Home, Qt::Key_End, Qt::Key_Up, Qt::Key_Down};
        // Shift is held only when the number is 0, which can extend a selection instead of moving
        // it.
        gui::key(*any(lists), any(keys), random(4) ? Qt::NoModifier : Qt::ShiftModifier);
    }
    void draw(CGraphView& view) {
        view.GetParentFrame()->ActivateFrame(); // or the clicks go to what lies over it
        CRect place;
        view.GetClientRect(place);
        // Both points lie inside the client area, so a drag starts and ends within the view.
        const CPoint from(random(place.Width()), random(place.Height())),
            to(random(place.Width()), random(place.Height()));
        static const std::vector<int> keys = {'N', VK_TAB, '2', VK_ADD, VK_SUBTRACT, VK_DELETE};
        switch (random(4)) {
        case 0:
            return gui::doubleClick(view, from);
        case 1:
            return gui::press(view, from); // and something else happens before it is let go
        case 2:
            view.SendMessage(WM_KEYDOWN, static_cast<WPARAM>(any(keys)));
            return;
        default:
            gui::drag(view, from, to);
        }
    }

    // Does one thing a user could do, then closes what popped up, gives the main window its
    // activation back and corrects a field that refuses.
    void step() {
        // emplace() destroys the previous object first, so texts starts anew and holds only what
        // this step brings up. The answer for message boxes is drawn anew as well.
        m_answers.emplace(
            {any(std::vector{platform::Answer::Yes, platform::Answer::No, platform::Answer::Cancel})});
        // If there is no document and the number is 0, the second branch makes a new one;
        // otherwise the sample is opened.
        if (!document() && random(2))
            openSample("fire.pse");
        else if (!document())
            frame().SendMessage(WM_COMMAND, ID_FILE_NEW);
        // Read only after a document is there, because any() needs at least one window to choose
        // from.
        const std::vector<CMDIChildWnd*> windows = frame().children();
        CMDIChildWnd& window = *any(windows);
        if (random(3) == 0) window.ActivateFrame();
        // Null if the window has no active view of this type; the default case then just activates
        // the window.
        CView* const view = dynamic_cast<CView*>(window.GetActiveView());
        // Undo and paste stand here twice, which doubles their chance.
        static const std::vector<UINT> commands = {
            ID_EDIT_UNDO,        ID_EDIT_UNDO,    ID_EDIT_REDO,         ID_EDIT_COPY,
            ID_EDIT_PASTE,       ID_EDIT_PASTE,   PSE_PREVIEW_RUN,      PSE_PREVIEW_STOP,
            PSE_PREVIEW_PAUSE,   PSE_FILE_EXPORT, PSE_BACKGROUND_COLOR, PSE_OVERRIDE_AMBIENT,
            PSE_EDIT_PROPERTIES, PSE_GRAPH_RESET, PSE_GRAPH_CURVE,      ID_EDIT_CLEAR};
        // Of the 20 numbers, 0 and 1 close a window, 2 to 5 send a command, 6 minimizes or
        // restores and 7 opens a curve. The other 12 work with the view: a graph is drawn in,
        // while on another page 8 and 9 type, 10 to 12 choose and 13 to 19 press a button.
        switch (const int action = random(20)) {
        case 0:
        case 1:
            window.SendMessage(WM_CLOSE);
            break;
        case 2:
        case 3:
        case 4:
        case 5:
            frame().SendMessage(WM_COMMAND, any(commands));
            break;
        case 7:
            // An effect without objects has no curve to open, and any() could not choose from an
            // empty list.
            if (const std::vector<PSE_Base*> objects = effect().getObjects(); !objects.empty())
                document()->openGraph(*any(objects), static_cast<std::size_t>(random(4)));
            break;
        case 6:
            window.ShowWindow(window.IsIconic() ? SW_RESTORE : SW_MINIMIZE);
            break;
        default:
            // Comes before the test for a minimized window, as draw() activates the frame itself.
            if (auto* graph = dynamic_cast<CGraphView*>(view))
                draw(*graph);
            else if (!view || window.IsIconic())
                window.ActivateFrame();
            else if (action < 10)
                type(*view);
            else if (action < 13)
                choose(*view);
            else
                press(*view);
        }
        gui::settle();
        // Without a display nobody else gives the focus back that a list or a dialog had.
        while (QWidget* popup = QApplication::activePopupWidget()) popup->close();
        // Keys and CWnd::GetFocus() depend on an active window, and the next lines look for the
        // focused field.
        if (!frame().widget()->isActiveWindow()) gui::show(frame());
        correct();
    }

    // A field that refuses has the focus, and keeps everything from going on. It gets the least that it
    // takes.
    void correct() {
        // m_answers must hold a value here; step() and finishTyping() see to that. Without a
        // message there was no refusal and nothing is typed.
        CWnd* const field = m_answers->texts.empty() ? nullptr : CWnd::GetFocus();
        if (!dynamic_cast<CEdit*>(field) || !m_answers->texts.back().starts_with("Please enter")) return;
        const std::string& request = m_answers->texts.back();
        static constexpr std::string_view range = "between ";
        const std::size_t least = request.find(range);
        // A message with "between 5 and 10" yields "5": the text from behind "between " up to "
        // and". This needs the first " and" of the message to be the one after the number. Without
        // a range, "1" is typed. The temporary string lives until gui::type() has returned.
        gui::key(*field, Qt::Key_A, Qt::ControlModifier);
        gui::type(
            *field,
            least == std::string::npos
                ? "1"
                : request.substr(least + range.size(), request.find(" and") - least - range.size()).c_str());
    }

    // Every window shows something that is there, and the lists show all of it.
    static void check() {
        if (!document()) return;
        // Particles and emitters go into one list, since a window may show either.
        std::vector<PSE_Base*> objects = document()->getObjects(false);
        for (PSE_Base* emitter : document()->getObjects(true)) objects.push_back(emitter);
        for (CMDIChildWnd* window : frame().children()) {
            const auto* const shown = dynamic_cast<PSE_ObjectWindow*>(window->GetActiveView());
            // Views that are no object windows pass. For the others, the object must still belong
            // to the document, or the window would show something that was deleted.
            ASSERT_TRUE(!shown || std::ranges::count(objects, shown->getObject()));
        }
        auto& tree = dynamic_cast<CTreeCtrl&>(*mainPage().GetDlgItem(emissionTree));
        // The tree has one item more than there are emissions, so 3 emissions make 4 items and an
        // empty effect still has 1.
        ASSERT_EQ(static_cast<std::size_t>(tree.GetCount()), effect().system.emissions.size() + 1);
        for (const auto& emission : effect().system.emissions)
            ASSERT_TRUE(std::ranges::count(objects, static_cast<PSE_Base*>(emission->particle)) &&
                        std::ranges::count(objects, static_cast<PSE_Base*>(emission->emitter)));
    }

    // What is played is what would be saved.
    void checkPreview() {
        // Drops the messages of the step, so that the test below sees only those of this typing
        // and of the start.
        m_answers.emplace();
        if (!document()) return;
        if (CView* const page = any(frame().children())->GetActiveView()) type(*page); // and do not apply it
        frame().SendMessage(WM_COMMAND, PSE_PREVIEW_RUN);
        // If a field refused or the preview did not start, there is nothing to compare.
        if (!document()->isPreviewRunning() || !m_answers->texts.empty()) return;
        // The typed text was not applied by hand, so starting the preview must have done it. Had
        // it not, saving would apply it now and the bytes would differ.
        const CEditorDocumentBackup played = bytes();
        ASSERT_TRUE(document()->DoSave((folder / "played.pse").c_str()));
        ASSERT_TRUE(bytes() == played);
    }

    // Without what is selected in the curves, which is no edit.
    static CEditorDocumentBackup contents() {
        // The selection is cleared in a copy that is loaded from the stored bytes, so the document
        // itself stays untouched.
        const CEditorDocumentBackup stored = bytes();
        CMemFile file(stored.data(), static_cast<unsigned>(stored.size()));
        CArchive archive(&file, CArchive::load);
        PSE_Configuration copy;
        copy.load(archive, false, nullptr);
        // Checks on the way that loading and storing again loses nothing.
        EXPECT_EQ(PSE_store(copy), stored);
        for (const bool emitters : {false, true})
            for (std::size_t i = 0; i != (emitters ? copy.emitters.size() : copy.particles.size()); ++i)
                for (T_GraphEdit* graph :
                     (emitters ? static_cast<PSE_Base&>(*copy.emitters[i]) : *copy.particles[i])
                         .getGraphs()) {
                    // Every graph gets the same selection and layer, so two states that differ
                    // only in these compare as equal.
                    graph->selectedNode = -1;
                    graph->activeLayer = 0;
                }
        return PSE_store(copy);
    }

    // Empty until the first step. Its texts hold the messages since the last emplace().
    std::optional<testkit::Messages> m_answers;

private:
    QTimer m_dialogs;
    testkit::Random m_random;
};

TEST_F(RandomTest, NothingCrashesOrIsLost) {
    const int steps = testkit::Random::commands(300);
    for (int i = 0; i != steps; ++i) {
        step();
        check();
        // A failed ASSERT in check() only leaves check() itself, so the test has to ask and stop
        // here.
        if (HasFatalFailure()) FAIL() << "in step " << i;
        // Runs after steps 19, 39, 59 and so on; the longer check below runs after 99, 199 and so
        // on.
        if (i % 20 == 19) checkPreview();
        if (i % 100 != 99 || !document()) continue;
        // All that is undone can be done again.
        m_answers.emplace();
        // Text that is still pending has to become an edit before the state and the number of
        // edits are taken.
        document()->applyAll();
        if (!m_answers->texts.empty()) continue; // a field refuses
        const CEditorDocumentBackup before = contents();
        // Taken once, before anything is undone. With 12 edits there are 12 undos and then 12
        // redos, which end where they began even if more could be redone.
        const std::size_t edits = document()->getHistory().getUndoCount();
        for (const UINT command : {ID_EDIT_UNDO, ID_EDIT_REDO})
            for (std::size_t edit = 0; edit != edits; ++edit) frame().SendMessage(WM_COMMAND, command);
        ASSERT_TRUE(contents() == before) << "in step " << i;
    }
}

// Also when something was typed before it and not applied, which then is an edit of its own.
TEST_F(RandomTest, UndoTakesBackTheLatestEdit) {
    const int steps = testkit::Random::commands(300);
    int edits = 0;
    // Makes edits of all that is pending. False means that there is no document or that a field
    // refused; correct() has then typed an acceptable value, and the caller goes on to another
    // step.
    const auto finishTyping = [this] {
        m_answers.emplace();
        for (CMDIChildWnd* window : frame().children()) // a command takes the edit of a drag along
            if (auto* shown = dynamic_cast<PSE_ObjectWindow*>(window->GetActiveView())) shown->finish();
        if (document() && document()->finishTyping()) return true;
        correct();
        return false;
    };
    for (int i = 0; i != steps; ++i) {
        SCOPED_TRACE(i);
        if (!finishTyping()) {
            step();
            continue;
        }
        const CEditorDocumentBackup before = contents();
        // The state with the typed text applied. It stays equal to before if nothing is typed or
        // the text changes nothing.
        CEditorDocumentBackup typed = before;
        CView* const page = dynamic_cast<CView*>(any(frame().children())->GetActiveView());
        if (const auto typing = page && random(2) ? type(*page) : std::nullopt) {
            if (!finishTyping()) continue;
            typed = contents();
            // The typing alone is applied and undone first, which shows that it is one edit. Then
            // it is typed again and left pending, so that step() meets unapplied text.
            if (typed != before) {
                frame().SendMessage(WM_COMMAND, ID_EDIT_UNDO);
                ASSERT_TRUE(contents() == before);
                typing->run();
            }
        }
        // If this count grows, from 0 to 1 for example, the step was an undo, and its opposite is
        // a redo.
        const std::size_t undone = document()->getHistory().getRedoCount();
        step();
        if (!finishTyping()) continue;
        const CEditorDocumentBackup after = contents();
        const bool wasUndo = document()->getHistory().getRedoCount() > undone;
        // Skips steps that added nothing to the typing, or that left the first state without being
        // an undo: there is no edit of their own to take back.
        if (after == typed || (after == before && !wasUndo)) continue;
        ++edits;
        frame().SendMessage(WM_COMMAND, wasUndo ? ID_EDIT_REDO : ID_EDIT_UNDO);
        // What is typed into two fields, one after the other, is one edit.
        ASSERT_TRUE(contents() == typed || contents() == before);
        frame().SendMessage(WM_COMMAND, wasUndo ? ID_EDIT_UNDO : ID_EDIT_REDO);
        ASSERT_TRUE(contents() == after);
    }
    // Guards against a run in which nearly all steps were skipped: 300 steps need more than 15
    // edits that were really compared.
    EXPECT_GT(edits, steps / 20);
}
