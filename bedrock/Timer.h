#pragma once

#include <cstdint>

// Seconds since it was made or reset, with pause and resume.
class R_Timer {
public:
    R_Timer() { reset(); }

    float getAge() const { return float(getExactAge()); }
    void setAge(double age);
    float sample(); // seconds since the last sample
    double getSampledAge() const { return m_current; }
    float getDelta() const { return float(m_current - m_previous); }
    float getRunningDelta() const { return float(getExactAge() - m_previous); }
    void reset();
    bool isPaused() const { return m_paused; }
    void pause();
    void resume();

private:
    double getExactAge() const; // after hours, a frame is too short for a float

    std::int64_t m_start = 0;
    double m_current = 0, m_previous = 0, m_pausedAge = 0;
    bool m_paused = false;
};
