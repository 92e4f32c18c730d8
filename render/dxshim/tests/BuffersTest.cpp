/*
 * Tests vertex layout, then locking, counting and drawing with vertex and index buffers. The
 * drawing tests run on the Screen fixture, which supplies the device and reads back the picture.
 * Its counters serve as evidence of what was really locked, created or drawn.
 */
#include "render/dxshim/IBuffer.h"
#include "render/dxshim/Prim.h"
#include "render/dxshim/VBuffer.h"
#include "render/dxshim/tests/Screen.h"

#include <gmock/gmock.h>

TEST(VFormat, LaysElementsOutByKind) {
    D::VFormat format;
    format.setPositionCount(2);
    format.setTangentCount(1);
    format.setBinormalCount(1);
    format.setNormalCount(2);
    format.setColorCount(2);
    format.setUVCount(3);
    // Only the middle set differs from the default of two floats, which shows in the offset of the
    // set after it.
    format.setUVSize(1, 3);
    format.validate();
    // Two positions fill 24 bytes, the tangent and binormal 12 each, so the normals are at 48 and
    // 60 and the colours at 72 and 76. The sets start at 80, 88 and 100, and the last one ends at
    // 108.
    EXPECT_EQ(format.getPositionOffset(1), 12);
    EXPECT_EQ(format.getTangentOffset(0), 24);
    EXPECT_EQ(format.getBinormalOffset(0), 36);
    EXPECT_EQ(format.getNormalOffset(1), 60);
    EXPECT_EQ(format.getColorOffset(1), 76);
    EXPECT_EQ(format.getUVOffset(0), 80);
    EXPECT_EQ(format.getUVOffset(2), 100);
    EXPECT_EQ(format.getSize(), 108);
}

TEST_F(Screen, AppendsToBuffersUntilTheyAreFull) {
    D::VBuffer vertices(10, D::VBuffer::Dynamic, format(1));
    D::IBuffer indices(10, D::IBuffer::Dynamic);
    const auto append = [](auto& buffer, int count) {
        const int first = buffer.lock(count);
        EXPECT_EQ(buffer.getLockedCount(), count);
        buffer.unlock();
        return first;
    };
    // Generic, because both kinds of buffer must behave alike.
    const auto test = [&](auto& buffer) {
        EXPECT_EQ(append(buffer, 6), 0);
        EXPECT_EQ(append(buffer, 4), 6); // fits exactly
        // All ten places are taken, so appending starts again at the front. The next ten don't fit
        // behind this one and start there too.
        EXPECT_EQ(append(buffer, 1), 0);
        EXPECT_EQ(append(buffer, 10), 0);
        EXPECT_THAT(errorOf([&] { buffer.lock(11); }), testing::StartsWith("Could not lock "));
        EXPECT_FALSE(buffer.isLocked());
    };
    test(vertices);
    test(indices);
    // The lock that failed isn't counted.
    EXPECT_EQ(count(D::Stats::VBLock), 4);
    EXPECT_EQ(count(D::Stats::IBLock), 4);
}

TEST_F(Screen, CountsBuffersWhileTheyLive) {
    {
        D::VBuffer largest(65535, 0, format(1));
        D::IBuffer indices(7, 0);
        EXPECT_EQ(count(D::Stats::VBCount), 1);
        // One position and one colour make 16 bytes; an index takes two.
        EXPECT_EQ(count(D::Stats::VBBytes), 65535 * 16);
        EXPECT_EQ(count(D::Stats::IBCount), 1);
        EXPECT_EQ(count(D::Stats::IBBytes), 14);
        // One vertex more than allowed. The zeros expected at the end also show that this attempt
        // left nothing in the counters.
        EXPECT_EQ(errorOf([] { D::VBuffer(65536, 0, format(1)); }),
                  "Vertex buffer is too big (65536 vertices)");
    }
    // The block has ended and both buffers are gone.
    for (auto stat : {D::Stats::VBCount, D::Stats::VBBytes, D::Stats::IBCount, D::Stats::IBBytes})
        EXPECT_EQ(count(stat), 0);
}

// Two triangles fill the picture's left and right half; the seventh index is one too many for a third.
TEST_F(Screen, DrawsWholePrimitives) {
    D::VBuffer vertices(6, 0, format(1));
    vertices.lock();
    const M_Vector3 corners[] = {{-1, 5, 0}, {0, 5, 0}, {0, -5, 0}, {0, 5, 0}, {1, 5, 0}, {1, -5, 0}};
    for (int i = 0; i < 6; ++i) {
        vertices.setPosition(i, 0, corners[i]);
        vertices.setColor(i, 0, i < 3 ? G_Color(255, 0, 0) : G_Color(0, 255, 0));
    }
    vertices.unlock();
    D::IBuffer indices(7, 0);
    indices.lock();
    indices.setTriangle(0, 0, 1, 2);
    indices.setTriangle(1, 3, 4, 5);
    indices.setIndex(6, 0);
    indices.unlock();

    // With lighting on, the fixed pipeline would not simply show the vertex colours.
    device->setRenderState(D3DRS_LIGHTING, false);
    begin();
    D::TriPrim triangles;
    triangles.setVBuffer(&vertices);
    triangles.setIBuffer(&indices);
    triangles.render();
    EXPECT_EQ(device->getD3DDevice()->counters().primitives, 2u);
    G_Image image = show();
    // Halfway down, the first triangle spans x from -0.5 to 0 and the second from 0.5 to 1. The
    // pixels tested lie just left of 0 and of 1, inside the triangles.
    EXPECT_EQ(image.getPixel(width / 2 - 1, height / 2), G_Color(255, 0, 0));
    EXPECT_EQ(image.getPixel(width - 1, height / 2), G_Color(0, 255, 0));

    // The same without indices, and only the second.
    begin();
    triangles.setIBuffer(nullptr);
    triangles.render(0, 6, 1, 1, 0);
    triangles.render(0, 6, 0, 0, 0);
    // The counter runs on from the first picture: two triangles then, one now, and none from the
    // call that asks for zero.
    EXPECT_EQ(device->getD3DDevice()->counters().primitives, 3u);
    image = show();
    EXPECT_EQ(image.getPixel(width / 2 - 1, height / 2), G_Color(0, 0, 0));
    EXPECT_EQ(image.getPixel(width - 1, height / 2), G_Color(0, 255, 0));
}
