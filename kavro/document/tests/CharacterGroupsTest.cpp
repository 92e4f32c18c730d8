/*
 * Tests how character groups are renamed, deleted, checked for their names and managed in the
 * dialog. The fixture makes a level with one added group, two enemies in it and an FSM whose five
 * messages name it in different ways. The tests copy the messages and the group table, make a
 * change, look at both, then undo it and expect the copies to match again.
 */
#include "kavro/document/CharacterGroupsDlg.h"
#include "kavro/edits/tests/Level.h"
#include "platform/windows/tests/Modal.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityFSM.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Pair;

namespace {

class CharacterGroupsTest : public LevelTest {
protected:
    CharacterGroupsTest() {
        addCharacterGroup(*document.getDocument(), "Guards", records);
        // Drops the record of adding the group, while the group itself stays. Each test then
        // starts with empty records and undoes only its own change.
        records.front()->destroy();
        records.clear();
        // The enemies name the group in lower case and still count as members of "Guards", so
        // names have to be compared without regard to case.
        for (const char* name : {"a", "b"})
            add<KV_LevelEntityEnemy>(document.accessLevel(), name)->setGroup("guards");
        lever = add<KV_LevelEntityFSM>(document.accessLevel(), "Lever");
        lever->createFSM();
        // A change of the group has to reach the first two messages only. The others must keep
        // their text: AI_SetTarget with two arguments, a different function, and a line that is
        // commented out and therefore has no name or arguments.
        write("a->AI_SetTarget( Guards );", "AI_SetTarget", {"Guards"});
        write("a->AI_SetTargetGroups( Wolves, Guards );", "AI_SetTargetGroups", {"Wolves", "Guards"});
        write("a->AI_SetTarget( Wolves, Guards );", "AI_SetTarget", {"Wolves", "Guards"});
        write("a->Say( Guards );", "Say", {"Guards"});
        write("# a->AI_SetTarget( Guards );", "", {});
    }
    // Text, name and arguments are set apart from each other, with no parsing in between, so the
    // caller has to make them agree.
    void write(const char* text, const char* name, std::vector<E_FSM::Name> arguments) {
        E_FSM::Message message;
        message.m_text = text;
        message.m_name = name;
        message.m_arguments = std::move(arguments);
        lever->accessFSM()->createMessageHandler("Event")->sendAfter.push_back(message);
    }
    std::vector<std::string> lines() const {
        std::vector<std::string> texts;
        lever->getFSM()->forEachMessage(
            [&](const E_FSM::Message& message) { texts.push_back(message.m_text.c_str()); });
        return texts;
    }
    // Refers to the document's live table. The tests store it with "const auto", which copies it;
    // a reference would change along with the document.
    const std::map<R_StringI, int>& groups() { return document.getDocument()->getAICharacterGroups(); }

    KV_UndoRecords records;
    KV_LevelEntity* lever;
};

TEST_F(CharacterGroupsTest, ARenameReachesEnemiesAndMessages) {
    const auto linesBefore = lines();
    const auto groupsBefore = groups();
    renameCharacterGroup(*document.getDocument(), "Guards", "Rebels", records);
    EXPECT_THAT(groups(), ElementsAre(Pair("", 0), Pair("PLAYER_GROUP", 0), Pair("Rebels", 2)));
    // Changed messages are written anew from their name and arguments and lose the blanks within
    // the brackets. Untouched ones keep theirs, which shows that they were not rewritten.
    EXPECT_THAT(lines(), ElementsAre("a->AI_SetTarget(Rebels);", "a->AI_SetTargetGroups(Wolves,Rebels);",
                                     "a->AI_SetTarget( Wolves, Guards );", "a->Say( Guards );",
                                     "# a->AI_SetTarget( Guards );"));
    // From the last record to the first, as a later change may build on an earlier one.
    for (; !records.empty(); records.pop_back()) records.back()->undo();
    EXPECT_EQ(lines(), linesBefore);
    EXPECT_EQ(groups(), groupsBefore);
}

TEST_F(CharacterGroupsTest, ADeletedGroupLeavesNothingBehind) {
    const auto linesBefore = lines();
    const auto groupsBefore = groups();
    deleteCharacterGroup(*document.getDocument(), "Guards", records);
    // The two enemies are not lost but fall to the empty group, which goes from 0 to 2.
    EXPECT_THAT(groups(), ElementsAre(Pair("", 2), Pair("PLAYER_GROUP", 0)));
    // Both messages are gone as a whole, even the one that also named Wolves.
    EXPECT_THAT(lines(), ElementsAre("a->AI_SetTarget( Wolves, Guards );", "a->Say( Guards );",
                                     "# a->AI_SetTarget( Guards );"));
    for (; !records.empty(); records.pop_back()) records.back()->undo();
    EXPECT_EQ(lines(), linesBefore);
    EXPECT_EQ(groups(), groupsBefore);
}

TEST_F(CharacterGroupsTest, RefusesNames) {
    MFC_GroupValidator validator(*document.getDocument());
    // An empty reason means that the name is accepted and no error is set. "guards" is refused
    // because "Guards" exists.
    const std::pair<const char*, const char*> cases[] = {{"", "Group name cannot be empty"},
                                                         {"0", "0 (zero) is an illegal name for a group!"},
                                                         {"guards", "Group already exists"},
                                                         {"two words", "Not a valid group name"},
                                                         {"Wolves", ""}};
    for (const auto& [text, reason] : cases) {
        std::string error;
        EXPECT_EQ(validator.validate(text, error), !*reason);
        EXPECT_EQ(error, reason);
    }
}

TEST_F(CharacterGroupsTest, OneVisitOfTheDialogIsOneStep) {
    KV_addTextDialogs();
    MFC_AICharacterGroupsDlg::addTemplate();
    KV_ManageAICharacterGroupsCommand command;
    // The numbers of the dialog's controls: 2031 for the list, then 2032, 2033 and 2034 for the
    // buttons.
    enum { list = 2031, rename, add, remove };
    // The answer has to be prepared before the button is pressed, because SendMessage returns only
    // after the prompt has been closed.
    const auto pressAndAnswer = [](CWnd& dialog, int button, const char* name) {
        gui::whenModal([=](QWidget& prompt) {
            gui::enter(*CWnd::fromWidget(&prompt), 1001, name);
            gui::press(*CWnd::fromWidget(&prompt), IDOK);
        });
        dialog.SendMessage(WM_COMMAND, static_cast<WPARAM>(button));
    };
    const auto linesBefore = lines();
    const auto groupsBefore = groups();
    const testkit::Messages messages;
    gui::whenModal([&](QWidget& widget) {
        CWnd& dialog = *CWnd::fromWidget(&widget);
        auto& groups = static_cast<CListCtrl&>(*dialog.GetDlgItem(list));
        gui::press(dialog, remove); // nothing is selected
        // Row 2 is PLAYER_GROUP, as the order is "", Guards, PLAYER_GROUP. The two presses of
        // remove, without a selection and on this row, bring one message in all and delete
        // nothing.
        groups.SetItemState(2, LVIS_SELECTED, LVIS_SELECTED);
        gui::press(dialog, remove);
        pressAndAnswer(dialog, add, "Wolves");
        EXPECT_EQ(groups.GetItemText(groups.GetNextItem(-1, LVNI_SELECTED), 0), "Wolves");
        // The new group is selected after it was added, so Guards in row 1 has to be selected
        // again before the rename.
        groups.SetItemState(1, LVIS_SELECTED, LVIS_SELECTED);
        pressAndAnswer(dialog, rename, "Rebels");
        gui::picture(dialog, "character groups");
        // Escape closes the dialog but does not discard the changes: the command still reports a
        // changed document.
        gui::key(dialog, Qt::Key_Escape);
    });
    EXPECT_EQ(command.execute(nullptr), KV_DOCUMENT_CHANGED);
    EXPECT_THAT(messages.texts, ElementsAre("Cannot delete group"));
    EXPECT_THAT(groups(),
                ElementsAre(Pair("", 0), Pair("PLAYER_GROUP", 0), Pair("Rebels", 2), Pair("Wolves", 0)));
    // Adding and renaming make one step together, so a single undo takes both back.
    EXPECT_EQ(document.getUndoStack()->getStepCount(), 1);
    undo();
    EXPECT_EQ(lines(), linesBefore);
    EXPECT_EQ(groups(), groupsBefore);

    // A visit that changes nothing must not leave a step in the history.
    gui::whenModal([](QWidget& widget) { gui::press(*CWnd::fromWidget(&widget), IDOK); });
    EXPECT_EQ(command.execute(nullptr), KV_DONE);
    EXPECT_TRUE(document.getUndoStack()->isEmpty());
}

} // namespace
