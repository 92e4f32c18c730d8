/*
 * Answers geometric questions about a polygon: where a point lies, what a line or another polygon
 * meets, how large it is and which sides it shares. Most of it works in the local space of the
 * mesh, and world input is converted first where a method offers the choice. Tests for points and
 * segments come down to placeOf, while the area and the meeting of two polygons rely on the
 * triangles, which must be up to date. Tests between polygons often start with the bounding boxes,
 * so buildBoundingBox has to run after corners move. updateNormal and updatePointOnPlane renew the
 * plane that the other methods measure against.
 */
#include "bedrock/System.h"
#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <limits>

namespace {

using Vector = M_Vector3d;
using Point = M_Vector2d;
using Plane = M_Plane3d;

// Both are distances: how far off the plane a point may lie, and how far from a corner or side.
constexpr double OnPlane = 0.0001, AtCorner = 0.00001;

double cross(const Point& a, const Point& b) { return a.x * b.y - a.y * b.x; }

// The line in which two planes meet; false for parallel ones.
bool intersectPlanes(const Plane& a, const Plane& b, Vector& point, Vector& direction) {
    // For unit normals the length of this product is the sine of the angle between the planes, so
    // the limit below treats anything under a sine of 0.000001 as parallel.
    direction = a.normal ^ b.normal;
    const double squared = direction.lengthSquared();
    if (squared < 1e-12) return false;
    // The formula needs the direction at its raw length, so it is made a unit only afterwards. For
    // the planes z = 0 and x = 2 the direction is (0, 1, 0) and the point (2, 0, 0).
    point =
        ((b.normal ^ direction) * a.normal.dot(a.origin) + (direction ^ a.normal) * b.normal.dot(b.origin)) /
        squared;
    direction /= std::sqrt(squared);
    return true;
}

} // namespace

// Counts the edges that a ray from the point crosses, and sees on the way whether the point lies on one of
// them.
KV_Polygon::Place KV_Polygon::placeOf(const Vector& point) const {
    // The point becomes the origin of the flat coordinates and the ray runs along u. Height above
    // the plane is lost here, so callers that care about it must test it themselves.
    const Vector u = unitAcross(m_normal), v = u ^ m_normal;
    const auto flat = [&](const Vector& at) { return Point((at - point).dot(u), (at - point).dot(v)); };
    bool inside = false;
    Point end;
    for (std::size_t i = 0; i < m_edges.size(); ++i) {
        // The end of the last edge is reused while the ring goes on; a new ring, such as a hole,
        // starts at another vertex and is projected afresh.
        const Point start =
            i > 0 && m_edges[i].index(0) == m_edges[i - 1].index(1) ? end : flat(m_edges[i].getLocal(0));
        end = flat(m_edges[i].getLocal(1));
        // Most pass above or below the ray, and the point.
        if (std::min(start.y, end.y) > 2 * s_dEdgeThickness ||
            std::max(start.y, end.y) < -2 * s_dEdgeThickness)
            continue;
        const Point along = end - start;
        const double length = along.length();
        if (length == 0) continue;
        // aside divided by length is the distance from the edge's line, and passed is how far
        // along the edge the nearest point lies. For an edge from (2, -1) to (2, 3), aside is 8,
        // length 4 and passed 1, so the line is 2 away.
        const double aside = cross(start, along), passed = -start.dot(along) / length;
        if (std::abs(aside) <= s_dEdgeThickness * length && passed >= -s_dEdgeThickness &&
            passed <= length + s_dEdgeThickness)
            return Place::Border;
        // The edge must change sides of the ray and cross it ahead of the point, which is so when
        // aside and along.y have the same sign. A corner exactly on the ray counts as below it, so
        // a ray through a corner is not counted twice.
        if ((start.y > 0) != (end.y > 0) && (aside > 0) == (along.y > 0)) inside = !inside;
    }
    return inside ? Place::Inside : Place::Outside;
}

bool KV_Polygon::pointInPoly(const Vector& point, bool local) const {
    // A point on the border is not inside; vertexIsInPolygon is the test that accepts it.
    return placeOf(local ? point : m_pParent->worldToObject(point)) == Place::Inside;
}

bool KV_Polygon::pointSkinsPolygon(const Vector& point) const {
    if (distLocal(point) >= OnPlane) return false;
    return std::any_of(m_edges.begin(), m_edges.end(), [&](const KV_Edge& edge) {
        const Vector &a = edge.getLocal(0), &b = edge.getLocal(1);
        // The first end of each edge is enough, as the second is where the next edge starts. The
        // negative product means that the point lies between the two ends and not on the line
        // beyond them.
        return (point - a).length() < AtCorner ||
               (pointLineDistance(point, a, b) < AtCorner && (a - point).dot(b - point) < 0);
    });
}

bool KV_Polygon::vertexIsInPolygon(const Vector& point) const {
    if (m_edges.empty()) return false;
    const double distance = Plane(m_normal, m_edges.front().getLocal(0)).distance(point);
    // From here up to ten times the tolerance, only a point that equals a corner exactly still
    // counts.
    if (distance < OnPlane) return placeOf(point) != Place::Outside;
    // Welding may bring a corner onto the grid and a little off the plane.
    return distance < 10 * OnPlane && std::any_of(m_edges.begin(), m_edges.end(), [&](const KV_Edge& edge) {
               return edge.getLocal(0) == point;
           });
}

bool KV_Polygon::rangeIntersects(const Vector& a, const Vector& b) const {
    const auto frame = getFrame();
    const Point start = frame.project(a), along = frame.project(b) - start;
    const double length = along.length();
    if (length <= s_dEdgeThickness) return false;

    // Between two crossings the segment lies inside or outside as a whole.
    std::vector<double> crossings = {0, 1};
    for (const KV_Edge& edge : m_edges) {
        const Point from = frame.project(edge.getLocal(0)) - start,
                    side = frame.project(edge.getLocal(1)) - start - from;
        const double across = cross(along, side);
        if (across == 0) continue;
        // Both are fractions, at along the segment and onSide along the edge. Parallel edges were
        // skipped above, since they would divide by 0.
        const double at = cross(from, side) / across, onSide = cross(from, along) / across;
        // Turns the tolerance from a distance into a fraction of this edge, so that a crossing
        // right at a corner is not missed.
        const double slack = s_dEdgeThickness / side.length();
        if (at > 0 && at < 1 && onSide >= -slack && onSide <= 1 + slack) crossings.push_back(at);
    }
    std::sort(crossings.begin(), crossings.end());
    // The middle of each stretch speaks for all of it. Crossings at 0.2 and 0.7 give tests at 0.1,
    // 0.45 and 0.85. A stretch that runs along the border does not count, because pointInPoly
    // rejects border points.
    for (std::size_t i = 1; i < crossings.size(); ++i)
        if ((crossings[i] - crossings[i - 1]) * length > s_dEdgeThickness &&
            pointInPoly(a + (b - a) * ((crossings[i - 1] + crossings[i]) / 2), true))
            return true;
    return false;
}

bool KV_Polygon::edgeRunsInPolygon(const Vector& start, const Vector& second) const {
    // The second argument is an offset from the start, not a point.
    const Plane plane = getPlane();
    return plane.containsPoint(start, 0.0005) && plane.containsPoint(start + second, 0.0005) &&
           rangeIntersects(start, start + second);
}

bool KV_Polygon::intersectPlane(Vector& out, const Vector& direction, const Vector& origin, double* t,
                                bool local) const {
    const Vector from = local ? origin : m_pParent->worldToObject(origin);
    const Vector towards = local ? direction : m_pParent->vectorWorldToObject(direction);
    const double height = (from - m_pointOnPlane).dot(m_normal), climb = towards.dot(m_normal);
    // Only a ray that approaches the plane hits it. One that starts in it, runs parallel or leads
    // away fails, and then neither out nor t is written.
    if (!((height > 0 && climb < 0) || (height < 0 && climb > 0))) return false;
    // Counted in lengths of the direction: from a height of 6 with a climb of -2 the hit is at 3.
    // The outline is not looked at, so the hit may lie beside the polygon.
    const double at = -height / climb;
    const Vector hit = from + towards * at;
    out = local ? hit : m_pParent->worldTransform(hit);
    if (t) *t = at;
    return true;
}

bool KV_Polygon::polygonIntersects(const KV_Polygon* other) const {
    Vector point, direction;
    // Parallel planes end here, so two polygons in the same plane do not intersect in this sense,
    // even if they overlap.
    if (!bbIntersect(other) || !intersectPlanes(getPlane(), other->getPlane(), point, direction))
        return false;

    double from = std::numeric_limits<double>::max(), to = -from;
    for (const KV_Edge& edge : m_edges) {
        const double at = direction.dot(edge.getLocal(0) - point);
        from = std::min(from, at);
        to = std::max(to, at);
    }
    // The segment covers this polygon's extent along the line and a little more. That is enough
    // for the other one too, as only an overlap with this one matters.
    const Vector start = point + direction * (from - 0.1), end = point + direction * (to + 0.1);

    // The stretches of the line on which it runs within a polygon.
    using Range = M_Range<double>;
    const auto stretches = [&](const KV_Polygon& polygon) {
        std::vector<Range> ranges;
        for (const KV_Triangle& triangle : polygon.m_triangles) {
            Vector a, b;
            if (triangle.intersectEdge(a, b, start, end, 0.001))
                ranges.push_back({direction.dot(a - point), direction.dot(b - point)});
        }
        return ranges;
    };
    const std::vector<Range> own = stretches(*this);
    if (own.empty()) return false;
    const std::vector<Range> others = stretches(*other);
    return std::any_of(own.begin(), own.end(), [&](const Range& a) {
        // Ranges that merely touch, such as 1 to 3 and 3 to 5, count as meeting.
        return std::any_of(others.begin(), others.end(),
                           [&](const Range& b) { return a.minimum <= b.maximum && b.minimum <= a.maximum; });
    });
}

bool KV_Polygon::sharesEdges(const KV_Polygon* other) const {
    return std::any_of(m_edges.begin(), m_edges.end(),
                       [&](const KV_Edge& edge) { return other->edgeIsInPolygon(&edge); });
}

bool KV_Polygon::edgeIsInPolygon(const KV_Edge* edge) const {
    // The edge has to run parallel to the plane, and both its ends must lie inside or on the
    // border. Its coordinates are taken as they are, so it must belong to the same local space.
    return std::abs(edge->dir().normalizeSafe().dot(m_normal)) < 0.00001 &&
           vertexIsInPolygon(edge->getLocal(0)) && vertexIsInPolygon(edge->getLocal(1));
}

bool KV_Polygon::edgeConnectsToPolygon(const KV_Edge* edge) const {
    return !edgeIsInPolygon(edge) &&
           (vertexIsInPolygon(edge->getLocal(0)) || vertexIsInPolygon(edge->getLocal(1)));
}

bool KV_Polygon::findCommonEdgeSegment(const KV_Polygon* other, Vector& a, Vector& b) const {
    for (const KV_Edge& own : m_edges)
        for (const KV_Edge& edge : other->m_edges)
            if (own.sharesSpace(&edge, a, b)) return true;
    return false;
}

KV_Edge* KV_Polygon::findSelectedEdge(const Vector& worldPoint) {
    KV_Edge* nearest = nullptr;
    double smallest = std::numeric_limits<double>::max();
    for (KV_Edge& edge : m_edges) {
        const Vector &start = edge.getWorld(0), &end = edge.getWorld(1);
        const double at = (worldPoint - start).dot(end - start) / (end - start).lengthSquared();
        // An edge without length gives 0 / 0, which fails this negated test and is skipped. The
        // end is left out because it is the start of the next edge.
        if (!(at >= 0 && at < 1)) continue;
        const double distance = pointLineDistance(worldPoint, start, end);
        if (distance >= smallest) continue;
        nearest = &edge;
        smallest = distance;
    }
    return nearest;
}

KV_Vertex* KV_Polygon::findFarthestVertex(const KV_Vertex* from) const {
    KV_Vertex* farthest = nullptr;
    // Below any distance, so that even a vertex at the same spot is found; the result is null only
    // without edges.
    double largest = -1;
    for (const KV_Edge& edge : m_edges) {
        KV_Vertex& vertex = m_pParent->m_vertices[edge.index(0)];
        const double distance = (vertex.m_local - from->m_local).length();
        if (distance <= largest) continue;
        farthest = &vertex;
        largest = distance;
    }
    return farthest;
}

void KV_Polygon::project(Vector& point) const { projectGeneral(point, m_normal, m_pointOnPlane); }

void KV_Polygon::projectGeneral(Vector& point, const Vector& normal, const Vector& onPlane) {
    projectAlongGeneral(point, normal, normal, onPlane);
}

void KV_Polygon::projectAlong(Vector& point, const Vector& direction) const {
    projectAlongGeneral(point, direction, m_normal, m_pointOnPlane);
}

void KV_Polygon::projectAlongGeneral(Vector& point, const Vector& direction, const Vector& normal,
                                     const Vector& onPlane) {
    const double towards = normal.dot(direction);
    // The length of the direction cancels out. From (0, 0, 4) along (1, 0, -2) onto z = 0 the
    // factor is -4 / -2 = 2, which gives (2, 0, 0). A direction parallel to the plane never
    // reaches it, and the point stays where it was.
    if (towards != 0) point += direction * (normal.dot(onPlane - point) / towards);
}

double KV_Polygon::distLocal(const Vector& point) const {
    Vector projected = point;
    project(projected);
    return (point - projected).length();
}

double KV_Polygon::calcArea() const {
    double area = 0;
    for (const KV_Triangle& triangle : m_triangles) area += triangle.area();
    return area;
}

void KV_Polygon::getCenter(Vector& world) const {
    world = {};
    // The mean of the corners, not of the area: a side with many corners draws it nearer.
    for (const KV_Edge& edge : m_edges) world += edge.getWorld(0);
    world = divideSafe(world, static_cast<double>(m_edges.size()));
}

double KV_Polygon::lengthAlong(const Vector& direction) const {
    const Vector unit = Vector(direction).normalize();
    double smallest = std::numeric_limits<double>::max(), largest = -smallest;
    for (const KV_Edge& edge : m_edges) {
        const double at = unit.dot(edge.getLocal(0));
        smallest = std::min(smallest, at);
        largest = std::max(largest, at);
    }
    return largest - smallest;
}

bool KV_Polygon::linear() const {
    if (m_edges.size() <= 2) return true;
    // Each edge in turn serves as the base line, until one has all corners within the tolerance.
    // Edges of almost no length give no direction and are passed over.
    for (const KV_Edge& base : m_edges) {
        if (base.dir().length() < 1e-12) continue;
        double distance = 0;
        for (const KV_Edge& edge : m_edges) {
            distance =
                std::max(distance, pointLineDistance(edge.getLocal(0), base.getLocal(0), base.getLocal(1)));
            if (distance >= AtCorner) break;
        }
        if (distance >= AtCorner) continue;
        Sys->verbose("Linear polygon found (md = %.12lf) %d verts\n", distance,
                     static_cast<int>(m_edges.size()));
        return true;
    }
    return false;
}

double KV_Polygon::angle(const Vector& a, const Vector& b, bool normalized) {
    const double cosine = normalized ? a.dot(b) : Vector(a).normalizeSafe().dot(Vector(b).normalizeSafe());
    // Rounding can push the cosine of equal directions slightly above 1, where acos has no result.
    // The angle is in radians, from 0 to pi.
    return std::acos(std::clamp(cosine, -1.0, 1.0));
}

void KV_Polygon::buildBoundingBox(bool local) {
    constexpr double Margin = 0.1f;
    for (int axis = 0; axis < 3; ++axis) {
        float minimum = FLT_MAX, maximum = -FLT_MAX;
        for (const KV_Edge& edge : m_edges) {
            const float at = static_cast<float>((local ? edge.getLocal(0) : edge.getWorld(0))[axis]);
            minimum = std::min(minimum, at);
            maximum = std::max(maximum, at);
        }
        // The margin gives flat polygons some thickness: a floor at height 0 reaches from -0.1 to
        // 0.1. Boxes can only be compared when both were built in the same space.
        m_bounds[axis] = {minimum - Margin, maximum + Margin};
    }
}

bool KV_Polygon::bbIntersect(const KV_Polygon* other) const {
    return m_bounds[0].overlaps(other->m_bounds[0]) && m_bounds[1].overlaps(other->m_bounds[1]) &&
           m_bounds[2].overlaps(other->m_bounds[2]);
}

bool KV_Polygon::sharesEdgeSpace(const KV_Polygon* other) const {
    if (!bbIntersect(other)) return false;
    const auto comesNear = [other](const KV_Edge& edge) { // few of the sides of a large floor do
        const Vector &a = edge.getLocal(0), &b = edge.getLocal(1);
        for (int axis = 0; axis < 3; ++axis)
            if (!other->m_bounds[axis].overlaps({std::min(a[axis], b[axis]), std::max(a[axis], b[axis])}))
                return false;
        return true;
    };
    Vector a, b;
    for (const KV_Edge& own : m_edges)
        if (comesNear(own))
            for (const KV_Edge& edge : other->m_edges)
                if (own.sharesSpaceLocal(&edge, a, b)) return true;
    return false;
}

bool KV_Polygon::neighbor(const KV_Polygon* other) const {
    if (!bbIntersect(other)) return false;
    Vector a, b;
    // Neighbours that face the same way run along their common side in opposite directions, hence
    // the negative product.
    for (const KV_Edge& own : m_edges)
        for (const KV_Edge& edge : other->m_edges)
            if (own.dir().dot(edge.dir()) < 0 && own.sharesSpaceLocal(&edge, a, b)) return true;
    return false;
}

void KV_Polygon::updateNormal() {
    Vector sum;
    for (std::size_t i = 0; i < m_edges.size(); ++i) {
        const KV_Edge &edge = m_edges[i], &next = m_edges[i + 1 < m_edges.size() ? i + 1 : 0];
        // Where the next edge goes straight on, or back, the corner has no usable direction.
        if (pointLineDistance(next.getLocal(1), edge.getLocal(0), edge.getLocal(1)) < AtCorner) continue;
        const Vector corner = edge.dir() ^ next.dir();
        // Inward corners turn the other way, so every product is flipped to the side of the old
        // normal. The new normal therefore keeps facing as before, and if nothing adds up the old
        // one stays.
        sum += corner.dot(m_normal) < 0 ? -corner : corner;
    }
    if (sum.length() != 0) m_normal = sum.normalize();
}

void KV_Polygon::updatePointOnPlane() {
    Vector sum;
    for (const KV_Edge& edge : m_edges) sum += edge.getLocal(0);
    m_pointOnPlane = divideSafe(sum, static_cast<double>(m_edges.size()));
}

bool KV_Polygon::coplanar(const KV_Polygon* other) const {
    // The normals must point the same way, so polygons back to back are not coplanar.
    if (M_roundToStep(m_worldNormal.dot(other->m_worldNormal), 1e-5) != M_roundToStep(1, 1e-5)) return false;
    // Taken in world space, since the two may belong to different meshes. Only the part along the
    // normal counts; any distance sideways is allowed.
    const Vector apart =
        other->m_pParent->worldTransform(other->m_pointOnPlane) - m_pParent->worldTransform(m_pointOnPlane);
    return M_roundToStep(m_worldNormal.dot(apart), 1e-5) == 0;
}
