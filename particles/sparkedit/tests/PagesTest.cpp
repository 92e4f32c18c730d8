#include "particles/sparkedit/pages/GraphView.h"
#include "particles/sparkedit/tests/Editor.h"
#include "platform/windows/Keys.h"

#include <gmock/gmock.h>

#include <QColorDialog>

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
    // Arranging the windows does not cut the pages, which nobody could enlarge again.
    CRect before, after;
    page.GetParentFrame()->GetWindowRect(before);
    for (const char* arrangement : {"&Tile", "&Cascade"}) {
        ASSERT_TRUE(gui::choose(frame(), {"&Window", arrangement}));
        page.GetParentFrame()->GetWindowRect(after);
        EXPECT_EQ(after.Size(), before.Size());
    }
    // They are minimised and restored with their page.
    page.GetParentFrame()->ShowWindow(SW_MINIMIZE);
    gui::settle();
    gui::settle();
    for (CMDIChildWnd* window : frame().children())
        EXPECT_EQ(window->IsIconic(), window != mainPage().GetParentFrame());
    page.GetParentFrame()->ShowWindow(SW_RESTORE);
    gui::settle();
    for (CMDIChildWnd* window : frame().children()) EXPECT_FALSE(window->IsIconic());

    // All of them with the main page, which comes back to its place.
    CFrameWnd& main = *mainPage().GetParentFrame();
    main.GetWindowRect(before);
    main.ShowWindow(SW_MINIMIZE);
    gui::settle();
    for (CMDIChildWnd* window : frame().children()) EXPECT_TRUE(window->IsIconic());
    main.ShowWindow(SW_RESTORE);
    gui::settle();
    for (CMDIChildWnd* window : frame().children()) EXPECT_FALSE(window->IsIconic());
    main.GetWindowRect(after);
    EXPECT_EQ(after, before);
    EXPECT_EQ(frame().MDIGetActive(), &main);
}

TEST_F(PagesTest, ANodeTakesItsValuesAsNumbers) {
    makeObject(false);
    gui::press(activeView(), 1098); // red, green and blue
    gui::settle();
    auto& view = dynamic_cast<CGraphView&>(activeView());
    gui::key(view, Qt::Key_N);
    EXPECT_THAT(messages.texts, testing::ElementsAre("No node selected"));
    gui::key(view, Qt::Key_Right, Qt::ControlModifier);
    gui::key(view, Qt::Key_2); // the layer
    gui::whenModal([&](QWidget& widget) {
        CWnd& dialog = *CWnd::fromWidget(&widget);
        gui::picture(dialog, "numbers");
        EXPECT_EQ(CWnd::GetFocus(), dialog.GetDlgItem(1100));
        gui::enter(dialog, 1100, "256");
        gui::press(dialog, IDOK);
        EXPECT_EQ(messages.texts.back(), "Please enter a number between 0 and 255.");
        gui::enter(dialog, 1100, "200");
        gui::press(dialog, IDOK);
    });
    gui::key(view, Qt::Key_N);
    EXPECT_EQ(view.getGraph()->getSelectedNode()->values[1], 200);
    gui::whenModal([](QWidget& dialog) {
        dynamic_cast<QColorDialog&>(dialog).setCurrentColor(Qt::blue);
        dynamic_cast<QColorDialog&>(dialog).accept();
    });
    ASSERT_TRUE(gui::choose(frame(), {"&Graph", "Node Co&lor..."}));
    EXPECT_EQ(view.getGraph()->getSelectedNode()->values[2], 255);
    ASSERT_TRUE(gui::choose(frame(), {"&Edit", "&Undo"}));
    ASSERT_TRUE(gui::choose(frame(), {"&Edit", "&Undo"}));
    EXPECT_EQ(view.getGraph()->nodes[0].values[1], 127);
    EXPECT_EQ(view.getGraph()->activeLayer, 1); // or the mouse would move another line
    EXPECT_EQ(view.getGraph()->selectedNode, 0);

    CRect before, after;
    view.GetParentFrame()->GetWindowRect(before);
    constexpr auto both = Qt::ControlModifier | Qt::AltModifier | Qt::KeypadModifier;
    gui::key(view, Qt::Key_Plus, both);
    view.GetParentFrame()->GetWindowRect(after);
    EXPECT_EQ(after.TopLeft(), before.TopLeft());
    EXPECT_EQ(after.Width(), before.Width() * 3 / 2);
    gui::key(view, Qt::Key_Minus, both);
    view.GetParentFrame()->GetWindowRect(after);
    EXPECT_NEAR(after.Width(), before.Width(), 1);
    // All that X11 tells of the plus of the number pad.
    QKeyEvent released(QEvent::KeyRelease, 0, Qt::ControlModifier | Qt::AltModifier, 86, 0, 0);
    QApplication::sendEvent(view.widget(), &released);
    view.GetParentFrame()->GetWindowRect(after);
    EXPECT_NEAR(after.Width(), before.Width() * 3 / 2, 2);
}

TEST_F(PagesTest, WhatIsGreyedRefusesNothing) {
    gui::show(frame()); // a dialog had the focus
    makeObject(false);
    gui::enter(activeView(), 1105, "20");                  // more than the maximum
    gui::key(*activeView().GetDlgItem(1028), Qt::Key_End); // and then pictures that do not loop
    accept();
    EXPECT_EQ(effect().particles[0]->animation, PS_Animation::OverLifetime);
    makeObject(true);
    gui::enter(activeView(), 1079, "0.01");                 // less than the hotspot
    gui::key(*activeView().GetDlgItem(1041), Qt::Key_Home); // and then a box
    accept();
    EXPECT_EQ(effect().emitters[0]->values.shape, PS_EmitterShape::Box);
    EXPECT_EQ(effect().emitters[0]->values.falloff, 0.1f);
    EXPECT_THAT(messages.texts, testing::IsEmpty());
}

// A letter that stands in the page as well would go there, and the next key into one of its fields.
TEST_F(PagesTest, MenusOpenByTheirLetters) {
    const auto expectMenus = [](int control) {
        CWnd& focused = *activeView().GetDlgItem(control);
        for (const QAction* entry : frame().widget()->findChild<QMenuBar*>()->actions()) {
            const QString text = entry->text();
            frame().SetActiveWindow();
            focused.SetFocus();
            gui::settle();
            gui::key(focused, Qt::Key(text[text.indexOf('&') + 1].unicode()), Qt::AltModifier);
            EXPECT_EQ(QApplication::activePopupWidget(), entry->menu()) << text.toStdString();
            while (QWidget* const popup = QApplication::activePopupWidget()) popup->close();
        }
    };
    for (const bool emitter : {false, true}) {
        makeObject(emitter);
        expectMenus(1026);
        accept();
    }
    activateMainPage();
    expectMenus(objectList);
}
