/*
 * Tests the lumigraph from its parts upwards: the axes of a point cloud, the portal's frame, the
 * grid, the light in it and the stored form. The helper portal builds a lumigraph on a wall in the
 * plane x = 5 that faces along x, so that expected numbers can be worked out by hand. Added light
 * first waits in a queue, which flushSplats or writing works off before samples are compared.
 * Equal bytes before and after a refused call show that it changed nothing.
 */
#include "gi/scene/Covariance.h"
#include "gi/scene/tests/SampleScene.h"

#include <gmock/gmock.h>

using namespace GI;

namespace {

// A rectangle in a wall that looks along x.
std::vector<M_Vector3> wall(float width, float height) {
    // The corners go round the rectangle, with the height along y and the width along z.
    return {{5, 0, 0}, {5, height, 0}, {5, height, width}, {5, 0, width}};
}

Lumigraph portal(float width = 2, float height = 2, int directions = 16, float density = 8) {
    const std::vector<M_Vector3> vertices = wall(width, height);
    LumigraphSettings settings(directions, directions);
    settings.vertices = vertices;
    // Three units long, while the frame is expected to hold the unit vector (1, 0, 0).
    settings.normal = {3, 0, 0};
    settings.density = density;
    Lumigraph result;
    result.build(settings);
    return result;
}

struct Sums {
    double radiance = 0, luminance = 0;
    // Only red is summed for the radiance, so it compares with the red light put in, while the
    // luminance is summed by cell.
    explicit Sums(const Lumigraph& lumigraph) {
        const LumigraphSettings& s = lumigraph.settings();
        for (int x = 0; x < s.spatialResX; ++x) {
            for (int y = 0; y < s.spatialResY; ++y) {
                luminance += lumigraph.cellLuminance(x, y);
                for (int u = 0; u < s.dirResU; ++u)
                    for (int v = 0; v < s.dirResV; ++v) radiance += lumigraph.radiance(x, y, u, v).r;
            }
        }
    }
};

TEST(SymmetricEigen, findsTheAxes) {
    M_Matrix3 vectors;
    M_Vector3 values;
    symmetricEigen({{1, 0, 0}, {0, 3, 0}, {0, 0, 2}}, vectors, values);
    EXPECT_EQ(values, M_Vector3(3, 2, 1));
    // The eigenvectors are the columns, in the order of the falling values: y for 3, z for 2, x
    // for 1. Their signs are free.
    for (int k = 0; k < 3; ++k) EXPECT_EQ(std::abs(vectors[k == 0 ? 1 : k == 1 ? 2 : 0][k]), 1);

    const std::vector<M_Vector3> points = {{1, 2, 3}, {4, 1, 0}, {-2, 5, 1}, {0, 0, 7}, {3, 3, 3}};
    M_Matrix3 matrix;
    M_Vector3 mean;
    covariance(points, matrix, mean);
    // The x values add up to 6, so the mean is 6 / 5 = 1.2. Their squares add up to 30, and 30 / 5
    // - 1.44 = 4.56: the division is by the number of points, not by one less.
    EXPECT_FLOAT_EQ(mean.x, 1.2f);
    EXPECT_FLOAT_EQ(matrix[0].x, 4.56f);
    symmetricEigen(matrix, vectors, values);
    EXPECT_GE(values.x, values.y);
    EXPECT_GE(values.y, values.z);
    for (int k = 0; k < 3; ++k) {
        const M_Vector3 vector(vectors[0][k], vectors[1][k], vectors[2][k]);
        EXPECT_NEAR(vector.length(), 1, 1e-6f);
        EXPECT_LT((vector * matrix - vector * values[k]).length(), 1e-5f);
    }
}

TEST(PortalFrame, surroundsThePortal) {
    const Lumigraph lumigraph = portal(4, 1);
    const PortalFrame& frame = lumigraph.getFrame();
    EXPECT_EQ(frame.centre, M_Vector3(5, 0.5f, 2));
    EXPECT_EQ(frame.axes[2], M_Vector3(1, 0, 0));
    // The absolute value leaves open whether the axes are left- or right-handed.
    EXPECT_NEAR(std::abs(frame.axes.determinant()), 1, 1e-6f);
    // The half extents are 2 and 0.5. Sum and product fix the pair without saying which side is u.
    EXPECT_FLOAT_EQ(frame.halfExtentU + frame.halfExtentV, 2.5f);
    EXPECT_FLOAT_EQ(frame.halfExtentU * frame.halfExtentV, 1);
    // The half diagonal is the root of 4 + 0.25, and the sphere is a tenth larger.
    EXPECT_FLOAT_EQ(frame.sphereRadius, 1.1f * std::sqrt(4.25f));

    M_Vector3 hit;
    // The ray reaches x = 5 after half its direction, at y = 1.5. That is above the portal, which
    // is 1 high, but the whole plane counts. The next two rays lead away from the plane and along
    // it.
    EXPECT_TRUE(frame.intersectPlane({0, 1, 1}, {10, 1, 0}, hit));
    EXPECT_EQ(hit, M_Vector3(5, 1.5f, 1));
    EXPECT_FALSE(frame.intersectPlane({0, 1, 1}, {-1, 0, 0}, hit));
    EXPECT_FALSE(frame.intersectPlane({0, 1, 1}, {0, 1, 0}, hit));
}

TEST(Lumigraph, refusesAPortalWithoutAPlane) {
    Lumigraph lumigraph = portal();
    lumigraph.addLight({5, 1, 1}, {8, 1, 1}, {1, 2, 3});
    const std::string before = bytesOf(lumigraph);
    const std::vector<M_Vector3> vertices = wall(1, 1);
    LumigraphSettings settings(8, 8);
    settings.vertices = vertices;
    try {
        lumigraph.build(settings); // has no normal
        FAIL();
    } catch (const InvalidPortalException& error) {
        EXPECT_THAT(error.what(), testing::StartsWith("invalid portal orientation, id "));
    }
    EXPECT_EQ(bytesOf(lumigraph), before);
}

TEST(Lumigraph, getsAGridThatFits) {
    // Width times density is rounded up to a power of two, and to at least 1: 3 gives 4, 5 gives
    // 8, while 4 stays 4.
    const struct {
        float width, density;
        int size;
    } cases[] = {{0.5f, 1, 1}, {2, 1, 2}, {3, 1, 4}, {4, 1, 4}, {5, 1, 8}, {2, 8, 16}};
    for (const auto& c : cases)
        EXPECT_EQ(portal(c.width, c.width, 2, c.density).settings().spatialResX, c.size);

    // Density 8 would ask for 8000 points a side. The limit on samples is met with fewer grid
    // points, not fewer directions: 512 points a side have 511 gaps.
    const Lumigraph hall = portal(1000, 1000);
    EXPECT_LE(hall.settings().sampleCount(), Lumigraph::MaxSamples);
    EXPECT_EQ(hall.settings().dirResU, 16);
    EXPECT_FLOAT_EQ(hall.cellArea(), 1000.0f * 1000 / (511 * 511));
}

TEST(Lumigraph, mapsDirectionsBothWays) {
    const Lumigraph lumigraph = portal(4, 1);
    const PortalFrame& frame = lumigraph.getFrame();
    const M_Vector2 middle = lumigraph.directionCoords({7, 0, 0});
    // The indices run from 0 to 15, so the normal's direction falls between 7 and 8.
    EXPECT_EQ(middle, M_Vector2(7.5f, 7.5f));
    for (int u = 0; u < 16; ++u) {
        for (int v = 0; v < 16; ++v) {
            // Light leaves the portal on the far side from where it came.
            M_Vector3 direction = lumigraph.directionPoint(float(u), float(v)) - frame.centre;
            EXPECT_FLOAT_EQ(direction.length(), frame.sphereRadius);
            // The normal lies along x, so this sign alone mirrors the direction at the portal's
            // plane.
            direction.x = -direction.x;
            const M_Vector2 coords = lumigraph.directionCoords(direction);
            EXPECT_NEAR(coords.x, u, 2e-3);
            EXPECT_NEAR(coords.y, v, 2e-3);
        }
    }
}

TEST(Lumigraph, keepsAllLightThatCrossesIt) {
    Lumigraph lumigraph = portal();
    EXPECT_TRUE(lumigraph.empty());
    double red = 0;
    // Also on the portal's edge, and more than the queue takes.
    for (int i = 0; i <= 50; ++i) {
        for (int j = 0; j <= 50; ++j) {
            const float y = float(i) / 25, z = float(j) / 25, r = float(i + j);
            lumigraph.addLight({5, y, z}, {8, z, 3}, {r, 0, 0});
            red += r;
        }
    }
    // The bound is four splats for each of the 51 * 51 rays. Fewer are waiting, so the queue was
    // worked off on the way.
    EXPECT_LT(lumigraph.queuedSplats(), 4 * 51 * 51u);
    lumigraph.flushSplats();
    // Red counts 0.3 in the luminance. The rays carry 50 on average, so red is 2601 * 50 = 130050
    // and the energy about 39015.
    EXPECT_NEAR(lumigraph.energy(), 0.3 * red, 0.1);
    const Sums sums(lumigraph);
    EXPECT_NEAR(sums.luminance, 0.3 * red, 0.1);
    // Samples hold light per area, so the cell's area turns the sum back into what was added.
    EXPECT_NEAR(sums.radiance * lumigraph.cellArea(), red, 1);

    // Straight through the middle: half way between grid points in all four dimensions.
    lumigraph.clear();
    EXPECT_EQ(Sums(lumigraph).radiance, 0);
    lumigraph.addLight({5, 1, 1}, {8, 1, 1}, {16, 0, 32});
    lumigraph.flushSplats();
    ImageF image;
    lumigraph.directionImage(7, 8, image);
    // In each dimension the samples 7 and 8 take half, so each of the 16 samples gets a sixteenth:
    // 1 of the red 16 and 2 of the blue 32. Sample 6 gets nothing.
    EXPECT_FLOAT_EQ(image.pixel(8, 7).r * lumigraph.cellArea(), 1);
    EXPECT_FLOAT_EQ(image.pixel(7, 7).b * lumigraph.cellArea(), 2);
    EXPECT_EQ(image.pixel(6, 7), ColorF());
}

TEST(Lumigraph, refusesRaysThatDoNotCrossThePortal) {
    // The first ray passes far beside the portal's sphere. The second has the sphere on the side
    // away from its source. The third has no direction, as both points are equal. The fourth comes
    // from x = 0, behind the portal.
    const struct {
        M_Vector3 portalPoint, source;
        const char* message;
    } cases[] = {
        {{5, 50, 1}, {9, 50, 1}, "d < 0!\n"},
        {{50, 1, 1}, {60, 1, 1}, "t < 0!\n"},
        {{5, 1, 1}, {5, 1, 1}, "projection not on portal sphere!\n"},
        {{5, 1, 1}, {0, 1, 1}, "wrong side of portal!\n"},
    };
    Lumigraph lumigraph = portal();
    for (const auto& c : cases) {
        testing::internal::CaptureStdout();
        lumigraph.addLight(c.portalPoint, c.source, {1, 1, 1});
        EXPECT_EQ(testing::internal::GetCapturedStdout(), c.message);
    }
    EXPECT_EQ(lumigraph.energy(), 0);
    EXPECT_TRUE(lumigraph.empty());
}

TEST(Lumigraph, accumulatesAnother) {
    Lumigraph sum = portal(), other = portal();
    other.addLight({5, 1, 1}, {8, 1, 1}, {1, 2, 3});
    EXPECT_TRUE(sum.accumulate(other)); // with light that still waits in its queue
    EXPECT_EQ(bytesOf(sum), bytesOf(other));
    EXPECT_TRUE(sum.accumulate(other));
    // Doubling a binary floating-point number is exact, so no tolerance is needed.
    EXPECT_EQ(sum.energy(), 2 * other.energy());
    EXPECT_EQ(Sums(sum).radiance, 2 * Sums(other).radiance);

    // Has 1 * 8 by 2 * 8 grid points and 8 by 8 directions, against 16 in all four dimensions.
    Lumigraph coarse = portal(1, 2, 8);
    const std::string before = bytesOf(coarse);
    testing::internal::CaptureStdout();
    EXPECT_FALSE(coarse.accumulate(other));
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "\n\n\n\nAccumulate: Size mismatch! (8, 16, 8, 8) vs. (16, 16, 16, 16)\n\n\n");
    EXPECT_EQ(bytesOf(coarse), before);
}

TEST(Lumigraph, isWrittenFieldByField) {
    Lumigraph empty = portal(1, 1, 2, 2);
    OutMemBinStream expected;
    const auto head = [&](double energy, int isEmpty) {
        const PortalFrame& f = empty.getFrame();
        expected << 5 << energy << 1 << isEmpty;
        expected << 2.0f << 2 << 2 << 2 << 2 << 10000 << 0.25f << 0.25f << 0 << 1;
        for (const M_Vector3& row : f.axes.rows) expected << row.x << row.y << row.z;
        expected << 5.0f << 0.5f << 0.5f << 0.5f << 0.5f << f.sphereRadius << 0 << 10000;
    };
    head(0, 1);
    // The lines of head come to 20 + 40 + 36 + 32 bytes. An empty lumigraph stores nothing behind
    // them.
    EXPECT_EQ(expected.getSize(), 128u);
    EXPECT_EQ(bytesOf(empty), std::string(expected.getData(), 128));

    Lumigraph lit = empty;
    lit.queueSplat(1, 0, 1, 0, 1, {0.5f, 1, 3});
    // The energy stays 0, because the splat is queued directly and does not pass through addLight.
    head(0, 0);
    expected << 0.0f << 0.0f << 0.0f << 0.0f;
    // Sample (1, 0, 0, 1) of sixteen: 3 lies below 4, so the channels are 255ths of 4.
    for (int i = 0; i < 9; ++i) expected << '\0';
    // The fractions are cut off: 0.5 / 4 * 255 = 31.875 gives 31, 63.75 gives 63 and 191.25 gives
    // 191. A dark sample takes one byte, so nine zeros stand before this one and six behind it.
    expected << '\x80' << std::uint8_t(31) << std::uint8_t(63) << std::uint8_t(191);
    for (int i = 0; i < 6; ++i) expected << '\0';
    // The stream still holds the head of the empty lumigraph, so the comparison starts behind its
    // 128 bytes.
    EXPECT_EQ(bytesOf(lit), std::string(expected.getData() + 128, expected.getSize() - 128));
}

TEST(Lumigraph, survivesWritingAndReading) {
    // The target has another size and fewer directions, all of which reading has to replace.
    Lumigraph lumigraph = portal(), read = portal(1, 1, 4);
    // Red goes from 2^-100 to 2^90, which tries the stored form over a wide range.
    for (int i = 0; i < 20; ++i)
        lumigraph.addLight({5, 1, 0.1f * float(i)}, {8, 1, 1}, {std::ldexp(1.0f, 10 * i - 100), 2, 3});
    const std::string bytes = bytesOf(lumigraph);
    EXPECT_EQ(lumigraph.queuedSplats(), 0u);
    InMemBinStream in(bytes.data(), bytes.size());
    EXPECT_EQ(Lumigraph::readEnergy(in), lumigraph.energy());
    // readEnergy has moved the position, and the full read starts at the beginning.
    in.setPosition(0);
    in >> read;
    EXPECT_EQ(in.tell(), bytes.size());
    EXPECT_EQ(read.energy(), lumigraph.energy());
    EXPECT_EQ(read.cellArea(), lumigraph.cellArea());
    for (int y = 0; y < 16; ++y) {
        EXPECT_EQ(read.cellLuminance(3, y), lumigraph.cellLuminance(3, y));
        const float before = lumigraph.radiance(8, y, 7, 7).r, after = read.radiance(8, y, 7, 7).r;
        // Storing cuts channels down, so red may come back smaller but not larger; 2 percent is
        // the loss allowed.
        EXPECT_LE(after, before);
        EXPECT_GE(after, before * 0.98f);
    }

    // What the calculation client sends back starts out as an empty copy of what it got.
    Lumigraph outgoing;
    outgoing.build(read.settings());
    outgoing.copyFrame(read);
    read.clear();
    // Clearing takes the light away but must leave settings and frame as they were, or the bytes
    // would differ.
    EXPECT_EQ(bytesOf(outgoing), bytesOf(read));
}

} // namespace
