#pragma once

#include "gi/scene/Image.h"

namespace GI {

// Spreads the light of a finished map over the texels that its surface does not cover, or hardly, as a
// texture shows them at the surface's edges too.
void fillLightmapGutter(ImageF& lightMap, const ImageIntensityF& coverage);

} // namespace GI
