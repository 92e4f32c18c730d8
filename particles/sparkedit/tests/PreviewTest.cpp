/*
 * Runs an effect from the main page's button and checks what the preview shows, what it leaves
 * alone in the document and when it stands still. The tests start it with run() and then ask
 * preview() for the window, where null means that nothing was opened or that it has been closed.
 * Document and messages are shared with the editor, so a refused run is judged by the messages and
 * the document's bytes as well.
 */
#include "outside/enginecore/driver/Driver.h"
#include "particles/sparkedit/PreviewView.h"
#include "particles/sparkedit/tests/Editor.h"
#include "platform/windows/Button.h"

#include <gmock/gmock.h>

class PreviewTest : public SparkEditTest {
protected:
    static CPreviewView* preview() {
        // Searched anew on each call, because a view found earlier may be gone after a close or
        // another run.
        for (CMDIChildWnd* window : frame().children())
            if (auto* view = dynamic_cast<CPreviewView*>(window->GetActiveView())) return view;
        return nullptr;
    }
    static void run() {
        activateMainPage();
        gui::press(mainPage(), 1034);
        gui::settle();
    }
};

TEST_F(PreviewTest, TheEffectPlaysUntilAKeyEndsIt) {
    openSample("fire.pse");
    const CEditorDocumentBackup before = bytes();
    run();
    // The rest dereferences preview(), so the test stops here if there is none, and prints the
    // messages that may tell why.
    ASSERT_NE(preview(), nullptr) << testing::PrintToString(messages.texts);
    // It plays by itself while nobody touches the program.
    EXPECT_TRUE(
        QTest::qWaitFor([] { return gui::picture(*preview()).pixelColor(320, 240).red() > 150; }, 60000));
    gui::picture(frame(), "preview");
    EXPECT_EQ(gui::picture(*preview()).size(), QSize(640, 480));

    gui::key(*preview(), Qt::Key_C);
    EXPECT_TRUE(effect().preview.cameraFollows);
    EXPECT_EQ(mainPage().GetDlgItem(1010)->SendMessage(BM_GETCHECK), BST_CHECKED);
    // The second press must take back the first, as the bytes are compared with those from before
    // the run.
    gui::key(*preview(), Qt::Key_C);
    EXPECT_EQ(bytes(), before);
    gui::key(*preview(), Qt::Key_Escape);
    gui::settle();
    EXPECT_EQ(preview(), nullptr);
    EXPECT_EQ(P_Driver::m_initializedDriver->getFirstHWAccelerationLevel(), nullptr); // the core's own
    EXPECT_THAT(messages.texts, testing::IsEmpty());
}

TEST_F(PreviewTest, WhatCannotBeShownIsTold) {
    run();
    EXPECT_EQ(preview(), nullptr); // there is no emission yet
    openSample("fire.pse");
    // Removed only after the document has been opened, so that it is the run that misses the
    // picture.
    std::filesystem::remove(folder / "flame03.tga");
    const CEditorDocumentBackup before = bytes();
    run();
    EXPECT_EQ(preview(), nullptr);
    EXPECT_THAT(messages.texts, testing::ElementsAre(testing::HasSubstr("flame03")));
    EXPECT_EQ(bytes(), before);
}

TEST_F(PreviewTest, ItIsBuiltAnewAfterAnEditAndKeepsTheRedoList) {
    openSample("fire.pse");
    gui::press(mainPage(), toggleEmission); // nothing is selected
    gui::enter(mainPage(), 1002, "7");
    run();
    ASSERT_TRUE(gui::choose(frame(), {"&Edit", "&Undo"}));
    EXPECT_NE(effect().runtime.maximumParticles, 7u);
    run();
    // A run that recorded an edit of its own would drop the undone 7 from the redo list.
    EXPECT_EQ(document()->getHistory().getRedoCount(), 1u);
    ASSERT_TRUE(gui::choose(frame(), {"&Edit", "&Redo"}));
    EXPECT_EQ(effect().runtime.maximumParticles, 7u);
    chooseKind(1);
    openObject(0);
    gui::enter(activeView(), 1039, "7"); // and not applied
    run();
    EXPECT_EQ(effect().emitters.at(0)->values.cycleLength, 7);

    // Its window opens again where it was closed, and the effect goes with all windows.
    CFrameWnd* const window = preview()->GetParentFrame();
    window->MoveWindow(200, 100, 700, 500);
    CRect before, after;
    // MoveWindow counts from the parent's client area and GetWindowRect from the screen, so the
    // rectangles are compared with each other and not with 200 and 700.
    window->GetWindowRect(before);
    window->SendMessage(WM_CLOSE);
    run();
    preview()->GetParentFrame()->GetWindowRect(after);
    EXPECT_EQ(after.left, before.left);
    EXPECT_EQ(after.Width(), before.Width());
    // Closed as an icon, it must still come back with its normal rectangle.
    preview()->GetParentFrame()->ShowWindow(SW_MINIMIZE);
    gui::settle();
    document()->closePreview();
    run();
    preview()->GetParentFrame()->GetWindowRect(after);
    EXPECT_EQ(after, before);
    close();
    EXPECT_TRUE(frame().children().empty());
}

TEST_F(PreviewTest, ItWaitsWhileItsWindowIsMovedOrAnotherHasTheFocus) {
    openSample("fire.pse");
    run();
    EXPECT_TRUE(document()->isPreviewMoving());
    CFrameWnd* const window = preview()->GetParentFrame();
    window->SendMessage(WM_ENTERSIZEMOVE);
    EXPECT_FALSE(document()->isPreviewMoving());
    window->SendMessage(WM_EXITSIZEMOVE);
    EXPECT_TRUE(document()->isPreviewMoving());
    activateMainPage();
    mainPage().GetDlgItem(1002)->SetFocus();
    EXPECT_FALSE(document()->isPreviewMoving());
    run();
    EXPECT_TRUE(document()->isPreviewMoving());
}

TEST_F(PreviewTest, ThePictureIsAsWideAsThatOfTheGame) {
    // The largest picture of 4:3 that fits: a height of 400 allows 400 * 4 / 3 = 533 in width, and
    // a width of 400 allows 300 in height.
    EXPECT_EQ(CPreviewView::getPictureSize({800, 400}), CSize(533, 400));
    EXPECT_EQ(CPreviewView::getPictureSize({400, 800}), CSize(400, 300));
    EXPECT_EQ(CPreviewView::getPictureSize({640, 480}), CSize(640, 480));
}
