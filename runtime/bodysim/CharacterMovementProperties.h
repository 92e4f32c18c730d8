#pragma once

#include "outside/maths/Matrix3.h"

class R_MemoryFile;

// Where a character wants to go. The game adds up what moves it, then turns the sum into speeds.
class X_CharacterMovementProperties {
public:
    void resetProperties() { *this = {}; }
    void resetVelocities(); // but not the jump

    void addMovementDelta(const M_Vector3& delta) { m_velocity += delta; }
    void addAngularMovementDelta(float delta) { m_angularVelocity += delta; }
    void setAngularMovementDelta(const M_Matrix3& from,
                                 const M_Matrix3& to); // the turn about the vertical axis
    void normalizeVelocities(float dt);                // divides them by it; by 0 gives 0

    const M_Vector3& getVelocity() const { return m_velocity; } // in the character's own frame
    float getAngularVelocity() const { return m_angularVelocity; }
    // The sum of all jumps: each adds to what there is. Who sets the same value again does not jump.
    float getJumpingVelocity() const { return m_jumpingVelocity; }
    void setJumpingVelocity(float velocity) { m_jumpingVelocity = velocity; }

    void save(R_MemoryFile& file) const;
    void load(R_MemoryFile& file);

private:
    M_Vector3 m_velocity;
    float m_angularVelocity = 0, m_jumpingVelocity = 0;
};
