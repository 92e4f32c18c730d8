/*
 * Checks the geometry of the BSP tree, the pools in which its lists live, and its two stored
 * forms. Most tests start from the same square, whose corner order they rely on. The base form
 * stores only places in the pools, so it can be read while the lists that were saved still exist.
 * The full form carries the contents and has to refuse a tree whose nodes lead nowhere. Both are
 * also loaded over a tree that was good before, which must then be empty if loading fails.
 */
#include "runtime/zonestore/BSP.h"

#include "testkit/Errors.h"
#include "testkit/Streams.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

using BSP = X_LevelDBBSP;
const M_Vector3 Up(0, 1, 0);

// A square in the plane y = height, from -1 to 1.
BSP::Vertices square(float height = 0) {
    // Vertex 2 is (1, 1) and vertex 3 is (-1, 1) in x and z; tests below ask for them by index.
    return {{-1, height, -1}, {1, height, -1}, {1, height, 1}, {-1, height, 1}};
}

TEST(LevelDBBSPTest, TellsWhereAPolygonLies) {
    // A plane is a normal and a point on it. The first plane lies 0.0005 above the square and
    // still counts as the same plane. The one at x = -1 touches an edge, which does not make the
    // square span it.
    const struct {
        M_Plane3 plane;
        BSP::PolygonOnPlaneResult result;
    } cases[] = {{{Up, {0, 0.0005f, 0}}, BSP::POLYGON_ON_PLANE_SAME_FACING},
                 {{-Up, {}}, BSP::POLYGON_ON_PLANE_OPPOSITE_FACING},
                 {{Up, {0, -1, 0}}, BSP::POLYGON_IN_FRONT},
                 {{Up, {0, 1, 0}}, BSP::POLYGON_BEHIND},
                 {{{1, 0, 0}, {-1, 0, 0}}, BSP::POLYGON_IN_FRONT},
                 {{{1, 0, 0}, {}}, BSP::POLYGON_SPANNING}};
    for (const auto& wanted : cases)
        EXPECT_EQ(BSP::isOnPlane(square(), Up, wanted.plane), wanted.result) << wanted.result;
}

TEST(LevelDBBSPTest, CutsPolygons) {
    BSP::Vertices front, back;
    BSP::splitPolygon(square(), {{1, 0, 0}, {0.5f, 0, 0}}, front, back);
    // Both cut points at x = 0.5 belong to both halves, and the order of the corners is kept.
    EXPECT_THAT(front, ElementsAre(M_Vector3(0.5f, 0, -1), M_Vector3(1, 0, -1), M_Vector3(1, 0, 1),
                                   M_Vector3(0.5f, 0, 1)));
    EXPECT_THAT(back, ElementsAre(M_Vector3(-1, 0, -1), M_Vector3(0.5f, 0, -1), M_Vector3(0.5f, 0, 1),
                                  M_Vector3(-1, 0, 1)));
    // Along this normal the corners lie at 0, 2, 0 and -2. The two at 0 go to both sides, which
    // leaves two triangles. The lists still hold the last result, so the sizes also show that they
    // are emptied first.
    BSP::splitPolygon(square(), {M_Vector3(1, 0, -1), {}}, front, back); // through two corners
    EXPECT_EQ(front.size(), 3u);
    EXPECT_EQ(back.size(), 3u);

    BSP::Vertices doubled = square();
    // An exact double beside the first corner, then a near one at the end, which is a neighbour of
    // the first because the polygon closes. Six become four.
    doubled.insert(doubled.begin() + 1, doubled[0]);
    doubled.push_back(doubled[0] + M_Vector3(0.0005f, 0, 0));
    BSP::removeDuplicateVertices(doubled);
    EXPECT_EQ(doubled.size(), 4u);
}

TEST(LevelDBBSPTest, PolygonsKnowTheirPoints) {
    X_LevelDBBSP_Polygon polygon, other;
    polygon.setNormal(Up);
    for (const M_Vector3& vertex : square()) { // two lists that grow by turns
        polygon.addVertex(vertex);
        other.addVertex(vertex * 2);
    }
    EXPECT_EQ(polygon.getVertex(3), M_Vector3(-1, 0, 1));
    EXPECT_EQ(other.getVertex(3), M_Vector3(-2, 0, 2));
    const struct {
        M_Vector3 point;
        // The point (1, 0, 2) is in line with an edge but past its end, so it is outside; a corner
        // counts as edge.
        X_LevelDBBSP_Polygon::PointInsidePolygonResult result;
    } cases[] = {{{0.5f, 0, 0.5f}, X_LevelDBBSP_Polygon::POINT_INSIDE},
                 {{1, 0, 0.5f}, X_LevelDBBSP_Polygon::POINT_ON_EDGE},
                 {{1, 0, 1}, X_LevelDBBSP_Polygon::POINT_ON_EDGE},
                 {{1, 0, 2}, X_LevelDBBSP_Polygon::POINT_OUTSIDE},
                 {{3, 0, 0}, X_LevelDBBSP_Polygon::POINT_OUTSIDE}};
    for (const auto& wanted : cases) EXPECT_EQ(polygon.isInside(wanted.point), wanted.result);
    polygon.calculateBoundingSphere();
    // The corners are the root of 1 + 1 from the centre.
    EXPECT_NEAR(polygon.getBoundingSphere().getRadius(), std::sqrt(2.0f), 1e-6);
}

TEST(LevelDBBSPTest, ListsGrowByTurns) {
    X_LevelDBBSP_Polygon polygon, other;
    polygon.setVertices(square());
    for (int i = 0; i < 100; ++i) { // from the pool that grows
        other.addVertex(polygon.getVertex(i));
        polygon.addVertex(polygon.getVertex(i));
    }
    // Each added vertex repeats the one four places before it, so 103 goes back by fours to 3.
    EXPECT_EQ(polygon.getVertex(103), M_Vector3(-1, 0, 1));

    constexpr int Count = 10000;
    X_LevelDBBSP_HalfSpace front, back, copy;
    for (int i = 0; i < Count; ++i) {
        front.addPolygonIndex(i);
        // The copy holds the five indices 0 to 4. Its next one, 77, must not land in the list of
        // front, whose entry 5 stays 5.
        if (i == 4) copy = front;
        back.addPolygonIndex(-i);
    }
    copy.addPolygonIndex(77);
    EXPECT_EQ(copy.getPolygonIndex(5), 77);
    for (const int i : {0, 5, Count - 1}) {
        EXPECT_EQ(front.getPolygonIndex(i), i);
        EXPECT_EQ(back.getPolygonIndex(i), -i);
    }
    const std::string bytes = testkit::written([&](R_MemoryFile& file) { file << copy; });
    testkit::Reading file(bytes);
    int first; // behind all the others
    file >> first;
    // The first number written is the place of the list in the pool. The lists here hold 20,006
    // indices in all; the limit leaves space for gaps, but not for a pool that takes new space at
    // each addition.
    EXPECT_LT(first, 10 * Count);
}

// Levels come and go for hours, each with a tree of its own, and the next one often before the last one goes.
TEST(LevelDBBSPTest, ListsLeaveThePoolWithTheirOwners) {
    constexpr int Count = 10000;
    const auto item = std::make_shared<int>();
    // Declared before the ranges, so it outlives them.
    X_LevelDBPool<std::shared_ptr<int>> pool;
    X_LevelDBPoolRange last(pool);
    for (int level = 0; level < 3; ++level) {
        X_LevelDBPoolRange next(pool);
        next.set(std::vector(Count, item));
        last = next;
        EXPECT_EQ(last[Count - 1], item);
    }
    // One for item itself and 10,000 for the list in last. The pool still exists, so the lists of
    // earlier rounds have been cleared in it and not merely freed with it.
    EXPECT_EQ(item.use_count(), 1 + Count);
}

TEST(LevelDBBSPTest, NoOtherListStandsWhereOneWasStored) {
    X_LevelDBPool<int> pool;
    X_LevelDBPoolRange stored(pool), other(pool);
    stored.set(std::vector{1, 2});
    const int place = stored.getFirst();
    stored.set({});
    other.set(std::vector{3, 4});
    // The place may now hold the 3 and 4 of the other list; asking for it again has to give an
    // empty list, not those.
    stored.set(place, 2);
    EXPECT_EQ(stored.getCount(), 0);
}

TEST(LevelDBBSPTest, SpheresGrowAroundOthers) {
    X_LevelDBBSP_BoundingSphere sphere;
    sphere.unify({{1, 0, 0}, 1});
    // Reaches from 1.25 to 1.75 on the x axis, inside the 0 to 2 of the first.
    sphere.unify({{1.5f, 0, 0}, 0.25f}); // within
    EXPECT_EQ(sphere.getRadius(), 1);
    // Reaches to 6, so the two together go from 0 to 6: centre 3, radius 3.
    sphere.unify({{5, 0, 0}, 1});
    EXPECT_EQ(sphere.getCenter(), M_Vector3(3, 0, 0));
    EXPECT_EQ(sphere.getRadius(), 3);
    // The centres are 4 apart and the radii add up to 4, so spheres that touch do overlap; at 4.5
    // apart they do not.
    EXPECT_TRUE(sphere.doesOverlapSphere({7, 0, 0}, 1));
    EXPECT_FALSE(sphere.doesOverlapSphere({7.5f, 0, 0}, 1));
    sphere.unify({{10, 0, 0}, 0}); // a point
    EXPECT_EQ(sphere.getRadius(), 5);
}

TEST(LevelDBBSPTest, StoresWhereItsPartsLie) {
    X_LevelDBBSP_Polygon polygon;
    polygon.setVertices(square());
    polygon.setMeshIndex(4);
    polygon.calculateBoundingSphere();
    X_LevelDBBSP_Node node;
    node.setPlane({Up, {0, 2, 0}});
    node.setHalfspaceBoundingSphere({{}, 9});
    node.getHalfSpace(X_LevelDBBSP_Node::HALFSPACE_BACK).addPolygonIndex(1);

    BSP tree, copy;
    tree.setPolygons({polygon, polygon});
    tree.setNodes({node});
    // This node is separate from the one in the tree, and takes the polygon with index 1 from the
    // tree to work out its sphere.
    node.getHalfSpace(X_LevelDBBSP_Node::HALFSPACE_BACK).calculatePolygonsBoundingSphere(&tree);
    EXPECT_GT(node.getHalfSpace(X_LevelDBBSP_Node::HALFSPACE_BACK).getPolygonsBoundingSphere().getRadius(),
              1);

    const std::string bytes =
        testkit::written([&](R_MemoryFile& file) { tree.saveBase(file), file << node << polygon; });
    testkit::Reading file(bytes);
    copy.loadBase(file);
    // The same address: the copy refers to the nodes of the tree in the pool and has none of its
    // own.
    EXPECT_EQ(&copy.getRoot(), &tree.getRoot());
    EXPECT_EQ(copy.getPolygon(1).getMeshIndex(), 4);
    X_LevelDBBSP_Node readNode;
    X_LevelDBBSP_Polygon readPolygon;
    // Set beforehand so that the 0 below proves that reading resets the sphere, which this form
    // does not carry.
    readNode.setHalfspaceBoundingSphere({{}, 9});
    file >> readNode >> readPolygon;
    EXPECT_EQ(readNode.getPlane().origin, M_Vector3(0, 2, 0));
    EXPECT_EQ(readNode.getHalfspaceBoundingSphere().getRadius(), 0);
    EXPECT_EQ(readNode.getHalfSpace(X_LevelDBBSP_Node::HALFSPACE_BACK).getPolygonIndex(0), 1);
    EXPECT_TRUE(readNode.getHalfSpace(X_LevelDBBSP_Node::HALFSPACE_BACK).isTerminal());
    EXPECT_EQ(readPolygon.getVertex(2), M_Vector3(1, 0, 1));

    // Copy holds a good tree at first and must lose it. With the largest int, place plus count
    // would overflow.
    for (const int first : {-1, 1, 0x7FFFFFFF}) { // where the pools do not reach
        const std::string stray = testkit::written([&](R_MemoryFile& to) { to << 0 << 1 << first << 5; });
        testkit::Reading from(stray);
        copy.loadBase(from);
        EXPECT_FALSE(copy.isRootValid());
        EXPECT_EQ(copy.getPolygonCount(), 0);
    }
}

// The next start of the program has none of the pools that a tree was made in.
TEST(LevelDBBSPTest, TheFullFormHoldsAWholeTree) {
    // Makes a root whose back half leads to the given node, and a leaf with the polygon in its
    // front half. Of these two nodes only index 1 is a proper way down.
    const auto saveTree = [](int next) {
        X_LevelDBBSP_Polygon polygon;
        polygon.setVertices(square());
        polygon.setCollisionMask(X_CollisionMask::getCollideNone());
        X_LevelDBBSP_Node root, leaf;
        root.setHalfspaceBoundingSphere({{}, 9});
        root.getHalfSpace(X_LevelDBBSP_Node::HALFSPACE_BACK).setNodeIndex(next);
        leaf.getHalfSpace(X_LevelDBBSP_Node::HALFSPACE_FRONT).addPolygonIndex(0);
        BSP tree;
        tree.setPolygons({polygon});
        tree.setNodes({root, leaf});
        return testkit::written([&](R_MemoryFile& file) { tree.save(file); });
    };
    BSP tree;
    const std::string bytes = saveTree(1);
    testkit::Reading file(bytes);
    tree.load(file);
    EXPECT_EQ(file.getRemaining(), 0u);
    // Unlike the base form, this one keeps the sphere of the node.
    EXPECT_EQ(tree.getRoot().getHalfspaceBoundingSphere().getRadius(), 9);
    const X_LevelDBBSP_HalfSpace& below = tree.getNode(1).getHalfSpace(X_LevelDBBSP_Node::HALFSPACE_FRONT);
    // Nothing in saveTree works out this sphere, so saving or loading has to.
    EXPECT_GT(below.getPolygonsBoundingSphere().getRadius(), 1);
    const X_LevelDBBSP_Polygon& polygon = tree.getPolygon(below.getPolygonIndex(0));
    EXPECT_EQ(polygon.getVertices(), square());
    EXPECT_EQ(polygon.getCollisionMask(), X_CollisionMask::getCollideNone());

    // Index 0 leads the root back to itself, and 2 is one past the last node.
    for (const int next : {0, 2, -2}) { // whoever went down there would never arrive
        const std::string damaged = saveTree(next);
        testkit::Reading from(damaged);
        EXPECT_NE(testkit::errorOf([&] { tree.load(from); }), "") << next;
        EXPECT_FALSE(tree.isRootValid());
    }
}

} // namespace
