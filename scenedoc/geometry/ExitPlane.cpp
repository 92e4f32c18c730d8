#include "scenedoc/geometry/ExitPlane.h"

#include "scenedoc/geometry/Mesh.h"

#include <algorithm>
#include <cmath>

M_Plane3d KV_findExitPlane(const KV_Mesh& mesh, const std::vector<M_Vector3d>& outline,
                           const M_PlanarSpace3d& worldSpace) {
    const M_Plane3d drawn(mesh.vectorWorldToObject(M_Vector3d(worldSpace.basis[2]).normalizeSafe()),
                          mesh.worldToObject(worldSpace.origin));
    M_Vector3d normal = drawn.normal, origin = drawn.origin;
    if (normal.maxNorm() > 0.9999) s_snapPlane(normal, origin);
    const M_Plane3d round(normal, origin);
    const bool fits = std::all_of(outline.begin(), outline.end(), [&](const M_Vector3d& corner) {
        return round.distance(corner) <= KV_Polygon::s_dSplitTolerance;
    });
    M_Plane3d plane = fits ? round : drawn;
    // Walls that were split so near to it are not cut again: it goes where they end.
    double nearest = KV_Polygon::s_dSplitTolerance, way = 0;
    for (const KV_Polygon& polygon : mesh.m_polygons)
        for (const KV_Edge& edge : polygon.m_edges) {
            const double a = plane.signedDistance(edge.getLocal(0)),
                         b = plane.signedDistance(edge.getLocal(1));
            if (std::abs(a - b) > 1e-6 || std::abs(a) > nearest) continue;
            nearest = std::abs(a);
            way = a;
        }
    plane.origin += plane.normal * way;
    return plane;
}
