#include "render/frameview/FrameView.h"

#include "platform/direct3d/Core.h"
#include "platform/windows/tests/Gui.h"
#include "testkit/Random.h"

#include <QScreen>

// A game that opens its device anew asks again before the window system has answered.
TEST(FrameView, FillsTheScreenAndComesBackHoweverFastItIsAsked) {
    CWnd game;
    game.Create(nullptr, "Game", WS_OVERLAPPEDWINDOW, {100, 50, 400, 250}, nullptr, 0);
    const FrameView view(&game);
    gui::show(game);
    const QWidget& widget = *game.widget();
    const QRect place = widget.geometry(), screen = widget.screen()->geometry();
    const DWORD pixel = 0xFF000000;
    bool fills = false;
    testkit::Random random;
    for (int round = testkit::Random::commands(20); round > 0; --round) {
        for (int changes = 1 + random.upTo(4); changes > 0; --changes) {
            fills = !fills;
            direct3d::present(game.GetSafeHwnd(), {&pixel, 1, 1, fills});
            for (int i = random.upTo(4); i > 0; --i) QCoreApplication::processEvents();
        }
        ASSERT_TRUE(QTest::qWaitFor([&] { return widget.geometry() == (fills ? screen : place); })) << fills;
        ASSERT_TRUE(QTest::qWaitFor([&] { return widget.isFullScreen() == fills; })) << fills;
    }
}

// Who loads a level behind a progress bar lets no event through before the end.
TEST(FrameView, ShowsAtOnceWhatIsDrawn) {
    struct Game : CWnd {
        LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
            paints += message == WM_PAINT;
            return CWnd::WindowProc(message, wParam, lParam);
        }
        int paints = 0;
    } game;
    game.Create(nullptr, "Game", WS_OVERLAPPEDWINDOW, {100, 50, 400, 250}, nullptr, 0);
    const FrameView view(&game);
    game.ShowWindow(SW_SHOW);
    const DWORD pixel = 0xFF000000;
    for (int frame = 0; frame < 2; ++frame) {
        const int before = game.paints;
        direct3d::present(game.GetSafeHwnd(), {&pixel, 1, 1});
        EXPECT_GT(game.paints, before) << frame;
    }
    direct3d::present(game.GetSafeHwnd(), {&pixel, 1, 1, true});
    QThread::msleep(60); // as long as the window system may take over an earlier change
    direct3d::present(game.GetSafeHwnd(), {&pixel, 1, 1, true});
    EXPECT_EQ(game.widget()->geometry(), game.widget()->screen()->geometry());
}
