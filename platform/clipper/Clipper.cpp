#include "platform/clipper/Clipper.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <limits>
#include <map>
#include <new>
#include <polyclipping/clipper.hpp>
#include <stdexcept>
#include <unordered_map>
#include <vector>

namespace {

using ClipperLib::cInt;
using ClipperLib::IntPoint;
using ClipperLib::Path;
using ClipperLib::Paths;

// Clipper computes on whole numbers. Corners that two polygons share come in with rounding errors of their
// own, and rounding them to the grid adds more; what lies this many grid steps apart is therefore one place,
// or pieces that touch would keep slivers between them.
constexpr double Slack = 2;

template <class T> T* resize(T* array, int count) {
    T* grown = static_cast<T*>(std::realloc(array, sizeof(T) * static_cast<std::size_t>(count)));
    if (!grown) throw std::bad_alloc();
    return grown;
}

// Whether the contour's size is a number too.
bool finite(const gpc_vertex_list& contour) {
    constexpr double Limit = std::numeric_limits<double>::max() / 4;
    return std::all_of(contour.vertex, contour.vertex + contour.num_vertices,
                       [](const gpc_vertex& v) { return std::abs(v.x) < Limit && std::abs(v.y) < Limit; });
}

template <class Function> void forEachContour(const gpc_polygon& polygon, Function&& function) {
    for (int i = 0; i < polygon.num_contours; ++i) {
        const gpc_vertex_list& contour = polygon.contour[i];
        if (contour.num_vertices >= 3 && finite(contour)) function(contour);
    }
}

// The whole-number grid of one operation, and the corners of its polygons on it.
//
// A step is a power of two: a point that one operation rounded lies on the grid of the next one too. The grid
// spans the polygons with 30 bits, where Clipper multiplies in machine words.
class Grid {
public:
    Grid(const gpc_polygon& subject, const gpc_polygon& clip) {
        double low[2], high[2];
        std::fill_n(low, 2, std::numeric_limits<double>::max());
        std::fill_n(high, 2, std::numeric_limits<double>::lowest());
        const auto widen = [&](const gpc_vertex_list& contour) {
            for (int i = 0; i < contour.num_vertices; ++i) {
                const double at[2] = {contour.vertex[i].x, contour.vertex[i].y};
                for (int axis = 0; axis < 2; ++axis) {
                    low[axis] = std::min(low[axis], at[axis]);
                    high[axis] = std::max(high[axis], at[axis]);
                }
            }
        };
        forEachContour(subject, widen);
        forEachContour(clip, widen);
        int exponent;
        std::frexp(std::max({high[0] - low[0], high[1] - low[1], std::numeric_limits<double>::min()}),
                   &exponent);
        m_step = std::ldexp(1.0, std::max(exponent - 30, std::numeric_limits<double>::min_exponent));
        for (int axis = 0; axis < 2; ++axis)
            m_centre[axis] = std::round((low[axis] / 2 + high[axis] / 2) / m_step) * m_step;
    }

    // Where a corner lies; corners that are one place get the point of the first.
    IntPoint add(const gpc_vertex& corner) {
        const IntPoint point(std::llround((corner.x - m_centre[0]) / m_step),
                             std::llround((corner.y - m_centre[1]) / m_step));
        if (const Corner* known = find(point)) return known->point;
        m_cells.emplace(cell(point.X, point.Y), static_cast<int>(m_corners.size()));
        m_corners.push_back({point, corner});
        return point;
    }

    // Corners that come out again do so exactly as they went in.
    gpc_vertex back(const IntPoint& point) const {
        if (const Corner* known = find(point)) return known->original;
        return {static_cast<double>(point.X) * m_step + m_centre[0],
                static_cast<double>(point.Y) * m_step + m_centre[1]};
    }

    // Bends every side through the corners that lie on it, so that sides that run along each other become
    // equal.
    void splitAtCorners(Paths& paths) {
        for (int axis = 0; axis < 2; ++axis) {
            m_sorted[axis].clear();
            for (const Corner& corner : m_corners) m_sorted[axis].push_back(corner.point);
            std::sort(
                m_sorted[axis].begin(), m_sorted[axis].end(),
                [axis](const IntPoint& a, const IntPoint& b) { return axis == 0 ? a.X < b.X : a.Y < b.Y; });
        }
        Path split;
        for (Path& path : paths) {
            split.clear();
            for (std::size_t i = 0; i < path.size(); ++i) {
                split.push_back(path[i]);
                appendCornersOn(path[i], path[(i + 1) % path.size()], split);
            }
            path.swap(split);
        }
    }

private:
    struct Corner {
        IntPoint point;
        gpc_vertex original;
    };

    static constexpr int CellBits = 8; // wide against the slack: a search rarely looks into a second cell

    static std::uint64_t cell(cInt x, cInt y) {
        return static_cast<std::uint64_t>(x >> CellBits) << 32 ^ static_cast<std::uint32_t>(y >> CellBits);
    }

    const Corner* find(const IntPoint& point) const {
        constexpr cInt reach = static_cast<cInt>(Slack);
        for (cInt x = (point.X - reach) >> CellBits; x <= (point.X + reach) >> CellBits; ++x)
            for (cInt y = (point.Y - reach) >> CellBits; y <= (point.Y + reach) >> CellBits; ++y) {
                const auto [first, last] = m_cells.equal_range(cell(x << CellBits, y << CellBits));
                for (auto i = first; i != last; ++i) {
                    const Corner& corner = m_corners[i->second];
                    if (std::abs(corner.point.X - point.X) <= reach &&
                        std::abs(corner.point.Y - point.Y) <= reach)
                        return &corner;
                }
            }
        return nullptr;
    }

    void appendCornersOn(const IntPoint& a, const IntPoint& b, Path& path) {
        const double dx = static_cast<double>(b.X - a.X), dy = static_cast<double>(b.Y - a.Y);
        const double length = std::hypot(dx, dy);
        // The corners in the narrower of the two bands that hold the side.
        const auto band = [&](int axis) {
            const auto value = [axis](const IntPoint& p) {
                return static_cast<double>(axis == 0 ? p.X : p.Y);
            };
            const double low = std::min(value(a), value(b)), high = std::max(value(a), value(b));
            const std::vector<IntPoint>& sorted = m_sorted[axis];
            return std::make_pair(
                std::lower_bound(sorted.begin(), sorted.end(), low - Slack,
                                 [&](const IntPoint& p, double limit) { return value(p) < limit; }),
                std::upper_bound(sorted.begin(), sorted.end(), high + Slack,
                                 [&](double limit, const IntPoint& p) { return limit < value(p); }));
        };
        auto corners = band(0);
        if (const auto other = band(1); other.second - other.first < corners.second - corners.first)
            corners = other;

        m_onSide.clear();
        for (auto i = corners.first; i != corners.second; ++i) {
            const double x = static_cast<double>(i->X - a.X), y = static_cast<double>(i->Y - a.Y);
            const double along = (x * dx + y * dy) / length;
            if (along > 0 && along < length && std::abs(x * dy - y * dx) <= Slack * length && *i != a &&
                *i != b)
                m_onSide.emplace_back(along, *i);
        }
        std::sort(m_onSide.begin(), m_onSide.end(),
                  [](const auto& p, const auto& q) { return p.first < q.first; });
        for (const auto& [along, point] : m_onSide) path.push_back(point);
    }

    double m_step, m_centre[2];
    std::vector<Corner> m_corners;
    std::unordered_multimap<std::uint64_t, int> m_cells;
    std::vector<IntPoint> m_sorted[2];
    std::vector<std::pair<double, IntPoint>> m_onSide;
};

Paths toPaths(const gpc_polygon& polygon, Grid& grid) {
    Paths paths;
    forEachContour(polygon, [&](const gpc_vertex_list& contour) {
        Path& path = paths.emplace_back();
        for (int i = 0; i < contour.num_vertices; ++i) path.push_back(grid.add(contour.vertex[i]));
    });
    return paths;
}

// Takes a ring that meets itself at corners apart into rings that do not.
void appendSimple(const Path& path, Paths& simple) {
    const auto before = [](const IntPoint& a, const IntPoint& b) {
        return a.X < b.X || (a.X == b.X && a.Y < b.Y);
    };
    Path sorted = path;
    std::sort(sorted.begin(), sorted.end(), before);
    if (std::adjacent_find(sorted.begin(), sorted.end()) == sorted.end()) {
        simple.push_back(path);
        return;
    }
    Path open;
    std::map<IntPoint, std::size_t, decltype(before)> places(before); // in the open path
    for (const IntPoint& point : path) {
        const auto [known, added] = places.emplace(point, open.size());
        if (!added) {
            const auto start = open.begin() + static_cast<std::ptrdiff_t>(known->second);
            simple.emplace_back(start, open.end());
            for (auto i = start + 1; i != open.end(); ++i) places.erase(*i);
            open.erase(start + 1, open.end());
        } else {
            open.push_back(point);
        }
    }
    simple.push_back(std::move(open));
}

// What is left between sides that should have met.
bool sliver(const Path& path) {
    double around = 0;
    for (std::size_t i = 0; i < path.size(); ++i) {
        const IntPoint &a = path[i], &b = path[(i + 1) % path.size()];
        around += std::hypot(static_cast<double>(b.X - a.X), static_cast<double>(b.Y - a.Y));
    }
    return std::abs(ClipperLib::Area(path)) <= Slack * around;
}

ClipperLib::ClipType clipType(gpc_op operation) {
    switch (operation) {
    case GPC_DIFF:
        return ClipperLib::ctDifference;
    case GPC_INT:
        return ClipperLib::ctIntersection;
    case GPC_XOR:
        return ClipperLib::ctXor;
    default:
        return ClipperLib::ctUnion;
    }
}

} // namespace

void gpc_add_contour(gpc_polygon* polygon, const gpc_vertex_list* contour, int hole) {
    const int count = polygon->num_contours;
    polygon->hole = resize(polygon->hole, count + 1);
    polygon->contour = resize(polygon->contour, count + 1);
    gpc_vertex* vertices = nullptr;
    if (contour->num_vertices > 0) {
        vertices = resize(vertices, contour->num_vertices);
        std::copy_n(contour->vertex, contour->num_vertices, vertices);
    }
    polygon->hole[count] = hole;
    polygon->contour[count] = {contour->num_vertices, vertices};
    polygon->num_contours = count + 1;
}

void gpc_polygon_clip(gpc_op operation, const gpc_polygon* subject, const gpc_polygon* clip,
                      gpc_polygon* result) {
    Grid grid(*subject, *clip);
    Paths subjectPaths = toPaths(*subject, grid), clipPaths = toPaths(*clip, grid);
    grid.splitAtCorners(subjectPaths);
    grid.splitAtCorners(clipPaths);

    // Its own option for simple rings would keep it from joining pieces along their common sides.
    ClipperLib::Clipper clipper;
    const bool hasSubject = clipper.AddPaths(subjectPaths, ClipperLib::ptSubject, true);
    const bool hasClip = clipper.AddPaths(clipPaths, ClipperLib::ptClip, true);
    Paths found, paths;
    // It answers false for nothing at all too. A failure must not pass for an empty result.
    if (!clipper.Execute(clipType(operation), found, ClipperLib::pftEvenOdd) && (hasSubject || hasClip))
        throw std::runtime_error("The polygons could not be combined.");
    for (const Path& path : found) appendSimple(path, paths);

    gpc_polygon made = {0, nullptr, nullptr};
    std::vector<gpc_vertex> vertices;
    for (const Path& path : paths) {
        if (sliver(path)) continue;
        vertices.clear();
        for (const IntPoint& point : path) {
            const gpc_vertex vertex = grid.back(point);
            if (vertices.empty() || vertex.x != vertices.back().x || vertex.y != vertices.back().y)
                vertices.push_back(vertex);
        }
        const gpc_vertex_list contour = {static_cast<int>(vertices.size()), vertices.data()};
        gpc_add_contour(&made, &contour, !ClipperLib::Orientation(path));
    }
    *result = made;
}

void gpc_free_polygon(gpc_polygon* polygon) {
    for (int i = 0; i < polygon->num_contours; ++i) std::free(polygon->contour[i].vertex);
    std::free(polygon->contour);
    std::free(polygon->hole);
    *polygon = {0, nullptr, nullptr};
}
