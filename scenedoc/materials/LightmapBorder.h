#pragma once

#include <algorithm>

// Where a surface takes its light from, along one side of a lightmap with so many texels. The outer ones lie
// beside the surface: there is only what smooths the light at its edges. One that has grown since it was lit
// stretches what it has.
inline float KV_keepInLightmap(float at, int texels) {
    const float border = std::min(1.5f / static_cast<float>(texels), 0.5f);
    return std::clamp(at, border, 1 - border);
}
