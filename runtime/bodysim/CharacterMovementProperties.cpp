/*
 * Turns summed movement into speeds by dividing by the frame time, and saves and restores them
 * together with the jumping velocity.
 */
#include "runtime/bodysim/CharacterMovementProperties.h"

#include "runtime/bodysim/SavedValues.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr unsigned ChunkId = 0x77770013, ChunkVersion = 1;

} // namespace

void X_CharacterMovementProperties::resetVelocities() {
    m_velocity = {};
    m_angularVelocity = 0;
}

void X_CharacterMovementProperties::setAngularMovementDelta(const M_Matrix3& from, const M_Matrix3& to) {
    // Rounding can push the dot product of two unit vectors just past 1, where acos gives NaN,
    // hence the clamp.
    m_angularVelocity = std::acos(std::clamp(from[2].dot(to[2]), -1.0f, 1.0f));
    // acos gives only 0 to pi, so from[0] decides the sign: to[2] equal to -from[0] gives -pi/2.
    if (to[2].dot(from[0]) < 0) m_angularVelocity = -m_angularVelocity;
}

void X_CharacterMovementProperties::normalizeVelocities(float dt) {
    const float factor = dt == 0 ? 0 : 1 / dt;
    m_velocity *= factor;
    m_angularVelocity *= factor;
}

void X_CharacterMovementProperties::save(R_MemoryFile& file) const {
    file.createChunk(ChunkId, ChunkVersion);
    file << m_velocity << m_angularVelocity << m_jumpingVelocity;
    file.closeChunk();
}

void X_CharacterMovementProperties::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.openChunk(ChunkId);
    X_CharacterMovementProperties loaded;
    // Must read in the order in which save() writes.
    X_SavedValues(chunk.getMemoryFile()) >> loaded.m_velocity >> loaded.m_angularVelocity >>
        loaded.m_jumpingVelocity;
    *this = loaded;
    file.skipChunk();
}
