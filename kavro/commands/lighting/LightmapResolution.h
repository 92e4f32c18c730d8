#pragma once

#include "outside/mathgfx/Color.h"

class KV_Polygon;

// What becomes of a polygon's lightmap when its resolution changes, until the lighting is calculated anew.
struct KV_NewLightmap {
    enum Kind { Rescaled, SolidColor, None };

    Kind kind = Rescaled; // None for a polygon that has no lightmap
    G_Color color{0, 0, 0};
};

// In texels per metre. A lightmap that other surfaces show too stays as it is for them.
void setLightmapResolution(KV_Polygon& polygon, float resolution, const KV_NewLightmap& lightmap);
