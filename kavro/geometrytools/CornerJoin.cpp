/*
 * Makes polygons that meet use the same vertices, in two passes. KV_shareVertices merges vertices
 * at one place and renumbers the edges; KV_joinCorners then compares corners by number, so copies
 * must have been merged before it runs. It reduces each polygon to rings of vertex numbers, drops
 * straight corners, puts in corners of others that lie on the sides, and writes the rings back as
 * edges. Polygons that cannot be cut into triangles afterwards are deleted, and the rest get new
 * triangles.
 */
#include "kavro/geometrytools/CornerJoin.h"

#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/PointGrid.h"
#include "scenedoc/geometry/Polygon2D.h"

#include <algorithm>
#include <deque>
#include <utility>

namespace {

using Vector = M_Vector3d;

constexpr double Near = KV_SameCorner;

using Ring = std::vector<int>; // the corners of an outline or a hole, by their vertices

// A new ring starts where an edge does not begin at the vertex that ended the one before. Edges
// 0-1, 1-2, 2-0, 5-6, 6-7, 7-5 give {0, 1, 2} and {5, 6, 7}.
std::vector<Ring> ringsOf(const KV_Polygon& polygon) {
    std::vector<Ring> rings;
    const KV_Edge* last = nullptr;
    for (const KV_Edge& edge : polygon.m_edges) {
        if (!last || last->index(1) != edge.index(0)) rings.emplace_back().reserve(polygon.m_edges.size());
        rings.back().push_back(edge.index(0));
        last = &edge;
    }
    return rings;
}

// Sides without length, and those that run back where they came from, go.
void clean(KV_Polygon& polygon) {
    const std::vector<KV_Edge>& edges = polygon.m_edges;
    for (std::size_t i = 0; i < edges.size(); ++i) {
        const KV_Edge &edge = edges[i], &next = edges[i + 1 < edges.size() ? i + 1 : 0];
        // A side a-b followed by b-a begins and ends at the same vertex, which the second test
        // finds.
        if (edge.index(0) == edge.index(1) || edge.index(0) == next.index(1)) return polygon.killNullEdges();
    }
}

// The reverse of ringsOf(): the last corner of a ring is joined to its first, so the rings do not
// repeat a corner to be closed.
void setRings(KV_Polygon& polygon, const std::vector<Ring>& rings) {
    polygon.m_edges.clear();
    for (const Ring& ring : rings)
        for (std::size_t i = 0; i < ring.size(); ++i)
            polygon.addEdge(ring[i], ring[i + 1 < ring.size() ? i + 1 : 0], false);
    polygon.m_numVertices = static_cast<int>(polygon.m_edges.size());
}

} // namespace

std::vector<int> KV_shareVertices(KV_Mesh& mesh) {
    // The grid holds just the new vertices, so nearness is measured to the first one taken at a
    // place and does not pass along a chain. With vertices used in the order 0, 0.0000008 and
    // 0.0000016, the second joins the first, but the third is too far from it and becomes a vertex
    // of its own.
    KV_PointGrid grid(mesh.getCellSize(Near), mesh.m_vertices.size());
    std::vector<int> shared(mesh.m_vertices.size(), -1); // in the new list
    std::deque<KV_Vertex> vertices;
    const auto share = [&](int old) {
        if (shared[old] >= 0) return shared[old];
        Vector position = mesh.m_vertices[old].m_local;
        int found = -1;
        grid.visitNear(position, Near, [&](int near, const Vector&) {
            // Of several near vertices the lowest number wins, whatever order the grid visits them
            // in.
            found = found < 0 ? near : std::min(found, near);
            return false;
        });
        if (found < 0) {
            s_snapVector(position, KV_Mesh::SnapStep, 1e-9); // rounding, no more
            found = static_cast<int>(vertices.size());
            vertices.emplace_back(position).m_index = found;
            grid.add(position, found);
        }
        return shared[old] = found;
    };
    for (KV_Polygon& polygon : mesh.m_polygons) {
        for (KV_Edge& edge : polygon.m_edges) edge.set(share(edge.index(0)), share(edge.index(1)));
        polygon.m_triangles.clear();
    }
    mesh.m_vertices.swap(vertices);
    // Merging can give a side the same vertex at both ends, so cleaning waits until the new
    // numbers and the new list are both in place.
    for (KV_Polygon& polygon : mesh.m_polygons) clean(polygon);
    mesh.setGeometryDirty();
    mesh.transform();
    return shared;
}

namespace {

// Leaves out corners that a side passes straight.
void straighten(const KV_Mesh& mesh, Ring& ring, Ring& kept) {
    const auto at = [&](int vertex) -> const Vector& { return mesh.m_vertices[vertex].m_local; };
    kept.clear();
    for (std::size_t i = 0; i < ring.size(); ++i) {
        // The corner is measured against the last one kept, not against one already dropped. At
        // the end of the ring the next corner is the first one kept, because ring[0] may have
        // gone.
        const int last = kept.empty() ? ring.back() : kept.back();
        const int next = i + 1 < ring.size() ? ring[i + 1] : kept.empty() ? ring[0] : kept[0];
        const Vector &a = at(last), &b = at(next), &corner = at(ring[i]);
        // The product is positive where the path goes on forward, so the tip of a spike stays
        // although it lies on the line. For 0, 1 and 2 along an axis it is 1 and the distance 0,
        // and the middle corner goes.
        const bool passed = (corner - a).dot(b - corner) > 0 && pointLineDistance(corner, a, b) < Near / 10;
        if (!passed) kept.push_back(ring[i]);
    }
    // A ring that would shrink below three corners stays whole; mendShape() decides later whether
    // the polygon can remain.
    if (kept.size() >= 3) ring.swap(kept);
}

// Whether it can be cut into triangles, if need be without corners that lie close together.
bool mendShape(KV_Polygon& polygon) {
    constexpr double Short = 0.0001, Close = 0.00002, Tolerance = 0.00001;
    const auto isFine = [&] {
        return polygon.m_edges.size() >= 3 && !KV_2DPolygon(&polygon, Tolerance).triangulate().empty();
    };
    if (polygon.m_edges.size() < 3) return false;
    // Polygons without short sides that are not linear pass here, which spares them the trial
    // triangulation.
    if (std::none_of(polygon.m_edges.begin(), polygon.m_edges.end(),
                     [&](const KV_Edge& edge) { return edge.dir().length() < Short; }) &&
        !polygon.linear())
        return true;
    if (isFine()) return true;
    std::vector<Ring> rings = ringsOf(polygon);
    for (Ring& ring : rings) {
        const Ring whole = std::exchange(ring, {});
        const auto isClose = [&](int a, int b) {
            return (polygon.getParent()->m_vertices[a].m_local - polygon.getParent()->m_vertices[b].m_local)
                       .length() < Close;
        };
        // The test against the front covers the side that closes the ring, where the last corner
        // may lie close to the first.
        for (const int vertex : whole)
            if (ring.empty() || (!isClose(vertex, ring.back()) && !isClose(vertex, ring.front())))
                ring.push_back(vertex);
    }
    std::erase_if(rings, [](const Ring& ring) { return ring.size() < 3; });
    setRings(polygon, rings);
    // If no ring had three corners left, the polygon now has no edges and isFine() turns it down.
    return isFine();
}

} // namespace

// isCorner is indexed by the mesh's present vertex numbers and needs an entry for each vertex. It
// is a copy, to which the corners found here are added.
std::unordered_set<const KV_Polygon*> KV_joinCorners(KV_Mesh& mesh, std::vector<bool> isCorner) {
    constexpr double Beside =
        5 * Near; // where an outline lost nearly straight corners, its neighbour did not
    std::vector<std::vector<Ring>> rings;
    rings.reserve(mesh.m_polygons.size());
    Ring whole; // lends its memory
    for (KV_Polygon& polygon : mesh.m_polygons)
        for (Ring& ring : rings.emplace_back(ringsOf(polygon))) {
            // A vertex dropped from this ring still counts as a corner if another ring keeps it,
            // and is then put back below because it lies on the side. This is why all rings are
            // straightened before the grid is filled.
            straighten(mesh, ring, whole);
            for (const int vertex : ring) isCorner[vertex] = true;
        }
    KV_PointGrid grid(mesh.getCellSize(Near), mesh.m_vertices.size());
    for (const KV_Vertex& vertex : mesh.m_vertices)
        if (isCorner[vertex.m_index]) grid.add(vertex.m_local, vertex.m_index);

    std::unordered_set<const KV_Polygon*> thin;
    auto ofPolygon = rings.begin();
    std::vector<std::pair<double, int>> passed;
    for (KV_Polygon& polygon : mesh.m_polygons) {
        for (Ring& ring : *ofPolygon) {
            whole.clear();
            for (std::size_t i = 0; i < ring.size(); ++i) {
                const int from = ring[i], to = ring[i + 1 < ring.size() ? i + 1 : 0];
                const Vector start = mesh.m_vertices[from].m_local, end = mesh.m_vertices[to].m_local;
                passed.clear();
                grid.visitAlong(start, end, Beside, [&](int vertex, const Vector& position) {
                    if (vertex != from && vertex != to && (position - start).dot(end - position) > 0 &&
                        pointLineDistance(position, start, end) < Beside)
                        passed.emplace_back((position - start).dot(end - start), vertex);
                    return false;
                });
                // The sort brings the corners into the order in which the side passes them. On a
                // side from 0 to 10, corners at 7 and 3 come with 70 and 30, so 3 goes in before
                // 7.
                std::sort(passed.begin(), passed.end());
                whole.push_back(from);
                for (const auto& [along, vertex] : passed) whole.push_back(vertex);
            }
            ring.swap(whole);
        }
        // The rings run in step with the mesh's polygons, so none may be deleted before this loop
        // is over.
        setRings(polygon, *ofPolygon++);
        clean(polygon);
        if (!mendShape(polygon)) thin.insert(&polygon);
    }
    // The iterator moves on before the polygon it stood at is deleted.
    for (auto polygon = mesh.m_polygons.begin(); polygon != mesh.m_polygons.end();)
        if (KV_Polygon* const each = &*polygon++; thin.count(each)) mesh.deletePolygon(each);
    mesh.triangulizeAll(false);
    // The pointers serve for comparison alone, since their polygons are gone.
    return thin;
}
