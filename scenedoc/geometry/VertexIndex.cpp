/*
 * Finds near vertices through a grid that catches up with the mesh's vertex list at each look-up,
 * so that vertices added in between are found too.
 */
#include "scenedoc/geometry/VertexIndex.h"

#include "scenedoc/geometry/Mesh.h"

#include <utility>

KV_VertexIndex::KV_VertexIndex(KV_Mesh& mesh)
    : m_mesh(mesh), m_pOuter(std::exchange(mesh.m_pVertexIndex, this)) {}

// Puts the outer index back, so nested ones must end in the reverse order of their creation.
KV_VertexIndex::~KV_VertexIndex() { m_mesh.m_pVertexIndex = m_pOuter; }

int KV_VertexIndex::find(const M_Vector3d& position, double tolerance) {
    const auto& vertices = m_mesh.m_vertices;
    // A grid that has become too small is replaced by one for twice the vertices, and m_known = 0
    // enters them all again.
    if (vertices.size() > m_capacity) {
        m_capacity = 2 * vertices.size();
        m_grid = KV_PointGrid(Reach, m_capacity);
        m_known = 0;
    }
    for (; m_known < vertices.size(); ++m_known)
        m_grid.add(vertices[m_known].m_local, static_cast<int>(m_known));

    int first = -1;
    m_grid.visitNear(position, tolerance, [&](int vertex, const M_Vector3d&) {
        if (first < 0 || vertex < first) first = vertex;
        return false;
    });
    return first;
}
