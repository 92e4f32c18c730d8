/*
 * Draws the same pose of the figure once with each hardware acceleration level of the driver, then
 * compares the first and the last picture pixel by pixel. Scene, camera and frame are the same
 * each time, so the level is what sets the pictures apart.
 */
#include "bedrock/File.h"
#include "models/qm2/VertexAnimation.h"
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/driver/Statistics.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/DirectionalLight.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/mathgfx/Image.h"
#include "testkit/Source.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace {

constexpr int WIDTH = 240, HEIGHT = 320;

// The figure in the middle of a step. To look at it, name a folder in PICTURES.
G_Image drawStep(P_Driver& driver, const P_HWAccelerationLevel& level) {
    // The driver is initialised anew for each picture, as the level is chosen here.
    driver.init(&level);
    P_Driver::getDevice()->getFirstCPUDriver()->init();
    driver.setWindowMode(nullptr, WIDTH, HEIGHT, P_DisplayMode::MULTISAMPLE_NONE);

    R_File::setArchiveHandling(0);
    const R_FileDirectoryChange current(std::filesystem::path(testkit::source("samples/models")).c_str());
    QM2::QM_VertexAnimation figure("figure.qm", "bones", "skin");
    P_Scene scene;
    scene.setAmbientColor({30, 30, 30}); // light counts twice
    P_DirectionalLight sun;
    sun.setDirection({0.5f, -0.5f, 1});
    sun.setColor({128, 128, 128});
    sun.addTo(&scene);
    P_Camera camera;
    camera.setFieldOfView(0.4f);
    camera.setPosition(0.3f, 0.95f, -4.5f);
    camera.addTo(&scene);
    figure.addTo(&scene);
    figure.animateObjectFrame(1, 10, nullptr);

    // The test counts pixels of another colour than this as covered, so the two must be changed
    // together.
    driver.clear({0, 0, 96}, P_Driver::CLEAR_ALL);
    driver.beginScene();
    scene.render(&camera);
    driver.endScene();
    G_Image picture;
    driver.getBackBuffer(picture);
    // The level's name keeps the pictures from overwriting each other.
    if (const char* const folder = std::getenv("PICTURES"))
        picture.save((std::string(folder) + "/" + level.name + ".tga").c_str());
    return picture;
}

TEST(FigurePicture, LooksAlikeWhoeverMovesItsSkin) {
    P_Device device;
    P_Driver& driver = *device.getFirstDriver();
    std::vector<G_Image> pictures;
    for (auto* level = driver.getFirstHWAccelerationLevel(); level;
         level = driver.getNextHWAccelerationLevel(level))
        pictures.push_back(drawStep(driver, *level));
    ASSERT_EQ(pictures.size(), 3u);
    EXPECT_GT(P_Statistics::m_polygonsRendered, 0); // as a program reads what the module counts

    int covered = 0, different = 0;
    for (int i = 0; i < WIDTH * HEIGHT; ++i) {
        const G_Color device = pictures.front().getPixels()[i], processor = pictures.back().getPixels()[i];
        covered += !(device == G_Color(0, 0, 96));
        // The differences of the three channels are summed: 4 + 4 + 4 still counts as alike, 5 + 4
        // + 4 does not.
        different += std::abs(device.r - processor.r) + std::abs(device.g - processor.g) +
                         std::abs(device.b - processor.b) >
                     12;
    }
    // Two empty pictures would agree perfectly, so the figure must fill more than 7680 of the
    // 76800 pixels.
    EXPECT_GT(covered, WIDTH * HEIGHT / 10);
    // With 10000 covered pixels, fewer than 50 may differ.
    EXPECT_LT(different, covered / 200); // a few pixels at the edges of triangles
}

} // namespace
