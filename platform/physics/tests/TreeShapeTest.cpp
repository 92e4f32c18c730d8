/*
 * Checks the tree that finds a mesh's triangles for rays and boxes, and its stored form. Random
 * triangles are searched both through the tree and one by one, and the answers must agree. Stored
 * bytes must load into a tree that answers alike, while damaged ones must either be refused or
 * still give a complete tree. The random numbers have fixed seeds, so a failing round can be
 * repeated.
 */
#include "platform/physics/tests/Fixtures.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>

namespace {

using namespace physicstest;

// Triangles of all sizes, some of them flat along an axis or without any area.
Mesh makeRubble(int triangles) {
    // The same count gives the same mesh again, which the test of stored trees relies on. Every
    // fifth triangle has no extent along y, and every fiftieth has its third corner in the middle
    // of a side, so its area is zero.
    Mesh mesh;
    std::mt19937 random(5);
    std::uniform_real_distribution<float> place(-20, 20), size(-2, 2);
    for (int i = 0; i < triangles; ++i) {
        const hkVector4 a(place(random), place(random), place(random));
        const hkVector4 side(size(random), i % 5 == 0 ? 0 : size(random), size(random));
        const hkVector4 other(size(random), i % 5 == 0 ? 0 : size(random), size(random));
        mesh.add(a, a + side, i % 50 == 0 ? a + side * 0.5f : a + other);
    }
    return mesh;
}

struct Triangle {
    Triangle(const Mesh& mesh, int index) {
        for (int i = 0; i < 3; ++i) {
            const float* v = mesh.vertices.data() + 3 * mesh.indices[3 * index + i];
            corners[i] = {v[0], v[1], v[2]};
        }
    }
    hkVector4 corners[3];
};

// In double precision, so that the two only differ where a ray grazes an edge.
double hitFraction(const Triangle& t, const hkVector4& from, const hkVector4& to) {
    using Vector = std::array<double, 3>;
    const auto minus = [](const hkVector4& a, const hkVector4& b) {
        return Vector{double(a.x) - b.x, double(a.y) - b.y, double(a.z) - b.z};
    };
    const auto cross = [](const Vector& a, const Vector& b) {
        return Vector{a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
    };
    const auto dot = [](const Vector& a, const Vector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; };
    const Vector ab = minus(t.corners[1], t.corners[0]), ac = minus(t.corners[2], t.corners[0]);
    const Vector way = minus(to, from), start = minus(from, t.corners[0]);
    const Vector p = cross(way, ac), q = cross(start, ab);
    // Solves for the place where the ray meets the triangle's plane: u and v are the shares of the
    // two sides, f the part of the way. A ray parallel to the plane, or a triangle without area,
    // gives a scale of zero and counts as a miss. The sign of the scale is not looked at, so both
    // faces can be hit.
    const double scale = dot(ab, p), u = dot(start, p) / scale, v = dot(way, q) / scale,
                 f = dot(ac, q) / scale;
    return scale != 0 && u >= 0 && v >= 0 && u + v <= 1 && f > 0 && f < 1 ? f : 1;
}

TEST(TreeShape, RaysFindTheNearestTriangle) {
    const Mesh mesh = makeRubble(3000);
    const auto shape = mesh.makeShape();
    std::mt19937 random(6);
    std::uniform_real_distribution<float> place(-22, 22);
    int hits = 0;
    for (int i = 0; i < 2000; ++i) {
        const hkVector4 from(place(random), place(random), place(random));
        // Every fourth one runs along an axis.
        const hkVector4 to = i % 4 ? hkVector4(place(random), place(random), place(random))
                                   : hkVector4(from.x, place(random), from.z);
        double nearest = 1;
        for (int t = 0; t < mesh.get().triangleCount; ++t)
            nearest = std::min(nearest, hitFraction({mesh, t}, from, to));
        hkShape::hkRayResults results;
        EXPECT_EQ(shape->castRay(from, to, results), nearest < 1) << i;
        EXPECT_NEAR(results.fraction, nearest, 1e-4) << i;
        if (nearest == 1) continue;
        ++hits;
        EXPECT_NEAR(results.normal.length3(), 1, 1e-5f);
        EXPECT_LE(results.normal.dot3(to - from), 0);
        // The results still hold the first hit, and its fraction limits the second cast. The same
        // triangle at the same distance must not count as nearer.
        EXPECT_FALSE(shape->castRay(from, to, results)) << "no nearer one";
    }
    EXPECT_GT(hits, 500);
}

TEST(TreeShape, BoxesFindAllTrianglesThatTheyTouch) {
    const Mesh mesh = makeRubble(2000);
    const auto shape = mesh.makeShape();
    std::mt19937 random(8);
    std::uniform_real_distribution<float> place(-20, 20), size(0.1f, 3), turn(-1, 1);
    std::size_t found = 0, touched = 0;
    for (int i = 0; i < 300; ++i) {
        const hkQuaternion rotation(turn(random), turn(random), turn(random), 1);
        const hkTransform box{rotation.getRotation(), {place(random), place(random), place(random)}};
        const hkVector4 half(size(random), size(random), 20 * size(random));
        hkArray<int> triangles;
        shape->queryBox(box, half, triangles);
        found += triangles.size();
        for (int t = 0; t < mesh.get().triangleCount; ++t) {
            // Points all over the triangle.
            const Triangle triangle(mesh, t);
            // Fifteen points spread over the triangle are moved into the box's own space. One of
            // them inside proves that the two touch. If none is, they may touch all the same, so
            // such a triangle may be reported or not.
            bool inside = false;
            for (float u = 0; u <= 1; u += 0.25f)
                for (float v = 0; u + v <= 1; v += 0.25f) {
                    const hkVector4 point =
                        box.transformBack(triangle.corners[0] * (1 - u - v) + triangle.corners[1] * u +
                                          triangle.corners[2] * v);
                    inside |= std::abs(point.x) <= half.x && std::abs(point.y) <= half.y &&
                              std::abs(point.z) <= half.z;
                }
            if (!inside) continue;
            ++touched;
            EXPECT_THAT(triangles, testing::Contains(t));
        }
    }
    EXPECT_GT(touched, 500);
    EXPECT_LT(found, touched * 3); // and hardly any others
}

TEST(TreeShape, StoredTreesComeBackAndHoldTheSameBytes) {
    // Two meshes with equal contents but separate memory, so the bytes must depend on the contents
    // alone.
    const Mesh mesh = makeRubble(500), same = makeRubble(500);
    const auto code = hkMoppCode::compile(mesh.get());
    const hkArray<std::uint8_t> bytes = code->save();
    EXPECT_EQ(hkMoppCode::compile(same.get())->save(), bytes);

    const auto loaded =
        hkMoppCode::load(mesh.get(), code->getInfo(), bytes.data(), static_cast<int>(bytes.size()));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->save(), bytes);
    const hkTreeShape shape(mesh.get(), code), again(mesh.get(), loaded);
    hkArray<int> triangles, others;
    for (float x = -20; x < 20; x += 3) {
        const hkAabb box{{x, -5, -5}, {x + 2, 5, 5}};
        shape.queryAabb(box, triangles);
        again.queryAabb(box, others);
        EXPECT_EQ(triangles, others);
    }
}

TEST(TreeShape, DamagedTreesAreRefusedOrStillFindEverything) {
    Mesh mesh = makeRubble(40);
    const auto code = hkMoppCode::compile(mesh.get());
    const hkArray<std::uint8_t> bytes = code->save();
    const int size = static_cast<int>(bytes.size());
    for (int i = 0; i < size; ++i)
        for (int change : {1, 0x80, 0xFF}) {
            hkArray<std::uint8_t> damaged = bytes;
            // Flips the lowest bit, the highest bit or all eight. Loading may fail, but a tree
            // that does load has to report all 40 triangles, each of them once, for a box larger
            // than the whole mesh.
            damaged[i] ^= change;
            const auto loaded = hkMoppCode::load(mesh.get(), code->getInfo(), damaged.data(), size);
            if (!loaded) continue;
            hkArray<int> triangles;
            hkTreeShape(mesh.get(), loaded).queryAabb({{-30, -30, -30}, {30, 30, 30}}, triangles);
            std::sort(triangles.begin(), triangles.end());
            EXPECT_EQ(triangles.size(), 40);
            EXPECT_EQ(std::unique(triangles.begin(), triangles.end()), triangles.end());
        }
    // Bytes that are cut short must be refused, also at 12, the length that suffices for the empty
    // mesh in the next test.
    for (int length : {0, 5, 12, size - 4, size - 1})
        EXPECT_FALSE(hkMoppCode::load(mesh.get(), code->getInfo(), bytes.data(), length)) << length;
    // The bytes are undamaged here, but one coordinate differs from the mesh they were made for.
    mesh.vertices[7] += 1; // another mesh
    EXPECT_FALSE(hkMoppCode::load(mesh.get(), code->getInfo(), bytes.data(), size));
}

TEST(TreeShape, MayBeEmptyOrASingleTriangle) {
    const Mesh empty;
    // The saved bytes are a temporary that is gone after this statement, though the loaded tree is
    // used further on.
    const auto code = hkMoppCode::load(empty.get(), {}, hkMoppCode::compile(empty.get())->save().data(), 12);
    ASSERT_TRUE(code);
    const auto shape = std::make_shared<hkTreeShape>(empty.get(), code);
    hkShape::hkRayResults results;
    EXPECT_FALSE(shape->castRay({0, 1, 0}, {0, -1, 0}, results));
    hkRigidBody body(fixed(shape));
    hkWorld world{{}};
    world.add(body);
    // A body without any triangles must also get through being added and stepped.
    world.step(0.01f);

    Mesh single;
    single.add({-1, 0, -1}, {0, 0, 2}, {2, 0, -1});
    // The ray into the empty tree has left nothing nearer in the results, so they can serve again.
    // The ray meets the triangle from above, and the normal points back up towards its start.
    EXPECT_TRUE(single.makeShape()->castRay({0, 1, 0}, {0, -1, 0}, results));
    EXPECT_EQ(results.triangle, 0);
    EXPECT_EQ(results.normal, hkVector4(0, 1, 0));
}

} // namespace
