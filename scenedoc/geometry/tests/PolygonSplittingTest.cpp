/*
 * Cuts polygons with planes, joins them again and checks that areas, shared corners and lightmaps
 * come through, or that a join is refused with the right message. A split adds its pieces to the
 * given mesh and lists them by side, and the original stays until the caller deletes it. A join
 * likewise fills a new polygon and leaves its two sources in place. Several tests need that,
 * because they compare the pieces with the original or join the same halves twice.
 */
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/geometry/tests/RandomPolygon.h"

namespace {

class PolygonSplittingTest : public MeshFixture {};

TEST_F(PolygonSplittingTest, PiecesLieOnTheirSideAndSumUp) {
    RandomPolygon random(3);
    int cuts = 0;
    for (int round = 0; round < 2000; ++round) {
        // A mesh for each round keeps the pieces of earlier rounds out of the search for shared
        // vertices.
        KV_Mesh scratch(&document);
        KV_Polygon* polygon = random.add(scratch, random.integer(0, 2) == 0);
        ASSERT_TRUE(polygon->triangulize(true));
        const double area = polygon->calcArea();
        // The plane passes up to 3 away from a point of the polygon, so some planes miss it and
        // leave one side empty.
        const Plane plane(random.direction(),
                          polygon->m_pointOnPlane + random.direction() * random.real(0, 3));
        std::vector<KV_Polygon*> sides[2];
        polygon->split(plane, &scratch, &sides[0], &sides[1], true);
        cuts += !sides[0].empty() && !sides[1].empty();

        double sum = 0;
        std::map<std::pair<int, int>, int> walked;
        for (int side = 0; side < 2; ++side)
            for (const KV_Polygon* piece : sides[side]) {
                sum += piece->calcArea();
                EXPECT_EQ(piece->m_numVertices, static_cast<int>(piece->m_edges.size()));
                for (const KV_Edge& edge : piece->m_edges) {
                    // For the back the sign is turned, so that one limit serves both sides. A
                    // corner may be slightly more than half a millimetre across the plane.
                    ASSERT_GE(plane.signedDistance(edge.getLocal(0)) * (side ? -1 : 1), -0.00051) << round;
                    // The key keeps the direction in which the side is walked, as the check below
                    // looks for the opposite one.
                    ++walked[{edge.index(0), edge.index(1)}];
                }
            }
        ASSERT_NEAR(sum, area, 1e-4 * area) << round;
        // Along the cut the pieces have the same corners: each side there is walked once each way.
        for (const auto& [edge, times] : walked) {
            // A side whose middle is strictly inside the old polygon can only come from the cut.
            // Without a partner in the other direction, the pieces would have different corners
            // there and leave a gap.
            const Vector middle =
                (scratch.m_vertices[edge.first].m_local + scratch.m_vertices[edge.second].m_local) / 2;
            ASSERT_TRUE(!polygon->pointInPoly(middle, true) || walked.count({edge.second, edge.first}))
                << round;
        }
    }
    // More than half of the planes must have cut something, or the checks above would say little.
    EXPECT_GT(cuts, 1000);
    EXPECT_TRUE(messages.empty());
}

TEST_F(PolygonSplittingTest, NeighboursStayJoinedAlongTheCut) {
    const auto faces = addRoom(*mesh, {0, 0, 0}, {3, 3, 3});
    // The cut runs from x = 1.1 at z = 0 to x = 0.2 at z = 3. It crosses four faces and misses the
    // two that stand at x = 0 and x = 3.
    const Plane plane({1, 0, 0.3}, {1.1, 0, 0});
    for (KV_Polygon* face : faces) {
        std::vector<KV_Polygon*> front, back;
        face->m_lightmapMapping.setResolution(9);
        face->split(plane, mesh, &front, &back, true);
        ASSERT_FALSE(front.empty() && back.empty());
        for (const KV_Polygon* piece : front) EXPECT_EQ(piece->m_lightmapMapping.getResolution(), 9);
        if (front.empty() || back.empty()) { // a copy of the whole
            EXPECT_EQ(front.size() + back.size(), 1u);
            EXPECT_NEAR((front.empty() ? back : front)[0]->calcArea(), 9, 1e-12);
        }
        // The pieces take the place of the face. If it stayed, its sides would be there twice and
        // the mesh would not count as connected.
        mesh->deletePolygon(face);
    }
    // The plane meets four edges of the room. Each of these points belongs to two faces that are
    // split one after the other, and the second must find the vertex of the first.
    EXPECT_EQ(mesh->m_vertices.size(), 8u + 4);
    EXPECT_TRUE(mesh->connected(nullptr));
}

TEST_F(PolygonSplittingTest, UnitesPolygons) {
    KV_Polygon* a = mesh->addFace({{0, 0, 0}, {0, 0, 2}, {2, 0, 2}, {2, 0, 0}});
    KV_Polygon* b = mesh->addFace({{2, 0, 0}, {2, 0, 1}, {3, 0, 1}, {3, 0, 0}});
    KV_Polygon* apart = mesh->addFace({{3, 0, 1}, {3, 0, 2}, {4, 0, 2}, {4, 0, 1}});
    const std::size_t vertices = mesh->m_vertices.size();
    a->m_name = "a";
    const auto united = mesh->addPolygon()->buildFrom(a, b);
    ASSERT_EQ(united.size(), 1u);
    // The common side is just half of a's side, so (2, 0, 1) becomes an inner corner. The point
    // (2, 0, 0) is now in the middle of a straight side and goes.
    EXPECT_EQ(cornersOf(*united[0]).size(), 6u);
    EXPECT_EQ(mesh->m_vertices.size(), vertices);
    ASSERT_TRUE(united[0]->triangulize(true));
    EXPECT_NEAR(united[0]->calcArea(), 5, 1e-12);
    // A join that fails gives back two polygons instead of one.
    EXPECT_EQ(mesh->addPolygon()->buildFrom(b, apart).size(), 2u); // they meet at a corner only
}

TEST_F(PolygonSplittingTest, HalvesOfALitPolygonAreLitTogether) {
    KV_LightmapPool& pool = *document.accessLightmapPool();
    KV_Polygon* wall = mesh->addFace({{0, 0, 0}, {0, 0, 2}, {2, 0, 2}, {2, 0, 0}});
    KV_LightmapMapping& light = wall->m_lightmapMapping;
    light.setLightmapping(M_PlanarSpace3d({{3, 0, 0}, {0, 0, 3}, {0, -1, 0}}, {-0.5, 0, -0.5}));
    light.setValidLightmapID(pool.allocateNew(pool.getNextFreeID())->getID());
    // The wall has to be counted as a user of the lightmap, since the pool keeps a lightmap as
    // long as something uses it.
    wall->referenceLightmap(true);
    std::vector<KV_Polygon*> halves, others;
    wall->split(Plane({1, 0, 0}, {0.7, 0, 0}), mesh, &halves, &others, true);
    ASSERT_EQ(halves.size() + others.size(), 2u);
    // Each call makes a new polygon from the same halves, so the join can be repeated after one of
    // them has changed.
    const auto join = [&] { return mesh->addPolygon()->buildFrom(halves[0], others[0]).at(0); };
    const KV_Polygon* const joined = join();
    EXPECT_EQ(joined->m_lightmapMapping.getLightmapID(), light.getLightmapID());
    // The same point must get the same place in the lightmap as before the cut, or the light would
    // shift on the surface.
    EXPECT_EQ(joined->m_lightmapMapping.getRenderingUV({1, 0, 0}), light.getRenderingUV({1, 0, 0}));
    halves[0]->m_lightmapMapping.setLightmapping(M_PlanarSpace3d()); // it was lit anew
    // The halves now disagree about their mapping, so no single one fits the whole, and the joined
    // polygon is left without light.
    EXPECT_FALSE(join()->m_lightmapMapping.isLightmapValid());
    for (KV_Polygon* polygon : {wall, halves[0], others[0]}) mesh->deletePolygon(polygon);
    // The joined polygon counts as a user of its own, so the lightmap outlives the wall and both
    // halves.
    EXPECT_TRUE(pool.getLightmap(joined->m_lightmapMapping.getLightmapID())) << "it is still in use";
}

TEST_F(PolygonSplittingTest, TellsWhyPolygonsCannotBeUnited) {
    const auto tile = [&](KV_Mesh& mesh, double x, double height) {
        return mesh.addFace({{x, 0, 0}, {x, 0, 1}, {x + 1, height, 1}, {x + 1, height, 0}});
    };
    // The second tile rises by 0.05 degrees, which still passes for coplanar. The 0.2 degrees
    // further down do not.
    KV_Polygon *a = tile(*mesh, 0, 0), *b = tile(*mesh, 1, std::tan(0.05 * std::numbers::pi / 180));
    // World positions must be current before polygons are compared, so this is called again after
    // the exit is added.
    mesh->transform();
    EXPECT_TRUE(a->canUnify(b));
    // A polygon cannot be joined with itself. This is refused without a message, as the empty list
    // below shows.
    EXPECT_FALSE(a->canUnify(a));
    EXPECT_TRUE(messages.empty());

    KV_LevelEntityMesh* other = addMesh();
    EXPECT_FALSE(a->canUnify(tile(*other, 1, 0)));
    EXPECT_FALSE(a->canUnify(tile(*mesh, 1, std::tan(0.2 * std::numbers::pi / 180))));
    KV_Polygon* far = tile(*mesh, 5, 0);
    EXPECT_FALSE(a->canUnify(far));
    // An exit that stands across the end of the common side.
    KV_Polygon* exit = mesh->addFace({{1, 0, 0.5}, {1, 2, 0.5}, {1, 2, 2}, {1, 0, 2}});
    // A destination is what makes a polygon an exit. This one passes through (1, 0, 1), the end of
    // the side that a and b share.
    exit->m_pExitDestination = far;
    mesh->transform();
    EXPECT_FALSE(a->canUnify(b));
    // The exit becomes a plain polygon again, so that the next refusal can only come from a being
    // an exit itself.
    exit->m_pExitDestination = nullptr;
    a->m_pExitDestination = far;
    EXPECT_FALSE(a->canUnify(b));
    a->m_pExitDestination = nullptr;
    // The messages stand in the order of the refusals, one for each, and the last two come from
    // the two cases with an exit.
    EXPECT_EQ(messages, (std::vector<std::string>{"Polys have to be in the same object!",
                                                  "Polys have to be coplanar!", "Polys have to share edges!",
                                                  "Polygons cannot be exits or touched by the same exit!",
                                                  "Polygons cannot be exits or touched by the same exit!"}));
}

} // namespace
