/*
 * Draws triangles through the fixed-function vertex pipeline and checks single pixels for
 * lighting, fog, matrix blending and clip planes. The Lighting fixture holds one light and one
 * material; a test changes them and calls shine, which hands both to the device, draws and returns
 * the middle pixel. Device states stay in force for the later draws of a test. The remaining tests
 * use the Stage fixture directly and set their own transforms.
 */
#include "platform/direct3d/tests/Stage.h"

#include <bit>

struct Lit {
    float x, y, z, nx = 0, ny = 0, nz = -1; // facing the camera
};

class Lighting : public Stage {
protected:
    Lighting() {
        device->SetRenderState(D3DRS_LIGHTING, TRUE);
        light.Type = D3DLIGHT_DIRECTIONAL;
        light.Diffuse = {1, 1, 1, 1};
        light.Direction = {0, 0, 5}; // of any length
        light.Attenuation0 = 1;
        light.Range = 100;
        material.Diffuse = {1, 0.5f, 0.25f, 1};
    }

    // Sends material and light again on each call, because the device keeps copies and would not
    // see later changes to the members. The triangle reaches past the view on two sides and so
    // covers all of it.
    DWORD shine(float z = 0.5f) {
        check(device->SetMaterial(&material));
        check(device->SetLight(5, &light));
        check(device->LightEnable(5, TRUE));
        clear();
        draw<Lit>(D3DPT_TRIANGLELIST, 1, {{-1, -1, z}, {-1, 3, z}, {3, -1, z}}, D3DFVF_XYZ | D3DFVF_NORMAL);
        return pixel(width / 2, height / 2);
    }

    D3DLIGHT9 light{};
    D3DMATERIAL9 material{};
};

TEST_F(Lighting, AddsUpItsTerms) {
    EXPECT_TRUE(isNear(shine(), 0xFF8040));
    light.Direction = {0, 1, 1}; // from the side: half as much again less
    // The cosine of 45 degrees, 0.707, takes 0xFF to 0xB4, 0x80 to 0x5A and 0x40 to 0x2D.
    EXPECT_TRUE(isNear(shine(), 0xB45A2D));
    light.Direction = {0, 0, -1}; // from behind
    EXPECT_TRUE(isNear(shine(), 0));
    material.Ambient = {0.5f, 0.5f, 0.5f, 1};
    material.Emissive = {0, 0, 0.25f, 1};
    device->SetRenderState(D3DRS_AMBIENT, 0xFF804000);
    // The light from behind adds no diffuse part. What is left is the ambient 0x804000 * 0.5 =
    // 0x402000 and the emissive blue of 0x40.
    EXPECT_TRUE(isNear(shine(), 0x402040));
    light.Ambient = {0, 0.5f, 0, 1};
    // A light's ambient part does not depend on its direction: 0.5 * 0.5 adds 0x40 to the 0x20 of
    // green.
    EXPECT_TRUE(isNear(shine(), 0x406040));
    check(device->LightEnable(5, FALSE));
    clear();
    // Drawn by hand, since shine would switch the light on again.
    draw<Lit>(D3DPT_TRIANGLELIST, 1, {{-1, -1, 0}, {-1, 3, 0}, {3, -1, 0}}, D3DFVF_XYZ | D3DFVF_NORMAL);
    EXPECT_TRUE(isNear(pixel(9, 9), 0x402040));
}

TEST_F(Lighting, FadesWithDistanceAndOutsideTheCone) {
    material.Diffuse = {1, 1, 1, 1};
    light.Type = D3DLIGHT_POINT;
    light.Position = {0, 0, -1.5f}; // two before the triangle's middle
    light.Attenuation0 = 0;
    light.Attenuation1 = 1;
    D3DMATRIX flat{
        {{0.001f, 0, 0, 0}, {0, 0.001f, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}}; // all of it in the middle
    D3DMATRIX back{{{1000, 0, 0, 0}, {0, 1000, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
    // The world matrix shrinks the triangle to within a few thousandths of the axis, and the
    // projection enlarges it again by 1000. So each vertex is about 2 away from the light and lit
    // almost straight on.
    device->SetTransform(D3DTS_WORLD, &flat);
    device->SetTransform(D3DTS_PROJECTION, &back);
    device->SetRenderState(D3DRS_NORMALIZENORMALS, TRUE);
    EXPECT_TRUE(isNear(shine(), 0x808080)); // 1 / 2
    // The range cuts off sharply: at distance 2 nothing arrives.
    light.Range = 1.9f;
    EXPECT_TRUE(isNear(shine(), 0));
    light.Range = 10;
    light.Type = D3DLIGHT_SPOT;
    light.Direction = {0, 0, 1};
    light.Theta = 0.5f;
    light.Phi = 1;
    light.Falloff = 1;
    EXPECT_TRUE(isNear(shine(), 0x808080));
    // Phi is the full angle of the outer cone, so light reaches 0.5 radians from the axis. The
    // triangle is now 45 degrees, or 0.785 radians, away from it.
    light.Direction = {0, 1, 1};
    EXPECT_TRUE(isNear(shine(), 0));
}

TEST_F(Lighting, AddsHighlightsAfterTheTexture) {
    auto black = texture(1, 1, {0xFF000000});
    device->SetTexture(0, black.get());
    device->SetRenderState(D3DRS_LOCALVIEWER, FALSE);
    light.Specular = {1, 1, 1, 1};
    material.Specular = {0.5f, 0.25f, 0, 1};
    material.Power = 20;
    // The black texture wipes out the diffuse light, and the highlight is missing until
    // SPECULARENABLE is set.
    EXPECT_TRUE(isNear(shine(), 0));
    device->SetRenderState(D3DRS_SPECULARENABLE, TRUE);
    EXPECT_TRUE(isNear(shine(), 0x804000));
    light.Direction = {0, 1, 1}; // the half vector leans by 22.5 degrees: cos^20 = 0.205
    // Red is 0.5 * 0.205 * 255 = 26 = 0x1A, and green half of that.
    EXPECT_TRUE(isNear(shine(), 0x1A0D00));
}

TEST_F(Lighting, TakesColoursFromTheVertices) {
    struct Coloured {
        float x, y, z, nx, ny, nz;
        D3DCOLOR colour;
    };
    const std::vector<Coloured> triangle{{-1, -1, 0, 0, 0, -1, 0xFF00FF80},
                                         {-1, 3, 0, 0, 0, -1, 0xFF00FF80},
                                         {3, -1, 0, 0, 0, -1, 0xFF00FF80}};
    auto drawIt = [&] {
        clear();
        draw(D3DPT_TRIANGLELIST, 1, triangle, D3DFVF_XYZ | D3DFVF_NORMAL | D3DFVF_DIFFUSE);
        return pixel(9, 9);
    };
    // Called for its effect on the device: drawIt sets neither material nor light.
    shine();
    EXPECT_TRUE(isNear(drawIt(), 0x00FF80));
    device->SetRenderState(D3DRS_COLORVERTEX, FALSE);
    EXPECT_TRUE(isNear(drawIt(), 0xFF8040));
}

TEST_F(Stage, FogsByDistance) {
    auto number = [](float value) { return std::bit_cast<DWORD>(value); };
    device->SetRenderState(D3DRS_FOGENABLE, TRUE);
    device->SetRenderState(D3DRS_FOGCOLOR, 0xFF0000FF);
    device->SetRenderState(D3DRS_FOGSTART, number(10));
    device->SetRenderState(D3DRS_FOGEND, number(20));
    device->SetRenderState(D3DRS_FOGDENSITY, number(0.1f));
    // Seen in perspective, so that depth and distance differ.
    D3DMATRIX perspective{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 100 / 99.0f, 1}, {0, 0, -100 / 99.0f, 0}}};
    device->SetTransform(D3DTS_PROJECTION, &perspective);
    auto at = [&](float z) {
        clear();
        // The projection makes w equal to z, so corners that grow with z cover the view at any
        // distance.
        draw<Vertex>(D3DPT_TRIANGLELIST, 1,
                     {{-z, -z, z, 0xFFFF0000}, {-z, 3 * z, z, 0xFFFF0000}, {3 * z, -z, z, 0xFFFF0000}},
                     vertexFormat);
        return pixel(width / 2, height / 2);
    };
    for (D3DRENDERSTATETYPE mode : {D3DRS_FOGVERTEXMODE, D3DRS_FOGTABLEMODE}) {
        device->SetRenderState(mode, D3DFOG_LINEAR);
        EXPECT_TRUE(isNear(at(5), 0xFF0000));
        // Halfway between start and end, (20 - 15) / (20 - 10) = 0.5 of the red remains. At 5 and
        // 30 the factor is held at 1 and 0.
        EXPECT_TRUE(isNear(at(15), 0x800080));
        EXPECT_TRUE(isNear(at(30), 0x0000FF));
        device->SetRenderState(mode, D3DFOG_EXP); // e^-1
        // The exponent is density times distance, 0.1 * 10: 0.368 * 255 = 0x5E of red, and the
        // rest is fog. EXP2 squares it: (0.1 * 20)^2 = 4.
        EXPECT_TRUE(isNear(at(10), 0x5E00A1));
        device->SetRenderState(mode, D3DFOG_EXP2); // e^-4
        EXPECT_TRUE(isNear(at(20), 0x0500FA));
        // Switched off so that the next mode is tested alone.
        device->SetRenderState(mode, D3DFOG_NONE);
    }
}

TEST_F(Stage, BlendsVerticesBetweenMatrices) {
    struct Skinned {
        float x, y, z, weight;
        BYTE first, second, unused[2];
    };
    auto moved = [](float x) { return D3DMATRIX{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {x, 0, 0, 1}}}; };
    const D3DMATRIX right = moved(1), far = moved(3);
    device->SetTransform(D3DTS_WORLDMATRIX(7), &right);
    device->SetTransform(D3DTS_WORLDMATRIX(200), &far);
    device->SetRenderState(D3DRS_VERTEXBLEND, D3DVBF_1WEIGHTS);
    device->SetRenderState(D3DRS_INDEXEDVERTEXBLENDENABLE, TRUE);
    clear();
    // A quarter of 3 and three quarters of 1 move the left edge from -1 to 0.5.
    std::vector<Skinned> strip;
    for (auto [x, y] : {std::pair{-1.f, 1.f}, {1.f, 1.f}, {-1.f, -1.f}, {1.f, -1.f}}) {
        strip.push_back({x, y, 0, 0.25f, 200, 7, {}});
    }
    // The format holds one weight and four index bytes. The first matrix gets 0.25, the second the
    // remaining 0.75, so the shift is 0.25 * 3 + 0.75 * 1 = 1.5. An edge at 0.5 lies at three
    // quarters of the width.
    draw(D3DPT_TRIANGLESTRIP, 2, strip, D3DFVF_XYZB2 | D3DFVF_LASTBETA_UBYTE4);
    EXPECT_EQ(pixel(width * 3 / 4 - 1, 9), 0u);
    EXPECT_EQ(pixel(width * 3 / 4, 9), 0xFFFFFFu);
}

TEST_F(Stage, CutsAtClipPlanes) {
    const D3DMATRIX world{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0.5f, 0, 0, 1}}};
    device->SetTransform(D3DTS_WORLD, &world);
    const float leftHalf[] = {-1, 0, 0, 0}, lowerHalf[] = {0, -1, 0, 0};
    // A point stays where its product with the plane is not negative, here x <= 0. Planes are in
    // world space, after the shift: in the model's own space the pixel at width / 2 + 2 would
    // survive.
    check(device->SetClipPlane(0, leftHalf));
    check(device->SetClipPlane(4, lowerHalf));
    device->SetRenderState(D3DRS_CLIPPLANEENABLE, 1 | 1 << 4);
    clear();
    fill(); // moved to the right: from a quarter of the picture on
    EXPECT_EQ(pixel(width / 4 + 2, height - 3), 0xFFFFFFu);
    EXPECT_EQ(pixel(width / 4 + 2, 3), 0u);
    EXPECT_EQ(pixel(width / 2 + 2, height - 3), 0u);
    device->SetRenderState(D3DRS_CLIPPLANEENABLE, 0);
    fill();
    EXPECT_EQ(pixel(width / 2 + 2, 3), 0xFFFFFFu);
}
