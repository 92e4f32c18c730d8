/*
 * Takes a mesh's vertices and planes over into another space when constructed. The corners come
 * first, since each wall's plane is centred on the corners that its sides index. The sides of all
 * walls share one row, in which a wall knows its start and count.
 */
#include "kavro/geometrytools/MeshShape.h"

#include "scenedoc/geometry/Mesh.h"

using Vector = M_Vector3d;

// Cross products of the axes keep a normal across its face even when the axes are skewed; for a
// plain rotation they give back the axes themselves.
M_Plane3d KV_MeshShape::s_move(const M_Plane3d& plane, const M_Matrix4x3d& map) {
    const M_Matrix3d& m = map.rotation; // its axes may be a little off a right angle
    return {plane.normal * M_Matrix3d(m[1] ^ m[2], m[2] ^ m[0], m[0] ^ m[1]), plane.origin * map};
}

KV_MeshShape::KV_MeshShape(const KV_Mesh& mesh, const M_Matrix4x3d& toSpace)
    : mesh(mesh), toSpace(toSpace), m_moves(toSpace != M_Matrix4x3d()) {
    corners.reserve(mesh.m_vertices.size());
    for (const KV_Vertex& vertex : mesh.m_vertices)
        corners.push_back(m_moves ? vertex.m_local * toSpace : vertex.m_local);
    walls.reserve(static_cast<std::size_t>(mesh.m_polygons.size()));
    m_sides.reserve(4 * walls.capacity());
    for (const KV_Polygon& polygon : mesh.m_polygons) addWall(polygon);
}

void KV_MeshShape::addWall(const KV_Polygon& polygon) {
    const std::size_t first = m_sides.size();
    for (const KV_Edge& edge : polygon.m_edges) m_sides.push_back({edge.index(0), edge.index(1)});
    Wall& wall = walls.emplace_back(Wall{&polygon, polygon.getPlane(), first, m_sides.size() - first});
    M_Plane3d& plane = wall.plane;
    if (m_moves) plane = s_move(plane, toSpace);
    if (wall.sideCount == 0) return;
    // What brings planes onto the grid leaves them up to a hundredth of a millimetre beside their corners.
    double beside = 0;
    // The mean offset of the corners: 0, 0, 0.004 and 0.004 move the origin by 0.002 along the
    // normal.
    for (const Side& side : sidesOf(wall)) beside += plane.normal.dot(corners[side[0]] - plane.origin);
    plane.origin += plane.normal * (beside / static_cast<double>(wall.sideCount));
}
