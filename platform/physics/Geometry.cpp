/*
 * Tests triangle meshes without changing them: whether the triangles close into one solid, whether
 * a vertex sticks out in front of one of them, and which are too small. Indices are checked before
 * vertices are read, so bad ones are reported or skipped. Normals follow the order of the corners,
 * and the convexity test takes the side they point to as outside; it asks VertexTree instead of
 * holding every vertex against every triangle.
 */
#include "platform/physics/Geometry.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>

namespace {

// Reads without a check, so the triangle's indices must have been tested before.
hkVector4 getCorner(const hkMesh& mesh, int triangle, int corner) {
    const float* v = mesh.vertices + 3 * mesh.indices[3 * triangle + corner];
    return {v[0], v[1], v[2]};
}

hkVector4 getNormal(const hkMesh& mesh, int triangle) { // twice as long as the triangle is large
    const hkVector4 a = getCorner(mesh, triangle, 0);
    return (getCorner(mesh, triangle, 1) - a).cross(getCorner(mesh, triangle, 2) - a);
}

bool hasGoodCorners(const hkMesh& mesh, int triangle) {
    const std::uint16_t* corners = mesh.indices + 3 * triangle;
    return std::max({corners[0], corners[1], corners[2]}) < mesh.vertexCount && corners[0] != corners[1] &&
           corners[1] != corners[2] && corners[2] != corners[0];
}

// Vertices in boxes, and those in larger boxes, so that the one that lies furthest in a direction is found
// without looking at all.
class VertexTree {
public:
    explicit VertexTree(const hkMesh& mesh) : m_mesh(mesh), m_vertices(mesh.vertexCount) {
        std::iota(m_vertices.begin(), m_vertices.end(), 0);
        if (!m_vertices.empty()) build(0, mesh.vertexCount);
    }

    // Whether a vertex for which `counts` lies further in the direction than the limit.
    template <class Counts> bool findBeyond(const hkVector4& direction, float limit, Counts&& counts) const {
        // Nodes lie in the order in which they were built, each before what it contains. Going on
        // by one thus enters a node, and going to next leaves it out with all its contents.
        for (std::size_t i = 0; i < m_nodes.size();) {
            const Node& node = m_nodes[i];
            // How far the box reaches in the direction: on each axis the better of its two ends
            // counts.
            const float furthest = std::max(direction.x * node.box.min.x, direction.x * node.box.max.x) +
                                   std::max(direction.y * node.box.min.y, direction.y * node.box.max.y) +
                                   std::max(direction.z * node.box.min.z, direction.z * node.box.max.z);
            if (!(furthest > limit)) {
                i = node.next;
                continue;
            }
            for (int v = node.first; v < node.last; ++v)
                if (getVertex(m_vertices[v]).dot3(direction) > limit && counts(m_vertices[v])) return true;
            ++i;
        }
        return false;
    }

    float getSize() const {
        return m_nodes.empty() ? 0 : (m_nodes.front().box.max - m_nodes.front().box.min).length3();
    }

private:
    struct Node {
        hkAabb box;
        int first = 0, last = 0; // of the vertices; none unless it is a leaf
        std::size_t next = 0;    // past all that is inside
    };
    static constexpr int LeafSize = 8;

    hkVector4 getVertex(int index) const {
        const float* v = m_mesh.vertices + 3 * index;
        return {v[0], v[1], v[2]};
    }

    // Needs at least one vertex. 20 are split into 10 and 10 and then into leaves of 5, which
    // makes 7 nodes, and next is 7 for the root.
    void build(int first, int last) {
        const std::size_t index = m_nodes.size();
        // Valid only until a recursive call adds nodes and the vector moves them, so the last line
        // goes by index.
        Node& node = m_nodes.emplace_back();
        node.box = {getVertex(m_vertices[first]), getVertex(m_vertices[first])};
        for (int v = first; v < last; ++v)
            for (int axis = 0; axis < 3; ++axis) {
                const float at = getVertex(m_vertices[v])[axis];
                node.box.min[axis] = std::min(node.box.min[axis], at);
                node.box.max[axis] = std::max(node.box.max[axis], at);
            }
        if (last - first <= LeafSize) {
            node.first = first;
            node.last = last;
        } else {
            const hkVector4 size = node.box.max - node.box.min;
            const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
            const int middle = (first + last) / 2;
            std::nth_element(m_vertices.begin() + first, m_vertices.begin() + middle,
                             m_vertices.begin() + last,
                             [&](int a, int b) { return getVertex(a)[axis] < getVertex(b)[axis]; });
            build(first, middle);
            build(middle, last);
        }
        m_nodes[index].next = m_nodes.size();
    }

    const hkMesh& m_mesh;
    std::vector<int> m_vertices;
    std::vector<Node> m_nodes;
};

} // namespace

unsigned hkTestPolytope(const hkMesh& mesh, float minimumArea) {
    unsigned errors = 0;
    if (mesh.vertexCount < 4) errors |= hkTooFewVertices;

    std::vector<int> uses(mesh.vertexCount);
    // How many triangles run an edge from its first vertex to its second.
    std::unordered_map<std::uint32_t, int> edges;
    // Vertices of one piece lead to the same root.
    std::vector<int> leadsTo(mesh.vertexCount);
    std::iota(leadsTo.begin(), leadsTo.end(), 0);
    // Lets vertices on the way skip a step, which keeps later searches short.
    const auto rootOf = [&](int vertex) {
        while (leadsTo[vertex] != vertex) vertex = leadsTo[vertex] = leadsTo[leadsTo[vertex]];
        return vertex;
    };
    for (int triangle = 0; triangle < mesh.triangleCount; ++triangle) {
        if (!hasGoodCorners(mesh, triangle)) {
            errors |= hkBadTriangles;
            continue;
        }
        const std::uint16_t* corners = mesh.indices + 3 * triangle;
        for (int i = 0; i < 3; ++i) {
            const int from = corners[i], to = corners[(i + 1) % 3];
            ++uses[from];
            // The first vertex fills the upper 16 bits and the second the lower: 2 to 5 is
            // 0x00020005.
            ++edges[static_cast<std::uint32_t>(from) << 16 | to];
            leadsTo[rootOf(from)] = rootOf(to);
        }
    }
    // Where a surface is closed, at least three triangles meet at a vertex; unused ones have 0 and
    // fail too.
    for (int count : uses)
        if (count < 3) errors |= hkLooseVertices;
    for (const auto& [edge, count] : edges) {
        // Swapping the halves turns the edge round. On a closed surface whose triangles all face
        // the same side, each direction occurs once: a tetrahedron has 12 such edges in 6 pairs.
        const auto back = edges.find(edge << 16 | edge >> 16);
        if (count != 1 || back == edges.end()) errors |= hkBadEdges;
    }
    int pieces = 0;
    // Unused vertices are their own roots but no pieces. Without a usable triangle there are 0
    // pieces, which is not connected either.
    for (int vertex = 0; vertex < mesh.vertexCount; ++vertex)
        if (uses[vertex] > 0 && rootOf(vertex) == vertex) ++pieces;
    if (pieces != 1) errors |= hkNotConnected;
    if (!hkFindZeroAreaTriangles(mesh, minimumArea).empty()) errors |= hkZeroAreaTriangles;
    return errors;
}

bool hkTestConvexity(const hkMesh& mesh, float tolerance) {
    constexpr float rounding = 1e-6f; // of the vertices, as scenes of other programs tell them
    const VertexTree vertices(mesh);
    for (int triangle = 0; triangle < mesh.triangleCount; ++triangle) {
        if (!hasGoodCorners(mesh, triangle)) continue;
        hkVector4 normal = getNormal(mesh, triangle);
        const float length = normal.length3();
        if (!(length > 0)) continue; // nothing lies in front of a line
        normal *= 1 / length;
        const std::uint16_t* corners = mesh.indices + 3 * triangle;
        const hkVector4 a = getCorner(mesh, triangle, 0), b = getCorner(mesh, triangle, 1),
                        c = getCorner(mesh, triangle, 2);
        // The thinner the triangle, the more its plane tilts by that.
        const float tilt =
            rounding * std::max({(b - a).length3(), (c - b).length3(), (a - c).length3()}) / length;
        // Longest side 1 and height 0.001 make the normal 0.001 long and the tilt 0.001, so in a
        // mesh of size 2 a vertex may lie 0.002 further out than the tolerance.
        if (vertices.findBeyond(normal, normal.dot3(a) + tolerance + tilt * vertices.getSize(),
                                [&](int v) { return v != corners[0] && v != corners[1] && v != corners[2]; }))
            return false;
    }
    return true;
}

hkArray<int> hkFindZeroAreaTriangles(const hkMesh& mesh, float minimumArea) {
    hkArray<int> found;
    for (int triangle = 0; triangle < mesh.triangleCount; ++triangle) {
        const std::uint16_t* corners = mesh.indices + 3 * triangle;
        // Indices come first, so that bad ones are never read and are listed too. The negation
        // also lists areas that are not numbers. Legs of 3 and 4 give a normal of length 12 and an
        // area of 6.
        if (std::max({corners[0], corners[1], corners[2]}) >= mesh.vertexCount ||
            !(getNormal(mesh, triangle).length3() / 2 >= minimumArea))
            found.push_back(triangle);
    }
    return found;
}
