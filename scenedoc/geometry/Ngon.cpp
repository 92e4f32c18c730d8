/*
 * Handles small convex polygons as rings of corners: builds them from triangles, measures them,
 * tests them against planes, cuts them in two and joins two that share a side. The last corner
 * connects back to the first. Corner order and plane normal belong together: flip turns both, and
 * formsConvexRegion finds the inner side from them. Neighbours are recognised by exactly equal
 * corners, which is why split gives both pieces the very same cut point.
 */
#include "scenedoc/geometry/Ngon.h"

#include "bedrock/System.h"
#include "outside/mathgfx/PlanarSpace3.h"
#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/geometry/RingUnion.h"
#include "scenedoc/geometry/Triangle.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

using Vector = M_Vector3d;
using Plane = M_Plane3d;

constexpr double OnPlane = 0.001;

// Calls with the ends of every side until one call answers false.
template <class Function> bool everySide(const std::vector<Vector>& corners, Function&& function) {
    for (std::size_t i = 0; i < corners.size(); ++i)
        if (!function(corners[i], corners[i + 1 == corners.size() ? 0 : i + 1])) return false;
    return true;
}

} // namespace

// Corners are appended, so the ngon has to be empty beforehand. The polygon keeps its point in the
// mesh's space, so the world variant needs a parent mesh to transform it.
void KV_Ngon::construct(const KV_Triangle& triangle, bool local) {
    for (int i = 0; i < triangle.size(); ++i)
        addVertex(local ? triangle.getVertexLocal(i) : triangle.getVertex(i));
    m_pPolygon = triangle.m_pParent;
    m_bLocal = local;
    m_plane.setNormalRaw(local ? m_pPolygon->m_normal : m_pPolygon->m_worldNormal);
    m_plane.origin = local ? m_pPolygon->m_pointOnPlane
                           : m_pPolygon->getParent()->worldTransform(m_pPolygon->m_pointOnPlane);
}

int KV_Ngon::hasVertex(const Vector& point) const {
    const auto found = std::find(m_vertices.begin(), m_vertices.end(), point);
    return found == m_vertices.end() ? -1 : static_cast<int>(found - m_vertices.begin());
}

void KV_Ngon::flip() {
    m_plane.normal = -m_plane.normal;
    std::reverse(m_vertices.begin(), m_vertices.end());
}

// Sums a fan of triangles around corner 0, which is right only for convex rings. A unit square
// gives cross products of length 1 and 1, so 2 / 2 = 1.
double KV_Ngon::area() const {
    double twice = 0;
    for (int i = 1; i + 1 < size(); ++i)
        twice += ((m_vertices[i] - m_vertices[0]) ^ (m_vertices[i + 1] - m_vertices[0])).length();
    return twice / 2;
}

// The width for a side is the distance of the farthest corner from the line through it. A
// rectangle of 4 by 1 has widths 1 and 4, giving 0.25.
double KV_Ngon::aspectRatio() const {
    double smallest = std::numeric_limits<double>::max(), largest = 0;
    everySide(m_vertices, [&](const Vector& a, const Vector& b) {
        // A side this short has no usable direction.
        if ((b - a).length() < 1e-12) return true;
        const Plane along((b - a) ^ m_plane.normal, a);
        double width = 0;
        for (const Vector& corner : m_vertices) width = std::max(width, along.distance(corner));
        smallest = std::min(smallest, width);
        largest = std::max(largest, width);
        return true;
    });
    return smallest / largest;
}

bool KV_Ngon::degenerate() const {
    if (size() < 2) return true;
    const Vector first = m_vertices[1] - m_vertices[0];
    return everySide(m_vertices, [&](const Vector& a, const Vector& b) {
        // Rounding the cosine lets almost parallel sides count, and the absolute value those that
        // run back.
        return std::abs(M_roundToStep(cosineBetween(first, b - a), 1e-5)) == 1;
    });
}

bool KV_Ngon::linear(double eps) const {
    if (size() < 3 || area() < 1e-12) return true;
    // One side with every corner closer than eps to its line is enough to stop the walk and make
    // the ngon linear. Sides of no length are passed over.
    return !everySide(m_vertices, [&](const Vector& a, const Vector& b) {
        return a == b || std::any_of(m_vertices.begin(), m_vertices.end(), [&](const Vector& corner) {
                   return pointLineDistance(corner, a, b) >= eps;
               });
    });
}

void KV_Ngon::calcMinMax(const Plane& plane, double& min, double& max, bool full,
                         const Vector& offset) const {
    min = std::numeric_limits<double>::max();
    max = -min;
    for (const Vector& corner : m_vertices) {
        const double distance = plane.signedDistance(corner + offset);
        min = std::min(min, distance);
        max = std::max(max, distance);
        // Without full, the walk ends once corners lie on both sides, so min and max then tell
        // only that the plane is crossed, not how far the ngon extends.
        if (!full && min < 0 && max > 0) return;
    }
}

bool KV_Ngon::contained(const Plane& plane) const {
    return std::all_of(m_vertices.begin(), m_vertices.end(),
                       [&](const Vector& corner) { return plane.distance(corner) < OnPlane; });
}

bool KV_Ngon::isInside(const Plane& plane) const {
    return std::all_of(m_vertices.begin(), m_vertices.end(),
                       [&](const Vector& corner) { return plane.signedDistance(corner) > -OnPlane; });
}

// Neighbours wound the same way run through their common side in opposite directions, hence the
// crossed comparison. The ends come out in this ngon's order and stay untouched if no side is
// shared.
bool KV_Ngon::sharesEdge(const KV_Ngon& other, Vector* a, Vector* b) const {
    return !everySide(m_vertices, [&](const Vector& from, const Vector& to) {
        const bool apart = everySide(other.m_vertices, [&](const Vector& otherFrom, const Vector& otherTo) {
            return from != otherTo || to != otherFrom;
        });
        if (!apart && a) *a = from;
        if (!apart && b) *b = to;
        return apart;
    });
}

bool KV_Ngon::formsConvexRegion(const KV_Ngon& other) const {
    Vector start, end;
    if (!sharesEdge(other, &start, &end)) return false;
    return everySide(m_vertices, [&](const Vector& a, const Vector& b) {
        if (a == start && b == end) return true;
        // The inner side of an edge is where its cross product with the normal points away from.
        const Vector inwards = (m_plane.normal ^ (b - a)).normalizeSafe();
        // Testing one way suffices: a dent at either end of the shared side puts a corner of the
        // other ngon outside the adjoining side of this one. The tolerance admits sides that
        // continue straight on.
        return std::all_of(other.m_vertices.begin(), other.m_vertices.end(),
                           [&](const Vector& corner) { return inwards.dot(corner - a) >= -0.0001; });
    });
}

// Each callback gives the place of one ring's corner in the other, or -1. The plane and
// classifications are not set here.
void KV_Ngon::unify(const KV_Ngon& a, const KV_Ngon& b) {
    m_pPolygon = a.m_pPolygon;
    m_bLocal = a.m_bLocal;
    for (const RingCorner& at : uniteRings(
             a.size(), b.size(), [&](int corner) { return a.hasVertex(b.m_vertices[corner]); },
             [&](int corner) { return b.hasVertex(a.m_vertices[corner]); }))
        addVertex((at.ring == 0 ? a : b).m_vertices[at.corner]);
}

// The pieces must come in empty, as corners are only appended. A forced classification is passed
// on, while a computed one does not hold for a part.
void KV_Ngon::split(const Plane& plane, KV_Ngon& front, KV_Ngon& back) const {
    for (KV_Ngon* piece : {&front, &back}) {
        piece->m_plane = m_plane;
        piece->m_pPolygon = m_pPolygon;
        piece->m_bLocal = m_bLocal;
        piece->m_forcedClassification = m_forcedClassification;
        piece->m_classification = CL_UNCLASSIFIED;
    }
    if (m_vertices.empty()) return;
    const auto add = [](KV_Ngon& piece, const Vector& point) {
        if (piece.m_vertices.empty() || piece.m_vertices.back() != point) piece.addVertex(point);
    };

    // Distances and the place of the cut are single precision, as they were when stored levels were cut.
    double before = plane.signedDistance(m_vertices.front());
    everySide(m_vertices, [&](const Vector& a, const Vector& b) {
        const double after = static_cast<float>(plane.signedDistance(b));
        add(before >= 0 ? front : back, a);
        if ((before >= 0) != (after >= 0)) {
            // Going from distance 3 to -1 gives 3 / 4 = 0.75 of the way. The signs differ here, so
            // the divisor is not zero.
            const float at = std::clamp(static_cast<float>(before / (before - after)), 0.0f, 1.0f);
            const Vector cut = at == 1 ? b : lerp(a, b, at); // a corner that the plane meets stays as it is
            add(front, cut);
            add(back, cut);
        }
        before = after;
        return true;
    });
    // The last cut can fall on the first corner, which add does not notice since it compares only
    // with the previous one.
    for (KV_Ngon* piece : {&front, &back})
        if (piece->size() > 1 && piece->m_vertices.front() == piece->m_vertices.back())
            piece->m_vertices.pop_back();
}

// The index is found by address, so a copy held outside its polygon's list shows -1.
void KV_Ngon::dump() const {
    int index = -1;
    if (m_pPolygon)
        for (std::size_t i = 0; i < m_pPolygon->m_ngons.size(); ++i)
            if (&m_pPolygon->m_ngons[i] == this) index = static_cast<int>(i);
    Sys->verbose("KV_Ngon dump, from poly %d, index %d\n",
                 m_pPolygon ? static_cast<int>(m_pPolygon->m_index) : -1, index);
    for (const Vector& corner : m_vertices)
        Sys->verbose("%.8lf, %.8lf, %.8lf\n", corner.x, corner.y, corner.z);
}
