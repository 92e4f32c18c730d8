/*
 * Splits, measures and joins free polygons that belong to no mesh. Each is built from a list of
 * corners in order, and its plane comes from the first three of them. The expected areas and
 * corner counts follow from a unit square and a few shapes beside it.
 */
#include "scenedoc/geometry/Ngon.h"

#include "scenedoc/geometry/tests/MeshFixture.h"

namespace {

KV_Ngon ngon(const std::vector<Vector>& corners) {
    KV_Ngon ngon;
    for (const Vector& corner : corners) ngon.addVertex(corner);
    ngon.m_plane = {(corners[1] - corners[0]) ^ (corners[2] - corners[1]), corners[0]};
    return ngon;
}

TEST(Ngon, SplitsWithoutRepeatedCorners) {
    const KV_Ngon square = ngon({{0, 0, 0}, {0, 0, 1}, {1, 0, 1}, {1, 0, 0}});
    const struct {
        Plane plane;
        int front, back;
    } cases[] = {
        {{{1, 0, 0}, {0.25, 0, 0}}, 4, 4},   {{{1, 0, 1}, {0, 0, 1}}, 3, 3}, // through two corners
        {{{-1, 0, 1}, {0.3, 0, 0.3}}, 3, 3}, {{{1, 0, 1}, {0, 0, 0}}, 4, 0}, // touches one corner
        {{{0, 1, 0}, {0, 1, 0}}, 0, 4},
    };
    for (const auto& cut : cases) {
        KV_Ngon front, back;
        square.split(cut.plane, front, back);
        EXPECT_EQ(front.size(), cut.front);
        EXPECT_EQ(back.size(), cut.back);
        // The square has an area of 1, which the cut may only share out between the pieces.
        EXPECT_NEAR(front.area() + back.area(), 1, 1e-6);
        // In the last case the whole square is behind the plane. The front is then empty, and an
        // empty piece counts as inside.
        EXPECT_TRUE(front.isInside(cut.plane));
    }
}

TEST(Ngon, ThinPieces) {
    const KV_Ngon sliver = ngon({{0, 0, 0}, {5, 0, 0.0005}, {10, 0, 0}});
    // The middle corner is 0.0005 away from the line between the others, which lies between the
    // two tolerances.
    EXPECT_TRUE(sliver.linear(0.001));
    EXPECT_FALSE(sliver.linear(0.0001));
    EXPECT_NEAR(ngon({{0, 0, 0}, {0, 0, 1}, {10, 0, 1}, {10, 0, 0}}).aspectRatio(), 0.1, 1e-12);
    EXPECT_TRUE(ngon({{0, 0, 0}, {1, 0, 0}, {3, 0, 0}}).degenerate());
    EXPECT_FALSE(sliver.contained({{0, 0, 1}, {0, 0, 0.0016}}));
    // Up to a millimetre behind a plane still lies in front of it.
    EXPECT_TRUE(sliver.isInside({{0, 0, 1}, {0, 0, 0.0009}}));
    // The corners at z = 0 are now exactly 0.001 behind, so the limit itself no longer counts.
    EXPECT_FALSE(sliver.isInside({{0, 0, 1}, {0, 0, 0.001}}));
}

TEST(Ngon, UnitesNeighbours) {
    const KV_Ngon square = ngon({{0, 0, 0}, {0, 0, 1}, {1, 0, 1}, {1, 0, 0}});
    const KV_Ngon roof = ngon({{0, 0, 1}, {0.5, 0, 2}, {1, 0, 1}}),
                  wide = ngon({{0, 0, 1}, {-1, 0, 3}, {1, 0, 1}});
    EXPECT_TRUE(square.formsConvexRegion(roof));
    // The tip at (-1, 0, 3) leans out over the square's side, so the angle at (0, 0, 1) would
    // exceed 180 degrees.
    EXPECT_FALSE(square.formsConvexRegion(wide));
    EXPECT_FALSE(square.formsConvexRegion(square));
    KV_Ngon both;
    both.unify(square, roof);
    EXPECT_EQ(both.size(), 5);
    // The square adds 1 and the roof, with base and height 1, adds 0.5.
    EXPECT_NEAR(both.area(), 1.5, 1e-12);
    KV_Ngon other; // from a piece all of whose corners but one are shared
    other.unify(roof, square);
    EXPECT_EQ(other.size(), 5);
    both.flip();
    EXPECT_EQ(both.m_plane.normal, -square.m_plane.normal);
}

} // namespace
