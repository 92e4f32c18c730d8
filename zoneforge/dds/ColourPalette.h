#pragma once

#include "zoneforge/dds/ColourFit.h"

namespace zoneforge {

// The different colours of a block, each channel times its weight: there the distance between two colours is
// the error that is seen.
struct WeightedColours {
    int count = 0;
    alignas(16) double value[3][16] = {};
    alignas(16) double share[16] = {}; // of the samples

    DXTColour at(int i) const { return {value[0][i], value[1][i], value[2][i]}; }
};

// How a channel is stored in an end of a block. 8-bit values stand for what a reader makes of them.
struct ChannelGrid {
    int bits;

    int step() const { return 1 << (8 - bits); }
    int expand(int stored) const { return stored + (stored >> bits); }
};

// The colour of a palette of that size at an index, from the ends.
inline int paletteEntry(int first, int second, int index, int size) {
    if (index < 2) return index == 0 ? first : second;
    if (size == 3) return (first + second) / 2;
    return index == 2 ? (2 * first + second + 1) / 3 : (first + 2 * second + 1) / 3;
}

// An end of a block from its bits. A green with as few bits as red is there to stay grey, and follows it.
inline std::uint16_t packEnd(int red, int green, int blue, const std::array<ChannelGrid, 3>& grids) {
    if (grids[1].bits == 5) green = red << 1 | red >> 4;
    return std::uint16_t(red << 11 | green << 5 | blue);
}

// A colour that the samples share, which the ends or what lies between them can show exactly or nearly.
DXTColourBlock fitSingleColour(const DXTColour& colour, const DXTColour& weights, DXTPalette palette,
                               const std::array<ChannelGrid, 3>& grids);

} // namespace zoneforge
