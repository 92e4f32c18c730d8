#include "lighting/lightprep/MappingGroups.h"

#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/PointGrid.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>

namespace {

using Vector = M_Vector3d;

constexpr double LargestSide = 253; // texels: the largest light map without its border
constexpr double Tolerance = 0.001; // up to which points are one

// A polygon in the world.
struct Outline {
    const CV_LitPolygon* lit;
    Vector normal;
    std::vector<Vector> corners; // edge i leads from corner 2 i to the next one

    explicit Outline(const CV_LitPolygon& polygon)
        : lit(&polygon), normal(polygon.polygon->m_normal * polygon.placement.rotation) {
        for (const KV_Edge& edge : polygon.polygon->m_edges)
            for (int end = 0; end < 2; ++end) corners.push_back(edge.getLocal(end) * polygon.placement);
    }
};

bool sharePlane(const Outline& a, const Outline& b) {
    return a.normal.dot(b.normal) > 1 - 1e-6 &&
           std::all_of(b.corners.begin(), b.corners.end(), [&](const Vector& corner) {
               return std::abs(a.normal.dot(corner - a.corners[0])) < Tolerance;
           });
}

// Polygons of two meshes may lie on either side of a wall, and texels would reach across it.
bool areLitAlike(const CV_LitPolygon& a, const CV_LitPolygon& b) {
    return a.polygon->getParent() == b.polygon->getParent() && !a.emits && !b.emits &&
           a.renderSpec == b.renderSpec && a.smooth == b.smooth &&
           a.polygon->getMaterial() == b.polygon->getMaterial() &&
           a.polygon->m_lightmapMapping.getResolution() == b.polygon->m_lightmapMapping.getResolution();
}

// Whether two edges run along each other for a stretch, in opposite directions.
bool touch(const Vector& a, const Vector& b, const Vector& c, const Vector& d) {
    const double length = (b - a).length();
    if (length < Tolerance) return false;
    const Vector along = (b - a) / length;
    const double start = (c - a).dot(along), end = (d - a).dot(along);
    return std::min(start, length) - std::max(end, 0.0) > Tolerance &&
           (a + along * start - c).length() < Tolerance && (a + along * end - d).length() < Tolerance;
}

// For each polygon those that it shares a light map with if there is room.
std::vector<std::vector<std::size_t>> findNeighbours(const std::vector<Outline>& outlines) {
    // Where two edges touch, an end of one lies on the other.
    std::size_t count = 0;
    double length = 0;
    for (const Outline& outline : outlines) {
        count += outline.corners.size();
        for (std::size_t i = 0; i < outline.corners.size(); i += 2)
            length += (outline.corners[i + 1] - outline.corners[i]).length();
    }
    KV_PointGrid grid(2 * length / double(count + 1), count);
    std::vector<std::pair<std::size_t, std::size_t>> ends; // outline and corner
    for (std::size_t i = 0; i < outlines.size(); ++i)
        for (std::size_t corner = 0; corner < outlines[i].corners.size(); ++corner) {
            grid.add(outlines[i].corners[corner], int(ends.size()));
            ends.emplace_back(i, corner);
        }

    std::vector<std::vector<std::size_t>> neighbours(outlines.size());
    for (std::size_t i = 0; i < outlines.size(); ++i) {
        const Outline& own = outlines[i];
        for (std::size_t edge = 0; edge < own.corners.size(); edge += 2) {
            const Vector &a = own.corners[edge], &b = own.corners[edge + 1];
            grid.visitAlong(a, b, Tolerance, [&](int number, const Vector&) {
                const auto [other, corner] = ends[std::size_t(number)];
                const std::vector<Vector>& corners = outlines[other].corners;
                const std::size_t first = corner & ~std::size_t(1);
                if (other != i && touch(a, b, corners[first], corners[first + 1]) &&
                    areLitAlike(*own.lit, *outlines[other].lit) && sharePlane(own, outlines[other])) {
                    neighbours[i].push_back(other);
                    neighbours[other].push_back(i);
                }
                return false;
            });
        }
    }
    for (std::vector<std::size_t>& list : neighbours) {
        std::sort(list.begin(), list.end());
        list.erase(std::unique(list.begin(), list.end()), list.end());
    }
    return neighbours;
}

// The rectangle that a group takes in its plane, along the longest edge of its first polygon as in the light
// map.
class Extent {
public:
    explicit Extent(const Outline& first)
        : m_largest(LargestSide / std::max(0.1f, first.lit->polygon->m_lightmapMapping.getResolution())) {
        Vector longest;
        for (std::size_t i = 0; i < first.corners.size(); i += 2)
            if (const Vector edge = first.corners[i + 1] - first.corners[i]; edge.length() > longest.length())
                longest = edge;
        m_u = longest.normalizeSafe();
        m_v = first.normal ^ m_u;
        if (!first.corners.empty()) m_low = m_high = flat(first.corners[0]);
        widen(first);
    }

    // False, and nothing changes, when the polygon makes it too large.
    bool add(const Outline& outline) {
        const Extent old = *this;
        widen(outline);
        const M_Vector2d size = m_high - m_low;
        if (size.x <= m_largest && size.y <= m_largest) return true;
        *this = old;
        return false;
    }

private:
    M_Vector2d flat(const Vector& corner) const { return {corner.dot(m_u), corner.dot(m_v)}; }
    void widen(const Outline& outline) {
        for (const Vector& corner : outline.corners) {
            const M_Vector2d at = flat(corner);
            m_low = {std::min(m_low.x, at.x), std::min(m_low.y, at.y)};
            m_high = {std::max(m_high.x, at.x), std::max(m_high.y, at.y)};
        }
    }

    double m_largest;
    Vector m_u, m_v;
    M_Vector2d m_low, m_high;
};

} // namespace

std::vector<std::vector<std::size_t>> CV_findMappingGroups(const std::vector<CV_LitPolygon>& polygons) {
    const std::vector<Outline> outlines(polygons.begin(), polygons.end());
    const std::vector<std::vector<std::size_t>> neighbours = findNeighbours(outlines);
    std::vector<std::vector<std::size_t>> groups;
    std::vector<bool> grouped(polygons.size());
    for (std::size_t seed = 0; seed < polygons.size(); ++seed) {
        if (grouped[seed]) continue;
        grouped[seed] = true;
        Extent extent(outlines[seed]);
        std::vector<std::size_t>& group = groups.emplace_back(1, seed);
        for (std::size_t i = 0; i < group.size(); ++i)
            for (const std::size_t next : neighbours[group[i]])
                if (!grouped[next] && extent.add(outlines[next])) {
                    grouped[next] = true;
                    group.push_back(next);
                }
        std::sort(group.begin(), group.end());
    }
    return groups;
}
