#include "gi/scene/Colour.h"
#include "lighting/bounceworker/Bands.h"

#include <cmath>
#include <iterator>

// Light that pixels bring.
//
// A pixel tells which surface it sees, and so how much of it: the area that it covers there. Each point
// between four texels collects the areas that pixels found around it. The four points around a texel then
// tell how much of the texel is in sight.
namespace GI {

namespace {

// How the texels of a facet lie on a picture.
class FacetOnPicture {
public:
    FacetOnPicture() = default;
    FacetOnPicture(const View& view, const Facet& facet, const StripSurface& strip, std::uint32_t index)
        : m_index(index), m_strip(&strip) {
        const auto along = [&](const M_Vector3& d) {
            return M_Vector3(strip.toX.dot(d), strip.toY.dot(d), facet.normal.dot(d));
        };
        m_height = facet.height(view.eye);
        m_eye = along(view.eye) + M_Vector3(strip.xOffset, strip.yOffset, 0);
        m_corner = along(view.corner);
        m_right = along(view.right);
        m_down = along(view.down);
        m_volume = std::abs(view.pixelVolume() / m_height);
        m_mostArea = strip.texelArea() / 2;
    }

    std::uint32_t index() const { return m_index; }

    // What some pixels of a row see, or parts of them that are smaller by a factor: the point between four
    // texels that is the nearest, and the area.
    static constexpr int Run = 16;
    struct Cover {
        std::uint32_t texel[Run];
        float area[Run];
    };
    void cover(float pixelX, float pixelY, float size, Cover& out) const {
        const M_Vector3 start = m_corner + m_right * pixelX + m_down * pixelY, step = m_right * size,
                        eye = m_eye;
        const float height = m_height, volume = size * size * m_volume;
        const TexelRect& rect = m_strip->rect;
        const float x0 = float(rect.x0), y0 = float(rect.y0), x1 = float(rect.x1 + 1),
                    y1 = float(rect.y1 + 1);
        const int stride = m_strip->stride(), first = int(m_strip->texelIndex(0, 0));
        for (int i = 0; i < Run; ++i) {
            const float along = float(i);
            const float distance = -height / (start.z + step.z * along); // in ways to the picture plane
            const float x = eye.x + (start.x + step.x * along) * distance + 0.5f,
                        y = eye.y + (start.y + step.y * along) * distance + 0.5f;
            out.texel[i] = std::uint32_t(first + int(std::min(std::max(y0, y), y1)) * stride +
                                         int(std::min(std::max(x0, x), x1)));
            out.area[i] = volume * distance * distance * distance;
        }
    }
    bool isTooMuch(float area) const { return area > m_mostArea; }

private:
    std::uint32_t m_index = NoID;
    const StripSurface* m_strip = nullptr;
    // By the texels, and by the height over the facet.
    M_Vector3 m_eye, m_corner, m_right, m_down;
    float m_height = 0, m_volume = 0, m_mostArea = 0;
};

} // namespace

// Finds what the pixels of a picture light.
class RadiositySolver::PixelHits {
public:
    PixelHits(const CellSurfaces& surfaces, const std::vector<StripLight>& strips, const View& view,
              const SoftRenderer& picture, const PortalBeam* beam, std::vector<Hit>& hits)
        : m_surfaces(surfaces), m_strips(strips), m_view(view), m_picture(picture), m_beam(beam),
          m_pixelArea((view.right ^ view.down).length()), m_hits(hits) {}

    void find() {
        for (int y = 0; y < m_view.height; ++y) {
            const std::uint32_t* const seen = m_picture.facets(y);
            const std::int32_t* const layers = m_picture.layers(y);
            for (int x = 0, end; x < m_view.width; x = end) {
                end = x + 1;
                if (layers && layers[x] >= 0) {
                    addLayers(x, y);
                } else {
                    while (end < m_view.width && seen[end] == seen[x] && !(layers && layers[end] >= 0)) ++end;
                    if (seen[x] != NoID) addPixels(seen[x], x, end, y, {1, 1, 1});
                }
            }
        }
    }

private:
    void addLayers(int x, int y) {
        ColorF through = {1, 1, 1};
        for (std::int32_t i = m_picture.layers(y)[x]; i >= 0; i = m_picture.fragment(i).next) {
            const RenderFragment& layer = m_picture.fragment(i);
            if (layer.nearness <= m_picture.nearness(y)[x]) break;
            addPixels(layer.facet, x, x + 1, y, through);
            through *= m_surfaces.facets[layer.facet].transmission(
                m_view.eye + m_view.direction(float(x) + 0.5f, float(y) + 0.5f) / layer.nearness);
        }
        if (m_picture.facets(y)[x] != NoID && largest(through) > 0)
            addPixels(m_picture.facets(y)[x], x, x + 1, y, through);
    }

    void addPixels(std::uint32_t index, int from, int to, int y, const ColorF& through) {
        const std::uint32_t strip = m_surfaces.facets[index].strip;
        if (strip == NoID || m_strips[strip].byRays) return;
        FacetOnPicture& facet = m_known[index % std::size(m_known)];
        if (facet.index() != index)
            facet = FacetOnPicture(m_view, m_surfaces.facets[index], m_surfaces.strips[strip], index);
        for (int x = from; x < to; x += FacetOnPicture::Run)
            addParts(facet, strip, float(x) + 0.5f, float(y) + 0.5f, 1, std::min(to - x, FacetOnPicture::Run),
                     through);
    }

    // Pixels or parts of them, side by side. One that covers too much is quartered.
    void addParts(const FacetOnPicture& facet, std::uint32_t strip, float x, float y, float size, int count,
                  const ColorF& through) {
        FacetOnPicture::Cover cover;
        facet.cover(x, y, size, cover);
        for (int i = 0; i < count; ++i, x += size) {
            const float area = cover.area[i];
            if (facet.isTooMuch(area) && size > Smallest) {
                for (const float partY : {y - size / 4, y + size / 4})
                    addParts(facet, strip, x - size / 4, partY, size / 2, 2, through);
                continue;
            }
            if (m_hits.empty() || m_hits.back().texel != cover.texel[i])
                m_hits.push_back({cover.texel[i], strip, {}, 0});
            m_hits.back().coverage += area;
            m_hits.back().light +=
                through * (m_beam ? m_beam->density(x / float(m_view.width), y / float(m_view.height)) *
                                        (m_pixelArea * size * size)
                                  : ColorF{area, area, area});
        }
    }

    static constexpr float Smallest = 1.0f / 32;

    const CellSurfaces& m_surfaces;
    const std::vector<StripLight>& m_strips;
    const View& m_view;
    const SoftRenderer& m_picture;
    const PortalBeam* const m_beam;
    const float m_pixelArea;
    std::vector<Hit>& m_hits;
    FacetOnPicture m_known[8]; // of the last facets
};

// The pictures are those of an eye somewhere in the sphere from which the light comes. They tell too little
// of strips whose plane cuts the sphere or passes close to it, since these see each part of the light
// differently, and of strips that look small. A pixel is as large as it looks from a unit away.
void RadiositySolver::chooseByRays(const M_Vector3& centre, float radius, float pixel) {
    constexpr float LeastPixels = 8; // across a strip, and from its far end to the horizon
    for (std::size_t i = 0; i < m_strips.size(); ++i) {
        const StripSurface& strip = m_surfaces.strips[i];
        const float distance = (strip.centre - centre).length(), least = pixel * LeastPixels;
        m_strips[i].byRays = strip.source->gathered || strip.isCurved || strip.rect.empty() ||
                             strip.height(centre) - radius < (distance + strip.radius) * least ||
                             2 * strip.radius < distance * least;
    }
}

void RadiositySolver::transferFace(const View& view, int face, const PortalBeam* beam) {
    SoftRenderer& picture = m_pictures[face];
    picture.init(view.width, view.height);
    picture.render(view, m_surfaces.facets);
    m_hits[face].clear();
    PixelHits(m_surfaces, m_strips, view, picture, beam, m_hits[face]).find();
}

// Turns what the pixels of a shot have found into light that waits. Without a light, the pixels have brought
// their own.
void RadiositySolver::estimateStrips(const EmittingRegion* light) {
    for (std::vector<Hit>& hits : m_hits) {
        for (const Hit& hit : hits) {
            m_texels[hit.texel].shot += hit.light;
            m_texels[hit.texel].hitCoverage += hit.coverage;
            m_strips[hit.strip].lastHitStep = m_stepCounter;
        }
        hits.clear();
    }
    const auto forHitBands = [this](const auto& work) {
        forBands([&](Band& band) {
            if (m_strips[band.strip].lastHitStep == m_stepCounter) work(band);
        });
    };
    forHitBands([&](Band& band) { estimateBand(band, light); });
    // Where pixels found more of a texel than there is, its light was cut off. All of them share it.
    float sent = 0, received = 0;
    for (const Band& band : m_bands) {
        if (m_strips[band.strip].lastHitStep != m_stepCounter) continue;
        sent += band.sent;
        received += luminance(band.received);
    }
    const float factor = received > 0 ? sent / received : 0;
    forHitBands([&](Band& band) { keepReceived(band, factor); });
    for (const Band& band : m_bands)
        if (m_strips[band.strip].lastHitStep == m_stepCounter)
            m_strips[band.strip].unshot += band.received * factor;
}

void RadiositySolver::estimateBand(Band& band, const EmittingRegion* light) {
    const StripSurface& strip = m_surfaces.strips[band.strip];
    band.sent = 0;
    band.received = {};
    const auto hits = [&](std::uint32_t texel) {
        const TexelLight *above = &m_texels[texel], *below = above + strip.stride();
        return std::pair(above[0].shot + above[1].shot + below[0].shot + below[1].shot,
                         above[0].hitCoverage + above[1].hitCoverage + below[0].hitCoverage +
                             below[1].hitCoverage);
    };
    const auto estimateBatch = [&](const CellSurfaces::TexelBatch& batch) {
        ColourBatch free;
        if (light) light->light(batch, free);
        for (int i = 0; i < batch.count; ++i) {
            auto [shot, coverage] = hits(batch.texels[i]);
            if (light) shot *= free.colour(i);
            const float weight = m_surfaces.texels[batch.texels[i]].weight;
            const ColorF received = shot * (std::min(coverage / weight, 4.0f) / (4 * coverage));
            m_texels[batch.texels[i]].received = received;
            band.sent += luminance(shot) / 4;
            band.received += received * weight;
        }
    };
    m_surfaces.forTexels(
        strip, band.y0, band.y1, [&](std::uint32_t texel) { return hits(texel).second > 0; }, estimateBatch);
}

void RadiositySolver::keepReceived(const Band& band, float factor) {
    const StripSurface& strip = m_surfaces.strips[band.strip];
    // The last points lie behind the last texels.
    const int end = band.y1 + (band.y1 == strip.rect.y1);
    for (std::uint32_t i = strip.texelIndex(strip.rect.x0, band.y0);
         i <= strip.texelIndex(strip.rect.x1 + 1, end); ++i) {
        TexelLight& texel = m_texels[i];
        texel.unshot += texel.received * factor;
        texel.received = texel.shot = {};
        texel.hitCoverage = 0;
    }
}

} // namespace GI
