/*
 * Drives the prefab commands and the manager dialog through keys, menu entries, command names and
 * dialog controls, and checks what arrives in the level, in the files and in the messages. The two
 * crates of the fixture share one file, so what is saved through the first shows up in the second.
 * A typical test opens a crate, changes its content and closes it, which writes the file; undo
 * then has to bring back level and file together. Answers to modal dialogs are arranged before the
 * key or button that raises them, because such a dialog holds up its caller until it closes.
 */
#include "kavro/commands/prefabs/InstanceCommands.h"
#include "kavro/commands/prefabs/PrefabManagerDlg.h"
#include "kavro/commands/prefabs/PrefabTools.h"
#include "kavro/edits/Edits.h"
#include "kavro/edits/PrefabUpdater.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/rendering/Grid.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/geometry/tests/MeshFixture.h"
#include "testkit/FullDisk.h"

#include <gmock/gmock.h>

#include <QClipboard>
#include <QFileDialog>
#include <QLineEdit>
#include <QTimer>

using platform::Answer;
using testing::ElementsAre;
using testkit::Messages;

namespace {

// The variable exists for its initializer, which runs before main and so hands in edits and
// commands before a test can create its editor.
const bool added = [] {
    KV_addEdits(KV_Contributions::instance());
    KV_addPrefabTools(KV_Contributions::instance());
    return true;
}();

// The designer's hands on two crates in the sample level, and the file that they come from.
class PrefabEditorTest : public EditorTest {
protected:
    // The first crate is built by hand and saved, and the second gets its box by reading that
    // file. Both therefore start with one child, the number that the boxesIn checks count from.
    // The undo stack is emptied last, so that a test finds only its own steps there.
    PrefabEditorTest() {
        // Kept in the form in which a level stores paths, so that it can be compared directly with
        // getPrefabType.
        crateFile = platform::storedName(folder / "Crate.pre");
        first = addCrate("First", {-1, 1, 0});
        auto* const box = first->accessPrefabContent()->addNew<KV_LevelEntityMesh>(KV_TYPE_MESH, "Box");
        addRoom(*box, {}, {1, 1, 1});
        box->invalidateObject(true);
        document()->getPrefabState()->savePrefab(first, crateFile.c_str(), false, 0);
        second = addCrate("Second", {1, 1, 0});
        EXPECT_TRUE(document()->getPrefabState()->refreshPrefab(second, false));
        document()->getUndoStack()->clear();
        select(first);
        press(Qt::Key_F5); // object mode
    }
    // The new crate is closed and its content is empty, without a look at the file. Whoever needs
    // what the file holds has to refresh it, as the fixture does for the second one.
    KV_LevelEntityPrefab* addCrate(const char* name, const Vector& at) {
        auto* const crate = document()->accessLevel()->addNew<KV_LevelEntityPrefab>(KV_TYPE_PREFAB, name);
        crate->setPosition(at);
        crate->setPrefabType(crateFile.c_str());
        crate->createPrefabContent();
        crate->setEditable(false);
        return crate;
    }
    static void select(KV_LevelEntity* entity) {
        document()->accessSelection()->clear();
        document()->accessSelection()->add(entity);
    }
    static std::size_t boxesIn(KV_LevelEntityPrefab* crate) {
        return crate->accessPrefabContent()->getChildren().size();
    }
    // Takes the step off the stack before undoing it, so a second call reaches the step before,
    // and getStepCount no longer counts this one.
    static void undo() { document()->getUndoStack()->popLast()->undo(); }
    static void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        frame().widget()->activateWindow(); // no desktop does it here after a dialog
        gui::settle();
        gui::key(view(), key, modifiers);
    }
    // Escape to the question for the tolerance.
    static void close() {
        // Has to be set up before the key press, since press does not come back while the question
        // is open. The crate to be closed must be selected, or the command refuses and the
        // question does not come.
        gui::whenModal([](QWidget& dialog) { QTest::keyClick(&dialog, Qt::Key_Escape); });
        press(Qt::Key_R, Qt::ControlModifier);
    }

    static std::string output() {
        KV_OutputWindowController::instance().copyToClipboard(true);
        return QApplication::clipboard()->text().toStdString();
    }

    // In the dialog that opens over another one.
    static void chooseFile(const std::string& path) {
        // The timer fires inside the event loop of whichever dialog is open. As long as the
        // topmost one is not a file dialog, the function queues itself again, so it can be called
        // before the button that opens the chooser. The path is captured by value because the call
        // has returned by the time the timer fires.
        QTimer::singleShot(0, qApp, [path] {
            const auto* const chooser = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            if (!chooser) return chooseFile(path);
            auto* const name = chooser->findChild<QLineEdit*>("fileNameEdit");
            name->setText(QString::fromStdString(path));
            QTest::keyClick(name, Qt::Key_Return);
        });
    }

    std::string crateFile;
    KV_LevelEntityPrefab *first, *second;
};

TEST_F(PrefabEditorTest, WhatIsEditedReachesAll) {
    press(Qt::Key_R);
    ASSERT_TRUE(first->isEditable());
    // Hidden on purpose: the copy that reaches the second crate through the file has to be
    // visible, while undo has to give the first crate its hidden original back.
    first->accessPrefabContent()->addNew(KV_TYPE_WAYPOINT, "Lid")->setVisible(false);
    select(first->accessPrefabContent()->getChildren().front()); // as a click into it does
    press(Qt::Key_R, Qt::ControlModifier);
    EXPECT_TRUE(first->isEditable());
    EXPECT_THAT(statusText(), testing::HasSubstr("Select a prefab that is open"));
    select(first);
    {
        // Both guards last only to the end of this block. Inside it the write fails, and the crate
        // must stay open and the other instance unchanged; after it the same close has to succeed.
        const testkit::FullDisk full(500);
        const Messages messages;
        close();
        EXPECT_EQ(messages.texts.size(), 1u);
        EXPECT_TRUE(first->isEditable());
        EXPECT_EQ(boxesIn(second), 1u);
    }
    close();
    EXPECT_FALSE(first->isEditable());
    ASSERT_EQ(boxesIn(second), 2u);
    EXPECT_EQ(document()->accessSelection()->getOnly(), first);
    EXPECT_TRUE(second->accessPrefabContent()->getChildren().back()->isVisible());
    undo();
    EXPECT_TRUE(first->isEditable());
    EXPECT_FALSE(first->accessPrefabContent()->getChildren().back()->isVisible());
    EXPECT_EQ(boxesIn(second), 1u);

    // The master comes from the file, which does not know the lid; and nothing opens without one.
    first->setEditable(false);
    select(first);
    press(Qt::Key_R);
    EXPECT_EQ(boxesIn(first), 1u);
    // An unreadable file must cost nothing: one message appears, the crate stays closed and it
    // keeps the one box that it had.
    folder.write("Crate.pre", "damaged");
    select(second);
    const Messages messages;
    press(Qt::Key_R);
    EXPECT_EQ(messages.texts.size(), 1u);
    EXPECT_FALSE(second->isEditable());
    EXPECT_EQ(boxesIn(second), 1u);
}

// Two designers have the same crate open.
TEST_F(PrefabEditorTest, AsksBeforeItWritesOverSomebodyElsesPrefab) {
    const std::string mine = testkit::readFile(folder / "Crate.pre");
    // Saving the changed second crate under another name yields a valid prefab that differs from
    // Crate.pre. Its text is later written over Crate.pre to play the other designer. The undo
    // stack is emptied so that the undo below meets the step of closing and not this one.
    const std::string theirs = [&] {
        second->accessPrefabContent()->addNew(KV_TYPE_WAYPOINT, "Theirs");
        document()->getPrefabState()->savePrefab(second, (folder / "Other.pre").c_str(), false, 0);
        document()->getUndoStack()->clear();
        return testkit::readFile(folder / "Other.pre");
    }();
    const auto edit = [&] {
        press(Qt::Key_R, Qt::ShiftModifier);
        ASSERT_TRUE(first->isEditable());
        first->accessPrefabContent()->addNew(KV_TYPE_WAYPOINT, "Lid");
    };
    edit();
    folder.write("Crate.pre", theirs);
    // The answers are used up in this order: No to the first attempt to close, Yes to the second,
    // No when undo wants to put the earlier file back. The growing count of texts shows where a
    // question was asked and where not.
    Messages messages{Answer::No, Answer::Yes, Answer::No};
    // With No the command ends before it asks for the tolerance, so the bare key press is enough
    // here.
    press(Qt::Key_R, Qt::ControlModifier);
    EXPECT_EQ(testkit::readFile(folder / "Crate.pre"), theirs);
    EXPECT_TRUE(first->isEditable());
    EXPECT_TRUE(document()->accessSelection()->isInSelection(first));
    close();
    EXPECT_FALSE(first->isEditable());
    EXPECT_EQ(messages.texts.size(), 2u);

    folder.write("Crate.pre", theirs); // undo would bring back what was there before
    // The answer No concerns the file alone. The level still goes back, so the crate is open again
    // while the file keeps the other designer's text.
    undo();
    EXPECT_TRUE(first->isEditable());
    EXPECT_EQ(messages.texts.size(), 3u);
    EXPECT_EQ(testkit::readFile(folder / "Crate.pre"), theirs);

    // What came with the level may be older than the file. What was read from it just now is not.
    first->setEditable(false);
    // Without a source the crate cannot tell which state of the file it came from, so closing it
    // has to ask, the fourth question. Opening it with a plain R reads the file afresh; the close
    // and the undo that follow then ask nothing, and the count stays at four.
    first->setSource({});
    edit();
    press(Qt::Key_R, Qt::ControlModifier); // no
    EXPECT_EQ(messages.texts.size(), 4u);
    first->setEditable(false);
    select(first);
    press(Qt::Key_R);
    close();
    undo();
    EXPECT_EQ(messages.texts.size(), 4u);
    EXPECT_EQ(testkit::readFile(folder / "Crate.pre"), theirs);
}

TEST_F(PrefabEditorTest, PrefabsOfOthersAreFoundBelowTheFolder) {
    // A reference into the application's preferences, so the setting would outlast this test; the
    // last line empties it again.
    CString& library = MFC_KavroApp::accessPreferences().prefabDir.setting;
    library = folder.path().c_str();
    for (const char* name : {"art/props", "art/old", "art/doors"})
        std::filesystem::create_directories(folder / name);
    std::filesystem::copy_file(folder / "Crate.pre", folder / "art/props/box.pre");
    folder.write("art/old/Box.pre", "damaged");
    // Moved, not copied: the path stored in the crates now leads nowhere, and only the search
    // below the library folder can find the file.
    std::filesystem::rename(folder / "Crate.pre", folder / "art/doors/Crate.pre");
    KV_PrefabFolder& files = document()->getPrefabState()->accessFolder();
    files.lookAgain();
    const auto find = [&](const char* type) { return platform::diskPath(files.find(type)); };
    // Upper and lower case do not count. Two files are called box.pre, so the folder decides:
    // Props matches art/props. The next path ends in anna, which matches neither, and comes back
    // unchanged. The last one needs no matching folder because only one crate.pre exists.
    EXPECT_EQ(find("C:\\home\\anna\\Props\\Box.pre"), folder / "art/props/box.pre");
    EXPECT_EQ(files.find("C:\\home\\anna\\Box.pre"), "C:\\home\\anna\\Box.pre") << "two have the name";
    EXPECT_EQ(find("C:\\home\\anna\\crate.pre"), folder / "art/doors/Crate.pre");

    MFC_PrefabManagerDlg manager(true);
    gui::run(manager, [&] {
        // Columns count from 0. A question mark would mean that the file was not found, as for the
        // lost prefab in TheManagerListsThem.
        constexpr int fileSize = 6;
        EXPECT_STRNE(dynamic_cast<CListCtrl&>(*manager.GetDlgItem(2014)).GetItemText(0, fileSize), "?");
        gui::press(manager, IDCANCEL);
    });

    press(Qt::Key_R);
    ASSERT_TRUE(first->isEditable());
    first->accessPrefabContent()->addNew(KV_TYPE_WAYPOINT, "Lid");
    // Saving has to go to the place where the file was found. It must neither create a file at the
    // stored path nor change that path in the crate.
    const std::string before = testkit::readFile(folder / "art/doors/Crate.pre");
    close();
    EXPECT_EQ(boxesIn(second), 2u);
    EXPECT_NE(testkit::readFile(folder / "art/doors/Crate.pre"), before);
    EXPECT_FALSE(std::filesystem::exists(folder / "Crate.pre"));
    EXPECT_EQ(first->getPrefabType(), crateFile.c_str());
    library = "";
}

// Each height is read after a picture has been drawn. Lowering the box by 1 in the first crate has
// to lower the top of the second by 1 as well, although only the file connects them, and undo has
// to raise it again.
TEST_F(PrefabEditorTest, BoxesFollowTheContentBack) {
    (void)picture();
    const auto top = [](KV_LevelEntityPrefab* crate) { return crate->accessPrefabContent()->getBBoxMax().y; };
    const double before = top(second);
    press(Qt::Key_R);
    KV_LevelEntity* const box = first->accessPrefabContent()->getChildren().front();
    box->setPosition(box->getPosition() - Vector(0, 1, 0));
    select(first);
    close();
    (void)picture();
    EXPECT_NEAR(top(second), before - 1, 1e-6);
    press(Qt::Key_Z, Qt::ControlModifier);
    (void)picture();
    EXPECT_NEAR(top(second), before, 1e-6);
}

TEST_F(PrefabEditorTest, WarnsOfMessagesToWhatStaysOutside) {
    // Moves an entity of the sample level into the first crate, closes the crate and returns what
    // was printed. The output is cleared just before closing, so that it holds the lines of this
    // save alone.
    const auto saveWith = [&](const char* part) {
        const KV_LevelEntity* const entity = document()->accessLevel()->mapNameToObject(part);
        first->setEditable(true);
        first->accessPrefabContent()->add(const_cast<KV_LevelEntity*>(entity), true);
        select(first);
        KV_OutputWindowController::instance().clear();
        close();
        return output();
    };
    EXPECT_THAT(saveWith("::Hall::DoorTrigger"),
                testing::HasSubstr("::First::prefab::DoorTrigger speaks to ::Store::Door"));
    // Builds on the call before: the trigger is still in the crate, and now the door joins it.
    // Sender and receiver both lie inside, so there is nothing left to warn of.
    EXPECT_THAT(saveWith("::Store::Door"), testing::Not(testing::HasSubstr("speaks to")));
}

// Each instance has its own, so nobody could write them again.
TEST_F(PrefabEditorTest, TellsWhichAnswersGoWithTheirEvents) {
    // Event and state are added to this instance alone, so refreshing from the file removes both,
    // and the messages that hung on them are printed with the handler they belonged to. The answer
    // for the state "own" survives that.
    E_FSM& machine = *second->accessFSM();
    machine.addCustomEvent("pre_break"); // the file knows neither
    machine.addState("pre_old");
    const auto note = [](const char* text) {
        E_FSM::Message message;
        message.m_text = text;
        return E_FSM::Messages{message};
    };
    machine.accessMessageHandler("FSM_Send(pre_break)")->sendBefore = note("# falls");
    machine.accessMessageHandler("Startup")->sendOnState = {{"pre_old", note("# creaks")},
                                                            {"own", note("# stays")}};
    KV_OutputWindowController::instance().clear();
    EXPECT_TRUE(document()->getPrefabState()->refreshPrefab(second, false));
    EXPECT_THAT(output(), testing::AllOf(testing::HasSubstr("::Second (handler FSM_Send(pre_break)) # falls"),
                                         testing::HasSubstr("::Second (handler Startup) # creaks"),
                                         testing::Not(testing::HasSubstr("stays"))));
    // Dissolving the crate takes the remaining answer away too. That it is printed now also proves
    // that the refresh had left it in place.
    select(second);
    modes().executeCommand("KV_RemovePrefabsCommand");
    EXPECT_THAT(output(), testing::HasSubstr("::Second (handler Startup) # stays"));
}

TEST_F(PrefabEditorTest, SomePrefabsCannotBeWritten) {
    // The inner prefab hangs below a mesh and not directly in the content, so the check has to
    // search all the way down. The second crate loses its content object altogether, which counts
    // as empty. Each refusal gives one message, in the order of the key presses.
    first->setEditable(true);
    first->accessPrefabContent()
        ->addNew<KV_LevelEntityMesh>(KV_TYPE_MESH, "Shelf")
        ->addNew(KV_TYPE_PREFAB, "");
    select(first);
    const Messages messages;
    press(Qt::Key_R, Qt::ControlModifier);
    second->setEditable(true);
    KV_LevelEntity* const content = second->accessPrefabContent();
    // Removing only detaches the content, which then has to be deleted separately.
    second->remove(content);
    R_delete(content);
    select(second);
    press(Qt::Key_R, Qt::ControlModifier);
    EXPECT_THAT(messages.texts,
                ElementsAre("Prefabs in prefabs are not allowed.", testing::StartsWith("Prefab is empty. ")));
    EXPECT_TRUE(first->isEditable());
}

TEST_F(PrefabEditorTest, PlacesSeveralAtOnce) {
    press(Qt::Key_F3); // build mode
    KV_LevelEntity* const level = document()->accessLevel();
    const std::size_t before = level->getChildren().size();
    const Vector place(0.5, 0, 100); // in no room
    std::vector<CString> files(3, crateFile.c_str());
    // The parameters hold pointers to files and place, which have to live until the command has
    // run. The later change to files therefore reaches the second call without setting anything
    // again.
    KV_CommandParams params;
    params.files = &files;
    params.position = &place;
    modes().executeCommand("KV_PlacePrefabCommand", &params);
    ASSERT_EQ(level->getChildren().size(), before + 3);
    auto* const placed = dynamic_cast<KV_LevelEntityPrefab*>(level->getChildren().back());
    EXPECT_EQ(placed->getWorldPosition(), place);
    EXPECT_FALSE(placed->isEditable());
    // The name comes from the crate that the file was saved from. Only its five letters are
    // compared, as the level already has a First and the copies may carry an ending.
    EXPECT_TRUE(placed->getName().Left(5) == "First");
    EXPECT_EQ(boxesIn(placed), 1u);
    undo();
    EXPECT_EQ(level->getChildren().size(), before);

    // Two files are good and the third is missing. It is all or nothing: no crate is placed, and
    // no step is left on the undo stack.
    files.back() = "nowhere.pre";
    const Messages messages;
    modes().executeCommand("KV_PlacePrefabCommand", &params);
    EXPECT_THAT(messages.texts,
                ElementsAre("Loading of prefab of type nowhere.pre failed; prefab file doesn't exist"));
    EXPECT_EQ(level->getChildren().size(), before);
    EXPECT_TRUE(document()->getUndoStack()->isEmpty());

    // By hand, on a wall.
    document()->getGrid()->rotateAroundX(90);
    gui::whenModal([](QWidget& widget) {
        CWnd& dialog = *CWnd::fromWidget(&widget);
        dynamic_cast<CListCtrl&>(*dialog.GetDlgItem(2014)).SetItemState(0, LVIS_SELECTED, LVIS_SELECTED);
        gui::press(dialog, IDOK);
    });
    press(Qt::Key_P, Qt::ShiftModifier);
    const KV_LevelEntity* const aligned = document()->accessSelection()->getEntities().front();
    ASSERT_NE(aligned, first);
    EXPECT_NEAR((aligned->getWorldPosition() - document()->getGrid()->getCursorPoint()).length(), 0, 1e-6);
    const M_Matrix3d& basis = document()->getGrid()->basis;
    EXPECT_NEAR((aligned->getWorldRotation()[1] - basis[2]).length(), 0, 1e-6); // upright on the plane
}

TEST_F(PrefabEditorTest, RefreshesAndDissolves) {
    // The file knows only the box, so each crate now holds 2 children, 4 in all. The third crate
    // has a file that does not exist, and the refresh has to pass over it without a message of its
    // own.
    first->accessPrefabContent()->addNew(KV_TYPE_WAYPOINT, "Lid")->setPosition({0, 3, 0});
    second->accessPrefabContent()->addNew(KV_TYPE_WAYPOINT, "Lid");
    second->setEditable(true);
    addCrate("Lost", {})->setPrefabType("nowhere.pre");
    // Cancel leaves everything as it was. Ok brings both crates back to 1 child each, 2 in all,
    // and closes the open one; a single undo has to restore the 4 children and open it again.
    Messages messages({Answer::Cancel, Answer::Ok});
    EXPECT_TRUE(gui::choose(frame(), {"Tools", "Refresh All &Prefabs"}));
    EXPECT_EQ(boxesIn(second), 2u);
    EXPECT_TRUE(gui::choose(frame(), {"Tools", "Refresh All &Prefabs"})); // without the lost one
    EXPECT_EQ(boxesIn(first) + boxesIn(second), 2u);
    EXPECT_FALSE(second->isEditable());
    EXPECT_EQ(document()->accessSelection()->getOnly(), first);
    EXPECT_THAT(messages.texts, testing::Each("Some prefabs are open; close all and refresh?"));
    undo();
    EXPECT_TRUE(second->isEditable());
    EXPECT_EQ(boxesIn(first) + boxesIn(second), 4u);

    KV_LevelEntity* const lid = first->accessPrefabContent()->getChildren().back();
    select(first);
    modes().executeCommand("KV_RemovePrefabsCommand");
    EXPECT_EQ(lid->getParent(), document()->accessLevel());
    // Dissolving keeps things where they were in the world: the crate at (-1, 1, 0) plus the lid
    // at (0, 3, 0) within it gives (-1, 4, 0).
    EXPECT_EQ(lid->getWorldPosition(), Vector(-1, 4, 0));
    EXPECT_EQ(first->getParent(), nullptr);
    undo();
    EXPECT_EQ(lid->getParent(), first->accessPrefabContent());
}

TEST_F(PrefabEditorTest, GivesInstancesAnotherFile) {
    const std::string shelf = platform::storedName(folder / "Shelf.pre");
    first->accessPrefabContent()->addNew(KV_TYPE_WAYPOINT, "Lid");
    // Shelf.pre holds box and lid, so 2 children mark a crate that has switched to it and 1 marks
    // one that still uses Crate.pre.
    document()->getPrefabState()->savePrefab(first, shelf.c_str(), false, 0);
    document()->getUndoStack()->clear();
    KV_LevelEntityPrefab* const other = addCrate("Other", {0, 1, 1});
    other->setPrefabType(shelf.c_str());
    // Runs a command that opens the manager and chooses the other file there. The list has two
    // rows, so 1 - old is the one not preselected: 0 gives 1, and 1 gives 0. If the instances of
    // the old file are deleted first, its row is gone and the other is row 0.
    const auto change = [&](const char* command, bool deletesFirst) {
        gui::whenModal([=](QWidget& widget) {
            CWnd& dialog = *CWnd::fromWidget(&widget);
            auto& list = dynamic_cast<CListCtrl&>(*dialog.GetDlgItem(2014));
            const int old = list.GetNextItem(-1, LVNI_SELECTED);
            EXPECT_EQ(list.GetItemText(old, 0), "Crate");
            if (deletesFirst) gui::press(dialog, 2016);
            list.SetItemState(deletesFirst ? 0 : 1 - old, LVIS_SELECTED, LVIS_SELECTED);
            gui::press(dialog, IDOK);
        });
        modes().executeCommand(command);
    };
    change("KV_ChangeThisPrefabCommand", false);
    EXPECT_EQ(boxesIn(first), 2u);
    EXPECT_EQ(boxesIn(second), 1u);
    undo();
    EXPECT_EQ(first->getPrefabType(), crateFile.c_str());
    select(first);
    // Unlike the command before, this one changes all instances of the file, so the second crate
    // follows although only the first is selected.
    change("KV_ChangePrefabCommand", false);
    EXPECT_EQ(second->getPrefabType(), shelf.c_str());
    EXPECT_EQ(boxesIn(second), 2u);
    undo();

    const Messages yes({Answer::Yes});
    select(first);
    change("KV_ChangeThisPrefabCommand", true);
    EXPECT_EQ(first->getParent(), nullptr);
    EXPECT_EQ(first->getPrefabType(), crateFile.c_str());
    // The crate to be changed was deleted while the dialog was open. Only the deletion may leave a
    // step; the change finds nothing to do, and the crate keeps its old type.
    EXPECT_EQ(document()->getUndoStack()->getStepCount(), 1);
}

TEST_F(PrefabEditorTest, TheManagerListsThem) {
    const std::string spare = platform::storedName(folder.write("Spare.pre", std::string(1024, ' ')));
    // Gives the list three kinds of file: Crate.pre with two instances, Lost.pre with one but no
    // file on disk, and Spare.pre, which no instance uses and which is added by hand later.
    second->setPrefabType("Lost.pre");
    addCrate("Third", {0, 1, 1});
    const auto row = [](CListCtrl& list, int index) {
        std::vector<std::string> texts;
        for (int column = 0; column < 9; ++column) texts.emplace_back(list.GetItemText(index, column));
        return texts;
    };
    MFC_PrefabManagerDlg dialog(true);
    Messages messages({Answer::Ok, Answer::Yes});
    EXPECT_EQ(gui::run(dialog,
                       [&] {
                           auto& list = dynamic_cast<CListCtrl&>(*dialog.GetDlgItem(2014));
                           ASSERT_EQ(list.GetItemCount(), 2);
                           // Taken from the row itself, since the test does not fix the size of
                           // the file. What is checked is the total beside it, twice the size for
                           // two instances.
                           const std::string size = row(list, 0)[6];
                           EXPECT_THAT(row(list, 0), ElementsAre("Crate", "2", "12", "24", "12", "24", size,
                                                                 std::to_string(2 * std::stoi(size)), ""));
                           EXPECT_THAT(row(list, 1),
                                       ElementsAre("Lost", "1", "12", "12", "12", "12", "?", "?", ""));
                           gui::press(dialog, IDOK); // nothing is selected
                           EXPECT_EQ(messages.texts.back(), "Select a prefab");

                           chooseFile(folder / "Spare.pre");
                           gui::press(dialog, 2015);
                           ASSERT_EQ(list.GetItemCount(), 3);
                           // Without an instance there is nothing to measure, hence the dashes,
                           // and the totals are 0. The file of 1024 bytes is listed with size 2.
                           EXPECT_THAT(row(list, 2),
                                       ElementsAre("Spare", "0", "-", "0", "-", "0", "2", "0", ""));
                           EXPECT_EQ(list.GetNextItem(-1, LVNI_SELECTED), 2);

                           // Deselected first, so that the selection checked below can only come
                           // from adding the file again, which has to find the existing row and
                           // not make a second one.
                           list.SetItemState(2, 0, LVIS_SELECTED);
                           chooseFile(folder / "Spare.pre"); // which is in the list now
                           gui::press(dialog, 2015);
                           EXPECT_EQ(list.GetItemCount(), 3);
                           EXPECT_EQ(list.GetNextItem(-1, LVNI_SELECTED), 2);

                           gui::press(dialog, 2040);
                           EXPECT_EQ(row(list, 2)[8], "YES");
                           gui::picture(dialog, "prefabs");
                           gui::press(dialog, 2040);
                           EXPECT_EQ(row(list, 2)[8], "");

                           // The list allows several rows at once, so Spare has to be deselected
                           // or it would be deleted along with Lost. Afterwards Spare moves up
                           // from row 2 to row 1.
                           list.SetItemState(2, 0, LVIS_SELECTED);
                           list.SetItemState(1, LVIS_SELECTED, LVIS_SELECTED);
                           gui::press(dialog, 2016);
                           EXPECT_EQ(list.GetItemCount(), 2);
                           EXPECT_EQ(second->getParent(), nullptr);
                           EXPECT_TRUE(document()->IsModified());
                           list.SetItemState(1, LVIS_SELECTED, LVIS_SELECTED);
                           gui::press(dialog, IDOK);
                       }),
              IDOK);
    std::string path;
    ASSERT_EQ(dialog.getSelectedCount(), 1);
    dialog.getSelectedPath(0, path);
    EXPECT_EQ(path, spare);
    // The deletion made inside the dialog is a step of its own and can still be undone after the
    // dialog has closed.
    undo();
    EXPECT_EQ(second->getParent(), document()->accessLevel());
}

} // namespace
