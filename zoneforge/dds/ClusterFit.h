#pragma once

#include "zoneforge/dds/ColourPalette.h"

namespace zoneforge {

// Two ends, and how many different places on the line between them the colours took: 2 to 4.
struct LineFit {
    DXTColour first, second;
    int places;
};

// Lays the line through the colours, of which there are at least two, that comes closest to them when each is
// replaced by one of `places` evenly spaced points on it.
LineFit fitLine(const WeightedColours& colours, const DXTColour& weights, int places);

} // namespace zoneforge
