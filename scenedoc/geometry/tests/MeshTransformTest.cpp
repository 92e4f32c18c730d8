/*
 * Checks what mirroring, scaling and moving the pivot do to a mesh, and what its bounds and ray
 * tests return. Corners are stored relative to the pivot and a keyframe holds a placement for
 * them, so an operation that changes one has to adjust the other. Several tests therefore multiply
 * corners by keyframe matrices and compare the places before and after, and some also check that
 * the planes of the faces still hold their corners.
 */
#include "outside/maths/Movement.h"
#include "outside/maths/Scalar.h"
#include "scenedoc/animation/Keyframes.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

#include <random>

using MeshTransformTest = MeshFixture;

namespace {

void expectNear(const Vector& is, const Vector& wanted, double tolerance = 1e-9) {
    EXPECT_LT((is - wanted).length(), tolerance) << is.x << ", " << is.y << ", " << is.z;
}

} // namespace

TEST_F(MeshTransformTest, MirroringTwiceRestoresTheRoom) {
    std::mt19937 random(3);
    // Multiples of 0.0125 from -50 to 49.9875. The cast comes before the subtraction because
    // random() is unsigned and would wrap below zero.
    const auto onGrid = [&] { return M_roundToStep(static_cast<int>(random() % 8000) - 4000, 1) * 0.0125; };
    for (int i = 0; i < 300; ++i) {
        KV_Mesh* room = addMesh();
        room->setPosition({onGrid(), onGrid(), onGrid()});
        // A box with one corner of its ceiling cut off, so that not all planes are axis-aligned. One wall may
        // be off its axis by a single step.
        const double skew = i % 4 ? 0 : 0.0125;
        const Vector a(onGrid(), onGrid(), onGrid()), b = a + Vector(2.5, 1.25, 3.75);
        const Vector p(b.x, b.y - 0.5, a.z), q(b.x + skew, b.y - 0.5, b.z), r(b.x - 1, b.y, a.z),
            s(b.x - 1 + skew, b.y, b.z), t(b.x + skew, a.y, b.z);
        room->addFace({{a.x, a.y, a.z}, {a.x, a.y, b.z}, t, {b.x, a.y, a.z}});
        room->addFace({{a.x, a.y, a.z}, {a.x, b.y, a.z}, {a.x, b.y, b.z}, {a.x, a.y, b.z}});
        room->addFace({{b.x, a.y, a.z}, t, q, p});
        room->addFace({{a.x, b.y, a.z}, r, s, {a.x, b.y, b.z}});
        room->addFace({p, q, s, r});
        room->addFace({{a.x, a.y, a.z}, {b.x, a.y, a.z}, p, r, {a.x, b.y, a.z}});
        room->addFace({{a.x, a.y, b.z}, {a.x, b.y, b.z}, s, q, t});

        // The comparison at the end is exact, so what rounding left in the normals and corners has
        // to go first.
        for (KV_Polygon& face : room->m_polygons) s_snapVector(face.m_normal, 1, 1e-12); // but for rounding
        for (KV_Vertex& vertex : room->m_vertices) s_snapVector(vertex.m_local, KV_Mesh::SnapStep, 0.001);

        const auto faces = [&] { // corners in their order, and the normal
            std::vector<std::vector<Vector>> result;
            for (const KV_Polygon& polygon : room->m_polygons) {
                result.push_back(cornersOf(polygon));
                result.back().push_back(polygon.m_normal);
            }
            return result;
        };
        const auto before = faces();
        Vector axis;
        axis[i % 3] = i % 2 ? 1 : -1;
        const Plane plane(axis, {onGrid(), onGrid(), onGrid()});
        room->mirror(plane, false);
        EXPECT_NE(faces(), before);
        room->mirror(plane, false);
        ASSERT_EQ(faces(), before);
    }
    EXPECT_TRUE(messages.empty());
}

TEST_F(MeshTransformTest, MirrorsKeyframesInTheParentsSpace) {
    addRoom(*mesh, {0, 0, 0}, {1, 1, 1});
    mesh->makeDynamic(false);
    KV_Keyframe* keyframe = mesh->accessKeyframes()->begin()->second.get();
    for (const auto& [parentMirrored, x] : {std::pair(false, 7.0), std::pair(true, -3.0)}) {
        keyframe->setMatrix(Placement({}, {3, 1, 1}));
        // Across x = 5 the keyframe at 3 goes to 2 * 5 - 3 = 7. If the parent is mirrored too, its
        // own space is already turned over and the plane's place drops out, which leaves just the
        // change of sign, -3.
        mesh->mirror({{1, 0, 0}, {5, 0, 0}}, parentMirrored);
        EXPECT_EQ(keyframe->getMatrix().translation, Vector(x, 1, 1));
    }
}

TEST_F(MeshTransformTest, ADoorOpensAsItsImageDoes) {
    mesh->setPosition({1, 0, 2});
    addRoom(*mesh, {0, 0, 0}, {1, 2, 0.25});
    mesh->makeDynamic(false);
    KV_Keyframe& open = *mesh->accessKeyframes()->begin()->second;
    open.setMatrix(Placement(M_Matrix3d().makeRotation({0, 1, 0}, 1), {1, 0, 2}));
    const auto corners = [&] {
        std::vector<Vector> places;
        for (const KV_Vertex& vertex : mesh->m_vertices) places.push_back(vertex.m_local * open.getMatrix());
        return places;
    };
    std::vector<Vector> before = corners();
    mesh->scale({2, 2, 2}, {1, 0, 0}, nullptr);
    // The centre (1, 0, 0) is given in the mesh's own space and lies at (2, 0, 2) in the world.
    // Scaling by 2 about it takes a place c to 2 * c - (2, 0, 2), and that has to hold for the
    // corners in the open position as well.
    const Vector pivot(2, 0, 2);
    for (std::size_t i = 0; i < before.size(); ++i) expectNear(corners()[i], before[i] * 2 - pivot);

    before = corners();
    mesh->mirror({{1, 0, 0}, {5, 0, 0}}, false);
    for (std::size_t i = 0; i < before.size(); ++i)
        expectNear(corners()[i], {10 - before[i].x, before[i].y, before[i].z});
}

// It turns about its pivot, so that has to lie on the hinge still.
TEST_F(MeshTransformTest, AScaledDoorStaysOnItsHingeAllTheWay) {
    addRoom(*mesh, {0, 0, 0}, {1, 2, 0.25});
    mesh->makeDynamic(false);
    mesh->setRotation(M_Matrix3d().makeRotation({0, 1, 0}, 1.5));
    mesh->addKeyframe("Open");
    mesh->gotoKeyframe(mesh->getDefaultKeyframe());
    mesh->scale({2, 2, 2}, {5, 0, 3}, nullptr); // the corner at the pivot goes to (-5, 0, -3)
    const auto placeOf = [&](const std::string& name) {
        return M_Matrix4x3(mesh->accessKeyframes()->find(name)->getMatrix());
    };
    const M_Movement way(placeOf(mesh->getDefaultKeyframe()), placeOf("Open"));
    const Vector hinge = mesh->m_vertices[0].m_local;
    // Halfway is the telling case: both ends could be right while the hinge swings off its place
    // in between, if the turn ran about another point.
    for (const float share : {0.0f, 0.5f, 1.0f})
        expectNear(hinge * M_Matrix4x3d(way.at(share * way.getDistance(), share)), {-5, 0, -3}, 1e-5);
}

TEST_F(MeshTransformTest, PivotMovesAndTheGeometryStays) {
    mesh->setPosition({1, 2, 3});
    mesh->setRotation(M_Matrix3d().makeRotation({0, 1, 0}, 0.5f));
    addRoom(*mesh, {0.5, 0, 0}, {3.5, 1, 2});
    mesh->makeDynamic(false);
    mesh->transform();
    std::vector<Vector> before;
    for (const KV_Vertex& vertex : mesh->m_vertices) before.push_back(vertex.m_world);

    mesh->relocateCenter(1);
    for (std::size_t i = 0; i < before.size(); ++i) expectNear(mesh->m_vertices[i].m_world, before[i]);
    for (const KV_Polygon& polygon : mesh->m_polygons)
        for (const KV_Edge& edge : polygon.m_edges)
            EXPECT_LT(polygon.getPlane().distance(edge.getLocal(0)), 1e-9);
    // The corners' local values have changed with the pivot, so the stored keyframe must have been
    // shifted to match, or the door would jump when it goes there.
    const Placement& keyframe = mesh->accessKeyframes()->begin()->second->getMatrix();
    expectNear(mesh->m_vertices[0].m_local * keyframe, before[0]);

    // Halves go to the even multiple.
    for (const auto& [x, pivot] : {std::pair(2.5, 2.0), std::pair(3.5, 4.0)}) {
        KV_Mesh* other = addMesh();
        addRoom(*other, {x - 1, -1, -1}, {x + 1, 1, 1});
        other->relocateCenter(1);
        EXPECT_EQ(other->getPosition(), Vector(pivot, 0, 0));
    }
    // Also below a parent that stands elsewhere.
    KV_Mesh *parent = addMesh(), *child = addMesh();
    parent->setPosition({0.25, 0, 0});
    parent->add(child, true);
    addRoom(*child, {1, 1, 1}, {3, 3, 3});
    // It is the world position that lands on the step, so the child's place below its parent has
    // to make up for the 0.25.
    child->relocateCenter(1);
    expectNear(child->getWorldPosition(), {2, 2, 2});
}

TEST_F(MeshTransformTest, AWidenedDoorStaysOnItsHinge) {
    addRoom(*mesh, {0, 0, 0}, {1, 2, 0.25});
    mesh->makeDynamic(false);
    KV_Keyframe& open = *mesh->accessKeyframes()->begin()->second;
    const M_Matrix3d turn = M_Matrix3d().makeRotation({0, 1, 0}, 1);
    const Vector hinge(1, 0, 0); // a corner, while the pivot lies at the other end
    // The translation undoes what the turn does to the hinge: hinge * turn + hinge - hinge * turn
    // is the hinge again. After x is doubled the hinge lies at 2, and the keyframe needs a new
    // translation to keep it there.
    open.setMatrix({turn, hinge - hinge * turn});
    mesh->scale({2, 1, 1}, {}, nullptr);
    expectNear(Vector(2, 0, 0) * open.getMatrix(), {2, 0, 0});
}

TEST_F(MeshTransformTest, ScalesAlongItsAxesOrThoseOfAFrame) {
    addRoom(*mesh, {0, 0, 0}, {2, 2, 2});
    mesh->scale({2, 1, 1}, {1, 0, 0}, nullptr);
    expectNear(mesh->getObjectBBoxMin(), {-1, 0, 0});
    expectNear(mesh->getObjectBBoxMax(), {3, 2, 2});

    const Placement turned(M_Matrix3d().makeRotation({0, 0, 1}, 0.3f), {});
    // Uneven scaling along turned axes also shears the box, so normals cannot simply be scaled as
    // corners are; they must come out with unit length and still fit their faces.
    mesh->scale({1.5, 1, 0.5}, {0, 0, 0}, &turned);
    for (const KV_Polygon& polygon : mesh->m_polygons) {
        EXPECT_NEAR(polygon.m_normal.length(), 1, 1e-12);
        for (const KV_Edge& edge : polygon.m_edges)
            EXPECT_LT(polygon.getPlane().distance(edge.getLocal(0)), 1e-9);
    }
}

TEST_F(MeshTransformTest, BoundsOfAnEmptyMeshAreEmpty) {
    // A vertex that no polygon uses does not count, and empty bounds have their minimum above
    // their maximum.
    mesh->addVertex({5, 5, 5});
    EXPECT_GT(mesh->getObjectBBoxMin().x, mesh->getObjectBBoxMax().x);
    EXPECT_EQ(mesh->getBoundingRadius(), 0);
    EXPECT_EQ(mesh->getCenter(), Vector());
}

TEST_F(MeshTransformTest, RaysHitTheNearestFaceThatLooksAtThem) {
    mesh->setPosition({10, 0, 0});
    const auto faces = addRoom(*mesh, {-1, -1, -1}, {1, 1, 1});
    const Vector from(5, 0.1, 0.2), along(1, 0, 0);
    Vector hit;
    // Goes in as the limit and comes back as the distance of the hit, here 4, so it is set back to
    // 1000 before a fresh search.
    double distance = 1000;
    ASSERT_TRUE(mesh->intersectRay(hit, distance, from, along, false, false, nullptr));
    EXPECT_EQ(mesh->m_pLastHitPolygon, faces[2]);
    expectNear(hit, {9, 0.1, 0.2});
    EXPECT_FALSE(
        mesh->intersectRay(hit, distance, from, along, false, false, nullptr)); // nothing is nearer still

    distance = 1000;
    // Now in the mesh's own space: the start is shifted by the mesh's position of 10, and the hit
    // comes back at x = 1, not 11.
    ASSERT_TRUE(mesh->intersectRay(hit, distance, from - Vector(10, 0, 0), along, true, true, nullptr));
    EXPECT_EQ(mesh->m_pLastHitPolygon, faces[3]); // the near face looks away
    expectNear(hit, {1, 0.1, 0.2});

    distance = 1000;
    // A callback that returns true makes the ray pass through the face.
    EXPECT_FALSE(mesh->intersectRay(hit, distance, from, along, false, false,
                                    [](const KV_Polygon*, const KV_Material*, bool) { return true; }));
    EXPECT_EQ(mesh->m_pLastHitPolygon, nullptr);

    // A ray that runs exactly through an edge or a corner must not slip between the faces that
    // meet there.
    for (const Vector& edgeOrCorner : {Vector(9, 1, 0.2), Vector(9, 1, 1)}) {
        distance = 1000;
        const Vector way = (edgeOrCorner - from).normalize();
        EXPECT_TRUE(mesh->intersectRay(hit, distance, from, way, false, false, nullptr));
        expectNear(hit, edgeOrCorner);
    }
}
