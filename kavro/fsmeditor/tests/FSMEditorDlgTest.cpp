#include "kavro/fsmeditor/FSMEditorDlg.h"

#include "bedrock/File.h"
#include "kavro/framework/TextDialogs.h"
#include "kavro/fsmeditor/FSMMsgEditorController.h"
#include "platform/windows/Messages.h"
#include "platform/windows/tests/Modal.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/fsm/tests/Level.h"
#include "testkit/Source.h"

#include <gmock/gmock.h>

#include <filesystem>

using testing::ElementsAre;
using Rename = KV_FSMEditUndo::SRename;

namespace {

constexpr int messageEditor = 2000, okButton = 2001, cancelButton = 2002, statusBar = 2003,
              handlerTree = 2004;

struct FSMEditorDlgTest : testing::Test {
    FSMEditorDlgTest() {
        KV_addFSMEditorDialog();
        std::filesystem::copy(testkit::source("samples/messages.txt"), folder.path());
        R_File::setFileSystemRoot(folder.path().c_str());
        E_FSM& fsm = *lever->accessFSM();
        fsm.addState("up");
        fsm.addState("down");
        fsm.addTimer("delay", false, 3);
        E_FSM::Messages& messages = fsm.createMessageHandler("T_Activate")->sendBefore;
        EXPECT_TRUE(KV_FSMMsgEditorController::instance().parseMessage(
            fsm, "T_Activate", messages.emplace_back(), "this->FSM_Switch( down );"));
    }

    // Lets the user act in the dialog, and gives back what it gives back.
    std::unique_ptr<E_FSM> edit(std::function<void()> act) {
        gui::whenModal([&](QWidget& widget) {
            dialog = CWnd::fromWidget(&widget);
            editor = static_cast<MFC_FSMMessageEditor*>(dialog->GetDlgItem(messageEditor));
            tree = static_cast<MFC_FSMTreeCtrl*>(dialog->GetDlgItem(handlerTree));
            act();
        });
        return std::unique_ptr<E_FSM>(
            KV_FSMMsgEditorController::instance().editFSM(lever->getFSM(), renames));
    }
    void select(const char* handler) {
        tree->selectHandler(handler);
        gui::settle();
    }
    void writeAt(const char* line, const char* text) { // at the end of a line of the editor
        for (int i = 0; i < editor->GetLineCount(); ++i)
            if (std::string(editor->GetLine(i)).starts_with(line)) {
                const int end = editor->LineIndex(i) + editor->LineLength(editor->LineIndex(i));
                editor->SetSel(end, end);
            }
        editor->SetFocus();
        gui::type(*editor, text);
        gui::settle();
    }
    std::string status(int part) {
        return std::string(static_cast<CStatusBarCtrl*>(dialog->GetDlgItem(statusBar))->GetText(part));
    }

    testkit::TemporaryFolder folder;
    Level level;
    KV_LevelEntity* lever = level.add<KV_LevelEntityTrigger>("Lever");
    std::vector<Rename> renames;
    CWnd* dialog = nullptr;
    MFC_FSMMessageEditor* editor = nullptr;
    MFC_FSMTreeCtrl* tree = nullptr;
};

TEST_F(FSMEditorDlgTest, WritesMessagesAndShowsWhatIsWrong) {
    const auto edited = edit([&] {
        select("T_Activate");
        EXPECT_EQ(status(0), "Ln 1       Col1   ");
        // An empty section can be written in, its headlines cannot.
        const int empty = editor->LineIndex(editor->GetLineCount() - 2);
        editor->SetSel(empty, empty);
        editor->SetFocus();
        gui::type(*editor, "this->FSM_Sw");
        gui::settle();
        gui::picture(*dialog, "fsmeditor-list");
        gui::key(*editor, Qt::Key_Tab);
        gui::type(*editor, "(nowhere);");
        gui::settle();
        EXPECT_EQ(status(1), "Invalid argument value!! Token : TOKEN_IDENTIFIER (nowhere)!");
        gui::picture(*dialog, "fsmeditor-wrong");

        // With a wrong line there is no way out but to give up.
        gui::press(*dialog, okButton);
        select("Startup");
        EXPECT_EQ(tree->getSelectedHandler(), "T_Activate");
        EXPECT_EQ(editor->getHandler(), "T_Activate");
        gui::key(*editor, Qt::Key_Escape);
        for (int i = 0; i < 2; ++i) gui::key(*editor, Qt::Key_End);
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
    EXPECT_EQ(handler.sendAfter[0].m_pTarget, lever);
    EXPECT_EQ(handler.sendBefore.size(), 1u);
    EXPECT_TRUE(lever->getFSM()->getMessageHandler("T_Activate")->sendAfter.empty());
}

TEST_F(FSMEditorDlgTest, AddsRenamesAndRemovesStates) {
    const auto edited = edit([&] {
        select("T_Activate");
        editor->SetFocus();
        gui::key(*editor, Qt::Key_S, Qt::AltModifier);
        gui::settle();
        ASSERT_NE(tree->GetEditControl(), nullptr);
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
        EXPECT_EQ(editor->getHandler(), "FSM_Switch(low)");
        select("FSM_Switch(up)");
        gui::key(*tree, Qt::Key_Delete);
        gui::settle();
        select("T_Activate");
        writeAt("this->", "x");
        EXPECT_EQ(editor->GetLine(2), "this->FSM_Switch( low );x");
        gui::key(*editor, Qt::Key_Backspace);
        gui::settle();
        gui::picture(*dialog, "fsmeditor-states");
        gui::press(*dialog, okButton);
    });
    ASSERT_TRUE(edited);
    EXPECT_THAT(edited->getStates(), ElementsAre("broken", "low"));
    EXPECT_STREQ(edited->getMessageHandler("T_Activate")->sendBefore[0].m_text.c_str(),
                 "this->FSM_Switch( low );");
    ASSERT_EQ(renames.size(), 2u);
    EXPECT_EQ(renames[0].newName, "low");
    EXPECT_EQ(renames[1].newName, "");
}

TEST_F(FSMEditorDlgTest, OffersForTimersWhatTheyCanDo) {
    KV_addTextDialogs();
    const auto edited = edit([&] {
        select("OnStartTimer(delay)");
        const HTREEITEM timer = tree->GetParentItem(tree->GetSelectedItem());
        tree->SelectItem(tree->GetParentItem(timer));
        std::vector<std::string> enabled;
        QTimer::singleShot(0, qApp, [&] {
            auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            ASSERT_NE(menu, nullptr);
            for (const QAction* action : menu->actions())
                if (action->isEnabled()) enabled.push_back(action->text().toStdString());
            menu->close();
        });
        CRect place;
        tree->GetItemRect(tree->GetSelectedItem(), place, TRUE);
        tree->ClientToScreen(place);
        tree->SendMessage(WM_CONTEXTMENU, 0, place.CenterPoint().toParam());
        EXPECT_THAT(enabled, ElementsAre("Add FSM Timer"));

        tree->SelectItem(timer);
        gui::key(*tree, Qt::Key_T);
        gui::whenModal([](QWidget& widget) {
            CWnd& prompt = *CWnd::fromWidget(&widget);
            gui::enter(prompt, 1001, "0.5");
            gui::press(prompt, IDOK);
        });
        gui::key(*tree, Qt::Key_L);
        EXPECT_EQ(tree->GetItemText(timer), "delay - 0.5s");
        EXPECT_EQ(tree->GetItemState(timer, TVIS_BOLD), TVIS_BOLD);
        gui::press(*dialog, okButton);
    });
    ASSERT_TRUE(edited);
    EXPECT_TRUE(edited->getTimerData("delay")->looping);
    EXPECT_EQ(edited->getTimerData("delay")->duration, 0.5f);
}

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
