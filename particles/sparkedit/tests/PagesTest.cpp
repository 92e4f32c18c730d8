#include "particles/sparkedit/tests/Editor.h"

class PagesTest : public SparkEditTest {};

// For a person to look at, with GUI_PICTURES.
TEST_F(PagesTest, EveryWindowOpens) {
    gui::picture(frame(), "main");
    makeObject(false);
    name("Flame");
    gui::picture(activeView(), "particle");
    accept();
    makeObject(true);
    gui::picture(activeView(), "emitter");
    // Each of its curves has a window of its own, which the button finds again.
    constexpr int graphs[] = {1046, 1047, 1048, 1049, 1080, 1081, 1082, 1084};
    CView& page = activeView();
    for (int round = 0; round != 2; ++round)
        for (const int button : graphs) {
            page.GetParentFrame()->ActivateFrame();
            gui::press(page, button);
            gui::settle();
        }
    EXPECT_EQ(frame().children().size(), 2 + std::size(graphs));
    gui::picture(frame(), "graphs");
    // They are minimised and restored with their page.
    page.GetParentFrame()->ShowWindow(SW_MINIMIZE);
    gui::settle();
    for (CMDIChildWnd* window : frame().children())
        EXPECT_EQ(window->IsIconic(), window != mainPage().GetParentFrame());
    page.GetParentFrame()->ShowWindow(SW_RESTORE);
    gui::settle();
    for (CMDIChildWnd* window : frame().children()) EXPECT_FALSE(window->IsIconic());
}
