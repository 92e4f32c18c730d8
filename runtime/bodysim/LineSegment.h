#pragma once

#include "outside/maths/Vector3.h"

// What line tests ask along.
class X_LineSegment {
public:
    X_LineSegment() = default;
    X_LineSegment(const M_Vector3& start, const M_Vector3& end) { construct(start, end); }

    void construct(const M_Vector3& start, const M_Vector3& end);
    void destruct() { *this = {}; }

    const M_Vector3& getStart() const { return m_start; }
    const M_Vector3& getEnd() const { return m_end; }
    const M_Vector3& getDirection() const { return m_direction; } // of unit length, or zero
    float getLength() const { return m_length; }

    float getDistance(const X_LineSegment& other) const;

    // Where the segments p0 + s * d0 and p1 + t * d1 are closest, with s and t from 0 to 1.
    static void minLineLine(const M_Vector3& p0, const M_Vector3& d0, const M_Vector3& p1,
                            const M_Vector3& d1, float* s, float* t);

private:
    M_Vector3 m_start, m_end, m_direction;
    float m_length = 0;
};
