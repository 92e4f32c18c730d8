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
    constexpr double Same = 1e-6;
    // Where a wall was split with a grid that is turned by a hair, a round cut would cross that of the wall.
    const auto isSplitAskew = [&](const KV_Polygon& polygon) {
        return std::any_of(polygon.m_edges.begin(), polygon.m_edges.end(), [&](const KV_Edge& edge) {
            const M_Vector3d &a = edge.getLocal(0), &b = edge.getLocal(1);
            const double away = std::max(drawn.distance(a), drawn.distance(b));
            const double lean = std::abs(round.signedDistance(a) - round.signedDistance(b));
            return away <= KV_Polygon::s_dSplitTolerance &&
                   std::max(round.distance(a), round.distance(b)) > away + Same && lean > Same &&
                   lean < 0.1 * (b - a).length(); // it runs along the cut, not from it to the next one
        });
    };
    const auto holdsOutline = [&](const M_Plane3d& plane) {
        return std::all_of(outline.begin(), outline.end(), [&](const M_Vector3d& corner) {
            return plane.distance(corner) <= KV_Polygon::s_dSplitTolerance;
        });
    };
    const bool isRound =
        holdsOutline(round) &&
        !(holdsOutline(drawn) && std::any_of(mesh.m_polygons.begin(), mesh.m_polygons.end(), isSplitAskew));
    M_Plane3d plane = isRound ? round : drawn;
    // Walls that were split so near to it are not cut again: it goes where they end.
    double nearest = KV_Polygon::s_dSplitTolerance, way = 0;
    for (const KV_Polygon& polygon : mesh.m_polygons)
        for (const KV_Edge& edge : polygon.m_edges) {
            const double a = plane.signedDistance(edge.getLocal(0)),
                         b = plane.signedDistance(edge.getLocal(1));
            if (std::abs(a - b) > Same || std::abs(a) > nearest) continue;
            nearest = std::abs(a);
            way = a;
        }
    plane.origin += plane.normal * way;
    return plane;
}
