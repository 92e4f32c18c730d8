/*
 * Moves faces of the hall by key and by dragging, and reads from the status bar why one stays. The
 * ceiling moves and leaves a step; the floor touches a portal and leaves none.
 */
#include "kavro/geometrytools/tests/GeometryEditor.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

// Faces under the mouse, in the sample's hall. Its floor runs up to the portal.
class PolygonToolsTest : public GeometryEditorTest {
protected:
    PolygonToolsTest() {
        activate();
        gui::key(view(), Qt::Key_F4);
    }
    // Heights 3 and 0 pick the ceiling and the floor; callers check the normal to be sure.
    static KV_Polygon* pointAtLevel(double height) {
        lookAt({1, height, -3}, {2, 1.5, -5});
        pointAt({1, height, -3});
        return document()->getActivePolygon();
    }
};

TEST_F(PolygonToolsTest, TheStatusBarSaysWhyAFaceStays) {
    KV_Polygon* const ceiling = pointAtLevel(3);
    ASSERT_TRUE(ceiling && ceiling->m_worldNormal.y < 0);
    gui::key(view(), Qt::Key_Down);
    EXPECT_THAT(statusText(), testing::Not(HasSubstr("cannot follow")));
    EXPECT_EQ(document()->getUndoStack()->getStepCount(), 1);

    KV_Polygon* const floor = pointAtLevel(0);
    ASSERT_TRUE(floor && floor->m_worldNormal.y > 0);
    gui::key(view(), Qt::Key_Up);
    EXPECT_THAT(statusText(), HasSubstr("This face touches a portal"));
    gui::key(view(), Qt::Key_F4); // another command
    EXPECT_THAT(statusText(), testing::Not(HasSubstr("portal")));

    pointAtLevel(0);
    const CPoint from = placeOf({1, 0, -3});
    gui::press(view(), from);
    // Four moves, 20 to 80 pixels up from the start, are enough to begin a drag.
    for (int step = 1; step < 5; ++step) gui::move(view(), from - CSize(0, 20 * step));
    EXPECT_EQ(modeName(), "Move Polygon");
    EXPECT_THAT(statusText(), HasSubstr("This face touches a portal"));
    gui::release(view(), from);
    EXPECT_THAT(statusText(), HasSubstr("This face touches a portal"));
    // The one step is still the ceiling's; neither attempt on the floor added another.
    EXPECT_EQ(document()->getUndoStack()->getStepCount(), 1);
}
