/*
 * Asks a polygon where points, segments, rays and other polygons lie in relation to it, and what
 * its measures are. It is an L, because a test that took it for convex would wrongly count the
 * notch as inside. The fixture adds it to the mesh and builds its bounds before the questions are
 * put. Most questions come in tables with the expected answers, and a flag on some calls tells
 * local from world coordinates.
 */
#include "scenedoc/geometry/tests/RandomPolygon.h"

#include <limits>

namespace {

class PolygonQueriesTest : public MeshFixture {
protected:
    PolygonQueriesTest() {
        // An L with its inner corner at (1, 0, 1).
        polygon = mesh->addFace({{0, 0, 0}, {0, 0, 2}, {1, 0, 2}, {1, 0, 1}, {2, 0, 1}, {2, 0, 0}});
        polygon->buildBoundingBox(true);
    }

    KV_Polygon* polygon;
};

TEST_F(PolygonQueriesTest, WherePointsLie) {
    const struct {
        Vector point;
        bool inside, holds, skins; // strictly inside; inside or on the border; on the border
    } cases[] = {
        {{0.5, 0, 0.5}, true, true, false},       {{1.5, 0, 1.5}, false, false, false}, // in the notch
        {{0.5, 0, 1}, true, true, false},                                               // level with corners
        {{0, 0, 1}, false, true, true},           {{1, 0, 1}, false, true, true},
        {{1, 0, 1.00005}, false, true, true},     {{2.00005, 0, 0.5}, false, true, false},
        {{2.0002, 0, 0.5}, false, false, false},  {{0.5, 0.00009, 0.5}, true, true, false},
        {{0.5, 0.0002, 0.5}, true, false, false}, // the first question is asked in the plane
        {{0, 0.0002, 1}, false, false, false},    {{0, 0, 3}, false, false, false}, // on the line of a side
    };
    for (const auto& expected : cases) {
        EXPECT_EQ(polygon->pointInPoly(expected.point, true), expected.inside)
            << testing::PrintToString(expected.point);
        // A point 0.00005 outside the side at x = 2 is still held by the polygon but is no longer
        // on its border. The point (1, 0, 1.00005) is, since it lies along the side at x = 1.
        EXPECT_EQ(polygon->vertexIsInPolygon(expected.point), expected.holds)
            << testing::PrintToString(expected.point);
        EXPECT_EQ(polygon->pointSkinsPolygon(expected.point), expected.skins)
            << testing::PrintToString(expected.point);
    }
    mesh->setPosition({0, 0, 10});
    // With false the point is in world space. The mesh's 10 is taken from z, which leaves (0.5,
    // 0.5) in the L, and the height of 3 plays no part.
    EXPECT_TRUE(polygon->pointInPoly({0.5, 3, 10.5}, false));

    const Vector corner(0, 0.0002, 2); // as welding may leave it
    // This lifts the corner (0, 0, 2) by 0.0002, which is too far from the plane for any other
    // point. As one of the polygon's own corners it still counts.
    mesh->m_vertices[polygon->m_edges[1].index(0)].m_local = corner;
    EXPECT_TRUE(polygon->vertexIsInPolygon(corner));
}

TEST_F(PolygonQueriesTest, SegmentsWithinThePolygon) {
    const struct {
        Vector a, b;
        bool runs;
    } cases[] = {
        {{0.2, 0, 0.2}, {0.8, 0, 0.8}, true}, // all of it
        {{0.5, 0, 0.5}, {5, 0, 0.5}, true},   // out of it
        {{-1, 0, 0.5}, {5, 0, 0.5}, true},    // through it
        {{0.5, 0, 1.9}, {1.9, 0, 0.5}, true}, // from leg to leg
        {{1.2, 0, 1.2}, {5, 0, 5}, false},
        {{0, 0, 0}, {2, 0, 0}, false}, // along a side
        {{2, 0, 1}, {3, 0, 2}, false}, // from a corner
        {{0.5, 0, 0.5}, {0.50005, 0, 0.5}, false},
    };
    for (const auto& segment : cases) {
        EXPECT_EQ(polygon->rangeIntersects(segment.a, segment.b), segment.runs)
            << testing::PrintToString(segment.a);
        // The same segment is given here as a start and a direction, not as two ends, and must get
        // the same answer.
        EXPECT_EQ(polygon->edgeRunsInPolygon(segment.a, segment.b - segment.a), segment.runs);
    }
    // Within its length this one rises 0.001 out of the plane.
    EXPECT_FALSE(polygon->edgeRunsInPolygon({0.5, 0, 0.5}, {0, 0.001, 1}));
}

TEST_F(PolygonQueriesTest, RaysMeetThePlane) {
    // These values are marks: a ray that misses must leave the hit point untouched.
    Vector hit(7, 7, 7);
    double at = -1;
    EXPECT_FALSE(polygon->intersectPlane(hit, {1, 0, 0}, {0, 1, 0}, &at, true)); // along it
    EXPECT_FALSE(polygon->intersectPlane(hit, {0, 1, 0}, {0, 1, 0}, &at, true)); // away
    EXPECT_FALSE(polygon->intersectPlane(hit, {0, 1, 0}, {0, 0, 0}, &at, true)); // from it
    EXPECT_EQ(hit, Vector(7, 7, 7));
    mesh->setPosition({0, 3, 0});
    // The plane is at height 3 in the world. From height 5 with a step of -2, the ray gets there
    // after exactly one length of its direction.
    EXPECT_TRUE(polygon->intersectPlane(hit, {1, -2, 0}, {0, 5, 0}, &at, false));
    EXPECT_EQ(hit, Vector(1, 3, 0));
    EXPECT_EQ(at, 1);
}

TEST_F(PolygonQueriesTest, PolygonsThatPassThroughEachOther) {
    const struct {
        double x, z; // of an upright square of width 1
        bool meets;
    } cases[] = {{0.5, 0.5, true}, {0.5, 1.5, true}, {1.2, 1.5, false}, {-2, 0.5, false}, {1.2, 0.5, true}};
    for (const auto& wall : cases) {
        // The square reaches from -1 to 1 in height, so it crosses the L's plane from x to x + 1
        // at one z. From 1.2 to 2.2 at z = 1.5 that is in the notch, within the bounds but not in
        // the polygon.
        KV_Polygon* other = mesh->addFace(
            {{wall.x, -1, wall.z}, {wall.x, 1, wall.z}, {wall.x + 1, 1, wall.z}, {wall.x + 1, -1, wall.z}});
        other->buildBoundingBox(true);
        EXPECT_EQ(polygon->polygonIntersects(other), wall.meets) << wall.x << ' ' << wall.z;
        // The answer must not depend on which of the two is asked.
        EXPECT_EQ(other->polygonIntersects(polygon), wall.meets) << wall.x << ' ' << wall.z;
    }
}

TEST_F(PolygonQueriesTest, Measures) {
    mesh->transform();
    Vector middle;
    polygon->getCenter(middle);
    // This is the mean of the six corners and also the middle of the bounds. The centre of the
    // area would be at 5/6.
    EXPECT_EQ(middle, Vector(1, 0, 1));
    // The length of the direction does not count, just the L's extent along it.
    EXPECT_NEAR(polygon->lengthAlong({5, 0, 0}), 2, 1e-12);
    // The bounds are 0.1 wider than the polygon on either side, so even a flat one has some
    // height.
    EXPECT_NEAR(polygon->m_bounds[0].minimum, -0.1, 1e-6);
    EXPECT_NEAR(polygon->m_bounds[1].maximum, 0.1, 1e-6);
    EXPECT_EQ(polygon->findSelectedEdge({0.1, 5, 1}), &polygon->m_edges[0]);
    EXPECT_EQ(polygon->findSelectedEdge({9, 0, 9}), nullptr);
    // The corners (1, 0, 2) and (2, 0, 1) are equally far from the origin, and the earlier one is
    // returned.
    EXPECT_EQ(polygon->findFarthestVertex(&mesh->m_vertices[polygon->m_edges[0].index(0)])->m_local,
              Vector(1, 0, 2));
    EXPECT_FALSE(polygon->linear());
    KV_Polygon* line = mesh->addPolygon();
    line->addEdge({0, 0, 0}, {1, 0, 0});
    line->addEdge({1, 0, 0}, {3, 0, 0});
    line->addEdge({3, 0, 0}, {0, 0, 0});
    EXPECT_TRUE(line->linear());

    polygon->m_normal = Vector(0.1, -1, 0).normalize(); // roughly downwards
    polygon->updateNormal();
    // The direction comes from the ring, which gives straight up, but the side comes from the old
    // normal, which pointed down.
    EXPECT_NEAR((polygon->m_normal - Vector(0, -1, 0)).length(), 0, 1e-12);
    Vector point(1, 5, 1);
    polygon->projectAlong(point, {1, 0, 0});
    // The direction runs within the plane and can never reach it, so the point stays.
    EXPECT_EQ(point, Vector(1, 5, 1));
    polygon->projectAlong(point, {1, 1, 0});
    // The point is 5 above the plane and goes back five times along (1, 1, 0), which takes x from
    // 1 to -4.
    EXPECT_EQ(point, Vector(-4, 0, 1));
}

} // namespace
