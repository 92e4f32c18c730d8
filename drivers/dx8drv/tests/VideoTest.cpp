/*
 * Plays small films through the driver and checks what is shown, what ends them and what state
 * they leave behind. Some tests use the address of an int as their window: a presenter collects
 * what is shown there in pictures, and an event handler, called while playVideo() runs, supplies
 * messages or changes the window. The last two use real windows and wait for them through Qt's
 * event loop. A window or fullscreen mode is set before a film is played or a scene drawn.
 */
#include "drivers/dx8drv/tests/Screen.h"
#include "outside/enginecore/materials/MaterialHelpers.h"
#include "platform/direct3d/Window.h"
#include "platform/video/tests/TestFilm.h"
#include "platform/windows/tests/Gui.h"
#include "render/frameview/FrameView.h"
#include "testkit/TemporaryFolder.h"

namespace {

// A window that keeps what it is shown.
struct Video : Screen {
    Video() {
        driver.init();
        device.getFirstCPUDriver()->init();
        direct3d::setPresenter(&window, [this](const direct3d::Picture& shown) {
            pictures.push_back(makePicture(shown.width, shown.height, [&](int x, int y) {
                const DWORD pixel = shown.pixels[y * shown.width + x];
                return G_Color(std::uint8_t(pixel >> 16), std::uint8_t(pixel >> 8), std::uint8_t(pixel));
            }));
        });
    }
    ~Video() override {
        // Both functions may hold references into this object or into a test body that has ended,
        // while the device, which belongs to the base class, outlives this destructor.
        direct3d::setPresenter(&window, {});
        direct3d::setEventHandler(&window, {});
    }

    void open(int width, int height) { driver.setWindowMode(&window, width, height, 0); }
    std::string write(const TestFilm& film) const {
        film.write(folder / "film.mkv");
        return folder / "film.mkv";
    }

    const testkit::TemporaryFolder folder;
    std::vector<G_Image> pictures;
    int window = 0; // its address names it
};

} // namespace

TEST_F(Video, PlaysLetterboxedToTheEnd) {
    TestFilm film;
    film.width = 300; // more than one tile
    film.height = 260;
    film.pictures = 3;
    // Red grows to the right and green downwards by at most 1 a pixel, while blue is full
    // everywhere, which tells the film from the black around it.
    film.colour = [](int, int x, int y) { return DWORD(x * 255 / 300 << 16 | y * 255 / 260 << 8 | 0xFF); };
    const std::string name = write(film);
    for (const auto& [width, height] : {std::pair(300, 400), {600, 260}, {600, 520}}) {
        open(width, height);
        driver.setTextureStageState(0, D3DTSS_RESULTARG, D3DTA_TEMP); // as a material may leave it
        pictures.clear();
        EXPECT_TRUE(driver.playVideo(name.c_str(), false));
        ASSERT_FALSE(pictures.empty());
        const G_Image& shown = pictures.back();
        const int scale = width == 600 && height == 520 ? 2 : 1;
        // The film is centred: in 300 x 400 it begins 70 below the top, in 600 x 260 it begins 150
        // from the left, and 600 x 520 it fills at twice its size.
        const int left = (width - 300 * scale) / 2, top = (height - 260 * scale) / 2;
        int worst = 0;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                const int column = (x - left) / scale, row = (y - top) / scale;
                const bool inside = x >= left && column < 300 && y >= top && row < 260;
                const G_Color& pixel = shown.getPixel(x, y);
                const G_Color expected =
                    inside ? G_Color(std::uint8_t(column * 255 / 300), std::uint8_t(row * 255 / 260), 255)
                           : G_Color();
                worst = std::max({worst, std::abs(pixel.r - expected.r), std::abs(pixel.g - expected.g),
                                  std::abs(pixel.b - expected.b)});
            }
        }
        EXPECT_LE(worst, scale == 1 ? 0 : 2) << width << " x " << height;
    }
    EXPECT_FALSE(driver.playVideo((folder / "none.mkv").c_str(), true));
    EXPECT_FALSE(driver.playVideo(folder.write("text.mkv", "this is no film").c_str(), false));
}

TEST_F(Video, EndsWithAKeyOrTheWindowAndLeavesTheSceneAsItWas) {
    open(SIZE, SIZE);
    P_Scene scene;
    P_Camera camera;
    P_Material material;
    ASSERT_TRUE(P_MaterialHelpers::makeTexture(&material, P_Material::FILTER_BILINEAR));
    Pane pane(&material, true);
    pane.setPosition(0, 0, 1);
    pane.addTo(&scene);
    const G_Image before = draw(scene, camera);

    TestFilm film;
    film.pictures = 100;
    film.perSecond = 1; // nobody waits for its end
    const std::string name = write(film);
    for (const UINT message : {256u, 260u, 519u, 521u, 8u, 18u}) { // keys, buttons, another window, the end
        // Taken from the back: 15 and 512 come first and must not end the film, then comes the
        // message that does.
        std::vector<UINT> waiting{message, 512, 15};               // the mouse moves, the window is painted
        direct3d::setEventHandler(&window, [&]() -> UINT {
            // 0 tells that no message waits. Holding them back until a picture is shown makes sure
            // that the film has begun.
            if (pictures.empty() || waiting.empty()) return 0;
            const UINT next = waiting.back();
            waiting.pop_back();
            return next;
        });
        pictures.clear();
        // The film is played in the middle of a scene, which must still be open for endScene()
        // afterwards.
        driver.beginScene();
        EXPECT_TRUE(driver.playVideo(name.c_str(), true));
        EXPECT_TRUE(waiting.empty());
        EXPECT_LT(pictures.size(), 50u); // of 100; a busy machine shows a few
        driver.endScene();
        EXPECT_EQ(getDifference(draw(scene, camera), before), 0);
    }
}

// Games open the device anew for it, in the middle of the film.
TEST_F(Video, GoesOnInAWindowThatGetsAnotherSize) {
    open(SIZE, SIZE);
    const std::string name = write({});
    direct3d::setEventHandler(&window, [&]() -> UINT {
        // Changes the mode from within playVideo(). Once the next picture has arrived the count is
        // no longer 1, and the window is left alone.
        if (pictures.size() == 1) open(2 * SIZE, SIZE);
        return 0;
    });
    EXPECT_TRUE(driver.playVideo(name.c_str(), false));
    EXPECT_EQ(pictures.back().getWidth(), 2 * SIZE);
    EXPECT_GT(pictures.back().getPixel(SIZE, SIZE / 2).r, 100);
}

TEST_F(Video, FillsTheScreenUntilItsWindowIsClosedWhichThenGoes) {
    CWnd program;
    program.Create(nullptr, "Film", WS_OVERLAPPEDWINDOW, {100, 50, 400, 250}, nullptr, 0);
    FrameView view(&program);
    gui::show(program);
    P_Driver::ScreenMode screen;
    screen.mode = driver.getDriverCaps().modes.front().get();
    screen.window = program.GetSafeHwnd();
    driver.setFullscreenMode(screen);
    TestFilm film;
    film.pictures = 100;
    film.perSecond = 4;
    const std::string name = write(film);
    std::thread user([widget = program.widget()] {
        std::this_thread::sleep_for(std::chrono::seconds(2)); // the first picture is shown by then
        // postEvent() may be called from another thread and takes over the event. The main thread
        // is held by playVideo() meanwhile.
        QCoreApplication::postEvent(widget, new QCloseEvent);
    });
    EXPECT_TRUE(driver.playVideo(name.c_str(), false));
    user.join();
    EXPECT_FALSE(view.getPicture().isNull());
    EXPECT_EQ(program.widget()->geometry(), program.widget()->screen()->geometry());
    // The window is still there when playVideo() returns, and goes once the event loop runs, which
    // qWaitFor() lets it do.
    EXPECT_TRUE(program.IsWindowVisible());
    EXPECT_TRUE(QTest::qWaitFor([&] { return !program.IsWindowVisible(); }));
}

TEST_F(Video, AGameFillsTheScreenWithItsWindowAndComesBack) {
    CWnd game;
    game.Create(nullptr, "Game", WS_OVERLAPPEDWINDOW, {100, 50, 400, 250}, nullptr, 0);
    const FrameView view(&game);
    gui::show(game);
    const QWidget& widget = *game.widget();
    const QRect place = widget.geometry();
    const auto isAt = [&](const QRect& wanted) {
        // A window system may move a window later than asked, so events are handled until the
        // place is right or time runs out.
        return QTest::qWaitFor([&] { return widget.geometry() == wanted; });
    };

    P_Material brick;
    ASSERT_TRUE(P_MaterialHelpers::makeTexture(&brick, P_Material::FILTER_BILINEAR));
    const G_Image picture = makePicture(4, 4, [](int x, int y) { return G_Color(x * 80, y * 80, 60); });
    P_Map map(&picture, nullptr);
    map.validate();
    brick.setTexture(0, &map);
    Pane wall(&brick);
    wall.setPosition(0, 0, 2);
    P_Scene scene;
    wall.addTo(&scene);
    P_Camera camera;

    driver.setWindowMode(game.GetSafeHwnd(), 64, 48, 0);
    const G_Image before = draw(scene, camera);
    P_Driver::ScreenMode screen;
    screen.mode = driver.getDriverCaps().modes.front().get();
    // The same size as in the window, so that the pictures can be compared pixel by pixel. No
    // window is named here; the game's is expected to fill the screen.
    screen.width = 64;
    screen.height = 48;
    for (int i = 0; i < 2; ++i) {
        driver.setFullscreenMode(screen);
        // The map is not validated again by the test, so its texture has to come through the
        // change of mode.
        EXPECT_EQ(getDifference(draw(scene, camera), before), 0);
        EXPECT_TRUE(isAt(widget.screen()->geometry()));
        driver.setWindowMode(game.GetSafeHwnd(), 64, 48, 0);
        EXPECT_EQ(getDifference(draw(scene, camera), before), 0);
        EXPECT_TRUE(isAt(place));
    }
}
