/*
 * Blends two placements, with separate progress for the straight path and the turn.
 */
#include "outside/maths/Movement.h"

M_Movement::M_Movement(const M_Matrix4x3& start, const M_Matrix4x3& end)
    : m_start(start), m_end(end), m_startRotation(start.rotation), m_endRotation(end.rotation),
      m_distance((end.translation - start.translation).length()) {
    // A quaternion and its negation are the same rotation, and slerp does not pick the nearer one
    // itself.
    if (m_startRotation.dot(m_endRotation) < 0) m_endRotation = -m_endRotation;
}

M_Matrix4x3 M_Movement::at(float travelled, float turned) const {
    // Without any distance the share stays 0 instead of dividing by zero, and the turn still
    // happens.
    const float share = m_distance > 0 ? travelled / m_distance : 0;
    return {M_Quaternion::slerp(m_startRotation, m_endRotation, turned).toMatrix(),
            lerp(m_start.translation, m_end.translation, share)};
}
