/*
 * Computes the light that a region sends to a batch of points, without looking at what stands
 * between them, and weighs the ray ends that were drawn for it. The distance and the evenness of
 * the region decide the way: far blocks count as single points, an even surface wholly in front of
 * the points is summed over its joined edges, and the rest is cut into pieces at the points'
 * horizon. These ways add to a batch that starts at zero, and the result is cut off at zero in the
 * end. The loops run over the full size of a batch, so it has to be filled up before.
 */
#include "lighting/bounceworker/EmittingRegion.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

// What a region sends to a batch of points. Each loop over a batch does the same for all its points, which
// the compiler turns into vector instructions.
namespace GI {

namespace {

constexpr int Size = PointBatch::Size;
constexpr float Pi = std::numbers::pi_v<float>;

// The comparison is exact, because addPieces cuts with one plane for the whole batch.
bool isFlat(const PointBatch& points) {
    for (int i = 1; i < points.count; ++i)
        if (points.normal(i) != points.normal(0)) return false;
    return true;
}

// The angle whose cosine is given, divided by its sine.
float angleOverSine(float cosine) {
    const float c = std::abs(cosine);
    // A polynomial for angles up to 90 degrees. It gives about 1.5708 for a cosine of 0 and about
    // 1 for a cosine of 1, where the plain quotient would be 0 / 0.
    const float acute =
        1.5707917f +
        c * (-0.9995424f +
             c * (0.7777224f + c * (-0.6160572f + c * (0.4179156f + c * (-0.1924749f + c * 0.0416472f)))));
    // The angle on the other side is Pi minus the acute one, with the same sine. The lower bound
    // keeps the root away from zero and from negative numbers when rounding takes the cosine to 1
    // or past it.
    const float obtuse = Pi / std::sqrt(std::max(1 - c * c, 1e-12f)) - acute;
    return cosine < 0 ? obtuse : acute;
}

} // namespace

// Needs the ends from aim and room for MaxRays entries in out.
int EmittingRegion::rayEnds(const PointBatch& points, RayEnds* out) const {
    const M_Vector3 normal = m_strip.normal;
    for (const M_Vector3& end : m_ends) {
        RayEnds& ends = *out++;
        for (int i = 0; i < Size; ++i) {
            const float x = end.x - points.x[i], y = end.y - points.y[i], z = end.z - points.z[i];
            const float squared = x * x + y * y + z * z;
            const float atPoint = x * points.normalX[i] + y * points.normalY[i] + z * points.normalZ[i];
            const float atEnd = -(x * normal.x + y * normal.y + z * normal.z);
            ends.x[i] = end.x;
            ends.y[i] = end.y;
            ends.z[i] = end.z;
            // The heights are cosines times the distance, so two of them over its fourth power
            // leave both cosines over its square. At a distance of 2, face to face, that is 2 * 2
            // / 16 = 1/4. An end behind the point, or a point behind the end, weighs nothing.
            ends.weight[i] = std::max(atPoint, 0.0f) * std::max(atEnd, 0.0f) / (squared * squared);
        }
    }
    return MaxRays;
}

void EmittingRegion::light(const PointBatch& points, ColourBatch& out) const {
    out = {};
    // How high the points stand over this surface and how far from it, and how high its corners stand over
    // theirs.
    float heights[Size], distances[Size], lowest[Size], highest[Size];
    for (int i = 0; i < Size; ++i) {
        const float x = points.x[i], y = points.y[i], z = points.z[i];
        const M_Vector3 n = m_strip.normal, c = m_centre;
        heights[i] = x * n.x + y * n.y + z * n.z - m_strip.distance;
        distances[i] = (x - c.x) * (x - c.x) + (y - c.y) * (y - c.y) + (z - c.z) * (z - c.z);
        lowest[i] = std::numeric_limits<float>::max();
        highest[i] = -lowest[i];
    }
    // The region lies within these four corners and height is linear, so no part of it is lower or
    // higher than they are.
    for (const M_Vector3& c : m_corners) {
        for (int i = 0; i < Size; ++i) {
            const float height = (c.x - points.x[i]) * points.normalX[i] +
                                 (c.y - points.y[i]) * points.normalY[i] +
                                 (c.z - points.z[i]) * points.normalZ[i];
            lowest[i] = std::min(lowest[i], height);
            highest[i] = std::max(highest[i], height);
        }
    }
    // The points stand a little above their surfaces.
    constexpr float InPlane = 2 * CellSurfaces::Lift;
    // Leaves the batch dark if no point is in front of the surface or the surface is behind all of
    // them.
    if (*std::max_element(heights, heights + Size) <= InPlane ||
        *std::max_element(highest, highest + Size) <= 0)
        return;

    // The nearest point decides for the whole batch. A surface that ends in the points' own plane
    // has corners at about -Lift, which InPlane lets pass, so that it needs no cutting.
    if (*std::min_element(distances, distances + Size) > m_farAway * m_farAway)
        addBlocks(points, out);
    else if (m_cone.full > 0 || *std::min_element(lowest, lowest + Size) < -InPlane)
        addPieces(points, out);
    else
        for (const Edge& edge : m_edges) addEdge(edge, points, out);

    // The sums over edges have a sign and do not ask on which side a point is, so points in or
    // behind the plane are set to zero here.
    for (float* channel : {out.r, out.g, out.b})
        for (int i = 0; i < Size; ++i) channel[i] = heights[i] > InPlane ? std::max(channel[i], 0.0f) : 0;
}

void EmittingRegion::addBlocks(const PointBatch& points, ColourBatch& out) const {
    const M_Vector3 normal = m_strip.normal;
    for (const Block& block : m_blocks) {
        float weights[Size];
        weighCone(block, points, weights);
        for (int i = 0; i < Size; ++i) {
            const float x = block.centre.x - points.x[i], y = block.centre.y - points.y[i],
                        z = block.centre.z - points.z[i];
            const float squared = x * x + y * y + z * z;
            const float atPoint = x * points.normalX[i] + y * points.normalY[i] + z * points.normalZ[i];
            const float atBlock = -(x * normal.x + y * normal.y + z * normal.z);
            // As for the ray ends, with the Pi of an evenly scattering surface: an energy of 1 at
            // a distance of 2, face to face, gives 1 / (4 * Pi), about 0.08.
            const float share =
                weights[i] * std::max(atPoint, 0.0f) * std::max(atBlock, 0.0f) / (squared * squared * Pi);
            out.r[i] += block.energy.r * share;
            out.g[i] += block.energy.g * share;
            out.b[i] += block.energy.b * share;
        }
    }
}

// The way for all that is not even: some of the surface lies behind the points, or it has a cone.
void EmittingRegion::addPieces(const PointBatch& points, ColourBatch& out) const {
    // Points with different normals have different horizons, so each goes alone. A batch of one is
    // flat, which ends the recursion. The results can be assigned because light has cleared the
    // batch.
    if (!isFlat(points)) {
        for (int i = 0; i < points.count; ++i) {
            PointBatch single;
            single.add(points.point(i), points.normal(i));
            single.fill();
            ColourBatch light = {};
            addPieces(single, light);
            out.r[i] = light.r[0];
            out.g[i] = light.g[0];
            out.b[i] = light.b[0];
        }
        return;
    }
    const M_Vector3 normal = points.normal(0);
    const float distance = normal.dot(points.point(0));
    for (const Piece& piece : m_pieces) {
        ConvexPolygon polygon = piece.polygon;
        // What lies below the horizon would count as negative in the sum over edges, so it is cut
        // off first.
        polygon.clip(normal, distance);
        if (polygon.count == 0) continue;
        const Block& block = m_blocks[piece.block];
        // Edges that go once around the horizon have angles that add up to 2 * Pi, which leaves
        // energy / area, the most that a point can get.
        const float scale = 1 / (2 * Pi * block.area);
        const ColorF light = {block.energy.r * scale, block.energy.g * scale, block.energy.b * scale};
        ColourBatch sum = {};
        for (int i = 0; i < polygon.count; ++i)
            addEdge({polygon.points[i], polygon.points[i + 1 < polygon.count ? i + 1 : 0], light}, points,
                    sum);
        float weights[Size];
        // The cone is measured from the middle of the block, so the pieces of one block get the
        // same weight.
        weighCone(block, points, weights);
        for (int i = 0; i < Size; ++i) {
            out.r[i] += sum.r[i] * weights[i];
            out.g[i] += sum.g[i] * weights[i];
            out.b[i] += sum.b[i] * weights[i];
        }
    }
}

// Adds the angle under which a point sees the edge, times the cosine between the point's normal
// and the plane through the point and the edge. A quarter turn along the horizon gives Pi / 2,
// with the sign set by its direction.
void EmittingRegion::addEdge(const Edge& edge, const PointBatch& points, ColourBatch& out) {
    const M_Vector3 a = edge.start, along = edge.end - edge.start;
    for (int i = 0; i < Size; ++i) {
        const float ax = a.x - points.x[i], ay = a.y - points.y[i], az = a.z - points.z[i];
        const float bx = ax + along.x, by = ay + along.y, bz = az + along.z;
        // The cross product of the two ways, by the edge between their ends, which is exact.
        const float height = (along.y * az - along.z * ay) * points.normalX[i] +
                             (along.z * ax - along.x * az) * points.normalY[i] +
                             (along.x * ay - along.y * ax) * points.normalZ[i];
        // The tiny addend keeps the division finite where a point falls on an end of the edge.
        const float lengths =
            1 / std::sqrt((ax * ax + ay * ay + az * az) * (bx * bx + by * by + bz * bz) + 1e-30f);
        const float share = height * lengths * angleOverSine((ax * bx + ay * by + az * bz) * lengths);
        out.r[i] += edge.light.r * share;
        out.g[i] += edge.light.g * share;
        out.b[i] += edge.light.b * share;
    }
}

void EmittingRegion::weighCone(const Block& block, const PointBatch& points, float* weights) const {
    std::fill_n(weights, Size, 1.0f);
    if (m_cone.full <= 0) return;
    const M_Vector3 normal = m_strip.normal;
    // If both limits are equal the cone gets a sharp rim instead of a division by zero.
    const float width = std::max(m_cone.full - m_cone.cutoff, 1e-6f);
    for (int i = 0; i < Size; ++i) {
        const float x = points.x[i] - block.centre.x, y = points.y[i] - block.centre.y,
                    z = points.z[i] - block.centre.z;
        const float cosine = (x * normal.x + y * normal.y + z * normal.z) / std::sqrt(x * x + y * y + z * z);
        // With a cutoff of 0.5 and full light from 0.9, a cosine of 0.7 gives a weight of one
        // half.
        weights[i] = std::min(std::max((cosine - m_cone.cutoff) / width, 0.0f), 1.0f);
    }
}

} // namespace GI
