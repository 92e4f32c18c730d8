#pragma once

#include <algorithm>

// Says when it is time for the next frame, so that there are no more of them in a second than allowed.
class PSE_Pace {
public:
    bool isDue(double seconds, int framesPerSecond) {
        if (seconds < m_next) return false;
        // A frame that came a little late does not put off the next one.
        const double length = 1.0 / std::max(framesPerSecond, 1);
        m_next = std::max(m_next + length, seconds + length / 2);
        return true;
    }

private:
    double m_next = 0;
};
