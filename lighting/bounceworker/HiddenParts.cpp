#include "lighting/bounceworker/HiddenParts.h"

#include "gi/scene/Colour.h"

#include <tbb/parallel_for.h>

#include <bit>
#include <limits>

namespace GI {

namespace {

constexpr int Samples = 4; // along a texel's side
constexpr int Window = 2 * Samples;

// The places of a strip where it can be seen, and those where it is hidden.
class SampledStrip {
public:
    SampledStrip(const CellSurfaces& surfaces, const StripSurface& strip, const RayTracer& tracer)
        : m_strip(strip), m_x0(firstOf(strip.rect.x0)), m_y0(firstOf(strip.rect.y0)),
          m_width(Samples * (strip.rect.width() + 1)), m_height(Samples * (strip.rect.height() + 1)),
          m_samples(std::size_t(m_width) * std::size_t(m_height)) {
        // To all sides, and askew to the walls of most rooms.
        M_Vector3 a = strip.across, b = strip.normal ^ strip.across;
        a.normalize(), b.normalize();
        const M_Vector3 side = a * 0.8f + b * 0.6f, other = a * 0.6f - b * 0.8f;
        const M_Vector3 ways[] = {strip.normal + side * 0.5f, strip.normal - side * 0.5f,
                                  strip.normal + other * 2, strip.normal - other * 2};
        for (std::uint32_t i = 0; i < strip.facetCount; ++i)
            sample(surfaces.facets[strip.firstFacet + i], ways, tracer);
        partNeighbours(1, 0, tracer);
        partNeighbours(0, 1, tracer);
    }

    // In the texel and half a texel around it, which is as far as its light is shown: a bit for each place.
    struct Around {
        std::uint64_t seen = 0, hidden = 0;
    };
    Around around(int x, int y) const {
        Around around;
        for (int i = 0; i < Window * Window; ++i) {
            const Sample sample = m_samples[index(firstOf(x) + i % Window, firstOf(y) + i / Window)];
            around.seen |= std::uint64_t(sample == Seen) << i;
            around.hidden |= std::uint64_t(sample == Hidden) << i;
        }
        return around;
    }
    M_Vector3 point(int x, int y, int place) const {
        return point(firstOf(x) + place % Window, firstOf(y) + place / Window);
    }

private:
    enum Sample : char { Outside, Seen, Hidden };

    static int firstOf(int texel) { return Samples * texel - Samples / 2; }
    std::size_t index(int x, int y) const {
        return std::size_t(y - m_y0) * std::size_t(m_width) + std::size_t(x - m_x0);
    }
    M_Vector3 point(int x, int y) const {
        return m_strip.pointAt((float(x) + 0.5f) / Samples, (float(y) + 0.5f) / Samples) +
               m_strip.normal * CellSurfaces::Lift;
    }

    void sample(const Facet& facet, std::span<const M_Vector3> ways, const RayTracer& tracer) {
        constexpr float Far = std::numeric_limits<float>::max();
        float left = Far, right = -Far, top = Far, bottom = -Far;
        for (const M_Vector3& corner : facet.corners) {
            const float x = Samples * (m_strip.toX.dot(corner) + m_strip.xOffset),
                        y = Samples * (m_strip.toY.dot(corner) + m_strip.yOffset);
            left = std::min(left, x), right = std::max(right, x);
            top = std::min(top, y), bottom = std::max(bottom, y);
        }
        const auto within = [](float place, int first, int count) {
            return int(std::clamp(place, float(first), float(first + count - 1)));
        };
        PointBatch batch;
        std::size_t places[PointBatch::Size];
        const auto finish = [&] {
            if (batch.count == 0) return;
            batch.fill();
            const std::uint32_t inside = tracer.findInside(batch, ways);
            for (int i = 0; i < batch.count; ++i) m_samples[places[i]] = inside >> i & 1 ? Hidden : Seen;
            batch.count = 0;
        };
        const int x0 = within(left, m_x0, m_width), x1 = within(right, m_x0, m_width);
        const int y0 = within(top, m_y0, m_height), y1 = within(bottom, m_y0, m_height);
        for (int y = y0; y <= y1; ++y) {
            for (int x = x0; x <= x1; ++x) {
                if (m_samples[index(x, y)] != Outside || !facet.contains(point(x, y), 0.0001f)) continue;
                places[batch.count] = index(x, y);
                batch.add(point(x, y), m_strip.normal);
                if (batch.count == PointBatch::Size) finish();
            }
        }
        finish();
    }

    // A wall may be so thin that it stands between two neighbours. Then the first one is left out, so that no
    // way leads from one side to the other.
    void partNeighbours(int right, int down, const RayTracer& tracer) {
        // The facets of a strip may lie a little above each other.
        const M_Vector3 lift = m_strip.normal * 0.005f;
        PointBatch batch;
        RayEnds ends;
        std::size_t places[PointBatch::Size];
        const auto finish = [&] {
            if (batch.count == 0) return;
            alignas(64) int wanted[PointBatch::Size];
            for (int i = 0; i < PointBatch::Size; ++i) wanted[i] = i < batch.count ? -1 : 0;
            ColourBatch light;
            tracer.trace(batch, {&ends, 1}, wanted, &light);
            for (int i = 0; i < batch.count; ++i)
                if (luminance(light.colour(i)) == 0) m_samples[places[i]] = Outside;
            batch.count = 0;
        };
        for (int y = m_y0; y < m_y0 + m_height - down; ++y) {
            for (int x = m_x0; x < m_x0 + m_width - right; ++x) {
                if (m_samples[index(x, y)] != Seen || m_samples[index(x + right, y + down)] != Seen) continue;
                const M_Vector3 next = point(x + right, y + down) + lift;
                ends.x[batch.count] = next.x, ends.y[batch.count] = next.y, ends.z[batch.count] = next.z;
                places[batch.count] = index(x, y);
                batch.add(point(x, y) + lift, m_strip.normal);
                if (batch.count == PointBatch::Size) finish();
            }
        }
        finish();
    }

    const StripSurface& m_strip;
    const int m_x0, m_y0, m_width, m_height;
    std::vector<Sample> m_samples;
};

// The largest share that a texel has in the light that is shown at a place around its middle.
float shareAt(int place) {
    const auto along = [](int i) { return float(std::min(i + 1, Window - i)) / Samples; };
    return along(place % Window) * along(place / Window);
}

// Where the texel has the largest share.
int closest(std::uint64_t places) {
    int best = std::countr_zero(places);
    for (; places != 0; places &= places - 1)
        if (shareAt(std::countr_zero(places)) > shareAt(best)) best = std::countr_zero(places);
    return best;
}

// The one that is the closest to the middle of them all.
int middle(std::uint64_t places) {
    int x = 0, y = 0, best = 0, least = INT_MAX;
    const int count = std::popcount(places);
    for (std::uint64_t left = places; left != 0; left &= left - 1) {
        x += std::countr_zero(left) % Window;
        y += std::countr_zero(left) / Window;
    }
    for (; places != 0; places &= places - 1) {
        const int i = std::countr_zero(places), dx = i % Window * count - x, dy = i / Window * count - y;
        if (dx * dx + dy * dy >= least) continue;
        least = dx * dx + dy * dy;
        best = i;
    }
    return best;
}

// Those to which one can go from one of them.
std::uint64_t connected(std::uint64_t places, int from) {
    constexpr std::uint64_t NotFirst = 0xfefefefefefefefe, NotLast = NotFirst >> 1;
    std::uint64_t reached = std::uint64_t(1) << from, before;
    do {
        before = reached;
        reached |= places & (reached << Window | reached >> Window | (reached << 1 & NotFirst) |
                             (reached >> 1 & NotLast));
    } while (reached != before);
    return reached;
}

void leaveOutHidden(CellSurfaces& surfaces, StripSurface& strip, const RayTracer& tracer) {
    const SampledStrip samples(surfaces, strip, tracer);
    for (int y = strip.rect.y0; y <= strip.rect.y1; ++y) {
        for (int x = strip.rect.x0; x <= strip.rect.x1; ++x) {
            TexelSurface& texel = surfaces.texels[strip.texelIndex(x, y)];
            const auto [seen, hidden] = samples.around(x, y);
            if (texel.weight == 0 || (seen | hidden) == 0 || seen == ~std::uint64_t(0)) continue;
            texel.weight *= float(std::popcount(seen)) / float(std::popcount(seen | hidden));
            if (seen == 0) continue;
            const int place = closest(seen);
            const std::uint64_t near = connected(seen, place), beyond = seen & ~near;
            constexpr std::uint64_t Own = 0x00003c3c3c3c0000; // without what lies around the texel
            if (hidden != 0 || beyond != 0)
                texel.point = samples.point(x, y, middle((near & Own) != 0 ? near & Own : near));
            if (beyond == 0) continue;
            // Light that comes through a wall is seen far more easily than a dark line before it.
            constexpr float Harm = 16;
            const float here = shareAt(place), there = Harm * shareAt(closest(beyond));
            strip.shared.push_back({x, y, here * here / (here * here + there * there)});
        }
    }
}

} // namespace

void leaveOutHiddenParts(CellSurfaces& surfaces, const RayTracer& tracer) {
    tbb::parallel_for(std::size_t(0), surfaces.strips.size(), [&](std::size_t i) {
        if (!surfaces.strips[i].rect.empty()) leaveOutHidden(surfaces, surfaces.strips[i], tracer);
    });
}

} // namespace GI
