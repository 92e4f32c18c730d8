/*
 * Runs the two export commands through their file dialog and looks at the files they write. The
 * level is exported twice to compare the bytes, then a part of it, and the document must come out
 * unmodified with its rendering enabled. The second test covers levels that are refused with a
 * message.
 */
#include "kavro/document/ExportCommand.h"
#include "kavro/framework/tests/Editor.h"
#include "platform/services/Files.h"
#include "scenedoc/entities/KavroLevel.h"
#include "testkit/TemporaryFolder.h"
#include "zoneforge/export/Zoneforge.h"

#include <gmock/gmock.h>

#include <QDialog>
#include <QLineEdit>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

class ExportTest : public EditorTest {
protected:
    static KV_CommandResult run(KV_ExportLDBCommand& command, const std::string& name) {
        EXPECT_TRUE(command.canExecute()) << command.getShortHelp().GetString();
        // Prepared before execute(), which waits for the dialog. An empty name stands for
        // cancelling; any other is typed in and confirmed with Return.
        gui::whenModal([name](QWidget& widget) {
            auto* const field = widget.findChild<QLineEdit*>("fileNameEdit");
            if (name.empty()) return dynamic_cast<QDialog&>(widget).reject();
            field->setText(QString::fromStdString(name));
            QTest::keyClick(field, Qt::Key_Return);
        });
        return command.execute(nullptr);
    }
};

TEST_F(ExportTest, WritesTheLevelForTheGame) {
    // Noted because the export, its file dialog included, must leave the program's current folder
    // as it was.
    const std::string current = platform::currentFolder();
    KV_ExportLevelAsLDBCommand level;
    // The name has no extension; the file is expected with ".ldb" added.
    EXPECT_EQ(run(level, folder / "level"), KV_DONE);
    EXPECT_TRUE(zoneforge::wasLevelWritten());
    const std::string whole = testkit::readFile(folder / "level.ldb");
    EXPECT_THAT(whole, StartsWith("LDB2"));
    EXPECT_EQ(platform::currentFolder(), current);
    EXPECT_TRUE(document()->getRenderingContext()->isEnabled());
    EXPECT_FALSE(document()->IsModified());

    // "-p" and "-c" among the level's own parameters say nothing: the command decides. "-l" wants lightmaps.
    document()->accessPreferences()->setExportParamValues("-P -c -l");
    EXPECT_EQ(run(level, folder / "new/again.ldb"), KV_DONE);
    // Compared within EXPECT_TRUE, as EXPECT_EQ would print both files in full when they differ.
    EXPECT_TRUE(whole == testkit::readFile(folder / "new/again.ldb"));
    EXPECT_NE(testkit::readFile(folder / "new/lm0000.TGA"), "");

    KV_ExportSelectionAsLDBCommand selection;
    document()->accessSelection()->clear();
    EXPECT_FALSE(selection.canExecute());
    EXPECT_EQ(selection.getShortHelp(), "Can't export an empty selection!");
    // Only the Hall and what is below it, so the file has to be smaller than that of the level.
    document()->accessSelection()->addSubTrees(true, document()->accessLevel()->hasChildNamed("Hall"));
    EXPECT_EQ(run(selection, folder / "part.ldb"), KV_DONE);
    EXPECT_LT(testkit::readFile(folder / "part.ldb").size(), whole.size());

    EXPECT_EQ(run(level, ""), KV_NOT_EXECUTED);
}

TEST_F(ExportTest, SaysWhyALevelCannotGo) {
    KV_ExportLevelAsLDBCommand level;
    const testkit::Messages messages;
    document()->SetPathName("", FALSE);
    // Calls execute() directly instead of run(), since the refusal comes before a dialog that
    // would need an answer.
    EXPECT_EQ(level.execute(nullptr), KV_NOT_EXECUTED);
    // The path is still empty, yet the second message is about the ungrouped waypoint: that check
    // comes before the one for a saved level.
    document()->accessLevel()->addNew(KV_TYPE_WAYPOINT, "lost");
    EXPECT_EQ(level.execute(nullptr), KV_NOT_EXECUTED);
    EXPECT_THAT(messages.texts,
                ElementsAre("The level was never saved. Save it first, then export it.",
                            HasSubstr("There are 1 top level entities that are not grouped")));
}

} // namespace
