#pragma once

#include "outside/mathgfx/PlanarSpace3.h"

class KV_Polygon;

// How a texture lies on a polygon, in the space of the polygon's mesh. These answer with the changed mapping.

// The same mapping, held at a point: what turns or stretches it then leaves the texture in place there.
M_PlanarSpace3d KV_anchorTexture(M_PlanarSpace3d space, const M_Vector3d& point);
M_PlanarSpace3d KV_rotateTexture(M_PlanarSpace3d space, double radians);
M_PlanarSpace3d KV_flipTexture(M_PlanarSpace3d space, bool alongU);
// Its u axis runs along a direction afterwards.
M_PlanarSpace3d KV_alignTexture(M_PlanarSpace3d space, const M_Vector3d& direction);
// Keeps a repeat between a centimetre and four kilometres, and says so. With `uniform` nothing changes beyond
// that; else each axis stops there.
M_PlanarSpace3d KV_scaleTexture(M_PlanarSpace3d space, double u, double v, bool uniform);

inline constexpr double KV_SmallestRepeat = 0.01, KV_LargestRepeat = 4000; // metres

// The shown layer's mapping, in the world.
M_PlanarSpace3d KV_getWorldMapping(const KV_Polygon& polygon);
// The mapping for `target` with which the texture of `source` runs on over their common edge, of which two
// points in the world are given: as if both had been one plane and were then folded there.
M_PlanarSpace3d KV_foldTexture(const KV_Polygon& source, const KV_Polygon& target, const M_Vector3d& a,
                               const M_Vector3d& b);
