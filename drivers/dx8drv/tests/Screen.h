#pragma once

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "drivers/dx8drv/D3D.h"
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "outside/enginecore/materials/Map.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/enginecore/scene/VirtualObject.h"
#include "outside/mathgfx/Image.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <functional>

// The driver as a program finds it, with a small window. To look at the pictures, name a folder for them in
// the environment variable PICTURES.
class Screen : public testing::Test {
protected:
    static constexpr int SIZE = 64;

    Screen() { R_File::setArchiveHandling(0); }

    // The device is made first, so that scenes go before it.
    P_Device device;
    P_D3D& driver = static_cast<P_D3D&>(*device.getFirstDriver());

    // Without a level the driver takes the one that programs get.
    void start(const char* level = nullptr, int width = SIZE, int height = SIZE) {
        const P_HWAccelerationLevel* found = nullptr;
        for (auto* i = driver.getFirstHWAccelerationLevel(); i && level;
             i = driver.getNextHWAccelerationLevel(i))
            if (i->name == level) found = i;
        driver.init(found);
        device.getFirstCPUDriver()->init();
        driver.setWindowMode(nullptr, width, height, P_DisplayMode::MULTISAMPLE_NONE);
    }

    // What the running level claims to be able to do.
    P_D3DDriverCaps& accessCaps() { return const_cast<P_D3DDriverCaps&>(driver.getD3DCaps()); }

    G_Image draw(P_Scene& scene, P_Camera& camera, const G_Color& background = {0, 0, 0}) {
        driver.clear(background, P_Driver::CLEAR_ALL);
        driver.beginScene();
        scene.render(&camera);
        driver.endScene();
        G_Image picture;
        driver.getBackBuffer(picture);
        driver.swapScreen();
        if (const char* const folder = std::getenv("PICTURES")) {
            const auto* const test = testing::UnitTest::GetInstance()->current_test_info();
            static int number = 0;
            picture.save(R_STR("%s/%s%03d.tga", folder, test->name(), number++));
        }
        return picture;
    }

    // How far the most different channel of two pictures lies apart.
    static int getDifference(const G_Image& a, const G_Image& b) {
        if (a.getWidth() != b.getWidth() || a.getHeight() != b.getHeight()) return 256;
        int worst = 0;
        for (int i = 0; i < a.getWidth() * a.getHeight(); ++i) {
            const G_Color &p = a.getPixels()[i], &q = b.getPixels()[i];
            worst = std::max({worst, std::abs(p.r - q.r), std::abs(p.g - q.g), std::abs(p.b - q.b)});
        }
        return worst;
    }
};

inline G_Image makePicture(int width, int height, const std::function<G_Color(int x, int y)>& color) {
    G_Image image(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) image.getPixel(x, y) = color(x, y);
    return image;
}

// A square of 2 x 2 that faces the camera, bent outwards as far as its normals tell. Its grey leaves textures
// as they are. Shaded, it runs from black on the left to that, and its alpha from 255 at the top to 0 below.
class Pane : public P_VirtualObject {
public:
    explicit Pane(P_Material* material, bool shaded = false) : P_VirtualObject(1) {
        material->setDiffuseSource(P_Material::SOURCE_VERTEX);
        material->setAlphaSource(P_Material::SOURCE_VERTEX);
        P_VertexFormat format;
        format.setHasPosition();
        format.setHasNormal();
        format.setHasDiffuseAndAlpha();
        format.setTextureCoordinateCount(4);
        P_TriangleMesh& mesh = *createTriangleMesh(0, material, format);
        mesh.allocate(2, 4, false);
        P_VertexBuffer& vertices = mesh.getVertexBuffer();
        for (unsigned i = 0; i < 4; ++i) {
            const float right = i == 1 || i == 2, below = i >= 2;
            vertices.setPosition(i, {2 * right - 1, 1 - 2 * below, 0});
            vertices.setNormal(i, M_Vector3(right - 0.5f, 0.5f - below, -1).normalize());
            const auto grey = std::uint8_t(shaded ? 128 * right : 128);
            vertices.setDiffuse(i, {grey, grey, grey, std::uint8_t(shaded ? 255 * (1 - below) : 255)});
            for (int set = 0; set < 4; ++set) vertices.setTextureCoordinate(set, i, M_Vector2(right, below));
        }
        mesh.getTriangleBuffer().setVertexIndices(0, 0, 1, 2);
        mesh.getTriangleBuffer().setVertexIndices(1, 0, 2, 3);
    }
};
