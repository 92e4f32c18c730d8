#pragma once

#include <random>

namespace GI {

// The same series for each cell, so that a cell that is computed again gets the same light.
class Random {
public:
    // From 0 up to, but not including, 1.
    float next() { return float((m_engine() - 1) >> 7) / float(1 << 24); }

private:
    std::minstd_rand m_engine;
};

} // namespace GI
