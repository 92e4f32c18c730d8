/*
 * Checks how a stored number is unpacked into a vertex format, and that equality goes by what a
 * format holds, not by how it came about.
 */
#include "outside/enginecore/geometry/VertexFormat.h"

#include <gtest/gtest.h>

TEST(VertexFormat, ReadsTheCodesOfStoredMeshes) {
    // The 3 in the higher bits becomes the bone count, the 2 the number of coordinate sets.
    const P_VertexFormat format = P_VertexFormat::constructFromOldVertexFormat(0x30 | 2 | 3 << 8);
    EXPECT_TRUE(format.hasPosition() && format.hasNormal());
    EXPECT_FALSE(format.hasDiffuseAndAlpha());
    EXPECT_EQ(format.getBoneCount(), 3);
    EXPECT_EQ(format.getTextureCoordinateCount(), 2);
    EXPECT_EQ(format.getTextureCoordinateDimension(1), 2);
}

TEST(VertexFormat, EqualsOneThatCameAboutInAnotherWay) {
    P_VertexFormat joined = P_VertexFormat::constructFromOldVertexFormat(48);
    joined |= P_VertexFormat::constructFromOldVertexFormat(2);
    P_VertexFormat shrunk = P_VertexFormat::constructFromOldVertexFormat(48 | 4);
    // The two sets that are dropped must leave no trace that the comparison could see.
    shrunk.setTextureCoordinateCount(2);
    EXPECT_EQ(joined, P_VertexFormat::constructFromOldVertexFormat(48 | 2));
    EXPECT_EQ(joined, shrunk);
}
