/*
 * Runs the editor with its document tools on a sample level and works it through commands, menus
 * and dialogs. What comes of it is read from the entities, the property sheet, the output window
 * and the message boxes. A modal dialog holds up the call that opens it, so its handler is handed
 * to gui::whenModal before the click or message that brings it up. Several tests also undo their
 * change and look at the level again.
 */
#include "kavro/document/DocumentTools.h"
#include "kavro/document/InsertDocumentCommand.h"
#include "kavro/document/LevelFindings.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/properties/NodeOptions.h"
#include "kavro/properties/tests/SheetTest.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/fsm/FSM.h"

#include <QClipboard>
#include <QLineEdit>
#include <QRegularExpression>

using testing::ElementsAre;
using testing::MatchesRegex;
using testing::StartsWith;

namespace {

// Before the editor starts, as in the program itself.
const bool toolsAdded = (KV_addDocumentTools(KV_Contributions::instance()), true);

class WholeEditorTest : public SheetTest {
protected:
    // Goes by way of the clipboard, so whatever was there before is replaced.
    static QString output() {
        KV_OutputWindowController::instance().copyToClipboard(true);
        return QApplication::clipboard()->text();
    }
    const testkit::Messages messages;
};

// The findings are looked at directly first. The assertion ends the test if there are some, as the
// output could not be clean then.
TEST_F(WholeEditorTest, TheSampleLevelHasNoFaults) {
    KV_LevelFindings found;
    testLevel(*document()->getDocument(), false, nullptr, found);
    EXPECT_TRUE(testPlacesInRooms(*document()->accessLevel(), found));
    ASSERT_EQ(found.write(), "");
    // The first round opens the file, which runs the test by itself, and the second one asks for
    // it by command. The window is cleared before each, and the pattern has to match all of the
    // text, so a line left over or a further warning would fail.
    for (const bool again : {false, true}) {
        KV_OutputWindowController::instance().clear();
        if (again)
            EXPECT_EQ(modes().executeCommand("KV_LevelIntegrityTestCommand"), KV_DONE);
        else
            EditorTest::open(file);
        EXPECT_THAT(output().trimmed().toStdString(),
                    MatchesRegex("\\[[0-9:]*\\] Level integrity test done without warnings\\."));
    }
}

TEST_F(WholeEditorTest, ASaveWritesStatistics) {
    const std::string statistics = folder / "map_statistics.txt";
    EXPECT_TRUE(document()->OnSaveDocument(document()->GetPathName()));
    EXPECT_THAT(testkit::readFile(statistics), StartsWith("\r\nStatistics\r\n"));
}

TEST_F(WholeEditorTest, TheSheetShowsGroupsThatWereRenamed) {
    auto* const guard = dynamic_cast<KV_LevelEntityEnemy*>(entity("::Hall::guard1"));
    ASSERT_NE(guard, nullptr);
    open({guard});
    EXPECT_EQ(text(node_options::Group), "GUARDS");
    // The outer handler runs inside the click below, and the inner one inside SendMessage. Each is
    // set just before the call that opens its dialog.
    gui::whenModal([&](QWidget& widget) {
        CWnd& dialog = *CWnd::fromWidget(&widget);
        EXPECT_EQ(dialog.GetParent(), &viewer.accessDialog()) << "which is active again afterwards";
        auto& groups = static_cast<CListCtrl&>(*dialog.GetDlgItem(2031));
        // Rows count from 0, so this is the second group. It has to be selected before the command
        // that renames it is sent.
        groups.SetItemState(1, LVIS_SELECTED, LVIS_SELECTED);
        gui::whenModal([](QWidget& prompt) {
            gui::enter(*CWnd::fromWidget(&prompt), 1001, "Rebels");
            gui::press(*CWnd::fromWidget(&prompt), IDOK);
        });
        dialog.SendMessage(WM_COMMAND, 2032);
        gui::press(dialog, IDOK);
    });
    click(node_options::EditGroups);
    // The new name is in the entity as soon as the dialog is closed, without an apply of the
    // sheet.
    EXPECT_EQ(guard->getGroup(), "Rebels");
    EXPECT_EQ(text(node_options::Group), "Rebels");
    EXPECT_TRUE(document()->IsModified());
    undo();
    EXPECT_EQ(guard->getGroup(), "GUARDS");
}

// The sheet goes on with its own enemies, and keeps what has been chosen but not applied.
TEST_F(WholeEditorTest, TheGroupsInASheetAreThoseOfItsEnemies) {
    auto* const guard = dynamic_cast<KV_LevelEntityEnemy*>(entity("::Hall::guard1"));
    ASSERT_NE(guard, nullptr);
    auto* const wolf = add<KV_LevelEntityEnemy>("wolf", entity("::Hall"));
    wolf->setGroup("WOLVES");
    // Opens the dialog and confirms it with nothing changed.
    const auto editGroups = [&] {
        gui::whenModal([](QWidget& widget) { gui::press(*CWnd::fromWidget(&widget), IDOK); });
        click(node_options::EditGroups);
    };
    open({guard});
    // The selection now holds only the wolf while the sheet still shows the guard. If the dialog
    // went by the selection, the sheet would turn to WOLVES.
    document()->accessSelection()->clear();
    document()->accessSelection()->add(wolf);
    editGroups();
    EXPECT_EQ(text(node_options::Group), "GUARDS");
    // Chosen in the sheet but not yet in the entity. Going through the dialog again must not lose
    // it, which the apply below shows.
    list().editOption(node_options::Group, CString("WOLVES"));
    editGroups();
    EXPECT_TRUE(viewer.apply());
    EXPECT_EQ(guard->getGroup(), "WOLVES");

    // Gives the two enemies different groups again, so that the sheet has no common text to show,
    // even after the dialog.
    guard->setGroup("GUARDS");
    open({guard, wolf});
    editGroups();
    CString common;
    EXPECT_FALSE(list().getTextOption(node_options::Group, common));
}

TEST_F(WholeEditorTest, InsertsALevelThatTheUserChooses) {
    KV_LevelEntity* const hero = document()->getDocument()->accessPlayer();
    hero->createFSM();
    hero->accessFSM()->createMessageHandler("Startup")->sendAfter.emplace_back().m_text = "this->Begin();";
    // The first file is written with the player's message in it but before the player is renamed.
    // A `::player` found later would therefore have to come from the inserted level.
    const std::string other = folder.write("other.lv2", levelBytes()),
                      broken = folder.write("broken.lv2", "");
    hero->setName("hero", true);
    const std::string before = levelBytes();
    const auto insert = [&](const std::string& path) {
        // Types the path into the name field of Qt's own file dialog and accepts it with Return.
        gui::whenModal([&](QWidget& widget) {
            auto* const field = widget.findChild<QLineEdit*>("fileNameEdit");
            field->setText(QString::fromStdString(path));
            QTest::keyClick(field, Qt::Key_Return);
        });
        return gui::choose(frame(), {"&File", "Insert Document..."});
    };
    ASSERT_TRUE(insert(broken));
    EXPECT_FALSE(document()->IsModified());
    EXPECT_THAT(messages.texts, ElementsAre(StartsWith("Couldn't insert " + broken + "\n\nInvalid file")));

    ASSERT_TRUE(insert(other));
    EXPECT_TRUE(document()->IsModified());
    // The level has a Hall already, so the inserted one becomes Hall01, while the guard below it
    // keeps its name.
    EXPECT_NE(entity("::Hall01::guard1"), nullptr);
    EXPECT_EQ(entity("::player"), nullptr);
    EXPECT_EQ(document()->getDocument()->accessPlayer(), hero);
    EXPECT_TRUE(output().contains("What the inserted level's player sends is a comment now"));
    (void)picture("merged");
    // A single undo takes back the whole insertion. The bytes are compared within EXPECT_TRUE so
    // that a failure does not print both levels.
    undo();
    EXPECT_TRUE(levelBytes() == before);
    EXPECT_EQ(messages.texts.size(), 1u);
}

TEST_F(WholeEditorTest, TellsOfPicturesThatAreOthersHere) {
    const std::string lamp = testkit::readFile(testkit::source("samples/textures/lamp.dds"));
    // Upper case alone must not make it a different picture, so the first round expects no
    // message.
    document()->accessTextures()->list().begin()->editName().MakeUpper(); // which is no other one
    // The order matters: the texture keeps the lamp's bytes once it has them, so the round without
    // a difference comes first.
    for (const bool isOther : {false, true}) {
        if (isOther) document()->accessTextures()->list().begin()->setSource({lamp.begin(), lamp.end()});
        ASSERT_TRUE(insertDocument(file.c_str(), false, nullptr));
        EXPECT_EQ(output().contains("another picture of the name textures/bricks.dds"), isOther);
    }
}

TEST_F(WholeEditorTest, TellsWhatAFrameTakes) {
    (void)picture();
    // A picture has been drawn just before, so there is a frame to count. The pattern wants a
    // first digit from 1 to 9, which a count of zero does not have.
    EXPECT_EQ(modes().executeCommand("KV_RenderingStatisticsCommand"), KV_DONE);
    EXPECT_TRUE(output().contains(QRegularExpression("m_uPrimitivesRendered +[1-9]")));
}

} // namespace
