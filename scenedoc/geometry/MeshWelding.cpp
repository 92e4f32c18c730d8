/*
 * Merges vertices that lie close together, puts each merged corner where the planes of its faces
 * meet, and splits edges on which a corner of another face lies. createWeldGroups has to run
 * before weldVertices, which uses up the groups, evens out the planes, computes one position per
 * group from them, exchanges the vertices and drops faces that have collapsed. A vertex's index is
 * its place in m_vertices, and edges, triangles and vertex pointers are renumbered together to
 * keep it so.
 */
#include "bedrock/System.h"
#include "scenedoc/geometry/EdgesAtVertices.h"
#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/PointGrid.h"
#include "scenedoc/geometry/Polygon2D.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <span>
#include <utility>

namespace {

using Vector = M_Vector3d;
using Matrix = M_Matrix3d;
using Plane = M_Plane3d;
using Planes = std::vector<Plane>;

constexpr double OnPlane = 0.000001; // but for rounding

double angleBetweenPlanes(const Vector& a, const Vector& b) {
    // The absolute value makes planes that face opposite ways count as parallel. Rounding can push
    // the product just above 1, where acos gives no number.
    return std::acos(std::min(std::abs(a.dot(b)), 1.0));
}

// The step from a point to where three planes meet; false when they come too near to a common line.
bool stepToIntersection(const Vector& from, const Plane& a, const Plane& b, const Plane& c, Vector& step) {
    // Cramer's rule on distances instead of positions. For the planes x = 1, y = 2 and z = 3 seen
    // from the origin the determinant is 1, the signed distances are -1, -2 and -3, and the step
    // is (1, 2, 3).
    const double determinant = Matrix(a.normal, b.normal, c.normal).determinant();
    // Written as a negation so that a determinant that is no number is refused too.
    if (!(std::abs(determinant) > 0.01)) return false;
    step =
        ((b.normal ^ c.normal) * -a.signedDistance(from) + (c.normal ^ a.normal) * -b.signedDistance(from) +
         (a.normal ^ b.normal) * -c.signedDistance(from)) /
        determinant;
    return true;
}

double distanceFrom(const Planes& planes, const Vector& point) { // from the farthest
    // Without planes the result is 0.
    double farthest = 0;
    for (const Plane& plane : planes) farthest = std::max(farthest, plane.distance(point));
    return farthest;
}

// Brings a point onto all planes, if they leave one. It moves by what it is off: a point that lies right
// stays where it is to the last bit.
Vector positionOnPlanes(Vector point, const Planes& planes) {
    if (planes.empty()) return point;
    if (planes.size() == 1) {
        planes[0].projectPoint(point);
        return point;
    }
    if (planes.size() == 2) {
        const Vector &a = planes[0].normal, &b = planes[1].normal;
        // Nearly parallel planes meet far away or not at all, and the division below would blow
        // up.
        if (angleBetweenPlanes(a, b) < KV_Mesh::Parallel) return point;
        const double cosine = a.dot(b), offA = planes[0].signedDistance(point),
                     offB = planes[1].signedDistance(point);
        // The shortest step onto both planes, made of their normals alone, so the point does not
        // slide along the line where they meet. At right angles the cosine is 0 and each normal is
        // simply taken back by its own distance.
        return point - (a * (offA - cosine * offB) + b * (offB - cosine * offA)) / (1 - cosine * cosine);
    }
    // Every three planes that meet well give one candidate, and the steps are averaged: four
    // planes give up to four.
    Vector sum;
    int corners = 0;
    for (std::size_t i = 0; i < planes.size(); ++i)
        for (std::size_t j = i + 1; j < planes.size(); ++j)
            for (std::size_t k = j + 1; k < planes.size(); ++k)
                if (Vector step; stepToIntersection(point, planes[i], planes[j], planes[k], step)) {
                    sum += step;
                    ++corners;
                }
    if (!corners) return point;
    // Of many planes that meet nowhere, this is only where they nearly do. The point may lie better.
    const Vector meeting = point + sum / corners;
    // The farthest plane decides. A meeting point worse than the point we came with is refused,
    // but one within rounding of all planes is accepted even if the point lay a little better.
    if (distanceFrom(planes, meeting) > std::max(distanceFrom(planes, point), OnPlane)) return point;
    // A corner gets round numbers, unless its planes meet beside the grid: one that left them would tear open
    // later.
    Vector snapped = meeting;
    s_snapVector(snapped, KV_Mesh::SnapStep, 0.0001);
    return distanceFrom(planes, snapped) < OnPlane ? snapped : meeting;
}

void sortUnique(std::vector<int>& values) {
    // std::unique removes only neighbours that are equal, so sorting comes first.
    std::sort(values.begin(), values.end());
    values.erase(std::unique(values.begin(), values.end()), values.end());
}

// Which polygons hold a vertex in place: those at its weld group, and those along whose edges it lies.
class Surroundings {
public:
    // Only a reference to the groups is kept, so they have to outlive this object. Edges and
    // places are recorded once, here: later changes to rings or vertices do not show, while
    // changed planes do, as polygons are held by pointer.
    Surroundings(const KV_Mesh& mesh, const std::vector<std::vector<int>>& weldGroups, double tolerance)
        : m_weldGroups(weldGroups), m_edgesAt(mesh) {
        // Groups are stored at one of their vertices; this is the way back from each member. -1
        // means in no group.
        std::vector<int> groupOf(mesh.m_vertices.size(), -1);
        for (std::size_t group = 0; group < weldGroups.size(); ++group)
            for (int vertex : weldGroups[group]) groupOf[vertex] = static_cast<int>(group);

        KV_PointGrid vertices(mesh.getCellSize(tolerance), mesh.m_vertices.size());
        for (const KV_Vertex& vertex : mesh.m_vertices) vertices.add(vertex.m_local, vertex.m_index);
        for (const KV_Polygon& polygon : mesh.m_polygons) {
            // The polygon numbers of m_edgesAt are looked up in the same list, so both have to
            // count in the order of the mesh.
            const int place = static_cast<int>(m_polygons.size());
            m_polygons.push_back(const_cast<KV_Polygon*>(&polygon));
            for (const KV_Edge& edge : polygon.m_edges) {
                const Vector start = edge.getLocal(0), end = edge.getLocal(1);
                const double length = (end - start).length();
                vertices.visitAlong(start, end, tolerance, [&](int vertex, const Vector& position) {
                    if (touches(edge, vertex, groupOf)) return false;
                    // For an edge without length this is 0 / 0, which fails both comparisons
                    // below, so such an edge holds nothing.
                    const double along = (position - start).dot(end - start) / length;
                    const double distance = pointLineDistance(position, start, end);
                    if (distance < tolerance && along >= 0 && along <= length)
                        m_onEdges.push_back({vertex, place, edge.index(0), edge.index(1), distance});
                    return false;
                });
            }
        }
        // onEdges() searches by halves and needs the entries of a vertex side by side.
        std::stable_sort(m_onEdges.begin(), m_onEdges.end(),
                         [](const OnEdge& a, const OnEdge& b) { return a.vertex < b.vertex; });
    }

    std::vector<KV_Polygon*> all(int vertex) const {
        std::vector<int> places;
        // Only the vertex under which a group is stored finds corners here; for the other members
        // the list is empty.
        for (int other : m_weldGroups[vertex])
            for (const auto& [edge, polygon, end] : m_edgesAt.at(other))
                if (end == 0) places.push_back(polygon);
        sortUnique(places);
        // Added after the sorting, so a polygon can appear twice. of() drops it for its direction,
        // and bringOntoGrid() sorts again.
        for (const OnEdge& at : onEdges(vertex)) places.push_back(at.polygon);
        std::vector<KV_Polygon*> polygons;
        for (int place : places) polygons.push_back(m_polygons[place]);
        return polygons;
    }

    // One of several that lie in nearly the same plane is enough.
    std::vector<KV_Polygon*> of(int vertex) const {
        for (const auto& [number, polygon, start, end, distance] : onEdges(vertex))
            Sys->verbose("Vertex %d on edge %d, %d, ds = %.8lf\n", number, start, end, distance);
        std::vector<KV_Polygon*> polygons;
        for (KV_Polygon* polygon : all(vertex))
            if (std::none_of(polygons.begin(), polygons.end(), [&](const KV_Polygon* kept) {
                    // Planes that differ by less would meet in badly defined points. The first one
                    // found stays, and one facing the other way counts as the same.
                    return angleBetweenPlanes(kept->m_normal, polygon->m_normal) < KV_Mesh::SameDirection;
                }))
                polygons.push_back(polygon);
        return polygons;
    }

private:
    struct OnEdge {
        int vertex, polygon, start, end;
        double distance;
    };
    std::span<const OnEdge> onEdges(int vertex) const {
        const auto [first, last] =
            std::ranges::equal_range(m_onEdges, vertex, {}, [](const OnEdge& at) { return at.vertex; });
        return {first, last};
    }
    static bool touches(const KV_Edge& edge, int vertex, const std::vector<int>& groupOf) {
        // An edge that ends at the vertex or in its group already holds it as a corner. The test
        // for -1 keeps vertices without a group from passing as one group.
        for (int end : edge.m_index)
            if (end == vertex || (groupOf[vertex] >= 0 && groupOf[end] == groupOf[vertex])) return true;
        return false;
    }

    // Belongs to the caller.
    const std::vector<std::vector<int>>& m_weldGroups;
    KV_EdgesAtVertices m_edgesAt;
    // In the order of the mesh; a place is an index into this.
    std::vector<KV_Polygon*> m_polygons;
    std::vector<OnEdge> m_onEdges; // by vertex
};

Vector middleOf(const KV_Mesh& mesh, const std::vector<int>& group) {
    // The group must not be empty. Averaging offsets instead of positions gives the very same
    // point back when all members coincide.
    const Vector first = mesh.m_vertices[group.front()].m_local;
    Vector offsets;
    for (int vertex : group) offsets += mesh.m_vertices[vertex].m_local - first;
    return first + offsets / static_cast<double>(group.size());
}

// On an axis a plane goes onto the grid, where its corners will go; its point stays among the polygons.
// Planes that run close to each other have corners in common there: they go the same way, or stay.
void bringOntoGrid(Planes& planes, const KV_Mesh::PolygonPlanes& planeOf, const Surroundings& surroundings,
                   const std::vector<std::vector<int>>& weldGroups) {
    constexpr double Rounding = 0.00001;
    // How far each plane would move. Only an exact 1 or -1 in the normal gives a way, and only
    // along that axis: a normal of (0, 0, 1) can move in z, a slanted plane not at all.
    std::vector<Vector> ways;
    for (const Plane& plane : planes) {
        Vector snapped = plane.origin, &way = ways.emplace_back();
        s_snapVector(snapped, KV_Mesh::SnapStep, 0.001);
        for (int axis = 0; axis < 3; ++axis)
            if (std::abs(plane.normal[axis]) == 1) way[axis] = snapped[axis] - plane.origin[axis];
    }
    const auto goes = [&](int plane) { return ways[plane].length() > Rounding; };

    // Gathered for the whole mesh before any way is given up, since one plane can be close to
    // several others.
    std::set<std::pair<int, int>> close; // the first one goes
    for (std::size_t vertex = 0; vertex < weldGroups.size(); ++vertex) {
        if (weldGroups[vertex].empty()) continue;
        std::vector<int> here;
        for (KV_Polygon* polygon : surroundings.all(static_cast<int>(vertex)))
            here.push_back(planeOf.at(polygon).first);
        sortUnique(here);
        for (const int one : here)
            for (const int other : here)
                if (one != other && goes(one) &&
                    angleBetweenPlanes(planes[one].normal, planes[other].normal) < KV_Mesh::SameDirection)
                    close.emplace(one, other);
    }
    // A way given up can part a plane from another that it went along with, so the pairs are gone
    // through again. Every change sets at least one way that was not zero to zero, so this ends.
    for (bool changed = true; std::exchange(changed, false);)
        for (const auto& [one, other] : close) {
            const Vector apart = planes[one].origin + ways[one] - planes[other].origin - ways[other];
            // Different ways are fine if both planes end up as one. Planes at z = 63.9996 and z =
            // 64.0003 that snap to 64 go 0.0004 up and 0.0003 down, and nothing is left between
            // them.
            const bool becomeOne =
                planes[other].normal.maxNorm() == 1 && std::abs(apart.dot(planes[one].normal)) < Rounding;
            if (becomeOne || (ways[one] - ways[other]).length() < Rounding) continue;
            ways[one] = ways[other] = {};
            changed = true;
        }
    for (std::size_t i = 0; i < planes.size(); ++i) planes[i].origin += ways[i];
}

// Where walls stand at a few degrees to each other, what their planes are off by is many times that along
// them: such a corner stays where it is, or it would leave its other neighbours.
Vector weldedPosition(const Vector& middle, const std::vector<KV_Polygon*>& polygons, double tolerance) {
    // Two walls at 2 degrees, one of them off by 0.001, cross about 0.029 from where they should,
    // as 0.001 / sin(2°) shows. With a tolerance of 0.001 the limit is 0.01, so that corner stays
    // at its middle.
    constexpr double Farthest = 10; // in tolerances
    Planes planes;
    for (const KV_Polygon* polygon : polygons) planes.push_back(polygon->getPlane());
    const Vector position = positionOnPlanes(middle, planes);
    return (position - middle).length() > Farthest * tolerance ? middle : position;
}

// Visits each stored reference to a vertex, so a shared one comes up many times. The function may
// change the index it gets.
template <class Function> void forEachVertexIndex(KV_Mesh& mesh, Function&& function) {
    for (KV_Polygon& polygon : mesh.m_polygons) {
        for (KV_Edge& edge : polygon.m_edges)
            for (int& index : edge.m_index) function(index);
        for (KV_Triangle& triangle : polygon.m_triangles)
            for (KV_Triangle::Corner& corner : triangle.m_corners) function(corner.vertex);
        // The pointer is read through its old vertex and then set into the current m_vertices, so
        // old vertices must still be alive and new ones already in place.
        for (KV_Vertex*& vertex : polygon.m_vertices) {
            int index = vertex->m_index;
            function(index);
            vertex = &mesh.m_vertices[index];
        }
    }
}

// Every index still in use needs an entry in newIndices that is not negative.
void replaceVertices(KV_Mesh& mesh, const std::vector<int>& newIndices, std::deque<KV_Vertex> vertices) {
    int count = 0;
    for (KV_Vertex& vertex : vertices) vertex.m_index = count++;
    mesh.m_vertices.swap(vertices); // the old ones live until nothing points to them any more
    forEachVertexIndex(mesh, [&](int& index) { index = newIndices[index]; });
}

bool crossesItself(KV_Polygon& polygon) {
    constexpr double Tolerance = 0.00001;
    // The pieces no longer fit an outline whose corners have moved.
    polygon.m_ngons.clear(); // pieces of the shape that it had
    KV_2DPolygon flat(&polygon, Tolerance);
    // A ring that has turned over or cannot be cut into triangles counts as crossed. One that lies
    // on a line has no triangles anyway, and weldVertices removes it later.
    return !flat.isClockwise() || (!polygon.linear() && flat.triangulate().empty());
}

// Where two corners of an outline lie close together, or a corner and a side, one can move past the other.
// Such corners go back to where they were.
void restoreOutlines(KV_Mesh& mesh, const std::vector<Vector>& before) {
    // Corners are shared, so putting one back can spoil a neighbour that was in order; the
    // polygons are gone through until a pass changes nothing. The positions in before are numbered
    // like the new vertices.
    for (bool changed = true; std::exchange(changed, false);)
        for (KV_Polygon& polygon : mesh.m_polygons) {
            const auto hasMoved = [&](const KV_Edge& edge) { // what is no number never has
                return (edge.getLocal(0) - before[edge.index(0)]).lengthSquared() > 0;
            };
            if (std::none_of(polygon.m_edges.begin(), polygon.m_edges.end(), hasMoved) ||
                !crossesItself(polygon))
                continue;
            for (const KV_Edge& edge : polygon.m_edges)
                mesh.m_vertices[edge.index(0)] = before[edge.index(0)];
            changed = true;
        }
}

} // namespace

// Weld groups

void KV_Mesh::temporaryCreateWeldGroupsAndWeldVertices(double groupTolerance, double weldTolerance,
                                                       CString& report) {
    // weldVertices uses the groups up, so they are made anew for every weld.
    createWeldGroups(groupTolerance);
    weldVertices(weldTolerance, report);
}

// Groups grow by chains: with a tolerance of 0.01, vertices at 0, 0.008 and 0.016 become one group
// although its ends are farther apart than that. The group is stored at its first vertex, and the
// entries of the others stay empty.
void KV_Mesh::createWeldGroups(double tolerance) {
    KV_PointGrid loose(8 * tolerance, m_vertices.size());
    for (const KV_Vertex& vertex : m_vertices) loose.add(vertex.m_local, vertex.m_index);

    // What is near to a vertex of a group belongs to the group as well.
    m_weldGroups.assign(m_vertices.size(), {});
    std::vector<bool> grouped(m_vertices.size());
    // Shared by all meshes and used for the message only.
    static std::size_t largest = 0;
    for (const KV_Vertex& vertex : m_vertices) {
        if (grouped[vertex.m_index]) continue;
        std::vector<int>& group = m_weldGroups[vertex.m_index];
        const auto take = [&](const KV_Vertex& from) {
            loose.visitNear(from.m_local, tolerance, [&](int near, const Vector&) {
                group.push_back(near);
                grouped[near] = true;
                return true;
            });
        };
        take(vertex);
        // The group grows while it is walked, hence the index instead of an iterator. It ends
        // because the grid does not offer again what has been taken.
        for (std::size_t i = 0; i < group.size(); ++i)
            if (group[i] != vertex.m_index) take(m_vertices[group[i]]);
        std::sort(group.begin(), group.end());
        if (group.size() > largest) {
            largest = group.size();
            Sys->verbose("Max weld group size %d\n", static_cast<int>(largest));
        }
    }
}

// Builds the surroundings of the whole mesh for a single vertex. Without groups that fit the
// vertices only polygons with an edge passing the vertex are found, not those that have it as a
// corner.
std::vector<KV_Polygon*> KV_Mesh::getNearbyPolygons(const KV_Vertex& vertex, double tolerance) const {
    if (m_weldGroups.size() == m_vertices.size())
        return Surroundings(*this, m_weldGroups, tolerance).of(vertex.m_index);
    return Surroundings(*this, std::vector<std::vector<int>>(m_vertices.size()), tolerance)
        .of(vertex.m_index);
}

// The position that welding would give this vertex from the present planes, without changing the
// mesh. The result is zero without groups, without polygons, or for a vertex that is not the one
// its group is stored at.
Vector KV_Mesh::calculateVertexPosition(const KV_Vertex& vertex, double tolerance) const {
    if (m_weldGroups.size() != m_vertices.size()) return {};
    const std::vector<int>& group = m_weldGroups[vertex.m_index];
    const std::vector<KV_Polygon*> polygons = getNearbyPolygons(vertex, tolerance);
    if (group.empty() || polygons.empty()) return {};
    return weldedPosition(middleOf(*this, group), polygons, tolerance);
}

// Welding

void KV_Mesh::weldVertices(double tolerance, CString& report) {
    // Taken out of the mesh at once, since their indices mean nothing after the weld.
    const auto groups = std::move(m_weldGroups);
    m_weldGroups.clear();
    // Fewer than four corners cannot enclose a volume. The report is left untouched in that case.
    if (groups.size() != m_vertices.size() ||
        std::count_if(groups.begin(), groups.end(), [](const auto& group) { return !group.empty(); }) < 4)
        return;

    // Planes that are one but for rounding become one. Textures stay where they are on them.
    PlaneGroups planeGroups;
    PolygonPlanes polygonPlanes;
    std::vector<Plane> finals;
    s_matchPlanes(this, tolerance, planeGroups, polygonPlanes);
    s_createFinalPlanes(planeGroups, finals);
    const Surroundings surroundings(*this, groups, tolerance);
    // This has to come before the polygons get their planes, as the corners are computed from
    // those.
    bringOntoGrid(finals, polygonPlanes, surroundings, groups);
    for (KV_Polygon& polygon : m_polygons) {
        const auto& [group, against] = polygonPlanes.at(&polygon);
        // A group holds planes facing both ways; those that face against it get the normal
        // reversed.
        polygon.adjustPlane(against ? -finals[group].normal : finals[group].normal, finals[group].origin);
        for (auto& [id, space] : polygon.m_uvSpaces) {
            // The offset is taken before the origin moves, or it would be measured from the new
            // origin and the texture would shift.
            space.offset = space.project(polygon.m_pointOnPlane);
            space.origin = polygon.m_pointOnPlane;
        }
        polygon.setUVDirty();
    }

    // Each group becomes one vertex, where its planes meet.
    const int before = static_cast<int>(m_vertices.size());
    // From old vertex to new one. If 0 and 3 form a group and 1 and 2 stand alone, this becomes 0,
    // 1, 2, 0.
    std::vector<int> newIndices(m_vertices.size(), -1);
    std::deque<KV_Vertex> welded;
    std::vector<Vector> middles; // where they were
    for (const KV_Vertex& vertex : m_vertices) {
        const std::vector<int>& group = groups[vertex.m_index];
        if (group.empty()) continue;
        const std::vector<KV_Polygon*> polygons = surroundings.of(vertex.m_index);
        if (polygons.empty()) continue;
        for (int member : group) newIndices[member] = static_cast<int>(welded.size());
        // Kept in step with welded, so a new index finds the place to go back to.
        middles.push_back(middleOf(*this, group));
        welded.emplace_back(weldedPosition(middles.back(), polygons, tolerance));
    }
    // Gives every reference without a new vertex one, so no -1 is left when the indices are
    // replaced.
    forEachVertexIndex(*this, [&](int& index) { // what a broken ring leaves over stays as it is
        if (newIndices[index] >= 0) return;
        newIndices[index] = static_cast<int>(welded.size());
        middles.push_back(m_vertices[index].m_local);
        welded.push_back(m_vertices[index]);
    });
    replaceVertices(*this, newIndices, std::move(welded));
    restoreOutlines(*this, middles);

    int killed = 0;
    for (auto polygon = m_polygons.begin(); polygon != m_polygons.end();) {
        const std::size_t edges = polygon->m_edges.size();
        // Corners merged into one leave edges without length. A square that loses one corner goes
        // on as a triangle and is triangulated again; a triangle that loses one has two edges left
        // and is erased.
        polygon->killNullEdges();
        if (polygon->m_edges.size() < 3 || polygon->linear()) {
            polygon = erase(polygon);
            ++killed;
        } else {
            if (polygon->m_edges.size() != edges) polygon->triangulize(true);
            polygon->calculateUVCoordinates();
            ++polygon;
        }
    }
    setGeometryDirty();
    handleOwnHierarchy();
    // Comes last, as the erased polygons may have left vertices that nothing uses.
    removeUnusedVertices();
    report.Format("Mesh fix (%s); %d original verts, %d now, killed %d polys", getName().GetString(), before,
                  static_cast<int>(m_vertices.size()), killed);
}

void KV_Mesh::removeUnusedVertices() {
    // Filled in two passes: 0 first only marks a vertex as used, then it gets its real number. Of
    // five vertices with 1 and 3 unused this becomes 0, -1, 1, -1, 2.
    std::vector<int> newIndices(m_vertices.size(), -1);
    forEachVertexIndex(*this, [&](int& index) { newIndices[index] = 0; });
    std::deque<KV_Vertex> used;
    for (const KV_Vertex& vertex : m_vertices) {
        if (newIndices[vertex.m_index] < 0) continue;
        newIndices[vertex.m_index] = static_cast<int>(used.size());
        used.push_back(vertex);
    }
    if (used.size() != m_vertices.size()) replaceVertices(*this, newIndices, std::move(used));
}

// Brings each vertex onto the planes of its own polygons and merges none, so indices and rings
// stay as they are. A vertex without polygons has no planes and does not move.
void KV_Mesh::reworkVerticesWithoutWelding() {
    const KV_EdgesAtVertices edgesAt(*this);
    for (KV_Vertex& vertex : m_vertices) {
        Planes planes;
        for (const auto& [edge, place, end] : edgesAt.at(vertex.m_index)) {
            if (end != 0) continue;
            const Plane plane = edge->getParent()->getPlane();
            // Matching planes count once, so a corner between two coplanar faces is not pulled by
            // nearly equal planes.
            if (std::none_of(planes.begin(), planes.end(), [&](const Plane& kept) {
                    return s_planesMatch(kept, plane, SameDirection, 0.0005);
                }))
                planes.push_back(plane);
        }
        vertex.m_local = positionOnPlanes(vertex.m_local, planes);
    }
    setGeometryDirty();
    transform();
}

// T-junctions

void KV_Mesh::createVerticesInTJunctions(double tolerance) {
    struct Corner {
        const KV_Polygon* polygon; // null when it has lost the corner
        Vector position;
    };
    // The grid holds numbers into this list. A polygon's first corners stand together in mesh
    // order, and new ones go to the end, so firstCorner stays right for the polygons still to
    // come.
    std::vector<Corner> corners;
    KV_PointGrid grid(getCellSize(tolerance), 4 * m_polygons.size());
    const auto addCorners = [&](const KV_Polygon& polygon) {
        for (const KV_Edge& edge : polygon.m_edges) {
            grid.add(edge.getLocal(0), static_cast<int>(corners.size()));
            corners.push_back({&polygon, edge.getLocal(0)});
        }
    };
    for (KV_Polygon& polygon : m_polygons) {
        // Boxes are needed for all polygons before the first edge is split, as each is compared
        // with others further on.
        polygon.buildBoundingBox(true);
        addCorners(polygon);
    }

    bool changed = false;
    std::size_t firstCorner = 0;
    for (KV_Polygon& polygon : m_polygons) {
        // Taken before the ring is simplified, because it counts the corners recorded above.
        const std::size_t size = polygon.m_edges.size(), end = firstCorner + size;
        polygon.optimizeRedundantVertices();

        std::vector<KV_Edge> ring;
        for (const KV_Edge& edge : polygon.m_edges) {
            const Vector start = edge.getLocal(0), stop = edge.getLocal(1),
                         along = (stop - start).normalizeSafe();
            const double length = (stop - start).length();
            std::vector<double> splits; // as distances from the start
            // A split keeps two tolerances from either end, so a shorter edge has no room for one.
            // With 0.01 an edge of length 1 can be split between 0.02 and 0.98.
            if (length > 4 * tolerance)
                grid.visitAlong(start, stop, tolerance, [&](int number, const Vector& position) {
                    const KV_Polygon* other = corners[number].polygon;
                    const double at = (position - start).dot(along);
                    // A corner shared by several other polygons is met once for each, so the same
                    // distance can be listed more than once.
                    if (other && other != &polygon && at > 2 * tolerance && at < length - 2 * tolerance &&
                        pointLineDistance(position, start, stop) < tolerance && other->bbIntersect(&polygon))
                        splits.push_back(at);
                    return false;
                });
            polygon.appendWithVertices(ring, edge, std::move(splits), tolerance);
        }
        changed = changed || ring.size() != polygon.m_edges.size();
        // Both counts matter: simplifying can take away as many corners as splitting adds, and the
        // total would hide it.
        if (ring.size() != polygon.m_edges.size() || ring.size() != size) {
            polygon.m_edges = std::move(ring);
            // The grid still holds the old corners; without a polygon they are passed over from
            // now on.
            for (std::size_t corner = firstCorner; corner < end; ++corner) corners[corner].polygon = nullptr;
            addCorners(polygon);
        }
        firstCorner = end;
    }
    // Simplifying alone does not count as a change here.
    if (!changed) return;
    handleOwnHierarchy();
    invalidateObject(true);
}
