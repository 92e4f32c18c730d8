#pragma once

#include "outside/mathgfx/Image.h"

#include <vector>

namespace zoneforge {

// Halves images along the axes on which they lose little, each once along each axis, those that lose least
// first.
void resampleImages(std::vector<G_Image>& images);

} // namespace zoneforge
