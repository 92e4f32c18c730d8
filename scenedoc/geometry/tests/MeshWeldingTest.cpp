/*
 * Welds, mends and searches small meshes and compares the outcome with known corners or with a
 * slower, plainer way to the same answer. Welding groups vertices nearer than a tolerance, leaves
 * one vertex for each group, fits it to the planes of the faces around it and drops faces that
 * collapse. Where two meshes or two states of one mesh are compared, they are walked in parallel,
 * so these tests also rely on the order of polygons and edges staying the same. The random
 * generators have fixed seeds, which makes a failure repeatable.
 */
#include "scenedoc/geometry/VertexIndex.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

#include <limits>
#include <numbers>
#include <random>

using MeshWeldingTest = MeshFixture;

namespace {

// Triangles that share no vertex, as importers leave them.
void addLooseFace(KV_Mesh& mesh, const std::vector<Vector>& ring) {
    KV_Polygon* face = mesh.addPolygon();
    // Each call makes a new mesh vertex even if one lies there already, which is why six walls of
    // four corners give 24 vertices.
    for (const Vector& corner : ring) face->addVertex(corner);
    // The first three corners decide the normal, so they must not lie on one line.
    face->m_normal = face->m_referenceNormal = ((ring[1] - ring[0]) ^ (ring[2] - ring[1])).normalize();
    face->m_pointOnPlane = ring[0];
    face->triangulize(true);
}

} // namespace

TEST_F(MeshWeldingTest, ClosesARoomOfLooseWalls) {
    KV_Mesh* model = addMesh();
    addRoom(*model, {0, 0, 0}, {1, 2, 3});
    std::mt19937 random(4);
    // Two copies of a corner differ by at most 0.0002 on each axis, about 0.00035 in all, which is
    // below the weld tolerance of 0.0005.
    std::uniform_real_distribution<double> off(-0.0001, 0.0001);
    for (const KV_Polygon& polygon : model->m_polygons) {
        std::vector<Vector> ring = cornersOf(polygon);
        for (Vector& corner : ring) corner += Vector(off(random), off(random), off(random));
        addLooseFace(*mesh, ring);
    }
    ASSERT_EQ(mesh->m_vertices.size(), 24u);

    CString report;
    mesh->temporaryCreateWeldGroupsAndWeldVertices(0.0005, 0.0005, report);
    EXPECT_EQ(report,
              CString("Mesh fix (") + mesh->getName() + "); 24 original verts, 8 now, killed 0 polys");
    auto polygon = mesh->m_polygons.begin();
    for (const KV_Polygon& wanted : model->m_polygons) {
        // The comparison is exact: welding has to bring the shifted corners back to the whole
        // numbers of the model, not just near them.
        EXPECT_EQ(cornersOf(*polygon), cornersOf(wanted));
        EXPECT_EQ(polygon->m_normal, wanted.m_normal);
        ++polygon;
    }
    EXPECT_TRUE(mesh->connected(nullptr));
}

TEST_F(MeshWeldingTest, AnIndexFindsTheSameVertices) {
    KV_Mesh* plain = addMesh();
    std::mt19937 random(9);
    std::uniform_real_distribution<double> place(-0.1, 0.1);
    // This index lives through all rounds, while a second one is made in each round on a mesh that
    // already has vertices. Vertices added in the meantime must be found with both in place.
    const KV_VertexIndex outer(*mesh);
    for (int round = 0; round < 20; ++round) {
        const KV_VertexIndex inner(*mesh);
        for (int i = 0; i < 100; ++i) {
            const Vector position(place(random), place(random), place(random));
            const double tolerance = i % 10 ? 0.009 : 0.05; // farther than the index reaches
            // Adding without a check puts vertices close together, so that a later search may have
            // several candidates and both meshes must choose the same one.
            if (i % 7 == 0) {
                mesh->addVertex(position);
                plain->addVertex(position);
            }
            ASSERT_EQ(mesh->addVertexCheck(position, tolerance)->m_index,
                      plain->addVertexCheck(position, tolerance)->m_index);
        }
    }
    // If no position had met an earlier vertex, the 2000 positions would have left at least 2000
    // vertices. Fewer show that the searches did find some.
    EXPECT_LT(mesh->m_vertices.size(), 2000u);
}

// The groups are those of the plain rule: everything that hangs together by steps below the tolerance.
TEST_F(MeshWeldingTest, GroupsWhatHangsTogether) {
    constexpr double tolerance = 0.05;
    std::mt19937 random(5);
    std::uniform_real_distribution<double> place(0, 1), height(0, 0.1);
    for (int i = 0; i < 300; ++i) {
        const Vector corner(place(random), height(random), place(random));
        // The sides are 10 long, so no face collapses, and the corners form three clouds far from
        // each other, each with 300 points in a space of 1 by 0.1 by 1.
        addLooseFace(*mesh, {corner, corner + Vector(10, 0, 0), corner + Vector(0, 0, 10)});
    }
    std::vector<int> groupOf(mesh->m_vertices.size());
    int groups = 0;
    for (std::size_t i = 0; i < groupOf.size(); ++i) groupOf[i] = static_cast<int>(i);
    // Each vertex starts with its own number and takes over smaller ones from near vertices until
    // nothing changes. If 3 is near 8 and 8 near 12, all three end with 3, even when 3 and 12 are
    // farther apart than the tolerance.
    for (bool changed = true; changed;) {
        changed = false;
        for (const KV_Vertex& a : mesh->m_vertices)
            for (const KV_Vertex& b : mesh->m_vertices)
                if ((a.m_local - b.m_local).length() < tolerance && groupOf[a.m_index] < groupOf[b.m_index]) {
                    groupOf[b.m_index] = groupOf[a.m_index];
                    changed = true;
                }
    }
    // A group is named after its lowest vertex, so exactly one vertex in it still has its own
    // number.
    for (std::size_t i = 0; i < groupOf.size(); ++i) groups += groupOf[i] == static_cast<int>(i);
    // Of 900 vertices, these limits make sure that many have joined and that they have not all run
    // together.
    ASSERT_GT(groups, 10);
    ASSERT_LT(groups, 800);

    // Welding renumbers the vertices, so the groups are noted by corner beforehand. The order of
    // faces and edges is what connects both states.
    std::vector<int> groupOfCorner;
    for (const KV_Polygon& polygon : mesh->m_polygons)
        for (const KV_Edge& edge : polygon.m_edges) groupOfCorner.push_back(groupOf[edge.index(0)]);
    CString report;
    mesh->temporaryCreateWeldGroupsAndWeldVertices(tolerance, 0.0001, report);
    EXPECT_EQ(mesh->m_vertices.size(), static_cast<std::size_t>(groups));
    std::map<int, int> vertexOfGroup;
    auto group = groupOfCorner.begin();
    for (const KV_Polygon& polygon : mesh->m_polygons)
        for (const KV_Edge& edge : polygon.m_edges) {
            // The first corner of a group stores its vertex, and emplace leaves that entry alone
            // for later corners, which must then have the same one.
            const auto [known, isNew] = vertexOfGroup.emplace(*group++, edge.index(0));
            EXPECT_EQ(known->second, edge.index(0));
        }
}

TEST_F(MeshWeldingTest, ToleranceIsExclusiveAndThreeGroupsAreTooFew) {
    const auto weld = [&](KV_Mesh* of, double tolerance) {
        CString report;
        of->temporaryCreateWeldGroupsAndWeldVertices(tolerance, 0.0001, report);
        return report;
    };
    mesh->addFace({{0, 0, 0}, {0, 0, 1}, {1, 0, 0}});
    const std::string before = recordOf(*mesh);
    // A triangle makes just three groups. Welding then leaves the mesh as it is, and the empty
    // report is how the caller can tell.
    EXPECT_TRUE(weld(mesh, 0.001).IsEmpty());
    EXPECT_EQ(recordOf(*mesh), before);

    // Two squares a quarter apart.
    for (const auto& [tolerance, vertices] : {std::pair(0.25, 8u), std::pair(0.2501, 6u)}) {
        KV_Mesh* other = addMesh();
        other->addFace({{0, 0, 0}, {0, 0, 1}, {1, 0, 1}, {1, 0, 0}});
        other->addFace({{1.25, 0, 0}, {1.25, 0, 1}, {2, 0, 1}, {2, 0, 0}});
        EXPECT_FALSE(weld(other, tolerance).IsEmpty());
        // The distance is exactly 0.25, which a double holds without rounding. At that tolerance
        // nothing joins; slightly above it two pairs do, and 8 vertices become 6.
        EXPECT_EQ(other->m_vertices.size(), vertices);
    }
}

TEST_F(MeshWeldingTest, CollapsedFacesGo) {
    addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    mesh->addFace({{0, 0, 0}, {0, 0.001, 0}, {0, 0.001, 1}, {0, 0, 1}}); // a sliver along the floor's edge
    CString report;
    // The corners at height 0.001 join those below them. The sliver is left with two different
    // corners and goes, while the six faces of the room stay.
    mesh->temporaryCreateWeldGroupsAndWeldVertices(0.01, 0.0001, report);
    EXPECT_EQ(mesh->m_polygons.count(), 6);
    EXPECT_EQ(mesh->m_vertices.size(), 8u);
    EXPECT_NE(report.Find("killed 1 polys"), -1);
}

// Two parts of a wall meet at an angle that is small, but no rounding. One may be a narrow strip.
TEST_F(MeshWeldingTest, ATurnedWallStaysTurned) {
    const std::pair<double, double> widths[] = {{4, 4}, {4, 0.01}, {0.01, 4}};
    for (const double degrees : {0.7, 0.2})
        for (const auto& [first, second] : widths) {
            SCOPED_TRACE(testing::Message() << degrees << " degrees, " << first << " beside " << second);
            mesh = addMesh();
            // The second part leaves the line of the first by its width times the tangent of the
            // angle. At 0.2 degrees a strip of 0.01 does so by about 0.000035, far less than the
            // tolerance, and must still not be straightened.
            const double length = first + second,
                         end = 3 + second * std::tan(degrees * std::numbers::pi / 180);
            addHall(*mesh, {{0, 0, 0}, {0, 0, 3}, {first, 0, 3}, {length, 0, end}, {length, 0, 0}});
            std::vector<Vector> before;
            // Welding moves vertices in place, so their positions are copied first. They can be
            // compared by number afterwards because none has been joined.
            for (const KV_Vertex& vertex : mesh->m_vertices) before.push_back(vertex.m_local);

            constexpr double tolerance = 0.0005;
            CString report;
            mesh->temporaryCreateWeldGroupsAndWeldVertices(tolerance, tolerance, report);
            ASSERT_EQ(mesh->m_vertices.size(), before.size());
            for (std::size_t i = 0; i < before.size(); ++i)
                EXPECT_LT((mesh->m_vertices[i].m_local - before[i]).length(), tolerance);
            for (const KV_Polygon& wall : mesh->m_polygons)
                for (const Vector& corner : cornersOf(wall))
                    EXPECT_LT(wall.getPlane().distance(corner), 1e-9);
        }
}

// Also when they come close to the grid, on which such walls do not lie.
TEST_F(MeshWeldingTest, CornersStayOnWallsThatStandAskew) {
    std::mt19937 random(3);
    std::uniform_real_distribution<double> angle(15, 75);
    for (int i = 0; i < 200; ++i) {
        const double turn = angle(random) * std::numbers::pi / 180;
        // These are perpendicular unit vectors in the floor's plane. With turns from 15 to 75
        // degrees, no wall runs along an axis.
        const Vector u(std::cos(turn), 0, -std::sin(turn)), v(std::sin(turn), 0, std::cos(turn));
        mesh = addMesh();
        addHall(*mesh, {{}, v * 4, v * 4 + u * (1 + i % 8), u * (1 + i % 8)});
        CString report;
        mesh->temporaryCreateWeldGroupsAndWeldVertices(0.0005, 0.0005, report);
        for (const KV_Polygon& wall : mesh->m_polygons)
            for (const Vector& corner : cornersOf(wall)) ASSERT_LT(wall.getPlane().distance(corner), 1e-6);
    }
}

// Two walls at three degrees to each other, one a little beside the corner that they share, meet two
// millimetres from there.
TEST_F(MeshWeldingTest, ACornerWhosePlanesMeetNowhereStays) {
    const double angle = std::numbers::pi / 60;
    const Vector up(0, 1, 0), along(0, 0, 1), across(1, 0, 0), on(-std::sin(angle), 0, -std::cos(angle));
    mesh->addFace({{}, up, along + up, along});
    mesh->addFace({{}, along, along + across, across});
    mesh->addFace({{}, across, across + up, up});
    KV_Polygon* const next = mesh->addFace({{}, on, on + up, up});
    // This shifts the plane but not the corners. At three degrees, planes 0.0001 apart meet 0.0001
    // / sin(3°), or about 0.0019, away, which is well beyond the tolerance of 0.0005.
    next->m_pointOnPlane += next->m_normal * 0.0001;
    // The groups alone are made here, so that the position can be calculated for a vertex that
    // welding has not moved.
    mesh->createWeldGroups(0.0005);
    EXPECT_LT(mesh->calculateVertexPosition(mesh->m_vertices.front(), 0.0005).length(), 0.0002);
}

// One that runs on nearly level would be left behind, and bent.
TEST_F(MeshWeldingTest, AFloorGoesOntoTheGridWhereTheNextOneCanFollow) {
    constexpr double floor = 0.0006;
    // To reach height 0 in its own plane, the second face would have to move its near edge by 2.4,
    // about 0.049 or about 0.0024 along x. Only in the last case does the level face go down to 0.
    for (const auto& [end, wanted] : {std::pair(0.0016, floor), {0.05, floor}, {1, 0}}) {
        mesh = addMesh();
        KV_Polygon* const level = mesh->addFace({{0, floor, 0}, {0, floor, 1}, {4, floor, 1}, {4, floor, 0}});
        mesh->addFace({{4, floor, 0}, {4, floor, 1}, {8, end, 1}, {8, end, 0}});
        // This face touches no other, so no neighbour holds it back and it goes to 0 in each case.
        KV_Polygon* const far =
            mesh->addFace({{9, -floor, 0}, {9, -floor, 1}, {10, -floor, 1}, {10, -floor, 0}});
        CString report;
        mesh->temporaryCreateWeldGroupsAndWeldVertices(0.0005, 0.0005, report);
        EXPECT_NEAR(cornersOf(*level).front().y, wanted, 1e-9) << end;
        EXPECT_EQ(cornersOf(*far).front().y, 0);
        for (const KV_Polygon& polygon : mesh->m_polygons)
            for (const Vector& corner : cornersOf(polygon))
                EXPECT_LT(polygon.getPlane().distance(corner), 1e-9) << end;
    }
}

TEST_F(MeshWeldingTest, VertexOnAnEdgeIsHeldByThatFaceToo) {
    KV_Polygon* wall = mesh->addFace({{0, 0, 0}, {0, 1, 0}, {2, 1, 0}, {2, 0, 0}});
    KV_Polygon* floor = mesh->addFace({{1, 0, 0}, {1, 0, 1}, {2, 0, 1}, {2, 0, 0}});
    // The floor's first corner, (1, 0, 0), lies in the middle of the wall's lower side and is no
    // corner of the wall.
    const KV_Vertex& onEdge = mesh->m_vertices[floor->m_edges[0].index(0)];
    EXPECT_EQ(mesh->getNearbyPolygons(onEdge, 0.0001), std::vector{wall}); // before any groups
    mesh->createWeldGroups(0.0001);
    // With groups in place the answer also names the floor, whose own corner this is, and puts it
    // first.
    EXPECT_EQ(mesh->getNearbyPolygons(onEdge, 0.0001), (std::vector{floor, wall}));
}

TEST_F(MeshWeldingTest, ReworkBringsVerticesOntoTheirPlanes) {
    const auto faces = addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    // The plane alone is moved. The vertices follow when rework calculates them from the planes of
    // their faces.
    faces[0]->m_pointOnPlane.y = 0.25; // the floor has moved
    mesh->reworkVerticesWithoutWelding();
    for (const KV_Edge& edge : faces[0]->m_edges) {
        EXPECT_EQ(edge.getLocal(0).y, 0.25);
        // The mesh stands at the origin, so equal values show that the world positions were
        // brought up to date as well.
        EXPECT_EQ(edge.getWorld(0), edge.getLocal(0));
    }
    EXPECT_EQ(mesh->m_vertices.size(), 8u);
}

// Tiles that stand against each other in every way: the same corners as when each face looks for them by
// itself.
TEST_F(MeshWeldingTest, MendsTJunctions) {
    KV_Mesh* plain = addMesh();
    std::mt19937 random(6);
    for (KV_Mesh* tiles : {static_cast<KV_Mesh*>(mesh), plain}) {
        // Both meshes need the same tiles, so the generator starts again for each of them.
        random.seed(6);
        for (int row = 0; row < 12; ++row)
            for (double x = 0; x < 12;) {
                // Widths are quarters from 0.25 to 2, cut off at 12. Such sums are exact, so
                // corners of neighbouring rows either coincide or differ by at least a quarter.
                const double next = std::min(12.0, x + 0.25 * static_cast<double>(1 + random() % 8));
                // Rows 0, 3, 6 and 9 rise to 0.5 at their far side. The next row starts at height
                // 0, so no corners may be exchanged there.
                const double z = row, slope = row % 3 ? 0 : 0.5;
                tiles->addFace({{x, 0, z}, {x, slope, z + 1}, {next, slope, z + 1}, {next, 0, z}});
                x = next;
            }
    }
    mesh->createVerticesInTJunctions(0.001);
    // All bounds must be there before the first polygon looks for corners, because it goes through
    // its neighbours too.
    for (KV_Polygon& polygon : plain->m_polygons) polygon.buildBoundingBox(true);
    for (KV_Polygon& polygon : plain->m_polygons) polygon.createVerticesInTJunctions(0.001, true);

    std::size_t added = 0;
    auto wanted = plain->m_polygons.begin();
    for (const KV_Polygon& polygon : mesh->m_polygons) {
        EXPECT_EQ(cornersOf(polygon), cornersOf(*wanted));
        EXPECT_NEAR(polygon.calcArea(), wanted->calcArea(), 1e-9);
        // Each tile began with four sides, so what is above that was put in.
        added += polygon.m_edges.size() - 4;
        ++wanted;
    }
    EXPECT_GT(added, 50u);
    EXPECT_TRUE(messages.empty());
}

// Damaged files hold anything.
TEST_F(MeshWeldingTest, ACornerThatIsNowhereIsNoTrap) {
    addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    for (const double at :
         {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}) {
        // The second round works on the mesh that the first has left, and sets whichever vertex is
        // then the last.
        mesh->m_vertices.back().m_local.x = at;
        CString report;
        mesh->temporaryCreateWeldGroupsAndWeldVertices(0.0005, 0.0005, report);
        EXPECT_NE(report, CString());
    }
}

// Whatever corners of others come to it first.
TEST_F(MeshWeldingTest, AStripNarrowerThanTheToleranceGoesWithoutAWord) {
    constexpr double width = 0.0001;
    mesh->addFace({{0, 0, -1}, {0, 0, 0}, {1, 0, 0}, {1, 0, -1}});
    mesh->addFace({{1, 0, -1}, {1, 0, 0}, {2, 0, 0}, {2, 0, -1}});
    mesh->addFace({{0, 0, 0}, {0, 0, width}, {2, 0, width}, {2, 0, 0}});
    mesh->addFace({{0, 0, width}, {0, 0, 1}, {2, 0, 1}, {2, 0, width}});
    CString report;
    // The corner (1, 0, 0), where the first two faces meet, lies on a side of the strip and within
    // the tolerance of the last face's side. Mending comes first, so welding finds the strip with
    // more than its own four corners.
    mesh->createVerticesInTJunctions(0.0005);
    mesh->temporaryCreateWeldGroupsAndWeldVertices(0.0005, 0.0005, report);
    mesh->triangulizeAll(false);
    EXPECT_TRUE(messages.empty()) << messages.front();
    ASSERT_EQ(mesh->m_polygons.count(), 3);
    // The strip is gone, and the last face has taken the corner at x = 1 in addition to its four.
    EXPECT_EQ(mesh->m_polygons.back().m_edges.size(), 5u);
}
