#pragma once

#include "outside/maths/Matrix4x3.h"
#include "outside/maths/Quaternion.h"

// The straight way from one placement to another, turning the shorter way round.
class M_Movement {
public:
    M_Movement() : M_Movement({}, {}) {}
    M_Movement(const M_Matrix4x3& start, const M_Matrix4x3& end);

    const M_Matrix4x3& getStart() const { return m_start; }
    const M_Matrix4x3& getEnd() const { return m_end; }
    float getDistance() const { return m_distance; }

    // After a distance from the start, and a part of the turn: 0 to 1.
    M_Matrix4x3 at(float travelled, float turned) const;

private:
    M_Matrix4x3 m_start, m_end;
    M_Quaternion m_startRotation, m_endRotation;
    float m_distance;
};
