/*
 * Renders a lit, textured sphere with a grid and two texts, saves the picture and checks a few of
 * its pixels. The map and the mesh both get their points from onSphere, so the same u and v name
 * the same place in the texture and on the surface. The sphere is drawn first, then the lines,
 * then the texts, and the picture is grabbed after swapScreen.
 */
#include "bedrock/File.h"
#include "bedrock/Maths.h"
#include "render/drawkit/Camera.h"
#include "render/drawkit/Font.h"
#include "render/drawkit/LineRenderer.h"
#include "render/drawkit/TextRenderer.h"
#include "render/dxshim/Direct3D.h"
#include "render/dxshim/IBuffer.h"
#include "render/dxshim/Material.h"
#include "render/dxshim/Prim.h"
#include "render/dxshim/VBuffer.h"

#include <gtest/gtest.h>

#include <numbers>

static constexpr float pi = std::numbers::pi_v<float>;

// The point of a unit sphere that a point of its map, 0 to 1 across and down, lies on.
static M_Vector3 onSphere(float u, float v) {
    // v runs from the pole at y = 1 down to y = -1; u = 0 with v = 0.5 gives (1, 0, 0).
    return {std::cos(2 * pi * u) * std::sin(pi * v), std::cos(pi * v),
            std::sin(2 * pi * u) * std::sin(pi * v)};
}

static G_Image paintPlanet() {
    G_Image map(1024, 512);
    for (int y = 0; y < map.getHeight(); ++y)
        for (int x = 0; x < map.getWidth(); ++x) {
            // Noise is sampled at points in space, not on the flat map, so the left and right
            // edges meet without a seam.
            const M_Vector3 at = onSphere(float(x) / 1024, float(y) / 512);
            const float height = M_sturbulence(at * 1.5f + M_Vector3(7, 3, 5), 32) + 0.05f;
            const float ice = std::abs(at.y) + M_snoise(at * 8.0f) * 0.05f;
            const auto shade = [&](float r, float g, float b) {
                const float relief = 1 + height;
                return G_Color(G_FColor(r * relief, g * relief, b * relief));
            };
            // Ice is asked for first and so covers both sea and land. A height of 0.2 is land and
            // is brightened by 1.2, from 95 to 114 in red.
            map.getPixel(x, y) = ice > 0.88f    ? shade(225, 235, 245)
                                 : height < 0   ? shade(40, 85, 150)
                                 : height < 0.3 ? shade(95, 130, 65)
                                                : shade(135, 115, 85);
        }
    return map;
}

static void buildSphere(D::VBuffer& vertices, D::IBuffer& indices, int slices, int stacks) {
    vertices.lock();
    for (int j = 0; j <= stacks; ++j)
        for (int i = 0; i <= slices; ++i) {
            // A row has one vertex more than slices: the first and the last lie at the same place
            // but need u = 0 and u = 1.
            const int vertex = j * (slices + 1) + i;
            const M_Vector2 uv(float(i) / float(slices), float(j) / float(stacks));
            vertices.setPosition(vertex, 0, onSphere(uv.x, uv.y));
            vertices.setNormal(vertex, 0, onSphere(uv.x, uv.y));
            vertices.setUV(vertex, 0, uv);
        }
    vertices.unlock();
    indices.lock();
    for (int j = 0, triangle = 0; j < stacks; ++j)
        for (int i = 0; i < slices; ++i) {
            const int a = j * (slices + 1) + i, b = a + slices + 1;
            // b lies below a; seen from outside both triangles run clockwise, which is Direct3D's
            // usual front side.
            indices.setTriangle(triangle++, a, a + 1, b);
            indices.setTriangle(triangle++, a + 1, b + 1, b);
        }
    indices.unlock();
}

// A picture to look at: sphere.tga beside this program.
TEST(Picture, ShowsASphere) {
    constexpr int width = 1600, height = 1200, slices = 96, stacks = 48;
    // Declared first and so destroyed last, after the buffers, the texture and the font.
    D::Direct3D direct3d;
    D::Device* device = direct3d.createDevice(nullptr, width, height, D::Direct3D::Windowed);

    D::VFormat format;
    format.setPositionCount(1);
    format.setNormalCount(1);
    format.setUVCount(1);
    format.validate();
    // 97 x 49 vertices, and below 27648 indices for the 9216 triangles that the caption names.
    D::VBuffer vertices((slices + 1) * (stacks + 1), 0, format);
    D::IBuffer indices(6 * slices * stacks, 0);
    buildSphere(vertices, indices, slices, stacks);
    D::TriPrim sphere;
    sphere.setVBuffer(&vertices);
    sphere.setIBuffer(&indices);
    const G_Image map = paintPlanet();
    D::ColorTexture texture(&map, false, 16);
    D::Material material;
    material.setTexture(0, &texture);

    D3DLIGHT9 sun{};
    sun.Type = D3DLIGHT_DIRECTIONAL;
    sun.Diffuse = {1, 0.97f, 0.9f, 1};
    sun.Specular = {0.25f, 0.25f, 0.25f, 1};
    // The light travels right, down and away from the camera, so the upper left of the sphere is
    // bright.
    sun.Direction = {0.7f, -0.6f, 0.6f};
    const D3DMATERIAL9 surface{{1, 1, 1, 1}, {1, 1, 1, 1}, {1, 1, 1, 1}, {0, 0, 0, 0}, 24};
    device->getD3DDevice()->SetLight(0, &sun);
    device->getD3DDevice()->LightEnable(0, TRUE);
    device->getD3DDevice()->SetMaterial(&surface);

    R::Camera camera;
    camera.setFov(pi / 3);
    camera.setNear(0.1f);
    // The tilt is close to the angle down to the origin, whose tangent is 0.85 / 3.1, so the
    // sphere stands near the middle.
    camera.setMatrix({M_Matrix3().makeRotation(M_Vector3::unitX(), 0.25f), {0, 0.85f, -3.1f}});
    device->clearScreen({24, 26, 32}, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER);
    device->beginScene();
    device->setWorldToViewMatrix(camera.getWorldToLocalMatrix());
    device->setProjectionMatrix(camera.getProjectionMatrix());
    device->setLocalToWorldMatrix({M_Matrix3().makeRotation(M_Vector3::unitZ(), 0.4f), {0, 0, 0}});
    device->setRenderState(D3DRS_LIGHTING, true);
    device->setRenderState(D3DRS_SPECULARENABLE, true);
    device->setRenderState(D3DRS_AMBIENT, 0xFF202838);
    material.use();
    sphere.render();

    R::LineRenderer lines;
    lines.setColor({96, 104, 120});
    for (int i = -10; i <= 10; ++i) {
        const float at = float(i) / 2;
        lines.drawLine(M_Vector3(at, -1, -5), M_Vector3(at, -1, 5));
        lines.drawLine(M_Vector3(-5, -1, at), M_Vector3(5, -1, at));
    }
    lines.render(&camera);
    R_File::setArchiveHandling(0);
    R::Font font(FONT ".pcx", FONT ".tga");
    R::TextRenderer texts;
    texts.setFont(&font);
    // One texel takes scale / 1024 of the width: 1600 / 640 = 2.5 pixels here.
    texts.setScale(1024 / 640.f);
    texts.drawText(M_Vector2(0.02f, 0.02f), "1600 x 1200\n9216 triangles", R::TextRenderer::TopLeft);
    texts.drawText(M_Vector3(0, 1.1f, 0), "Sphere", R::TextRenderer::BottomLeft);
    texts.render(&camera);
    device->endScene();
    device->swapScreen();

    G_Image picture;
    device->grabScreen(&picture);
    R_File::setArchiveHandling(1); // names are relative to this program
    picture.save("sphere.tga");

    const auto brightness = [&](int x, int y) {
        const G_Color& pixel = picture.getPixel(x, y);
        return pixel.r + pixel.g + pixel.b;
    };
    EXPECT_GT(brightness(620, 450), brightness(1000, 850) + 100); // towards the light and away from it
    EXPECT_EQ(picture.getPixel(1500, 100), G_Color(24, 26, 32));
}
