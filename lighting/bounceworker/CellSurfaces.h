#pragma once

#include "gi/scene/Scene.h"
#include "lighting/bounceworker/Facet.h"
#include "lighting/bounceworker/PointBatch.h"

#include <climits>

namespace GI {

// Bounds among the texels of a light map. Both ends belong to it; a new one is empty.
struct TexelRect {
    int x0 = INT_MAX, y0 = INT_MAX, x1 = -INT_MAX, y1 = -INT_MAX;

    bool empty() const { return x1 < x0 || y1 < y0; }
    int width() const { return x1 - x0 + 1; }
    int height() const { return y1 - y0 + 1; }
    void include(int x, int y) {
        x0 = std::min(x0, x), y0 = std::min(y0, y);
        x1 = std::max(x1, x), y1 = std::max(y1, y);
    }
};

// What a light map texel stands for.
struct TexelSurface {
    M_Vector3 point; // the middle of the part that its strip covers, just above the surface
    M_Vector3 normal;
    float weight = 0; // the area; 0 where the strip does not reach
    Color8 colour;
};

// Where the polygons of a strip lie, which share a plane, and which texels are theirs.
struct StripSurface {
    const Strip* source = nullptr;
    std::uint32_t firstFacet = 0, facetCount = 0;
    M_Vector3 normal;
    float distance = 0;
    float area = 0;
    M_Vector3 centre; // of a sphere around it
    float radius = 0;
    // It stands for a part of a curve, on which its texels lie. Only rays light them there: a picture shows
    // flat facets.
    bool isCurved = false;

    // The texel coordinates (x, y) of the light map lie at origin + across * x + down * y.
    M_Vector3 origin, across, down;
    // And back: toX · point + xOffset.
    M_Vector3 toX, toY;
    float xOffset = 0, yOffset = 0;

    // The strip's texels are stored row by row. There is one column and one row more than the rectangle has,
    // so that there is a place for each point between four texels, also beyond the last ones.
    TexelRect rect;
    std::uint32_t firstTexel = 0;
    // Texels that are shown on both sides of something thin, such as a wall inside of a room.
    struct SharedTexel {
        int x, y;
        float kept; // of its light, where the other side is dark
    };
    std::vector<SharedTexel> shared;

    int stride() const { return rect.width() + 1; }
    std::uint32_t texelIndex(int x, int y) const {
        return firstTexel + std::uint32_t((y - rect.y0) * stride() + x - rect.x0);
    }
    float height(const M_Vector3& point) const { return normal.dot(point) - distance; }
    M_Vector3 pointAt(float x, float y) const { return origin + across * x + down * y; }
    float texelArea() const { return (across ^ down).length(); }
};

// A cell in the form in which its light is computed. It refers to the scene, which has to stay.
class CellSurfaces {
public:
    // Rays and views start this far above a surface, so as not to meet it.
    static constexpr float Lift = 0.0001f;

    // Throws a std::runtime_error for a scene whose maps do not fit together.
    CellSurfaces(const Scene& scene, const Cell& cell);

    // Hands out the texels in some rows of a strip, as many at a time as fit into a batch.
    struct TexelBatch : PointBatch {
        std::uint32_t texels[Size];
    };
    template <class Wanted, class Work>
    void forTexels(const StripSurface& strip, int y0, int y1, Wanted&& wanted, Work&& work) const {
        TexelBatch batch;
        const auto finish = [&] {
            if (batch.count == 0) return;
            batch.fill();
            work(batch);
            batch.count = 0;
        };
        for (int y = y0; y <= y1; ++y) {
            for (int x = strip.rect.x0; x <= strip.rect.x1; ++x) {
                const std::uint32_t index = strip.texelIndex(x, y);
                if (texels[index].weight == 0 || !wanted(index)) continue;
                batch.texels[batch.count] = index;
                batch.add(texels[index].point, texels[index].normal);
                if (batch.count == PointBatch::Size) finish();
            }
        }
        finish();
    }

    std::vector<Facet> facets;        // those of a strip one after the other
    std::vector<StripSurface> strips; // as in the cell
    std::vector<TexelSurface> texels;

private:
    void addFacets(const Scene& scene, const Cell& cell);
    void layOut(StripSurface& strip, const Scene& scene);
    void findTexels(const Scene& scene);
    void placeTexels(StripSurface& strip, float margin);
    void weighTexels(StripSurface& strip, const Scene& scene);
};

} // namespace GI
