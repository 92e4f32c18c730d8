#pragma once

#include <cstdint>

// The system's own generator: 15 bits, the same series everywhere for a seed, one state for each thread.
constexpr int R_RAND_MAX = 32767;
int R_rand();
void R_srand(std::uint32_t seed);

inline float M_RAND_01() { return static_cast<float>(R_rand() / 32767.0); }    // 0 to 1
inline float M_RAND() { return static_cast<float>(R_rand() / 16383.0 - 1.0); } // -1 to about 1.00006
