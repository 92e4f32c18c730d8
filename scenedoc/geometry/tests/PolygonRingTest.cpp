/*
 * Works on the ring of edges that bounds a polygon: cleaning it, splitting its sides, turning it
 * round, following it to neighbours and building it from drawn corners. Rings are written as pairs
 * of vertex numbers, in which each edge ends where the next begins. One helper makes a polygon
 * from such pairs and another reads them back, so a test can state the exact edges and their
 * order.
 */
#include "scenedoc/geometry/EdgesAtVertices.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

#include <algorithm>

namespace {

using Ring = std::vector<std::pair<int, int>>;

Ring ringOf(const KV_Polygon& polygon) {
    Ring ring;
    for (const KV_Edge& edge : polygon.m_edges) ring.emplace_back(edge.index(0), edge.index(1));
    return ring;
}

class PolygonRingTest : public MeshFixture {
protected:
    KV_Polygon* addRing(const Ring& edges) {
        KV_Polygon* polygon = mesh->addPolygon();
        for (const auto& [a, b] : edges) polygon->addEdge(a, b, false);
        polygon->m_normal = {0, 1, 0};
        return polygon;
    }
};

TEST_F(PolygonRingTest, RemovesWhatBoundsNothing) {
    // A square with a corner in the middle of a side, and the place of a spike.
    for (const Vector& corner : {Vector(0, 0, 0), {0, 0, 1}, {0, 0, 2}, {2, 0, 2}, {2, 0, 0}, {5, 0, 2}})
        mesh->addVertex(corner);
    KV_Polygon* spike = addRing({{0, 1}, {1, 2}, {2, 1}, {1, 3}, {3, 0}});
    // An edge from a vertex to itself is refused with a null pointer and does not enter the ring.
    EXPECT_EQ(spike->addEdge(3, 3, false), nullptr);
    spike->killNullEdges();
    // The ring went from 1 to 2 and straight back. Both edges bound nothing, and without them 0 to
    // 1 is followed by 1 to 3.
    EXPECT_EQ(ringOf(*spike), (Ring{{0, 1}, {1, 3}, {3, 0}}));
    spike = addRing({{2, 1}, {1, 3}, {3, 0}, {0, 1}, {1, 2}}); // the ring starts at its tip
    // The two edges of the spike are now the last and the first of the list, so the search has to
    // go on across its end.
    spike->killNullEdges();
    EXPECT_EQ(ringOf(*spike), (Ring{{1, 3}, {3, 0}, {0, 1}}));

    KV_Polygon* square = addRing({{0, 1}, {1, 2}, {2, 3}, {3, 5}, {5, 3}, {3, 4}, {4, 0}});
    square->optimizeRedundantVertices();
    // Vertex 1 lies straight between 0 and 2, and the way to 5 and back has no area. Both go, and
    // the real corners stay.
    EXPECT_EQ(ringOf(*square), (Ring{{0, 2}, {2, 3}, {3, 4}, {4, 0}}));
    KV_Polygon* turned =
        addRing({{1, 2}, {2, 3}, {3, 4}, {4, 0}, {0, 1}}); // the corner is where the ring starts
    turned->optimizeRedundantVertices();
    // The edges 0 to 1 and 1 to 2 are joined across the start of the list, and the stored count
    // must follow.
    EXPECT_EQ(turned->m_numVertices, 4);
}

TEST_F(PolygonRingTest, CornersOfNeighboursSplitEdges) {
    KV_Polygon* polygon = mesh->addFace({{0, 0, 0}, {0, 0, 1}, {1, 0, 1}, {1, 0, 0}});
    // On the side from (0, 0, 0) to (0, 0, 1): in the middle, twice nearly there, near an end, and off the
    // line.
    for (const Vector& corner :
         {Vector(0, 0, 0.5), {0, 0, 0.5005}, {0.0005, 0, 0.25}, {0, 0, 0.9985}, {0.002, 0, 0.75}})
        mesh->addFace({corner, corner - Vector(1, 0, 0), corner - Vector(1, 0, 0.01)});
    const double area = polygon->calcArea();
    // Bounds are needed for the neighbours as well, as their corners are what the polygon looks
    // for.
    for (KV_Polygon& each : mesh->m_polygons) each.buildBoundingBox(true);
    polygon->createVerticesInTJunctions(0.001, true);
    std::vector<Vector> corners = cornersOf(*polygon);
    // Two corners are new. The one at 0.5005 is taken for the one at 0.5, the one at 0.9985 is too
    // near the end at 1, and the last is 0.002 off the line.
    ASSERT_EQ(corners.size(), 6u);
    // The neighbour's corner is 0.0005 beside the side. The new one is put on the side itself, so
    // the area does not change.
    EXPECT_EQ(corners[1], Vector(0, 0, 0.25)); // exactly on the side
    EXPECT_EQ(corners[2], Vector(0, 0, 0.5));
    EXPECT_NEAR(polygon->calcArea(), area, 1e-12);
}

TEST_F(PolygonRingTest, FlipsAndFlipsBack) {
    KV_Polygon* polygon = mesh->addFace({{0, 0, 0}, {0, 0, 1}, {1, 0, 1}, {1, 0, 0}});
    const Ring ring = ringOf(*polygon);
    const int first = polygon->m_triangles[0].m_corners[0].vertex;
    polygon->flip(false);
    EXPECT_EQ(polygon->m_normal, Vector(0, -1, 0));
    EXPECT_EQ(polygon->getUVSpace(0).normal, Vector(0, -1, 0));
    // The ring is read backwards: its last edge, with the ends exchanged, becomes the first.
    EXPECT_EQ(ringOf(*polygon).front(), std::make_pair(ring.back().second, ring.back().first));
    // The triangles face with it: where it is seen, they run clockwise.
    const KV_Triangle& triangle = polygon->m_triangles[0];
    EXPECT_LT(((triangle.getVertexLocal(1) - triangle.getVertexLocal(0)) ^
               (triangle.getVertexLocal(2) - triangle.getVertexLocal(1)))
                  .y,
              0);
    polygon->flip(false);
    // The second flip restores not just the shape but also the edge with which the ring starts,
    // and below it the first corner of the first triangle.
    EXPECT_EQ(ringOf(*polygon), ring);
    EXPECT_EQ(polygon->m_triangles[0].m_corners[0].vertex, first);
    polygon->flip(true);
    EXPECT_TRUE(messages.empty());

    KV_Polygon* withHole = addRing({{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6}, {6, 4}});
    withHole->flipVertexOrder(); // the outline stays before the hole
    // Each loop is reversed by itself. Reversing the whole list would put the hole first.
    EXPECT_EQ(ringOf(*withHole), (Ring{{0, 3}, {3, 2}, {2, 1}, {1, 0}, {4, 6}, {6, 5}, {5, 4}}));
}

TEST_F(PolygonRingTest, CoplanarNeighbours) {
    const auto tile = [&](double x, double z, double height) {
        return mesh->addFace({{x, 0, z}, {x, 0, z + 1}, {x + 1, height, z + 1}, {x + 1, height, z}});
    };
    KV_Polygon* start = tile(0, 0, 0);
    KV_Polygon* next = tile(1, 0, 0);
    KV_Polygon* corner = tile(2, 1, 0); // touches the second at a corner alone
    KV_Polygon* slope = tile(1, 1, 0.01);
    KV_Polygon* away = tile(5, 5, 0);
    next->flip(true); // facing down, it is coplanar still
    for (KV_Polygon& each : mesh->m_polygons) each.buildBoundingBox(true);
    mesh->transform();
    // Each polygon compares itself with the others, so the bounds and world positions of all of
    // them must be ready before the first list is made.
    for (KV_Polygon& each : mesh->m_polygons) each.createSharedEdgeList();
    EXPECT_EQ(start->m_sharedEdgePolygons, std::vector<KV_Polygon*>{next});

    std::vector<KV_Polygon*> region = {start};
    start->createListOfCoplanarNeighbors(region, KV_EdgesAtVertices(*mesh));
    // The region grows from neighbour to neighbour. The third tile does not touch the start and
    // comes in through the second one, at a single corner. The slope shares a side with the second
    // but rises by 0.01.
    EXPECT_EQ(region, (std::vector<KV_Polygon*>{start, next, corner}));
    EXPECT_FALSE(std::count(region.begin(), region.end(), slope) ||
                 std::count(region.begin(), region.end(), away));

    // A wall holds the vertex from which its side rises; the next wall around a room holds the other one.
    mesh->addFace({{0, 0, 0}, {0, 0, 1}, {0, 3, 1}, {0, 3, 0}});
    std::vector<int> own;
    // The edges are collected anew, because the wall was added after the first collection.
    KV_Polygon::createListOfOnlyOwnVertices({start}, own, KV_EdgesAtVertices(*mesh));
    // The corner at (0, 0, 1) is missing because the wall's side rises from it. Those shared with
    // the neighbouring tile still count as own.
    EXPECT_EQ(own, (std::vector<int>{start->m_edges[0].index(0), start->m_edges[2].index(0),
                                     start->m_edges[3].index(0)}));
}

TEST_F(PolygonRingTest, DrawnCornersBecomeEdges) {
    // The points lie on a parabola, so no three are in line and no corner is redundant.
    for (int i = 0; i < 8; ++i) mesh->addVertex({1.0 * i, 0, 1.0 * i * i});
    KV_Polygon* polygon = mesh->addPolygon();
    for (int vertex : {3, 7, 5, 6}) polygon->addVertex(&mesh->m_vertices[vertex]);
    // This takes back the last corner drawn, vertex 6.
    EXPECT_TRUE(polygon->removeVertex());
    polygon->constructEdges();
    // The last edge leads back to the first corner, and the list of drawn corners is emptied once
    // the edges exist.
    EXPECT_EQ(ringOf(*polygon), (Ring{{3, 7}, {7, 5}, {5, 3}}));
    EXPECT_TRUE(polygon->m_vertices.empty());
    EXPECT_FALSE(mesh->addPolygon()->removeVertex());
}

} // namespace
