/*
 * Checks that KV_BSPTree tells inside from outside and sorts faces into inside, outside and the
 * two ways of lying on the boundary. Most tests make walls, build the tree from them and compare
 * its answers with ones found without it: by counting the walls along a ray, or from the table of
 * heights or blocks that the walls were made from. Tests that loop over meshes give the fixture's
 * mesh pointer a new mesh each time, so that rounds do not mix. Between adding the faces and
 * building from a mesh, they call setPosition or handleOwnHierarchy.
 */
#include "scenedoc/geometry/BSPTree.h"

#include "scenedoc/geometry/tests/RandomPolygon.h"

namespace {

class BSPTreeTest : public MeshFixture {
protected:
    // By the walls that a ray crosses.
    bool insideByRays(const Vector& point, const Vector& direction) const {
        // From within a closed hall a ray crosses an odd number of walls, from outside an even
        // number or none. This needs no tree, so it can serve to check one.
        int crossings = 0;
        for (const KV_Polygon& polygon : mesh->m_polygons) {
            Vector hit;
            if (polygon.intersectPlane(hit, direction, point, nullptr, false) &&
                polygon.pointInPoly(hit, false))
                ++crossings;
        }
        return crossings % 2 == 1;
    }
    // A solid in the room, whose faces look out of it. The side towards -x leans by so much at its top.
    void addBlock(const Vector& a, const Vector& b, double lean = 0) {
        // A 1 picks the coordinate of b, a 0 that of a. The lean moves just the two upper corners
        // at a.x, and both by the same amount, so the faces stay flat.
        const auto corner = [&](int x, int y, int z) {
            return Vector(x ? b.x : a.x + (y ? lean : 0), y ? b.y : a.y, z ? b.z : a.z);
        };
        mesh->addFace({corner(1, 0, 0), corner(1, 0, 1), corner(0, 0, 1), corner(0, 0, 0)});
        mesh->addFace({corner(0, 1, 1), corner(1, 1, 1), corner(1, 1, 0), corner(0, 1, 0)});
        mesh->addFace({corner(0, 0, 1), corner(0, 1, 1), corner(0, 1, 0), corner(0, 0, 0)});
        mesh->addFace({corner(1, 1, 0), corner(1, 1, 1), corner(1, 0, 1), corner(1, 0, 0)});
        mesh->addFace({corner(0, 1, 0), corner(1, 1, 0), corner(1, 0, 0), corner(0, 0, 0)});
        mesh->addFace({corner(1, 0, 1), corner(1, 1, 1), corner(0, 1, 1), corner(0, 0, 1)});
    }
};

TEST_F(BSPTreeTest, Box) {
    addRoom(*mesh, {0, 0, 0}, {4, 2, 3});
    // The shift makes local and world coordinates differ, which shows that the tree works in world
    // space: the room now reaches from 10 to 14 along x.
    mesh->setPosition({10, 0, 0});
    KV_BSPTree tree;
    ASSERT_TRUE(tree.build(*mesh));
    EXPECT_EQ(tree.m_pMesh, mesh);
    EXPECT_TRUE(tree.inside({12, 1, 1}) && tree.strictlyInside({12, 1, 1}));
    EXPECT_TRUE(tree.inside({12, 0, 1}) && !tree.strictlyInside({12, 0, 1})); // on the floor
    // The first point would be inside in local coordinates. Each of the others lies beyond one of
    // the remaining walls.
    for (const Vector& outside :
         {Vector(2, 1, 1), {15, 1, 1}, {12, -1, 1}, {12, 3, 1}, {12, 1, -1}, {12, 1, 4}})
        EXPECT_FALSE(tree.inside(outside));

    std::vector<const KV_BSPNode*> all;
    tree.enumerateNodes(all);
    // One node for each plane of the box.
    EXPECT_EQ(all.size(), 6u);
    std::set<const KV_BSPNode*> near;
    // The point lies on the floor and on the wall at x = 10, so a distance of 0 finds these two
    // planes. The second call adds to the same set, which does not count them twice, and reaches
    // all six.
    tree.gatherSplitPlanes({10, 0, 1}, 0, near);
    EXPECT_EQ(near.size(), 2u);
    tree.gatherSplitPlanes({10, 0, 1}, 100, near);
    EXPECT_EQ(near.size(), 6u);
}

TEST_F(BSPTreeTest, AgreesWithRaysInRandomHalls) {
    RandomPolygon random(2);
    for (int round = 0; round < 300; ++round) {
        mesh = addMesh();
        std::vector<Vector> outline;
        // One round in ten may have up to 200 corners, the others have at most 40.
        const int corners = random.integer(3, round % 10 ? 40 : 200);
        for (int i = 0; i < corners; ++i) {
            // The angle grows steadily and just the radius is random, so the outline goes once
            // round the middle and cannot cross itself.
            const double angle = 2 * std::numbers::pi * i / corners, radius = random.real(2, 10);
            outline.push_back({radius * std::sin(angle), 0, radius * std::cos(angle)});
        }
        addHall(*mesh, outline);
        mesh->setPosition({random.real(-5, 5), random.real(-5, 5), 0});
        KV_BSPTree tree;
        ASSERT_TRUE(tree.build(*mesh)) << round;
        for (int i = 0; i < 50; ++i) {
            // Drawn from a box in the mesh's space that is as wide as the largest outline, then
            // taken to world space, where the tree and the rays work.
            const Vector point =
                mesh->worldTransform({random.real(-10, 10), random.real(-1, 4), random.real(-10, 10)});
            const bool inside = insideByRays(point, random.direction());
            // Close to a wall the two may differ by their tolerances.
            const bool near =
                std::any_of(mesh->m_polygons.begin(), mesh->m_polygons.end(), [&](const KV_Polygon& wall) {
                    // The distance is measured in the mesh's space, so the point has to go back
                    // there.
                    return wall.distLocal(mesh->worldToObject(point)) < 0.002;
                });
            ASSERT_TRUE(near || tree.inside(point) == inside) << round;
        }
    }
    EXPECT_TRUE(messages.empty());
}

// Every upright plane of this floor of blocks has walls that face both ways.
TEST_F(BSPTreeTest, WallsOfOnePlaneMayFaceBothWays) {
    RandomPolygon random(4);
    constexpr int Size = 8, Ceiling = 5;
    int heights[Size + 2][Size + 2];
    // The remainder is 0 at both ends, 0 and 9, so the outer cells are as high as the ceiling and
    // close the hall. The others get heights from 1 to 3.
    for (int x = 0; x < Size + 2; ++x)
        for (int z = 0; z < Size + 2; ++z)
            heights[x][z] = x % (Size + 1) && z % (Size + 1) ? random.integer(1, 3) : Ceiling;
    const Vector up(0, 1, 0);
    for (int x = 1; x <= Size; ++x)
        for (int z = 1; z <= Size; ++z) {
            const double height = heights[x][z];
            const Vector corner(x, height, z);
            mesh->addFace(
                {corner, corner + Vector(0, 0, 1), corner + Vector(1, 0, 1), corner + Vector(1, 0, 0)});
            // Entry i is the neighbour across the side from corner i to corner i + 1, so the order
            // must match that of the corners below.
            const int around[4][2] = {{-1, 0}, {0, 1}, {1, 0}, {0, -1}};
            const Vector corners[] = {corner, corner + Vector(0, 0, 1), corner + Vector(1, 0, 1),
                                      corner + Vector(1, 0, 0)};
            for (int i = 0; i < 4; ++i) {
                const double rise = heights[x + around[i][0]][z + around[i][1]] - height;
                const Vector &a = corners[i], &b = corners[(i + 1) % 4];
                // A wall is added from the lower of two cells and looks into it. A cell of height
                // 1 beside one of height 3 adds a wall of 2; from the other side the rise is -2
                // and nothing is added.
                if (rise > 0) mesh->addFace({a, a + up * rise, b + up * rise, b});
            }
        }
    mesh->addFace(
        {{1, Ceiling, 1}, {Size + 1, Ceiling, 1}, {Size + 1, Ceiling, Size + 1}, {1, Ceiling, Size + 1}});
    mesh->handleOwnHierarchy();
    KV_BSPTree tree;
    ASSERT_TRUE(tree.build(*mesh));
    // Tests the middle of each unit cube, also beyond the ceiling. Outer cells have heights[x][z]
    // == Ceiling, so both conditions can't hold there and outside is expected.
    for (int x = 0; x < Size + 2; ++x)
        for (int z = 0; z < Size + 2; ++z)
            for (int y = 0; y < Ceiling + 2; ++y)
                EXPECT_EQ(tree.inside({x + 0.5, y + 0.5, z + 0.5}), y >= heights[x][z] && y < Ceiling)
                    << x << ' ' << y << ' ' << z;
}

// However many there are.
TEST_F(BSPTreeTest, FacesThatCoverEachOtherBoundNothing) {
    // The same ring is added forwards and backwards, which gives two faces that cover each other
    // and look opposite ways. No space lies between them, so build has to return false.
    const auto addSheet = [&](std::vector<Vector> corners) {
        mesh->addFace(corners);
        mesh->addFace({corners.rbegin(), corners.rend()});
    };
    for (const int sheets : {1, 2, 3, 100}) {
        mesh = addMesh();
        for (double y = 0; y < sheets; ++y) addSheet({{0, y, 0}, {0, y, 1}, {1, y, 1}, {1, y, 0}});
        mesh->handleOwnHierarchy();
        KV_BSPTree tree;
        EXPECT_FALSE(tree.build(*mesh)) << sheets;
    }
    // A list without any faces must fail as well.
    KV_BSPTree tree;
    KV_BSPTree::Ngons none;
    EXPECT_FALSE(tree.build(none));
}

// What lies around such a gap tells what is inside, however narrow it is.
TEST_F(BSPTreeTest, BlocksMayStandCloseTogether) {
    const std::pair<double, double> gaps[] = {{0.0002, 0.0002}, {0.0008, 0.0008}, {0, 0.0006},
                                              {0, 0.005},       {0.0003, 0},      {0, 0}}; // below, above
    for (const auto& [below, above] : gaps)
        for (const double floor : {0.0, 1.0}) { // or in the air
            SCOPED_TRACE(testing::Message() << below << " below, " << above << " above, at " << floor);
            mesh = addMesh();
            addRoom(*mesh, {-2, 0, -2}, {4, 4, 3});
            addBlock({0, floor, 0}, {1, floor + 1, 1});
            // The side starts at 1 + below and leans by above - below, so its top is at 1 + above.
            // For 0 and 0.005 it touches the first block at the bottom and is 0.005 away at the
            // top.
            addBlock({1 + below, floor, 0}, {2, floor + 1, 1}, above - below);
            mesh->handleOwnHierarchy();
            KV_BSPTree tree;
            ASSERT_TRUE(tree.build(*mesh));
            // The samples at 0.95 and 1.05 lie on both sides of the gap, which is at most 0.005
            // wide. None falls into it, so the two blocks can be expected to act as one from 0 to
            // 2.
            for (const double x : {-0.5, 0.5, 0.95, 1.05, 1.5, 2.5})
                for (const double y : {0.5, 1.5, 2.5})
                    for (const double z : {-0.5, 0.5, 1.5})
                        EXPECT_EQ(tree.inside({x, y, z}),
                                  !(x > 0 && x < 2 && z > 0 && z < 1 && y > floor && y < floor + 1))
                            << x << ' ' << y << ' ' << z;
        }
}

// Walls of blocks, with gaps of up to a millimetre between them or none.
TEST_F(BSPTreeTest, AgreesWithBlocksThatNearlyTouch) {
    RandomPolygon random(7);
    constexpr int Size = 4;
    for (int round = 0; round < 60; ++round) {
        mesh = addMesh();
        addRoom(*mesh, {-1, -1, -1}, {Size + 1, Size + 1, Size + 1});
        bool solid[Size][Size][Size];
        // Runs through 0, 0.0002, 0.0004 and 0.0006. In every fourth round it is 0, so
        // neighbouring blocks share their faces exactly.
        const double widest = round % 4 * 0.0002;
        for (int i = 0; i < Size * Size * Size; ++i) {
            // Splits the number into three digits of base 4: 27 gives x = 3, y = 2, z = 1.
            const int x = i % Size, y = i / Size % Size, z = i / Size / Size;
            solid[x][y][z] = random.integer(0, 2) == 0;
            if (!solid[x][y][z]) continue;
            // Drawn anew for each of the six sides, so a block shrinks unevenly but does not grow
            // beyond its cell.
            const auto off = [&] { return random.real(0, widest); };
            addBlock({x + off(), y + off(), z + off()}, {x + 1 - off(), y + 1 - off(), z + 1 - off()});
        }
        mesh->handleOwnHierarchy();
        KV_BSPTree tree;
        EXPECT_TRUE(tree.build(*mesh)) << round;
        // A failed build is noted above without ending the test, and without a root there is
        // nothing to compare.
        if (!tree.m_pRoot) continue;
        int wrong = 0;
        for (int x = -1; x <= Size; ++x)
            for (int y = -1; y <= Size; ++y)
                for (int z = -1; z <= Size; ++z) {
                    const auto in = [](int at) { return at >= 0 && at < Size; };
                    // The room reaches one cell beyond the blocks on each side. There the indices
                    // are -1 or 4, so in must be asked before solid is read.
                    const bool inside = !(in(x) && in(y) && in(z) && solid[x][y][z]);
                    // The points keep 0.01 away from the cell's sides, far more than the 0.0006 by
                    // which a block may be drawn in, so the table gives the right answer.
                    wrong += tree.inside({x + random.real(0.01, 0.99), y + random.real(0.01, 0.99),
                                          z + random.real(0.01, 0.99)}) != inside;
                }
        EXPECT_EQ(wrong, 0) << round;
    }
}

TEST_F(BSPTreeTest, DeepTrees) {
    KV_BSPTree tree;
    // Points to the place where the next node belongs, so the chain grows without being walked
    // from the root each time.
    std::unique_ptr<KV_BSPNode>* end = &tree.m_pRoot;
    // Each plane looks up and lies one lower than the last, so the point at height 1 is in front
    // of all of them and the query goes down the whole chain. Destroying the tree afterwards has
    // to cope with the same depth.
    for (int i = 0; i < 100000; ++i) {
        *end = std::make_unique<KV_BSPNode>(Plane({0, 1, 0}, {0, -1.0 * i, 0}));
        end = &(*end)->m_pFront;
    }
    EXPECT_TRUE(tree.inside({0, 1, 0}));
}

// Each wall lies in front of all others.
TEST_F(BSPTreeTest, RoundHallOfThousandsOfWalls) {
    KV_BSPTree::Ngons ngons;
    constexpr int Count = 3000;
    for (int i = 0; i < Count; ++i) {
        const double angle = 2 * std::numbers::pi * i / Count, next = 2 * std::numbers::pi * (i + 1) / Count;
        KV_Ngon ngon;
        for (const Vector& corner : {Vector(std::cos(angle), 0, std::sin(angle)),
                                     {std::cos(next), 0, std::sin(next)},
                                     {std::cos(next), 9, std::sin(next)},
                                     {std::cos(angle), 9, std::sin(angle)}})
            ngon.addVertex(corner * 1000);
        // The normal points from the middle of the wall to the axis of the hall, so the walls look
        // inwards.
        ngon.m_plane =
            Plane({-std::cos((angle + next) / 2), 0, -std::sin((angle + next) / 2)}, ngon.m_vertices[0]);
        ngons.push_back(ngon);
    }
    KV_BSPTree tree;
    ASSERT_TRUE(tree.build(ngons));
    // build takes the faces out of the list, so a caller who still needs them must keep a copy.
    EXPECT_TRUE(ngons.empty());
    for (int i = 0; i < 1000; ++i) {
        // Taking i as radians spreads the directions round the circle. The middle of a wall is
        // just 0.0005 nearer than its corners, so 999.9 is inside and 1000.1 outside in any
        // direction.
        const Vector direction(std::cos(i), 0, std::sin(i));
        EXPECT_TRUE(tree.inside(direction * 999.9)) << i;
        EXPECT_FALSE(tree.inside(direction * 1000.1)) << i;
    }
}

TEST_F(BSPTreeTest, ClassifiesPiecesOfAnotherMesh) {
    // The solid: a block in its own mesh, whose walls look outwards and are turned for the tree.
    addRoom(*mesh, {0, 0, 0}, {2, 2, 2});
    KV_BSPTree::Ngons ngons;
    for (const KV_Polygon& polygon : mesh->m_polygons)
        for (const KV_Triangle& triangle : polygon.m_triangles) ngons.emplace_back(triangle, true);
    KV_BSPTree tree;
    ASSERT_TRUE(tree.build(ngons));

    using Areas = std::map<int, double>;
    // Adds a polygon, has the tree cut it and sums the area of the pieces by kind, so the result
    // does not depend on how it was cut. The first ring below measures 4 by 2, of which 2 by 1
    // lies in the solid: 2 inside and 6 outside.
    const auto classify = [&](const std::vector<Vector>& ring) {
        KV_Polygon* polygon = mesh->addFace(ring);
        tree.classify2(polygon, true);
        Areas areas;
        for (const KV_Ngon& ngon : polygon->m_ngons) areas[ngon.m_classification] += ngon.area();
        // Rounding takes out the small errors of cutting, so that the maps can be compared
        // exactly.
        for (auto& [kind, area] : areas) area = M_roundToStep(area, 1e-6);
        return areas;
    };
    // Half a metre above the floor, over three corners; then on the floor, facing either way.
    EXPECT_EQ(classify({{-1, 0.5, -1}, {-1, 0.5, 1}, {3, 0.5, 1}, {3, 0.5, -1}}),
              (Areas{{KV_Ngon::CL_INSIDE, 2}, {KV_Ngon::CL_OUTSIDE, 6}}));
    // The square of 2 by 2 shares a quarter with the solid's floor, hence 1 and 3. The next ring
    // is the same square turned over, which changes just the kind of that quarter.
    EXPECT_EQ(classify({{1, 0, 1}, {1, 0, 3}, {3, 0, 3}, {3, 0, 1}}),
              (Areas{{KV_Ngon::CL_ON_SAME, 1}, {KV_Ngon::CL_OUTSIDE, 3}}));
    EXPECT_EQ(classify({{3, 0, 1}, {3, 0, 3}, {1, 0, 3}, {1, 0, 1}}),
              (Areas{{KV_Ngon::CL_ON_OPPOSITE, 1}, {KV_Ngon::CL_OUTSIDE, 3}}));
}

// Solids of blocks, which touch themselves along edges and at corners.
TEST_F(BSPTreeTest, ClassifiesWhatLiesInTheBoundary) {
    constexpr int Size = 4;
    RandomPolygon random(5);
    const auto facing = [](int axis, double sign) {
        Vector normal;
        normal[axis] = sign;
        return normal;
    };
    // The lower side of a block, across an axis.
    const auto square = [](const Vector& corner, int axis, const Vector& normal) {
        KV_Ngon ngon;
        Vector a, b;
        a[(axis + 1) % 3] = b[(axis + 2) % 3] = 1;
        for (const Vector& at : {corner, corner + a, corner + a + b, corner + b}) ngon.addVertex(at);
        // The corners run the same way for both directions, so it is this plane alone that says
        // where the face looks.
        ngon.m_plane = Plane(normal, corner);
        return ngon;
    };
    for (int round = 0; round < 200; ++round) {
        // Blocks are placed just at 1 and 2 along each axis. The empty cells around them let every
        // side below have a neighbour within the array.
        bool solid[Size][Size][Size] = {};
        const int share = random.integer(2, 4);
        for (int i = 0; i < 8; ++i)
            solid[1 + i / 4][1 + i / 2 % 2][1 + i % 2] = random.integer(1, share) == 1;
        // One block is certain, since without any there would be no walls to build from.
        solid[1][1][1] = true;

        struct Side {
            Vector corner;
            int axis;
            bool behind, ahead; // whether there is a block
        };
        std::vector<Side> sides;
        KV_BSPTree::Ngons walls;
        // Goes through three axes at 27 places, each coordinate from 1 to 3: the last, 80, is axis
        // 2 at (3, 3, 3).
        for (int i = 0; i < 3 * 27; ++i) {
            const int axis = i % 3, at[3] = {1 + i / 3 % 3, 1 + i / 9 % 3, 1 + i / 27};
            int before[3] = {at[0], at[1], at[2]};
            // The cell on the lower side of the face, one step back along its axis.
            --before[axis];
            const Side side{Vector(at[0], at[1], at[2]), axis, solid[before[0]][before[1]][before[2]],
                            solid[at[0]][at[1]][at[2]]};
            sides.push_back(side);
            // A wall stands where just one of the two cells is filled and looks into that one, so
            // inside means within a block.
            if (side.behind != side.ahead)
                walls.push_back(square(side.corner, axis, facing(axis, side.ahead ? 1 : -1)));
        }
        KV_BSPTree tree;
        ASSERT_TRUE(tree.build(walls)) << round;
        for (const Side& side : sides)
            for (const int sign : {1, -1}) {
                const KV_Ngon ngon = square(side.corner, side.axis, facing(side.axis, sign));
                // With equal cells on both sides the face is inside or outside as they are.
                // Otherwise it lies in the boundary, and it has the wall's direction when its
                // normal points into the block: with the block ahead, sign 1 gives CL_ON_SAME and
                // -1 gives CL_ON_OPPOSITE.
                const int expected =
                    side.behind == side.ahead
                        ? (side.ahead ? KV_Ngon::CL_INSIDE : KV_Ngon::CL_OUTSIDE)
                        : (side.ahead == (sign > 0) ? KV_Ngon::CL_ON_SAME : KV_Ngon::CL_ON_OPPOSITE);
                ASSERT_EQ(tree.classify2(tree.m_pRoot.get(), ngon, false), expected)
                    << round << ' ' << side.corner.toString("%g").GetString() << ' ' << side.axis;
            }
    }
}

} // namespace
