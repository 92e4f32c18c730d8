#pragma once

#include "runtime/bodysim/SlidingCodeBase.h"

class X_CharacterMovementProperties;
class X_CharacterPhysicalProperties;
class X_RigidBodyCharacter;

// Moves a character once a frame: walking, falling, jumping, standing on things and pushing them.
class X_CharacterController final : public X_SlidingCodeBase {
public:
    // What the character stands on.
    struct GroundContact {
        std::vector<X_RigidBody*> bodies; // an overlap list of one or none, which a freed body leaves
        M_Vector3 normal;
        float distance = 0; // straight down from the start of the probe

        X_RigidBody* getBody() const { return bodies.empty() ? nullptr : bodies.front(); }
    };

    X_CharacterController(X_RigidBodyCharacter* body, float maxStep, X_CharacterPhysicalProperties* physical,
                          const X_CharacterMovementProperties* movement, float yOffset, float pushStrength);
    ~X_CharacterController() override;

    void update(float dt, bool collidesAgainstDOs, bool primaryGroup, bool inCinematicMode);
    // Puts the character onto the ground below it. False when it then penetrates something.
    bool dragDown(bool collidesAgainstDOs, bool primaryGroup);

    const GroundContact& getGroundContact() const { return m_ground; }

    void save(R_MemoryFile& file) const;
    void load(R_MemoryFile& file, bool collidesAgainstDOs, bool primaryGroup, bool inCinematicMode);

private:
    bool slideStep(M_Vector3& achieved, const M_Vector3& position, const M_Vector3& step,
                   const M_Matrix3& rotation, bool inPlace, unsigned filterMask,
                   const X_RigidBody* ignoredBody) override;
    void contactsFound(const std::vector<X_OverlapClosestPointsDetails>& contacts) override;

    void probeGround(float extraLength);
    bool isOnGround() const;
    bool isNearGround() const;
    void updateAirborne(float requestedY, float achievedY, float y);
    void updateVisibleOffset(float requestedY, float achievedY);

    X_RigidBodyCharacter* m_body;
    X_CharacterPhysicalProperties* m_physical;
    const X_CharacterMovementProperties* m_movement;
    float m_yOffset, m_pushStrength;

    float m_airborneTimer = 0;
    float m_fallTime = 0, m_requestedFall = 0, m_achievedFall = 0; // notice a fall that something blocks
    float m_apexHeight = 0;                                        // the highest place while airborne
    float m_lastHorizontalMove = 0;
    float m_airTime = 0;
    bool m_onGround = false;

    // Of the present update.
    bool m_collidesAgainstDOs = true, m_primaryGroup = false, m_inCinematicMode = false;
    float m_dt = 0;
    std::vector<X_RigidBody*> m_touchedBodies; // an overlap list

    GroundContact m_ground;
};
