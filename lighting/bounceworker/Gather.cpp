/*
 * Brings the light of one shot to the texels of strips that are lit by rays, and to the portals.
 * For each batch of points, the light first tells what would arrive if nothing stood in the way.
 * Points that get nothing are masked out, and the tracer finds what comes through from each ray
 * end. Texels take the weighted mean of their rays, while portals pass on each ray by itself, as
 * its direction matters in the next cell.
 */
#include "gi/scene/Colour.h"
#include "lighting/bounceworker/Bands.h"

#include <tbb/parallel_for.h>

// Light that rays find.
namespace GI {

namespace {

constexpr int Size = PointBatch::Size;

// The rays of a batch for which there is light at all.
struct alignas(64) Wanted {
    // A mask for the tracer: -1, with all bits set, for points to trace and 0 for the others,
    // among them the unused places at the end of a batch.
    int points[Size];
    bool any = false;

    Wanted(const PointBatch& batch, const ColourBatch& light) {
        for (int i = 0; i < Size; ++i) {
            points[i] = i < batch.count && largest(light.colour(i)) > 0 ? -1 : 0;
            any |= points[i] != 0;
        }
    }
};

} // namespace

void RadiositySolver::gather(const ShotLight& light) {
    forBands([&](Band& band) {
        if (m_strips[band.strip].byRays) gatherBand(band, light);
    });
    // Several bands can belong to one strip. Each has written only its own sum, so the strips'
    // totals are added up here, after the bands are done.
    for (const Band& band : m_bands)
        if (m_strips[band.strip].byRays) m_strips[band.strip].unshot += band.received;
}

void RadiositySolver::gatherBand(Band& band, const ShotLight& light) {
    band.received = {};
    const auto all = [](std::uint32_t) { return true; };
    const auto gatherBatch = [&](const CellSurfaces::TexelBatch& batch) {
        ColourBatch free;
        light.light(batch, free);
        const Wanted wanted(batch, free);
        if (!wanted.any) return;

        ColourBatch sum = {};
        float weights[Size] = {};
        RayEnds ends[ShotLight::MaxRays];
        ColourBatch arriving[ShotLight::MaxRays];
        const int rays = light.rayEnds(batch, ends);
        m_tracer.trace(batch, std::span(ends, std::size_t(rays)), wanted.points, arriving);
        for (int ray = 0; ray < rays; ++ray) {
            for (int i = 0; i < Size; ++i) {
                sum.r[i] += arriving[ray].r[i] * ends[ray].weight[i];
                sum.g[i] += arriving[ray].g[i] * ends[ray].weight[i];
                sum.b[i] += arriving[ray].b[i] * ends[ray].weight[i];
                weights[i] += ends[ray].weight[i];
            }
        }
        for (int i = 0; i < batch.count; ++i) {
            // No ray end counts for this texel, and the mean would divide by zero. The test is
            // written so that NaN is left out, too.
            if (!(weights[i] > 0)) continue;
            // Ends with weights 0.5 and 0.25, of which only the first is in sight, let through 0.5
            // / 0.75, or two thirds of the free light.
            const ColorF received = free.colour(i) * sum.colour(i) * (1 / weights[i]);
            m_texels[batch.texels[i]].unshot += received;
            // The texel keeps its light unweighted; only the strip's total counts by how much of
            // the texel is covered.
            band.received += received * m_surfaces.texels[batch.texels[i]].weight;
        }
    };
    m_surfaces.forTexels(m_surfaces.strips[band.strip], band.y0, band.y1, all, gatherBatch);
}

// The light that reaches a portal goes on in the next cell.
void RadiositySolver::gatherPortals(const ShotLight& light) {
    if (m_scene.ignorePortals) return;
    // One task alone works on an exit, since spreadPoints moves its random numbers on.
    tbb::parallel_for(std::size_t(0), m_exits.size(),
                      [&](std::size_t i) { gatherPortal(m_exits[i], light); });
}

void RadiositySolver::gatherPortal(Exit& exit, const ShotLight& light) {
    const std::vector<M_Vector3> places = exit.spreadPoints();
    // Each point stands for an equal part of the opening.
    const float area = exit.area() / float(places.size());
    for (std::size_t first = 0; first < places.size(); first += Size) {
        PointBatch points;
        for (std::size_t i = first; i < std::min(first + Size, places.size()); ++i)
            points.add(places[i], exit.normal());
        points.fill();
        ColourBatch free;
        light.light(points, free);
        const Wanted wanted(points, free);
        if (!wanted.any) continue;

        RayEnds ends[ShotLight::MaxRays];
        ColourBatch arriving[ShotLight::MaxRays];
        float weights[Size] = {};
        const int rays = light.rayEnds(points, ends);
        m_tracer.trace(points, std::span(ends, std::size_t(rays)), wanted.points, arriving);
        for (int ray = 0; ray < rays; ++ray)
            for (int i = 0; i < Size; ++i) weights[i] += ends[ray].weight[i];
        for (int i = 0; i < points.count; ++i) {
            for (int ray = 0; ray < rays; ++ray) {
                const ColorF passed = free.colour(i) * arriving[ray].colour(i) * ends[ray].weight[i];
                // If all weights of a point are 0, passed is 0 as well, so this test also keeps
                // the division below from a sum of 0.
                if (largest(passed) > 0)
                    exit.outgoing().addLight(points.point(i), ends[ray].point(i),
                                             passed * (area / weights[i]));
            }
        }
    }
}

} // namespace GI
