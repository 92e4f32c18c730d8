#pragma once

#include "gi/scene/Image.h"

namespace GI {

// Some texels of a light map are shown on both sides of something thin, such as a wall inside of a room.
// Light must not come through it, so they turn dark with the darker side. Which one that is shows only when
// all light has arrived, and a client has that of one visit to the cell. So it says which texels these are,
// and the server darkens them at the end.

// What stands for such a texel in the coverage map that a client hands back, by the part that it keeps of its
// light where the other side is dark. Those without light of their own have 0 there.
constexpr float sharedCoverage(float kept) { return -kept; }

bool hasShared(const ImageIntensityF& coverage);

// Gives the light map its final look. Texels without coverage get their light from those around them.
void darkenShared(ImageF& lightMap, const ImageIntensityF& coverage, const ImageIntensity32& stripIDs);

} // namespace GI
