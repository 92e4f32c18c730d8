/*
 * Prepares a rectangle of a strip's texels as a source of light and draws random points on it for
 * rays. The texels are gathered into blocks, and the strip's triangles are cut into pieces along
 * them, which gives the blocks their area and centre. The corners, the distance for the simple way
 * and the joined edges all come from these pieces, so they have to be found last. Later calls only
 * scale the energies or pick points.
 */
#include "lighting/bounceworker/EmittingRegion.h"

#include "gi/scene/Colour.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <tuple>

namespace GI {

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

bool before(const M_Vector3& a, const M_Vector3& b) {
    return std::tie(a.x, a.y, a.z) < std::tie(b.x, b.y, b.z);
}

} // namespace

EmittingRegion::EmittingRegion(const CellSurfaces& surfaces, const StripSurface& strip, const TexelRect& rect,
                               std::span<const ColorF> energy, const Cone& cone)
    : m_surfaces(surfaces), m_strip(strip), m_rect(rect), m_cone(cone) {
    float sum = 0;
    // Running totals for drawPoint. The energies come row by row, one for each texel of the
    // rectangle.
    for (const ColorF& texel : energy) m_sums.push_back(sum += luminance(texel));
    // An even surface without a cone can be treated as a whole; otherwise the blocks follow the
    // differences.
    const int side = cone.full == 0 && isEven(energy) ? 1 : Side;
    const int columns = std::min(side, rect.width()), rows = std::min(side, rect.height());
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            // Rounding down spreads what does not divide: 10 texels in 4 columns give widths of 2,
            // 3, 2 and 3. There are never more columns than texels, so none is empty.
            const int x0 = column * rect.width() / columns, x1 = (column + 1) * rect.width() / columns;
            const int y0 = row * rect.height() / rows, y1 = (row + 1) * rect.height() / rows;
            Block block;
            for (int y = y0; y < y1; ++y)
                for (int x = x0; x < x1; ++x)
                    block.energy += energy[std::size_t(y) * std::size_t(rect.width()) + std::size_t(x)];
            if (!(luminance(block.energy) > 0)) continue;
            const auto index = std::uint32_t(m_blocks.size());
            m_blocks.push_back(block);
            const TexelRect texels = {rect.x0 + x0, rect.y0 + y0, rect.x0 + x1 - 1, rect.y0 + y1 - 1};
            cutPieces(texels, index, 0);
            // Light can lie in texels whose strip only comes near to them.
            if (!(m_blocks.back().area > 0)) cutPieces(texels, index, 0.5f);
            // Only energy that has found a surface counts. A block without area has no pieces, so
            // taking it away leaves no index behind.
            if (m_blocks.back().area > 0)
                m_energy += block.energy;
            else
                m_blocks.pop_back();
        }
    }
    findCorners();
    joinEdges();
}

// Most lamps are.
bool EmittingRegion::isEven(std::span<const ColorF> energy) const {
    float least = std::numeric_limits<float>::max(), most = 0;
    std::size_t i = 0;
    for (int y = m_rect.y0; y <= m_rect.y1; ++y) {
        for (int x = m_rect.x0; x <= m_rect.x1; ++x) {
            const float weight = m_surfaces.texels[m_strip.texelIndex(x, y)].weight;
            // The energy is read before empty texels are skipped, so that the index keeps in step.
            // What a weight of zero makes of the quotient is not used.
            const float light = luminance(energy[i++]) / weight;
            if (weight == 0) continue;
            least = std::min(least, light);
            most = std::max(most, light);
        }
    }
    return most < least * 1.02f;
}

// Cuts in texel coordinates, where the bounds of a block are straight lines along the axes, and
// then takes the points back to space, so that the area is a real one.
void EmittingRegion::cutPieces(const TexelRect& rect, std::uint32_t index, float margin) {
    Block& block = m_blocks[index];
    for (std::uint32_t i = 0; i < m_strip.facetCount; ++i) {
        const Facet& facet = m_surfaces.facets[m_strip.firstFacet + i];
        ConvexPolygon polygon(facet.corners[0], facet.corners[1], facet.corners[2]);
        for (M_Vector3& p : std::span(polygon.points, 3))
            p = {m_strip.toX.dot(p) + m_strip.xOffset, m_strip.toY.dot(p) + m_strip.yOffset, 0};
        polygon.clip({1, 0, 0}, float(rect.x0) - margin);
        polygon.clip({-1, 0, 0}, -(float(rect.x1 + 1) + margin));
        polygon.clip({0, 1, 0}, float(rect.y0) - margin);
        polygon.clip({0, -1, 0}, -(float(rect.y1 + 1) + margin));
        for (M_Vector3& p : std::span(polygon.points, std::size_t(polygon.count)))
            p = m_strip.pointAt(p.x, p.y);
        const float area = polygon.area();
        if (!(area > 0)) continue;
        // A running mean by area, so the centre has to change before the area does. A part of 1 at
        // x = 0 and one of 3 at x = 4 give x = 3.
        block.centre = (block.centre * block.area + polygon.centroid() * area) / (block.area + area);
        block.area += area;
        m_pieces.push_back({polygon, index, area});
    }
}

void EmittingRegion::findCorners() {
    if (m_pieces.empty()) return;
    const auto toTexels = [this](const M_Vector3& p) {
        // The offsets are left out here and added again in corner.
        return M_Vector2(m_strip.toX.dot(p), m_strip.toY.dot(p));
    };
    M_Vector2 low = toTexels(m_pieces[0].polygon.points[0]), high = low;
    float blockSize = 0;
    for (const Piece& piece : m_pieces) {
        for (const M_Vector3& p : std::span(piece.polygon.points, std::size_t(piece.polygon.count))) {
            const M_Vector2 at = toTexels(p);
            low = {std::min(low.x, at.x), std::min(low.y, at.y)};
            high = {std::max(high.x, at.x), std::max(high.y, at.y)};
            // For a square block this is half its diagonal, and the square root of 2 times that is
            // its side: 0.707 gives 1, and so 4 for the four sides used below.
            blockSize = std::max(blockSize, (p - m_blocks[piece.block].centre).length());
        }
    }
    const auto corner = [&](float x, float y) {
        return m_strip.pointAt(x + m_strip.xOffset, y + m_strip.yOffset);
    };
    m_corners[0] = corner(low.x, low.y);
    m_corners[1] = corner(high.x, low.y);
    m_corners[2] = corner(high.x, high.y);
    m_corners[3] = corner(low.x, high.y);
    m_centre = (m_corners[0] + m_corners[2]) * 0.5f;
    // The texel axes need not be at right angles, so the two diagonals can differ and the longer
    // one counts.
    m_radius = std::max((m_corners[0] - m_centre).length(), (m_corners[1] - m_centre).length());
    // Four times the side of a square block, from the nearest one.
    m_farAway = m_radius + 4 * std::numbers::sqrt2_v<float> * blockSize;
}

// By Lambert's formula, the light of an even surface is a sum over its edges. Where two blocks of equal
// brightness meet, nothing is left of the edge between them.
void EmittingRegion::joinEdges() {
    std::vector<Edge> all;
    for (const Piece& piece : m_pieces) {
        const ConvexPolygon& polygon = piece.polygon;
        const ColorF light = m_blocks[piece.block].energy * (1 / (2 * Pi * m_blocks[piece.block].area));
        for (int i = 0; i < polygon.count; ++i) {
            const M_Vector3 &a = polygon.points[i], &b = polygon.points[i + 1 < polygon.count ? i + 1 : 0];
            // An edge always runs from the smaller point to the larger one, and turning it round
            // changes the sign of its light. So the two sides of a cut have the same ends and
            // opposite light.
            if (before(b, a))
                all.push_back({b, a, light * -1});
            else
                all.push_back({a, b, light});
        }
    }
    std::stable_sort(all.begin(), all.end(), [](const Edge& a, const Edge& b) {
        return before(a.start, b.start) || (a.start == b.start && before(a.end, b.end));
    });
    for (std::size_t i = 0; i < all.size();) {
        Edge edge = all[i];
        const float single = std::abs(luminance(edge.light));
        // Sorting has put equal edges next to each other. Lights of 2 and -2 leave nothing, while
        // 2 and -1.5 leave an edge of 0.5.
        for (++i; i < all.size() && all[i].start == edge.start && all[i].end == edge.end; ++i)
            edge.light += all[i].light;
        // A rest this small against the first edge comes from rounding and would only cost time.
        if (std::abs(luminance(edge.light)) > single * 1e-5f) m_edges.push_back(edge);
    }
}

// Blocks and edges have to shrink alike, since light uses either. The running totals can stay,
// because drawPoint needs only their proportions. The number of shots has to be above 0.
void EmittingRegion::divide(int shots) {
    const float part = 1 / float(shots);
    m_energy = m_energy * part;
    for (Block& block : m_blocks) block.energy = block.energy * part;
    for (Edge& edge : m_edges) edge.light = edge.light * part;
}

// A random point of a texel, more often of one that sends more. The choice runs from 0 to 1.
M_Vector3 EmittingRegion::drawPoint(float choice, Random& random) const {
    // A choice of 1 would otherwise find no total above it and lead past the last texel.
    const float sum = std::min(choice * m_sums.back(), std::nextafter(m_sums.back(), 0.0f));
    // With totals of 1, 1 and 4 a choice of 0.2 gives 0.8 and the first texel, and 0.25 gives 1
    // and the third. The second sends nothing and is not drawn.
    const auto index = int(std::upper_bound(m_sums.begin(), m_sums.end(), sum) - m_sums.begin());
    const int x = m_rect.x0 + index % m_rect.width(), y = m_rect.y0 + index / m_rect.width();
    const M_Vector3 middle = m_surfaces.texels[m_strip.texelIndex(x, y)].point;
    const M_Vector3 point = m_strip.pointAt(float(x) + random.next(), float(y) + random.next()) +
                            m_strip.normal * CellSurfaces::Lift;
    for (const Facet& facet : std::span(m_surfaces.facets).subspan(m_strip.firstFacet, m_strip.facetCount)) {
        // Not quite at an edge, where the next wall would be too close to be seen.
        if (facet.contains(point)) return point + (middle - point) * 0.2f;
    }
    // The strip may cover only a part of the texel and the point may have missed it.
    return middle;
}

// Each ray chooses from its own equal share of the light, which spreads the ends better than free
// choices would. They are kept for rayEnds; the point returned is one more, drawn from the whole
// region.
M_Vector3 EmittingRegion::aim(Random& random) {
    for (int i = 0; i < MaxRays; ++i) m_ends[i] = drawPoint((float(i) + random.next()) / MaxRays, random);
    return drawPoint(random.next(), random);
}

} // namespace GI
