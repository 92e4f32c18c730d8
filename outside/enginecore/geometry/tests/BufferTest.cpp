/*
 * Checks when a buffer's device copy is filled anew, which copy is given up first, and how vertex
 * values are stored in their format. The first two tests drive the shared buffer code through
 * DeviceBuffer, whose counter and flag show what was asked of it. The last two only write and read
 * a P_VertexBuffer.
 */
#include "outside/enginecore/geometry/LineBuffer.h"
#include "outside/enginecore/geometry/Primitive.h"
#include "outside/enginecore/geometry/VertexBuffer.h"

#include <gtest/gtest.h>

namespace {

// As drivers derive theirs.
class DeviceBuffer : public P_LineBuffer {
public:
    DeviceBuffer() { construct(1, {}); }
    bool isDeviceDependentValidated() const override { return m_valid; }

    int m_fills = 0;
    bool m_valid = false;

protected:
    // Takes the place of an upload. It leaves the copy valid and the buffer unchanged, the state
    // in which the first test expects a further validation to do nothing.
    void allocDeviceDependent() override {
        ++m_fills;
        m_valid = true;
        setChanged(false);
    }
    void deallocDeviceDependent() override { m_valid = false; }
};

} // namespace

TEST(Buffer, FillsItsDeviceCopyWhenSomethingChanged) {
    DeviceBuffer buffer;
    buffer.validateDeviceDependent(false, false);
    buffer.validateDeviceDependent(false, false);
    EXPECT_EQ(buffer.m_fills, 1);
    buffer.setStartPosition(0, {1, 2, 3});
    buffer.validateDeviceDependent(false, false);
    EXPECT_EQ(buffer.m_fills, 2);
    // The contents are the same as before; the other first argument alone calls for a new copy.
    buffer.validateDeviceDependent(true, false); // now vertices are processed in software
    EXPECT_EQ(buffer.m_fills, 3);
    // Only the device copy is lost. The position set earlier must still be there after the next
    // fill.
    buffer.invalidateDeviceDependent();
    buffer.validateDeviceDependent(true, false);
    EXPECT_EQ(buffer.m_fills, 4);
    EXPECT_EQ(buffer.getStartPosition(0), M_Vector3(1, 2, 3));
}

TEST(Buffer, GivesUpTheCopyThatWasNotDrawnForTheLongestTime) {
    DeviceBuffer buffers[3], neverDrawn;
    for (DeviceBuffer& buffer : buffers) buffer.validateDeviceDependent(false, false);
    // Drawn again, so buffers[1] is now the one whose last use lies furthest back.
    buffers[0].validateDeviceDependent(false, false);
    P_Buffer::finishUses();
    buffers[2].validateDeviceDependent(false, false); // is being drawn

    // The copies go in the order 1, 0. Then the answer is false, since buffers[2] has been used
    // after the last finishUses and neverDrawn has no copy to give.
    EXPECT_TRUE(P_Primitive::deleteOneDeviceDependent());
    EXPECT_FALSE(buffers[1].m_valid);
    EXPECT_TRUE(buffers[0].m_valid);
    EXPECT_TRUE(P_Primitive::deleteOneDeviceDependent());
    EXPECT_FALSE(buffers[0].m_valid);
    EXPECT_FALSE(P_Primitive::deleteOneDeviceDependent());
    EXPECT_TRUE(buffers[2].m_valid);
    // Uses are counted for all buffers together, so this one is ended before another test runs.
    P_Buffer::finishUses();
}

TEST(VertexBuffer, TakesChannelsUpToOneAndAnswersAlphaAsAByte) {
    P_VertexBuffer vertices;
    P_VertexFormat format;
    format.setHasDiffuseAndAlpha();
    format.setHasSpecularAndFog();
    vertices.construct(1, format);
    vertices.setDiffuseRGB(0, {1, 0.5f, 0, 0});
    // 0.5 * 255 = 127.5 is rounded up to 128. The fog of 2 below is cut off at 1 and so becomes
    // 255.
    vertices.setAlpha(0, 0.5f);
    vertices.setFog(0, 2);
    EXPECT_EQ(vertices.getDiffuse(0), G_Color(255, 128, 0, 128));
    EXPECT_EQ(vertices.getAlpha(0), 128);
    EXPECT_EQ(vertices.getFog(0), 255);
    EXPECT_EQ(vertices.getDiffuseRGB(0), G_FColor(1, 128 / 255.0f, 0, 1));
    // The fourth channel given here is 1, yet the alpha set before must stay.
    vertices.setDiffuseRGB(0, {0, 0, 0, 1});
    EXPECT_EQ(vertices.getAlpha(0), 128);
}

TEST(VertexBuffer, KeepsVectorsInTheSizeOfTheirFormat) {
    P_VertexFormat format;
    format.setTextureCoordinateCount(2);
    format.setTextureCoordinateDimension(1, 3);
    format.setVSVectors(2, 3);
    P_VertexBuffer vertices;
    vertices.construct(2, format);
    vertices.setTextureCoordinate(1, 1, M_Vector3(1, 2, 3));
    // Set 0 has two dimensions, so 6 and 7 are dropped and read back as 0. Set 1 has three and
    // loses only the fourth.
    vertices.setTextureCoordinate(0, 1, M_Vector4(4, 5, 6, 7));
    vertices.setVSVector3(1, 1, {7, 8, 9});
    EXPECT_EQ(vertices.getTextureCoordinate(1, 1), M_Vector4(1, 2, 3, 0));
    EXPECT_EQ(vertices.getTextureCoordinate(0, 1), M_Vector4(4, 5, 0, 0));
    EXPECT_EQ(vertices.getVSVectors()[9], 7); // after two vectors of vertex 0 and one of vertex 1
    EXPECT_EQ(vertices.getTextureCoordinate(1, 0), M_Vector4());
}
