/*
 * Does the geometry of a single polygon and of the spheres drawn around it. The vertices lie in a
 * pool shared by all polygons, and a stored record names only their place there. The sphere is not
 * stored, so it has to be calculated once the vertices are set.
 */
#include "runtime/zonestore/BSPPolygon.h"

X_LevelDBPool<M_Vector3> X_LevelDBBSP_Polygon::sm_vertexPool;

void X_LevelDBBSP_BoundingSphere::unify(const X_LevelDBBSP_BoundingSphere& other) {
    constexpr float None = 1e-4f;
    // A sphere this small counts as none and is simply replaced, which lets a union start from an
    // empty one.
    if (m_radius < None) {
        *this = other;
        return;
    }
    const M_Vector3 way = other.m_center - m_center;
    const float distance = way.length();
    if (distance + other.m_radius <= m_radius) return;
    if (distance + m_radius <= other.m_radius) {
        *this = other;
        return;
    }
    // Spans both from end to end. With radii 1 and 1 at distance 4 the new radius is 3, and the
    // center moves (3 - 1) / 4 = half of the way. Spheres with the same center have returned
    // above, so the distance is not zero here.
    const float radius = (distance + m_radius + other.m_radius) / 2;
    m_center += way * ((radius - m_radius) / distance);
    m_radius = radius;
}

// Around the middle of its vertices.
void X_LevelDBBSP_Polygon::calculateBoundingSphere() {
    const std::vector<M_Vector3> vertices = getVertices();
    M_Vector3 sum;
    for (const M_Vector3& vertex : vertices) sum += vertex;
    // The mean need not be the center of the smallest sphere, but the farthest vertex sets the
    // radius, so all are covered. Without vertices the divisor is zero, hence divideSafe.
    const M_Vector3 center = divideSafe(sum, float(vertices.size()));
    float squared = 0;
    for (const M_Vector3& vertex : vertices) squared = std::max(squared, (vertex - center).lengthSquared());
    m_boundingSphere = {center, std::sqrt(squared)};
}

X_LevelDBBSP_Polygon::PointInsidePolygonResult X_LevelDBBSP_Polygon::isInside(const M_Vector3& point) const {
    constexpr float Tolerance = 0.001f;
    const int count = getVertexCount();
    bool left = false, right = false, onEdge = false;
    for (int i = 0; i < count; ++i) {
        const M_Vector3& from = getVertex(i);
        // Lies in the polygon's plane at right angles to the edge. Its unit length makes the
        // tolerance a true distance, and the point's height above the plane has no effect. The
        // test holds for convex polygons, whichever way round their vertices run.
        const M_Vector3 across = M_Vector3(m_normal ^ (getVertex((i + 1) % count) - from)).normalizeSafe();
        if (across == M_Vector3()) continue; // two vertices in one place
        const float distance = across.dot(point - from);
        if (std::abs(distance) < Tolerance)
            onEdge = true;
        else
            (distance > 0 ? left : right) = true;
    }
    // On the line of an edge but beyond its ends, the point lies on different sides of the others.
    if (left == right) return POINT_OUTSIDE;
    return onEdge ? POINT_ON_EDGE : POINT_INSIDE;
}

R_MemoryFile& operator>>(R_MemoryFile& file, X_LevelDBBSP_Polygon& polygon) {
    int first, count;
    file >> first >> count >> polygon.m_originalPolygonIndex >> polygon.m_meshIndex >> polygon.m_normal >>
        polygon.m_pointOnPlane;
    polygon.m_vertices.set(first, count);
    return file;
}
R_MemoryFile& operator<<(R_MemoryFile& file, const X_LevelDBBSP_Polygon& polygon) {
    return file << polygon.m_vertices.getFirst() << polygon.getVertexCount() << polygon.m_originalPolygonIndex
                << polygon.m_meshIndex << polygon.m_normal << polygon.m_pointOnPlane;
}
