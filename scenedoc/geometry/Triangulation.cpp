#include "scenedoc/geometry/Triangulation.h"

#include "bedrock/Exception.h"
#include "scenedoc/geometry/SegmentPairs.h"

#include <triangle.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <utility>

extern "C" {
// The library's exact arithmetic: its set-up, and the orientation of three points where doubles do not settle
// it.
void exactinit(void);
double counterclockwiseadapt(double* a, double* b, double* c, double sumOfProducts);
}

namespace {

using Point = M_Vector2d;
static_assert(sizeof(Point) == 2 * sizeof(double) && sizeof(PlanarSegment) == 2 * sizeof(int),
              "Points and segments are handed to the library as they lie in memory.");

int sign(double value) { return (value > 0) - (value < 0); }

bool apart(const std::vector<Point>& points, const PlanarSegment& one, const PlanarSegment& other) {
    const Point &a = points[one.from], &b = points[one.to], &c = points[other.from], &d = points[other.to];
    // Two that share a point must lead away from it in different directions.
    const auto fork = [](const Point& common, const Point& p, const Point& q) {
        return (p - common).dot(q - common) < 0 || orientation(common, p, q) != 0;
    };
    if (one.from == other.from) return fork(a, b, d);
    if (one.from == other.to) return fork(a, b, c);
    if (one.to == other.from) return fork(b, a, d);
    if (one.to == other.to) return fork(b, a, c);
    const int sides = sign(orientation(a, b, c)) * sign(orientation(a, b, d));
    return sides > 0 || sign(orientation(c, d, a)) * sign(orientation(c, d, b)) > 0;
}

// The library would add points where segments cross, or end the process.
bool segmentsAreApart(const std::vector<Point>& points, const std::vector<PlanarSegment>& segments) {
    return forEachNearPair(
        segments.size(), 0,
        [&](std::size_t i, int end) -> const Point& {
            return points[end ? segments[i].to : segments[i].from];
        },
        [&](std::size_t i, std::size_t j) { return apart(points, segments[i], segments[j]); });
}

// The outgoing segments of each point.
class Outgoing {
public:
    Outgoing(std::size_t points, const std::vector<PlanarSegment>& segments)
        : m_segments(segments), m_first(points, -1), m_next(segments.size()) {
        for (std::size_t i = 0; i < segments.size(); ++i) {
            m_next[i] = m_first[segments[i].from];
            m_first[segments[i].from] = static_cast<int>(i);
        }
    }

    bool contains(int from, int to) const {
        for (int i = m_first[from]; i >= 0; i = m_next[i])
            if (m_segments[i].to == to) return true;
        return false;
    }

    // Whether as many segments end at each point as start there.
    bool closed() const {
        std::vector<int> open(m_first.size());
        for (const PlanarSegment& segment : m_segments) {
            ++open[segment.from];
            --open[segment.to];
        }
        return std::count(open.begin(), open.end(), 0) == static_cast<std::ptrdiff_t>(open.size());
    }

    bool useAll() const { return std::find(m_first.begin(), m_first.end(), -1) == m_first.end(); }

    // The points of the one ring that all segments form; nothing when there are more rings, or when it comes
    // to a point twice.
    std::vector<int> ring() const {
        std::vector<int> ring;
        ring.reserve(m_segments.size());
        int at = m_segments.front().from;
        do {
            const int out = m_first[at];
            if (out < 0 || m_next[out] >= 0 || ring.size() == m_segments.size()) return {};
            ring.push_back(at);
            at = m_segments[out].to;
        } while (at != ring.front());
        if (ring.size() != m_segments.size()) ring.clear();
        return ring;
    }

private:
    const std::vector<PlanarSegment>& m_segments;
    std::vector<int> m_first, m_next;
};

// Frees what the library has allocated.
struct Output : triangulateio {
    Output() : triangulateio{} {}
    Output(const Output&) = delete;
    Output& operator=(const Output&) = delete;
    ~Output() {
        trifree(trianglelist);
        trifree(neighborlist);
    }
};

// Whether a convex quad is better cut from a to c than from b to d, by the smallest angle, as the library
// does. The shorter way may cut off a corner that lies on a side, and such triangles have no area.
bool isWellCut(const Point& a, const Point& b, const Point& c, const Point& d) {
    const Point ba = a - b, bc = c - b, da = a - d, dc = c - d;
    const double sineAtB = ba.x * bc.y - ba.y * bc.x, sineAtD = dc.x * da.y - dc.y * da.x;
    // Below 0 when the two angles together are more than half a turn. In a rectangle they are just that.
    const double sum = std::abs(sineAtB) * da.dot(dc) + std::abs(sineAtD) * ba.dot(bc);
    return sum >= 0 || sum * sum <= 1e-18 * ba.lengthSquared() * bc.lengthSquared() * da.lengthSquared() *
                                        dc.lengthSquared();
}

// Triangles and quads are most of a level. Only what is no convex quad is left to the library.
std::vector<int> triangulateSmall(const std::vector<Point>& points, const std::vector<int>& ring) {
    const auto clockwise = [&](int a, int b, int c) {
        return orientation(points[ring[a]], points[ring[b]], points[ring[c]]) < 0;
    };
    if (ring.size() == 3 && clockwise(0, 1, 2)) return ring;
    if (ring.size() == 4 && clockwise(0, 1, 2) && clockwise(2, 3, 0) && clockwise(1, 2, 3) &&
        clockwise(3, 0, 1)) {
        if (isWellCut(points[ring[0]], points[ring[1]], points[ring[2]], points[ring[3]]))
            return {ring[0], ring[1], ring[2], ring[2], ring[3], ring[0]};
        return {ring[1], ring[2], ring[3], ring[3], ring[0], ring[1]};
    }
    return {};
}

// The triangles that lie on the wrong side of a segment, with all that is joined to them.
std::vector<char> findOutside(const Output& found, const Outgoing& segments) {
    std::vector<char> outside(found.numberoftriangles);
    std::vector<int> open;
    const auto side = [&](int triangle, int i) {
        static constexpr int Next[] = {1, 2, 0};
        const int* corners = found.trianglelist + 3 * triangle;
        return std::array<int, 2>{corners[Next[i]], corners[Next[Next[i]]]};
    };
    for (int triangle = 0; triangle < found.numberoftriangles; ++triangle)
        for (int i = 0; i < 3 && !outside[triangle]; ++i)
            if (const auto [a, b] = side(triangle, i); segments.contains(a, b)) {
                outside[triangle] = true;
                open.push_back(triangle);
            }
    while (!open.empty()) {
        const int triangle = open.back();
        open.pop_back();
        for (int i = 0; i < 3; ++i) {
            const int neighbour = found.neighborlist[3 * triangle + i];
            const auto [a, b] = side(triangle, i);
            if (neighbour < 0 || outside[neighbour] || segments.contains(a, b) || segments.contains(b, a))
                continue;
            outside[neighbour] = true;
            open.push_back(neighbour);
        }
    }
    return outside;
}

} // namespace

// Points that no segment uses would become corners too.
static std::vector<int> triangulateUsed(const std::vector<Point>& points,
                                        const std::vector<PlanarSegment>& segments) {
    std::vector<int> places(points.size(), -1), numbers;
    std::vector<Point> used;
    std::vector<PlanarSegment> renumbered = segments;
    for (PlanarSegment& segment : renumbered)
        for (int* point : {&segment.from, &segment.to}) {
            if (places[*point] < 0) {
                places[*point] = static_cast<int>(used.size());
                numbers.push_back(*point);
                used.push_back(points[*point]);
            }
            *point = places[*point];
        }
    std::vector<int> triangles = triangulateRegion(used, renumbered);
    for (int& corner : triangles) corner = numbers[corner];
    return triangles;
}

double orientation(const Point& a, const Point& b, const Point& c) {
    const double left = (a.x - c.x) * (b.y - c.y), right = (a.y - c.y) * (b.x - c.x);
    const double difference = left - right, sum = std::abs(left) + std::abs(right);
    if (std::abs(difference) > 4e-16 * sum) return difference;
    if (sum == 0) return 0;
    static const bool ready = (exactinit(), true);
    static_cast<void>(ready);
    double coordinates[3][2] = {{a.x, a.y}, {b.x, b.y}, {c.x, c.y}};
    return counterclockwiseadapt(coordinates[0], coordinates[1], coordinates[2], sum);
}

std::vector<int> triangulateRegion(const std::vector<Point>& points,
                                   const std::vector<PlanarSegment>& segments) {
    double area = 0;
    for (const PlanarSegment& segment : segments) {
        const Point &a = points[segment.from], &b = points[segment.to];
        area += a.x * b.y - b.x * a.y;
    }
    if (segments.size() < 3 || !(area < 0)) return {};

    const Outgoing outgoing(points.size(), segments);
    const std::vector<int> ring = outgoing.ring();
    if (std::vector<int> small = triangulateSmall(points, ring); !small.empty()) return small;
    if (ring.empty() && !outgoing.closed()) return {};
    if (!segmentsAreApart(points, segments)) return {};
    if (ring.size() < points.size() && !outgoing.useAll()) return triangulateUsed(points, segments);

    triangulateio input = {};
    input.pointlist = const_cast<double*>(&points.front().x);
    input.numberofpoints = static_cast<int>(points.size());
    input.segmentlist = const_cast<int*>(&segments.front().from);
    input.numberofsegments = static_cast<int>(segments.size());
    Output found;
    // A planar graph, numbered from 0, quiet; triangles alone, and with their neighbours where holes must be
    // found.
    char simple[] = "pzQNPB", withNeighbours[] = "pzQNPBn";
    triangulate(ring.empty() ? withNeighbours : simple, &input, &found, nullptr);

    if (found.numberofpoints != input.numberofpoints) return {}; // it had to cut segments

    std::vector<int> triangles;
    triangles.reserve(3 * static_cast<std::size_t>(found.numberoftriangles));
    const std::vector<char> outside = ring.empty() ? findOutside(found, outgoing) : std::vector<char>();
    std::size_t bounded = 0; // segments with the region on their right
    for (int triangle = 0; triangle < found.numberoftriangles; ++triangle) {
        if (!outside.empty() && outside[triangle]) continue;
        const int* corners = found.trianglelist + 3 * triangle;
        triangles.insert(triangles.end(), {corners[0], corners[2], corners[1]});
        if (outside.empty()) continue;
        bounded += outgoing.contains(corners[0], corners[2]) + outgoing.contains(corners[2], corners[1]) +
                   outgoing.contains(corners[1], corners[0]);
    }
    // A hole that lies outside the outline has nothing around it.
    if (!outside.empty() && bounded != segments.size()) return {};
    return triangles;
}

std::vector<std::vector<int>> mergeConvex(const std::vector<Point>& points,
                                          const std::vector<int>& triangles) {
    // The sides of all pieces, linked to rings. A side is known by its number, and by the point where it
    // starts.
    const int count = static_cast<int>(triangles.size());
    std::vector<int> next(triangles.size()), previous(triangles.size());
    std::vector<int> first(points.size(), -1), further(triangles.size()); // the sides that start at a point
    for (int side = 0; side < count; ++side) {
        next[side] = side % 3 == 2 ? side - 2 : side + 1;
        previous[next[side]] = side;
        further[side] = std::exchange(first[triangles[side]], side);
    }
    const auto pointOf = [&](int side) -> const Point& { return points[triangles[side]]; };
    // Whether the ring turns right, or goes straight on, from one side's start over the next ones.
    const auto convex = [&](int before, int at, int after) {
        const Point chord = pointOf(after) - pointOf(before), corner = pointOf(at) - pointOf(before);
        return chord.x * corner.y - chord.y * corner.x >= -1e-9 * chord.length();
    };

    // Every side between two pieces goes that neither of its ends needs to stay convex.
    std::vector<char> gone(triangles.size());
    for (int side = 0; side < count; ++side) {
        const int from = triangles[side], to = triangles[side % 3 == 2 ? side - 2 : side + 1];
        int twin = first[to];
        while (twin >= 0 && triangles[twin % 3 == 2 ? twin - 2 : twin + 1] != from) twin = further[twin];
        if (twin < side) continue; // none, or seen from there
        if (!convex(previous[side], side, next[next[twin]]) ||
            !convex(previous[twin], twin, next[next[side]]))
            continue;
        next[previous[side]] = next[twin];
        previous[next[twin]] = previous[side];
        next[previous[twin]] = next[side];
        previous[next[side]] = previous[twin];
        gone[side] = gone[twin] = true;
    }

    std::vector<std::vector<int>> pieces;
    for (int start = 0; start < count; ++start) {
        if (gone[start]) continue;
        std::vector<int>& piece = pieces.emplace_back();
        for (int side = start; !gone[side]; side = next[side]) {
            piece.push_back(triangles[side]);
            gone[side] = true;
        }
    }
    return pieces;
}
