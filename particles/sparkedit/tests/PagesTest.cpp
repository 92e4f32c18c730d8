#include "particles/sparkedit/tests/Editor.h"

class PagesTest : public SparkEditTest {};

TEST_F(PagesTest, Pictures) {
    gui::picture(frame(), "main");
    makeObject(false);
    name("Flame");
    gui::settle();
    gui::picture(activeView(), "particle");
    gui::picture(frame(), "main-particle");
    makeObject(true);
    gui::picture(activeView(), "emitter");
    for (int button : {1046, 1049}) {
        gui::press(activeView(), button);
        gui::settle();
        gui::picture(frame(), "graph" + std::to_string(button));
        frame().MDIGetActive()->SendMessage(WM_CLOSE);
        gui::settle();
    }
}
