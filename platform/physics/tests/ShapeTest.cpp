/*
 * Checks convex hulls, mass properties, ray casts, rotations and the tests for faulty or concave
 * meshes. Expected values come from formulas, from walking along a ray in small steps, or from a
 * closed box that is damaged in one known way at a time. The mesh tests share that box:
 * makeClosedBox builds it, and makeBoxWithATopOfFour replaces its top with four triangles around a
 * movable point. Its order of corners and triangles therefore matters, because the tests change
 * indices by position.
 */
#include "platform/physics/Shape.h"

#include "platform/physics/Geometry.h"
#include "platform/physics/tests/Fixtures.h"

#include <gmock/gmock.h>

#include <numbers>
#include <random>

namespace {

using namespace physicstest;

constexpr float Pi = std::numbers::pi_v<float>;

// The extra points go in front, so the hull meets them before the corners, and the last corner
// comes twice. None of them may add a plane or a vertex. A plane has a unit normal and gives at
// most zero, but for rounding, for the points of the hull.
TEST(Hull, HasEachSideOnceWhateverLiesInside) {
    hkArray<hkVector4> points = boxCorners({0, 0, 0}, {2, 1, 3});
    points.insert(points.begin(), {1, 0.5f, 1}); // inside
    points.insert(points.begin(), {1, 1, 1});    // on a side
    points.push_back(points.back());
    const hkHull hull = hkComputeHull(points);
    EXPECT_EQ(hull.planes.size(), 6);
    EXPECT_EQ(hull.vertices.size(), 8);
    for (const hkVector4& plane : hull.planes) {
        EXPECT_NEAR(plane.length3(), 1, 1e-6f);
        int touching = 0;
        for (const hkVector4& point : points) {
            EXPECT_LT(plane.dot3(point) + plane.w, 1e-5f);
            touching += plane.dot3(point) + plane.w > -1e-5f;
        }
        EXPECT_GE(touching, 4);
    }
}

TEST(Hull, IsEmptyForFlatPoints) {
    hkArray<hkVector4> points;
    for (int i = 0; i < 60; ++i) {
        const float x = static_cast<float>(i % 8), y = static_cast<float>(i / 8);
        // All points lie on one tilted plane, but every second one is raised by 0.0001, which
        // still has to count as flat. The point added later is 4 above that plane and makes a real
        // hull possible.
        points.push_back({x, y, x * 0.3f + y * 0.7f + (i % 2 ? 1e-4f : 0)}); // but for rounding
    }
    EXPECT_TRUE(hkComputeConvexHull(points).empty());
    points.push_back({1, 1, 5});
    EXPECT_GE(hkComputeConvexHull(points).size(), 4);
    EXPECT_TRUE(hkComputeConvexHull({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}).empty());
    EXPECT_TRUE(hkComputeConvexHull(hkArray<hkVector4>(10, {1, 2, 3})).empty());
}

// The inertia is for a mass of one, whatever the volume. A box of 1 by 2 by 4 has (1 + 4) / 12
// about its longest axis and (4 + 16) / 12 about its shortest. Turning and moving it changes only
// the centre. A list adds up the surfaces of its parts, so two touching cubes have 12, including
// the sides where they meet. The capsule is so thin that it counts as a rod, with 5 * 5 / 12.
TEST(Shape, KnowsItsMass) {
    const hkTransform place{hkQuaternion(0.2f, 0.5f, 0.1f, 0.8f).getRotation(), {1, 2, 3}};
    const auto box = makeHull(boxCorners({0, 0, 0}, {1, 2, 4}));
    const struct {
        std::shared_ptr<const hkShape> shape;
        float volume, surface;
        hkVector4 centre;
        float smallest, largest; // inertia about any axis
    } cases[] = {
        {box, 8, 28, {0.5f, 1, 2}, 5 / 12.0f, 20 / 12.0f},
        {std::make_shared<hkTransformShape>(box, place), 8, 28, place.transform({0.5f, 1, 2}), 5 / 12.0f,
         20 / 12.0f},
        {std::make_shared<hkSphereShape>(0.5f), Pi / 6, Pi, {}, 0.1f, 0.1f},
        // Two cubes a metre apart: each 1/6 about itself, and half a metre from the middle.
        {std::make_shared<hkListShape>(hkArray<std::shared_ptr<const hkShape>>{
             makeHull(boxCorners({0, 0, 0}, {1, 1, 1})), makeHull(boxCorners({0, 1, 0}, {1, 2, 1}))}),
         2,
         12,
         {0.5f, 1, 0.5f},
         1 / 6.0f,
         1 / 6.0f + 0.25f},
        {std::make_shared<hkCapsuleShape>(hkVector4(0, 0, 0), hkVector4(3, 0, 4), 1e-3f),
         5 * Pi * 1e-6f,
         10 * Pi * 1e-3f,
         {1.5f, 0, 2},
         0,
         25 / 12.0f}};
    for (const auto& [shape, volume, surface, centre, smallest, largest] : cases) {
        const hkMassProperties mass = shape->getMassProperties();
        EXPECT_NEAR(mass.volume, volume, volume * 1e-3f);
        EXPECT_NEAR(mass.surfaceArea, surface, surface * 1e-3f);
        EXPECT_LT((mass.principalFrame.translation - centre).length3(), 1e-4f);
        EXPECT_NEAR(std::min({mass.inertia.x, mass.inertia.y, mass.inertia.z}), smallest, 1e-3f);
        EXPECT_NEAR(std::max({mass.inertia.x, mass.inertia.y, mass.inertia.z}), largest, 1e-2f);
    }
}

// Where a point walking along the ray first comes inside.
TEST(Shape, RaysEnterWhereItBegins) {
    const auto box = makeBox(1, 2, 0.5f);
    const auto isInBox = [](const hkVector4& p) {
        return std::abs(p.x) < 0.5f && std::abs(p.y) < 1 && std::abs(p.z) < 0.25f;
    };
    const auto isInBall = [](const hkVector4& p) { return p.length3() < 0.8f; };
    const auto isInCapsule = [](const hkVector4& p) {
        // The nearest place on the axis from (0, 0, 0) to (1, 0, 1), as a part of its length.
        // Clamping gives the round ends: (3, 0, 1) yields 2, and so the end at 1.
        const float t = std::clamp((p.x + p.z) / 2, 0.0f, 1.0f);
        return (p - hkVector4(t, 0, t)).length3() < 0.4f;
    };
    const hkTransform place{hkQuaternion(0.2f, 0.5f, 0.1f, 0.8f).getRotation(), {0.3f, 0.2f, 0.1f}};
    const std::pair<std::shared_ptr<const hkShape>, std::function<bool(const hkVector4&)>> cases[] = {
        {box, isInBox},
        {std::make_shared<hkSphereShape>(0.8f), isInBall},
        {std::make_shared<hkCapsuleShape>(hkVector4(0, 0, 0), hkVector4(1, 0, 1), 0.4f), isInCapsule},
        {std::make_shared<hkListShape>(hkArray<std::shared_ptr<const hkShape>>{
             std::make_shared<hkTransformShape>(box, place), std::make_shared<hkSphereShape>(0.8f)}),
         [&](const hkVector4& p) { return isInBox(place.transformBack(p)) || isInBall(p); }}};
    std::mt19937 random(3);
    std::uniform_real_distribution<float> coordinate(-2, 2);
    for (const auto& [shape, isInside] : cases) {
        int hits = 0;
        for (int i = 0; i < 400; ++i) {
            const hkVector4 from(coordinate(random), coordinate(random), coordinate(random));
            const hkVector4 to(coordinate(random), coordinate(random), coordinate(random));
            if (isInside(from)) continue;
            float entered = 1;
            // Walks in thousandths of the ray and stops at the first point inside, so the result
            // is late by up to one step. The comparison below permits two. One means that the ray
            // never came inside.
            for (float f = 0; f < 1 && entered == 1; f += 1e-3f)
                if (isInside(from + (to - from) * f)) entered = f;
            hkShape::hkRayResults results;
            shape->castRay(from, to, results);
            if (entered == 1 && results.fraction < 1) continue; // it cuts a corner between two of the points
            EXPECT_NEAR(results.fraction, entered, 2e-3f);
            if (entered == 1) continue;
            ++hits;
            const hkVector4 point = from + (to - from) * results.fraction;
            // A millimetre along the normal must be outside and a millimetre against it inside,
            // which fails for a normal that points the wrong way.
            EXPECT_FALSE(isInside(point + results.normal * 1e-3f));
            EXPECT_TRUE(isInside(point - results.normal * 1e-3f));
        }
        EXPECT_GT(hits, 20) << &shape - &cases[0].first;
    }
}

// Several of these do not have length one, and yet the columns must come out as those of a pure
// rotation. Three have w = 0, a half turn, where the way back from the matrix cannot rely on w.
// Columns are compared, because a quaternion and its negative mean the same rotation.
TEST(Shape, QuaternionsTurnLikeTheirRotation) {
    for (const hkQuaternion& q :
         {hkQuaternion(0, 0, 0, 1), hkQuaternion(1, 0, 0, 0), hkQuaternion(0, 1, 0.1f, 0),
          hkQuaternion(0, 0.1f, -1, 0), hkQuaternion(0.3f, -0.5f, 0.7f, 0.4f)}) {
        const hkRotation rotation = q.getRotation(), again = hkQuaternion(rotation).getRotation();
        EXPECT_LT((rotation.columns[0].cross(rotation.columns[1]) - rotation.columns[2]).length3(), 1e-5f);
        for (int i = 0; i < 3; ++i) EXPECT_LT((rotation.columns[i] - again.columns[i]).length3(), 1e-5f);
    }
    // A quarter turn about the vertical axis takes x to -z.
    const float half = std::sqrt(0.5f);
    EXPECT_NEAR(hkQuaternion(0, half, 0, half).getRotation().rotate({1, 0, 0}).z, -1, 1e-6f);
}

Mesh makeClosedBox(float size) {
    Mesh mesh;
    for (const hkVector4& corner : boxCorners({0, 0, 0}, {size, size, size}))
        mesh.vertices.insert(mesh.vertices.end(), {corner.x, corner.y, corner.z});
    // Two triangles for each side, all wound the same way round, so each edge is used once in
    // either direction. The third row starts with the top, made of corners 2, 3, 6 and 7.
    mesh.indices = {0, 2, 1, 1, 2, 3, 4, 5, 6, 5, 7, 6, 0, 1, 4, 1, 5, 4,
                    2, 6, 3, 3, 6, 7, 0, 4, 2, 2, 4, 6, 1, 3, 5, 3, 7, 5};
    return mesh;
}

// The flags must match exactly, so one fault must also report what follows from it and nothing
// more. Without the last triangle, corner 7 keeps two of its three triangles, and the test expects
// that to count as loose.
TEST(Geometry, TellsAllThatIsWrongWithAPolytope) {
    const std::pair<unsigned, void (*)(Mesh&)> cases[] = {
        {0, [](Mesh&) {}},
        {hkBadEdges, [](Mesh& mesh) { std::swap(mesh.indices[0], mesh.indices[1]); }},
        {hkBadEdges | hkLooseVertices, [](Mesh& mesh) { mesh.indices.resize(mesh.indices.size() - 3); }},
        {hkLooseVertices,
         [](Mesh& mesh) {
             mesh.vertices.insert(mesh.vertices.end(), {9, 9, 9});
         }},
        {hkBadTriangles | hkBadEdges | hkZeroAreaTriangles,
         [](Mesh& mesh) { mesh.indices[4] = mesh.indices[3]; }},
        {hkBadTriangles | hkBadEdges | hkLooseVertices | hkZeroAreaTriangles,
         [](Mesh& mesh) { mesh.indices[0] = 900; }},
        {hkNotConnected,
         [](Mesh& mesh) {
             const Mesh other = makeClosedBox(1);
             // The second box lies in the same place but has vertex numbers of its own, from 8 on.
             // Each box is whole, so only the connection is missing.
             for (std::uint16_t index : other.indices) mesh.indices.push_back(index + 8);
             mesh.vertices.insert(mesh.vertices.end(), other.vertices.begin(), other.vertices.end());
         }},
        {hkZeroAreaTriangles,
         [](Mesh& mesh) {
             // Triangles with sides of 0.004 have an area of 0.000008, just below the limit of
             // 0.00001 passed to the test.
             for (float& v : mesh.vertices) v *= 0.004f;
         }},
        {hkTooFewVertices | hkLooseVertices | hkBadEdges, [](Mesh& mesh) {
             mesh = {};
             mesh.add({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
         }}};
    for (const auto& [errors, change] : cases) {
        Mesh mesh = makeClosedBox(1);
        change(mesh);
        EXPECT_EQ(hkTestPolytope(mesh.get(), 1e-5f), errors);
    }
}

// Triangles that meet in a point.
Mesh makeBoxWithATopOfFour(const hkVector4& middle) {
    Mesh mesh = makeClosedBox(1);
    mesh.vertices.insert(mesh.vertices.end(), {middle.x, middle.y, middle.z});
    // Takes out the two triangles of the top. The four new ones follow the same outline, 2, 6, 7,
    // 3, in the same direction, so their edges still match those of the neighbouring sides.
    mesh.indices.erase(mesh.indices.begin() + 18, mesh.indices.begin() + 24);
    for (const auto& [a, b] : {std::pair(2, 6), std::pair(6, 7), std::pair(7, 3), std::pair(3, 2)})
        mesh.indices.insert(mesh.indices.end(),
                            {static_cast<std::uint16_t>(a), static_cast<std::uint16_t>(b), 8});
    return mesh;
}

TEST(Geometry, ConvexityAllowsForTheTolerance) {
    Mesh mesh = makeClosedBox(1);
    EXPECT_TRUE(hkTestConvexity(mesh.get(), 0.001f));
    // The middle of the top sinks by this much. 0.0003 is within the tolerance of 0.001, and 0.01
    // is not.
    for (const auto& [rise, isConvex] : {std::pair(0.0003f, true), std::pair(0.01f, false)}) {
        const Mesh dented = makeBoxWithATopOfFour({0.5f, 1 - rise, 0.5f});
        EXPECT_EQ(hkTestPolytope(dented.get(), 1e-5f), 0);
        EXPECT_EQ(hkTestConvexity(dented.get(), 0.001f), isConvex);
    }
    // Each of the twelve triangles has an area of 0.5, which lies between the two limits.
    EXPECT_THAT(hkFindZeroAreaTriangles(mesh.get(), 0.6f), testing::SizeIs(12));
    EXPECT_THAT(hkFindZeroAreaTriangles(mesh.get(), 0.4f), testing::IsEmpty());
}

// Scenes tell their vertices with six digits, which tilts the thin triangles of a bevel.
TEST(Geometry, ThinTrianglesMakeNoCrateConcave) {
    for (int i = 0; i < 40; ++i) {
        const float f = static_cast<float>(i);
        const hkRotation turn = hkQuaternion(f, 7 - 0.3f * f, 0.1f * f, 5).getRotation();
        // The point is 0.0002 from one edge of the top, which leaves a very thin triangle there.
        // Rounding can move a corner by 0.0000005, and over that width this tilts the triangle by
        // about 0.0025. Across a metre that makes 2.5 mm, more than the tolerance, and yet the box
        // must pass as convex.
        Mesh mesh = makeBoxWithATopOfFour({0.5f, 1, 0.9998f});
        for (std::size_t v = 0; v < mesh.vertices.size(); v += 3) {
            const hkVector4 place =
                turn.rotate({mesh.vertices[v], mesh.vertices[v + 1], mesh.vertices[v + 2]});
            for (int k = 0; k < 3; ++k) mesh.vertices[v + k] = std::round(place[k] * 1e6f) / 1e6f;
        }
        EXPECT_TRUE(hkTestConvexity(mesh.get(), 0.001f)) << i;
    }
}

} // namespace
