#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace zoneforge {

using DXTColour = std::array<double, 3>; // red, green, blue, each 0 to 1

// Between two colours that it stores, a block has one more (and transparency) or two more.
enum class DXTPalette { Three, ThreeOrFour, Four };

struct DXTColourBlock {
    std::array<std::uint16_t, 2> ends{}; // five bits of red, six of green, five of blue
    int paletteSize = 4;
    std::array<std::uint8_t, 16> indices{}; // 0 and 1 the ends, then what lies between from the first one on
};

// Finds the colours that come closest to the samples, of which there are 1 to 16. The weights tell how much
// an error in each channel counts.
DXTColourBlock fitColours(std::span<const DXTColour> samples, const DXTColour& weights, DXTPalette palette);

} // namespace zoneforge
