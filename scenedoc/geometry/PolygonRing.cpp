/*
 * Builds and edits the outline of a polygon, and finds the polygons that adjoin it. An outline is
 * collected as vertex pointers in m_vertices, until constructEdges turns them into edges that hold
 * mesh indices. Outline and holes follow one another in m_edges, and getLassos tells them apart by
 * breaks in the indices, so code that rewrites the edges must keep each ring together and in
 * order. The vertices belong to the parent mesh. Collecting coplanar neighbours reads the lists
 * made by createSharedEdgeList, which has to run first.
 */
#include "scenedoc/geometry/EdgesAtVertices.h"
#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_set>

namespace {

using Vector = M_Vector3d;

constexpr double SamePlace = 0.000001;

bool turnsBack(const KV_Edge& edge, const KV_Edge& next) {
    return edge.index(1) == next.index(0) && edge.index(0) == next.index(1);
}

// The vertices of a polygon, sorted, each once.
std::vector<int> cornersOf(const KV_Polygon& polygon) {
    std::vector<int> corners;
    for (const KV_Edge& edge : polygon.m_edges) corners.push_back(edge.index(0));
    std::sort(corners.begin(), corners.end());
    corners.erase(std::unique(corners.begin(), corners.end()), corners.end());
    return corners;
}

// Merges edges that run on straight, and removes those that run back, within one closed ring.
void straighten(std::vector<KV_Edge>& ring) {
    // Joins two edges if the corner between them is less than 0.0001 from the line through their
    // outer ends. For (0,0) to (1,0) to (2,0) that distance is 0, and one edge from (0,0) to (2,0)
    // remains.
    const auto merge = [](KV_Edge& edge, const KV_Edge& next) {
        if (edge.index(1) != next.index(0) ||
            pointLineDistance(edge.getLocal(1), edge.getLocal(0), next.getLocal(1)) >= 0.0001)
            return false;
        edge.set(edge.index(0), next.index(1));
        return true;
    };
    std::vector<KV_Edge> kept;
    for (const KV_Edge& edge : ring) {
        if (!kept.empty() && turnsBack(kept.back(), edge))
            kept.pop_back();
        else if (kept.empty() || !merge(kept.back(), edge))
            kept.push_back(edge);
    }
    // The last edge also meets the first. Merging stretches the last over the first, which is then
    // dropped, so the ring begins one edge later. Rings of two edges or fewer are left alone.
    if (kept.size() > 2) {
        const bool back = turnsBack(kept.back(), kept.front());
        if (back) kept.pop_back();
        if (back || merge(kept.back(), kept.front())) kept.erase(kept.begin());
    }
    ring = std::move(kept);
}

} // namespace

KV_Vertex* KV_Polygon::addVertex() {
    KV_Vertex* vertex = m_pParent->addVertex();
    addVertex(vertex);
    return vertex;
}

KV_Vertex* KV_Polygon::addVertex(const Vector& position) {
    KV_Vertex* vertex = m_pParent->addVertex(position);
    addVertex(vertex);
    return vertex;
}

KV_Vertex* KV_Polygon::addVertexCheck(const Vector& position) {
    KV_Vertex* vertex = m_pParent->addVertexCheck(position, SamePlace);
    addVertex(vertex);
    return vertex;
}

void KV_Polygon::addVertex(KV_Vertex* vertex) {
    m_vertices.push_back(vertex);
    ++m_numVertices;
}

bool KV_Polygon::removeVertex() {
    if (m_numVertices <= 0 || m_vertices.empty()) return false;
    m_vertices.pop_back();
    --m_numVertices;
    return true;
}

// The result points into the m_edges vector, so adding another edge can make it invalid. Null
// means that no edge was added.
KV_Edge* KV_Polygon::addEdge(int a, int b, bool marked) {
    if (a == b) return nullptr;
    KV_Edge& edge = m_edges.emplace_back(this, a, b);
    edge.m_bMarked = marked;
    return &edge;
}

KV_Edge* KV_Polygon::addEdge(const Vector& a, const Vector& b) {
    const int from = m_pParent->addVertexCheck(a, SamePlace)->m_index;
    return addEdge(from, m_pParent->addVertexCheck(b, SamePlace)->m_index, false);
}

// Wraps round to close the ring: vertices 3, 5, 8 give 3-5, 5-8, 8-3. Earlier edges are lost even
// if m_vertices is empty, which is why readRing tests for that first.
void KV_Polygon::constructEdges() {
    m_edges.clear();
    for (std::size_t i = 0; i < m_vertices.size(); ++i)
        m_edges.emplace_back(this, m_vertices[i]->m_index, m_vertices[(i + 1) % m_vertices.size()]->m_index);
    m_vertices.clear();
}

void KV_Polygon::insertEdges(std::vector<KV_Edge*>& list) {
    for (KV_Edge& edge : m_edges) list.push_back(&edge);
}

void KV_Polygon::killNullEdges() {
    std::vector<KV_Edge> kept;
    for (const KV_Edge& edge : m_edges) {
        if (edge.index(0) == edge.index(1)) continue;
        if (!kept.empty() && turnsBack(kept.back(), edge))
            kept.pop_back();
        else
            kept.push_back(edge);
    }
    // In 0-1, 1-2, 2-3, 3-1, 1-0 the last edge runs back over the first, so both go and 1-2, 2-3,
    // 3-1 remain. That can bring another such pair together, hence the loop.
    while (kept.size() > 1 && turnsBack(kept.back(), kept.front())) { // the first follows the last
        kept.pop_back();
        kept.erase(kept.begin());
    }
    m_edges = std::move(kept);
    m_numVertices = static_cast<int>(m_edges.size());
}

void KV_Polygon::optimizeRedundantVertices() {
    std::vector<KV_Edge> edges;
    // Each ring is straightened by itself, so an outline is not merged with a hole. The edges are
    // copied because the lassos point into m_edges, which is replaced afterwards.
    for (const std::vector<KV_Edge*>& lasso : getLassos()) {
        std::vector<KV_Edge> ring;
        for (const KV_Edge* edge : lasso) ring.push_back(*edge);
        straighten(ring);
        edges.insert(edges.end(), ring.begin(), ring.end());
    }
    m_edges = std::move(edges);
    m_numVertices = static_cast<int>(m_edges.size());
}

void KV_Polygon::createSharedEdgeList() {
    m_sharedEdgePolygons.clear();
    for (KV_Polygon& other : m_pParent->m_polygons)
        if (&other != this && sharesEdgeSpace(&other)) m_sharedEdgePolygons.push_back(&other);
}

std::vector<std::vector<KV_Edge*>> KV_Polygon::getLassos() {
    std::vector<std::vector<KV_Edge*>> lassos;
    for (KV_Edge& edge : m_edges) {
        // A new ring starts where an edge does not begin at the end of the one before: 0-1, 1-2,
        // 2-0, 4-5, 5-6, 6-4 makes two.
        if (lassos.empty() || lassos.back().back()->index(1) != edge.index(0)) lassos.emplace_back();
        lassos.back().push_back(&edge);
    }
    return lassos;
}

void KV_Polygon::appendWithVertices(std::vector<KV_Edge>& ring, KV_Edge edge, std::vector<double> distances,
                                    double tolerance) const {
    const Vector start = edge.getLocal(0), unit = edge.dir().normalizeSafe();
    std::sort(distances.begin(), distances.end());
    double last = 0;
    for (double at : distances) {
        // With a tolerance of 0.01, distances 0.3, 0.31 and 0.5 give vertices at 0.3 and 0.5, as
        // 0.31 is too close to 0.3. Keeping clear of the far end is up to the caller.
        if (at - last <= 2 * tolerance) continue;
        last = at;
        const int vertex = m_pParent->addVertex(start + unit * at)->m_index;
        ring.emplace_back(edge.getParent(), edge.index(0), vertex);
        edge.index(0) = vertex;
    }
    ring.push_back(edge);
}

void KV_Polygon::createVerticesInTJunctions(double tolerance, bool useBounds) {
    // Corners on straight runs go first. Where another polygon still has a corner, the search
    // below puts a vertex in again.
    optimizeRedundantVertices();

    // The corners of the other polygons, each once.
    std::vector<Vector> corners;
    std::unordered_set<int> known;
    for (const KV_Polygon& other : m_pParent->m_polygons) {
        if (&other == this || (useBounds && !bbIntersect(&other))) continue;
        for (const KV_Edge& edge : other.m_edges)
            if (known.insert(edge.index(0)).second) corners.push_back(edge.getLocal(0));
    }

    std::vector<KV_Edge> ring;
    std::vector<double> places; // along an edge
    for (const KV_Edge& edge : m_edges) {
        const Vector start = edge.getLocal(0), end = edge.getLocal(1), unit = (end - start).normalizeSafe();
        const double length = (end - start).length();
        places.clear();
        for (const Vector& corner : corners) {
            const double at = unit.dot(corner - start);
            // The edge already has vertices at its ends. With a tolerance of 0.01, an edge of
            // length 1 takes places between 0.02 and 0.98.
            if (at > 2 * tolerance && at < length - 2 * tolerance &&
                pointLineDistance(corner, start, end) < tolerance)
                places.push_back(at);
        }
        appendWithVertices(ring, edge, places, tolerance);
    }
    if (ring.size() == m_edges.size()) return;

    m_edges = std::move(ring);
    m_pParent->handleOwnHierarchy();
    m_pParent->invalidateObject(true);
    triangulize(true);
    calculateUVCoordinates();
}

void KV_Polygon::flipVertexOrder() {
    if (!m_vertices.empty()) {
        std::reverse(m_vertices.begin(), m_vertices.end());
        return;
    }
    std::vector<KV_Edge> edges;
    // The order of the edges and the ends of each are both reversed, which keeps the ring
    // connected: 0-1, 1-2, 2-0 becomes 0-2, 2-1, 1-0.
    for (const std::vector<KV_Edge*>& lasso : getLassos()) // the outline stays before its holes
        for (auto edge = lasso.rbegin(); edge != lasso.rend(); ++edge)
            edges.emplace_back(this, (*edge)->index(1), (*edge)->index(0));
    m_edges = std::move(edges);
    for (KV_Triangle& triangle : m_triangles) triangle.flip();
}

void KV_Polygon::flip(bool retriangulate) {
    m_normal = -m_normal;
    m_worldNormal = -m_worldNormal;
    // Pictures stay in their places, and can be read from the new side.
    for (auto& [id, space] : m_uvSpaces) {
        // Changing the sign of two axes keeps the handedness of the basis while its third axis
        // turns with the normal. The inverse has to follow these changes.
        space.basis[0] = -space.basis[0];
        space.basis[2] = -space.basis[2];
        space.offset.x = -space.offset.x;
        space.updateInverse();
    }
    setUVDirty();
    flipVertexOrder(); // the triangles with it
    if (retriangulate) triangulize(true);
}

// Depth first: the neighbours of a polygon that joins the region come before the polygon's further siblings.
void KV_Polygon::createListOfCoplanarNeighbors(std::vector<KV_Polygon*>& region,
                                               const KV_EdgesAtVertices& edgesAt) const {
    // This polygon counts as a member if the caller has put it into the region. Otherwise a
    // neighbour can bring it in like any other.
    std::unordered_set<const KV_Polygon*> members(region.begin(), region.end());
    const auto candidatesOf = [&](const KV_Polygon& polygon) {
        std::vector<KV_Polygon*> candidates;
        for (KV_Polygon* neighbour : polygon.m_sharedEdgePolygons)
            if (areParallel(polygon.m_normal, neighbour->m_normal)) candidates.push_back(neighbour);
        // Keyed by place, a polygon met at several corners is listed once. A common vertex and
        // parallel normals already mean one plane, so no distance is compared.
        std::map<int, KV_Polygon*> touching; // by their place in the mesh
        for (int corner : cornersOf(polygon))
            for (const auto& [edge, place, end] : edgesAt.at(corner)) {
                KV_Polygon* other = edge->getParent();
                if (other != &polygon && !members.count(other) &&
                    areParallel(polygon.m_normal, other->m_normal))
                    touching.emplace(place, other);
            }
        for (const auto& [place, other] : touching) candidates.push_back(other);
        // The open list is taken from its back, so the first candidate has to be put there last.
        std::reverse(candidates.begin(), candidates.end());
        return candidates;
    };
    std::vector<KV_Polygon*> open = candidatesOf(*this);
    while (!open.empty()) {
        KV_Polygon* polygon = open.back();
        open.pop_back();
        if (!members.insert(polygon).second) continue;
        region.push_back(polygon);
        const std::vector<KV_Polygon*> further = candidatesOf(*polygon);
        open.insert(open.end(), further.begin(), further.end());
    }
}

void KV_Polygon::createListOfOnlyOwnVertices(const std::vector<KV_Polygon*>& group,
                                             std::vector<int>& vertices, const KV_EdgesAtVertices& edgesAt) {
    const std::unordered_set<const KV_Polygon*> members(group.begin(), group.end());
    std::unordered_set<int> known(vertices.begin(), vertices.end());
    for (const KV_Polygon* polygon : group)
        for (const KV_Edge& corner : polygon->m_edges) {
            const int vertex = corner.index(0);
            // Rejected vertices are remembered too, so each is judged once, by the normal of the
            // first polygon in the group that has it.
            if (!known.insert(vertex).second) continue;
            const auto uses = edgesAt.at(vertex);
            // An edge in the polygon's plane is at a right angle to the normal, 1.570796327 in
            // radians. An outside edge at 1.52 is 0.05 off and does no harm, while one along the
            // normal rules the vertex out. A vertex shared with outsiders that lie flat is
            // therefore still listed.
            if (std::none_of(uses.begin(), uses.end(), [&](const KV_EdgesAtVertices::Use& use) {
                    return use.end == 0 && !members.count(use.edge->getParent()) &&
                           std::abs(angle(use.edge->dir(), polygon->m_normal, false) - 1.570796327) > 0.1;
                }))
                vertices.push_back(vertex);
        }
}
