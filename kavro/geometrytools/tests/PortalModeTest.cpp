/*
 * Outlines an opening across the sample's hall and checks how the mode cuts the room, takes
 * corners back and explains refusals. Clicks add corners where the grid plane meets edges,
 * right-click finishes, and Delete or undo removes the last corner. The grid must lie in the
 * outline's plane when it is finished.
 */
#include "kavro/edits/EntityUndo.h"
#include "kavro/geometrytools/tests/GeometryEditor.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

class PortalModeTest : public GeometryEditorTest {
protected:
    PortalModeTest() {
        hall = const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject("::Hall"));
        // Turned by 90 degrees and set in the middle of the hall's bounds, the grid stands upright
        // and cuts the room in two.
        KV_Grid& grid = *document()->getGrid();
        grid.rotateAroundX(90);
        grid.origin = (hall->getBBoxMin() + hall->getBBoxMax()) / 2;
        activate();
        gui::key(view(), Qt::Key_F7);
    }
    void outline() { outlineExit(*hall); }

    KV_LevelEntity* hall;
};

TEST_F(PortalModeTest, AnOutlineSplitsARoomInOneStep) {
    const int before = rooms();
    outline();
    document()->getGrid()->moveAlongNormal(1);
    gui::click(view(), {50, 50}, Qt::RightButton);
    EXPECT_EQ(rooms(), before) << "the grid has left the outline";
    document()->getGrid()->moveAlongNormal(-1);
    // This has to be arranged before the click, which does not return while the dialog is open.
    gui::whenModal([](QWidget& dialog) { QTest::keyClick(&dialog, Qt::Key_Return); }); // and weld
    gui::click(view(), {50, 50}, Qt::RightButton);
    EXPECT_EQ(rooms(), before + 1);
    EXPECT_TRUE(document()->IsModified());
    activate();
    // One undo brings the room back and empties the stack, so cutting and welding share a step.
    gui::key(view(), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(rooms(), before);
    EXPECT_TRUE(document()->getUndoStack()->isEmpty());
}

// An undo may take away the room that is being cut, and what was selected before the first click.
TEST_F(PortalModeTest, AnOutlineEndsWithItsRoom) {
    // Pretends that the hall was only just created, so that undoing this step takes it out of the
    // level.
    KV_CreateEntityUndo* const made = createCreateEntityUndo();
    made->addEntity(hall);
    document()->getUndoStack()->push(made);
    document()->accessSelection()->add(hall);
    outline();
    EXPECT_EQ(document()->accessSelection()->getCount(), 0);
    document()->getUndoStack()->pushSelectionUndo(); // by a key or in a pane
    gui::key(view(), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(document()->getUndoStack()->getStepCount(), 1);
    constexpr int corners = 4; // are taken back first
    // Five presses: the first four take back one corner each, the fifth undoes the creation of the
    // hall.
    for (int i = 0; i <= corners; ++i) gui::key(view(), Qt::Key_Z, Qt::ControlModifier);
    (void)picture();
    gui::key(view(), Qt::Key_Escape);
    EXPECT_EQ(document()->accessSelection()->getCount(), 0);
    const int left = rooms();
    // With its room gone the outline must be over too, so this click has nothing to cut.
    gui::click(view(), {50, 50}, Qt::RightButton);
    EXPECT_EQ(rooms(), left);
}

TEST_F(PortalModeTest, TheStatusBarSaysWhyAClickIsRefused) {
    EXPECT_THAT(statusText(), HasSubstr("Click the corners of the opening"));
    outline();
    EXPECT_THAT(statusText(), HasSubstr("Right-click makes the exit"));
    // Each Delete takes back one of the four corners, so two are left here and none after the next
    // pair.
    gui::key(view(), Qt::Key_Delete);
    gui::key(view(), Qt::Key_Delete);
    EXPECT_THAT(statusText(), HasSubstr("2 so far"));
    gui::key(view(), Qt::Key_Delete);
    gui::key(view(), Qt::Key_Delete);
    EXPECT_THAT(statusText(), HasSubstr("Click the corners of the opening")) << "of any room";
    // The grid stands upright in the middle of the hall, so the edges of its ends pass it.
    const M_Vector3d corner = hall->getBBoxMin();
    lookAt(corner, corner + M_Vector3d(1, 1, 2));
    pointAt(corner + M_Vector3d(0.5, 0, 0));
    EXPECT_THAT(statusText(), HasSubstr("does not cut this edge"));
}

// From outside the mouse reaches the wall at the far end, or with Insert the near one that it looks through.
TEST_F(PortalModeTest, TheCornerFollowsTheChoiceOfFaces) {
    const M_Vector3d low = hall->getBBoxMin(), high = hall->getBBoxMax();
    const M_Vector3d corner(low.x, high.y - 0.05, (low.z + high.z) / 2);
    lookAt(corner, corner - M_Vector3d(1, 0, 2));
    pointAt(corner);
    EXPECT_THAT(statusText(), HasSubstr("does not cut this edge"));
    gui::key(view(), Qt::Key_Insert);
    gui::click(view(), placeOf(corner));
    EXPECT_THAT(statusText(), HasSubstr("1 so far"));
    // Escape drops the corner and the second Insert returns to the first choice of faces, so the
    // refusal shows again.
    gui::key(view(), Qt::Key_Escape);
    gui::key(view(), Qt::Key_Insert);
    (void)picture();
    EXPECT_THAT(statusText(), HasSubstr("does not cut this edge"));
}

TEST_F(PortalModeTest, TheMiddleButtonOpensTheContextMenu) {
    bool opened = false;
    // Queued before the click, because an open menu may hold up the click until it is closed.
    QTimer::singleShot(0, qApp, [&] {
        if (QWidget* const menu = QApplication::activePopupWidget()) opened = menu->close();
    });
    gui::click(view(), {50, 50}, Qt::MiddleButton);
    EXPECT_TRUE(opened);
}
