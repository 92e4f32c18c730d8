/*
 * Measures the seconds since its construction or the last start(), whichever came later.
 */
#pragma once

#include "platform/services/Time.h"

namespace GI {

class StepTimer {
public:
    void start() { m_start = platform::nanoseconds(); }
    double seconds() const { return double(platform::nanoseconds() - m_start) / 1e9; }

private:
    std::int64_t m_start = platform::nanoseconds();
};

} // namespace GI
