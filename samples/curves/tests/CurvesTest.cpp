/*
 * Drives the menus of the real main window to check that a command acts on the curve whose child
 * window is active, and that a paste is taken from a curve of the same title but refused by
 * another.
 */
#include "platform/windows/MDIFrameWnd.h"
#include "platform/windows/tests/Gui.h"
#include "samples/curves/CurvesApp.h"

TEST(CurvesTest, MenusActOnTheCurveInFront) {
    CurvesApp app;
    ASSERT_TRUE(app.InitInstance());
    gui::settle();
    auto& frame = dynamic_cast<CMDIFrameWnd&>(*app.m_pMainWnd);
    const std::vector<CMDIChildWnd*> windows = frame.children();
    ASSERT_EQ(windows.size(), app.curves.size());
    gui::picture(frame, "curves");

    // Both have the title Rotation and start alike, with 120 in node 1, so a 90 in the other one
    // must come from the paste.
    T_GraphEdit &rotation = app.curves[2], &other = app.curves[3];
    windows[2]->MDIActivate();
    rotation.nodes[1].values[0] = 90;
    EXPECT_TRUE(gui::choose(frame, {"&Graph", "&Grid Resolution"}));
    EXPECT_EQ(rotation.gridResolution, 3);
    EXPECT_TRUE(gui::choose(frame, {"&Edit", "&Copy"}));
    windows[0]->MDIActivate();
    EXPECT_FALSE(gui::choose(frame, {"&Edit", "&Paste"})); // has another title
    windows[3]->MDIActivate();
    EXPECT_TRUE(gui::choose(frame, {"&Edit", "&Paste"}));
    EXPECT_EQ(other.nodes[1].values[0], 90);
    EXPECT_EQ(other.gridResolution, 3);

    frame.DestroyWindow();
    gui::settle();
}
