#pragma once

#include "bedrock/Maths.h"

#include <bit>

// 1 / sqrt(x) to within a percent, from a table; 0 for 0.
inline float M_fastInverseSqrt(float x) {
    if (x == 0) return 0;
    const std::uint32_t bits = std::bit_cast<std::uint32_t>(x);
    const std::uint32_t exponent = ((0u - bits - 0x41800001u) >> 1) & 0xFF800000u;
    const std::uint32_t mantissa = std::uint32_t(M_LUTInverseSqrt[(bits >> 16) & 255]) << 15;
    return std::bit_cast<float>(exponent | mantissa);
}

// sqrt(x) from the table and one step of refinement; 0 for 0.
inline float M_fastSqrt(float x) {
    const float estimate = M_fastInverseSqrt(x);
    return x * (estimate * (1.5f - 0.5f * x * estimate * estimate));
}
