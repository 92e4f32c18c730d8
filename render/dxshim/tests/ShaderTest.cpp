/*
 * Draws one triangle twice, through assembled shaders and through the fixed pipeline, and compares
 * the pictures pixel by pixel. Both ways get the same three matrices, once packed into shader
 * constants and once set on the device, so a slip in the packing shows as a displaced shape. A
 * second test checks the message for a shader that does not assemble.
 */
#include "render/dxshim/Shader.h"

#include "render/dxshim/VBuffer.h"
#include "render/dxshim/tests/Screen.h"

#include <gmock/gmock.h>

#include <numbers>

TEST_F(Screen, RunsShadersWithConstants) {
    D::VBuffer vertices(3, 0, format());
    vertices.lock();
    vertices.setPosition(0, 0, {0, 0, 0});
    vertices.setPosition(1, 0, {0, 1, 0});
    vertices.setPosition(2, 0, {1, 0, 0});
    vertices.unlock();
    // Turned by a quarter, moved and stretched: covers the right half of the picture from (0, -1) up.
    const M_Matrix4x3 localToWorld(
        M_Matrix3().makeRotation(M_Vector3::unitZ(), std::numbers::pi_v<float> / 2), {0, 0, 0});
    // The corner (1, 0, 0) turns to (0, 1, 0), moves to (1, 0.5, 0.5) and has its y doubled below,
    // which puts it at the top right of the picture.
    const M_Matrix4x3 worldToView(M_Matrix3(), {1, -0.5f, 0.5f});
    M_Matrix4 projection;
    projection[1].y = 2;

    D::VShader transform;
    transform.compileString(
        "vs.1.1\ndcl_position v0\n"
        "dp4 oPos.x, v0, c2\ndp4 oPos.y, v0, c3\ndp4 oPos.z, v0, c4\ndp4 oPos.w, v0, c5\n");
    D::PShader paint;
    paint.compileString("ps.1.1\nmov r0, c1\n");
    M_Vector4 registers[4];
    D::setConstantViewMatrix(registers, localToWorld, worldToView, projection);
    // Fills c2 to c5, which the four dp4 lines read, one for each component of oPos.
    device->setVShaderConstants(2, registers, 4);
    const M_Vector4 colour(1, 0.5f, 0, 1);
    device->setPShaderConstants(1, &colour, 1);
    device->setRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    device->setVBuffer(&vertices);

    begin();
    device->setVShader(&transform);
    device->setPShader(&paint);
    device->drawPrimitive(D3DPT_TRIANGLELIST, 0, 1);
    const G_Image shaded = show();

    // The fixed pipeline puts it in the same place.
    device->setVShader(nullptr);
    device->setPShader(nullptr);
    // The vertices have neither normals nor colours. Unlit they come out white, so red 255 marks a
    // covered pixel below.
    device->setRenderState(D3DRS_LIGHTING, false);
    device->setLocalToWorldMatrix(localToWorld);
    device->setWorldToViewMatrix(worldToView);
    device->setProjectionMatrix(projection);
    begin();
    device->drawPrimitive(D3DPT_TRIANGLELIST, 0, 1);
    const G_Image fixed = show();
    int covered = 0;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const bool isCovered = fixed.getPixel(x, y).r == 255;
            covered += isCovered;
            ASSERT_TRUE(isNear(shaded.getPixel(x, y), isCovered ? G_Color(255, 128, 0) : G_Color(0, 0, 0)));
        }
    // The triangle takes about a quarter of the 3072 pixels. Without this bound of 307 two black
    // pictures would pass.
    EXPECT_GT(covered, width * height / 10);
}

TEST_F(Screen, SaysWhatIsWrongWithAShader) {
    EXPECT_THAT(errorOf([] { D::VShader().compileString("vs.1.1\nmov oPos, nonsense\n"); }),
                testing::StartsWith("Shader assembly error:\n(2)"));
}
