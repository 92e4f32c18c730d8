/*
 * Drives the FSM editor dialog as a user does, with keys, clicks and pasted text, and checks what
 * the panes show and which machine comes back. The fixture's edit() opens the modal dialog, looks
 * up its controls and then runs the actions of the test, so the helpers that use these controls
 * work only inside such an action. Each action ends by pressing OK or Cancel, which lets edit()
 * return. After input the tests call gui::settle() before they look at the result. The last big
 * test replaces the fixed steps by random ones and checks after each that tree and editor agree.
 */
#include "kavro/fsmeditor/FSMEditorDlg.h"

#include "bedrock/File.h"
#include "kavro/framework/TextDialogs.h"
#include "kavro/fsmeditor/FSMMsgEditorController.h"
#include "platform/windows/Messages.h"
#include "platform/windows/tests/Modal.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/fsm/tests/Level.h"
#include "testkit/Messages.h"
#include "testkit/Random.h"
#include "testkit/Source.h"

#include <gmock/gmock.h>

#include <QAbstractItemView>
#include <QClipboard>
#include <QTextEdit>
#include <filesystem>

using testing::ElementsAre;
using Rename = KV_FSMEditUndo::SRename;

namespace {

// The tests find the dialog's controls by these numbers, so they have to be the ones the dialog
// itself gives out.
constexpr int messageEditor = 2000, okButton = 2001, cancelButton = 2002, statusBar = 2003,
              handlerTree = 2004, completionList = 2005;

// Each test starts with a fresh lever that has the states up and down, a timer of 3 seconds that
// does not loop, and one message in T_Activate. Tests count on exactly these, for instance when
// they compute line numbers.
struct FSMEditorDlgTest : testing::Test {
    FSMEditorDlgTest() {
        KV_addFSMEditorDialog();
        // Copying a file onto a folder puts it inside under its own name, so the folder can then
        // serve as the root where the definitions are found.
        std::filesystem::copy(testkit::source("samples/messages.txt"), folder.path());
        R_File::setFileSystemRoot(folder.path().c_str());
        E_FSM& fsm = *lever->accessFSM();
        fsm.addState("up");
        fsm.addState("down");
        fsm.addTimer("delay", false, 3);
        E_FSM::Messages& messages = fsm.createMessageHandler("T_Activate")->sendBefore;
        // Parsing both checks the line and fills the new message. If the definitions ever stop
        // fitting the line, it shows here and not in some later comparison.
        EXPECT_TRUE(KV_FSMMsgEditorController::instance().parseMessage(
            fsm, "T_Activate", messages.emplace_back(), "this->FSM_Switch( down );"));
    }

    // Lets the user act in the dialog, and gives back what it gives back.
    std::unique_ptr<E_FSM> edit(std::function<void()> act) {
        // The action has to be registered before editFSM is called, since that call does not
        // return until the dialog has closed.
        gui::whenModal([&](QWidget& widget) {
            dialog = CWnd::fromWidget(&widget);
            editor = static_cast<MFC_FSMMessageEditor*>(dialog->GetDlgItem(messageEditor));
            tree = static_cast<MFC_FSMTreeCtrl*>(dialog->GetDlgItem(handlerTree));
            act();
        });
        // The caller owns the machine that comes back. It is null after Cancel, and the lever's
        // own machine stays as it was in either case.
        return std::unique_ptr<E_FSM>(
            KV_FSMMsgEditorController::instance().editFSM(lever->getFSM(), renames));
    }
    void select(const char* handler) {
        tree->selectHandler(handler);
        gui::settle();
    }
    // The loop goes on after a match, so of several lines with this beginning the last one gets
    // the text. When no line matches, the caret stays where it is and the text goes there.
    void writeAt(const char* line, const char* text) { // at the end of a line of the editor
        for (int i = 0; i < editor->GetLineCount(); ++i)
            if (std::string(editor->GetLine(i)).starts_with(line)) {
                // LineLength takes the index of a character within the line, not the number of the
                // line, hence LineIndex on both sides.
                const int end = editor->LineIndex(i) + editor->LineLength(editor->LineIndex(i));
                editor->SetSel(end, end);
            }
        editor->SetFocus();
        gui::type(*editor, text);
        gui::settle();
    }
    // With the mouse.
    void click(const char* text) {
        // Goes from the root through the visible items and takes the first match, so an item
        // inside a closed branch is not found. Comparing the beginning lets "down" find "down
        // (0)".
        for (HTREEITEM item = tree->GetRootItem(); item; item = tree->GetNextVisibleItem(item)) {
            if (!std::string(tree->GetItemText(item)).starts_with(text)) continue;
            CRect label;
            // TRUE limits the rectangle to the text of the label, so its centre hits the item
            // itself and not the space beside it.
            tree->GetItemRect(item, label, TRUE);
            gui::click(*tree, label.CenterPoint());
            return gui::settle();
        }
        FAIL() << text;
    }
    // Asks the selection model of the Qt view, not the tree control, so that a mark left on a
    // wrong item shows up. Each marked item adds its text and "; ", and none gives an empty
    // string.
    std::string marked() const {
        std::string texts;
        const auto* const view = static_cast<const QAbstractItemView*>(tree->widget());
        for (const QModelIndex& index : view->selectionModel()->selectedIndexes())
            texts += index.data().toString().toStdString() + "; ";
        return texts;
    }
    std::string selection() const {
        return static_cast<QTextEdit*>(editor->widget())->textCursor().selectedText().toStdString();
    }
    // Part 0 tells the place of the caret, part 1 what is wrong with the line.
    std::string status(int part) {
        return std::string(static_cast<CStatusBarCtrl*>(dialog->GetDlgItem(statusBar))->GetText(part));
    }

    testkit::TemporaryFolder folder;
    Level level;
    // Has to follow level, which its initialiser uses.
    KV_LevelEntity* lever = level.add<KV_LevelEntityTrigger>("Lever");
    std::vector<Rename> renames;
    // Set by edit() when the dialog appears. The three pointers lead to windows that exist as long
    // as the dialog does, so nothing may use them after edit() has returned.
    CWnd* dialog = nullptr;
    MFC_FSMMessageEditor* editor = nullptr;
    MFC_FSMTreeCtrl* tree = nullptr;
};

// A message is begun, completed, found wrong, corrected and stored. While it is wrong, neither OK
// nor another handler gets the user away from it.
TEST_F(FSMEditorDlgTest, WritesMessagesAndShowsWhatIsWrong) {
    const auto edited = edit([&] {
        select("T_Activate");
        // The status counts from one: the caret stands in the line with index 2, which holds the
        // first message.
        EXPECT_EQ(status(0), "Ln 3       Col1   ");
        // An empty section can be written in, its headlines cannot.
        const int empty = editor->LineIndex(editor->GetLineCount() - 2);
        // The last line but one belongs to the section that is stored as sendAfter, which is where
        // the message is looked for in the end.
        editor->SetSel(empty, empty);
        editor->SetFocus();
        gui::type(*editor, "this->FSM_Sw");
        gui::settle();
        gui::picture(*dialog, "fsmeditor-list");
        // Tab completes FSM_Sw to FSM_Switch, so that just the argument is left to type.
        gui::key(*editor, Qt::Key_Tab);
        gui::type(*editor, "(nowhere);");
        gui::settle();
        // The word is a proper identifier, so the line can be cut into tokens; it is refused
        // because the lever has no state of that name.
        EXPECT_EQ(status(1), "Invalid argument value!! Token : TOKEN_IDENTIFIER (nowhere)!");
        gui::picture(*dialog, "fsmeditor-wrong");

        // With a wrong line there is no way out but to give up.
        gui::press(*dialog, okButton);
        // OK has been refused, or there would be no dialog left to select in. This selection is
        // refused too, and both panes must stay with the old handler.
        select("Startup");
        EXPECT_EQ(tree->getSelectedHandler(), "T_Activate");
        EXPECT_EQ(editor->getHandler(), "T_Activate");
        gui::key(*editor, Qt::Key_Escape);
        for (int i = 0; i < 2; ++i) gui::key(*editor, Qt::Key_End);
        // Ten strokes take away the ten characters of "(nowhere);" and leave "this->FSM_Switch"
        // for the right argument.
        for (int i = 0; i < 10; ++i) gui::key(*editor, Qt::Key_Backspace);
        gui::type(*editor, "( up );");
        gui::settle();
        select("Startup");
        EXPECT_EQ(editor->getHandler(), "Startup");
        gui::press(*dialog, okButton);
    });
    ASSERT_TRUE(edited);
    const E_FSM::MessageHandler& handler = *edited->getMessageHandler("T_Activate");
    ASSERT_EQ(handler.sendAfter.size(), 1u);
    EXPECT_STREQ(handler.sendAfter[0].m_text.c_str(), "this->FSM_Switch( up );");
    // The target has been found from the text: "this" in the lever's machine is the lever.
    EXPECT_EQ(handler.sendAfter[0].m_pTarget, lever);
    EXPECT_EQ(handler.sendBefore.size(), 1u);
    // The dialog works on a copy, so the new message must not turn up in the lever's machine by
    // itself.
    EXPECT_TRUE(lever->getFSM()->getMessageHandler("T_Activate")->sendAfter.empty());
}

// The editor's text colours are meant for a light ground, so it has to keep a light one whatever
// the desktop's palette says.
TEST_F(FSMEditorDlgTest, TheTextCanBeReadOnADarkDesktop) {
    // The palette belongs to the whole application. Without putting it back at the end, later
    // tests would run with the dark one.
    const QPalette usual = QApplication::palette();
    QApplication::setPalette(QPalette(QColor(40, 40, 40)));
    edit([&] {
        select("T_Activate");
        gui::picture(*dialog, "fsmeditor-dark");
        const QPalette& colours = editor->widget()->palette();
        // Lightness goes from 0 to 255, so a distance above 200 can be met only by text below 55
        // on a ground above 200.
        EXPECT_GT(colours.color(QPalette::Base).lightness(), colours.color(QPalette::Text).lightness() + 200);
        gui::press(*dialog, cancelButton);
    });
    QApplication::setPalette(usual);
}

// A mouse click marks an item in the view at once, so refusing the change also means putting the
// mark back on the old item.
TEST_F(FSMEditorDlgTest, AClickAwayFromAWrongLineLeadsNowhere) {
    const auto edited = edit([&] {
        select("FSM_Switch(up)");
        const int empty = editor->LineIndex(editor->GetLineCount() - 2);
        editor->SetSel(empty, empty);
        gui::type(*editor, "nonsense");
        gui::settle();
        click("down");
        EXPECT_EQ(marked(), "up (0); ");
        EXPECT_EQ(editor->getHandler(), "FSM_Switch(up)");
        // The focus returns to the editor, where the mistake has to be corrected.
        EXPECT_EQ(CWnd::GetFocus(), editor);
        // Eight strokes for the eight letters of "nonsense"; the empty line they leave is right
        // again, and the next click succeeds.
        for (int i = 0; i < 8; ++i) gui::key(*editor, Qt::Key_Delete); // the caret has gone to its start
        gui::settle();
        click("down");
        EXPECT_EQ(marked(), "down (0); ");
        EXPECT_EQ(editor->getHandler(), "FSM_Switch(down)");
        gui::press(*dialog, okButton);
    });
    EXPECT_TRUE(edited);
}

// Extends a selection upwards by key, shrinks it again, and then makes another by dragging the
// mouse upwards over several lines.
TEST_F(FSMEditorDlgTest, TextIsSelectedInBothDirections) {
    E_FSM::Messages& messages = lever->accessFSM()->accessMessageHandler("T_Activate")->sendBefore;
    messages.assign(3, messages.front());
    (void)edit([&] {
        select("T_Activate");
        // The three equal messages fill the lines with the indexes 2 to 4.
        const int first = editor->LineIndex(2), third = editor->LineIndex(4);
        // Qt puts U+2029 between the paragraphs of a selected text, not a line feed.
        const std::string line = "this->FSM_Switch( down );", separator = "\u2029";
        editor->SetFocus();
        editor->SetSel(third, third);
        // From the start of the third message two steps up take in the first and the second with
        // their separators, and nothing of the third.
        for (int i = 0; i < 2; ++i) {
            gui::key(*editor, Qt::Key_Up, Qt::ShiftModifier);
            gui::settle();
        }
        EXPECT_EQ(selection(), line + separator + line + separator);
        // The anchor stays at the third message, so a step down gives up the first message and
        // leaves the second.
        gui::key(*editor, Qt::Key_Down, Qt::ShiftModifier);
        gui::settle();
        EXPECT_EQ(selection(), line + separator);

        // GetCharPos gives the upper corner of a character; five pixels further down the point
        // lies inside the line and not on its border.
        const auto placeOf = [&](int character) {
            const CPoint corner = editor->GetCharPos(character);
            return CPoint(corner.x, corner.y + 5);
        };
        gui::press(*editor, placeOf(third + 4));
        // The pointer passes through the third and second lines before it reaches the first, as a
        // real drag would, so that the selection is updated on the way.
        for (int character : {third + 2, editor->LineIndex(3) + 2, first + 4}) {
            gui::move(*editor, placeOf(character));
            gui::settle();
        }
        gui::release(*editor, placeOf(first + 4));
        // From character 4 of the first message to character 4 of the third: the first loses its
        // "this", the second is whole, and the third gives just its "this".
        EXPECT_EQ(selection(), line.substr(4) + separator + line + separator + "this");
        gui::press(*dialog, cancelButton);
    });
}

// Pasting brings in several lines at once, and the caret ends behind them all. Each of them still
// has to be judged and coloured, not just the one where the caret stands.
TEST_F(FSMEditorDlgTest, ChecksAllLinesThatArePasted) {
    (void)edit([&] {
        select("T_Activate");
        const int empty = editor->LineIndex(editor->GetLineCount() - 2);
        editor->SetSel(empty, empty);
        editor->SetFocus();
        QApplication::clipboard()->setText(
            "this->wrong();\nthis->FSM_Switch( up );\n# right\nthis->wrong();\n");
        gui::key(*editor, Qt::Key_V, Qt::ControlModifier);
        gui::settle();
        gui::picture(*dialog, "fsmeditor-pasted");
        std::string colors;
        // The paste adds four lines in front of the old last two, and the empty line moves down
        // with them. So the pasted ones are the sixth to the third from the end.
        for (int i = 6; i > 2; --i) {
            QTextCursor cursor(static_cast<QTextEdit*>(editor->widget())->document());
            // charFormat() tells about the character before the cursor. Behind "this->", which has
            // six characters, that is the first letter of the message's name; "# right" is just
            // seven characters long, so the place still lies in it.
            cursor.setPosition(editor->LineIndex(editor->GetLineCount() - i) + 7);
            colors += cursor.charFormat().foreground().color().name().toStdString() + " ";
        }
        // In the order of the lines: wrong, right, comment, wrong.
        EXPECT_EQ(colors, "#800000 #0000ff #008000 #800000 ");
        gui::press(*dialog, cancelButton);
    });
}

// Return has two meanings: with a completion marked it takes that one, and otherwise it breaks the
// line.
TEST_F(FSMEditorDlgTest, EnterTakesTheMarkedCompletion) {
    (void)edit([&] {
        select("T_Activate");
        const int line = editor->GetLineCount() - 2;
        editor->SetSel(editor->LineIndex(line), editor->LineIndex(line));
        editor->SetFocus();
        // Both beginnings leave something to complete: first the message FSM_Switch, then the
        // state down as its argument.
        for (const char* text : {"this->FSM_Sw", "( d"}) {
            gui::type(*editor, text);
            gui::settle();
            gui::key(*editor, Qt::Key_Return);
            gui::settle();
        }
        gui::type(*editor, " );");
        gui::settle();
        EXPECT_EQ(editor->GetLine(line), "this->FSM_Switch( down );");
        gui::key(*editor, Qt::Key_Return); // nothing is left to choose
        EXPECT_EQ(editor->GetLine(line + 1), "");
        // There were line + 2 lines at the start, and just the last Return has added one. The two
        // before it must not have broken the line.
        EXPECT_EQ(editor->GetLineCount(), line + 3);
        gui::press(*dialog, cancelButton);
    });
}

// The list is clicked while the user is writing. The click may change the marked row but must not
// take the focus, or the following Return would miss the editor.
TEST_F(FSMEditorDlgTest, AClickMarksACompletionAndLeavesTheKeysToTheText) {
    (void)edit([&] {
        select("FSM_Switch(up)");
        tree->SetFocus();
        gui::key(*tree, Qt::Key_Tab); // the caret stands where a message can be written
        ASSERT_EQ(CWnd::GetFocus(), editor);
        gui::type(*editor, "this->FSM_");
        gui::settle();
        auto* const list = static_cast<MFC_ACListCtrl*>(dialog->GetDlgItem(completionList));
        ASSERT_TRUE(list->isShown());
        // The second row gets clicked, so that the choice differs from a first row that might be
        // marked anyway.
        ASSERT_GT(list->GetItemCount(), 1);
        CRect row;
        list->GetItemRect(1, row);
        gui::click(*list, row.CenterPoint());
        gui::settle();
        const CString chosen = list->GetItemText(1, 0);
        EXPECT_EQ(list->getSelected(), chosen);
        EXPECT_EQ(CWnd::GetFocus(), editor);
        gui::key(*editor, Qt::Key_Return);
        gui::settle();
        // What is clicked replaces the begun "FSM_" and does not get appended to it.
        EXPECT_EQ(editor->GetLine(2), "this->" + chosen);

        // Undo brings the caret back, too.
        gui::key(*editor, Qt::Key_Return);
        gui::type(*editor, "# x");
        gui::settle();
        gui::key(*editor, Qt::Key_Z, Qt::ControlModifier);
        gui::settle();
        // Undo takes back "# x" but not the line break before it, so the caret stands at the start
        // of the line with index 3.
        EXPECT_EQ(status(0), "Ln 4       Col1   ");
        gui::press(*dialog, cancelButton);
    });
}

// Adds broken, renames down to low and deletes up, then looks at the machine and at the list of
// renames that the dialog hands out for the rest of the level.
TEST_F(FSMEditorDlgTest, AddsRenamesAndRemovesStates) {
    const auto edited = edit([&] {
        select("T_Activate");
        editor->SetFocus();
        // Alt+S works from the editor as well. It adds a state and opens its label, so that the
        // proposed name can be typed over.
        gui::key(*editor, Qt::Key_S, Qt::AltModifier);
        gui::settle();
        ASSERT_NE(tree->GetEditControl(), nullptr);
        // Selects the proposed name first, so that the typed one replaces it.
        gui::key(*tree->GetEditControl(), Qt::Key_A, Qt::ControlModifier);
        gui::type(*tree->GetEditControl(), "broken");
        gui::key(*tree->GetEditControl(), Qt::Key_Return);
        gui::settle();
        EXPECT_EQ(tree->getSelectedHandler(), "FSM_Switch(broken)");
        EXPECT_EQ(tree->GetItemText(tree->GetSelectedItem()), "broken (0)");

        select("FSM_Switch(down)");
        ASSERT_NE(tree->EditLabel(tree->GetSelectedItem()), nullptr);
        gui::key(*tree->GetEditControl(), Qt::Key_A, Qt::ControlModifier);
        gui::type(*tree->GetEditControl(), "low");
        gui::key(*tree->GetEditControl(), Qt::Key_Return);
        gui::settle();
        // The name of the handler contains that of the state, so the editor has to follow the
        // rename while it shows this very handler.
        EXPECT_EQ(editor->getHandler(), "FSM_Switch(low)");
        select("FSM_Switch(up)");
        gui::key(*tree, Qt::Key_Delete);
        gui::settle();
        select("T_Activate");
        // The message has been renamed along with the state. The added "x" makes the line wrong
        // and is taken away again, because OK would be refused with it.
        writeAt("this->", "x");
        EXPECT_EQ(editor->GetLine(2), "this->FSM_Switch( low );x");
        gui::key(*editor, Qt::Key_Backspace);
        gui::settle();
        gui::picture(*dialog, "fsmeditor-states");
        gui::press(*dialog, okButton);
    });
    ASSERT_TRUE(edited);
    EXPECT_THAT(edited->getStates(), ElementsAre("broken", "low"));
    EXPECT_EQ(edited->getDefaultState(), "broken"); // in place of the deleted one
    EXPECT_STREQ(edited->getMessageHandler("T_Activate")->sendBefore[0].m_text.c_str(),
                 "this->FSM_Switch( low );");
    // Two entries for three changes: the added state had no name before that anything in the level
    // could refer to.
    ASSERT_EQ(renames.size(), 2u);
    EXPECT_EQ(renames[0].newName, "low");
    // An empty new name stands for a deleted item.
    EXPECT_EQ(renames[1].newName, "");
}

// Looks at the menu for the group of timers, then changes one timer by key: T for looping, L for
// its length.
TEST_F(FSMEditorDlgTest, OffersForTimersWhatTheyCanDo) {
    KV_addTextDialogs();
    const auto edited = edit([&] {
        select("OnStartTimer(delay)");
        // The selected item is a handler; its parent is the timer it belongs to, and the parent of
        // that is the group of all timers.
        const HTREEITEM timer = tree->GetParentItem(tree->GetSelectedItem());
        tree->SelectItem(tree->GetParentItem(timer));
        std::vector<std::string> enabled;
        // The menu runs an event loop of its own, so the key press below returns only after the
        // menu has closed. The look at it must therefore be queued beforehand, and it has to close
        // the menu itself.
        QTimer::singleShot(0, qApp, [&] {
            auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            ASSERT_NE(menu, nullptr);
            for (const QAction* action : menu->actions())
                if (action->isEnabled()) enabled.push_back(action->text().toStdString());
            menu->close();
        });
        tree->SetFocus();
        gui::key(*tree, Qt::Key_F10, Qt::ShiftModifier);
        EXPECT_THAT(enabled, ElementsAre("Add FSM Timer"));

        tree->SelectItem(timer);
        EXPECT_EQ(editor->getHandler(), ""); // or one would write into another's
        gui::key(*tree, Qt::Key_T);
        CString shown;
        // Lengths are typed with a decimal comma. Each prompt is read before it is filled in, so
        // after the second round "shown" holds what the first one has stored: "33,3" comes back as
        // "33.3".
        for (const char* const length : {"33,3", "0,5"}) {
            gui::whenModal([&](QWidget& widget) {
                CWnd& prompt = *CWnd::fromWidget(&widget);
                prompt.GetDlgItem(1001)->GetWindowText(shown);
                gui::enter(prompt, 1001, length);
                gui::press(prompt, IDOK);
            });
            gui::key(*tree, Qt::Key_L);
        }
        EXPECT_EQ(shown, "33.3");
        EXPECT_EQ(tree->GetItemText(timer), "delay - 0.5s");
        EXPECT_EQ(tree->GetItemState(timer, TVIS_BOLD), TVIS_BOLD);
        gui::press(*dialog, okButton);
    });
    ASSERT_TRUE(edited);
    // The timer was made without looping, so this is the work of the T key.
    EXPECT_TRUE(edited->getTimerData("delay")->looping);
    EXPECT_EQ(edited->getTimerData("delay")->duration, 0.5f);
}

// Adds random choices to the dialog fixture: upTo() for a number, anyOf() for an element and
// commands() for how many steps to take.
struct RandomFSMEditingTest : FSMEditorDlgTest, protected testkit::Random {};

// Whatever is pressed, the tree and the editor agree, and all that gets into the machine can be read.
TEST_F(RandomFSMEditingTest, TheDialogStaysSound) {
    // An area without width or height still counts as one pixel, so that upTo() is not asked to
    // choose among none.
    const auto place = [&](CWnd& window) {
        CRect area;
        window.GetClientRect(area);
        return CPoint(upTo(std::max(area.right, 1)), upTo(std::max(area.bottom, 1)));
    };
    constexpr Qt::Key keys[] = {Qt::Key_Up,    Qt::Key_Down, Qt::Key_Left,      Qt::Key_Right,
                                Qt::Key_Home,  Qt::Key_End,  Qt::Key_Return,    Qt::Key_Escape,
                                Qt::Key_Tab,   Qt::Key_F2,   Qt::Key_Backspace, Qt::Key_Delete,
                                Qt::Key_PageUp};
    constexpr Qt::Key shortcuts[] = {Qt::Key_Z, Qt::Key_Y, Qt::Key_X, Qt::Key_C, Qt::Key_V, Qt::Key_A};
    constexpr Qt::Key mnemonics[] = {Qt::Key_S, Qt::Key_E, Qt::Key_T};
    // Pieces that now and then add up to a right message and mostly to a wrong one, so that both
    // stored and refused lines occur.
    const char* const texts[] = {"this->", "FSM_S", "( up );", "\"a b\"", "# x", "::", "parent", "b c", "-"};
    const testkit::Messages messages;
    KV_addTextDialogs();
    // While a menu or prompt is open, the loop over the steps waits inside the call that opened
    // it. This timer goes on running there and is what gets the test out again.
    QTimer hand; // chooses in menus, and ends what they open
    QObject::connect(&hand, &QTimer::timeout, [&] {
        if (auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget())) {
            // Chooses among the first six entries, so each menu that the dialog opens must have at
            // least six.
            QAction* const entry = menu->actions()[upTo(6)];
            QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(entry).center());
            // A click on a disabled entry leaves the menu open, so it is closed in any case.
            menu->close();
        } else if (QWidget* const prompt = QApplication::activeModalWidget();
                   prompt && dialog && prompt != dialog->widget()) {
            // The dialog is modal too. The condition leaves it out, so that just the prompts above
            // it are answered here.
            QTest::keyClick(prompt, upTo(2) ? Qt::Key_Return : Qt::Key_Escape);
        }
    });
    const auto boldStates = [&] {
        int bold = 0;
        // The states stand in the second group below the root.
        const HTREEITEM group = tree->GetNextSiblingItem(tree->GetChildItem(tree->GetRootItem()));
        for (HTREEITEM item = tree->GetChildItem(group); item; item = tree->GetNextSiblingItem(item))
            bold += tree->GetItemState(item, TVIS_BOLD) != 0;
        // Pairs the number of bold states with the number there should be: one, the default, if
        // there are states, and otherwise none.
        return std::pair(bold, tree->GetChildItem(group) ? 1 : 0);
    };
    const std::unique_ptr<E_FSM> edited = edit([&] {
        // With an interval of zero it fires whenever the event loop has nothing else to do.
        hand.start(0);
        for (int step = commands(400); step > 0 && !HasFailure(); --step) {
            // Keys go to whatever has the focus, which may be a label being edited, and to the
            // tree if nothing has it.
            QWidget* const focus = QApplication::focusWidget() ? QApplication::focusWidget() : tree->widget();
            CWnd& pane = upTo(2) ? static_cast<CWnd&>(*tree) : *editor;
            switch (upTo(9)) {
            case 0:
            case 1:
                QTest::keyClick(focus, anyOf(keys), upTo(4) ? Qt::NoModifier : Qt::ShiftModifier);
                break;
            case 2:
                QTest::keyClick(focus, anyOf(shortcuts), Qt::ControlModifier);
                break;
            case 3:
                // With even chances this comes about once in 36 steps (1/9 times 1/4), which keeps
                // the tree from filling up.
                if (upTo(4) == 0) QTest::keyClick(focus, anyOf(mnemonics), Qt::AltModifier);
                break;
            case 4:
                gui::drag(pane, place(pane), place(pane));
                break;
            case 5:
                gui::click(pane, place(pane));
                break;
            case 6:
                gui::click(*tree, place(*tree), Qt::RightButton);
                break;
            default:
                // Letters in the tree are commands, as T and L are for timers, so text is typed
                // elsewhere only. The cases 7 and 8 both end here.
                if (focus != tree->widget()) QTest::keyClicks(focus, anyOf(texts));
            }
            gui::settle();
            const HTREEITEM selected = tree->GetSelectedItem();
            // The view's mark and the control's selection are kept apart, so they are compared
            // after each step. The number printed on failure counts down: it tells how many steps
            // were left.
            ASSERT_EQ(marked(), selected ? std::string(tree->GetItemText(selected)) + "; " : "") << step;
            ASSERT_EQ(tree->getSelectedHandler(), editor->getHandler()) << step;
            const auto [bold, expected] = boldStates();
            ASSERT_EQ(bold, expected) << step;
        }
        // OK is refused while a line is wrong, so the editor first goes back to what is stored.
        editor->showAgain(); // what is wrong in it goes
        gui::press(*dialog, okButton);
    });
    ASSERT_TRUE(edited);
    *lever->accessFSM() = *edited;
    // The lever has the edited machine now; reading all its messages again shows whether anything
    // wrong has slipped in.
    CString report;
    KV_FSMMsgEditorController::instance().validateFSMs(level.accessLevel(), nullptr, report);
    EXPECT_EQ(report, "");
}

// Escape and Return in the tree must not end the dialog, whereas Cancel does so even with a wrong
// line in the editor.
TEST_F(FSMEditorDlgTest, CancelLeavesTheMachine) {
    EXPECT_FALSE(edit([&] {
        select("T_Activate");
        gui::key(*tree, Qt::Key_Escape);
        gui::key(*tree, Qt::Key_Return);
        EXPECT_TRUE(IsWindow(dialog));
        writeAt("this->", " nonsense");
        gui::press(*dialog, cancelButton);
    }));
    EXPECT_TRUE(renames.empty());
}

} // namespace
