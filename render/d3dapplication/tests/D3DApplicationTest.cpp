/*
 * Runs whole applications in the test's own process, with a window and a device, and checks the
 * order in which CD3DApplication calls its hooks. The derived class writes each call into a list
 * and hands each frame to a function of the test. That function has to end the run by closing or
 * throwing, since the loop would go on otherwise.
 */
#include "render/d3dapplication/D3DApplication.h"

#include "platform/direct3d/Device.h"
#include "platform/windows/tests/Gui.h"
#include "render/dxshim/Device.h"
#include "testkit/Messages.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class Application : public CD3DApplication {
public:
    explicit Application(std::function<void(Application&)> onFrame)
        : CD3DApplication("Application", 64, 48), m_onFrame(std::move(onFrame)) {}

    using CD3DApplication::close;
    using CD3DApplication::device;
    using CD3DApplication::window;

    int run() {
        int argc = 1;
        char name[] = "test";
        char* argv[] = {name, nullptr};
        // -1 tells a failed creation from the exit codes 0 and 1 of the loop.
        return createApplication(argc, argv) ? runLoop() : -1;
    }

    std::vector<std::string> calls;
    int frames = 0;

protected:
    void checkDevice(const IDirect3D9&) override { calls.push_back("check"); }
    void initApplication() override { calls.push_back("init"); }
    void createDeviceResources() override { calls.push_back("create"); }
    void restoreDeviceResources() override { calls.push_back("restore"); }
    void advanceFrame(float) override { calls.push_back("advance"); }
    void drawFrame() override {
        calls.push_back("draw");
        device().clearScreen({255, 128, 0}, D3DCLEAR_TARGET);
        // Counted before the function is called, so it sees 1 in the first frame, and a frame that
        // throws is counted too.
        ++frames;
        m_onFrame(*this);
    }
    void releaseDeviceResources() override {
        calls.push_back("release");
        // Runs ahead of the reset, so the first attempt succeeds and the test of the lost device
        // expects a single "release" before "restore".
        device().getD3DDevice()->giveBack(); // the first time that it is looked for
    }
    void destroyDeviceResources() override { calls.push_back("destroy"); }

private:
    std::function<void(Application&)> m_onFrame;
};

TEST(D3DApplication, ShowsFramesUntilItsWindowIsClosed) {
    QColor shown;
    Application application([&](Application& self) {
        // A picture is shown after drawFrame has returned, so the second frame is the first that
        // can look at one. The pixel is the middle of 64 by 48.
        if (self.frames == 1) return;
        shown = self.window().widget()->grab().toImage().pixelColor(32, 24);
        // The frame still runs to its end, and then the loop stops.
        self.window().SendMessage(WM_CLOSE);
    });
    EXPECT_EQ(application.run(), 0);
    EXPECT_EQ(shown, QColor(255, 128, 0));
    EXPECT_THAT(application.calls, ElementsAre("check", "init", "create", "restore", "advance", "draw",
                                               "advance", "draw", "release", "destroy"));
}

TEST(D3DApplication, GoesOnWithADeviceThatWasLost) {
    // The first frame loses the device while drawing, which is noticed when the screen is swapped.
    // The second begins with the release and the restoring, then draws and closes.
    Application application(
        [](Application& self) { self.frames == 1 ? self.device().getD3DDevice()->lose() : self.close(); });
    EXPECT_EQ(application.run(), 0);
    // Drops "check", "init", "create" and "restore", the four calls of the creation.
    application.calls.erase(application.calls.begin(), application.calls.begin() + 4);
    EXPECT_THAT(application.calls, ElementsAre("advance", "draw", "release", "restore", "advance", "draw",
                                               "release", "destroy"));
}

TEST(D3DApplication, EndsWithItsFirstErrorAndTellsNoOther) {
    const testkit::Messages messages;
    Application application([](Application&) { throw std::runtime_error("The picture is gone."); });
    // The exception leaves drawFrame in the first frame, so there is one frame, one message and
    // the exit code 1.
    EXPECT_EQ(application.run(), 1);
    EXPECT_EQ(application.frames, 1);
    EXPECT_THAT(messages.texts, ElementsAre("The picture is gone."));
    EXPECT_EQ(messages.last.title, "Application");
}

} // namespace
