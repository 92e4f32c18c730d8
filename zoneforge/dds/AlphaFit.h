#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace zoneforge {

// With the first end above the second, six values lie between them; else four, and 6 stands for 0, 7 for 255.
struct DXTAlphaBlock {
    std::array<std::uint8_t, 2> ends{};
    std::array<std::uint8_t, 16> indices{}; // 0 and 1 the ends, then what lies between from the first one on
};

// Finds the block that comes closest to alphas between 0 and 1, of which there are 1 to 16.
DXTAlphaBlock fitAlphas(std::span<const double> alphas, bool keepZero, bool keepFull);

} // namespace zoneforge
