/*
 * Prepares segments for line tests and measures how close two of them come, by finding the nearest
 * points of the endless lines and then correcting them for the ends.
 */
#include "runtime/bodysim/LineSegment.h"

#include <algorithm>
#include <limits>

void X_LineSegment::construct(const M_Vector3& start, const M_Vector3& end) {
    m_start = start;
    m_end = end;
    m_direction = (end - start).normalizeSafe();
    // Measured along the direction, so a segment too short to have one gets length 0.
    m_length = (end - start).dot(m_direction);
}

float X_LineSegment::getDistance(const X_LineSegment& other) const {
    const M_Vector3 way = m_end - m_start, otherWay = other.m_end - other.m_start;
    float s, t;
    minLineLine(m_start, way, other.m_start, otherWay, &s, &t);
    return (m_start + way * s - other.m_start - otherWay * t).length();
}

void X_LineSegment::minLineLine(const M_Vector3& p0, const M_Vector3& d0, const M_Vector3& p1,
                                const M_Vector3& d1, float* s, float* t) {
    constexpr float Zero = std::numeric_limits<float>::min();
    const M_Vector3 between = p0 - p1;
    const float a = d0.lengthSquared(), b = d0.dot(d1), c = d1.lengthSquared();
    const float d = d0.dot(between), e = d1.dot(between);
    const auto clamp = [](float value) { return std::clamp(value, 0.0f, 1.0f); };

    *s = 0;
    // Zero for parallel segments: s then stays 0 and t is fitted to it.
    const float determinant = a * c - b * b;
    if (a > Zero && c > Zero && determinant > Zero) *s = clamp((b * e - c * d) / determinant);
    *t = c > Zero ? (b * *s + e) / c : 0;
    // A second segment that is a mere point has t = 0 but still needs its s, unless the first is a
    // point too. With p0 = (0, 0, 0), d0 = (4, 0, 0) and p1 = d1 = (1, 1, 0), s is 0 and t is -1;
    // t then becomes 0 and s becomes 4 / 16 = 0.25.
    if (*t >= 0 && *t <= 1 && (c > Zero || a <= Zero)) return;
    // Beyond an end of the second one: whatever of the first one is nearest to that end.
    *t = clamp(*t);
    *s = a > Zero ? clamp((b * *t - d) / a) : 0;
}
