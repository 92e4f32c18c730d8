#pragma once

#include <cstddef>

// The most bytes that this test program asked for at once since it was last set to 0.
extern std::size_t largestAllocation;
