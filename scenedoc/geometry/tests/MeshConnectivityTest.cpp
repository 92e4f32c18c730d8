/*
 * Checks which faces of a mesh hang together across their edges, and what becomes of a mesh that
 * falls apart. The search starts at one face and sorts the polygons into those it reached and the
 * rest; separate then takes the same start and both lists to build the new meshes, so it has to
 * follow a search on the unchanged mesh. Exits matter twice: they can bar the way between faces,
 * and their partners must point to the new polygons afterwards.
 */
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

using MeshConnectivityTest = MeshFixture;
using Intervals = std::vector<M_Interval2Template<double>>;

TEST(MeshIntervals, TakeAwayStretches) {
    struct Case {
        Intervals from;
        M_Interval2Template<double> away;
        Intervals rest;
    };
    // Intervals that merely touch are left whole, and no piece of length zero remains: taking
    // (0.5, 1) from (0, 1) leaves (0, 0.5) alone, without an empty piece at 1.
    for (const Case& is : {
             Case{{{0, 10}}, {2, 3}, {{0, 2}, {3, 10}}},
             Case{{{0, 1}, {2, 5}}, {-1, 4}, {{4, 5}}},
             Case{{{0, 10}}, {0, 10}, {}},
             Case{{{0, 1}}, {1, 2}, {{0, 1}}},
             Case{{{0, 1}}, {0.5, 1}, {{0, 0.5}}},
             Case{{{0, 1}, {4, 5}}, {2, 3}, {{0, 1}, {4, 5}}},
         }) {
        Intervals intervals = is.from;
        s_subtractInterval(intervals, is.away);
        EXPECT_EQ(intervals, is.rest);
    }
}

TEST_F(MeshConnectivityTest, FindsLooseAndFloatingFaces) {
    const auto faces = addRoom(*mesh, {0, 0, 0}, {2, 2, 2});
    EXPECT_TRUE(mesh->connected(nullptr));
    mesh->deletePolygon(faces[0]);
    std::set<KV_Polygon*> loose;
    EXPECT_FALSE(mesh->connected(&loose));
    EXPECT_EQ(loose, std::set(faces.begin() + 2, faces.end())); // the walls around the hole

    KV_Polygon* stray = mesh->addFace({{5, 0, 0}, {5, 0, 1}, {6, 0, 1}});
    loose.insert(stray);
    EXPECT_EQ(mesh->deleteFloatingFaces({}), 0);
    // Being in the set is not enough to be deleted. The four walls around the hole are in it too,
    // but still hang on other faces; the stray triangle has no neighbour at all.
    EXPECT_EQ(mesh->deleteFloatingFaces(loose), 1);
    EXPECT_EQ(mesh->m_polygons.count(), 5);
}

TEST_F(MeshConnectivityTest, SeparatesWhatHangsTogetherNoMore) {
    const auto left = addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    std::vector<KV_Polygon*> reached, rest;
    for (KV_Polygon* start : left) {
        // The caller empties the list of reached polygons before it starts another search.
        reached.clear();
        EXPECT_FALSE(mesh->separated(start, reached, rest));
        EXPECT_TRUE(rest.empty());
    }

    const auto right = addRoom(*mesh, {3, 0, 0}, {4, 1, 1});
    auto* group = mesh->addNew<KV_LevelEntityPolygonGroup>(KV_TYPE_POLYGON_GROUP, "");
    group->addPolygon(right[1]);
    // An exit to another room, and one between the two halves.
    KV_Mesh* next = addMesh();
    const auto beyond = addRoom(*next, {0, 0, 1}, {1, 1, 2});
    // Exit links are set on both sides by hand. The pair between the halves joins walls at x = 1
    // and x = 3, and such a link does not count as hanging together: the search below still ends
    // at the left room.
    left[5]->m_pExitDestination = beyond[4];
    beyond[4]->m_pExitDestination = left[5];
    left[3]->m_pExitDestination = right[2];
    right[2]->m_pExitDestination = left[3];

    reached.clear();
    ASSERT_TRUE(mesh->separated(left[0], reached, rest));
    EXPECT_EQ(reached.front(), left[0]);
    EXPECT_EQ(std::set(reached.begin(), reached.end()), std::set(left.begin(), left.end()));
    EXPECT_EQ(rest, right);

    // The polygons keep their order within each part, so right[1] and right[2] are found again as
    // numbers 1 and 2 of the second mesh. Its position becomes the middle of its box, from (3, 0,
    // 0) to (4, 1, 1), and the group goes only to the part that has its polygon.
    const auto [first, second] = mesh->separate(left[0], reached, rest, 0.5);
    ASSERT_TRUE(first && second);
    EXPECT_EQ(first->m_polygons.count(), 6);
    EXPECT_EQ(second->getPosition(), Vector(3.5, 0.5, 0.5));
    EXPECT_EQ(second->getBBoxMin(), Vector(3, 0, 0));
    EXPECT_TRUE(first->m_polygonGroups.empty());
    ASSERT_EQ(second->m_polygonGroups.size(), 1u);
    EXPECT_EQ((*second->m_polygonGroups.begin())->getSet(), std::set{&second->m_polygons[1]});
    EXPECT_EQ(beyond[4]->getExitDestinationMesh(), first);
    KV_Polygon& exit = second->m_polygons[2];
    EXPECT_EQ(exit.getExitDestinationMesh(), first);
    EXPECT_EQ(exit.m_pExitDestination->m_pExitDestination, &exit);
}

TEST_F(MeshConnectivityTest, DynamicMeshGivesAwayThePartOfTheStart) {
    addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    const auto right = addRoom(*mesh, {3, 0, 0}, {4, 1, 1});
    mesh->makeDynamic(false);
    std::vector<KV_Polygon*> reached, rest;
    ASSERT_TRUE(mesh->separated(right[0], reached, rest));
    // A dynamic mesh keeps all 12 faces itself. Only the part with the start face becomes a new
    // mesh, and the second result is null, which callers have to expect.
    const auto [part, none] = mesh->separate(right[0], reached, rest, 0.5);
    EXPECT_EQ(none, nullptr);
    EXPECT_EQ(part->getBBoxMin(), Vector(3, 0, 0));
    EXPECT_EQ(mesh->m_polygons.count(), 12);
}

TEST_F(MeshConnectivityTest, ExitsBarTheWay) {
    // Two floors side by side, with an exit standing on the line between them.
    KV_Polygon* left = mesh->addFace({{0, 0, 0}, {0, 0, 2}, {1, 0, 2}, {1, 0, 0}});
    KV_Polygon* right = mesh->addFace({{1, 0, 0}, {1, 0, 2}, {2, 0, 2}, {2, 0, 0}});
    // The common edge of the floors is 2 long. An exit that covers it up to 1.9985 leaves a gap of
    // 0.0015, which is enough to pass; one that covers all of it closes the way.
    for (const auto& [end, open] : {std::pair(1.9985, true), std::pair(2.0, false)}) {
        KV_Polygon* exit = mesh->addFace({{1, 0, 0}, {1, 0, end}, {1, 1, end}, {1, 1, 0}});
        // Any destination makes the polygon an exit, so it may lead to itself here.
        exit->m_pExitDestination = exit;
        EXPECT_EQ(mesh->edgesAreJumpable(&left->m_edges[2], &right->m_edges[0]), open) << end;
        std::vector<KV_Polygon*> reached, rest;
        mesh->separated(left, reached, rest);
        EXPECT_EQ(std::count(reached.begin(), reached.end(), right), open);
        exit->m_pExitDestination = nullptr;
        mesh->deletePolygon(exit);
    }
}

TEST_F(MeshConnectivityTest, OutlineMustLieOnTheWalls) {
    const auto faces = addRoom(*mesh, {0, 0, 0}, {2, 2, 2});
    std::vector<KV_Polygon*> touched;
    // The outline stands at x = 1 and its four sides run along the floor, the ceiling and the two
    // walls across z, so the walls at x = 0 and x = 2 are not touched. Reaching 0.002 beyond a
    // wall already counts as hanging.
    EXPECT_FALSE(mesh->exitHangs({{1, 0, 0}, {1, 0, 2}, {1, 2, 2}, {1, 2, 0}}, touched));
    EXPECT_EQ(std::set(touched.begin(), touched.end()), (std::set{faces[0], faces[1], faces[4], faces[5]}));
    EXPECT_TRUE(mesh->exitHangs({{1, 0, 0}, {1, 0, 2.002}, {1, 2, 2.002}, {1, 2, 0}}, touched));
}
