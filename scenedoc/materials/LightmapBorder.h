#pragma once

#include <algorithm>

// How much of a lightmap with so many texels lies beside its surface, on either side: there is only what
// smooths the light at the edges. A surface that has grown since it was lit stretches what it has.
inline float KV_getLightmapBorder(int texels) { return std::min(1.5f / static_cast<float>(texels), 0.5f); }
