/*
 * Checks the calculations behind the texture commands directly, without mouse or keys: folding a
 * mapping around a corner, anchoring, aligning, turning, flipping and scaling it, and carrying it
 * over to a polygon group. The first tests try many random placements and compare texture
 * coordinates at chosen points, since these show where a texture lies whatever its origin and axes
 * are. The group test also needs a texture mode as main mode, because its planar mapping switch
 * decides whether the group follows.
 */
#include "kavro/edits/tests/Level.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/texturetools/TextureMapping.h"
#include "kavro/texturetools/TextureMode.h"
#include "kavro/texturetools/UVChangeUndo.h"

#include <numbers>
#include <random>

namespace {

using Space = M_PlanarSpace3d;

// The mapping lies in the space of the mesh, so the world point is taken there first.
M_Vector2d coordinates(const KV_Polygon& polygon, const Vector& world) {
    return polygon.getUVSpace(polygon.getUVSpaceID()).project(polygon.getParent()->worldToObject(world));
}

class MappingTest : public LevelTest {
protected:
    void expectSame(const M_Vector2d& a, const M_Vector2d& b) {
        EXPECT_NEAR(a.x, b.x, 1e-6);
        EXPECT_NEAR(a.y, b.y, 1e-6);
    }
    double upTo(double limit) { return std::uniform_real_distribution(0.0, limit)(random); }
    Vector anyVector() { return {upTo(2) - 1, upTo(2) - 1, upTo(2) - 1}; }
    M_Matrix3d anyTurn() { return M_Matrix3d().makeRotation(anyVector(), float(upTo(6))); }

    // Starts from the fixed default seed in each test, so a failure comes again in the next run.
    std::mt19937 random;
};

TEST_F(MappingTest, TexturesRunOnAroundACorner) {
    // The wall is in another mesh than the floor, and both lie anywhere.
    KV_LevelEntityMesh* const floor = addBox(document.accessLevel(), "Floor", {}, {4, 3, 4});
    KV_LevelEntityMesh* const wall = addBox(document.accessLevel(), "Wall", {}, {4, 3, 4});
    for (int round = 0; round < 100; ++round) {
        const M_Matrix3d turn = anyTurn();
        const Vector at = anyVector() * 10;
        for (KV_LevelEntityMesh* mesh : {floor, wall}) {
            mesh->setRotation(turn);
            mesh->setPosition(at);
        }
        // Both boxes are placed alike, so these two faces meet in the edge along x where y and z
        // are 0.
        KV_Polygon &source = floor->m_polygons[0], &target = wall->m_polygons[4]; // y = 0 and z = 0
        // The 0.1 keeps the repeats from having no length.
        source.editUVSpace(0) = KV_rotateTexture(
            Space({{upTo(3) + 0.1, 0, 0}, {0, 0, upTo(3) + 0.1}, {0, 1, 0}}, anyVector()), upTo(6));
        Vector a, b;
        ASSERT_TRUE(source.findCommonEdgeSegment(&target, a, b));
        target.editUVSpace(0) = KV_foldTexture(source, target, a, b);
        // The wall has to show what the floor would show if it went on beyond the edge: the point
        // 0.7 up the wall at (1.5, 0.7, 0) matches (1.5, 0, -0.7) in the plane of the floor.
        for (const double x : {0.0, 1.5, 4.0})
            for (const double beyond : {0.0, 0.7, 3.0})
                expectSame(coordinates(target, floor->worldTransform({x, beyond, 0})),
                           coordinates(source, floor->worldTransform({x, 0, -beyond})));
    }
}

TEST_F(MappingTest, TheTextureStaysWhereItIsHeld) {
    for (int round = 0; round < 100; ++round) {
        const M_Matrix3d frame = anyTurn();
        // The lengths 2 and 0.5 differ, so that mixed up axes would be noticed below.
        const Space before({frame[0] * 2, frame[1] * 0.5, frame[2]}, anyVector());
        const Vector point = before.origin + frame[0] * upTo(9) + frame[1] * upTo(9),
                     other = point + frame[0] + frame[1];
        const Space space = KV_anchorTexture(before, point);
        expectSame(space.project(other), before.project(other));
        // Lies in the plane of the mapping and at least 45 degrees away from its first axis, so
        // that aligning to it really turns the texture.
        const Vector edge = frame[0] * upTo(1) + frame[1];
        const Space aligned = KV_alignTexture(space, edge);
        // The cross product vanishes for both directions along the edge, so either one is right.
        EXPECT_NEAR((Vector(aligned.basis[0]).normalize() ^ Vector(edge).normalize()).length(), 0, 1e-6);
        EXPECT_NEAR(aligned.basis[0].length(), 2, 1e-6);
        EXPECT_NEAR(aligned.basis[1].length(), 0.5, 1e-6);
        const Space turned = KV_rotateTexture(space, 1);
        for (const Space& changed : {aligned, turned, KV_flipTexture(space, true),
                                     KV_flipTexture(space, false), KV_scaleTexture(space, 3, 4, false)}) {
            // The held point keeps its coordinates while another one must get new ones; otherwise
            // a function that does nothing would pass.
            expectSame(changed.project(point), before.project(point));
            EXPECT_GT((changed.project(other) - before.project(other)).length(), 1e-3);
        }
        expectSame(KV_rotateTexture(turned, -1).project(other), before.project(other));
        expectSame(KV_flipTexture(KV_flipTexture(space, true), true).project(other), before.project(other));
    }
}

TEST_F(MappingTest, TheTopOfTheTextureComesToTheEdge) {
    KV_LevelEntityMesh* const box = addBox(document.accessLevel(), "Box", {0, 0, 0}, {4, 2, 3});
    for (const char* seen : {"from inside", "from outside"}) {
        for (const KV_Polygon& wall : box->m_polygons)
            for (const KV_Edge& edge : wall.m_edges) {
                const Space aligned = KV_alignTexture(wall.getUVSpace(0), edge.dir());
                // The walls have four corners, so half the sum of two opposite ones is the middle.
                const Vector across = wall.m_edges[0].getLocal(0) + wall.m_edges[2].getLocal(0);
                // The y coordinate must grow from the edge towards the middle, which puts the top
                // of the texture at the edge.
                EXPECT_GT(aligned.project(across / 2).y, aligned.project(edge.getLocal(0)).y + 0.1) << seen;
            }
        // The second round looks at the same walls from the other side.
        box->flipFaces();
    }
}

TEST_F(MappingTest, GroupsAreSeenAlongTheMapping) {
    auto* const mode = R_new<KV_TextureMode>();
    KV_ModeMgr::instance().addMode(mode, false, true);
    KV_ModeMgr::instance().setMainMode(mode);
    mode->setPlanarMapping(true);

    // Walls that are turned away from the one that is mapped.
    struct Case {
        // The angle between the mapped wall and its neighbour. The limit lies between 88.9 and
        // 89.5 degrees; a wall seen that close to edge-on would smear the texture. Walls beyond a
        // right angle take part again.
        double degrees;
        bool mapped;
    } const cases[] = {{0, true},   {60, true},  {88.9, true}, {89.5, false},
                       {90, false}, {120, true}, {180, true}};
    KV_LevelEntityMesh* const mesh = add<KV_LevelEntityMesh>(document.accessLevel(), "Walls", {1, 2, 3});
    mesh->addFace({{0, 0, 0}, {0, 2, 0}, {2, 2, 0}, {2, 0, 0}});
    for (const Case& wall : cases) {
        const double angle = wall.degrees * std::numbers::pi / 180;
        // All walls start at the edge x = 2: 0 degrees goes straight on, 180 degrees folds back
        // over the first wall.
        const Vector side(std::cos(angle), 0, std::sin(angle)), foot(2, 0, 0);
        mesh->addFace({foot, foot + Vector(0, 2, 0), foot + side + Vector(0, 2, 0), foot + side});
    }
    mesh->setRotation(anyTurn());
    auto* const group = add<KV_LevelEntityPolygonGroup>(mesh, "Group");
    for (KV_Polygon& polygon : mesh->m_polygons) group->addPolygon(&polygon);
    select({group});

    const auto read = [&] {
        std::vector<M_Vector2d> all;
        for (const KV_Polygon& polygon : mesh->m_polygons)
            all.push_back(coordinates(polygon, {0.3, 0.5, 0.7}));
        return all;
    };
    const std::vector<M_Vector2d> before = read();
    KV_Polygon& first = mesh->m_polygons[0];
    Space space = KV_rotateTexture(first.getUVSpace(0), 0.4);
    space.setULength(3);
    auto* const undo = R_new<KV_UVChangeUndo>();
    // All rounds share one undo operation, which has to keep the state before the first of them.
    for (int i = 0; i < 3; ++i) { // a drag does it again and again
        space.origin += space.basis[0] * 0.1;
        KV_setMapping(first, space, *undo);
    }
    const Vector direction = first.m_normal;
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        KV_Polygon& wall = mesh->m_polygons[int(i) + 1];
        for (const KV_Edge& edge : wall.m_edges) {
            // The corner is moved along the normal into the plane of the first wall, which goes
            // through the origin of the mesh. A wall that follows shows there what the mapping has
            // at that place.
            const M_Vector2d at = wall.getUVSpace(0).project(edge.getLocal(0)),
                             seen = space.project(edge.getLocal(0) -
                                                  direction * direction.dot(edge.getLocal(0)));
            const bool follows = std::hypot(at.x - seen.x, at.y - seen.y) < 1e-6;
            if (edge.getLocal(0).x == 2) continue; // where all of them meet
            EXPECT_EQ(follows, cases[i].mapped) << cases[i].degrees;
        }
    }
    undo->undo();
    const std::vector<M_Vector2d> after = read();
    for (std::size_t i = 0; i < before.size(); ++i) expectSame(after[i], before[i]);

    // Without planar mapping the neighbour in the group must stay as it was.
    mode->setPlanarMapping(false);
    auto* const second = R_new<KV_UVChangeUndo>();
    KV_setMapping(first, space, *second);
    expectSame(read()[1], before[1]);
    second->undo();
}

// Repeats of 2 and 1 metres are multiplied by the factors. Axis by axis, a result is brought to
// the nearest limit: 3000 times 2 becomes 4000, and a negative one 0.01. With a uniform scale,
// 2000 gives 4000 and 2000, but 2001 would exceed the limit along U, so both axes stay as they
// were.
TEST_F(MappingTest, RepeatsStayWithinLimits) {
    const Space space({{2, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {});
    const double infinite = std::numeric_limits<double>::infinity();
    const struct {
        double u, v;
        bool uniform;
        double uLength, vLength;
    } cases[] = {{2, 3, false, 4, 3},
                 {3000, 2, false, 4000, 2},
                 {1, -1, false, 2, 0.01},
                 {infinite, 0, false, 4000, 0.01},
                 {2000, 2000, true, 4000, 2000},
                 {2001, 2001, true, 2, 1},
                 {infinite, infinite, true, 2, 1}};
    for (const auto& each : cases) {
        const Space scaled = KV_scaleTexture(space, each.u, each.v, each.uniform);
        EXPECT_NEAR(scaled.basis[0].length(), each.uLength, 1e-6);
        EXPECT_NEAR(scaled.basis[1].length(), each.vLength, 1e-6);
    }
}

} // namespace
