#include "outside/enginecore/driver/Driver.h"
#include "particles/sparkedit/PreviewView.h"
#include "particles/sparkedit/tests/Editor.h"
#include "platform/windows/Button.h"

#include <gmock/gmock.h>

class PreviewTest : public SparkEditTest {
protected:
    static CPreviewView* preview() {
        for (CMDIChildWnd* window : frame().children())
            if (auto* view = dynamic_cast<CPreviewView*>(window->GetActiveView())) return view;
        return nullptr;
    }
    static void run() {
        activateMainPage();
        gui::press(mainPage(), 1034);
        gui::settle();
    }
    // For this long, as while nobody touches the program.
    static void wait(int milliseconds) { QTest::qWait(milliseconds); }
};

TEST_F(PreviewTest, TheEffectPlaysUntilAKeyEndsIt) {
    openSample("fire.pse");
    const CEditorDocumentBackup before = bytes();
    run();
    ASSERT_NE(preview(), nullptr) << testing::PrintToString(messages.texts);
    wait(1500);
    gui::picture(frame(), "preview");
    const QImage picture = gui::picture(*preview(), "fire-preview");
    EXPECT_EQ(picture.size(), QSize(640, 480));
    EXPECT_GT(picture.pixelColor(320, 240).red(), 100);

    gui::key(*preview(), Qt::Key_C);
    EXPECT_TRUE(effect().preview.cameraFollows);
    EXPECT_EQ(mainPage().GetDlgItem(1010)->SendMessage(BM_GETCHECK), BST_CHECKED);
    gui::key(*preview(), Qt::Key_C);
    EXPECT_EQ(bytes(), before);
    gui::key(*preview(), Qt::Key_Escape);
    gui::settle();
    EXPECT_EQ(preview(), nullptr);
    EXPECT_EQ(P_Driver::m_initializedDriver->getFirstHWAccelerationLevel(), nullptr); // the core's own
    EXPECT_THAT(messages.texts, testing::IsEmpty());
}
