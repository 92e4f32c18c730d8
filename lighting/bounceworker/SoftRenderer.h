#pragma once

#include "lighting/bounceworker/Facet.h"
#include "lighting/bounceworker/View.h"

#include <functional>
#include <span>

namespace GI {

// A triangle seen at a sample of a picture that does not hide what lies behind it.
struct RenderFragment {
    float nearness;
    std::uint32_t facet;
    std::int32_t next; // the next one behind it, or -1
};

// Draws triangles without a graphics card. For each sample of a picture it knows the nearest triangle that
// hides all behind it, and those in front of that one that let light through.
class SoftRenderer {
public:
    // Each pixel has 1, 2, 4, 8, 16 or 32 samples, one in each of so many rows.
    void init(int width, int height, int samples = 1);
    void clear();
    void render(const View& view, std::span<const Facet> facets);

    // Along a row of samples: how near the triangle is, as the part of the way to it at which the picture
    // plane lies, and its place among those drawn, or NoID.
    const float* nearness(int row) const { return &m_nearness[index(row)]; }
    const std::uint32_t* facets(int row) const { return &m_facets[index(row)]; }
    // The first fragment of each sample, or -1. Null when nothing drawn lets light through.
    const std::int32_t* layers(int row) const { return m_layers.empty() ? nullptr : &m_layers[index(row)]; }
    const RenderFragment& fragment(std::int32_t index) const { return m_fragments[std::size_t(index)]; }

    // The finished picture: each sample has the colour of what is seen there, through what lies in front.
    using Colour = std::function<ColorF(const Facet& facet, const M_Vector3& point)>;
    Image8 shade(const View& view, std::span<const Facet> facets, const ColorF& background,
                 const Colour& colour) const;

private:
    int rows() const { return m_height * m_samples; }
    std::size_t index(int row) const { return std::size_t(row) * std::size_t(m_width); }
    // Where in its pixel the sample of a row lies.
    float sampleX(int row) const;
    struct Outline;
    struct Nearness;
    void fill(const Outline& outline, const Nearness& nearness, std::uint32_t facet, bool opaque);
    void drawSpan(int row, int from, int to, std::uint32_t facet, float nearness, float step);
    void addLayers(int row, int from, int to, std::uint32_t facet, float nearness, float step);

    int m_width = 0, m_height = 0, m_samples = 1;
    std::vector<float> m_nearness;
    std::vector<std::uint32_t> m_facets;
    std::vector<std::int32_t> m_layers;
    std::vector<RenderFragment> m_fragments;
};

} // namespace GI
