/*
 * Keeps the triangles in one vector; resizing preserves the leading ones and zeroes new ones,
 * whatever the format or kept count.
 */
#include "outside/enginecore/geometry/TriangleBuffer.h"

void P_TriangleBuffer::alloc(unsigned count, const P_VertexFormat&) { m_triangles.resize(count); }
void P_TriangleBuffer::realloc(unsigned count, const P_VertexFormat&, unsigned) { m_triangles.resize(count); }
void P_TriangleBuffer::dealloc() { m_triangles.clear(); }
void P_TriangleBuffer::copy(const P_Buffer& other, unsigned) {
    m_triangles = static_cast<const P_TriangleBuffer&>(other).m_triangles;
}
