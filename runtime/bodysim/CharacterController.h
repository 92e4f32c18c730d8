#pragma once

#include "runtime/bodysim/SlidingCodeBase.h"

class X_CharacterMovementProperties;
class X_CharacterPhysicalProperties;
class X_RigidBodyCharacter;
class X_RigidBodyDynamicObject;

// Moves a character once a frame: walking, falling, jumping, standing on things and pushing them.
class X_CharacterController final : public X_SlidingCodeBase {
public:
    // What the character stands on. Without any it is level, and at its feet.
    struct GroundContact {
        std::vector<X_RigidBody*> bodies; // an overlap list of one or none, which a freed body leaves
        M_Vector3 normal{0, 1, 0};
        float distance = 0; // straight down from the start of the probe

        X_RigidBody* getBody() const { return bodies.empty() ? nullptr : bodies.front(); }
    };

    X_CharacterController(X_RigidBodyCharacter* body, float maxStep, X_CharacterPhysicalProperties* physical,
                          const X_CharacterMovementProperties* movement, float yOffset, float pushStrength);
    ~X_CharacterController() override;

    void update(float dt, bool collidesAgainstDOs, bool primaryGroup, bool inCinematicMode);
    // Before the body is put somewhere else: what carried it stays behind.
    void leaveGround() { m_drift = {}; }
    // After it was put somewhere: looks for what it stands on there.
    void findGround(bool collidesAgainstDOs, bool primaryGroup, bool inCinematicMode);
    // Puts the character onto the ground below it. False when it then penetrates something.
    bool dragDown(bool collidesAgainstDOs, bool primaryGroup);

    const GroundContact& getGroundContact() const { return m_ground; }

    void save(R_MemoryFile& file) const;
    void load(R_MemoryFile& file, bool collidesAgainstDOs, bool primaryGroup, bool inCinematicMode);

private:
    bool slideStep(M_Vector3& achieved, const M_Vector3& position, const M_Vector3& requested,
                   const M_Matrix3& rotation, bool inPlace, unsigned filterMask,
                   const X_RigidBody* ignoredBody) override;
    void contactsFound(const std::vector<X_OverlapClosestPointsDetails>& contacts) override;

    void setState(float dt, bool collidesAgainstDOs, bool primaryGroup, bool inCinematicMode);

    unsigned getMovementMask() const; // what stops it
    unsigned getGroundMask() const;   // what it can stand on
    // What moves lies where it will be after `ahead` seconds.
    void probeGround(float extraLength, float ahead = 0);
    void clearGround();
    bool standsWithin(float extraReach) const; // on ground that it can walk on
    bool isOnGround() const;
    bool isNearGround() const;
    // Whether the ground below is too steep to walk on, and higher than a step. `wall` receives the direction
    // that leads away from it.
    bool isBeforeSlope(M_Vector3& wall) const;
    X_RigidBodyDynamicObject* getGroundObject() const; // null when it stands on something else
    hkVector4 getGroundPoint() const;

    // The steps of an update: where the character wants to go, getting there, and what follows from it.
    M_Vector3 findDisplacement(M_Matrix3& rotation);
    M_Vector3 standOnGround(float jump, M_Matrix3& turn); // returns how far the ground carries it
    void alignWithSlope(M_Vector3& displacement) const;
    // Whether an object comes towards the character, which has to look around then although it stands still.
    bool isApproached() const;
    void pushOut(M_Vector3& moved, M_Vector3& position, const M_Matrix3& rotation);
    void clearFall();
    void updateAirborne(float requestedY, float achievedY);
    bool isFallBlocked(float requestedY, float achievedY);
    void land(float y);
    void updateVisibleOffset(float requestedY, float achievedY);

    X_RigidBodyCharacter* m_body;
    X_CharacterPhysicalProperties* m_physical;
    const X_CharacterMovementProperties* m_movement;
    float m_yOffset, m_pushStrength;

    float m_airborneTimer = 0;
    float m_fallTime = 0, m_requestedFall = 0, m_achievedFall = 0; // notice a fall that something blocks
    float m_apexHeight = 0;                                        // the highest place while airborne
    bool m_isOnFoot = false; // nothing has stopped it on the ground, so it follows a stairs down
    float m_lookDown = 0;    // how far it looks for the ground: as far as it went, on foot at least a step
    float m_speed = 0;       // over the ground, in the last update
    float m_airTime = 0;
    bool m_onGround = false;
    float m_descent = 0, m_stepLeft = 0; // how fast it goes down a stairs, and how far to the present step
    M_Vector3 m_drift; // the level velocity with which the ground carries it, also on until it lands

    // Of the present update.
    bool m_collidesAgainstDOs = true, m_primaryGroup = false, m_inCinematicMode = false;
    float m_dt = 0;
    M_Vector3 m_velocity;
    std::vector<X_RigidBody*> m_touchedBodies; // an overlap list

    GroundContact m_ground;
};
