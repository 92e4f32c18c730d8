#include "scenedoc/geometry/ExitPlane.h"

#include "scenedoc/geometry/Mesh.h"

#include <algorithm>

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
    return fits ? round : drawn;
}
