/*
 * Checks how much space two edges share, how an edge follows a plane that moves, and how edges
 * compare. The helper makes edges by value over vertices that it adds to the fixture's mesh, so
 * the edge objects belong to the test. Overlap is tried in local space, then in the world, which
 * needs a transform after the mesh is moved. For a moved plane, a request tells whether the edge
 * may follow, and the intersection then yields the new ends.
 */
#include "scenedoc/geometry/tests/MeshFixture.h"

#include <numbers>

namespace {

class EdgeTest : public MeshFixture {
protected:
    KV_Edge addEdge(const Vector& a, const Vector& b) {
        return {mesh->m_polygons.empty() ? mesh->addPolygon() : &mesh->m_polygons[0],
                mesh->addVertex(a)->m_index, mesh->addVertex(b)->m_index};
    }
};

TEST_F(EdgeTest, SharedSpace) {
    // The cases hold the tolerances in place: 0.00009 to the side still counts as on the line and
    // 0.00011 does not, while a common stretch of 0.00005, from 9.99995 to 10, is too short to
    // count.
    const struct {
        Vector a, b;
        double start, end; // of the common stretch, on the edge from (0, 0, 0) to (10, 0, 0); none when equal
    } cases[] = {
        {{2, 0, 0}, {4, 0, 0}, 2, 4},
        {{4, 0, 0}, {2, 0, 0}, 2, 4}, // the direction is that of the first edge
        {{-5, 0, 0}, {3, 0, 0}, 0, 3},
        {{12, 0, 0}, {-2, 0, 0}, 0, 10},
        {{8, 0.00009, 0}, {12, 0.00009, 0}, 8, 10},
        {{8, 0.00011, 0}, {12, 0.00011, 0}, 0, 0}, // beside it
        {{10, 0, 0}, {12, 0, 0}, 0, 0},            // end to end
        {{9.99995, 0, 0}, {12, 0, 0}, 0, 0},       // hardly more than that
        {{5, -1, 0}, {5, 1, 0}, 0, 0},             // across
        {{0, -0.001, 0}, {10, 0.001, 0}, 0, 0},    // across at a very small angle
        {{5, 0, 0}, {5, 0, 0}, 0, 0},
        {{20, 0, 0}, {30, 0, 0}, 0, 0},
    };
    const KV_Edge edge = addEdge({0, 0, 0}, {10, 0, 0});
    for (const auto& expected : cases) {
        const KV_Edge other = addEdge(expected.a, expected.b);
        // No case yields this value, so the checks below also show that start and end are left
        // alone when nothing is shared.
        const Vector untouched(7, 7, 7);
        Vector start = untouched, end = untouched;
        const bool shares = expected.start != expected.end;
        ASSERT_EQ(edge.sharesSpaceLocal(&other, start, end), shares) << testing::PrintToString(expected.a);
        EXPECT_NEAR(((shares ? Vector(expected.start, 0, 0) : untouched) - start).length(), 0, 1e-12);
        EXPECT_NEAR(((shares ? Vector(expected.end, 0, 0) : untouched) - end).length(), 0, 1e-12);
        EXPECT_EQ(other.sharesSpaceLocal(&edge, start, end), shares);
    }
    // In the world as the mesh was last placed.
    mesh->setPosition({0, 5, 0});
    mesh->transform();
    Vector start, end;
    KV_Mesh* elsewhere = addMesh();
    const KV_Edge other(elsewhere->addPolygon(), elsewhere->addVertex({1, 5, 0})->m_index,
                        elsewhere->addVertex({2, 5, 0})->m_index);
    EXPECT_TRUE(edge.sharesSpace(&other, start, end));
    EXPECT_EQ(start, Vector(1, 5, 0));
    EXPECT_FALSE(edge.sharesSpaceLocal(&other, start, end));
}

TEST_F(EdgeTest, FollowsAMovedPlane) {
    KV_Polygon* floor = mesh->addFace({{0, 0, 0}, {0, 0, 2}, {2, 0, 2}, {2, 0, 0}});
    const std::vector<KV_Polygon*> region = {floor};
    const Vector up(0, 1, 0);
    std::vector<KV_Edge*> collected;
    // The edge comes by value, so its address means nothing after the call. The edge that gets
    // collected therefore calls the method itself.
    const auto request = [&](KV_Edge edge, double distance, const Vector& normal, double minimum = 0.1) {
        return edge.requestPlaneIntersect(region, collected, distance, normal, minimum);
    };
    // The post is 1 high and stands on the floor. Moving the floor by 0.95 leaves 0.05, less than
    // the minimum of 0.1; moving it by -9 gives a length of 10, which just passes, and -9.1 gives
    // 10.1.
    KV_Edge post = addEdge({1, 0, 1}, {1, 1, 1});
    EXPECT_TRUE(request(post, 0.5, up));
    EXPECT_FALSE(request(post, 0.95, up)); // too short
    EXPECT_FALSE(request(post, 1.5, up));  // turned over
    EXPECT_TRUE(request(post, -9, up));    // ten times as long
    EXPECT_FALSE(request(post, -9.1, up));
    EXPECT_TRUE(request(addEdge({1, 0, 1}, {1, 0.08, 1}), 0.02, up)); // shorter than a step before
    EXPECT_FALSE(request(post, 0, {1, 0, 0}));                        // along the plane
    EXPECT_TRUE(request(addEdge({0, 0, 0}, {1, 0, 1}), 5, up));       // in the region
    EXPECT_TRUE(collected.empty());
    KV_Edge away = addEdge({5, 0, 5}, {5, 1, 5});
    EXPECT_TRUE(away.requestPlaneIntersect(region, collected, 5, up, 0.1));
    EXPECT_EQ(collected, std::vector<KV_Edge*>{&away});

    // The plane is now y = x + 0.5, so the lower end goes to y = 1.5 at x = 1. That is above the
    // upper end at y = 1: intersectWithPlane does not repeat the limits of the request.
    floor->m_pointOnPlane = {0, 0.5, 0}; // moved up, and tilted about the z axis
    const Vector tilted = Vector(-1, 1, 0).normalize();
    Vector ends[2];
    bool moved[2];
    post.intersectWithPlane(region, tilted, ends, moved);
    EXPECT_TRUE(moved[0] && !moved[1]);
    EXPECT_NEAR((ends[0] - Vector(1, 1.5, 1)).length(), 0, 1e-12);
    EXPECT_EQ(ends[1], Vector(1, 1, 1));
    // These stay: one has no end on the floor, one lies in it with both ends, and one runs along
    // (1, 1, 0), parallel to the tilted plane. The ends are filled in all the same.
    for (const KV_Edge& edge : {away, addEdge({0, 0, 0}, {1, 0, 1}), addEdge({1, 0, 1}, {2, 1, 1})}) {
        edge.intersectWithPlane(region, tilted, ends, moved);
        EXPECT_FALSE(moved[0] || moved[1]);
        EXPECT_EQ(ends[0], edge.getLocal(0));
    }
}

TEST_F(EdgeTest, ComparesEdges) {
    const KV_Edge edge = addEdge({0, 0, 0}, {2, 0, 0});
    KV_Edge back = edge;
    back.swap();
    EXPECT_TRUE(edge == back);
    EXPECT_FALSE(edge == addEdge({0, 0, 0}, {2, 1e-15, 0}));
    EXPECT_TRUE(edge.colinear(back, 0.01));
    // Even the same line fails at a limit of 0, so the deviation has to be strictly below the
    // limit.
    EXPECT_FALSE(edge.colinear(back, 0));
    EXPECT_FALSE(edge.colinear(addEdge({0, 0, 0}, {1, 0.1, 0}), 0.01));
    EXPECT_EQ(edge.findSelectedVertex({0.9, 5, 0}).m_index, edge.index(0));
    EXPECT_EQ(edge.findSelectedVertex({1, 5, 0}).m_index, edge.index(1)); // as far from both
}

} // namespace
