/*
 * Runs the FSM commands against a real document with two entities, Door and Lever, whose messages
 * are parsed from text and compared as text again. Dialogs are answered by callbacks that have to
 * be set before the command runs, because execute does not return while a dialog is open. The
 * tests cover edits of a machine that other machines refer to, when the edit command is available,
 * and the replacement of database names with and without prompts. Most of them also check the undo
 * stack or that the old lines come back.
 */
#include "bedrock/File.h"
#include "kavro/commands/fsm/EditFSMCommand.h"
#include "kavro/commands/fsm/ReplaceDBNameCommand.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/TextDialogs.h"
#include "kavro/fsmeditor/FSMEditorDlg.h"
#include "kavro/fsmeditor/FSMMsgEditorController.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/tests/Modal.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "testkit/Source.h"

#include <gmock/gmock.h>

#include <filesystem>

using testing::ElementsAre;
using Rename = KV_FSMEditUndo::SRename;

namespace {

// A machine with two states and an event, and another that uses them.
class FSMCommandsTest : public testing::Test {
protected:
    // The root of the file system becomes a temporary folder with a copy of the message
    // definitions in it, and this happens before the document is made. The door gets its states
    // and its event first, as the lines written afterwards name them.
    FSMCommandsTest() {
        std::filesystem::copy(testkit::source("samples/messages.txt"), folder.path());
        R_File::setFileSystemRoot(folder.path().c_str());
        document.OnNewDocument();
        door = add("Door");
        lever = add("Lever");
        for (const char* state : {"A", "B"}) door->accessFSM()->addState(state);
        door->accessFSM()->addCustomEvent("knock");
        for (const char* line : {"::Door->FSM_Switch( A );", "# ::Door->FSM_Switch( A );",
                                 "::Door->FSM_Send( knock );", "::Door->FSM_Switch( B );"})
            write(lever, line);
        write(door, "this->FSM_Switch( A );");
    }

    KV_LevelEntity* add(const char* name) {
        auto* const entity = R_new<KV_LevelEntityFSM>();
        entity->setDocument(document.getDocument());
        entity->setName(name, true);
        document.accessLevel()->add(entity, true);
        entity->createFSM();
        return entity;
    }
    // Appends one parsed line to what "Startup" sends. Calling it again for the same entity adds
    // to the same list, which is how the lever comes to have four lines in this order.
    static void write(KV_LevelEntity* entity, const char* line) {
        E_FSM::Messages& messages = entity->accessFSM()->createMessageHandler("Startup")->sendBefore;
        EXPECT_TRUE(KV_FSMMsgEditorController::instance().parseMessage(*entity->getFSM(), "Startup",
                                                                       messages.emplace_back(), line))
            << line;
    }
    // The text of each message in the machine, comments included, so a comparison also shows that
    // commented lines were left alone.
    static std::vector<std::string> lines(const KV_LevelEntity* entity) {
        std::vector<std::string> texts;
        entity->getFSM()->forEachMessage(
            [&](const E_FSM::Message& message) { texts.push_back(message.m_text.c_str()); });
        return texts;
    }

    testkit::TemporaryFolder folder;
    MFC_KavroDoc document;
    KV_LevelEntity *door, *lever;
};

TEST_F(FSMCommandsTest, SwappedNamesAreFollowedAndOneUndoBringsAllBack) {
    const auto doorBefore = lines(door), leverBefore = lines(lever);
    // The swap needs a third name: A becomes x, B becomes A, then x becomes B. The list given to
    // applyFSMEdit has only the outcome, A to B and B to A.
    E_FSM edited(*door->getFSM());
    edited.renameState("A", "x");
    edited.renameState("B", "A");
    edited.renameState("x", "B");
    edited.deleteCustomEvent("knock");
    KV_EditSelectedEntityFSMCommand command;
    applyFSMEdit(document, *door->accessFSM(), edited,
                 {{door, "A", "B", Rename::State},
                  {door, "B", "A", Rename::State},
                  {door, "knock", "", Rename::CustomEvent}},
                 &command);
    // Each line is renamed once: applied one after the other, the two renames would turn A into B
    // and back into A. The line that sent the deleted event is gone, and the commented one still
    // says A.
    EXPECT_THAT(lines(lever), ElementsAre("::Door->FSM_Switch( B );", "# ::Door->FSM_Switch( A );",
                                          "::Door->FSM_Switch( A );"));
    EXPECT_THAT(lines(door), ElementsAre("this->FSM_Switch( B );"));
    EXPECT_EQ(document.getUndoStack()->getStepCount(), 1);
    EXPECT_EQ(document.getUndoStack()->getLast()->command, &command);

    document.getUndoStack()->popLast()->undo();
    EXPECT_EQ(lines(lever), leverBefore);
    EXPECT_EQ(lines(door), doorBefore);
    EXPECT_TRUE(door->getFSM()->hasCustomEvent("knock"));
}

TEST_F(FSMCommandsTest, EditsOneSelectedEntityWithAMachine) {
    KV_EditSelectedEntityFSMCommand command;
    EXPECT_FALSE(command.canExecute());
    document.accessSelection()->add(door);
    EXPECT_TRUE(command.canExecute());
    // With two entities selected it is no longer clear which one to edit, and execute refuses by
    // itself too, without relying on canExecute.
    document.accessSelection()->add(lever);
    EXPECT_FALSE(command.canExecute());
    EXPECT_EQ(command.execute(nullptr), KV_NOT_EXECUTED);
}

TEST_F(FSMCommandsTest, AnAcceptedEditIsOneStep) {
    KV_addFSMEditorDialog();
    KV_EditSelectedEntityFSMCommand command;
    document.accessSelection()->add(door);
    // The first button must leave the stack empty, and the second must add exactly one step. The
    // comparison below yields 0 or 1, which is the expected count in each round.
    for (const auto& [button, result] : {std::pair(2002, KV_NOT_EXECUTED), {2001, KV_DOCUMENT_CHANGED}}) {
        gui::whenModal(
            [&, button = button](QWidget& widget) { gui::press(*CWnd::fromWidget(&widget), button); });
        EXPECT_EQ(command.execute(nullptr), result);
        EXPECT_EQ(document.getUndoStack()->getStepCount(), result == KV_DOCUMENT_CHANGED);
    }
}

TEST_F(FSMCommandsTest, AsksForTheNamesToReplace) {
    KV_addTextDialogs();
    // The callback returns a reference, so the path is static and outlives the call. It has to be
    // set before createInstance, which loads from there.
    KV_Scenedoc::instance()->setSharedDBPathCallback([]() -> CString& {
        static CString path = testkit::source("samples/shareddb");
        return path;
    });
    ASSERT_NE(KV_SharedDB::createInstance(), nullptr);
    write(lever, "player->LI_CreateLevelItemToBone( Pistol, Hip );");
    const std::vector<std::string> before = lines(lever);

    std::vector<std::string> preselected;
    // Chooses in one prompt after the other.
    const std::function<void(std::vector<const char*>)> choose = [&](std::vector<const char*> answers) {
        if (answers.empty()) return;
        gui::whenModal([&, answers](QWidget& widget) {
            CWnd& prompt = *CWnd::fromWidget(&widget);
            auto& list = static_cast<CComboBox&>(*prompt.GetDlgItem(1002));
            // Read before anything is selected, to learn what the dialog itself proposes.
            CString first;
            list.GetWindowText(first);
            preselected.emplace_back(first);
            list.SetCurSel(list.FindStringExact(-1, answers.front()));
            // SetCurSel sends no notification, so the dialog would not hear of the choice without
            // this message.
            prompt.SendMessage(WM_COMMAND, MAKEWPARAM(1002, CBN_SELCHANGE),
                               reinterpret_cast<LPARAM>(list.GetSafeHwnd()));
            gui::press(prompt, IDOK);
            choose({answers.begin() + 1, answers.end()});
        });
    };
    KV_ReplaceDBNameInFSMsCommand command;
    // Type, old name and new name. A level item has no category, so there is no prompt for one as
    // there would be for a sound.
    choose({"Level Item", "Pistol", "First Aid"});
    EXPECT_EQ(command.execute(nullptr), KV_DOCUMENT_CHANGED);
    // The new name contains a space and is therefore quoted in the text; the bone is as it was.
    EXPECT_EQ(lines(lever).back(), "player->LI_CreateLevelItemToBone( \"First Aid\", Hip );");
    EXPECT_EQ(preselected.front(), "Sound") << "though it is not the first in the list";
    EXPECT_EQ(preselected.back(), "") << "one Enter too many would take any name";
    document.getUndoStack()->popLast()->undo();
    EXPECT_EQ(lines(lever), before);

    const testkit::Messages messages;
    // One answer is enough: no message uses a weapon, so the command stops with a message box
    // after the type is chosen.
    choose({"Weapon"});
    EXPECT_EQ(command.execute(nullptr), KV_NOT_EXECUTED);
    EXPECT_THAT(messages.texts, ElementsAre("Couldn't find any arguments of this type from the level."));
    // The database is a single shared instance and would otherwise outlive this test.
    KV_SharedDB::deleteInstance();
}

TEST_F(FSMCommandsTest, ReplacesNamesOfTheDatabaseWhereTheyMeanIt) {
    E_FSM::Messages& messages = lever->accessFSM()->createMessageHandler("Startup")->sendBefore;
    // Leaves two of the lever's four lines, and both are overwritten below. The second differs
    // from the first only by the comment mark in its text.
    messages.resize(2);
    messages[0].m_name = "LI_CreateLevelItemToBone"; // an item and a bone
    messages[0].m_text = "player->LI_CreateLevelItemToBone(pistol,Pistol);";
    messages[0].m_arguments = {"pistol", "Pistol"};
    messages[1] = messages[0];
    messages[1].m_text = "# " + messages[0].m_text;
    KV_LevelEntity* const level = document.accessLevel();
    // Two arguments read the same but for their case, and only the first is an item. The bone and
    // the commented line add nothing.
    EXPECT_THAT(collectDatabaseNames(level, KV_ARG_LEVEL_ITEM), ElementsAre("pistol"));
    EXPECT_TRUE(collectDatabaseNames(level, KV_ARG_WEAPON).empty());

    const auto before = lines(lever);
    KV_FSMEditUndo undo;
    ArgumentReplacementMap replacements;
    // "PISTOL" has to match the argument "pistol", as case does not count. The weapon entry has
    // the same name under another type and must change nothing.
    replacements[{KV_ARG_LEVEL_ITEM, "PISTOL"}] = "Rifle Ammo";
    replacements[{KV_ARG_WEAPON, "pistol"}] = "Gun";
    replaceDatabaseNames(level, replacements, &undo);
    // The changed line is written anew, hence the spaces inside the parentheses; the comment keeps
    // its text to the letter.
    EXPECT_THAT(lines(lever),
                ElementsAre("player->LI_CreateLevelItemToBone( \"Rifle Ammo\", Pistol );", before[1]));
    undo.restore();
    EXPECT_EQ(lines(lever), before);
}

} // namespace
