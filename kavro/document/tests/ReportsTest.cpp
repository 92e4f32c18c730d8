/*
 * Checks the texts that the editor writes about a level: messages sent during animations, machines
 * as XML and as a web page, and the files that prefabs and textures refer to. The last two tests
 * also let a command move those references and save the level. Dialogs are answered by
 * testkit::Messages, which takes the answers and collects the texts, and by a function given to
 * gui::whenModal that presses a button. Both have to be in place before execute, which runs the
 * dialogs.
 */
#include "kavro/document/FSMDumpCommands.h"
#include "kavro/document/FileReferencesCommand.h"
#include "kavro/edits/tests/Level.h"
#include "kavro/framework/TextDialogs.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Settings.h"
#include "platform/windows/tests/Modal.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <gmock/gmock.h>

#include <sstream>

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

class ReportsTest : public LevelTest {
protected:
    KV_LevelEntity* addMachine(const char* name) {
        auto* const entity = add<KV_LevelEntityFSM>(document.accessLevel(), name);
        entity->createFSM();
        return entity;
    }
    // The file name contains characters that XML reserves, so the header shows whether they are
    // escaped. With an empty search text, machines are not filtered by name.
    std::string xml(const char* searched = "") {
        std::ostringstream os;
        writeMachinesAsXML(os, *document.getDocument(), "x:\\<a> & b.lv2", searched);
        return os.str();
    }
};

TEST_F(ReportsTest, TellsWhatIsSentDuringAnimations) {
    E_FSM::Message step, stop;
    step.m_text = "this->Step();";
    stop.m_text = "this->Stop();";
    KV_LevelEntity* const door = addMachine("Door");
    // The animation's name has parentheses of its own, so the name must not end at the first
    // closing one. The lower case animation is written as Animation in the report.
    door->accessFSM()->createMessageHandler("animation(open (2))")->sendOnState = {{"Enter1st", {step}},
                                                                                   {"Leave1st", {stop}}};
    addMachine("Silent");
    const std::string expected = "=============== FSM ===============\n::Door\n"
                                 "%%  Enter1st: Animation(open (2))\n\t%%  this->Step();\n"
                                 "%%  Leave1st: Animation(open (2))\n\t%%  this->Stop();\n";
    std::ostringstream all, selected;
    writeAnimationMessages(all, *document.getDocument());
    EXPECT_EQ(all.str(), expected);
    // A selection limits the report to what is selected. Silent sends nothing during animations,
    // so not even the heading is written.
    select({document.accessLevel()->hasChildNamed("Silent")});
    writeAnimationMessages(selected, *document.getDocument());
    EXPECT_EQ(selected.str(), "");
}

TEST_F(ReportsTest, TheXMLHoldsASelectionAndWhatIsSentToIt) {
    KV_LevelEntity *const door = addMachine("Door"), *const lever = addMachine("Lever");
    tell(lever, door);
    tell(lever, lever);
    // Clock speaks to the lever alone, so it has to be missing once the door is selected.
    tell(addMachine("Clock"), lever);
    EXPECT_THAT(xml(), AllOf(HasSubstr("<level filename=\"x:\\&lt;a&gt; &amp; b.lv2\">\n"),
                             HasSubstr("<FSM name=\"::Door\""), HasSubstr("<FSM name=\"::Clock\"")));
    // The search ignores case: clock finds ::Clock.
    EXPECT_THAT(xml("clock"), AllOf(HasSubstr("::Clock"), Not(HasSubstr("::Door"))));
    select({door});
    const std::string text = xml();
    EXPECT_THAT(text, AllOf(HasSubstr("::Door"), HasSubstr("::Lever"), Not(HasSubstr("::Clock"))));
    // Equal positions from the front and from the back mean that there is no second message. The
    // one that the lever sends to itself is left out.
    EXPECT_EQ(text.find("<message>"), text.rfind("<message>")) << "only the one about the door";
}

TEST_F(ReportsTest, AWebPageShowsTheMachines) {
    KV_addTextDialogs();
    // The byte 80 is the euro sign in the Windows code page 1252. The XML keeps the byte, the web
    // page shows the sign as Unicode.
    tell(addMachine("<b>Door\x80"), addMachine("Lever"));
    const std::string folder = platform::programFolder() + "/";
    ::unsetenv("DISPLAY");
    ::unsetenv("WAYLAND_DISPLAY");
    // Without the two display variables the page cannot be opened. The command reports that in one
    // message, but still succeeds and leaves both files in the program folder.
    testkit::Messages messages;
    gui::whenModal([](QWidget& widget) { gui::press(*CWnd::fromWidget(&widget), IDOK); });
    EXPECT_EQ(KV_DumpFSMsCommand().execute(nullptr), KV_DONE);
    EXPECT_THAT(messages.texts,
                testing::ElementsAre("Couldn't open " + folder + "fsm_dump.html: There is no desktop"));
    EXPECT_THAT(testkit::readFile(folder + "fsm_dump.xml"), HasSubstr("<FSM name=\"::&lt;b&gt;Door\x80\""));
    EXPECT_THAT(testkit::readFile(folder + "fsm_dump.html"),
                AllOf(HasSubstr("::&lt;b&gt;Door\u20AC<small>"), HasSubstr("::Lever")));
}

TEST_F(ReportsTest, MovesReferencesToWhereTheFilesAre) {
    KV_addTextDialogs();
    const testkit::TemporaryFolder folder;
    document.SetPathName((folder / "level.lv2").c_str(), FALSE);
    const auto place = [&](const char* type) {
        auto* const prefab = add<KV_LevelEntityPrefab>(document.accessLevel(), "prefab");
        prefab->setPrefabType(type);
        return prefab;
    };
    KV_LevelEntityPrefab* const moved = place("X:\\Art\\Levels\\Prefabs\\Lamp.pre");
    KV_LevelEntityPrefab* const other = place("y:\\lamp.pre");
    const char* names[] = {"x:\\textures", "x:\\TexturesOld\\a.dds", "y:\\textures\\b.dds"};
    for (const char* name : names) document.accessTextures()->addNew()->setName(name);
    // Prefabs come first, then an empty line, then textures, and all paths are written with
    // forward slashes.
    const CString list = "X:/Art/Levels/Prefabs/Lamp.pre\r\ny:/lamp.pre\r\n\r\nx:/textures\r\n"
                         "x:/TexturesOld/a.dds\r\ny:/textures/b.dds\r\n";
    EXPECT_EQ(listFileReferences(*document.getDocument()), list);

    KV_ChangeFileReferencesCommand command;
    // Gives the undo stack something to lose: it has to survive the answer No and be emptied by
    // Yes.
    document.getUndoStack()->pushSelectionUndo();
    // No comes first, because Yes changes the references and the second pass could not start from
    // the old ones.
    for (const platform::Answer answer : {platform::Answer::No, platform::Answer::Yes}) {
        const testkit::Messages messages{answer};
        gui::whenModal([](QWidget& widget) { gui::press(*CWnd::fromWidget(&widget), IDCANCEL); });
        EXPECT_EQ(command.execute(nullptr), answer == platform::Answer::Yes ? KV_DONE : KV_NOT_EXECUTED);
        EXPECT_EQ(document.getUndoStack()->isEmpty(), answer == platform::Answer::Yes);
        EXPECT_EQ(document.IsModified(), answer == platform::Answer::Yes);
        EXPECT_EQ(messages.texts.size(), 1u);
    }
    // The list is written next to the level, whose path was set above.
    EXPECT_EQ(testkit::readFile(folder / "prefab_and_texture_files.txt"), std::string(list));
    // The part up to the file name is replaced and put in lower case; the name itself keeps its
    // capital.
    EXPECT_EQ(moved->getPrefabType(), "x:\\art\\ps2\\levels\\prefabs\\Lamp.pre");
    EXPECT_EQ(other->getPrefabType(), "y:\\lamp.pre");
    std::vector<std::string> now;
    for (const KV_Texture& texture : document.getTextures()->list()) now.emplace_back(texture.name());
    // The beginning x:\textures is matched without regard to case and even inside a folder name,
    // so TexturesOld becomes texturesOld. Drive y: is left alone.
    EXPECT_THAT(now, testing::ElementsAre("x:\\art\\ps2\\textures", "x:\\art\\ps2\\texturesOld\\a.dds",
                                          "y:\\textures\\b.dds"));
}

// An open level knows its path on the disk, not the drive letter.
TEST_F(ReportsTest, SavesTheLevelWhereLevelsLieNow) {
    KV_addTextDialogs();
    const testkit::TemporaryFolder drive;
    // Maps X: to the temporary folder. The settings are shared, so the last line of the test maps
    // the drive to the root again.
    ASSERT_TRUE(platform::sharedSettings().setString("Drives", "X:", drive.path().string()));
    std::filesystem::create_directories(drive / "Art/Levels");
    document.SetPathName("x:\\art\\levels\\one.lv2", FALSE);
    KV_Texture* const chosen = document.accessTextures()->addNew();
    chosen->setName(platform::storedName(drive / "Textures/a.dds").c_str());

    const auto moveReferences = [](std::initializer_list<platform::Answer> answers) {
        const testkit::Messages messages(answers);
        gui::whenModal([](QWidget& widget) { gui::press(*CWnd::fromWidget(&widget), IDCANCEL); });
        EXPECT_EQ(KV_ChangeFileReferencesCommand().execute(nullptr), KV_DONE);
        // A question more or less than there are answers fails the test.
        EXPECT_EQ(messages.texts.size(), answers.size());
    };
    // The folder is spelled PS2 here and ps2 by the command, so the file in the way must be found
    // regardless of case.
    const std::string other = drive.write("Art/PS2/Levels/one.lv2", "somebody else's");
    // Yes moves the references, No refuses to overwrite the file. The level then stays unsaved and
    // counts as modified.
    moveReferences({platform::Answer::Yes, platform::Answer::No});
    EXPECT_EQ(testkit::readFile(other), "somebody else's");
    EXPECT_TRUE(document.IsModified());
    std::filesystem::remove_all(drive / "Art/PS2");
    // Nothing is in the way any more, so there is one question and the level is saved.
    moveReferences({platform::Answer::Yes});
    // Art exists on the disk and keeps its spelling, while the folders below it are created anew
    // in lower case.
    const std::string saved = drive / "Art/ps2/levels/one.lv2";
    EXPECT_TRUE(std::filesystem::exists(saved));
    EXPECT_EQ(platform::diskPath(document.GetPathName().GetString()), saved);
    EXPECT_FALSE(document.IsModified());
    // Still one art\ps2 after two runs: a reference that was moved is not moved again.
    EXPECT_EQ(chosen->name(), "x:\\art\\ps2\\textures\\a.dds");
    EXPECT_TRUE(platform::sharedSettings().setString("Drives", "X:", "/"));
}

} // namespace
