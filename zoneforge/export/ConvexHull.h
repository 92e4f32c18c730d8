#pragma once

#include "outside/maths/Vector3.h"

#include <vector>

class KV_Polygon;

namespace zoneforge {

M_Vector3 findWorldNormal(const KV_Polygon& polygon);
// Of a polygon's corners in the world, within its plane; no three of them lie on a line.
std::vector<M_Vector3> findConvexHull(const KV_Polygon& polygon);

} // namespace zoneforge
