/*
 * Pins down the conventions of the maths types with small cases that can be worked by hand:
 * rounding, row vectors, the order of matrix factors, planes, ranges and quaternions. Most results
 * of floating point go through expectNear or EXPECT_NEAR, while exact comparisons are kept for
 * values that must come out to the bit. Rotations are compared as matrices, since a quaternion and
 * its negative stand for the same one.
 */
#include "outside/maths/Interval2.h"
#include "outside/maths/Matrix4.h"
#include "outside/maths/Plane3.h"
#include "outside/maths/Quaternion.h"
#include "outside/maths/Range.h"

#include <gtest/gtest.h>

#include <cfenv>
#include <numbers>

using Vector = M_Vector3d;
using Matrix = M_Matrix3d;
using Placement = M_Matrix4x3d;
using Plane = M_Plane3d;

// As a float this is not exactly a quarter turn, so the cosine comes out near 4e-8 instead of 0;
// the comparisons need their tolerance.
static constexpr float quarterTurn = std::numbers::pi_v<float> / 2;

template <class T> static void expectNear(const M_Vector3Template<T>& a, const M_Vector3Template<T>& b) {
    // Each component may differ by just under 1e-6; on failure the first vector is printed.
    EXPECT_LT((a - b).maxNorm(), 1e-6) << a.x << ' ' << a.y << ' ' << a.z;
}

TEST(Scalar, RoundsToStepsHalfwayToEvenWhateverTheMode) {
    // 2.0124 / 0.0125 is 160.992, so the nearest step is the 161st.
    EXPECT_EQ(M_roundToStep(2.0124, 0.0125), 161 * 0.0125);
    const int mode = std::fegetround();
    for (int other : {FE_TONEAREST, FE_UPWARD, FE_TOWARDZERO}) {
        std::fesetround(other);
        // 2.5 lies halfway and goes to the even 2, as 3.5 goes to 4. Under FE_UPWARD a plain
        // rounding by mode would give 3, and under FE_TOWARDZERO -0.7 would give 0.
        EXPECT_EQ(M_roundToStep(2.5, 1), 2);
        EXPECT_EQ(M_roundToStep(3.5, 1), 4);
        EXPECT_EQ(M_roundToStep(-0.7, 1), -1);
    }
    // The mode belongs to the thread, so it would leak into the tests that follow. The EXPECT
    // checks do not leave the test when they fail, so this line is still reached.
    std::fesetround(mode);
}

TEST(Scalar, ZeroNeedsNoGuardAtTheCaller) {
    EXPECT_EQ(M_sqrt(0.0), 0);
    // Not a number counts as 0 here, unlike in std::sqrt, which would pass it on.
    EXPECT_EQ(M_sqrt(std::nan("")), 0);
    EXPECT_EQ(Vector().normalizeSafe(), Vector());
    EXPECT_EQ(divideSafe(Vector(1, 2, 3), 0.0), Vector());
    // Zero agrees with either sign.
    EXPECT_TRUE(sameSign(0.0, -1.0));
    EXPECT_FALSE(sameSign(1.0, -1.0));
}

TEST(Matrix, RowVectorsTurnFromXToY) {
    // The axis has the length 5, so this also shows that makeRotation does not need a unit axis.
    expectNear(Vector(1, 0, 0) * Matrix().makeRotation({0, 0, 5}, quarterTurn), {0, 1, 0});
    expectNear(Vector(0, 1, 0) * Matrix().makeRotation({1, 0, 0}, quarterTurn), {0, 0, 1});
    // Without an axis there is no turn, whatever the angle.
    EXPECT_EQ(Matrix().makeRotation({}, 1), Matrix::identity());
}

TEST(Matrix, ProductsAndInversesFollowTheOrderOfTheirFactors) {
    const Placement a(Matrix(1, 2, 0, 0, 1, 3, 4, 0, 1), {5, 6, 7});
    const Placement b(Matrix().makeRotation({1, 2, 3}, 0.7f), {-1, 0, 2});
    const Vector point(0.5, -2, 3);
    // The left factor acts first: a * b means a, then b.
    expectNear(point * (a * b), point * a * b);
    // a shears and scales, so a transpose would not do as its inverse. The copy keeps a for the
    // lines below.
    expectNear(point * a * Placement(a).invert(), point);
    // 1 * (1 - 0) - 2 * (0 - 12) = 25.
    EXPECT_DOUBLE_EQ(a.rotation.determinant(), 25);

    const M_Matrix4d wide = M_Matrix4d(a) * M_Matrix4d(b);
    const M_Vector4d result = M_Vector4d(point, 1) * wide;
    expectNear({result.x, result.y, result.z}, point * a * b);
    EXPECT_EQ(result.w, 1);
    // The first column of a: 1, 0, 4 from the rotation and 5 from the translation, which sits in
    // the last row.
    EXPECT_EQ(M_Matrix4d(a).transpose()[0], M_Vector4d(1, 0, 4, 5));
}

TEST(Matrix, OrthonormalizeKeepsTheFirstDirection) {
    // The first row keeps its direction. The second, (1, 5, 0), loses its 5 along y, and the
    // third, (3, 3, -4), loses both 3s, which leaves (0, 0, -4) to be scaled.
    const Matrix m = Matrix(0, 2, 0, 1, 5, 0, 3, 3, -4).orthonormalize();
    expectNear(m[0], {0, 1, 0});
    expectNear(m[1], {1, 0, 0});
    expectNear(m[2], {0, 0, -1});
}

TEST(Matrix, MirrorsAboutAPlaneOffTheOrigin) {
    const Plane plane({0, 3, 4}, {0, 0, 5});
    const Placement mirror = Placement().makeMirror(plane);
    const Vector point(1, 2, 3);
    // Halfway between a point and its image lies the foot on the plane. With the unit normal (0,
    // 0.6, 0.8) the point is at 1.2 + 2.4 - 4 = -0.4, the foot is (1, 2.24, 3.32), and going back
    // by the distance must return the point.
    expectNear((point * mirror + point) / 2 - plane.normal * -plane.signedDistance(point), point);
    expectNear(point * mirror * mirror, point);
}

TEST(Plane, MeetsLinesAheadOnly) {
    const Plane plane({0, 2, 0}, {0, 1, 0});
    // `hit` is also expected where `ahead` is false: a line that points away still reports where
    // it crosses the plane behind its start. A start on the plane counts as ahead.
    struct {
        Vector from, direction;
        bool ahead;
        Vector hit;
    } cases[] = {
        {{3, 5, 0}, {0, -1, 0}, true, {3, 1, 0}},    {{3, 5, 0}, {0, 1, 0}, false, {3, 1, 0}},
        {{0, -1, 0}, {1, 1, 0}, true, {2, 1, 0}},    {{0, 1, 0}, {0, -1, 0}, true, {0, 1, 0}},
        {{0, 5, 0}, {1, 0, 1}, false, {-9, -9, -9}}, // along the plane: nothing is written
    };
    for (const auto& line : cases) {
        Vector hit(-9, -9, -9);
        EXPECT_EQ(plane.intersectLine(hit, line.from, line.direction), line.ahead);
        expectNear(hit, line.hit);
    }
    // The plane is y = 1. An offset of 0.0002 passes and 0.0003 fails with 0.0005, which fits a
    // layer of that thickness with half on each side.
    EXPECT_TRUE(plane.containsPoint({7, 1.0002, 7}, 0.0005));
    EXPECT_FALSE(plane.containsPoint({7, 1.0003, 7}, 0.0005));
    Vector point(1, 9, 2), direction(1, 9, 2);
    plane.projectPoint(point);
    // A direction loses its whole part along the normal and gets y = 0, while the point above
    // lands on the plane at y = 1.
    plane.projectVector(direction);
    expectNear(point, {1, 1, 2});
    expectNear(direction, {1, 0, 2});
}

TEST(Range, TouchingIsNoOverlap) {
    using Range = M_Range<double>;
    EXPECT_FALSE((Range{0, 1}.overlaps({1, 2})));
    EXPECT_TRUE((Range{0, 1}.overlaps({0.5, 2})));

    using Interval = M_Interval2Template<double>;
    Interval common;
    // Touching ends have no common interval, just as they are no overlap.
    EXPECT_FALSE(Interval::intersect({0, 1}, {1, 2}, common));
    EXPECT_TRUE(Interval::intersect({0, 3}, {1, 5}, common));
    EXPECT_EQ(common, (Interval{1, 3}));
}

TEST(Quaternion, KeepsEveryRotation) {
    // Half turns take the branches without a w.
    for (const M_Vector3& axis :
         {M_Vector3(1, 0, 0), M_Vector3(0, 1, 0), M_Vector3(0, 0, 1), M_Vector3(1, 2, 3)})
        for (float angle : {0.0f, 1.0f, 3.1f, 2 * quarterTurn}) {
            // 3.1 is just short of a half turn, where w is only about 0.02 and small errors weigh
            // most.
            const M_Matrix3 rotation = M_Matrix3().makeRotation(axis, angle);
            const M_Matrix3 back = M_Quaternion(rotation).toMatrix();
            for (int row = 0; row < 3; ++row) expectNear(back[row], rotation[row]);
        }
}

TEST(Quaternion, BlendsAtEvenSpeedAndThroughHalfTurns) {
    const auto turned = [](float angle) { return M_Quaternion(M_Matrix3().makeRotation({0, 1, 0}, angle)); };
    const auto matrix = [](const M_Quaternion& q) { return q.toMatrix()[0]; };
    for (float t : {0.0f, 0.25f, 1.0f}) {
        // Even speed means that a quarter of the way from 0 to 2 is a turn by 0.5.
        expectNear(matrix(M_Quaternion::slerp(turned(0), turned(2), t)), matrix(turned(2 * t)));
        expectNear(matrix(M_Quaternion::slerp(turned(1), turned(1), t)), matrix(turned(1)));
    }
    // Both ends are the same rotation but opposite as four numbers, with a dot product of -1. The
    // sine that slerp usually divides by is 0 there, so the result must still have unit length, at
    // 45 degrees from the start.
    const M_Quaternion opposite = M_Quaternion::slerp(turned(1), -turned(1), 0.5f);
    EXPECT_NEAR(opposite.dot(opposite), 1, 1e-5);
    EXPECT_NEAR(opposite.dot(turned(1)), std::sqrt(0.5f), 1e-5);
}
