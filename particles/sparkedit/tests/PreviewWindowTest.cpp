/*
 * Drives the preview from the menu and checks how its window lives beside the other pages:
 * closing, overlapping, placing, pausing and showing edits. Tests open a sample, call run() and
 * then inspect the view, either through the document's state or by counting lit pixels in a
 * picture of it. The remembered place in CEditorApp and the size of the frame carry over from one
 * run to the next, so tests that depend on them set them first.
 */
#include "particles/sparkedit/PreviewView.h"
#include "particles/sparkedit/tests/Editor.h"

#include <gmock/gmock.h>

#include <array>
#include <functional>

// The preview as the editor shows it.
class PreviewWindowTest : public SparkEditTest {
protected:
    static bool run() { return gui::choose(frame(), {"&Preview", "&Run"}); }
    static CPreviewView* view() {
        for (CMDIChildWnd* window : frame().children())
            if (auto* view = dynamic_cast<CPreviewView*>(window->GetActiveView())) return view;
        return nullptr;
    }
    // How much of the middle is not black.
    static int countLit(const QImage& picture) {
        // Takes the second quarter of the height and the middle third of the width. At 640 by 480
        // that is 120 rows of 213 pixels, 25560 in all, of which the tests want more than 500.
        // Grey values up to 12 count as black.
        int count = 0;
        for (int y = picture.height() / 4; y < picture.height() / 2; ++y)
            for (int x = picture.width() / 3; x < picture.width() * 2 / 3; ++x)
                count += qGray(picture.pixel(x, y)) > 12;
        return count;
    }
    // Whether nothing lies over a window's middle.
    static bool isSeen(CWnd& window) {
        // Asks the frame which widget lies at the centre of the part. The part itself or one of
        // its children will do; a window lying above gives another widget. Only this one point is
        // tested, so covered edges go unnoticed.
        const QWidget &whole = *frame().widget(), &part = *window.clientWidget();
        const QWidget* const seen = whole.childAt(part.mapTo(&whole, part.rect().center()));
        return seen == &part || part.isAncestorOf(seen);
    }
    // While the program has nothing else to do, it plays.
    static bool waitForLight() {
        // Waiting handles events, which lets the effect advance between pictures. The view must be
        // open, and after 60 seconds without enough light the result is false.
        return QTest::qWaitFor([] { return countLit(gui::picture(*view())) > 500; }, 60000);
    }
};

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
        // Some ways close the document along with the preview, others leave it open; a sample is
        // opened again only when there is nothing left to run.
        if (!document() || effect().particles.empty()) openSample("sparks.pse");
        ASSERT_TRUE(run());
        ASSERT_TRUE(document()->isPreviewMoving());
        way();
        gui::settle();
        EXPECT_EQ(view(), nullptr);
        EXPECT_FALSE(document() && document()->isPreviewRunning());
    }
}

TEST_F(PreviewWindowTest, IsSeenWhileValuesAreChanged) {
    // Forgets the place of an earlier preview, so that the window opens where the editor itself
    // puts it.
    CEditorApp::getInstance().previewPlace = {};
    openSample("fire.pse");
    ASSERT_TRUE(run());
    CWnd& maximum = *mainPage().GetDlgItem(1002);
    gui::click(maximum, {5, 5}); // which also brings the page to the front
    gui::settle();
    ASSERT_EQ(CWnd::GetFocus(), &maximum);
    // End sets the caret behind the 300 in the field, so the 5 makes it 3005.
    gui::key(maximum, Qt::Key_End);
    gui::type(*CWnd::GetFocus(), "5");
    EXPECT_TRUE(mainPage().takeOver());
    EXPECT_EQ(effect().runtime.maximumParticles, 3005u);
    for (CWnd* window :
         {static_cast<CWnd*>(view()), mainPage().GetDlgItem(emissionTree), mainPage().GetDlgItem(objectList)})
        EXPECT_TRUE(isSeen(*window));
}

TEST_F(PreviewWindowTest, LeavesTheButtonsOfPagesFree) {
    for (const int width : {1280, 1366}) { // as laptops have
        // Cleared for each width, or the second round would test the place remembered from the
        // first.
        CEditorApp::getInstance().previewPlace = {};
        frame().MoveWindow(0, 0, width, 1000);
        openSample("smoke.pse");
        ASSERT_TRUE(run());
        for (const bool isEmitter : {false, true}) {
            activateMainPage();
            chooseKind(isEmitter);
            openObject(0);
            gui::picture(frame(), (isEmitter ? "emitter" : "particle") + std::to_string(width));
            std::vector<int> buttons = {IDOK, IDCANCEL, 12321}; // and a particle's curves
            if (!isEmitter) buttons.insert(buttons.end(), {1062, 1063, 1097, 1098, 1106});
            for (const int button : buttons)
                EXPECT_TRUE(isSeen(*activeView().GetDlgItem(button))) << button << ", " << width;
        }
    }
    frame().MoveWindow(0, 0, 1600, 1000);
}

TEST_F(PreviewWindowTest, OpensWhereItWasBeforeItWasMaximized) {
    openSample("sparks.pse");
    const auto place = [] {
        CRect window;
        view()->GetParentFrame()->GetWindowRect(window);
        // An array, since it can be compared as a whole with ==.
        return std::array{window.left, window.top, window.right, window.bottom};
    };
    ASSERT_TRUE(run());
    view()->GetParentFrame()->MoveWindow(30, 40, 500, 400);
    gui::settle();
    // Taken once, before the loop. Each round must end with the preview back at this place, from
    // which the next one starts.
    const auto normal = place();
    // In a narrow window it takes the scroll bars away, and grows once more.
    for (const int width : {1600, 1000}) {
        frame().MoveWindow(0, 0, width, 1000);
        gui::settle();
        for (const int state : {SW_SHOWMAXIMIZED, SW_SHOWMINIMIZED}) {
            view()->GetParentFrame()->ShowWindow(state);
            gui::settle();
            // Makes sure that the state really changed the rectangle, or the comparison after the
            // new run would prove nothing.
            EXPECT_NE(place(), normal);
            document()->closePreview();
            ASSERT_TRUE(run());
            gui::settle();
            EXPECT_EQ(place(), normal) << width;
        }
    }
    frame().MoveWindow(0, 0, 1600, 1000);
}

TEST_F(PreviewWindowTest, RestsWhenItIsPausedOrClosed) {
    openSample("fire.pse");
    ASSERT_TRUE(run());
    EXPECT_TRUE(document()->isPreviewMoving());
    const auto pause = [] {
        const bool chosen = gui::choose(frame(), {"&Preview", "(Un-) &Pause"});
        gui::show(frame()); // the menu had the focus
        // Without the focus the preview stands still anyway, and the checks after this could not
        // tell a pause from that.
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
    gui::enter(mainPage(), 1002, "250");
    // The preview has no focus here and does not advance, so the light counted below must come
    // from drawing the edited effect at once.
    document()->apply();
    gui::settle();
    EXPECT_GT(countLit(gui::picture(*view())), 500);
    document()->closePreview();
    EXPECT_FALSE(document()->isPreviewMoving());
}

TEST_F(PreviewWindowTest, ShowsACurveAsSoonAsItIsEdited) {
    openSample("fire.pse");
    ASSERT_TRUE(run());
    EXPECT_TRUE(waitForLight());
    document()->openGraph(*effect().particles.at(1), 0);
    gui::settle();
    ASSERT_FALSE(document()->isPreviewMoving());
    const QImage before = gui::picture(*view());
    // Two equal pictures show that the preview stands still, so a difference after the reset can
    // only come from the edited curve.
    EXPECT_EQ(gui::picture(*view()), before);
    ASSERT_TRUE(gui::choose(frame(), {"&Graph", "&Reset"}));
    gui::settle();
    EXPECT_NE(gui::picture(*view()), before);
}

TEST_F(PreviewWindowTest, LoadsItsModelsAnewEachTimeItIsRun) {
    openSample("fire.pse");
    std::filesystem::copy(testkit::source("samples/models/bones.qm2"), folder.path());
    effect().preview.sceneScript =
        folder.write("hall.qm", "[hall] { [geometry] exportdata = \"bones.qm2\"; }").c_str();
    ASSERT_TRUE(run());
    EXPECT_THAT(messages.texts, testing::IsEmpty());
    // Overwrites the model under the same name while the preview is open. A run that kept the
    // model loaded before would report nothing.
    folder.write("bones.qm2", "exported anew, and badly");
    // The run is judged by the messages, as run() only returns whether the menu entry could be
    // chosen.
    ASSERT_TRUE(run());
    EXPECT_THAT(messages.texts, testing::ElementsAre(testing::HasSubstr("bones.qm2")));
}

TEST_F(PreviewWindowTest, LooksAgainForWhatWasMissing) {
    openSample("fire.pse");
    ASSERT_TRUE(run());
    const std::string picture = folder / "flame03.tga", elsewhere = folder / "elsewhere.tga";
    std::filesystem::rename(picture, elsewhere);
    gui::enter(mainPage(), 1002, "250");
    // Applying the edit makes the running preview look for its pictures, and the renamed one is
    // reported.
    document()->apply();
    EXPECT_THAT(messages.texts, testing::ElementsAre(testing::HasSubstr("flame03")));
    std::filesystem::rename(elsewhere, picture);
    // The failure must not be remembered: with the picture back under its name, the same document
    // has to light up again.
    ASSERT_TRUE(run());
    EXPECT_TRUE(waitForLight());
}
