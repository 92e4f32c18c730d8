/*
 * Checks how polygons are cut into triangles or convex pieces, from plain squares and random
 * shapes to holes, touching sides, damaged input and results of the polygon clipper. Most tests
 * build a floor from rings of corners, call triangulize and compare the number of pieces, their
 * area and the messages that the fixture has collected. Others call triangulateRegion with bare
 * points and sides, or go through KV_2DPolygon, the flat form that also takes clipper contours and
 * turns them into mesh polygons again. A correct outline must leave the messages empty.
 */
#include "scenedoc/geometry/Polygon2D.h"
#include "scenedoc/geometry/tests/RandomPolygon.h"

#include <algorithm>

namespace {

class PolygonTriangulationTest : public MeshFixture {
protected:
    // In the plane of x and z, seen from above.
    KV_Polygon* addFloor(std::vector<std::vector<Vector>> rings) {
        // The edges are added directly, so the normal, the number of vertices and the number of
        // holes have to be set by hand. The first ring is the outline and the others are holes,
        // hence one less than there are rings.
        KV_Polygon* polygon = mesh->addPolygon();
        polygon->m_normal = polygon->m_worldNormal = {0, 1, 0};
        for (const std::vector<Vector>& ring : rings)
            for (std::size_t i = 0; i < ring.size(); ++i)
                polygon->addEdge(ring[i], ring[(i + 1) % ring.size()]);
        polygon->m_numVertices = static_cast<int>(polygon->m_edges.size());
        polygon->m_iUserValue = static_cast<int>(rings.size()) - 1;
        return polygon;
    }

    // The hole runs the other way round than the outline. The outline encloses 9 and the hole 1,
    // which leaves 8.
    const std::vector<Vector> outline = {{0, 0, 0}, {0, 0, 3}, {3, 0, 3}, {3, 0, 0}},
                              hole = {{1, 0, 1}, {2, 0, 1}, {2, 0, 2}, {1, 0, 2}};
};

TEST_F(PolygonTriangulationTest, SquareWithASquareHole) {
    KV_Polygon* polygon = addFloor({outline, hole});
    ASSERT_TRUE(polygon->triangulize(false));
    // Each hole costs two triangles more than a simple outline would: 8 corners - 2 + 2 = 8.
    EXPECT_EQ(polygon->m_triangles.size(), 8u);
    EXPECT_NEAR(polygon->calcArea(), 8, 1e-12);
    EXPECT_TRUE(messages.empty());

    // The same from convex pieces, whose union is taken by the clipper.
    polygon->m_ngons.assign(polygon->m_triangles.size(), {});
    for (std::size_t i = 0; i < polygon->m_ngons.size(); ++i)
        polygon->m_ngons[i].construct(polygon->m_triangles[i], true);
    KV_2DPolygon flat(polygon, 1e-5);
    ASSERT_EQ(flat.lassos().size(), 2u);
    EXPECT_EQ(flat.triangulate().size(), 3u * 8);
    // Each corner must lead back to a vertex of the mesh; a negative number would mean a point
    // that the clipper made up.
    for (int corner : flat.triangulate()) EXPECT_GE(flat.sourceVertex(corner), 0);
}

TEST_F(PolygonTriangulationTest, CoversRandomPolygonsExactlyOnce) {
    // A fixed seed, so a failure comes back in the same round.
    RandomPolygon random(1);
    for (int round = 0; round < 3000; ++round) {
        // A new mesh each round keeps the vertices of earlier polygons out of this one.
        KV_Mesh scratch(&document);
        // About one polygon in three gets a hole.
        KV_Polygon* polygon = random.add(scratch, random.integer(0, 2) == 0);
        const double area = ringArea(*polygon);
        for (bool convexify : {false, true}) {
            ASSERT_TRUE(polygon->triangulize(convexify));
            // The tolerance grows with the area, as the sizes range from 0.5 to 10.
            ASSERT_NEAR(polygon->calcArea(), area, 1e-9 * area) << round;
            for (const KV_Triangle& piece : polygon->m_triangles) {
                Vector middle;
                // The mean of the corners lies inside a convex piece, so it must also lie inside
                // the polygon. The area alone would not show a piece outside that makes up for a
                // gap elsewhere.
                for (int i = 0; i < piece.size(); ++i) middle += piece.getVertexLocal(i) / piece.size();
                ASSERT_TRUE(polygon->pointInPoly(middle, true)) << round;
                // Convex, and facing as the polygon does.
                for (int i = 0; i < piece.size(); ++i) {
                    const Vector &a = piece.getVertexLocal(i),
                                 &b = piece.getVertexLocal((i + 1) % piece.size()),
                                 &c = piece.getVertexLocal((i + 2) % piece.size());
                    // Three corners in a line give 0, which rounding may push slightly below,
                    // hence the small negative bound.
                    ASSERT_GT(((b - a) ^ (c - b)).dot(polygon->m_normal), -1e-7) << round;
                }
            }
            // Corners - 2 + 2 for each hole: an outline of 20 corners with a hole of 5 gives 25.
            // Joining triangles into convex pieces may only lower the number.
            const std::size_t triangles = polygon->m_edges.size() - 2 + 2 * polygon->m_iUserValue;
            if (convexify)
                ASSERT_LE(polygon->m_triangles.size(), triangles);
            else
                ASSERT_EQ(polygon->m_triangles.size(), triangles) << round;
        }
    }
    EXPECT_TRUE(messages.empty());
}

// As neighbours leave them there. The exporter refuses triangles without an area.
TEST_F(PolygonTriangulationTest, ACornerOnASideCutsNothingOff) {
    for (const double beside : {0.0, 1e-14, 1e-6}) {
        // The third corner lies on the line between its neighbours or a hair beside it. A cut
        // between those neighbours would leave it a triangle with next to no area, so the cut has
        // to go from the first corner to the third.
        const std::vector<M_Vector2d> points = {{0, 2.5}, {1, 0}, {0, -beside}, {-0.25, 0}};
        const std::vector<int> corners = triangulateRegion(points, {{0, 1}, {1, 2}, {2, 3}, {3, 0}});
        ASSERT_EQ(corners.size(), 6);
        // The two triangles start at 0 and 3. Negative means clockwise, and the bound keeps out
        // slivers: for a third corner at (0, 0) the areas are 1.25 and 0.3125.
        for (const std::size_t i : {0, 3})
            EXPECT_LT(orientation(points[corners[i]], points[corners[i + 1]], points[corners[i + 2]]), -0.1)
                << beside;
    }
}

// A wall as long as it gets, with hundreds of niches: the ways for large outlines.
TEST_F(PolygonTriangulationTest, ManyCorners) {
    // A strip 401 long and 5 high, with 400 niches of width 0.5 cut in from one side to changing
    // depths.
    std::vector<Vector> comb = {{0, 0, 0}, {0, 0, 5}};
    for (int i = 0; i < 400; ++i) {
        const double depth = 1 + i % 3;
        comb.insert(comb.end(), {{i + 0.5, 0, 5}, {i + 0.5, 0, depth}, {i + 1.0, 0, depth}, {i + 1.0, 0, 5}});
    }
    comb.insert(comb.end(), {{401, 0, 5}, {401, 0, 0}});
    KV_Polygon* polygon = addFloor({comb});
    const double area = ringArea(*polygon);
    ASSERT_TRUE(polygon->triangulize(true));
    EXPECT_NEAR(polygon->calcArea(), area, 1e-9);
    // The 1604 corners would give 1602 triangles, so this holds only if many of them are joined.
    EXPECT_LT(polygon->m_triangles.size(), 1000u);
    EXPECT_TRUE(KV_2DPolygon(polygon, 1e-5).checkSimplicity(true));
}

TEST_F(PolygonTriangulationTest, WrongOutlinesAreReported) {
    const double infinite = std::numeric_limits<double>::infinity();
    // Infinity is caught as a value, but 1e200 is an ordinary double whose square no longer fits,
    // the largest being about 1.8e308. Both must fail as cleanly as the wrong shapes.
    const std::vector<std::vector<Vector>> wrong[] = {
        {{{0, 0, 0}, {0, 0, 3}, {3, 0, 0}, {4, 0, 4}}},          // sides cross
        {outline, {{1, 0, 1}, {5, 0, 1}, {5, 0, 2}, {1, 0, 2}}}, // the hole leaves the outline
        {{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}},                     // a line
        {{{0, 0, 0}, {0, 0, 3}}},                                // too few corners
        {{{0, 0, 0}, {0, 0, 3}, {infinite, 0, 3}, {3, 0, 0}}},   // from a damaged file
        {{{0, 0, 0}, {0, 0, 3}, {1e200, 0, 3}, {3, 0, 0}}},
    };
    for (const auto& rings : wrong) {
        // Emptied for each case, so that exactly one message per polygon can be asked for.
        messages.clear();
        KV_Polygon* polygon = addFloor(rings);
        EXPECT_FALSE(polygon->triangulize(true));
        EXPECT_TRUE(polygon->m_triangles.empty());
        ASSERT_EQ(messages.size(), 1u);
        // The number is -1 because the polygon has not been given one yet.
        EXPECT_EQ(messages[0], "Triangulation error (poly -1); invalid geometry. Undo last change!");
    }
}

TEST_F(PolygonTriangulationTest, OpenOutlinesHaveNoInside) {
    const std::vector<M_Vector2d> points = {{0, 0}, {0, 3}, {3, 3}, {3, 0}, {5, -9}};
    // Here the chain of sides is open at points 3 and 4. In the next case the square is closed,
    // but a loose side hangs from its corner; that spoils the result as well.
    EXPECT_TRUE(triangulateRegion(points, {{0, 1}, {1, 2}, {2, 3}, {0, 4}}).empty());
    EXPECT_TRUE(triangulateRegion(points, {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 3}}).empty());
    // The same points with closed sides give two triangles. Point 4 belongs to no side and does no
    // harm.
    EXPECT_EQ(triangulateRegion(points, {{0, 1}, {1, 2}, {2, 3}, {3, 0}}).size(), 6u);
}

TEST_F(PolygonTriangulationTest, HolesLieWithinTheOutline) {
    // At 1 the small triangle lies within the square of side 3, at 5 it lies beside it and there
    // is no valid region.
    for (const double at : {1.0, 5.0}) {
        const std::vector<M_Vector2d> points = {{0, 0},  {0, 3},      {3, 3}, {3, 0},
                                                {at, 1}, {at + 1, 1}, {at, 2}};
        EXPECT_EQ(triangulateRegion(points, {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6}, {6, 4}}).empty(),
                  at == 5);
    }
}

TEST_F(PolygonTriangulationTest, TouchingSidesAreNoError) {
    // The triangular holes take 0.5 from 9, the square one behind the bridge takes 1, and the
    // spike encloses nothing.
    const struct {
        std::vector<std::vector<Vector>> rings;
        double area;
    } cases[] = {
        // A hole with a corner on a side of the outline, and a bit beyond it.
        {{outline, {{0, 0, 1}, {1, 0, 1}, {1, 0, 2}}}, 8.5},
        {{outline, {{-1e-7, 0, 1}, {1, 0, 1}, {1, 0, 2}}}, 8.5},
        // A hole that the outline reaches by a bridge, which it walks in both directions.
        {{{{0, 0, 0},
           {1, 0, 1},
           {2, 0, 1},
           {2, 0, 2},
           {1, 0, 2},
           {1, 0, 1},
           {0, 0, 0},
           {0, 0, 3},
           {3, 0, 3},
           {3, 0, 0}}},
         8},
        // A spike.
        {{{{0, 0, 0}, {0, 0, 3}, {3, 0, 3}, {3, 0, 5}, {3, 0, 3}, {3, 0, 0}}}, 9},
    };
    for (const auto& touching : cases) {
        KV_Polygon* polygon = addFloor(touching.rings);
        EXPECT_TRUE(polygon->triangulize(false));
        // The corner that sticks out by 1e-7 shifts the area by about 5e-8, well within the
        // tolerance.
        EXPECT_NEAR(polygon->calcArea(), touching.area, 1e-6);
        EXPECT_TRUE(polygon->triangulize(true));
        EXPECT_NEAR(polygon->calcArea(), touching.area, 1e-6);
    }
    EXPECT_TRUE(messages.empty());
}

TEST_F(PolygonTriangulationTest, TurnsOutlinesThatRunTheWrongWay) {
    // The corners in reverse order, while the normal still points up.
    KV_Polygon* polygon = addFloor({{outline.rbegin(), outline.rend()}});
    EXPECT_FALSE(KV_2DPolygon(polygon, 1e-5).isClockwise());
    EXPECT_TRUE(polygon->triangulize(true)); // silently while it has no number
    EXPECT_TRUE(messages.empty());
    // The polygon itself has been turned, not just a flat copy of it, so its ring now encloses a
    // positive area.
    EXPECT_TRUE(KV_2DPolygon(polygon, 1e-5).isClockwise());
    EXPECT_NEAR(ringArea(*polygon), 9, 1e-12);

    // With a number the turn is reported, yet it still counts as a success.
    polygon->m_index = 12;
    polygon->flipVertexOrder();
    EXPECT_TRUE(polygon->triangulize(true));
    EXPECT_EQ(messages, std::vector<std::string>{"Poly 12 was non-clockwise!"});
}

TEST_F(PolygonTriangulationTest, DrawingStaysSimple) {
    KV_Polygon* polygon = mesh->addPolygon();
    polygon->m_normal = {0, 1, 0};
    // Corners are added without edges, as the outline is not finished while it is being drawn.
    for (const Vector& corner : outline) polygon->addVertex(corner);
    const KV_2DPolygon flat(polygon, 1e-5);
    EXPECT_TRUE(flat.checkSimplicity(true));
    // Tries a next corner without adding it. The new side would start at the last corner, (3, 0,
    // 0), and meets no other here.
    EXPECT_TRUE(flat.checkIncompleteSimplicity({4, 0, -2}));
    EXPECT_FALSE(flat.checkIncompleteSimplicity({1, 0, 4})); // through the second side
    // The flat form was made before this corner and does not know it, so the check needs a new
    // one.
    polygon->addVertex(Vector(1, 0, 4));
    EXPECT_FALSE(KV_2DPolygon(polygon, 1e-5).checkSimplicity(false));
    // The mesh knows its vertices by number, not by their place in the drawing.
    EXPECT_EQ(flat.sourceVertex(0), polygon->m_vertices[0]->m_index);
}

TEST_F(PolygonTriangulationTest, OutlineWithAHoleComesBackFromTheClipper) {
    KV_Polygon* polygon = addFloor({outline});
    polygon->triangulize(true);
    // Reversed, the hole runs as an outline does and can stand as a polygon of its own.
    KV_Polygon* away = addFloor({{hole.rbegin(), hole.rend()}});
    for (bool reverse : {false, true}) {
        gpc_polygon a, b, difference;
        // Both polygons are flattened in the same space, and the result is lifted back through it.
        // With a space each, their coordinates could not be compared.
        const auto space = polygon->getSpace();
        polygon->create_gpc_polygon(&a, space);
        away->create_gpc_polygon(&b, space);
        gpc_polygon_clip(GPC_DIFF, &a, &b, &difference);
        KV_2DPolygon flat(polygon, 1e-5);
        flat.setSpace(space);
        flat.createFrom(&difference);
        const std::size_t vertices = mesh->m_vertices.size();
        const std::vector<KV_Polygon*> result = flat.outputPolygons(mesh, reverse, false);
        // The clipper allocates the contours, so each polygon has to be freed by hand once the
        // result has been read.
        for (gpc_polygon* one : {&a, &b, &difference}) gpc_free_polygon(one);

        // The hole must come back as a second lasso of the one polygon, not as a polygon of its
        // own.
        ASSERT_EQ(result.size(), 1u);
        EXPECT_EQ(result[0]->m_iUserValue, 1);
        EXPECT_EQ(result[0]->getLassos().size(), 2u);
        EXPECT_EQ(result[0]->m_normal, reverse ? Vector(0, -1, 0) : Vector(0, 1, 0));
        EXPECT_EQ(mesh->m_vertices.size(), vertices); // all corners were there
        EXPECT_TRUE(result[0]->triangulize(false));
        EXPECT_NEAR(result[0]->calcArea(), 8, 1e-12);
        EXPECT_TRUE(messages.empty());
    }
}

// An island in a hole has a hole of its own.
TEST_F(PolygonTriangulationTest, HolesGoToTheInnermostOutline) {
    const auto square = [](double from, double to) {
        return std::vector<gpc_vertex>{{from, from}, {to, from}, {to, to}, {from, to}, {from, to}};
    };
    gpc_polygon rings = {0, nullptr, nullptr};
    for (int i = 0; i < 4; ++i) {
        // Squares from 0 to 10, 1 to 9, 2 to 8 and 3 to 7, one inside the other. The odd ones are
        // added as holes.
        std::vector<gpc_vertex> ring = square(i, 10 - i);
        const gpc_vertex_list contour = {5, ring.data()}; // the last corner twice
        gpc_add_contour(&rings, &contour, i % 2);
    }
    // Has no edges; it lends its plane and normal, and the rings come from the clipper contours.
    KV_Polygon* polygon = addFloor({});
    KV_2DPolygon flat(polygon, 1e-5);
    flat.createFrom(&rings);
    gpc_free_polygon(&rings);
    const std::vector<KV_Polygon*> result = flat.outputPolygons(mesh, false, false);
    ASSERT_EQ(result.size(), 2u);
    double areas[2];
    for (int i = 0; i < 2; ++i) {
        // Four corners outside and four in the hole; the doubled corners are gone.
        EXPECT_EQ(result[i]->m_edges.size(), 8u);
        result[i]->triangulize(true);
        areas[i] = result[i]->calcArea();
    }
    // The order of the results is left open, hence the larger and the smaller area. The hole of 16
    // lies within both outlines but must be taken from the one of 36.
    EXPECT_NEAR(std::max(areas[0], areas[1]), 100 - 64, 1e-9);
    EXPECT_NEAR(std::min(areas[0], areas[1]), 36 - 16, 1e-9);
}

} // namespace
