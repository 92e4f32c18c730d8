#pragma once

#include "render/dxshim/Device.h"

namespace R {

// What the overlay renderers need, whatever was drawn before them: the fixed pipeline, colours as they are
// given, whole surfaces.
void prepareOverlay(D::Device& device);

// Places vertices in viewport units: 0 to 1 across and down, from the top-left corner.
void setViewportTransforms(D::Device& device);

} // namespace R
