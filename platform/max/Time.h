/*
 * Defines time as whole ticks, intervals that include both their ends, and the access to the frame
 * rate. An interval with both ends at TIME_NegInfinity is the empty one, and intersecting brings
 * spans that don't meet to that form.
 */
#pragma once

#include <algorithm>
#include <limits>

// Time in the modelling program: ticks, of which a second has 4,800.
namespace max {

using TimeValue = int;

inline constexpr TimeValue TIME_TICKSPERSEC = 4800;
inline constexpr TimeValue TIME_NegInfinity = std::numeric_limits<int>::min(),
                           TIME_PosInfinity = std::numeric_limits<int>::max();

class Interval {
public:
    constexpr Interval() = default; // never
    constexpr Interval(TimeValue start, TimeValue end) : m_start(start), m_end(end) {}

    constexpr TimeValue Start() const { return m_start; }
    constexpr TimeValue End() const { return m_end; }
    constexpr bool Empty() const { return m_start == TIME_NegInfinity && m_end == TIME_NegInfinity; }
    constexpr bool InInterval(TimeValue t) const { return !Empty() && t >= m_start && t <= m_end; }
    constexpr void SetEmpty() { m_start = m_end = TIME_NegInfinity; }
    constexpr void SetInstant(TimeValue t) { m_start = m_end = t; }

    constexpr bool operator==(const Interval&) const = default;
    constexpr Interval& operator&=(const Interval& other) {
        if (Empty() || other.Empty()) return *this = {};
        m_start = std::max(m_start, other.m_start), m_end = std::min(m_end, other.m_end);
        // 0 to 10 and 20 to 30 would give 20 to 10; set to the one empty form, the result equals
        // NEVER. Spans that share just an end keep that tick.
        if (m_start > m_end) SetEmpty();
        return *this;
    }

private:
    TimeValue m_start = TIME_NegInfinity, m_end = TIME_NegInfinity;
};
inline constexpr Interval NEVER, FOREVER(TIME_NegInfinity, TIME_PosInfinity);

// The scene's frames a second: from 1 to the ticks of a second.
int GetFrameRate();
// A rate outside is brought to the nearer limit, so 0 becomes 1.
void SetFrameRate(int rate);
int GetTicksPerFrame();

} // namespace max
