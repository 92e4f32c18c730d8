#pragma once

#include "zoneforge/dds/ColourFit.h"

#include <cstdint>
#include <vector>

namespace zoneforge {

// One of the first three decides what is transparent, one of the next two adds its own alpha to each block.
enum DXTEncodeType : std::uint32_t {
    DXT_OPAQUE = 0,
    DXT_COLOUR_KEY = 1,
    DXT_ALPHA_COMPARE = 2,
    DXT_EXPLICIT_ALPHA = 0x100,
    DXT_INTERPOLATED_ALPHA = 0x200,
    // Interpolated alpha that is exactly 0, or exactly 1, stays so.
    DXT_KEEP_ZERO_ALPHA = 0x10000,
    DXT_KEEP_FULL_ALPHA = 0x20000
};

struct DXTSurface {
    int width, height, pitch;               // bytes from row to row
    const std::uint8_t* pixels;             // of 32 bits, or of 8 with a palette
    const std::uint32_t* palette = nullptr; // 256 colours
    std::uint32_t redMask = 0xFF0000, greenMask = 0xFF00, blueMask = 0xFF, alphaMask = 0xFF000000;
    std::uint32_t lowestKey = 0, highestKey = 0; // what DXT_COLOUR_KEY makes transparent
};

// Bytes that the encoded surface takes.
std::size_t dxtSurfaceSize(const DXTSurface& surface, std::uint32_t encodeType);

// Encodes blocks of 4 x 4 pixels, on all cores. The weights tell how much an error in red, green and blue
// counts.
std::vector<std::uint8_t> encodeDXTSurface(const DXTSurface& surface, std::uint32_t encodeType,
                                           const DXTColour& weights);

} // namespace zoneforge
