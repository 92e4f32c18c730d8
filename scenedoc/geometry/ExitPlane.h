#pragma once

#include "outside/mathgfx/PlanarSpace3.h"
#include "outside/maths/Plane3.h"

#include <vector>

class KV_Mesh;

// The plane of an exit in the space of its mesh, where the walls around it are cut. One that stands along the
// axes there goes onto round numbers, unless the outline, in the same space, or a split wall stays behind.
M_Plane3d KV_findExitPlane(const KV_Mesh& mesh, const std::vector<M_Vector3d>& outline,
                           const M_PlanarSpace3d& worldSpace);
