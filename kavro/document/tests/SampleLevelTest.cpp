/*
 * Runs two commands in the editor with its sample level open. The integrity test must find nothing
 * in it, and the statistics must count what a frame draws.
 */
#include "kavro/document/IntegrityTestCommand.h"
#include "kavro/document/LevelFindings.h"
#include "kavro/document/RenderingStatisticsCommand.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/tests/Editor.h"

#include <QClipboard>
#include <QRegularExpression>

// The first level that a new user sees is one without faults.
TEST_F(EditorTest, TheSampleLevelGivesOneRow) {
    KV_LevelFindings found;
    testLevel(*document()->getDocument(), false, nullptr, found);
    EXPECT_TRUE(testPlacesInRooms(*document()->accessLevel(), found));
    ASSERT_EQ(found.write(), "");

    // Emptied first, so the row found below comes from this command, which writes one even without
    // findings.
    KV_OutputWindowController::instance().clear();
    KV_LevelIntegrityTestCommand command;
    EXPECT_EQ(command.execute(nullptr), KV_DONE);
    EXPECT_TRUE(KV_OutputWindowController::instance().hasRows());
}

TEST_F(EditorTest, TellsWhatAFrameTakes) {
    (void)picture();
    // The picture is drawn before the command runs, so there is a frame to count.
    KV_RenderingStatisticsCommand command;
    EXPECT_EQ(command.execute(nullptr), KV_DONE);
    KV_OutputWindowController::instance().copyToClipboard(true);
    // The number must start with 1 to 9, so a count of zero fails.
    EXPECT_TRUE(
        QApplication::clipboard()->text().contains(QRegularExpression("m_uPrimitivesRendered +[1-9]")));
}
