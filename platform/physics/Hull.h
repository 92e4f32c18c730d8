#pragma once

#include "platform/physics/Types.h"

// The planes of the points' convex hull, each once: unit normals that point out, and the offset in w, so that
// dot3(point) + w is the distance in front. Empty when the points lie in one plane.
hkArray<hkVector4> hkComputeConvexHull(const hkArray<hkVector4>& points);
