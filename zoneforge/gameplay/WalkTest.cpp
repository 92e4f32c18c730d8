#include "zoneforge/gameplay/WalkTest.h"

#include <algorithm>
#include <cmath>

namespace zoneforge {
namespace {

// Longer steps would jump into a slit from where its corners are not noticed yet, and so through it.
constexpr float StepLength = 0.1f, WalkingSpeed = 5.25f, AirborneSpeed = 0.1f;
constexpr float TimeStep = StepLength / WalkingSpeed;
constexpr float SmallestStep = 0.01f; // less, and it has run into something
constexpr float ReachedDistance = 0.001f, ReachedHeight = 0.7f;

M_Vector3 level(M_Vector3 way) {
    way.y = 0;
    return way;
}

} // namespace

bool WalkTest::canWalk(const M_Vector3& from, const M_Vector3& to) {
    m_physical.setPhysicalTransformation({{}, from - M_Vector3(0, NodeHeight, 0)});
    m_character.setState(X_PhysicalCharacter::Alive, false, false, false, true);
    const bool arrives = m_character.dragDown() && walk(from, to);
    m_character.setState(X_PhysicalCharacter::Dead, false, false, false, true);
    return arrives;
}

bool WalkTest::walk(const M_Vector3& from, const M_Vector3& to) {
    M_Vector3 place = from - M_Vector3(0, NodeHeight, 0);
    const int steps = int(std::ceil(2 * (to - from).length() / StepLength));
    for (int i = 0; i < steps; ++i) {
        const float speed = m_physical.isAirborne() ? AirborneSpeed : WalkingSpeed;
        m_movement.resetVelocities();
        m_movement.addMovementDelta(level(to - place).normalizeSafe() * speed);
        m_movement.normalizeVelocities(1);
        m_character.update(TimeStep);

        const M_Vector3 next = m_physical.getPhysicalTransformation().translation;
        if ((next - place).length() < SmallestStep) return false;
        // How much of the way that lay ahead is still ahead.
        const M_Vector3 before = level(to - place), after = level(to - next);
        const float left = before.lengthSquared() > 0 ? after.dot(before) / before.lengthSquared() : 0;
        place = next;
        const bool isThere = before.length() * std::clamp(left, 0.0f, 1.0f) < ReachedDistance;
        if (isThere && std::abs(next.y + NodeHeight - to.y) <= ReachedHeight) return true;
    }
    return false;
}

} // namespace zoneforge
