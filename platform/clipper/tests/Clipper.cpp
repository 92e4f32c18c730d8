/*
 * Tests for the polygon clipper, run on polygons small enough to check by hand and on randomly cut
 * ones. A small wrapper builds each polygon from rings, replaces it with the result of an
 * operation and measures its area. The tests then compare area, number of contours and hole flags,
 * and in one case the exact coordinates.
 */
#include "platform/clipper/Clipper.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <vector>

namespace {

using Ring = std::vector<gpc_vertex>;

// A polygon that frees itself.
struct Shape : gpc_polygon {
    // The first ring is the outline and each later one a hole, as hole++ > 0 is false only once.
    Shape(std::initializer_list<Ring> rings = {}) : gpc_polygon{0, nullptr, nullptr} {
        int hole = 0;
        for (const Ring& ring : rings) add(ring, hole++ > 0);
    }
    // A copy would share the malloc'ed arrays, and both destructors would free them.
    Shape(const Shape&) = delete;
    Shape& operator=(const Shape&) = delete;
    ~Shape() { gpc_free_polygon(this); }

    void add(Ring ring, int hole) {
        const gpc_vertex_list list = {static_cast<int>(ring.size()), ring.data()};
        gpc_add_contour(this, &list, hole);
    }
    // This polygon is the subject, so GPC_DIFF takes other away from it. After the swap result
    // holds the old arrays, which are freed here.
    void merge(gpc_op operation, const gpc_polygon& other) {
        gpc_polygon result;
        gpc_polygon_clip(operation, this, &other, &result);
        std::swap(static_cast<gpc_polygon&>(*this), result);
        gpc_free_polygon(&result);
    }
    // The shoelace formula gives twice the signed area of a ring; std::abs drops the sign, so the
    // winding doesn't matter and only the flag decides what is subtracted. Outer with Inner as its
    // hole gives 200 / 2 - 8 / 2 = 96.
    double area() const {
        double area = 0;
        for (int i = 0; i < num_contours; ++i) {
            double twice = 0;
            const gpc_vertex_list& list = contour[i];
            for (int k = 0; k < list.num_vertices; ++k) {
                const gpc_vertex &a = list.vertex[k], &b = list.vertex[(k + 1) % list.num_vertices];
                twice += a.x * b.y - b.x * a.y;
            }
            area += (hole[i] ? -1 : 1) * std::abs(twice) / 2;
        }
        return area;
    }
};

const Ring Outer = {{0, 0}, {10, 0}, {10, 10}, {0, 10}}, Inner = {{4, 4}, {4, 6}, {6, 6}, {6, 4}};

TEST(Clipper, CombinesPolygonsWithHoles) {
    const struct {
        gpc_op operation;
        double area;
        std::vector<int> holes;
    } cases[] = {
        {GPC_UNION, 98, {0, 1}},
        {GPC_DIFF, 90, {0, 1}},
        {GPC_INT, 6, {0}},
        {GPC_XOR, 92, {0, 0, 1}}, // an island whose corners touch the border of the hole
    };
    // The subject covers 96 and the clip 8, of which 2 lie in the hole. So they share 6, and the
    // union is 96 + 8 - 6 = 98, the difference 96 - 6 = 90 and the exclusive or 98 - 6 = 92.
    const Shape subject = {Outer, Inner}, clip = {{{3, 3}, {7, 3}, {7, 5}, {3, 5}}};
    for (const auto& expected : cases) {
        Shape result;
        gpc_polygon_clip(expected.operation, &subject, &clip, &result);
        std::vector<int> holes(result.hole, result.hole + result.num_contours);
        // Sorted, because the order of the contours is not part of what is tested.
        std::sort(holes.begin(), holes.end());
        EXPECT_EQ(result.area(), expected.area) << expected.operation;
        EXPECT_EQ(holes, expected.holes) << expected.operation;
    }
}

TEST(Clipper, KeepsUntouchedCornersExactly) {
    const Ring odd = {{0.1, 0.2}, {M_PI * 1000, 1.0 / 3}, {1234.5678901234567, 999.99999999999}};
    Shape shape;
    shape.add(odd, 0);
    // The box lies wholly inside the triangle, so it becomes a hole and no edge of the outline is
    // cut.
    shape.merge(GPC_DIFF, Shape{{{500, 100}, {510, 100}, {510, 110}, {500, 110}}});
    ASSERT_EQ(shape.num_contours, 2);
    const gpc_vertex_list& outline = shape.contour[shape.hole[0] ? 1 : 0];
    ASSERT_EQ(outline.num_vertices, 3);
    for (const gpc_vertex& corner : odd)
        EXPECT_TRUE(std::any_of(outline.vertex, outline.vertex + 3,
                                [&](const gpc_vertex& v) { return v.x == corner.x && v.y == corner.y; }));
}

// Pieces that were cut apart along slanting lines, and whose corners carry rounding errors, join without
// seams, and taking them away one by one leaves nothing.
TEST(Clipper, TouchingPiecesCloseWithoutSlivers) {
    // A fixed seed repeats the same rounds in each run, so the round number printed with a failure
    // can be found again.
    std::mt19937 random(7);
    const auto real = [&](double low, double high) {
        return std::uniform_real_distribution<>(low, high)(random);
    };
    for (int round = 0; round < 300; ++round) {
        const double angle = real(0, 6), size = std::pow(10, real(-2, 3)), away = real(-3, 3) * size;
        // Each call shifts the point anew by up to 1e-13 before turning and scaling it, so two
        // boxes that share a corner get slightly different coordinates for it.
        const auto place = [&](double x, double y) {
            x += real(-1, 1) * 1e-13, y += real(-1, 1) * 1e-13;
            return gpc_vertex{away + size * (x * std::cos(angle) - y * std::sin(angle)),
                              size * (x * std::sin(angle) + y * std::cos(angle))};
        };
        // Two rows of boxes whose walls do not meet: every inner corner lies on a side of the other row.
        std::vector<Ring> pieces;
        for (int row = 0; row < 2; ++row) {
            // The ranges don't overlap, so the cuts always rise and each row has four boxes of
            // some width.
            std::vector<double> cuts = {0, real(0.1, 0.3), real(0.35, 0.6), real(0.65, 0.9), 1};
            for (std::size_t i = 0; i + 1 < cuts.size(); ++i)
                pieces.push_back({place(cuts[i], row), place(cuts[i + 1], row), place(cuts[i + 1], row + 1),
                                  place(cuts[i], row + 1)});
        }
        std::shuffle(pieces.begin(), pieces.end(), random);
        Shape all, rest = {{place(0, 0), place(1, 0), place(1, 2), place(0, 2)}};
        for (const Ring& piece : pieces) {
            const Shape one = {piece};
            all.merge(GPC_UNION, one);
            rest.merge(GPC_DIFF, one);
        }
        // A gap left between pieces would show up as a further contour, a hole for instance.
        EXPECT_EQ(all.num_contours, 1) << round;
        EXPECT_NEAR(all.area(), 2 * size * size, 1e-6 * size * size);
        EXPECT_EQ(rest.num_contours, 0) << round;
    }
}

TEST(Clipper, BadContoursAreLeftOut) {
    // 1e308 is finite by itself, but the width from -1e308 to 1e308 is beyond the largest double.
    const double infinite = std::numeric_limits<double>::infinity(), large = 1e308;
    Shape shape = {Outer};
    shape.merge(GPC_DIFF, Shape{Ring{{1, 1}, {infinite, 1}, {1, NAN}}, Ring{{-large, 1}, {large, 1}, {1, 2}},
                                Ring{{1, 1}, {2, 2}}, Ring{}});
    EXPECT_EQ(shape.num_contours, 1);
    EXPECT_EQ(shape.area(), 100);
    Shape nothing;
    // Three equal corners enclose nothing, so even a union with an empty polygon stays empty.
    nothing.merge(GPC_UNION, Shape{Ring{{3, 3}, {3, 3}, {3, 3}}});
    EXPECT_EQ(nothing.num_contours, 0);
}

} // namespace
