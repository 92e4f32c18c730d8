#pragma once

#include "outside/maths/Vector3.h"

#include <memory>

class R_MemoryFile;
class X_CharacterController;
class X_CharacterMovementProperties;
class X_CharacterPhysicalProperties;
class X_RigidBodyCharacter;
class X_RuntimeCharacterBase;

// A character that walks through the world. Its physical properties belong to the caller. The constructor
// resets them, and the first setState() takes the character to where they say:
//
//     X_PhysicalCharacter player(0, 1.95f, 0.31f, nullptr, true, &physical, &movement, 100'000);
//     physical.setPhysicalTransformation(start);
//     player.setState(X_PhysicalCharacter::Alive, false, true, false, true);
//     player.dragDown();
//
// Its capsule begins half a metre above the floor. It never touches what lies lower, such as most items: for
// these a game compares places. It walks up steps of 0.4 m at every speed and frame rate. Whether it gets up
// one of 0.45 to 0.65 m depends on both.
class X_PhysicalCharacter {
public:
    enum HealthState {
        Alive = 1,
        Unconscious = 2, // other characters pass through it
        Dead = 3         // gone from the world
    };

    // In metres, seconds and kilograms. The exporter's characters, by which it finds the ways of enemies,
    // have bottom 0, height 1.95, radius 0.31, push strength 100,000, and properties with a gravity of -20.
    // The primary group is the player's: it keeps a little less distance from walls.
    X_PhysicalCharacter(float bottom, float height, float radius, X_RuntimeCharacterBase* runtimeCharacter,
                        bool primaryGroup, X_CharacterPhysicalProperties* physicalProperties,
                        const X_CharacterMovementProperties* movementProperties, float pushStrength);
    ~X_PhysicalCharacter();
    X_PhysicalCharacter(const X_PhysicalCharacter&) = delete;
    X_PhysicalCharacter& operator=(const X_PhysicalCharacter&) = delete;

    // When doors and lifts have their velocities, and before the simulation moves them.
    void update(float dt);
    bool dragDown(); // onto the ground below; true when it then penetrates nothing
    // Places it where its physical properties say.
    void setState(HealthState state, bool hidden, bool collidesAgainstDOs, bool inCinematicMode, bool reAdd);

    bool isStandingOnTopOfAnotherCharacterOrDynamicObject() const;
    bool isStandingOnTopOfDynamicObject(M_Vector3& velocity) const; // which receives the object's

    bool isAddedToWorld() const;
    bool isHidden() const { return m_hidden; }
    bool collidesAgainstDOs() const { return m_collidesAgainstDOs; }
    bool isInCinematicMode() const { return m_inCinematicMode; }
    bool isCollidingAgainstOtherCharacters() const { return m_state == Alive; }

    void save(R_MemoryFile& file) const;
    void load(R_MemoryFile& file); // after the physical properties, which say where it is

private:
    static float calculateRigidBodyRadius(float radius, bool primaryGroup);
    static float calculateTopDistance(bool primaryGroup);
    static float calculateFloorDistance(bool primaryGroup);
    void addRigidBodyToSimulation();
    void removeRigidBodyFromSimulation();

    std::unique_ptr<X_RigidBodyCharacter> m_body;
    std::unique_ptr<X_CharacterController> m_controller;
    X_CharacterPhysicalProperties* m_physicalProperties;
    bool m_primaryGroup;
    HealthState m_state = Alive;
    bool m_hidden = false, m_collidesAgainstDOs = true, m_inCinematicMode = false;
};
