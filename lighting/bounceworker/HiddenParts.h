#pragma once

#include "lighting/bounceworker/RayTracer.h"

namespace GI {

// What a crate covers of the floor is dark, but nobody sees it. Makes the texels of all strips as if the
// floor ended there: the filter of the texture would carry the dark outwards, and leave a rim around the
// crate.
void leaveOutHiddenParts(CellSurfaces& surfaces, const RayTracer& tracer);

} // namespace GI
