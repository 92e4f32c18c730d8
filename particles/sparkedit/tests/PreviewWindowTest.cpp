#include "particles/sparkedit/PreviewView.h"
#include "particles/sparkedit/tests/Editor.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

// The preview as the editor shows it.
class PreviewWindowTest : public SparkEditTest {
protected:
    static void open(const char* name) {
        close();
        const std::string path = std::string(TEST_SAMPLES) + "/effects/" + name + ".pse";
        ASSERT_NE(CEditorApp::getInstance().OpenDocumentFile(path.c_str()), nullptr);
    }
    static bool run() { return gui::choose(frame(), {"&Preview", "&Run"}); }
    static CPreviewView* view() {
        for (CMDIChildWnd* window : frame().children())
            if (auto* view = dynamic_cast<CPreviewView*>(window->GetActiveView())) return view;
        return nullptr;
    }
    // How much of the middle is not black.
    static int countLit(const QImage& picture) {
        int count = 0;
        for (int y = picture.height() / 4; y < picture.height() / 2; ++y)
            for (int x = picture.width() / 3; x < picture.width() * 2 / 3; ++x)
                count += qGray(picture.pixel(x, y)) > 12;
        return count;
    }
    // While the program has nothing else to do, it plays.
    static bool waitForLight() {
        return QTest::qWaitFor([] { return countLit(gui::picture(*view())) > 500; }, 60000);
    }
};

TEST_F(PreviewWindowTest, EffectsBurnWhileNothingElseHappens) {
    for (const char* name : {"fire", "smoke", "sparks"}) {
        open(name);
        ASSERT_TRUE(run());
        ASSERT_NE(view(), nullptr);
        EXPECT_TRUE(waitForLight()) << name;
        gui::picture(frame(), std::string("preview-") + name);
        EXPECT_FALSE(document()->IsModified());
        EXPECT_TRUE(AfxGetApp()->OnIdle(0));

        gui::key(*view(), Qt::Key_Escape);
        gui::settle();
        EXPECT_EQ(view(), nullptr);
        EXPECT_FALSE(document()->isPreviewRunning());
    }
    EXPECT_THAT(messages.texts, testing::IsEmpty());
}

TEST_F(PreviewWindowTest, LookingAtAnEffectChangesNothing) {
    open("fire");
    const CEditorDocumentBackup first = bytes();
    activateMainPage();
    gui::enter(mainPage(), 1002, "250");
    document()->apply();
    const CEditorDocumentBackup edited = bytes();
    ASSERT_NE(first, edited);
    ASSERT_TRUE(gui::choose(frame(), {"&Edit", "&Undo"}));
    ASSERT_TRUE(run());
    EXPECT_EQ(bytes(), first);
    document()->closePreview();
    gui::settle();
    ASSERT_TRUE(gui::choose(frame(), {"&Edit", "&Redo"}));
    EXPECT_EQ(bytes(), edited);
}

TEST_F(PreviewWindowTest, ClosesInAnyOrderWhileItRuns) {
    const std::function<void()> ways[] = {[] { view()->GetParentFrame()->SendMessage(WM_CLOSE); },
                                          [] { view()->GetParentFrame()->DestroyWindow(); },
                                          [] { gui::key(*view(), Qt::Key_F4); },
                                          [] {
                                              gui::choose(frame(), {"&Preview", "&Stop"});
                                          },
                                          [] { mainPage().GetParentFrame()->SendMessage(WM_CLOSE); },
                                          [] { close(); }};
    for (const auto& way : ways) {
        if (!document() || effect().particles.empty()) open("sparks");
        ASSERT_TRUE(run());
        ASSERT_TRUE(document()->isPreviewMoving());
        way();
        gui::settle();
        EXPECT_EQ(view(), nullptr);
        EXPECT_FALSE(document() && document()->isPreviewRunning());
    }
}

TEST_F(PreviewWindowTest, WhatCannotBeShownSaysWhy) {
    open("sparks");
    effect().particles[0]->bitmapDirectory = "nowhere";
    const CEditorDocumentBackup before = bytes();
    run();
    gui::settle();
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("Unable to load data \"spark")));
    EXPECT_EQ(view(), nullptr);
    EXPECT_EQ(bytes(), before);
}

TEST_F(PreviewWindowTest, RestsWhenItIsPausedOrClosed) {
    open("fire");
    ASSERT_TRUE(run());
    EXPECT_TRUE(document()->isPreviewMoving());
    const auto pause = [] {
        const bool chosen = gui::choose(frame(), {"&Preview", "(Un-) &Pause"});
        gui::show(frame()); // the menu had the focus
        view()->SetFocus();
        return chosen;
    };
    ASSERT_TRUE(pause());
    EXPECT_FALSE(document()->isPreviewMoving());
    ASSERT_TRUE(pause());
    EXPECT_TRUE(document()->isPreviewMoving());
    EXPECT_TRUE(waitForLight());
    activateMainPage();
    EXPECT_FALSE(document()->isPreviewMoving());

    // An edit is seen all the same.
    gui::enter(mainPage(), 1002, "300");
    document()->apply();
    gui::settle();
    EXPECT_GT(countLit(gui::picture(*view())), 500);
    document()->closePreview();
    EXPECT_FALSE(document()->isPreviewMoving());
}
