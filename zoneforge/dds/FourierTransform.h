#pragma once

#include <span>

namespace zoneforge {

// Turns samples into the waves that they are made of, or back, in place. Both parts have the same length, a
// power of two; else it throws a DDSException.
void transformFourier(std::span<float> real, std::span<float> imaginary, bool isInverse);

} // namespace zoneforge
