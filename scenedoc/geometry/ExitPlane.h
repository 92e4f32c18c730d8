#pragma once

#include "outside/mathgfx/PlanarSpace3.h"
#include "outside/maths/Plane3.h"
#include "scenedoc/geometry/EdgesAtVertices.h"

#include <optional>
#include <span>
#include <vector>

// Where an exit is cut, and what lies so near to that that it is not cut again.

// The plane of an exit in the space of its mesh, where the walls around it are cut. One that stands along the
// axes there goes onto round numbers, unless the outline, in the same space, stays behind. It goes through a
// corner of the room beside it, which has to stay where it is.
M_Plane3d KV_findExitPlane(const KV_Mesh& mesh, const std::vector<M_Vector3d>& outline,
                           const M_PlanarSpace3d& worldSpace);

// The direction in which a vertex can slide through a plane so that all its polygons stay flat, as one can at
// which a wall was split. None at a corner of the room, or of another exit.
std::optional<M_Vector3d> KV_findWayThrough(const M_Plane3d& plane,
                                            std::span<const KV_EdgesAtVertices::Use> edges);
