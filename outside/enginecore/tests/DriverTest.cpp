/*
 * Tests the loading, starting and stopping of drivers, and what becomes of textures, shaders and
 * meshes meanwhile. The device loads the driver libraries, and the tests talk to the recording one
 * through takeCalls(), which hands over the calls so far and empties the list. While no other
 * driver runs, the core driver stands in, so objects can be made and rendered at any time. Room
 * supplies a scene with one of each kind of object, and log messages are gathered in one global
 * string.
 */
#include "bedrock/System.h"
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "outside/enginecore/materials/Map.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/PointLight.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/enginecore/scene/Sprite.h"
#include "outside/enginecore/tests/driver/RecordingDriver.h"

#include <gmock/gmock.h>

#include <cstdlib>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Global, because the callback captures nothing and can reach no member of the fixture.
std::string logged;

struct Device : testing::Test {
    Device() {
        logged.clear();
        // The device is a member and so is made before this body runs. Messages from its loading
        // are therefore not in the log; DeviceLoading sets the callback first for that reason.
        Sys->setVerboseCallback([](const char* text) { logged += text; });
        driver.takeCalls(); // those of the test before
    }
    ~Device() override { Sys->setVerboseCallback(nullptr); }

    // The device is made first, so that scenes go before it.
    P_Device device;
    // Refers into the device, so it has to be declared after it. The cast holds as long as the
    // recorder is the first driver found, which the first test checks by name.
    RecordingDriver& driver = static_cast<RecordingDriver&>(*device.getFirstDriver());
    P_CPUDriver& cpuDriver = *device.getFirstCPUDriver();
    P_Driver* const coreDriver = P_Driver::m_initializedDriver;
};

// A table with a cup on it, a lamp above, a pane of glass before them, and a sprite.
struct Room {
    Room() {
        G_Image picture(8, 8);
        map.construct(&picture, nullptr);
        map.validate();
        material.init(1, 1);
        material.addTextureLayer(0, 0, P_Material::BLENDING_OPAQUE, P_Material::FILTER_BILINEAR,
                                 P_Material::ADDRESS_WRAP);
        material.setTexture(0, &map);
        material.setPixelShader("plain", "ps.1.1\n");
        for (P_VirtualObject* const object : {&table, &cup, &pane}) {
            P_TriangleMesh& mesh =
                *object->createTriangleMesh(0, &material, P_VertexFormat::constructFromOldVertexFormat(0x30));
            mesh.allocate(1, 3, false);
            mesh.getVertexBuffer().setPosition(1, {0, 1, 0});
            mesh.getVertexBuffer().setPosition(2, {1, 0, 0});
            mesh.getTriangleBuffer().setVertexIndices(0, 0, 1, 2);
        }
        // Makes the pane wait for the solid objects, and its draw lists its triangle: "render pane
        // 0".
        pane.getPrimitiveInstance(0)->setSorting(true);
        lamp.setPosition(0, 3, 10);
        // Table and cup lie within 3 of the lamp, while the pane is 5 nearer to the camera and
        // stays unlit.
        lamp.setFalloffRange(3);
        table.setPosition(0, 0, 10);
        pane.setPosition(0, 0, 5);

        const std::pair<P_BaseObject*, const char*> names[] = {
            {&table, "table"}, {&cup, "cup"}, {&pane, "pane"}, {&lamp, "lamp"}, {&sprite, "sprite"}};
        for (const auto& [object, name] : names) {
            object->setName(name);
            // The cup is left out here because it hangs on the table, and so enters the scene as
            // its child.
            if (object != &cup) object->addTo(&scene);
        }
        cup.addTo(&table);
        camera.addTo(&scene);
    }

    // Members die in reverse order, so what uses the map and the material is gone before them, and
    // the objects leave before the scene goes.
    P_Map map;
    P_Material material;
    P_Scene scene;
    P_Camera camera;
    P_VirtualObject table{1}, cup{1}, pane{1};
    P_PointLight lamp;
    P_Sprite sprite{&material, 0, 0, P_BitmapInterface::TOP_LEFT};
};

} // namespace

TEST_F(Device, FindsTheDriversBesideTheProgram) {
    EXPECT_STREQ(driver.getName(), "Recorder");
    EXPECT_EQ(device.getNextDriver(&driver), nullptr);
    EXPECT_STREQ(cpuDriver.getName(), "Recorder");
    EXPECT_EQ(device.getNextCPUDriver(&cpuDriver), nullptr);

    std::vector<std::string> levels;
    for (auto* level = driver.getFirstHWAccelerationLevel(); level;
         level = driver.getNextHWAccelerationLevel(level))
        levels.push_back(level->name);
    EXPECT_THAT(levels, ElementsAre("slow", "fast", "pure"));
}

TEST(DeviceLoading, ReportsFilesThatAreNoDrivers) {
    // There is no fixture here, so that the callback is in place before the device is made.
    logged.clear();
    Sys->setVerboseCallback([](const char* text) { logged += text; });
    { P_Device device; }
    EXPECT_THAT(logged, AllOf(HasSubstr("/drivers/damaged.so\" was not loaded: the file is damaged\n"),
                              HasSubstr("/drivers/foreign.so\" was not loaded: the file is no driver\n"),
                              Not(HasSubstr("recorder.so")), HasSubstr("The recorder is detached\n")));

    ::setenv("RECORDER_FINDS_NOTHING", "1", true);
    // The variable has to be set while the device is made, and is taken back right after, so that
    // later tests find the recorder again.
    P_Device device;
    ::unsetenv("RECORDER_FINDS_NOTHING");
    Sys->setVerboseCallback(nullptr);
    // The log was not cleared in between. The check above found no word of recorder.so in it, so
    // this refusal comes from the second device.
    EXPECT_THAT(logged,
                AllOf(HasSubstr("/drivers/recorder.so\" was not loaded: it finds nothing to draw on\n"),
                      HasSubstr("there is no driver in \"")));
    EXPECT_EQ(device.getFirstDriver(), nullptr);
    EXPECT_EQ(device.getFirstCPUDriver(), nullptr);
}

TEST_F(Device, StartsADriverAndFallsBackToItsOwn) {
    EXPECT_EQ(coreDriver->getWidth(), 640);
    // A driver that was not started has no window to offer.
    EXPECT_THROW(driver.setWindowMode(nullptr, 800, 600, 0), P_DriverException_Failed*);
    // Without a level given, the driver takes "fast", not the first one in its list.
    driver.init();
    EXPECT_EQ(P_Driver::m_initializedDriver, &driver);
    EXPECT_EQ(driver.getDriverCaps().maximumTextureWidth, 1024);
    driver.setWindowMode(nullptr, 800, 600, P_DisplayMode::MULTISAMPLE_NONE);
    driver.beginScene();
    // A second beginScene() inside a scene does nothing: one "begin" is recorded.
    driver.beginScene();
    // A mode that fails does not leave the old one in place. The open scene is ended, the window
    // closed, and the width is 640 again as before any mode.
    EXPECT_THROW(driver.setWindowMode(nullptr, 5000, 600, 0), P_DriverException_OutOfVideoMemory*);
    EXPECT_FALSE(driver.isInsideScene() || driver.hasMode());
    EXPECT_EQ(driver.getWidth(), 640);
    EXPECT_THAT(driver.takeCalls(),
                ElementsAre("start fast", "window 800 x 600", "begin", "end", "no window"));

    // The one that runs is stopped before the next one starts, whatever comes of that.
    const auto* const slow = driver.getFirstHWAccelerationLevel();
    // The third level, "pure", which refuses to start. The running "fast" was stopped for it by
    // then, so the core driver takes over, and the texture limit falls back from 1024 to 256.
    const auto* const pure = driver.getNextHWAccelerationLevel(driver.getNextHWAccelerationLevel(slow));
    EXPECT_THROW(driver.init(pure), P_DriverException_Failed*);
    EXPECT_EQ(P_Driver::m_initializedDriver, coreDriver);
    EXPECT_EQ(driver.getDriverCaps().maximumTextureWidth, 256);
    driver.init(slow);
    driver.deinit();
    // Stopping twice is harmless: there is no second "stop" in the list.
    driver.deinit();
    EXPECT_THAT(driver.takeCalls(), ElementsAre("stop", "start slow", "stop"));
    // The core driver stays in charge even when it is stopped itself, so the pointer to the
    // running driver is not left null.
    coreDriver->deinit();
    EXPECT_EQ(P_Driver::m_initializedDriver, coreDriver);
}

TEST_F(Device, ServesWhatWasMadeBeforeItStartedAndAgainAfterItStopped) {
    Room room;
    const auto frame = [&] {
        // Goes through the running driver, whichever that is. While it is the core driver, the
        // recorder has nothing to tell.
        P_Driver::m_initializedDriver->beginScene();
        room.scene.render(&room.camera);
        P_Driver::m_initializedDriver->endScene();
        P_Driver::m_initializedDriver->swapScreen();
        return driver.takeCalls();
    };
    EXPECT_THAT(frame(), IsEmpty());

    // The second round uses the same objects after a stop, which shows that what was released is
    // made again.
    for (int start = 0; start < 2; ++start) {
        driver.init();
        cpuDriver.init();
        driver.setWindowMode(nullptr, 800, 600, 0);
        EXPECT_NE(room.map.getDriverMap(), nullptr);
        room.material.complete();
        room.material.getPixelShader();
        // The material and its shader were asked for ahead. Dropping those calls leaves just the
        // frame's own in the lists below.
        driver.takeCalls();
        const auto calls =
            ElementsAre("begin", "light 2 lamp", "prepare table, lamp", "prepare cup, lamp", "prepare pane",
                        "prepare sprite", "process table", "render table", "process cup", "render cup",
                        "process pane", "render pane 0", "process sprite", "render sprite", "end", "swap");
        EXPECT_THAT(frame(), calls);
        EXPECT_THAT(frame(), calls);
        // The four meshes are those of table, cup, pane and sprite. Asking after two frames shows
        // that the second one made nothing more.
        EXPECT_EQ(driver.getHeldCount(), 1 + 1 + 1 + 4); // texture, passes, shader, meshes
        driver.deinit();
        EXPECT_EQ(driver.getHeldCount(), 0);
        EXPECT_EQ(room.map.getDriverMap(), nullptr);
        // Both entries come from deinit() above; the frame itself adds none.
        EXPECT_THAT(frame(), ElementsAre("no window", "stop")); // and nothing more until the next start
    }
}

TEST_F(Device, TellsAtOnceWhatItCannotHave) {
    P_Material material;
    // The core driver accepts the text without trying it. The same call throws once a real driver
    // runs.
    material.setPixelShader("broken", "none"); // nobody knows yet
    driver.init();
    driver.setWindowMode(nullptr, 640, 480, 0);
    EXPECT_THROW(material.setPixelShader("broken", "none"), P_DriverException_Failed*);

    G_Image picture(8, 8);
    P_Map map(&picture, nullptr);
    map.setName("sky");
    map.setKind(P_Map::CUBE);
    EXPECT_THROW(map.validate(), P_DriverException_Failed*);
    // A map that was refused must not count as validated, nor leave anything behind in the driver.
    EXPECT_FALSE(map.isValidated());
    EXPECT_EQ(driver.getHeldCount(), 0);

    // A new window opens all the same.
    driver.restoreDisplayMode();
    // Without a window this succeeds, as there is nothing to make yet. The refusal comes when the
    // next window opens, and is then logged instead of thrown, so that one texture cannot keep the
    // window from opening.
    map.validate();
    driver.setWindowMode(nullptr, 640, 480, 0);
    EXPECT_THAT(logged, HasSubstr("The texture \"sky\" cannot be shown: there are no cube maps\n"));
}

TEST_F(Device, IsAsLargeAsTheTextureThatItDrawsOn) {
    driver.init();
    driver.setWindowMode(nullptr, 800, 600, 0);
    P_Map mirror;
    mirror.setMapType(P_Map::TYPE_RENDER_TARGET);
    mirror.setSize(256, 128);
    mirror.validate();
    EXPECT_NE(mirror.getDriverMap(), nullptr);
    driver.setRenderTarget(&mirror);
    // While a texture is the target, size and viewport are the texture's, but getScreen() still
    // gives the window with its 800. Setting no target brings the window's size back.
    EXPECT_EQ(driver.getHeight(), 128);
    EXPECT_EQ(driver.getViewport(), P_Rectangle(0, 0, 256, 128));
    G_Image screen;
    driver.getScreen(screen);
    EXPECT_EQ(screen.getWidth(), 800);
    driver.setRenderTarget(nullptr);
    EXPECT_EQ(driver.getViewport(), P_Rectangle(0, 0, 800, 600));
}

TEST_F(Device, CompressesATextureAgainForANewWindow) {
    G_Image picture(8, 8);
    P_Map map(&picture, nullptr);
    driver.init();
    driver.setWindowMode(nullptr, 640, 480, 0);
    map.validate();
    // 8 x 8 pixels of 4 bytes make 256. Compressed they take 32, and a second call finds nothing
    // left to convert and returns 0.
    EXPECT_EQ(map.m_device.bytes, 256u);
    EXPECT_EQ(map.convertToDDS(), 32u);
    EXPECT_EQ(map.convertToDDS(), 0u);
    // The texture is made anew for this window and must come out compressed again, at 32 bytes and
    // not at 256.
    driver.setWindowMode(nullptr, 800, 600, 0);
    EXPECT_TRUE(map.m_device.compressed);
    EXPECT_EQ(map.m_device.bytes, 32u);
}

TEST_F(Device, TakesALevelThatLoadsForNoFrame) {
    driver.init();
    driver.setWindowMode(nullptr, 640, 480, 0);
    const auto passes = [&](double seconds) {
        // Makes the last frame look as if it had ended that long ago. The pair tells whether the
        // delta is short at the beginning of the scene and after the swap.
        driver.accessFrameTimer().setAge(seconds);
        driver.beginScene();
        const float atBeginning = driver.getFrameTimer().getDelta();
        driver.endScene();
        driver.swapScreen();
        return std::pair(atBeginning < 0.1f, driver.getFrameTimer().getDelta() < 0.1f);
    };
    // Ten seconds are taken for loading and do not show in the delta. A gap of 0.2 does count, but
    // not before the swap.
    EXPECT_EQ(passes(10), std::pair(true, true));
    EXPECT_EQ(passes(0.2), std::pair(true, false)); // which is a slow frame
}
