/*
 * Checks how planes are snapped, sorted into groups and moved or turned together with the faces
 * that touch them. The first tests call the static helpers; later ones build a room or hall, move
 * one face along its normal or turn it about a line, and compare areas, bounds or corners with
 * expected numbers. Faces of such rooms look inwards, so a negative distance makes the room
 * larger. Where a move is refused, the record of the mesh has to be the same before and after.
 */
#include "scenedoc/geometry/tests/MeshFixture.h"

#include <numbers>
#include <random>

using MeshPlanesTest = MeshFixture;

TEST(MeshPlaneSnapping, BringsPlanesOntoAxesAndGrid) {
    struct Case {
        Vector normal, point, snappedNormal, snappedPoint;
    };
    // Axis and grid have separate limits: 2.0124 is 0.0001 from the grid value 2.0125 and goes
    // there, 2.0110 is 0.0015 away and stays. A point's coordinate becomes 0 where the snapped
    // normal has a 0, because the plane does not depend on it.
    for (const Case& is : {
             Case{{0.999995, 0.00316, 0}, {2.0124, 5, 6}, {1, 0, 0}, {2.0125, 0, 0}},
             Case{{0, -0.999995, 0.00316}, {1, 2.0110, 3}, {0, -1, 0}, {0, 2.0110, 0}},
             Case{{0.99995, 0.01, 0.000001}, {1.0004, 7.0051, 3}, {0.99995, 0.01, 0}, {1, 7.0051, 0}},
             Case{{0.6, 0.8, 0}, {1, 1, 1}, {0.6, 0.8, 0}, {1, 1, 0}},
         }) {
        Vector normal = is.normal, point = is.point;
        s_snapPlane(normal, point);
        EXPECT_EQ(normal, is.snappedNormal);
        EXPECT_LT((point - is.snappedPoint).length(), 1e-12);
    }
    Vector v(1.000004, 1.0001, -0.02499999);
    s_snapVector(v, 0.0125, 0.00001);
    EXPECT_EQ(v, Vector(1, 1.0001, -0.025));
}

TEST_F(MeshPlanesTest, FloorsMatchWithinTheTolerance) {
    const auto groupsOf = [&](double apart, bool turned) {
        KV_Mesh* floors = addMesh();
        floors->addFace({{0, 0, 0}, {0, 0, 1}, {1, 0, 1}, {1, 0, 0}});
        std::vector<Vector> second = {{5, apart, 0}, {5, apart, 1}, {6, apart, 1}, {6, apart, 0}};
        if (turned) std::reverse(second.begin(), second.end());
        KV_Polygon* last = floors->addFace(second);
        KV_Mesh::PlaneGroups groups;
        KV_Mesh::PolygonPlanes polygons;
        KV_Mesh::s_matchPlanes(floors, 0.0001, groups, polygons);
        // The flag beside the group's index tells that the polygon faces against its group. The
        // plane kept in the group is then turned round, so that planes of both directions can be
        // averaged.
        EXPECT_EQ(polygons.at(last).second, turned);
        if (turned) {
            EXPECT_EQ(groups[0][1].normal, groups[0][0].normal);
        }
        std::vector<Plane> finals;
        KV_Mesh::s_createFinalPlanes(groups, finals);
        EXPECT_EQ(finals[0].normal, floors->m_polygons.front().m_normal);
        EXPECT_NEAR(finals[0].origin.y, groups.size() == 1 ? apart / 2 : 0, 1e-12);
        return groups.size();
    };
    EXPECT_EQ(groupsOf(0.00005, false), 1u);
    EXPECT_EQ(groupsOf(0.00005, true), 1u);
    EXPECT_EQ(groupsOf(0.005, false), 2u);
}

TEST_F(MeshPlanesTest, MatchesLikeAWalkThroughAllGroups) {
    std::mt19937 random(7);
    std::uniform_real_distribution<double> tilt(-0.02, 0.02), place(-1, 1);
    constexpr double tolerance = 0.02;
    for (int i = 0; i < 800; ++i) {
        KV_Polygon* polygon = mesh->addPolygon();
        // The remainders by 3 and by 2 run through all six axis directions. A tilt of up to 0.02
        // per component straddles the limit of pi / 180, about 0.01745, so polygons of one
        // direction can match or miss.
        polygon->m_normal = Vector(i % 3 == 0, i % 3 == 1, i % 3 == 2) * (i % 2 ? 1 : -1);
        polygon->m_normal =
            (polygon->m_normal + Vector(tilt(random), tilt(random), tilt(random))).normalize();
        polygon->m_pointOnPlane = {place(random), place(random), place(random)};
    }
    KV_Mesh::PlaneGroups groups;
    KV_Mesh::PolygonPlanes polygons;
    KV_Mesh::s_matchPlanes(mesh, tolerance, groups, polygons);

    // The slow but plain way to the same answer: a polygon is held against the first plane of the
    // groups in order of creation, and the first match wins. s_matchPlanes has to give the same
    // index, not just some group within the tolerance.
    std::vector<Plane> references;
    for (KV_Polygon& polygon : mesh->m_polygons) {
        Vector normal = polygon.m_normal, unused;
        s_snapPlane(normal, unused);
        const Plane plane(normal, polygon.m_pointOnPlane);
        std::size_t group = 0;
        while (group < references.size() &&
               !s_planesMatch(references[group], plane, std::numbers::pi / 180, tolerance))
            ++group;
        if (group == references.size()) references.push_back(plane);
        EXPECT_EQ(polygons.at(&polygon).first, static_cast<int>(group));
    }
    EXPECT_EQ(groups.size(), references.size());
    // Fewer than 700 groups for 800 polygons means that over 100 joined an earlier group;
    // otherwise the comparison would prove little.
    EXPECT_LT(groups.size(), 700u);
}

TEST_F(MeshPlanesTest, WallsFollowTheFloor) {
    const auto faces = addRoom(*mesh, {0, 0, 0}, {2, 2, 2});
    mesh->transform();
    ASSERT_TRUE(mesh->movePolygonPlaneWorker(faces[0], 0.5, 0.5, false, {}, {}));
    EXPECT_EQ(mesh->getObjectBBoxMin(), Vector(0, 0.5, 0));
    EXPECT_EQ(mesh->getObjectBBoxMax(), Vector(2, 2, 2));
    EXPECT_NEAR(faces[2]->calcArea(), 3, 1e-9);
    EXPECT_TRUE(mesh->connected(nullptr));

    ASSERT_TRUE(mesh->movePolygonPlaneWorker(faces[0], -1.5, 0.5, false, {}, {}));
    EXPECT_NEAR(faces[2]->calcArea(), 6, 1e-9);
}

TEST_F(MeshPlanesTest, FloorOfTilesMovesAsOne) {
    for (const int count : {2, 5}) { // on a side
        mesh = addMesh();
        const auto faces = addRoom(*mesh, {0, 0, 0}, {5, 2, 5});
        mesh->deletePolygon(faces[0]);
        const double size = 5.0 / count;
        KV_Polygon* tile = nullptr;
        for (int i = 0; i < count * count; ++i) {
            // The division is between integers and picks the row: with 2 tiles on a side, i = 3
            // gives 3 / 2 = 1 and 3 % 2 = 1, so x and z are both 2.5.
            const double x = i / count * size, z = i % count * size;
            tile = mesh->addFace({{x, 0, z}, {x, 0, z + size}, {x + size, 0, z + size}, {x + size, 0, z}});
        }
        // The walls have no corners to move yet.
        EXPECT_FALSE(mesh->movePolygonPlaneWorker(tile, 0.5, 0.5, false, {}, {}));
        CString report;
        // Tile corners must first become vertices in the lower sides of the walls, and only then
        // can welding join them to those of the tiles. After that the tiles and the walls hang
        // together and the same move succeeds.
        mesh->createVerticesInTJunctions(0.0005);
        mesh->temporaryCreateWeldGroupsAndWeldVertices(0.0005, 0.0005, report);
        ASSERT_TRUE(mesh->movePolygonPlaneWorker(tile, 0.5, 0.5, false, {}, {}));
        EXPECT_EQ(mesh->getObjectBBoxMin().y, 0.5);
        for (const KV_Polygon& polygon : mesh->m_polygons)
            for (const KV_Edge& edge : polygon.m_edges)
                EXPECT_LT(polygon.getPlane().distance(edge.getLocal(0)), 1e-9);
    }
}

TEST_F(MeshPlanesTest, FloorTurnsAboutItsEdge) {
    const auto faces = addRoom(*mesh, {0, 0, 0}, {2, 2, 2});
    mesh->transform();
    const float angle = std::numbers::pi_v<float> / 12;
    // About the edge along x at z = 0.
    ASSERT_TRUE(mesh->rotatePolygonPlane(faces[0], {0, 0, 0}, {2, 0, 0}, -angle, 0.0125));
    for (const KV_Edge& edge : faces[0]->m_edges) {
        const Vector corner = edge.getLocal(0);
        EXPECT_NEAR(corner.y, corner.z * std::tan(angle), 1e-6);
        EXPECT_LT(faces[0]->getPlane().distance(corner), 1e-6);
    }
    EXPECT_EQ(faces[0]->getUVSpace(0).normal, faces[0]->getUVSpace(0).basis[2]);
    EXPECT_GT(faces[0]->getUVSpace(0).normal.dot(faces[0]->m_normal), 0.999999);
}

TEST_F(MeshPlanesTest, SidesOfATriangleMoveAndTurn) { // as the slope of a ramp does
    addHall(*mesh, {{0, 0, 0}, {0, 0, 4}, {4, 0, 0}});
    KV_Polygon *const slope = &mesh->m_polygons[1], *const end = &mesh->m_polygons[3];
    // Seen from above, the slope is the line x + z = 4. Moved out by the root of 2 it becomes x +
    // z = 6, so both legs of the end triangle are 6 long.
    ASSERT_TRUE(mesh->movePolygonPlaneWorker(slope, -std::numbers::sqrt2, 0.25, false, {}, {}));
    EXPECT_NEAR(end->calcArea(), 6 * 6 / 2.0, 1e-9);
    // Turned about the upright line at z = 6. The slope stood at 45 degrees; tan(45 degrees +
    // atan(1/3)) = 2, so it now meets the x axis at 3.
    ASSERT_TRUE(mesh->rotatePolygonPlane(slope, {0, 0, 6}, {0, 3, 6}, std::atan(1.0 / 3), 0.25));
    EXPECT_NEAR(end->calcArea(), 6 * 3 / 2.0, 1e-5);
}

TEST_F(MeshPlanesTest, AFaceAloneKeepsItsShape) {
    KV_Polygon* const pane = mesh->addFace({{0, 0, 0}, {0, 0, 2}, {2, 0, 2}, {2, 0, 0}});
    for (int step = 0; step < 6; ++step) // until it stands upright
        ASSERT_TRUE(
            mesh->rotatePolygonPlane(pane, {0, 0, 0}, {2, 0, 0}, std::numbers::pi_v<float> / 12, 0.25));
    ASSERT_TRUE(mesh->movePolygonPlaneWorker(pane, 0.25, 0.25, false, {}, {}));
    EXPECT_NEAR(pane->calcArea(), 4, 1e-5);
    for (const KV_Edge& edge : pane->m_edges) EXPECT_NEAR(edge.getLocal(0).z, 0.25 * pane->m_normal.z, 1e-5);
}

TEST_F(MeshPlanesTest, RefusedMovesLeaveEveryByte) {
    const auto faces = addRoom(*mesh, {0.1, 0.2, 0.3}, {2.1, 2.2, 2.3});
    mesh->transform();
    const std::string before = recordOf(*mesh);
    // Through the ceiling, and to less than a step below it.
    EXPECT_FALSE(mesh->movePolygonPlaneWorker(faces[0], 3, 0.5, false, {}, {}));
    // The room is 2 high, so 0.3 would remain, less than the step of 0.5.
    EXPECT_FALSE(mesh->movePolygonPlaneWorker(faces[0], 1.7, 0.5, false, {}, {}));
    EXPECT_EQ(mesh->getObstacle(), KV_Mesh::Obstacle::ShortEdge);
    EXPECT_FALSE(mesh->rotatePolygonPlane(faces[0], {0.1, 0.2, 0.3}, {2.1, 0.2, 0.3}, -1.0, 0.5));
    EXPECT_EQ(recordOf(*mesh), before);

    faces[2]->m_pExitDestination = faces[2];
    EXPECT_FALSE(mesh->movePolygonPlaneWorker(faces[0], 0.5, 0.5, false, {}, {})); // next to an exit
    EXPECT_EQ(mesh->getObstacle(), KV_Mesh::Obstacle::Portal);
    faces[2]->m_pExitDestination = nullptr;
    EXPECT_EQ(recordOf(*mesh), before);

    // A shelf between floor and ceiling is in the way of the edges of the pillar that stands below it.
    KV_Mesh* other = addMesh();
    const auto pillar = addRoom(*other, {0.5, 0, 0.5}, {1, 1, 1});
    other->addFace({{0, 1.5, 0}, {0, 1.5, 2}, {2, 1.5, 2}, {2, 1.5, 0}});
    const std::string below = recordOf(*other);
    // The pillar's top looks down, so -1 lifts it from 1 to 2, past the shelf at 1.5, while the
    // -0.25 tried afterwards stops at 1.25.
    EXPECT_FALSE(other->movePolygonPlaneWorker(pillar[1], -1, 0.1, false, {}, {}));
    EXPECT_EQ(other->getObstacle(), KV_Mesh::Obstacle::Polygon);
    EXPECT_EQ(recordOf(*other), below);
    EXPECT_TRUE(other->movePolygonPlaneWorker(pillar[1], -0.25, 0.1, false, {}, {}));
}

TEST_F(MeshPlanesTest, CornersAlongASideOfTheWallMoveWithIt) {
    KV_Polygon* wall = addRoom(*mesh, {0, 0, 0}, {2, 2, 2})[2];
    KV_Polygon* floor = &mesh->m_polygons.front();
    mesh->deletePolygon(floor);
    floor = mesh->addFace({{0, 0, 1}, {0, 0, 2}, {2, 0, 2}, {2, 0, 0}, {0, 0, 0}});
    ASSERT_TRUE(mesh->movePolygonPlaneWorker(wall, 0.5, 0.25, false, {}, {}));
    EXPECT_EQ(cornersOf(*floor)[0], Vector(0.5, 0, 1));
    EXPECT_NEAR(floor->calcArea(), 3, 1e-12);
}

// Walls that were cut twice, so that a corner of one part lies within a side of another.
class CutWallTest : public MeshPlanesTest {
protected:
    // Splits the wall by a plane that holds its normal and the line between the two places, then
    // deletes it, so the pointer passed in is dead afterwards. Which part comes first depends on
    // the direction of the line: swapping from and to swaps the pair.
    std::pair<KV_Polygon*, KV_Polygon*> cut(KV_Polygon* wall, const Vector& from, const Vector& to) {
        std::vector<KV_Polygon*> front, back;
        wall->split({(wall->m_normal ^ (to - from)).normalize(), from}, mesh, &front, &back, true);
        mesh->deletePolygon(wall);
        return {front.front(), back.front()};
    }
    // The limit of 0.9 allows about 25 degrees, so a wall tilted by atan(1/3), about 18 degrees,
    // still counts.
    double areaTowards(const Vector& normal) {
        double area = 0;
        for (const KV_Polygon& polygon : mesh->m_polygons)
            if (polygon.m_normal.dot(normal) > 0.9) area += polygon.calcArea();
        return area;
    }
};

TEST_F(CutWallTest, CornersStayWithinTheirSideWhereANeighbourLeans) {
    for (const bool turns : {false, true}) {
        mesh = addMesh();
        addHall(*mesh, {{0, 0, 0}, {-3, 0, 3}, {4, 0, 3}, {4, 0, 0}});
        const auto [above, below] = cut(&mesh->m_polygons[3], {0, 0, 0}, {4, 3, 0});
        // Ends at (2, 1.5, 0), halfway up the sloping cut, so corners of the two upper parts lie
        // within one side of the lower part.
        cut(above, {0, 1.5, 0}, {2, 1.5, 0});
        const double angle = std::atan(1.0 / 3); // about the edge at the floor
        ASSERT_TRUE(turns ? mesh->rotatePolygonPlane(below, {0, 0, 0}, {4, 0, 0}, angle, 0.25)
                          : mesh->movePolygonPlaneWorker(below, 0.5, 0.25, false, {}, {}));
        // The neighbour leans by 45 degrees, so at z = 0.5 the wall is 4.5 wide and 3 high. Turned
        // instead, its top reaches z = 1 and is 5 wide against 4 at the floor, and its slant
        // height is hypot(3, 1).
        EXPECT_NEAR(areaTowards({0, 0, 1}), turns ? (4 + 5) / 2.0 * std::hypot(3, 1) : 4.5 * 3, 1e-6);
    }
}

// Two cuts of a neighbour end in one place, which can follow only one of them. On both of them others end.
TEST_F(CutWallTest, CornersStayWithinTheSidesOfANeighbour) {
    addHall(*mesh, {{0, 0, 0}, {0, 0, 4}, {4, 0, 4}, {4, 0, 0}});
    KV_Polygon *const side = &mesh->m_polygons[0], *const end = &mesh->m_polygons[1];
    KV_Polygon* const away = cut(end, {0, 0, 4}, {4, 3, 4}).first; // from that neighbour
    // Both cuts end at (0, 1.5, 4). Carried straight on to z = 5 they would arrive at heights
    // 1.625 and 1.25, so one shared corner cannot lie on both.
    const auto [below, above] = cut(side, {0, 1, 0}, {0, 1.5, 4});
    const auto [middle, top] = cut(above, {0, 2.5, 0}, {0, 1.5, 4});
    for (KV_Polygon* part : {below, top}) cut(part, {0, 0, 2}, {0, 3, 2});
    ASSERT_TRUE(mesh->movePolygonPlaneWorker(away, -1, 0.25, false, {}, {}));
    EXPECT_NEAR(areaTowards({1, 0, 0}), 5 * 3, 1e-9);
}

TEST_F(MeshPlanesTest, MovesThatBreakTheShapeOfANeighbourAreRefused) {
    // The slanted wall would come out through the ceiling with one end.
    KV_Polygon* outline = mesh->addPolygon();
    outline->m_normal = outline->m_referenceNormal = {0, 0, 1};
    outline->editUVSpace(0) = {{{1, 0, 0}, {0, -1, 0}, {0, 0, 1}}, {}};
    for (const Vector& corner : {Vector(-0.5, -2.5, 0),
                                 {-0.5, 0.768, 0},
                                 {-1.5, 0.5, 0},
                                 {-1.5, 1.5, 0},
                                 {1.5, 1.5, 0},
                                 {1.5, 0.5, 0},
                                 {0.5, 0.5, 0},
                                 {0.5, -2.5, 0}})
        outline->addVertex(corner);
    mesh->loftPolygon(outline, 0.5);
    mesh->handleOwnHierarchy();
    const auto slanted = std::find_if(mesh->m_polygons.begin(), mesh->m_polygons.end(), [](const auto& wall) {
        return std::abs(wall.m_normal.x) > 0.1 && std::abs(wall.m_normal.y) > 0.1;
    });
    ASSERT_NE(slanted, mesh->m_polygons.end());
    const std::string record = recordOf(*mesh);
    // A move of 0.75 along the normal lifts the wall by about 0.776: its ends go from 0.5 to 1.276
    // and from 0.768 to 1.544, above the ceiling at 1.5. The move of 0.25 below lifts them by just
    // 0.259.
    EXPECT_FALSE(mesh->movePolygonPlaneWorker(&*slanted, 0.75, 0.25, false, {}, {}));
    EXPECT_EQ(recordOf(*mesh), record);
    EXPECT_TRUE(mesh->movePolygonPlaneWorker(&*slanted, 0.25, 0.25, false, {}, {}));
    EXPECT_TRUE(messages.empty());
}
