/*
 * Tests the life of a level as a file: opening, saving, autosaving, closing, and the preferences,
 * shared database and clipboard that go with it. Each test starts with a level of its own, already
 * open, in a temporary folder, while the application, its preferences and its modes are shared by
 * the whole program. Tests that change shared state therefore have to put it back. Message boxes
 * are collected by Messages, which also supplies the answers, and dialogs are served by handlers
 * that are registered before the action that opens them. Autosaves go to a folder beside the
 * program, outside the temporary one, and are removed by hand.
 */
#include "bedrock/MemoryFile.h"
#include "kavro/framework/Resources.h"
#include "kavro/framework/SubMode.h"
#include "kavro/framework/tests/Editor.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Settings.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/document/tests/NewerLevel.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/UISphereEntity.h"
#include "testkit/FullDisk.h"

#include <gmock/gmock.h>

#include <QClipboard>
#include <QFileDialog>
#include <QLineEdit>
#include <fstream>

using platform::Answer;
using testing::ElementsAre;
using testing::HasSubstr;
using testkit::FullDisk;
using testkit::Messages;
using testkit::readFile;

namespace {

// Gives the undo stack an entry without touching the level. Undoing it merely destroys the entry.
class Change : public KV_UndoOperation {
    void undo() override { destroy(); }
};

// A mode that reacts to nothing. One that is held reports that it cannot be interrupted, as in the
// middle of a drag; one that is not held merely waits for input.
class Tool : public KV_SubMode {
public:
    explicit Tool(bool isHeld) : KV_SubMode(IDC_CROSS, "Tool"), m_isHeld(isHeld) {}
    bool isInterruptible() const override { return !m_isHeld; }
    KV_CommandResult execute(KV_CommandParams*) override { return KV_DONE; }
    void onMouseMove(unsigned, int, int) override {}
    void onMouseButton(UINT, unsigned, int, int) override {}

private:
    bool m_isHeld;
};

} // namespace

class DocumentTest : public EditorTest {
protected:
    DocumentTest() { // a run that was stopped may have left some
        // The folder has to exist before autosaves() looks into it, since a directory_iterator
        // throws on a missing one.
        std::filesystem::create_directories(platform::programFolder() + "/Autosave");
        // autosaves() has finished its walk and returned a list before the first file is removed,
        // so the removal cannot disturb the iteration.
        for (const std::filesystem::path& old : autosaves("_level.lv2")) std::filesystem::remove(old);
    }
    // Sets three states that the tests look at separately: the history, the modified flag and the
    // pending autosave. An autosave clears the last and leaves the other two, while a save clears
    // the modified flag and keeps the history.
    static void change() {
        document()->getUndoStack()->push(R_new<Change>());
        document()->SetModifiedFlag(TRUE);
        document()->setAutosavePending(true);
    }
    // The files that autosaves of this level have left.
    static std::vector<std::filesystem::path> autosaves(const char* name) {
        // Names are matched by their end, so "_level.lv2" finds AUTOSAVE0_level.lv2 and
        // AUTOSAVE7_level.lv2 but not AUTOSAVE0_Hall.lv2. The order of the result is unspecified,
        // as a directory_iterator promises none.
        std::vector<std::filesystem::path> found;
        for (const auto& entry : std::filesystem::directory_iterator(platform::programFolder() + "/Autosave"))
            if (entry.path().filename().string().ends_with(name)) found.push_back(entry);
        return found;
    }
};

TEST_F(DocumentTest, ASaveThatFailsLosesNothing) {
    const std::string before = readFile(file);
    change();
    {
        const Messages messages;
        // The shortage ends with this block, so the autosave and the second save further down can
        // succeed.
        const FullDisk full(10'000);
        gui::key(view(), Qt::Key_S, Qt::ControlModifier);
        ASSERT_EQ(messages.texts.size(), 1u);
    }
    EXPECT_EQ(readFile(file), before);
    EXPECT_TRUE(document()->IsModified());
    EXPECT_FALSE(document()->getUndoStack()->isEmpty());

    // The timer runs on, and what it does leaves history and name alone.
    frame().SendMessage(WM_TIMER, MFC_MainFrame::AutosaveTimer);
    const auto saved = autosaves("_level.lv2");
    ASSERT_EQ(saved.size(), 1u);
    // Half the size is a loose bound. It tells a written level from an empty or badly cut one
    // without asking for the same bytes.
    EXPECT_GT(std::filesystem::file_size(saved.front()), before.size() / 2);
    std::filesystem::remove(saved.front());
    EXPECT_TRUE(document()->IsModified());
    EXPECT_FALSE(document()->getUndoStack()->isEmpty());
    EXPECT_EQ(platform::diskPath(document()->GetPathName()), file);
    EXPECT_EQ(document()->GetTitle(), "level.lv2");

    gui::key(view(), Qt::Key_S, Qt::ControlModifier);
    EXPECT_FALSE(document()->IsModified());
    gui::key(view(), Qt::Key_Z, Qt::ControlModifier); // back to before the save
    EXPECT_TRUE(document()->IsModified());
    // change() has pushed a single entry, so one undo empties the stack. That there was something
    // to undo shows that the save kept the history.
    EXPECT_TRUE(document()->getUndoStack()->isEmpty());
    open(file);
    ASSERT_NE(document(), nullptr);
}

// Whoever has crashed, or works beside this editor, may have nothing else left of a level.
TEST_F(DocumentTest, AutosavesReplaceTheOldestAlone) {
    const std::filesystem::path place = platform::programFolder() + "/Autosave";
    // The number comes before the level's name: copy(4) is AUTOSAVE4_level.lv2 in the autosave
    // folder.
    const auto copy = [&](int number) {
        return place / ("AUTOSAVE" + std::to_string(number) + "_level.lv2");
    };
    std::filesystem::create_directories(place);
    std::ofstream(copy(0)) << "of another editor";
    // Number 0 is taken, so the nine autosaves have to find free names: the count goes from 2 in
    // the first pass to 10 in the last. From then on an autosave must replace a file.
    for (int i = 1; i <= 9; ++i) {
        change();
        frame().autosave();
        EXPECT_EQ(autosaves("_level.lv2").size(), std::size_t(i + 1));
    }
    EXPECT_EQ(readFile(copy(0)), "of another editor");
    const auto now = std::filesystem::file_time_type::clock::now();
    std::filesystem::last_write_time(copy(4), now - std::chrono::hours(1));
    std::ofstream(copy(4)) << "";
    // Emptying the file has renewed its time, so it is set back again. Number 4 is now the oldest
    // of the ten, and being empty it shows by its size whether it was replaced.
    std::filesystem::last_write_time(copy(4), now - std::chrono::hours(1));
    change();
    frame().autosave();
    EXPECT_GT(std::filesystem::file_size(copy(4)), 0u);
    EXPECT_EQ(readFile(copy(0)), "of another editor");

    for (const auto& saved : autosaves("_level.lv2")) std::filesystem::remove(saved);
}

// Among the autosaves, later ones would replace it.
TEST_F(DocumentTest, WhatComesFromAnAutosaveIsSavedAsTheLevelItself) {
    change();
    frame().autosave();
    const std::filesystem::path copy = autosaves("_level.lv2").at(0);
    // This file has the name of an autosave but lies in an ordinary folder. It is opened at the
    // end, where it must keep its own name.
    const std::string kept = readFile(copy), own = folder.write("AUTOSAVE0_Hall.lv2", kept);
    std::filesystem::create_symlink(copy.parent_path(), folder / "link");
    const std::filesystem::path older = folder / "older editor/Autosave";
    std::filesystem::create_directories(older);
    std::filesystem::copy(copy, older);
    // Four ways to reach an autosave: the plain folder, the same with a dot at its end, a symbolic
    // link to it, and the Autosave folder of another installation. Comparing paths as text with
    // this program's folder would recognize the first alone.
    for (const std::filesystem::path& place :
         {copy.parent_path(), copy.parent_path() / ".", std::filesystem::path(folder / "link"), older}) {
        const std::string path = place / copy.filename();
        open(path);
        EXPECT_EQ(document()->GetTitle(), "level.lv2") << path;
        EXPECT_TRUE(document()->IsModified()) << "nothing else holds this state";
        EXPECT_FALSE(document()->isAutosavePending()) << "but this copy does";
    }
    change();
    frame().autosave();
    // One is the copy made at the start, the other is new. A title that kept its prefix would have
    // given the new file a longer name, still counted here, so the titles are checked in the loop
    // above.
    EXPECT_EQ(autosaves("_level.lv2").size(), 2u) << "it keeps the level's name";

    std::filesystem::remove(file); // whose name is proposed, in its folder
    // The handler is registered before the key press, because the save does not return while its
    // dialog is open.
    gui::whenModal([&](QWidget& dialog) {
        auto& files = dynamic_cast<QFileDialog&>(dialog);
        EXPECT_EQ(files.selectedFiles(), QStringList(QString::fromStdString(file)));
        QTest::keyClick(files.findChild<QLineEdit*>(), Qt::Key_Return);
    });
    gui::key(view(), Qt::Key_S, Qt::ControlModifier);
    EXPECT_EQ(platform::diskPath(document()->GetPathName()), file);
    EXPECT_FALSE(document()->IsModified());
    // The autosave still has its first bytes, so the save went to the level's file and not back
    // into the copy.
    EXPECT_EQ(readFile(copy), kept);

    open(own); // a level may be called so, too
    EXPECT_EQ(platform::diskPath(document()->GetPathName()), own);
    for (const auto& saved : autosaves("_level.lv2")) std::filesystem::remove(saved);
}

TEST_F(DocumentTest, AsksBeforeItWritesOverSomebodyElsesLevel) {
    // Saves once and returns how many questions came up. The answers are those for this save
    // alone.
    const auto save = [&](std::initializer_list<Answer> answers) {
        const Messages messages(answers);
        gui::key(view(), Qt::Key_S, Qt::ControlModifier);
        return messages.texts.size();
    };
    EXPECT_EQ(save({}), 0u);
    EXPECT_EQ(save({}), 0u) << "what it has written itself";
    // This sets the time to the clock's epoch and leaves the bytes alone. A changed time by itself
    // must not lead to a question.
    std::filesystem::last_write_time(file, {});
    EXPECT_EQ(save({}), 0u) << "what version control has only written anew";
    std::filesystem::copy_file(testkit::source("samples/lighting/tworooms.lv2"), folder / "other.lv2");
    // The rename puts a different level in place of the file that the document knows.
    std::filesystem::rename(folder / "other.lv2", file);
    const std::string other = readFile(file);
    // The document was unmodified before this. Refusing the question must mark it modified, since
    // its state is no longer on the disk.
    EXPECT_EQ(save({Answer::No}), 1u);
    EXPECT_TRUE(document()->IsModified()) << "no file holds it any more";
    // Compared inside EXPECT_TRUE, because a failing EXPECT_EQ would print both levels in full.
    EXPECT_TRUE(readFile(file) == other);
    EXPECT_EQ(save({Answer::Yes}), 1u);
    EXPECT_FALSE(document()->IsModified());
    EXPECT_FALSE(readFile(file) == other);
    std::filesystem::remove(file);
    EXPECT_EQ(save({}), 0u) << "nothing is lost";
}

// "Save As" says why it comes.
TEST_F(DocumentTest, SomeLevelsAreSavedUnderAnotherName) {
    // Saves a changed level by key, expects the dialog to propose a name that ends in "_copy.lv2",
    // and enters the given name instead. The handler fills the title while the key press is still
    // being handled, so it is complete when the lambda returns it.
    const auto saveAs = [&](const char* name) {
        QString title;
        gui::whenModal([&](QWidget& dialog) {
            title = dialog.windowTitle();
            auto* const field = dialog.findChild<QLineEdit*>("fileNameEdit");
            EXPECT_TRUE(field->text().endsWith("_copy.lv2"));
            field->setText(QString::fromStdString(folder / name));
            QTest::keyClick(field, Qt::Key_Return);
        });
        change();
        gui::key(view(), Qt::Key_S, Qt::ControlModifier);
        EXPECT_FALSE(document()->IsModified());
        EXPECT_EQ(document()->GetTitle(), name);
        return title.toStdString();
    };
    const std::string newer = withNewerRecord(readFile(file), "wp1");
    folder.write("newer.lv2", newer);
    open(folder / "newer.lv2");
    // Created after the level was opened, so the text checked below comes with the save. It lives
    // to the end of the test, where a count of still 1 shows that the read-only level gave its
    // reason in the dialog's title and not in a message.
    Messages messages;
    saveAs("copy.lv2");
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("A newer editor has saved this level")));
    EXPECT_EQ(readFile(folder / "newer.lv2"), newer);
    change();
    // No handler waits for a dialog here, as this save has to go straight to the copy.
    gui::key(view(), Qt::Key_S, Qt::ControlModifier); // the copy lacks nothing
    EXPECT_FALSE(document()->IsModified());

    std::filesystem::permissions(file, std::filesystem::perms::owner_read);
    open(file);
    EXPECT_EQ(document()->GetTitle(), "level.lv2 (read-only)");
    EXPECT_THAT(saveAs("own.lv2"), HasSubstr("level.lv2 is read-only"));
    EXPECT_EQ(messages.texts.size(), 1u);
}

// Ctrl flies slower, and a change that is under way can be neither saved nor undone.
TEST_F(DocumentTest, NoKeySavesOrClosesWhileAToolIsHeld) {
    const std::string before = readFile(file);
    // Tries to save and to close by key, and expects the document, its changes and its file to be
    // as before. A failed ASSERT leaves this lambda, not the test.
    const auto pressAll = [&] {
        for (const Qt::Key key : {Qt::Key_S, Qt::Key_W, Qt::Key_F4}) {
            gui::key(view(), key, Qt::ControlModifier);
            gui::settle();
            ASSERT_NE(document(), nullptr) << key;
            EXPECT_TRUE(document()->IsModified()) << key;
            EXPECT_FALSE(document()->getUndoStack()->isEmpty()) << key;
        }
        EXPECT_EQ(readFile(file), before);
    };
    change();
    // With No as the answer, a close that got through would drop the changes and the document,
    // which the ASSERT in pressAll would notice.
    const Messages messages{Answer::No};
    // Pressed without a release, so that flying lasts while the other keys are tried.
    QTest::keyPress(view().widget(), Qt::Key_Space);
    ASSERT_TRUE(modes().isFlying());
    pressAll();
    QTest::keyRelease(view().widget(), Qt::Key_Space);
    Tool held(true), waiting(false);
    modes().enterSubMode(&held);
    pressAll();
    // The mode manager outlives this test and the tools are local variables, so each has to be
    // left before it goes out of scope.
    modes().exitSubMode();
    EXPECT_THAT(messages.texts, ElementsAre());

    modes().enterSubMode(&waiting); // for a click, which may take long
    gui::key(view(), Qt::Key_S, Qt::ControlModifier);
    EXPECT_FALSE(document()->IsModified());
    modes().exitSubMode();
}

TEST_F(DocumentTest, EscapeEndsADialogOrTheToolBehindIt) {
    Tool tool(false);
    modes().enterSubMode(&tool);
    // A release without its press must leave the tool active. The complete key stroke further down
    // ends it.
    QTest::keyRelease(view().widget(), Qt::Key_Escape); // it was pressed in a dialog
    EXPECT_EQ(modes().getCurrentMode(), &tool);
    gui::key(view(), Qt::Key_Escape);
    EXPECT_FALSE(modes().isSubModeActive());
}

TEST_F(DocumentTest, TheOldLevelOutlivesAKilledSave) {
    const std::string before = readFile(file);
    // The save runs in a child process, which the signal kills in the middle of writing. Had the
    // save returned, _Exit(0) would end the child normally and the test would fail. Both processes
    // see the same disk, so the checks that follow can look at what the child has left there.
    EXPECT_EXIT(
        {
            const FullDisk full(10'000, true);
            document()->OnSaveDocument(file.c_str());
            std::_Exit(0);
        },
        testing::KilledBySignal(SIGXFSZ), "");
    EXPECT_EQ(readFile(file), before);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 1) << "no leftovers";
}

TEST_F(DocumentTest, BadFilesAreRefusedWithAReason) {
    close();
    const std::string level = readFile(file);
    // Four kinds of bad input: no bytes, text that is no level, a level cut in the middle, and a
    // path where nothing exists. The last is merely put together, while write() creates the other
    // files.
    const std::string damaged[] = {folder.write("empty.lv2", ""), folder.write("text.lv2", "no level at all"),
                                   folder.write("half.lv2", level.substr(0, level.size() / 2)),
                                   folder / "missing.lv2"};
    for (const std::string& bad : damaged) {
        // New for each file, so exactly one message has to come per attempt, with the path of that
        // file in it.
        const Messages messages;
        EXPECT_EQ(MFC_KavroApp::getInstance()->OpenDocumentFile(bad.c_str()), nullptr) << bad;
        EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("Failed to open document.\n\n" + bad + "\n")));
        EXPECT_EQ(document(), nullptr);
        gui::settle();
    }
    open(file);
    EXPECT_NE(document(), nullptr) << "the editor goes on";
}

TEST_F(DocumentTest, ClosingAsksAboutChanges) {
    // Closes by the menu and expects a single question that names the level.
    const auto closeWith = [&](Answer answer) {
        const Messages messages{answer};
        EXPECT_TRUE(gui::choose(frame(), {"&File", "&Close"}));
        EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("level.lv2")));
    };
    change();
    closeWith(Answer::Cancel);
    ASSERT_NE(document(), nullptr);
    // Taken after the cancelled close, so the difference found below comes from the answer Yes.
    const auto written = std::filesystem::last_write_time(file);
    closeWith(Answer::Yes);
    EXPECT_EQ(document(), nullptr);
    EXPECT_NE(std::filesystem::last_write_time(file), written);
    // Recent files open only while nothing is open; so do new ones.
    EXPECT_TRUE(gui::choose(frame(), {"&File", "&New"}));
    ASSERT_NE(document(), nullptr);
    EXPECT_EQ(document()->GetTitle().Left(8), "Untitled");
    EXPECT_FALSE(gui::choose(frame(), {"&File", "&New"}));
}

TEST_F(DocumentTest, TheNextLevelOpensInTheSizeOfTheLast) {
    // Asked for anew at each use, because open() closes the old document and its window with it.
    const auto window = [] { return frame().MDIGetActive(); };
    const auto sizeOfView = [] {
        CRect area;
        view().GetClientRect(&area);
        return area.Size();
    };
    window()->MDIRestore();
    window()->MoveWindow(10, 10, 500, 300);
    gui::settle();
    const CSize size = sizeOfView();
    // Each pass makes the frame 40 narrower and 30 lower, 120 and 90 in all, yet the restored view
    // must keep its first size. The maximized pass checks that the size behind a maximized window
    // is handed on as well.
    for (const bool maximized : {false, true, false}) {
        if (maximized) window()->MDIMaximize();
        gui::settle();
        CRect place; // which the size of a maximized one follows
        frame().GetWindowRect(&place);
        frame().MoveWindow(place.left, place.top, place.Width() - 40, place.Height() - 30);
        gui::settle();
        open(file);
        EXPECT_EQ(window()->IsZoomed(), maximized);
        window()->MDIRestore();
        gui::settle();
        EXPECT_EQ(sizeOfView(), size);
    }
    // The next level takes over the state of this window, so without this the tests that follow
    // would start in the small one.
    window()->MDIMaximize();
}

TEST_F(DocumentTest, TheSamplesDatabaseServesNoOtherLevel) {
    KV_DirectoryPreference& database = MFC_KavroApp::accessPreferences().sharedDBPath;
    const CString sample = database.current;
    // An empty setting means that no directory has been chosen, while current still names the one
    // in use. The checks below follow the two separately.
    database.setting = "";
    EXPECT_TRUE(document()->OnSaveDocument(file.c_str()));
    EXPECT_EQ(database.setting, sample) << "who goes on with the sample keeps it";

    database.setting = "";
    close();
    testkit::Messages messages;
    gui::whenModal([&](QWidget& folders) {
        auto& dialog = dynamic_cast<QFileDialog&>(folders);
        EXPECT_EQ(dialog.directory().path().toStdString(), platform::diskPath(sample.GetString()));
        dialog.reject();
    });
    MFC_KavroApp::getInstance()->OpenDocumentFile(file.c_str());
    // The rejected dialog leaves no database, so the level must not open.
    EXPECT_EQ(messages.texts, std::vector<std::string>{"Shared DB directory is not set!"});
    EXPECT_EQ(document(), nullptr);
    messages.texts.clear();
    // The link lies in the test's folder and leads to the sample level, which must be recognized
    // by where it leads, not by its path.
    const std::string link = folder / "link.lv2";
    std::filesystem::create_symlink(platform::diskPath(KV_sampleLevel().GetString()), link);
    MFC_KavroApp::getInstance()->OpenDocumentFile(link.c_str());
    EXPECT_TRUE(document()) << "the sample brings its own";
    EXPECT_THAT(AfxGetApp()->GetProfileString("Recent File List", "File1").GetString(),
                testing::Not(testing::HasSubstr("link")));
    EXPECT_THAT(messages.texts, testing::IsEmpty());
    close();

    // Whoever has that of another game keeps it for his own levels, and is asked nothing about the sample.
    // One that has grown out of the sample's serves here, too.
    std::filesystem::copy(testkit::source("samples/shareddb"), folder / "db");
    // This copy still holds what the sample's database does, so it stays in use when the sample is
    // opened.
    database.set((folder / "db").c_str());
    open(link);
    EXPECT_EQ(database.current, (folder / "db").c_str());
    close();
    // From here on the chosen database has other contents and can no longer serve the sample. The
    // Knight also tells later which database is loaded.
    folder.write("db/Skin.txt", "[Skin] { [general] name = \"Knight\"; }");
    std::filesystem::create_directories(folder / "samples/shareddb");
    const std::string copy = folder / "samples/tworooms.lv2"; // the guide begins with one
    std::filesystem::copy_file(testkit::source("samples/tworooms.lv2"), copy);
    open(copy);
    EXPECT_EQ(database.current, sample);
    close();
    open(link);
    EXPECT_EQ(database.current, sample);
    // Saved under another name, the sample becomes an ordinary level. The new level after it must
    // get the chosen database again, which the Knight shows.
    EXPECT_TRUE(document()->OnSaveDocument(file.c_str()));
    close();
    AfxGetApp()->OnCmdMsg(ID_FILE_NEW, CN_COMMAND, nullptr, nullptr);
    EXPECT_TRUE(KV_SharedDB::instance()->skins.count("Knight"));
    close();
    // Back to no choice, with the sample's directory as the one in use.
    database = {"", sample};

    // A folder that holds none is told, and the question comes again.
    const auto choose = [](QWidget& folders, const std::string& chosen) {
        auto* const name = folders.findChild<QLineEdit*>("fileNameEdit");
        name->setText(QString::fromStdString(chosen));
        QTest::keyClick(name, Qt::Key_Return);
    };
    messages.texts.clear();
    gui::whenModal([&](QWidget& folders) {
        choose(folders, folder.path().string());
        // Registered from within the first handler, so it serves the second dialog, the one that
        // follows the refusal. At that time the refused folder must not have been stored as the
        // setting.
        gui::whenModal([&](QWidget& again) {
            EXPECT_EQ(database.setting, "");
            choose(again, platform::diskPath(sample.GetString()));
        });
    });
    MFC_KavroApp::getInstance()->OpenDocumentFile(file.c_str());
    EXPECT_THAT(messages.texts,
                ElementsAre("Shared DB directory is not set!", HasSubstr("holds no shared database")));
    EXPECT_TRUE(document());
    KV_SystemPreferences stored;
    // Read into a separate object, so this sees what is really in the profile. The choice has to
    // be stored at once and not when the program ends.
    stored.readProfile(MFC_KavroApp::getInstance());
    EXPECT_EQ(stored.getSharedDBPath(), database.current) << "however this run ends";
    database.set(sample);
}

TEST_F(DocumentTest, PreferencesThatAnotherEditorHasChangedStay) {
    CWinApp* const app = AfxGetApp();
    KV_SystemPreferences own, stored;
    own.readProfile(app);
    const KV_SystemPreferences usual = own;
    // Written past the editor's own objects, after own has read the profile. own therefore still
    // has the former interval, and writing it back would undo this change.
    platform::Settings("Kavro2.0").setInteger("Local preferences", "AutoSaveInterval", 5);
    own.textureIncrement = 0.5;
    own.gridMajorColor.r = 7;
    own.writeProfile(app);
    stored.readProfile(app);
    EXPECT_EQ(stored.autoSaveInterval, 5);
    EXPECT_EQ(stored.textureIncrement, 0.5);
    EXPECT_EQ(stored.gridMajorColor.r, 7);
    usual.writeProfile(app);
}

// Somebody renames a record while the editor is open, and the next level still has the old name.
TEST_F(DocumentTest, ARenamedRecordIsAskedForWithoutAProposal) {
    close();
    KV_DirectoryPreference& database = MFC_KavroApp::accessPreferences().sharedDBPath;
    const KV_DirectoryPreference sample = database;
    std::filesystem::copy(testkit::source("samples/shareddb"), folder / "db");
    database.set((folder / "db").c_str());
    // Drops the loaded database, so that the next level makes the editor read the one in the
    // test's folder.
    KV_SharedDB::deleteInstance();
    // Looks the entity up at each call, since each open() makes a new level.
    const auto typeOfKit = [] {
        return dynamic_cast<KV_UISphereEntity&>(*KV_HierarchyUtils::mapNameToObject(
                                                    "::Store::first_aid", nullptr, document()->accessLevel()))
            .getSharedDBName();
    };
    open(file);
    EXPECT_FALSE(document()->IsModified());

    std::string items = readFile(folder / "db/LevelItem.txt");
    // Nine characters are the length of "First Aid". If the text were absent, find() would give
    // npos and replace() would throw.
    items.replace(items.find("First Aid"), 9, "Medkit");
    folder.write("db/LevelItem.txt", items);
    gui::whenModal([](QWidget& question) {
        // With nothing proposed, Enter must not accept anything. Escape then closes the question,
        // and the old name stays in the level.
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        EXPECT_TRUE(question.isVisible()) << "one Enter too many";
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
    });
    open(file);
    EXPECT_EQ(typeOfKit(), "First Aid");
    EXPECT_FALSE(document()->IsModified());

    // One handler for two openings: the answer has to be remembered for the second. The file
    // itself still has the old name, so the level counts as modified both times.
    gui::whenModal([](QWidget&) {
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_M);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    });
    for (const char* when : {"chosen", "as before"}) {
        open(file);
        EXPECT_EQ(typeOfKit(), "Medkit") << when;
        EXPECT_TRUE(document()->IsModified()) << when;
    }

    folder.write("db/LevelItem.txt", "[LevelItem] nam = \"Medkit\";");
    const Messages messages;
    // The second opening finds the same damaged file and must not report it again.
    for (int i = 0; i < 2; ++i) open(file);
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("LevelItem.txt"))) << "once for each change";
    EXPECT_EQ(typeOfKit(), "Medkit") << "the former database still serves";

    close();
    // The database from the temporary folder must not be left to the tests that follow, so it is
    // dropped before the preference is put back.
    KV_SharedDB::deleteInstance();
    database = sample;
}

TEST_F(DocumentTest, AnAutosaveWaitsForTheEndOfAToolOrAChange) {
    Tool tool(false);
    change();
    {
        // While this scope is open a change is half done. The autosave must write nothing and stay
        // pending.
        const KV_UndoScope halfDone(document()->getUndoStack(), nullptr);
        frame().autosave();
        EXPECT_TRUE(document()->isAutosavePending());
    }
    {
        const KV_RenderingPause comingIn; // a part of another level
        frame().autosave();
        EXPECT_TRUE(document()->isAutosavePending());
    }
    modes().enterSubMode(&tool);
    // This attempt has to be remembered: nothing below calls autosave() again, yet it is done once
    // the tool has ended and settle() has let the waiting events run.
    frame().autosave();
    EXPECT_TRUE(frame().isAutosaveDeferred());
    EXPECT_TRUE(document()->isAutosavePending());
    gui::key(view(), Qt::Key_Escape);
    EXPECT_FALSE(modes().isSubModeActive());
    EXPECT_TRUE(document()->isAutosavePending()) << "not from within the tool";
    gui::settle();
    EXPECT_FALSE(document()->isAutosavePending());
    for (const auto& saved : autosaves("_level.lv2")) std::filesystem::remove(saved);
}

// What another program has put there in the editor's format is not taken at its word.
TEST_F(DocumentTest, TheClipboardKeepsDataAsItIs) {
    const UINT format = frame().getEntityClipboardFormat();
    const auto write = [](R_MemoryFile& to) {
        // The zero in the middle would end the data after one byte if it were handled as text, so
        // the length is given and compared.
        to.write("a\0b", 3);
        return true;
    };
    // A writer that reports success but has written nothing must not count as a success.
    EXPECT_FALSE(frame().writeToClipboard(format, 7, [](R_MemoryFile&) { return true; }));
    EXPECT_TRUE(frame().writeToClipboard(format, 7, write));
    unsigned value = 0;
    bool sameProcess = false;
    const auto read = frame().readFromClipboard(format, value, sameProcess);
    ASSERT_TRUE(read);
    QGuiApplication::clipboard()->clear(); // what has been read stays
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(read->getAddress()), read->getSize()),
              std::string("a\0b", 3));
    EXPECT_EQ(value, 7u);
    EXPECT_TRUE(sameProcess);

    for (const std::size_t size : {1u, 31u, 32u, 40u}) {
        frame().OpenClipboard();
        // The block is filled with 0xFF, so numbers read from it make no sense. It has to be
        // refused at each of these sizes, from a single byte up.
        const platform::GlobalMemory memory = platform::allocateGlobal(size);
        std::memset(platform::lockGlobal(memory), 0xFF, size);
        EmptyClipboard();
        // After a successful call the memory belongs to the clipboard, so it is not freed here.
        SetClipboardData(format, memory);
        CloseClipboard();
        EXPECT_FALSE(frame().readFromClipboard(format, value, sameProcess)) << size;
    }
}
