/*
 * Answers geometric questions about one side of a polygon and works out how it stretches when
 * neighbouring faces move. An edge holds only indices, so each position is read through its
 * polygon from the mesh, and the parent must be set first. When a region moves,
 * requestPlaneIntersect judges the move from the old planes and a distance, while
 * intersectWithPlane reads the plane point after it has moved.
 */
#include "scenedoc/geometry/Edge.h"

#include "outside/maths/Interval2.h"
#include "outside/maths/Plane3.h"
#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>

namespace {

using Vector = M_Vector3d;
using Plane = M_Plane3d;

// Projects b onto the line of a and cuts the result to a's length. With a from 0 to 2 and b from 1
// to 5 on one line, from is 2 and to is 10, both scaled by the length; divided by it they give 1
// to 5, and the common part is 1 to 2.
bool commonStretch(const Vector& a0, const Vector& a1, const Vector& b0, const Vector& b1, Vector& start,
                   Vector& end) {
    using Interval = M_Interval2Template<double>;
    const double thickness = KV_Polygon::s_dEdgeThickness;
    const Vector along = a1 - a0;
    const double squared = along.lengthSquared(), from = along.dot(b0 - a0), to = along.dot(b1 - a0);
    // Compares before any square root. A zero-length a also ends here, since from and to are then
    // both 0, so the division by length below cannot meet a zero.
    if (std::max(from, to) <= 0 || std::min(from, to) >= squared) return false; // most pairs end here

    const double length = std::sqrt(squared);
    const Vector unit = along / length;
    Interval common;
    if (!Interval::intersect({0, length}, {std::min(from, to) / length, std::max(from, to) / length},
                             common) ||
        common.maximum - common.minimum <= thickness)
        return false;
    // The gap between two straight lines is largest at one end of a stretch, so testing both ends
    // covers everything between.
    const auto apart = [&](double at) {
        const Vector onOther = b0 + (b1 - b0) * ((at * length - from) / (to - from));
        return (onOther - a0 - unit * at).length();
    };
    if (apart(common.minimum) >= thickness || apart(common.maximum) >= thickness) return false;
    start = a0 + unit * common.minimum;
    // Takes a1 itself when the stretch reaches it, so that no rounding creeps into a shared
    // corner.
    end = common.maximum == length ? a1 : a0 + unit * common.maximum;
    return true;
}

bool holds(const std::vector<KV_Polygon*>& region, const Vector& point) {
    return std::any_of(region.begin(), region.end(),
                       [&](const KV_Polygon* polygon) { return polygon->vertexIsInPolygon(point); });
}

} // namespace

const Vector& KV_Edge::getLocal(int end) const {
    return m_pParent->getParent()->m_vertices[m_index[end]].m_local;
}

const Vector& KV_Edge::getWorld(int end) const {
    return m_pParent->getParent()->m_vertices[m_index[end]].m_world;
}

Vector KV_Edge::dir() const { return getLocal(1) - getLocal(0); }

Vector KV_Edge::dirWorld() const { return getWorld(1) - getWorld(0); }

// Compares positions exactly, not indices, so edges of different meshes can match.
bool KV_Edge::operator==(const KV_Edge& other) const {
    const Vector &a = getWorld(0), &b = getWorld(1), &c = other.getWorld(0), &d = other.getWorld(1);
    return (a == c && b == d) || (a == d && b == c);
}

bool KV_Edge::colinear(const KV_Edge& other, double tolerance) const {
    // Rounding can push the cosine just past 1, where acos would give no number.
    const double cosine = std::clamp(cosineBetween(other.dir(), dir()), -1.0f, 1.0f);
    return std::acos(std::abs(cosine)) < tolerance;
}

KV_Vertex& KV_Edge::findSelectedVertex(const Vector& point) const {
    const int end = (point - getWorld(0)).length() < (point - getWorld(1)).length() ? 0 : 1;
    return m_pParent->getParent()->m_vertices[m_index[end]];
}

bool KV_Edge::sharesSpace(const KV_Edge* other, Vector& a, Vector& b) const {
    return commonStretch(getWorld(0), getWorld(1), other->getWorld(0), other->getWorld(1), a, b);
}

bool KV_Edge::sharesSpaceLocal(const KV_Edge* other, Vector& a, Vector& b) const {
    return commonStretch(getLocal(0), getLocal(1), other->getLocal(0), other->getLocal(1), a, b);
}

bool KV_Edge::requestPlaneIntersect(const std::vector<KV_Polygon*>& region, std::vector<KV_Edge*>& collected,
                                    double distance, const Vector& newNormal, double minimumStretch) {
    const Vector &a = getLocal(0), &b = getLocal(1);
    bool touches = false;
    for (const KV_Polygon* polygon : region) {
        if (polygon->edgeIsInPolygon(this)) return true;
        touches = touches || polygon->vertexIsInPolygon(a) || polygon->vertexIsInPolygon(b);
    }
    if (!touches) {
        collected.push_back(this);
        return true;
    }

    // Some polygon was touched, so the region is not empty here.
    const KV_Polygon& first = *region.front();
    const Plane before = first.getPlane(),
                after(newNormal, first.m_pointOnPlane + first.m_referenceNormal * distance);
    if (before.distance(a) < 0.0001 && before.distance(b) < 0.0001) return true;
    // The end nearer to the old plane counts as the one that moves with the region.
    const bool aOn = before.distance(a) < before.distance(b);
    const Vector &on = aOn ? a : b, &off = aOn ? b : a;
    if (after.normal.dot(off - on) == 0) return false; // the two never meet
    Vector crossing;
    after.intersectLine(crossing, on, off - on);

    // For an edge 2 long that leaves the plane at a right angle, a move of 0.5 towards the far end
    // leaves 1.5; a move of 3 passes that end, the direction flips and the request is refused.
    const Vector stretched = off - crossing;
    if (M_roundToStep(Vector(stretched).normalizeSafe().dot((off - on).normalizeSafe()), 0.0001) <= 0)
        return false;
    // One that was shorter already may stay so, as long as there is something left of it.
    const double was = (b - a).length(), length = stretched.length();
    return length >= (was < minimumStretch ? 0.001 : minimumStretch) && length <= 10 * was;
}

void KV_Edge::intersectWithPlane(const std::vector<KV_Polygon*>& region, const Vector& newNormal,
                                 Vector (&ends)[2], bool (&moved)[2]) const {
    const bool inside[2] = {holds(region, getLocal(0)), holds(region, getLocal(1))};
    for (int end = 0; end < 2; ++end) {
        ends[end] = getLocal(end);
        moved[end] = false;
    }
    // Past this line exactly one end lies in the region, which also means that the region has a
    // first polygon.
    if (inside[0] == inside[1]) return;
    const int end = inside[0] ? 0 : 1;
    const Plane plane(newNormal, region.front()->m_pointOnPlane);
    if (plane.normal.dot(dir()) == 0) return;
    plane.intersectLine(ends[end], getLocal(end), dir());
    moved[end] = true;
}
