#include "scenedoc/geometry/EdgesAtVertices.h"
#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Neighbourhood.h"
#include "scenedoc/geometry/PointGrid.h"
#include "scenedoc/geometry/Polygon2D.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <set>
#include <span>
#include <unordered_map>
#include <unordered_set>

namespace {

using Vector = M_Vector3d;
using Matrix = M_Matrix3d;
using Plane = M_Plane3d;

int signOf(double distance) {
    const double rounded = M_roundToStep(distance, 0.000001);
    return (rounded > 0) - (rounded < 0);
}

} // namespace

bool KV_Mesh::rotatePolygonPlane(KV_Polygon* polygon, const Vector& axisStart, const Vector& axisEnd,
                                 double angle, double step) {
    Matrix rotation;
    rotation.makeRotation(axisEnd - axisStart, static_cast<float>(angle));
    const bool moved = movePolygonPlaneWorker(polygon, 0, step, true, rotation, axisEnd);
    handleOwnHierarchy();
    return moved;
}

bool KV_Mesh::checkEdgePlaneDeadlock(int vertex, const Vector& direction,
                                     const std::vector<KV_Polygon*>& polygons) const {
    std::vector<const KV_Polygon*> blocking;
    std::vector<Vector> edges; // that leave the vertex within them
    for (const KV_Polygon* polygon : polygons) {
        if (areParallel(polygon->m_normal, direction) ||
            !polygon->vertexIsInPolygon(m_vertices[vertex].m_local))
            continue;
        blocking.push_back(polygon);
        for (const KV_Edge& edge : polygon->m_edges)
            if (edge.index(0) == vertex || edge.index(1) == vertex) edges.push_back(edge.dir());
    }
    if (blocking.empty()) return true;
    for (const KV_Polygon* polygon : blocking)
        for (const Vector& edge : edges)
            if (std::abs(KV_Polygon::angle(edge, polygon->m_normal, false) - std::numbers::pi / 2) <=
                KV_Mesh::Parallel)
                return true; // it can slide along that edge
    return false;
}

namespace {

// Polygons that lie in one plane and move together. The first one stands for the plane.
class Region {
public:
    explicit Region(std::vector<KV_Polygon*> polygons)
        : m_polygons(std::move(polygons)), m_members(m_polygons.begin(), m_polygons.end()) {
        for (const KV_Polygon* polygon : m_polygons)
            for (const KV_Edge& edge : polygon->m_edges) m_sides.emplace(edge.index(0), edge.index(1));
    }

    auto begin() const { return m_polygons.begin(); }
    auto end() const { return m_polygons.end(); }
    const std::vector<KV_Polygon*>& polygons() const { return m_polygons; }
    bool contains(const KV_Polygon* polygon) const { return m_members.count(polygon) != 0; }
    bool hasSide(int from, int to) const { return m_sides.count({from, to}) != 0; }
    bool hasCorner(int vertex) const {
        const auto side = m_sides.lower_bound({vertex, 0});
        return side != m_sides.end() && side->first == vertex;
    }

    // The other polygons that share edges with them.
    std::vector<KV_Polygon*> neighbours() const {
        std::vector<KV_Polygon*> found;
        std::unordered_set<const KV_Polygon*> known = m_members;
        for (const KV_Polygon* member : m_polygons)
            for (KV_Polygon* other : member->m_sharedEdgePolygons)
                if (known.insert(other).second) found.push_back(other);
        return found;
    }
    // The first polygon, and those that another one may touch.
    const std::vector<KV_Polygon*>& near(const KV_Polygon* other) {
        std::vector<KV_Polygon*>& found = m_near[other];
        if (found.empty())
            for (KV_Polygon* polygon : m_polygons)
                if (polygon == m_polygons.front() || polygon->bbIntersect(other)) found.push_back(polygon);
        return found;
    }

private:
    std::vector<KV_Polygon*> m_polygons;
    std::unordered_set<const KV_Polygon*> m_members;
    std::set<std::pair<int, int>> m_sides; // from one vertex to the next
    std::unordered_map<const KV_Polygon*, std::vector<KV_Polygon*>> m_near;
};

// The polygon with everything that lies in one plane with it and hangs together with it. Each of them knows
// with whom it shares edges.
Region findRegion(KV_Mesh& mesh, KV_Polygon* start, const KV_EdgesAtVertices& edgesAt) {
    constexpr std::size_t Few = 8; // for more it is quicker to find all shared edges at once
    std::vector<KV_Polygon*> region{start};
    for (std::size_t i = 0; i < region.size(); ++i) {
        if (i == Few) {
            KV_Neighbourhood(mesh).createSharedEdgeLists();
            region = {start};
            start->createListOfCoplanarNeighbors(region, edgesAt);
            break;
        }
        region[i]->createSharedEdgeList();
        region[i]->createListOfCoplanarNeighbors(region, edgesAt);
    }
    return Region(std::move(region));
}

constexpr double Beside = 0.001; // a plane: its own corners may lie nearly as far from it

// Whether an edge that is not theirs ends on the moved polygons. One that runs along their sides does not.
bool leadsOnto(const KV_Edge& edge, Region& moved) {
    // A floor may have thousands of sides. Hardly any edge has to be compared with all of them.
    constexpr double Steep = 0.1;
    const Plane plane = moved.polygons().front()->getPlane();
    const double away[2] = {plane.distance(edge.getLocal(0)), plane.distance(edge.getLocal(1))};
    if ((away[0] > Beside && away[1] > Beside) || moved.hasSide(edge.index(1), edge.index(0))) return false;
    for (int end = 0; end < 2; ++end)
        if (moved.hasCorner(edge.index(end)) && away[1 - end] > Beside + Steep * edge.dir().length())
            return true;

    const std::vector<KV_Polygon*>& near = moved.near(edge.getParent());
    for (const KV_Polygon* polygon : near)
        for (const KV_Edge& side : polygon->m_edges)
            if (Vector a, b; edge.sharesSpaceLocal(&side, a, b)) return false;
    for (const KV_Polygon* polygon : near) {
        const bool holds[2] = {polygon->vertexIsInPolygon(edge.getLocal(0)),
                               polygon->vertexIsInPolygon(edge.getLocal(1))};
        if (holds[0] || holds[1]) return holds[0] != holds[1];
    }
    return false;
}

// Whether what leads from a vertex onto the moved polygons runs along one line, on which the vertex can
// slide.
bool leadAlongOneLine(std::span<const KV_EdgesAtVertices::Use> edgesAtVertex, Region& moved) {
    const KV_Edge* first = nullptr;
    for (const auto& [edge, place, end] : edgesAtVertex) {
        if (moved.contains(edge->getParent()) || !leadsOnto(*edge, moved)) continue;
        if (!first) {
            first = edge;
            continue;
        }
        const double angle = KV_Polygon::angle(first->dir(), edge->dir(), false);
        if (angle > KV_Mesh::Parallel && angle < std::numbers::pi - KV_Mesh::Parallel) return false;
    }
    return true;
}

// Whether every corner of the region, and of what shares edges with its first polygon, can slide. Those
// beside its plane stay where they are, such as the far corner of a triangle.
bool canSlide(const KV_Mesh& mesh, Region& region, const Vector& newNormal,
              const KV_EdgesAtVertices& edgesAt) {
    const std::vector<KV_Polygon*>& around = region.polygons().front()->m_sharedEdgePolygons;
    const Plane plane = region.polygons().front()->getPlane();
    std::unordered_set<int> known;
    for (const auto* polygons : {&region.polygons(), &around})
        for (const KV_Polygon* polygon : *polygons)
            for (const KV_Edge& edge : polygon->m_edges)
                if (known.insert(edge.index(0)).second && plane.distance(edge.getLocal(0)) <= Beside &&
                    !leadAlongOneLine(edgesAt.at(edge.index(0)), region))
                    return false;
    for (const KV_Polygon* member : region)
        for (const KV_Edge& edge : member->m_edges)
            if (!mesh.checkEdgePlaneDeadlock(edge.index(0), newNormal, around)) return false;
    return true;
}

// What a refused move must leave as it was.
class MovedGeometry {
public:
    MovedGeometry(KV_Mesh& mesh, const Region& polygons) : m_mesh(mesh), m_hasMoved(mesh.m_vertices.size()) {
        for (KV_Polygon* polygon : polygons)
            m_planes.emplace(polygon, OldPlane{polygon->m_normal, polygon->m_pointOnPlane});
    }
    ~MovedGeometry() {
        if (m_accepted) return;
        for (const auto& [polygon, plane] : m_planes) {
            polygon->m_normal = plane.normal;
            polygon->m_pointOnPlane = plane.point;
        }
        for (const auto& [vertex, position] : m_positions) m_mesh.m_vertices[vertex].m_local = position;
    }
    MovedGeometry(const MovedGeometry&) = delete;
    MovedGeometry& operator=(const MovedGeometry&) = delete;

    void accept() { m_accepted = true; }
    void moveVertex(int vertex, const Vector& to) {
        m_positions.emplace(vertex, m_mesh.m_vertices[vertex].m_local);
        m_hasMoved[vertex] = true;
        m_mesh.m_vertices[vertex].m_local = to;
    }
    bool hasMoved(int vertex) const { return m_hasMoved[vertex]; }
    const std::unordered_map<int, Vector>& positionsBefore() const { return m_positions; }
    const Vector& before(int vertex) const {
        return m_hasMoved[vertex] ? m_positions.at(vertex) : m_mesh.m_vertices[vertex].m_local;
    }
    Plane planeBefore(KV_Polygon* polygon) const {
        const auto moved = m_planes.find(polygon);
        return moved == m_planes.end() ? polygon->getPlane()
                                       : Plane(moved->second.normal, moved->second.point);
    }

private:
    KV_Mesh& m_mesh;
    struct OldPlane {
        Vector normal, point;
    };
    std::unordered_map<KV_Polygon*, OldPlane> m_planes;
    std::unordered_map<int, Vector> m_positions;
    std::vector<bool> m_hasMoved;
    bool m_accepted = false;
};

struct Box {
    Vector low, high;

    Box() { KV_LevelEntity::clearBoundingBox(low, high); }
    void add(const Vector& point) { KV_LevelEntity::checkBoundingBox(point, low, high); }
    bool overlaps(const M_Range<double> (&bounds)[3]) const {
        return bounds[0].overlaps({low.x, high.x}) && bounds[1].overlaps({low.y, high.y}) &&
               bounds[2].overlaps({low.z, high.z});
    }
    bool holds(const Vector& point, double margin) const {
        for (int axis = 0; axis < 3; ++axis)
            if (!(point[axis] > low[axis] - margin && point[axis] < high[axis] + margin)) return false;
        return true;
    }
};

// Whether an end of one of the edges, which are stretched along their lines, has gone through a polygon.
bool passThrough(KV_Mesh& mesh, const std::vector<const KV_Edge*>& stretched, const MovedGeometry& moved,
                 const Region& region) {
    std::vector<Box> ways; // of the ends of each edge
    Box all;
    for (const KV_Edge* edge : stretched) {
        Box& way = ways.emplace_back();
        for (int vertex : edge->m_index)
            for (const Vector& end : {moved.before(vertex), mesh.m_vertices[vertex].m_local}) {
                if (moved.hasMoved(vertex)) way.add(end);
                all.add(end);
            }
    }
    for (KV_Polygon& polygon : mesh.m_polygons) {
        if (!all.overlaps(polygon.m_bounds) || region.contains(&polygon)) continue;
        polygon.buildBoundingBox(true); // it may have been stretched itself
        const Plane plane = polygon.getPlane();
        for (std::size_t i = 0; i < stretched.size(); ++i) {
            const KV_Edge* const edge = stretched[i];
            if (!ways[i].overlaps(polygon.m_bounds) ||
                M_roundToStep(edge->dir().dot(plane.normal), 0.0001) == 0)
                continue;
            const bool crosses =
                std::any_of(std::begin(edge->m_index), std::end(edge->m_index), [&](int vertex) {
                    return signOf(plane.signedDistance(moved.before(vertex))) !=
                           signOf(plane.signedDistance(mesh.m_vertices[vertex].m_local));
                });
            Vector crossing;
            if (!crosses) continue;
            plane.intersectLine(crossing, edge->getLocal(0), edge->dir());
            if (polygon.pointInPoly(crossing, true)) return true;
        }
    }
    return false;
}

// Whether an edge has turned over, or shrunk below a step of the grid.
bool squeezeEdges(const MovedGeometry& moved, double step, const KV_EdgesAtVertices& edgesAt) {
    const double shortest = step - 0.000001;
    for (const auto& [vertex, position] : moved.positionsBefore())
        for (const auto& [edge, place, end] : edgesAt.at(vertex)) {
            const Vector was = moved.before(edge->index(1)) - moved.before(edge->index(0)), is = edge->dir();
            if (M_roundToStep(was.dot(is), 0.01) < 0) return true;
            if (M_roundToStep(is.length(), 0.001) < M_roundToStep(was.length(), 0.001) &&
                was.length() > shortest && is.length() <= shortest)
                return true;
        }
    return false;
}

// Whether one of the polygons, by their place in the mesh, has lost its shape: its sides cross, or it has
// turned over. One that had none before may be on its way to being mended.
bool breakShapes(const std::map<int, KV_Polygon*>& changed) {
    return std::any_of(changed.begin(), changed.end(), [](const auto& entry) {
        if (entry.second->m_triangles.empty()) return false;
        KV_2DPolygon flat(entry.second, 0.00001);
        return !flat.isClockwise() || flat.triangulate().empty();
    });
}

// Whether a corner has left the plane of one of the polygons. One that was bent before may stay so.
bool bendPolygons(const std::map<int, KV_Polygon*>& changed, const MovedGeometry& moved) {
    constexpr double Flat = 0.001;
    return std::any_of(changed.begin(), changed.end(), [&](const auto& entry) {
        const Plane plane = entry.second->getPlane(), before = moved.planeBefore(entry.second);
        return std::any_of(
            entry.second->m_edges.begin(), entry.second->m_edges.end(), [&](const KV_Edge& edge) {
                const double beside = plane.distance(edge.getLocal(0));
                return beside > Flat && beside > before.distance(moved.before(edge.index(0))) + Flat / 10;
            });
    });
}

// A vertex that moves with the polygons alone, and what it slides on: a polygon, or the line where two meet.
struct OwnVertex {
    int vertex;
    const KV_Polygon* slides[2] = {};

    Vector directionFrom(const Vector& normal) const {
        if (slides[1]) return slides[0]->m_normal ^ slides[1]->m_normal;
        return slides[0] ? normal - normal.projectedOn(slides[0]->m_normal) : normal;
    }
};

// Adds corners that only neighbours have, where a side of the region passes and from which no edge leads on.
void addPassedCorners(const std::vector<KV_Polygon*>& neighbours, Region& region, std::vector<int>& vertices,
                      const KV_EdgesAtVertices& edgesAt) {
    std::unordered_set<int> known(vertices.begin(), vertices.end());
    const Plane plane = region.polygons().front()->getPlane();
    const auto movesAnyway = [&](const KV_EdgesAtVertices::Use& use) {
        return region.contains(use.edge->getParent()) ||
               std::abs(plane.signedDistance(use.edge->getLocal(1 - use.end))) > KV_Polygon::s_dEdgeThickness;
    };
    for (const KV_Polygon* neighbour : neighbours)
        for (const KV_Edge& edge : neighbour->m_edges) {
            const int vertex = edge.index(0);
            const Vector& position = edge.getLocal(0);
            if (std::abs(plane.signedDistance(position)) > KV_Polygon::s_dEdgeThickness ||
                !known.insert(vertex).second)
                continue;
            const auto uses = edgesAt.at(vertex);
            const std::vector<KV_Polygon*>& near = region.near(neighbour);
            if (std::none_of(uses.begin(), uses.end(), movesAnyway) &&
                std::any_of(near.begin(), near.end(),
                            [&](const KV_Polygon* polygon) { return polygon->vertexIsInPolygon(position); }))
                vertices.push_back(vertex);
        }
}

std::vector<OwnVertex> findOwnVertices(const KV_Mesh& mesh, Region& region,
                                       const std::vector<KV_Polygon*>& neighbours, const Vector& newNormal,
                                       const KV_EdgesAtVertices& edgesAt) {
    std::vector<int> vertices;
    KV_Polygon::createListOfOnlyOwnVertices(region.polygons(), vertices, edgesAt);
    addPassedCorners(neighbours, region, vertices, edgesAt);
    std::vector<OwnVertex> own;
    for (int vertex : vertices) own.push_back({vertex});
    for (const KV_Polygon& polygon : mesh.m_polygons) {
        if (areParallel(polygon.m_normal, newNormal) || region.contains(&polygon)) continue;
        for (OwnVertex& each : own) {
            auto& slides = each.slides;
            const bool isFirst = !slides[0];
            if ((isFirst || (!slides[1] && !areParallel(polygon.m_normal, slides[0]->m_normal))) &&
                polygon.vertexIsInPolygon(mesh.m_vertices[each.vertex].m_local))
                slides[isFirst ? 0 : 1] = &polygon;
        }
    }
    return own;
}

// Whether no other polygon has, or lies at, a corner of the region that a turn takes elsewhere.
bool hangsFree(const Region& region, const std::vector<OwnVertex>& own, const M_Matrix4x3d& turn) {
    std::unordered_set<int> loose;
    for (const OwnVertex& each : own)
        if (!each.slides[0]) loose.insert(each.vertex);
    return std::all_of(region.begin(), region.end(), [&](const KV_Polygon* member) {
        return std::all_of(member->m_edges.begin(), member->m_edges.end(), [&](const KV_Edge& edge) {
            const Vector& corner = edge.getLocal(0);
            return loose.count(edge.index(0)) || (corner * turn - corner).length() < 1e-6;
        });
    });
}

// A corner that lies within a side of another polygon, which has no vertex there.
struct CornerWithinSide {
    int vertex;
    const KV_Edge* side;
    double share, beside; // of the side, up to the corner, and how far that lies from its line
};

// Those within sides whose ends have moved, and within the sides that they take along. Corners that others
// hold in place are left alone.
std::vector<CornerWithinSide> findCornersWithinSides(const KV_Mesh& mesh, const std::vector<OwnVertex>& own,
                                                     const KV_EdgesAtVertices& edgesAt,
                                                     const MovedGeometry& moved) {
    const double near = KV_Polygon::s_dSplitTolerance;
    std::vector<bool> isHeld(mesh.m_vertices.size());
    std::vector<int> open;
    for (const auto& [vertex, position] : moved.positionsBefore()) {
        isHeld[vertex] = true;
        open.push_back(vertex);
    }
    std::sort(open.begin(), open.end());
    for (const OwnVertex& each : own)
        if (!each.slides[0]) isHeld[each.vertex] = false;

    std::vector<CornerWithinSide> found;
    std::unordered_set<const KV_Edge*> known;
    while (!open.empty()) {
        std::vector<const KV_Edge*> sides;
        double length = 0;
        Box around;
        for (int vertex : std::exchange(open, {}))
            for (const KV_EdgesAtVertices::Use& use : edgesAt.at(vertex)) {
                if (!known.insert(use.edge).second) continue;
                sides.push_back(use.edge);
                for (int end : use.edge->m_index) around.add(moved.before(end));
                length += use.edge->dir().length();
            }
        std::vector<int> candidates;
        for (const KV_Vertex& vertex : mesh.m_vertices)
            if (!isHeld[vertex.m_index] && around.holds(moved.before(vertex.m_index), near))
                candidates.push_back(vertex.m_index);
        KV_PointGrid corners(length / static_cast<double>(sides.size()), candidates.size());
        for (int vertex : candidates) corners.add(moved.before(vertex), vertex);
        for (const KV_Edge* side : sides) {
            const Vector &start = moved.before(side->index(0)), &end = moved.before(side->index(1));
            const double whole = (end - start).length();
            corners.visitAlong(start, end, near, [&](int vertex, const Vector& position) {
                const double at = (position - start).dot(end - start) / whole,
                             beside = pointLineDistance(position, start, end);
                if (!(at > near && at < whole - near && beside < near)) return false;
                found.push_back({vertex, side, at / whole, beside});
                isHeld[vertex] = true; // by this side
                if (!moved.hasMoved(vertex)) open.push_back(vertex);
                return true;
            });
        }
    }
    return found;
}

// Walls that lean take the ends of a side different ways: a corner within it stays there. Those that lie
// within each other's sides come closer to their places with each pass.
void followSides(const KV_Mesh& mesh, const std::vector<CornerWithinSide>& corners, MovedGeometry& moved) {
    constexpr int Passes = 1000;
    constexpr double There = 1e-9;
    bool follows = true;
    for (int pass = 0; pass < Passes && std::exchange(follows, false); ++pass)
        for (const auto& [vertex, side, share, beside] : corners) {
            const Vector &start = side->getLocal(0), &end = side->getLocal(1),
                         &position = mesh.m_vertices[vertex].m_local;
            if ((position - start).dot(position - end) < 0 &&
                pointLineDistance(position, start, end) < beside + There)
                continue;
            moved.moveVertex(vertex, start + (end - start) * share);
            follows = true;
        }
}

// Moves the ends of the edges that lead onto the region along their lines to its new plane. Gives the edges.
std::vector<const KV_Edge*> stretchEdges(const std::vector<KV_Polygon*>& neighbours, Region& region,
                                         const Vector& newNormal, MovedGeometry& moved) {
    std::vector<const KV_Edge*> stretched;
    std::vector<std::pair<int, Vector>> proposals;
    for (const KV_Polygon* neighbour : neighbours)
        for (const KV_Edge& edge : neighbour->m_edges) {
            Vector ends[2];
            bool goes[2];
            edge.intersectWithPlane(region.near(neighbour), newNormal, ends, goes);
            for (int end = 0; end < 2; ++end)
                if (goes[end]) proposals.emplace_back(edge.index(end), ends[end]);
            if (goes[0] || goes[1]) stretched.push_back(&edge);
        }
    for (const auto& [vertex, position] : proposals) moved.moveVertex(vertex, position);
    return stretched;
}

void rotateSpace(M_PlanarSpace3d& space, const Matrix& rotation, const Vector& pivot, bool ontoAxis) {
    space.offset = space.project(pivot);
    space.origin = pivot;
    space.transform(rotation);
    if (!ontoAxis) return;
    for (Vector& axis : space.basis.rows) s_snapVector(axis, KV_Mesh::SnapStep, 0.00001);
    space.updateInverse();
}

} // namespace

bool KV_Mesh::checkCoplanarVertices(int vertex, const std::vector<KV_Polygon*>& moved) const {
    Region region(moved);
    return leadAlongOneLine(KV_EdgesAtVertices(*this).at(vertex), region);
}

bool KV_Mesh::movePolygonPlaneWorker(KV_Polygon* polygon, double distance, double step, bool rotate,
                                     Matrix rotation, Vector pivot) {
    m_obstacle = movePlane(polygon, distance, step, rotate, rotation, pivot);
    return m_obstacle == Obstacle::None;
}

KV_Mesh::Obstacle KV_Mesh::movePlane(KV_Polygon* polygon, double distance, double step, bool rotate,
                                     const Matrix& rotation, Vector pivot) {
    for (KV_Polygon& other : m_polygons) {
        other.buildBoundingBox(true);
        other.m_sharedEdgePolygons.clear(); // what stands there may have been deleted since
    }
    const M_Matrix4x3d turn(rotation, pivot - pivot * rotation);
    Vector newNormal = polygon->m_normal * rotation;
    if (newNormal.maxNorm() > 0.9999) {
        s_snapVector(newNormal, SnapStep, 0.00001);
        s_snapVector(pivot, SnapStep, 0.00001);
    }
    newNormal.normalize();

    const KV_EdgesAtVertices edgesAt(*this);
    Region region = findRegion(*this, polygon, edgesAt);
    const std::vector<KV_Polygon*> neighbours = region.neighbours();
    // An exit must stay the same as its partner in the next room.
    const auto isExit = [](const KV_Polygon* other) { return other->isExitPolygon(); };
    if (std::any_of(region.begin(), region.end(), isExit) ||
        std::any_of(neighbours.begin(), neighbours.end(), isExit))
        return Obstacle::Portal;
    if (!canSlide(*this, region, newNormal, edgesAt)) return Obstacle::Corner;
    const std::vector<OwnVertex> ownVertices = findOwnVertices(*this, region, neighbours, newNormal, edgesAt);

    if (rotate && hangsFree(region, ownVertices, turn)) { // it keeps its shape
        for (const OwnVertex& own : ownVertices)
            if (!own.slides[0]) m_vertices[own.vertex].m_local *= turn;
        for (KV_Polygon* member : region) {
            s_reexpress(*member, turn);
            member->triangulize(true);
        }
        setGeometryDirty();
        invalidateMapping();
        return Obstacle::None;
    }

    // From here on a refusal takes everything back.
    MovedGeometry moved(*this, region);
    if (rotate)
        for (KV_Polygon* member : region) member->m_pointOnPlane = pivot;
    std::vector<KV_Edge*> untouched;
    for (KV_Polygon* other : neighbours)
        for (KV_Edge& edge : other->m_edges)
            if (!edge.requestPlaneIntersect(region.near(other), untouched, distance, newNormal, step))
                return Obstacle::ShortEdge;

    const Vector displacement = polygon->m_referenceNormal * distance;
    for (KV_Polygon* member : region) member->m_pointOnPlane += displacement;
    const std::vector<const KV_Edge*> stretched = stretchEdges(neighbours, region, newNormal, moved);
    if (passThrough(*this, stretched, moved, region)) return Obstacle::Polygon;
    if (squeezeEdges(moved, step, edgesAt)) return Obstacle::ShortEdge;

    for (const OwnVertex& own : ownVertices) {
        Vector position = m_vertices[own.vertex].m_local;
        KV_Polygon::projectAlongGeneral(position, own.directionFrom(polygon->m_referenceNormal), newNormal,
                                        polygon->m_pointOnPlane);
        moved.moveVertex(own.vertex, position);
    }
    followSides(*this, findCornersWithinSides(*this, ownVertices, edgesAt, moved), moved);
    const Vector oldNormal = polygon->m_normal;
    for (KV_Polygon* member : region)
        member->m_normal = member->m_normal.dot(oldNormal) < 0 ? -newNormal : newNormal;
    std::map<int, KV_Polygon*> changed; // by their place in the mesh
    for (const auto& [vertex, position] : moved.positionsBefore())
        for (const auto& [edge, place, end] : edgesAt.at(vertex)) changed.emplace(place, edge->getParent());
    if (bendPolygons(changed, moved)) return Obstacle::BentNeighbour;
    if (breakShapes(changed)) return Obstacle::BrokenNeighbour;
    moved.accept();

    for (KV_Polygon* member : region) {
        member->m_worldNormal = member->m_normal * m_worldRotation;
        for (auto& [id, space] : member->m_uvSpaces)
            if (rotate)
                rotateSpace(space, rotation, pivot, newNormal.maxNorm() == 1);
            else
                space.origin += displacement;
    }
    setGeometryDirty();
    transform();
    invalidateMapping();
    for (const auto& [place, other] : changed) other->triangulize(true);
    return Obstacle::None;
}
