/*
 * Checks the fast roots, planar projection and its way back, text output and streaming. The
 * planar-space tests use numbers that can be worked out by hand, and pin that a basis without an
 * inverse is refused on recalculation, copying, construction and reading. Results that pass
 * through a rotation are compared with a tolerance, while streamed values must come back exactly.
 */
#include "bedrock/System.h"
#include "outside/mathgfx/FastInverseSqrt.h"
#include "outside/mathgfx/PlanarSpace3.h"
#include "outside/mathgfx/Stream.h"
#include "platform/mfc/String.h"
#include "testkit/Errors.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <numbers>

using Vector = M_Vector3d;
using Matrix = M_Matrix3d;
using Placement = M_Matrix4x3d;
using Space = M_PlanarSpace3d;

template <class T> static void expectNear(const M_Vector3Template<T>& a, const M_Vector3Template<T>& b) {
    EXPECT_LT((a - b).maxNorm(), 1e-6) << a.x << ' ' << a.y << ' ' << a.z;
}

TEST(Scalar, FastRootsAreClose) {
    EXPECT_EQ(M_fastInverseSqrt(0), 0);
    EXPECT_EQ(M_fastSqrt(0), 0);
    for (float x : {1e-6f, 0.3f, 0.5f, 1.0f, 1.99f, 2.0f, 3.0f, 4e9f}) {
        // Multiplying by the true root makes the error relative, so one tolerance serves 1e-6 and
        // 4e9 alike. Zero would give 0 here instead of 1, hence its own checks above.
        EXPECT_NEAR(M_fastInverseSqrt(x) * std::sqrt(x), 1, 0.01) << x;
        EXPECT_NEAR(M_fastSqrt(x) / std::sqrt(x), 1, 0.0002) << x;
    }
}

TEST(PlanarSpace, ProjectsAndReturns) {
    Space space({}, {1, 2, 3});
    space.offset = {0.5, 0};
    // The origin is subtracted, the offset added and the height dropped: 2 - 1 + 0.5 = 1.5. With a
    // U length of 2, x = 3 gives (3 - 1) / 2 + 0.5, again 1.5.
    EXPECT_EQ(space.project({2, 2, 9}), M_Vector2d(1.5, 0));
    space.setULength(2);
    EXPECT_EQ(space.project({3, 2, 9}), M_Vector2d(1.5, 0));
    expectNear(space.unproject({1.5, 0}), {3, 2, 3});

    space.transform(Matrix().makeRotation({0, 1, 0}, std::numbers::pi_v<float> / 2));
    expectNear(space.normal, {1, 0, 0});
    // The point lies on the plane x = 1, so it comes back only if the turn leaves the origin in
    // place.
    expectNear(space.unproject(space.project({1, 7, -4})), {1, 7, -4});
}

TEST(PlanarSpace, RefusesABasisWithoutExtent) {
    Space space;
    space.basis[1] = space.basis[0];
    for (const auto& attempt : std::initializer_list<std::function<void()>>{
             [&] { space.updateInverse(); }, [&] { Space copy(space); }, [&] { Space(space.basis, {}); }})
        EXPECT_EQ(testkit::errorOf<M_PlanarSpace3Exception_Singular>(attempt), "M_PlanarSpace3 is singular!");
}

TEST(Text, ShowsVectors) { EXPECT_EQ(Vector(1, -2.5, 0).toString("%.2lf"), "(1.00, -2.50, 0.00)"); }

TEST(Text, LinesUpTheRowsOfAMatrix) {
    // Static, so that the lambda can use it without a capture.
    static std::string log;
    const auto previous = Sys->setVerboseCallback([](const char* text) { log += text; });
    Matrix().print("view");
    Matrix().print(nullptr);
    Sys->setVerboseCallback(previous);
    EXPECT_THAT(log, testing::EndsWith("       (  1.000   0.000   0.000)\n"
                                       "view = (  0.000   1.000   0.000)\n"
                                       "       (  0.000   0.000   1.000)\n"
                                       "(  1.000   0.000   0.000)\n"
                                       "(  0.000   1.000   0.000)\n"
                                       "(  0.000   0.000   1.000)\n"));
}

TEST(Stream, KeepsDoublesAndPlanarSpaces) {
    R_MemoryFile file(64);
    const Placement placement(Matrix(1, 2, 3, 4, 5, 6, 7, 8, 10), {0.1, 0.2, 0.3});
    Space space(placement.rotation, {1, 2, 3});
    space.offset = {0.25, 0.5};
    Space flat = space;
    // Set after the copy, because copying a space whose basis has two equal rows throws.
    flat.basis = Matrix(1, 1, 1, 1, 1, 1, 0, 0, 1);
    file << placement << space << flat;
    EXPECT_EQ(file.getSize(), (12 + 17 + 17) * 9u); // a tag before each double

    file.toRead();
    Placement placementBack;
    Space spaceBack;
    file >> placementBack >> spaceBack;
    EXPECT_EQ(placementBack, placement);
    EXPECT_EQ(spaceBack.basis, space.basis);
    EXPECT_EQ(spaceBack.project({4, 5, 6}), space.project({4, 5, 6}));
    // The flat space is read to its end before it is refused, so nothing remains in the file.
    EXPECT_THROW(file >> spaceBack, M_PlanarSpace3Exception_Singular*);
    EXPECT_EQ(file.getRemaining(), 0u);
}
