/*
 * Flattens a polygon into its own plane to check, triangulate or cut its outline, and writes the
 * result to a mesh as new polygons. Sides are pairs of indices into m_points; m_sourceVertices
 * runs parallel to it and names the mesh vertex of a point, or -1 for a new one. Clipping results
 * and cuts both end in createLassos, which chains loose sides into clockwise outlines and
 * counter-clockwise holes, renumbers the points and rebuilds m_edges. outputPolygons works from
 * those rings and has them made when there are none. Edges store direction and length, so the
 * points must be in place before them.
 */
#include "scenedoc/geometry/Polygon2D.h"

#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Ngon.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/geometry/SegmentPairs.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

namespace {

using Point = M_Vector2d;
using Vector = M_Vector3d;
using Plane = M_Plane3d;

// A corner that bends inwards by less than this still counts as straight.
constexpr double Straight = 1e-9;
// isConvex turns down a ring with no more area than this, so a collapsed outline goes to the
// triangulation instead of being passed on as a finished piece.
constexpr double SmallestArea = 1e-12;
// Beyond this, doubles leave no room for the tolerance.
constexpr double Largest = 1e9;

// Above 0 when b lies counter-clockwise of a. With a unit vector as a, it is the distance by which
// b lies to the left of it, which the edge tests rely on.
double cross(const Point& a, const Point& b) { return a.x * b.y - a.y * b.x; }

// When a and b coincide there is no line, and the distance to that one point stands in for it,
// which also avoids a division by zero.
double distanceFromLine(const Point& point, const Point& a, const Point& b) {
    const double length = (b - a).length();
    return length == 0 ? (point - a).length() : std::abs(cross(b - a, point - a)) / length;
}

// Points are looked up in the order in which a slanting line passes them: the corners of rooms stand in rows.
double sweep(const Point& point) { return point.x * 0.8 + point.y * 0.6; }

// Sorts indices, not points, since sides and source vertices refer to points by their place in the
// list.
std::vector<int> sweepOrder(const std::vector<Point>& points) {
    std::vector<int> order(points.size());
    std::iota(order.begin(), order.end(), 0);
    std::sort(order.begin(), order.end(), [&](int a, int b) { return sweep(points[a]) < sweep(points[b]); });
    return order;
}

// For every point the first one that is closer than the tolerance, itself when there is none before it.
std::vector<int> findFirstNear(const std::vector<Point>& points, double tolerance) {
    // Each entry starts as its own index and can only sink, so the earliest point of a cluster
    // gives its index to the others. createFrom depends on this to make new points become known
    // ones.
    std::vector<int> first(points.size());
    std::iota(first.begin(), first.end(), 0);
    const auto compare = [&](int a, int b) {
        if ((points[a] - points[b]).lengthSquared() < tolerance * tolerance)
            first[std::max(a, b)] = std::min(first[std::max(a, b)], std::min(a, b));
    };
    // Up to 16 points, comparing all pairs is enough; beyond that the sorted sweep limits the
    // pairs to compare.
    const int count = static_cast<int>(points.size());
    if (count <= 16) {
        for (int b = 1; b < count; ++b)
            for (int a = 0; a < b; ++a) compare(a, b);
    } else {
        const std::vector<int> order = sweepOrder(points);
        for (auto one = order.begin(); one != order.end(); ++one)
            for (auto other = one + 1; other != order.end(); ++other) {
                // The sweep direction (0.8, 0.6) has length 1, so two points are at least as far
                // apart as their sweep values. Once the gap exceeds the tolerance, no later point
                // can be near either. Other factors would need a different limit here.
                if (sweep(points[*other]) - sweep(points[*one]) > tolerance) break;
                compare(*one, *other);
            }
    }
    // Entries point to lower indices, which this loop has already resolved, so one pass in
    // ascending order is enough. With 2 near 1 and 1 near 0, first goes from {0, 0, 1} to {0, 0,
    // 0}, even if 2 itself is farther than the tolerance from 0.
    for (int& at : first) at = first[at];
    return first;
}

// Sides that are walked in both directions bound nothing.
void cancelOpposites(std::vector<PlanarSegment>& segments) {
    // The smaller index comes first, so that 3 to 7 and 7 to 3 get the same key and end up next to
    // each other after sorting.
    const auto key = [](const PlanarSegment& s) { return std::minmax({s.from, s.to}); };
    std::vector<std::size_t> order(segments.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(),
                     [&](std::size_t a, std::size_t b) { return key(segments[a]) < key(segments[b]); });
    // Sides cancel one against one: of 3-7, 3-7 and 7-3 one 3-7 remains. Marking both as gone
    // keeps a side from cancelling twice, which would leave a ring open.
    std::vector<char> gone(segments.size());
    for (std::size_t i = 0; i < order.size(); ++i)
        for (std::size_t k = i + 1; k < order.size() && key(segments[order[k]]) == key(segments[order[i]]);
             ++k)
            if (!gone[order[i]] && !gone[order[k]] && segments[order[i]].from == segments[order[k]].to)
                gone[order[i]] = gone[order[k]] = true;
    // What remains is moved forward in its original order, which decides where chainRings starts
    // its rings.
    std::size_t kept = 0;
    for (std::size_t i = 0; i < segments.size(); ++i)
        if (!gone[i]) segments[kept++] = segments[i];
    segments.resize(kept);
}

// Chains segments to closed rings of points. Where several rings meet at a point, each goes on along the
// solid that it came by, so that outlines that touch at a corner stay apart.
std::vector<std::vector<int>> chainRings(const std::vector<Point>& points,
                                         const std::vector<PlanarSegment>& segments) {
    // A linked list for each point of the sides that leave it: first holds the head, next the
    // following side, -1 the end. Filling it from the back puts the sides in ascending order.
    std::vector<int> first(points.size(), -1), next(segments.size());
    for (std::size_t i = segments.size(); i-- > 0;)
        next[i] = std::exchange(first[segments[i].from], static_cast<int>(i));
    std::vector<char> used(segments.size());

    std::vector<std::vector<int>> rings;
    for (std::size_t start = 0; start < segments.size(); ++start) {
        if (used[start]) continue;
        std::vector<int> ring;
        // Follows sides until the best one to go on with is the starting side again. The walk also
        // ends when no unused side leaves the point, so callers should pass sides that balance: as
        // many arriving at each point as leaving it.
        for (int at = static_cast<int>(start); at >= 0;) {
            const auto [from, to] = segments[at];
            used[at] = true;
            ring.push_back(from);
            // The next side on the way around the corner, counter-clockwise from where we came.
            const Point back = points[from] - points[to];
            int best = -1;
            double bestAngle = std::numeric_limits<double>::max();
            for (int out = first[to]; out >= 0; out = next[out]) {
                // The starting side is already used but stays a candidate, since choosing it is
                // what closes the ring.
                if (used[out] && out != static_cast<int>(start)) continue;
                const Point ahead = points[segments[out].to] - points[to];
                double angle = std::atan2(cross(back, ahead), back.dot(ahead));
                // Brings the angle into the range above 0 up to a full turn, so going straight
                // back is the last choice. Arriving northwards, a side to the east is at 90
                // degrees and one to the west at 270: the eastern one wins, as the solid lies on
                // the right of a side.
                if (angle <= 0) angle += 2 * M_PI;
                if (angle < bestAngle) {
                    best = out;
                    bestAngle = angle;
                }
            }
            at = best == static_cast<int>(start) ? -1 : best;
        }
        rings.push_back(std::move(ring));
    }
    return rings;
}

// Removes spikes, and corners on a straight line that no other ring needs.
void deleteRedundantVertices(const std::vector<Point>& points, std::vector<std::vector<int>>& rings,
                             double tolerance) {
    // Counts uses over all rings. A point used more than once stays even on a straight line,
    // because another ring, or another part of the same one, has a corner there.
    std::vector<int> uses(points.size());
    for (const std::vector<int>& ring : rings)
        for (int point : ring) ++uses[point];
    for (std::vector<int>& ring : rings)
        for (std::size_t before = 0; before != ring.size();) {
            before = ring.size();
            std::vector<int> kept;
            for (std::size_t i = 0; i < ring.size(); ++i) {
                // Neighbours are taken from what has been kept so far, not from the old ring. In A
                // B C B D the tip C goes because B is on both sides of it, then the second B
                // because it follows itself, which leaves A B D.
                const int at = ring[i], last = kept.empty() ? ring.back() : kept.back();
                const int next = i + 1 < ring.size() ? ring[i + 1]
                                 : kept.empty()      ? ring.front()
                                                     : kept.front();
                if (at == last || last == next ||
                    (uses[at] == 1 && distanceFromLine(points[at], points[last], points[next]) < tolerance))
                    continue;
                kept.push_back(at);
            }
            ring = std::move(kept);
        }
}

// Above 0 for clockwise rings.
double ringArea(const std::vector<Point>& points, const std::vector<int>& ring) {
    // Measured from the first corner rather than the origin, which keeps precision for small rings
    // far out. The clockwise square (0,0), (0,1), (1,1), (1,0) collects 1 twice and gives +1;
    // walked the other way it gives -1, which marks a hole.
    double twice = 0;
    for (std::size_t i = 0; i < ring.size(); ++i)
        twice -=
            cross(points[ring[i]] - points[ring[0]], points[ring[(i + 1) % ring.size()]] - points[ring[0]]);
    return twice / 2;
}

// The closing side from the last corner to the first is included; createLassos weighs the area
// against this length.
double ringLength(const std::vector<Point>& points, const std::vector<int>& ring) {
    double length = 0;
    for (std::size_t i = 0; i < ring.size(); ++i)
        length += (points[ring[(i + 1) % ring.size()]] - points[ring[i]]).length();
    return length;
}

bool ringContains(const std::vector<Point>& points, const std::vector<int>& ring, const Point& point) {
    // Counts the sides that cross the height of the point on one side of it; an odd number means
    // inside. Comparing with > at both ends gives a corner at exactly that height to one of the
    // two ranges, so it is not counted twice, and level sides drop out.
    bool inside = false;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const Point &a = points[ring[i]], &b = points[ring[(i + 1) % ring.size()]];
        if ((a.y > point.y) != (b.y > point.y) && (orientation(a, b, point) > 0) == (b.y > a.y))
            inside = !inside;
    }
    return inside;
}

} // namespace

KV_2DEdge::KV_2DEdge(const KV_2DPolygon& owner, int a, int b)
    : m_a(a), m_b(b), m_direction(owner.vertex(b) - owner.vertex(a)) {
    // An edge without length keeps a zero direction and normal instead of dividing by zero. The
    // normal points to the right of the direction, which is the solid side of a ring in the usual
    // order.
    m_length = m_direction.length();
    if (m_length > 0) m_direction /= m_length;
    m_normal = {m_direction.y, -m_direction.x};
}

bool KV_2DEdge::parallel(const KV_2DEdge& other, const KV_2DPolygon& owner) const {
    const Point along = owner.vertex(other.m_b) - owner.vertex(other.m_a);
    // This is the cross product of both sides, so it gives the same answer whichever edge asks,
    // and long sides must agree more closely than short ones. With a tolerance of 0.001, sides of
    // length 1 and 2 are parallel while the sine of their angle stays below 0.0005.
    return std::abs(m_normal.dot(along)) * m_length < owner.tolerance();
}

bool KV_2DEdge::overlaps(const KV_2DEdge& other, const KV_2DPolygon& owner) const {
    const Point from = owner.vertex(other.m_a) - owner.vertex(m_a),
                to = owner.vertex(other.m_b) - owner.vertex(m_a);
    // Being parallel, the other edge needs only one end tested for distance from this line.
    if (!parallel(other, owner) || std::abs(m_normal.dot(from)) >= owner.tolerance()) return false;
    const auto [low, high] = std::minmax({m_direction.dot(from), m_direction.dot(to)});
    // Length of the common stretch along this edge. An edge of length 10 and one that runs from 8
    // to 12 share 2; edges that merely meet end to end share 0 and do not overlap.
    return std::min(high, m_length) - std::max(low, 0.0) >= owner.tolerance();
}

bool KV_2DEdge::intersects(const KV_2DEdge& other, const KV_2DPolygon& owner) const {
    // Neighbours in a ring meet at their common corner, which is no crossing. This goes by index,
    // so points in the same place must have been merged before.
    if (m_a == other.m_a || m_a == other.m_b || m_b == other.m_a || m_b == other.m_b) return false;
    if (overlaps(other, owner)) return true;
    // Has to come before the division below, which would fail for lines that do not meet.
    if (parallel(other, owner)) return false;
    const Point from = owner.vertex(other.m_a) - owner.vertex(m_a);
    const double across = cross(m_direction, other.m_direction);
    const double here = cross(from, other.m_direction) / across, there = cross(from, m_direction) / across;
    // The far end of this edge is left out, as in a ring it is the start of the next one; the
    // other edge counts with both ends.
    return here >= 0 && here < m_length && there >= 0 && there <= other.m_length;
}

bool KV_2DEdge::vectorIntersects(const Point& origin, const Point& vector, bool segment,
                                 const KV_2DPolygon& owner) const {
    const Point a = owner.vertex(m_a) - origin, b = owner.vertex(m_b) - origin;
    const double length = vector.length();
    // An edge that ends exactly where the ray starts does not count. That lets
    // checkIncompleteSimplicity go on from the last corner without hitting the edge that led
    // there.
    if (length == 0 || b == Point()) return false;
    const Point ray = vector / length;
    // Signed distances of both ends from the line of the ray. Where they differ by less than twice
    // the tolerance, the edge runs nearly along the ray and is taken as not hit.
    const double before = cross(ray, a), after = cross(ray, b);
    if (std::abs(before - after) < 2 * owner.tolerance()) return false;
    // Share of the edge at which it meets the line: distances of 3 and -1 give 3/4. The start
    // counts and the end does not, so a ray through a corner meets one of the two edges there, not
    // both.
    const double part = before / (before - after), along = ray.dot(a + (b - a) * part);
    return part >= 0 && part < 1 && along >= 0 && (!segment || along <= length);
}

KV_2DPolygon::KV_2DPolygon(KV_Polygon* polygon, double tolerance)
    : m_polygon(polygon), m_tolerance(tolerance), m_space(polygon->getFrame()) {
    if (!polygon->m_ngons.empty()) {
        // Must come before createFrom: the merging there favours lower indices, so corners of the
        // union fall back to the mesh vertices they came from.
        addKnownVertices(*polygon);
        gpc_polygon all = ngonsToGpcPolygon(polygon->m_ngons, m_space);
        createFrom(&all);
        gpc_free_polygon(&all);
        return;
    }
    // Corners that are still being drawn take precedence over finished edges. With fewer than
    // three of either the polygon is invalid and gets no edges.
    m_valid = (polygon->m_vertices.empty() ? polygon->m_edges.size() : polygon->m_vertices.size()) >= 3;
    if (m_valid) makeEdges();
}

void KV_2DPolygon::makeEdges() {
    std::vector<PlanarSegment> sides;
    const auto add = [this](int vertex, const Vector& position) {
        m_points.push_back(m_space.project(position));
        m_sourceVertices.push_back(vertex);
        // Written so that a coordinate that is not a number fails as well.
        m_valid = m_valid && std::abs(m_points.back().x) < Largest && std::abs(m_points.back().y) < Largest;
        return static_cast<int>(m_points.size()) - 1;
    };
    if (!m_polygon->m_vertices.empty()) {
        const int count = static_cast<int>(m_polygon->m_vertices.size());
        for (const KV_Vertex* vertex : m_polygon->m_vertices) add(vertex->m_index, vertex->m_local);
        for (int i = 0; i < count; ++i) sides.push_back({i, (i + 1) % count});
    } else {
        const std::size_t count = m_polygon->m_edges.size();
        m_points.reserve(count);
        m_sourceVertices.reserve(count);
        sides.reserve(count);
        int first = 0, last = 0; // of the ring that the edges walk
        for (const KV_Edge& edge : m_polygon->m_edges) {
            // An edge that does not start where the last one ended opens a new ring, such as a
            // hole. Edges 7-8, 8-9, 9-7 give three points and the sides 0-1, 1-2, 2-0; an edge 4-5
            // after them starts afresh at point 3.
            if (sides.empty() || edge.index(0) != m_sourceVertices[last])
                first = last = add(edge.index(0), edge.getLocal(0));
            // Coming back to the first vertex reuses its point, which closes the ring without a
            // duplicate.
            const int from = std::exchange(last, edge.index(1) == m_sourceVertices[first]
                                                     ? first
                                                     : add(edge.index(1), edge.getLocal(1)));
            sides.push_back({from, last});
        }
    }
    if (!m_valid) return;

    // Sides are redirected to the merged points and those that shrink to nothing are dropped,
    // because later steps divide by the length of a side. The points themselves stay, so that
    // indices remain valid.
    const std::vector<int> same = findFirstNear(m_points, m_tolerance);
    for (PlanarSegment& side : sides) side = {same[side.from], same[side.to]};
    std::erase_if(sides, [](const PlanarSegment& side) { return side.from == side.to; });
    setEdges(sides);
}

void KV_2DPolygon::setEdges(const std::vector<PlanarSegment>& segments) {
    m_edges.clear();
    m_edges.reserve(segments.size());
    for (const PlanarSegment& segment : segments) m_edges.emplace_back(*this, segment.from, segment.to);
}

std::vector<PlanarSegment> KV_2DPolygon::segments() const {
    std::vector<PlanarSegment> segments;
    segments.reserve(m_edges.size());
    for (const KV_2DEdge& edge : m_edges) segments.push_back({edge.m_a, edge.m_b});
    return segments;
}

bool KV_2DPolygon::isClockwise() const {
    // The sum is positive for counter-clockwise rings, and holes count against their outline. No
    // edges at all, or an area of 0, passes as clockwise.
    double area = 0;
    for (const KV_2DEdge& edge : m_edges) area += cross(m_points[edge.m_a], m_points[edge.m_b]);
    return area <= 0;
}

// Whether it is one convex ring.
bool KV_2DPolygon::isConvex() const {
    const std::size_t count = m_edges.size();
    if (!m_valid || count < 3) return false;
    const Point& first = m_points[m_edges[0].m_a];
    double area = 0;
    for (std::size_t i = 0; i < count; ++i) {
        const KV_2DEdge &edge = m_edges[i], &next = m_edges[i + 1 < count ? i + 1 : 0];
        // How far the next corner lies to the left of this edge's line. A clockwise convex ring
        // turns right or goes straight on, so anything beyond Straight to the left is a dent.
        const double left = cross(edge.m_direction, next.m_direction) * next.m_length;
        // A side that folds back over the previous one hardly turns left or right; the opposite
        // direction gives it away.
        const bool backwards = left > -Straight && edge.m_direction.dot(next.m_direction) < 0;
        // The first corner lies to the right of every edge too, or the ring goes around more than once.
        const double firstLeft = cross(edge.m_direction, first - m_points[edge.m_a]);
        if (edge.m_b != next.m_a || left > Straight || backwards || firstLeft > Straight) return false;
        // Adds the triangle between the first corner and this edge. For a clockwise unit square
        // the four edges contribute 0, 0.5, 0.5 and 0.
        area -= firstLeft * edge.m_length / 2;
    }
    return area > SmallestArea;
}

const std::vector<int>& KV_2DPolygon::triangulate() {
    m_triangles.clear();
    if (!m_valid) return m_triangles;
    // A copy: the second attempt may split and cancel sides here without changing m_edges. If that
    // fails too, the list stays empty, which tells the caller that there are no triangles.
    std::vector<PlanarSegment> sides = segments();
    m_triangles = triangulateRegion(m_points, sides);
    if (m_triangles.empty()) {
        // A corner that touches another side, or a side that is walked both ways, is no error.
        splitEdges(sides);
        cancelOpposites(sides);
        m_triangles = triangulateRegion(m_points, sides);
    }
    return m_triangles;
}

std::vector<std::vector<int>> KV_2DPolygon::findConvexPieces() {
    // A convex ring skips the triangulation and is returned whole, corners in ring order. An
    // invalid polygon goes the other way and passes on an empty list of triangles.
    if (!isConvex()) return mergeConvex(m_points, triangulate());
    std::vector<std::vector<int>> whole(1);
    for (const KV_2DEdge& edge : m_edges) whole[0].push_back(edge.m_a);
    return whole;
}

bool KV_2DPolygon::checkSimplicity(bool closed) const {
    // Works on a copy, because `closed` may add the side from the last end back to the first
    // start, which must not stay in the outline.
    std::vector<KV_2DEdge> edges = m_edges;
    if (closed && !edges.empty() && edges.back().m_b != edges.front().m_a)
        edges.emplace_back(*this, edges.back().m_b, edges.front().m_a);
    return forEachNearPair(
        edges.size(), m_tolerance,
        [&](std::size_t i, int end) -> const Point& { return m_points[edges[i].index(end)]; },
        [&](std::size_t i, std::size_t j) { return !edges[i].intersects(edges[j], *this); });
}

bool KV_2DPolygon::checkIncompleteSimplicity(const Vector& point) const {
    if (m_edges.empty()) return true;
    // The last edge closes the outline; drawing goes on from its start.
    const Point from = m_points[m_edges.back().m_a], to = m_space.project(point);
    // The last edge is skipped because the new point will replace it. The line to the point ends
    // there, so edges beyond it do not matter.
    return std::none_of(m_edges.begin(), m_edges.end() - 1, [&](const KV_2DEdge& edge) {
        return edge.vectorIntersects(from, to - from, true, *this);
    });
}

void KV_2DPolygon::addKnownVertices(const KV_Polygon& polygon) {
    // The start of each edge is enough, as the end of one is the start of another in a closed
    // ring.
    for (const KV_Edge& edge : polygon.m_edges) {
        m_points.push_back(m_space.project(edge.getLocal(0)));
        m_sourceVertices.push_back(edge.index(0));
    }
}

void KV_2DPolygon::createFrom(const gpc_polygon* source) {
    // What is known comes first, so that new points in the same place become it.
    std::vector<PlanarSegment> sides;
    for (int i = 0; i < source->num_contours; ++i) {
        const gpc_vertex_list& contour = source->contour[i];
        std::vector<int> ring;
        for (int k = 0; k < contour.num_vertices; ++k) {
            const Point at(contour.vertex[k].x, contour.vertex[k].y);
            ring.push_back(static_cast<int>(m_points.size()));
            // After clipping in another space the corners are taken through three dimensions into
            // this polygon's plane, so they can be compared with the known ones.
            m_points.push_back(m_clipSpace ? m_space.project(m_clipSpace->unproject(at)) : at);
            m_sourceVertices.push_back(-1);
        }
        if (ring.size() < 3) continue;
        // Contours are turned by their hole flag, not trusted to come in order: outlines
        // clockwise, holes the other way. An outline with an area of -4 is reversed and then has
        // +4. chainRings and createLassos tell solid from hole by this direction.
        if ((ringArea(m_points, ring) < 0) != (source->hole[i] != 0)) std::reverse(ring.begin(), ring.end());
        for (std::size_t k = 0; k < ring.size(); ++k) sides.push_back({ring[k], ring[(k + 1) % ring.size()]});
    }
    const std::vector<int> same = findFirstNear(m_points, m_tolerance);
    for (PlanarSegment& side : sides) side = {same[side.from], same[side.to]};
    std::erase_if(sides, [](const PlanarSegment& side) { return side.from == side.to; });
    // A corner of one contour may lie in the middle of another's side. Splitting there gives both
    // the same pieces, so that pieces walked in opposite directions can cancel in createLassos.
    splitEdges(sides);
    createLassos(std::move(sides), true);
}

// Bends every side through the points that lie on it.
void KV_2DPolygon::splitEdges(std::vector<PlanarSegment>& segments) const {
    // Points that no side uses any longer, such as merged ones, must not bend anything.
    std::vector<char> used(m_points.size());
    for (const PlanarSegment& side : segments) used[side.from] = used[side.to] = true;
    std::vector<int> order = sweepOrder(m_points);
    std::erase_if(order, [&](int point) { return !used[point]; });

    std::vector<PlanarSegment> split;
    std::vector<std::pair<double, int>> onSide;
    for (const PlanarSegment& side : segments) {
        const Point &a = m_points[side.from], &b = m_points[side.to];
        // The sweep value changes by no more than the distance moved, so a point within twice the
        // tolerance of the side has to fall into this window.
        const double length = (b - a).length(), start = std::min(sweep(a), sweep(b)) - 2 * m_tolerance,
                     end = std::max(sweep(a), sweep(b)) + 2 * m_tolerance;
        onSide.clear();
        for (auto i =
                 std::lower_bound(order.begin(), order.end(), start,
                                  [&](int point, double limit) { return sweep(m_points[point]) < limit; });
             i != order.end() && sweep(m_points[*i]) <= end; ++i) {
            const double along = (m_points[*i] - a).dot(b - a) / length;
            // Points too close to either end are left alone, or they would cut off tiny pieces
            // there.
            if (*i != side.from && *i != side.to && along >= m_tolerance && along <= length - m_tolerance &&
                distanceFromLine(m_points[*i], a, b) < 2 * m_tolerance)
                onSide.emplace_back(along, *i);
        }
        // In the order of the walk: points 7 at 6 and 5 at 3 turn side 0-1 into 0-5, 5-7 and 7-1.
        std::sort(onSide.begin(), onSide.end());
        int from = side.from;
        for (const auto& [along, point] : onSide) split.push_back({std::exchange(from, point), point});
        split.push_back({from, side.to});
    }
    segments = std::move(split);
}

void KV_2DPolygon::createLassos(std::vector<PlanarSegment> segments, bool withoutRedundantVertices) {
    cancelOpposites(segments);
    std::vector<std::vector<int>> rings = chainRings(m_points, segments);
    if (withoutRedundantVertices) deleteRedundantVertices(m_points, rings, m_tolerance);
    std::vector<double> areas;
    std::erase_if(rings, [&](const std::vector<int>& ring) {
        // Besides rings with fewer than three corners this drops slivers. A long strip has about
        // twice its length as outline, so it goes when it is narrower than about twice the
        // tolerance, whatever its length.
        return ring.size() < 3 ||
               std::abs(ringArea(m_points, ring)) <= m_tolerance * ringLength(m_points, ring);
    });
    // Taken after the rings have been filtered, so that areas and rings share their indices.
    for (const std::vector<int>& ring : rings) areas.push_back(ringArea(m_points, ring));

    // Only points that are still used stay.
    std::vector<int> renumbered(m_points.size(), -1);
    std::vector<Point> points;
    std::vector<int> sourceVertices;
    for (std::vector<int>& ring : rings)
        for (int& point : ring) {
            if (renumbered[point] < 0) {
                renumbered[point] = static_cast<int>(points.size());
                points.push_back(m_points[point]);
                sourceVertices.push_back(m_sourceVertices[point]);
            }
            point = renumbered[point];
        }
    // From here on the rings hold new numbers, so the points must be exchanged before the edges
    // below read them. Indices that a caller noted earlier are no longer valid.
    m_points = std::move(points);
    m_sourceVertices = std::move(sourceVertices);

    m_edges.clear();
    m_lassos.assign(rings.size(), {});
    for (std::size_t i = 0; i < rings.size(); ++i) {
        const std::vector<int>& ring = rings[i];
        for (std::size_t k = 0; k < ring.size(); ++k)
            m_lassos[i].edges.emplace_back(*this, ring[k], ring[(k + 1) % ring.size()]);
        m_edges.insert(m_edges.end(), m_lassos[i].edges.begin(), m_lassos[i].edges.end());
        m_lassos[i].hole = areas[i] < 0;
    }
    // A hole belongs to the innermost outline around it: there may be an island with a hole in a hole.
    for (std::size_t i = 0; i < rings.size(); ++i) {
        if (!m_lassos[i].hole) continue;
        // Takes the smallest outline that is larger than the hole and contains its first corner.
        // With an outline of 100, a hole of 36, an island of 16 in it and a hole of 4 in that, the
        // last goes to the island, while the hole of 36 is too large for the island and goes to
        // the outline.
        int& parent = m_lassos[i].parent;
        for (std::size_t k = 0; k < rings.size(); ++k)
            if (!m_lassos[k].hole && (parent < 0 || areas[k] < areas[parent]) && areas[k] > -areas[i] &&
                ringContains(m_points, rings[k], m_points[rings[i][0]]))
                parent = static_cast<int>(k);
        if (parent >= 0) m_lassos[parent].holes.push_back(static_cast<int>(i));
    }
    m_valid = !m_edges.empty();
}

// The sides that remain end on the plane. They are closed along it, with a corner wherever the polygon comes
// to the plane, so that the parts on both sides fit.
void KV_2DPolygon::cut(const Plane& plane, double tolerance) {
    const std::vector<PlanarSegment> sides = segments();
    const Point ahead(plane.normal.dot(m_space.basis[0]), plane.normal.dot(m_space.basis[1]));
    const Point along(-ahead.y, ahead.x); // with the front on its right
    std::vector<double> distances;
    for (std::size_t i = 0; i < m_points.size(); ++i) {
        const double distance = plane.signedDistance(m_space.unproject(m_points[i]));
        // Points near the plane are put on it by setting the distance to exactly 0; the
        // comparisons with 0 below depend on that.
        distances.push_back(std::abs(distance) <= tolerance ? 0 : distance);
    }

    std::vector<PlanarSegment> kept;
    for (const auto& [from, to] : sides) {
        const double before = distances[from], after = distances[to];
        if (before == 0 && after == 0) {
            // A side that lies in the plane stays if the front, and with it the solid, is on its
            // right. Run the other way, it bounds the part behind.
            if (along.dot(m_points[to] - m_points[from]) > 0) kept.push_back({from, to});
        } else if (before >= 0 && after >= 0) {
            kept.push_back({from, to});
        } else if (before > 0 || after > 0) {
            const int corner = static_cast<int>(m_points.size());
            // Distances of 3 and -1 put the corner at 3/4 of the side. The half in front is kept;
            // the new point gets entries in all three parallel lists.
            m_points.push_back(m_points[from] +
                               (m_points[to] - m_points[from]) * (before / (before - after)));
            m_sourceVertices.push_back(-1);
            distances.push_back(0);
            kept.push_back(before > 0 ? PlanarSegment{from, corner} : PlanarSegment{corner, to});
        }
    }

    std::vector<int> missing(
        m_points.size()); // sides that must start at a point, less those that must end there
    for (const PlanarSegment& side : kept) {
        ++missing[side.to];
        --missing[side.from];
    }
    std::vector<int> onPlane;
    for (std::size_t i = 0; i < m_points.size(); ++i)
        if (distances[i] == 0) onPlane.push_back(static_cast<int>(i));
    // Sorted along the plane, so that the gaps can be closed from one point to the next.
    std::sort(onPlane.begin(), onPlane.end(),
              [&](int a, int b) { return along.dot(m_points[a]) < along.dot(m_points[b]); });
    int open = 0;
    for (std::size_t i = 0; i + 1 < onPlane.size(); ++i) {
        // Counts the sides still to be drawn across the next gap, and their direction. A clockwise
        // square from 0 to 2, cut at x = 1 with the front at larger x, has a side ending at (1,0)
        // and one starting at (1,2): open becomes 1 and the side (1,0) to (1,2) closes the ring.
        open += missing[onPlane[i]];
        for (int k = 0; k < std::abs(open); ++k)
            kept.push_back(open > 0 ? PlanarSegment{onPlane[i], onPlane[i + 1]}
                                    : PlanarSegment{onPlane[i + 1], onPlane[i]});
    }
    // Redundant corners stay: points on the plane that only the part behind needs would otherwise
    // vanish from this side, and the two parts would no longer fit.
    createLassos(std::move(kept), false);
}

std::vector<KV_Polygon*> KV_2DPolygon::outputPolygons(KV_Mesh* mesh, bool reverse, bool keepPlane) {
    if (m_lassos.empty()) createLassos(segments(), false);
    const KV_Mesh* source = m_polygon->getParent();
    std::vector<int> vertices(m_points.size(), -1); // in the mesh
    const auto vertexOf = [&](int point) {
        // Remembers the mesh vertex of each point, so that edges and rings that share a point
        // share the vertex too.
        int& vertex = vertices[point];
        if (vertex >= 0) return vertex;
        const int known = m_sourceVertices[point];
        if (known >= 0 && mesh == source) return vertex = known;
        // For another mesh, a known corner takes its stored position instead of one that went into
        // the plane and back, which would add rounding.
        const Vector position =
            known >= 0 ? source->m_vertices[known].m_local : m_space.unproject(m_points[point]);
        return vertex = mesh->addVertexCheck(position, 0.000001)->m_index;
    };

    std::vector<KV_Polygon*> polygons;
    for (const LassoContainer& outline : m_lassos) {
        // Holes are written along with their outline, so a hole that found no parent does not
        // appear in the result.
        if (outline.hole) continue;
        KV_Polygon* polygon = mesh->addPolygon();
        polygon->copyPropertiesLocal(m_polygon);
        const auto addRing = [&](const LassoContainer& ring) {
            bool startsHole = ring.hole;
            // The first edge of a hole is marked and the rest are not, which shows where a new
            // ring begins in the common list of edges.
            for (const KV_2DEdge& edge : ring.edges)
                polygon->addEdge(vertexOf(edge.m_a), vertexOf(edge.m_b), std::exchange(startsHole, false));
        };
        addRing(outline);
        for (int hole : outline.holes) addRing(m_lassos[hole]);
        // Taken from the finished list, as addEdge makes no edge when both ends turn out to be the
        // same vertex.
        polygon->m_numVertices = static_cast<int>(polygon->m_edges.size());
        polygon->m_iUserValue = static_cast<int>(outline.holes.size());
        if (reverse) polygon->flip(true);
        if (!keepPlane) polygon->updatePointOnPlane();
        polygons.push_back(polygon);
    }
    return polygons;
}

gpc_polygon ngonsToGpcPolygon(const std::vector<KV_Ngon>& ngons, const M_PlanarSpace3d& space) {
    // By halves: one after the other would clip a growing outline again for every piece.
    const auto unite = [&](const auto& self, std::size_t first, std::size_t count) -> gpc_polygon {
        // An empty list yields this empty polygon. The caller owns the result and has to free it,
        // as the constructor does.
        gpc_polygon result = {0, nullptr, nullptr};
        if (count > 1) {
            // Five pieces are united as two and three, the three as one and two. The halves are
            // freed once the union has its own contours.
            gpc_polygon left = self(self, first, count / 2),
                        right = self(self, first + count / 2, count - count / 2);
            gpc_polygon_clip(GPC_UNION, &left, &right, &result);
            gpc_free_polygon(&left);
            gpc_free_polygon(&right);
        } else if (count == 1) {
            std::vector<gpc_vertex> corners;
            for (const Vector& corner : ngons[first].m_vertices) {
                const Point at = space.project(corner);
                corners.push_back({at.x, at.y});
            }
            const gpc_vertex_list contour = {static_cast<int>(corners.size()), corners.data()};
            // The library copies the corners, so the local list may go out of scope.
            gpc_add_contour(&result, &contour, 0);
        }
        return result;
    };
    // The lambda cannot name itself, so it is handed to itself as its first argument.
    return unite(unite, 0, ngons.size());
}
