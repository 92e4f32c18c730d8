#pragma once

#include "runtime/bodysim/CharacterMovementProperties.h"
#include "runtime/bodysim/CharacterPhysicalProperties.h"
#include "runtime/bodysim/PhysicalCharacter.h"

namespace zoneforge {

// An enemy of the usual size that tries to walk through the simulated world.
class WalkTest {
public:
    // Both points lie as far above the ground as those of the AI network.
    bool canWalk(const M_Vector3& from, const M_Vector3& to);

private:
    bool walk(const M_Vector3& from, const M_Vector3& to);

    X_CharacterMovementProperties m_movement;
    X_CharacterPhysicalProperties m_physical{-20.0f};
    X_PhysicalCharacter m_character{0.0f, 1.95f, 0.31f, nullptr, false, &m_physical, &m_movement, 100000.0f};
};

// How far above the ground lines between nodes are tested.
constexpr float NodeHeight = 0.5f;

} // namespace zoneforge
