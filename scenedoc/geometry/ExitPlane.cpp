/*
 * Chooses the plane along which an exit is cut, and tells which vertices near it may slide instead
 * of holding it in place. The plane is first rounded if it stands along an axis, then pulled onto
 * a nearby edge that cannot give way; KV_findWayThrough decides that from the edges at each of its
 * ends.
 */
#include "scenedoc/geometry/ExitPlane.h"

#include <algorithm>
#include <cmath>

M_Plane3d KV_findExitPlane(const KV_Mesh& mesh, const std::vector<M_Vector3d>& outline,
                           const M_PlanarSpace3d& worldSpace) {
    const M_Plane3d drawn(mesh.vectorWorldToObject(M_Vector3d(worldSpace.basis[2]).normalizeSafe()),
                          mesh.worldToObject(worldSpace.origin));
    M_Vector3d normal = drawn.normal, origin = drawn.origin;
    if (normal.maxNorm() > 0.9999) s_snapPlane(normal, origin);

    const KV_EdgesAtVertices edgesAt(mesh);
    // Looks for the nearest edge parallel to the plane with at least one end that cannot slide,
    // and shifts the plane along its normal onto it. The search starts at the split tolerance, so
    // the plane moves no further than that, and stays put when nothing qualifies.
    const auto goToCorner = [&](M_Plane3d plane) {
        constexpr double Same = 1e-6;
        double nearest = KV_Polygon::s_dSplitTolerance, way = 0;
        for (const KV_Polygon& polygon : mesh.m_polygons)
            for (const KV_Edge& edge : polygon.m_edges) {
                const double a = plane.signedDistance(edge.getLocal(0)),
                             b = plane.signedDistance(edge.getLocal(1));
                if (std::abs(a - b) > Same || std::abs(a) > nearest ||
                    (KV_findWayThrough(plane, edgesAt.at(edge.index(0))) &&
                     KV_findWayThrough(plane, edgesAt.at(edge.index(1)))))
                    continue;
                nearest = std::abs(a);
                way = a;
            }
        plane.origin += plane.normal * way;
        return plane;
    };
    const M_Plane3d round = goToCorner({normal, origin});
    const bool holdsOutline = std::all_of(outline.begin(), outline.end(), [&](const M_Vector3d& corner) {
        return round.distance(corner) <= KV_Polygon::s_dSplitTolerance;
    });
    // Falls back to the plane as drawn, not rounded, when rounding left a corner of the outline
    // too far behind.
    return holdsOutline ? round : goToCorner(drawn);
}

std::optional<M_Vector3d> KV_findWayThrough(const M_Plane3d& plane,
                                            std::span<const KV_EdgesAtVertices::Use> edges) {
    constexpr double Steep = 0.1, Flat = 0.0001;
    double steepest = Steep;
    std::optional<M_Vector3d> way;
    for (const auto& [edge, place, end] : edges) {
        const M_Vector3d along = edge->dir().normalizeSafe();
        const double steep = std::abs(along.dot(plane.normal));
        // A strip between two cuts would lose its width.
        if (edge->getParent()->isExitPolygon() ||
            (steep > Steep && plane.distance(edge->getLocal(1 - end)) <= KV_Polygon::s_dSplitTolerance))
            return {};
        // Keeps the steepest edge as the way; edges that run nearly within the plane cannot carry
        // a vertex through it.
        if (steep <= steepest) continue;
        steepest = steep;
        way = along;
    }
    // The way must lie in the plane of every polygon here. Sliding along z suits a wall with
    // normal x, where the product is 0, but a floor with normal z gives 1 and makes this a corner.
    if (way && std::any_of(edges.begin(), edges.end(), [&](const KV_EdgesAtVertices::Use& use) {
            return std::abs(use.edge->getParent()->m_normal.dot(*way)) > Flat;
        }))
        return {};
    return way;
}
