/*
 * Tests the Direct3D 8 driver as a device: what it offers, how it filters state calls, and how it
 * lives through loss, reset, mode changes and a restart. The Screen fixture supplies `driver` and
 * `device`; most checks follow a start() and then compare whole images or counts of device calls.
 * A picture taken before a disturbance is the measure for those drawn after it. Scene, materials
 * and maps are therefore built once and must carry over from one device to the next.
 */
#include "bedrock/System.h"
#include "drivers/dx8drv/tests/Screen.h"
#include "outside/enginecore/driver/Statistics.h"
#include "outside/enginecore/materials/MaterialHelpers.h"
#include "testkit/Errors.h"

using testing::ElementsAre;
using testing::HasSubstr;

TEST_F(Screen, IsOfferedWithWhatTheAdapterCanDo) {
    EXPECT_STREQ(driver.getName(), "DX8 Direct3D Onboard");
    EXPECT_EQ(driver.getDriverID(), 1);
    std::vector<int> levels;
    for (auto* level = driver.getFirstHWAccelerationLevel(); level;
         level = driver.getNextHWAccelerationLevel(level)) {
        // Level 3 leaves vertices to the processor, 4 gives them to the hardware, and 5 is the
        // pure device. The order in which the levels come is checked as well.
        levels.push_back(level->id);
        EXPECT_EQ(level->caps->hardwareVertexProcessing, level->id >= 4);
        EXPECT_EQ(level->caps->pureDevice, level->id == 5);
        EXPECT_FALSE(level->caps->modes.empty());
    }
    EXPECT_THAT(levels, ElementsAre(3, 4, 5));
    EXPECT_STREQ(device.getFirstCPUDriver()->getName(), "D3D8");

    start();
    const P_DriverCaps& caps = driver.getDriverCaps();
    EXPECT_GE(caps.simultaneousTextures, 4);
    EXPECT_TRUE(caps.additiveBlending && caps.alphaBlending && caps.multiplicativeBlending);
    const P_DisplayMode& mode = *caps.windowMode;
    EXPECT_EQ(mode.getTextureFormat(P_DisplayMode::NORMAL, false).bitsPerPixel, 32);
    EXPECT_EQ(mode.getTextureFormat(P_DisplayMode::MINIMUM, true).bitsPerPixel, 16);
    EXPECT_TRUE(mode.supportsCubeMaps() && mode.supportsEnvBump());
    EXPECT_FALSE(mode.supportsVolumeMaps());
}

TEST_F(Screen, ToldTheSameTwiceTellsTheDeviceOnce) {
    start();
    const auto countCalls = [&](auto&& set) {
        // The counter runs on for the whole program, so what tells something is the difference
        // across one run of `set`.
        const std::int64_t calls = P_Statistics::m_stateCalls;
        set();
        return P_Statistics::m_stateCalls - calls;
    };
    // Of 7, 7, 8, 7 the device hears 7, 8, 7: a value is compared with the one now in force, so
    // going back to an earlier value is a new call.
    EXPECT_EQ(countCalls([&] {
                  for (const unsigned value : {7u, 7u, 8u, 7u}) driver.setRenderState(D3DRS_ALPHAREF, value);
              }),
              3);
    // What was set is remembered per stage: the second 0 is dropped, while stage 1 needs its own
    // call for the same value.
    EXPECT_EQ(countCalls([&] {
                  for (const int stage : {0, 0, 1}) driver.setTextureStageState(stage, D3DTSS_ADDRESSU, 3);
              }),
              2);
    // What the device refused is tried again.
    EXPECT_EQ(countCalls([&] {
                  // If a refused handle were remembered as set, the second attempt would be
                  // dropped and the count would be 1.
                  EXPECT_FALSE(driver.setPixelShader(99));
                  EXPECT_FALSE(driver.setPixelShader(99));
              }),
              2);
    // Numbers out of range are answered with false. Direct3D 8 has texture stages 0 to 7, so 8 is
    // the first one too many.
    EXPECT_FALSE(driver.setRenderState(1000, 0));
    EXPECT_FALSE(driver.setTextureStageState(8, 1, 0));
}

TEST_F(Screen, ShowsTheSamePictureAfterLossAndRestart) {
    start();
    P_Scene scene;
    P_Camera camera;
    // The largest value is 7 * 36 = 252, so the gradient never overflows a byte, and neighbouring
    // texels differ enough to show a shifted or flipped picture.
    G_Image picture = makePicture(8, 8, [](int x, int y) { return G_Color(x * 36, y * 36, 128); });
    P_Map map(&picture, nullptr), mirror;
    map.validate();
    // The mirror is never drawn. Direct3D 8 keeps render targets in the default pool, and a reset
    // fails while anything from that pool is still held, so its mere existence makes the resets
    // below harder.
    mirror.setMapType(P_Map::TYPE_RENDER_TARGET_WITH_DEPTH);
    mirror.setSize(16, 16);
    mirror.validate();
    P_Material material;
    ASSERT_TRUE(P_MaterialHelpers::makeTexture(&material, P_Material::FILTER_BILINEAR));
    material.setTexture(0, &map);
    Pane pane(&material);
    pane.setPosition(0, 0, 2);
    pane.addTo(&scene);

    const G_Image first = draw(scene, camera);
    // Without this, two pictures in which nothing was drawn would pass the comparisons below.
    EXPECT_GT(getDifference(first, G_Image(SIZE, SIZE)), 200);
    EXPECT_EQ(getDifference(first, draw(scene, camera)), 0);

    driver.getDirect3DDevice()->lose();
    driver.beginScene();
    driver.endScene();
    driver.swapScreen(); // nobody sees it, and nothing breaks
    driver.getDirect3DDevice()->giveBack();
    driver.beginScene(); // resets the device
    driver.endScene();
    EXPECT_EQ(getDifference(first, draw(scene, camera)), 0);
    driver.resetDriver();
    EXPECT_EQ(getDifference(first, draw(scene, camera)), 0);

    driver.deinit();
    EXPECT_EQ(P_D3D::getRunning(), nullptr);
    // There is no deinit() between the levels, so start() has to take over from a running driver.
    // No map is validated again by the test.
    for (const char* const level : {"D3D HAL", "D3D HAL HW T&L", "D3D HAL PURE HW T&L"}) {
        start(level);
        EXPECT_EQ(getDifference(first, draw(scene, camera)), 0) << level;
    }
}

TEST_F(Screen, FillsAScreenOfAnyModeThatItOffers) {
    start();
    // The first mode is tried without vertical sync and the one in the middle of the list with it.
    // If a single mode were offered, both passes would use it, without sync.
    for (const std::size_t i : {std::size_t(0), driver.getDriverCaps().modes.size() / 2}) {
        P_Driver::ScreenMode screen;
        screen.mode = driver.getDriverCaps().modes[i].get();
        screen.width = screen.mode->getWidth();
        screen.height = screen.mode->getHeight();
        screen.buffers = 3;
        driver.m_bVerticalSync = i > 0;
        driver.setFullscreenMode(screen);
        driver.clear({10, 20, 30}, P_Driver::CLEAR_ALL);
        driver.swapScreen();
        G_Image shown;
        driver.getScreen(shown);
        EXPECT_EQ(shown.getWidth(), screen.width);
        // The last pixel is the one that a clear or a copy of too small a size would miss.
        EXPECT_EQ(shown.getPixel(screen.width - 1, screen.height - 1), G_Color(10, 20, 30));
    }
    // The failed call also ends the full screen mode that was in force until then.
    EXPECT_THAT(testkit::errorOf([&] { driver.setFullscreenMode({}); }), HasSubstr("no display mode"));
    EXPECT_FALSE(driver.hasMode());

    // Without a device nothing is drawn, and nothing breaks.
    driver.clear({}, P_Driver::CLEAR_ALL);
    driver.setSolidFill(false);
    driver.beginScene();
    driver.endScene();
    driver.swapScreen();
    P_Material material;
    EXPECT_TRUE(P_MaterialHelpers::makeTexture(&material, P_Material::FILTER_BILINEAR));
}

// As with `device = std::make_unique<P_Device>()`.
TEST_F(Screen, IsOpenedByADeviceThatCameBeforeTheLastOneWent) {
    auto last = std::make_unique<P_Device>();
    // The new device registers while the old one still lives. The old one's destructor must then
    // leave the registration alone, or getInstance() would lose `next`.
    const P_Device next;
    last.reset();
    EXPECT_EQ(P_Device::getInstance(), &next);
    next.getFirstDriver()->init();
    next.getFirstDriver()->setWindowMode(nullptr, SIZE, SIZE, 0);
    EXPECT_TRUE(next.getFirstDriver()->hasMode());
}

// Whatever happens to the device and to textures in between, the scene comes back as it was.
TEST_F(Screen, OutlivesWhateverHappensToTheDevice) {
    start();
    // The seed is fixed, so a failing step can be repeated. The upper 16 bits are used, which
    // keeps the int from being negative: the first call yields 1025555898, whose upper half is
    // 15648, and 15648 % 13 = 9 picks the event that rebuilds `map`.
    auto pick = [random = 7u](int count) mutable {
        random = random * 1664525 + 1013904223;
        return int(random >> 16) % count;
    };
    P_Scene scene;
    P_Camera camera;
    const G_Image picture = makePicture(16, 16, [](int x, int y) { return G_Color(x * 16, y * 16, 99); });
    P_Map map(&picture, nullptr);
    map.validate();
    P_Material material;
    ASSERT_TRUE(P_MaterialHelpers::makeTexture(&material, P_Material::FILTER_BILINEAR));
    material.setTexture(0, &map);
    Pane pane(&material);
    pane.setPosition(0, 0, 1.5f);
    pane.addTo(&scene);
    const G_Image expected = draw(scene, camera);

    std::vector<std::unique_ptr<P_Map>> others;
    // Further textures of both kinds, which the scene never uses; they are there to be held across
    // resets.
    const auto addMap = [&] {
        auto other = std::make_unique<P_Map>();
        if (pick(2)) {
            other->setMapType(P_Map::TYPE_RENDER_TARGET_WITH_DEPTH);
            other->setSize(30, 20);
        } else {
            other->construct(&picture, nullptr);
        }
        other->validate();
        others.push_back(std::move(other));
    };
    // Events leave their effect in place for later steps: a loss lasts until something ends it,
    // and clear() may delete the very map that is the render target.
    const std::function<void()> events[] = {
        addMap,
        [&] { others.clear(); },
        [&] { driver.getDirect3DDevice()->lose(); },
        [&] { driver.getDirect3DDevice()->giveBack(); },
        [&] { driver.resetDriver(); },
        [&] { driver.setWindowMode(nullptr, 1 + pick(SIZE), 1 + pick(SIZE), 0); },
        [&] {
            P_Driver::ScreenMode screen;
            screen.mode = driver.getDriverCaps().modes.front().get();
            screen.width = pick(SIZE);
            screen.height = pick(3); // or closed up
            driver.setFullscreenMode(screen);
        },
        [&] { driver.restoreDisplayMode(), driver.setWindowMode(nullptr, SIZE, SIZE, 0); },
        [&] { driver.deinit(), start(pick(2) ? "D3D HAL" : "D3D HAL PURE HW T&L"); },
        [&] { map.convertToDDS(), map.construct(&picture, nullptr), map.validate(); },
        [&] { driver.setRenderTarget(others.empty() || others[0]->getImage() ? nullptr : others[0].get()); },
        [&] { P_Material(material).complete(); },
        [&] { driver.setSolidFill(false), driver.setSolidFill(true); },
    };
    // Each step draws in whatever state the events left behind. The picture is compared after
    // steps 0, 10, 20 and so on up to 90.
    for (int step = 0; step < 100; ++step) {
        events[pick(std::size(events))]();
        driver.beginScene();
        scene.render(&camera);
        driver.endScene();
        driver.swapScreen();
        if (step % 10) continue;
        // Takes back what may still be in force, which is a loss, a foreign render target or
        // another size. The empty scene then gives the driver the occasion to reset the device
        // before the picture that counts.
        driver.getDirect3DDevice()->giveBack();
        driver.setRenderTarget(nullptr);
        if (driver.getWidth() != SIZE || driver.getHeight() != SIZE)
            driver.setWindowMode(nullptr, SIZE, SIZE, 0);
        driver.beginScene();
        driver.endScene();
        EXPECT_EQ(getDifference(draw(scene, camera), expected), 0) << "after step " << step;
    }
}
