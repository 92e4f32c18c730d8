#pragma once

#include "outside/maths/Matrix4x3.h"

class R_MemoryFile;

// Where a character is and how it falls. Belongs to the game; the controller reads and writes it.
class X_CharacterPhysicalProperties {
public:
    explicit X_CharacterPhysicalProperties(float gravity) : m_gravity(gravity) {}

    void resetProperties() { *this = X_CharacterPhysicalProperties(m_gravity); }
    float getGravity() const { return m_gravity; } // below 0

    const M_Matrix4x3& getPhysicalTransformation() const { return m_physicalTransformation; }
    void setPhysicalTransformation(const M_Matrix4x3& transform) { m_physicalTransformation = transform; }
    // The model lags behind when the character steps up.
    M_Matrix4x3 getVisibleTransformation() const {
        return {m_physicalTransformation.rotation,
                m_physicalTransformation.translation + M_Vector3(0, m_yOffsetInsideController, 0)};
    }
    float getYOffsetInsideController() const { return m_yOffsetInsideController; } // from -0.3 to 0
    void setYOffsetInsideController(float offset) { m_yOffsetInsideController = offset; }

    float getUpwardVelocity() const { return m_upwardVelocity; }
    void setUpwardVelocity(float velocity) { m_upwardVelocity = velocity; }
    bool isAirborne() const { return m_isAirborne; }
    void setIsAirborne(bool airborne) { m_isAirborne = airborne; }
    // How much of the wanted jumping velocity has been given already.
    float getAckdJumpingVelocity() const { return m_ackdJumpingVelocity; }
    void setAckdJumpingVelocity(float velocity) { m_ackdJumpingVelocity = velocity; }
    float getLandingVelocity() const { return m_landingVelocity; } // of the last landing, below 0
    void setLandingVelocity(float velocity) { m_landingVelocity = velocity; }

    void save(R_MemoryFile& file) const;
    void load(R_MemoryFile& file);

private:
    float m_gravity;
    M_Matrix4x3 m_physicalTransformation;
    float m_yOffsetInsideController = 0, m_upwardVelocity = 0;
    bool m_isAirborne = false;
    float m_ackdJumpingVelocity = 0, m_landingVelocity = 0;
};
