/*
 * Checks the software renderer against answers found in other ways: rays through the middles of
 * pixels, a fan of triangles that must cover each pixel once, and a pixel whose colour can be
 * worked out by hand. Triangles collects the facets, ahead() supplies the view, and each test
 * calls init() with the size of the picture before render(). Layers and shading are read
 * afterwards from the same renderer, with the facets still in place.
 */
#include "lighting/bounceworker/SoftRenderer.h"

#include "lighting/bounceworker/Random.h"

#include <gtest/gtest.h>

#include <cmath>
#include <deque>

using namespace GI;

namespace {

// Straight ahead along z; the picture reaches from -1 to 1 at z = 1.
View ahead(int size) {
    // With 64 pixels a step is 1/32, and the middle of the first pixel lies at -1 + 1/64.
    const float step = 2 / float(size);
    return {{0, 0, 0}, {-1, -1, 1}, {step, 0, 0}, {0, step, 0}, size, size};
}

// Facets point to their polygons, and a deque leaves its elements in place as it grows, where a
// vector would move them. Textures are borrowed and must outlive the facets.
struct Triangles {
    std::deque<Polygon> polygons;
    std::vector<Facet> facets;

    void add(const M_Vector3& a, const M_Vector3& b, const M_Vector3& c,
             Polygon::RenderSpec spec = Polygon::Opaque, const Image8* texture = nullptr) {
        Polygon& polygon = polygons.emplace_back();
        polygon.renderSpec = spec;
        polygon.textureLayers.resize(1);
        Facet facet;
        facet.corners[0] = a;
        facet.corners[1] = b;
        facet.corners[2] = c;
        facet.normal = ((b - a) ^ (c - a)).normalize();
        facet.distance = facet.normal.dot(a);
        facet.source = &polygon;
        facet.texture = texture;
        facets.push_back(facet);
    }
};

TEST(SoftRenderer, seesWhatRaysSee) {
    Triangles triangles;
    Random random;
    // The smaller shift of z moves the points ahead of the eye, by 0.3 of the size.
    const auto point = [&](float size) {
        return M_Vector3(random.next() - 0.5f, random.next() - 0.5f, random.next() - 0.2f) * size;
    };
    // Small ones, and large ones that mostly reach behind the eye.
    for (int i = 0; i < 60; ++i) {
        const M_Vector3 at = i % 3 ? point(8) : M_Vector3();
        const float size = i % 3 ? 3.0f : 20.0f;
        triangles.add(at + point(size), at + point(size), at + point(size));
    }
    constexpr int Size = 64;
    const View view = ahead(Size);
    SoftRenderer renderer;
    renderer.init(Size, Size);
    renderer.render(view, triangles.facets);

    int different = 0, seen = 0;
    for (int y = 0; y < Size; ++y) {
        for (int x = 0; x < Size; ++x) {
            const M_Vector3 way = view.direction(float(x) + 0.5f, float(y) + 0.5f);
            float nearest = 0;
            for (const Facet& facet : triangles.facets) {
                // The plane is normal.dot(p) = distance, so this counts in lengths of the way,
                // which has z = 1 here. The largest reciprocal belongs to the nearest facet, and 0
                // means that the ray hits nothing. Then the renderer must give exactly 0 too.
                const float distance = facet.distance / facet.normal.dot(way);
                if (distance > view.nearest && facet.contains(way * distance))
                    nearest = std::max(nearest, 1 / distance);
            }
            seen += nearest > 0;
            different += std::abs(renderer.nearness(y)[x] - nearest) > 1e-3f * nearest;
        }
    }
    // Without this, a picture that is mostly empty could agree by having nothing to compare.
    EXPECT_GT(seen, Size * Size / 2);
    EXPECT_LT(different, 5); // where rounding decides about an edge
}

TEST(SoftRenderer, neighboursLeaveNoGapAndHideNothingTwice) {
    Triangles fan;
    const M_Vector3 middle(0.013f, 0.027f, 1);
    M_Vector3 last(3, 0, 1);
    for (int i = 1; i <= 7; ++i) {
        const float angle = 6.2831853f * float(i) / 7;
        // The last corner repeats the first one exactly. Through cosine and sine it could differ
        // by rounding and leave the fan open.
        const M_Vector3 next =
            i == 7 ? M_Vector3(3, 0, 1) : M_Vector3(3 * std::cos(angle), 3 * std::sin(angle), 1);
        fan.add(middle, last, next, Polygon::Add);
        last = next;
    }
    // The fan reaches at least 2.7 from the origin and the corners of the picture 1.42, so no
    // pixel may stay empty. A layer index below 0 would mean a gap, and a second fragment an edge
    // drawn by both neighbours.
    SoftRenderer renderer;
    renderer.init(100, 100);
    renderer.render(ahead(100), fan.facets);
    for (int y = 0; y < 100; ++y) {
        for (int x = 0; x < 100; ++x) {
            ASSERT_GE(renderer.layers(y)[x], 0) << x << ' ' << y;
            ASSERT_EQ(renderer.fragment(renderer.layers(y)[x]).next, -1) << x << ' ' << y;
        }
    }
}

TEST(SoftRenderer, mixesWhatASampleSees) {
    Image8 glass(1, 1), red(1, 1);
    glass.pixel(0, 0) = {255, 255, 255, 0}; // clear
    red.pixel(0, 0) = {255, 0, 0, 0};
    Triangles triangles;
    // A wall that covers a quarter of the only pixel, and before it two panes over all of it.
    triangles.add({-2, -40, 4}, {-2, 40, 4}, {-80, 0, 4});
    triangles.add({-9, -9, 2}, {9, -9, 2}, {0, 20, 2}, Polygon::Mul, &red);
    triangles.add({-9, -9, 3}, {9, -9, 3}, {0, 20, 3}, Polygon::Blend, &glass);
    const View view = ahead(1);
    SoftRenderer renderer;
    // At z = 4 the picture reaches from -4 to 4 and the wall covers x below -2, a quarter of it.
    // With 8 samples that is 2 of them, and 255 / 4 = 63.75 becomes 63.
    renderer.init(1, 1, 8);
    renderer.render(view, triangles.facets);
    // The callback knows the wall by its address, so shade() has to be given the same vector. The
    // panes get no light of their own, and the background has no red to add.
    const Image8 picture =
        renderer.shade(view, triangles.facets, {0, 1, 0.5f}, [&](const Facet& facet, const M_Vector3&) {
            return &facet == &triangles.facets[0] ? ColorF{1, 1, 1} : ColorF{};
        });
    // The red pane keeps all green and blue, and nothing else is red.
    EXPECT_EQ(picture.pixel(0, 0), (Color8{63, 0, 0, 255}));
}

} // namespace
