/*
 * Writes a character's placement and fall state to a chunk and reads it back, also from chunks of
 * older versions.
 */
#include "runtime/bodysim/CharacterPhysicalProperties.h"

#include "runtime/bodysim/SavedValues.h"

namespace {

constexpr unsigned ChunkId = 0x77770014, ChunkVersion = 4;

} // namespace

void X_CharacterPhysicalProperties::save(R_MemoryFile& file) const {
    file.createChunk(ChunkId, ChunkVersion);
    file << m_physicalTransformation << m_yOffsetInsideController << m_upwardVelocity << m_isAirborne
         << m_ackdJumpingVelocity << m_landingVelocity;
    file.closeChunk();
}

void X_CharacterPhysicalProperties::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.openChunk(ChunkId);
    X_SavedValues content(chunk.getMemoryFile());
    const unsigned version = chunk.getVersion();
    // Gravity is not in the chunk, so the present one is carried over.
    X_CharacterPhysicalProperties loaded(m_gravity);
    content.readPlace(loaded.m_physicalTransformation);
    // Fields follow the order of save(), not of their versions: a version 2 chunk has neither this
    // nor the landing velocity, and both stay 0.
    if (version >= 4) content >> loaded.m_yOffsetInsideController;
    if (version >= 2) content >> loaded.m_upwardVelocity;
    content >> loaded.m_isAirborne >> loaded.m_ackdJumpingVelocity;
    if (version >= 3) content >> loaded.m_landingVelocity;
    *this = loaded;
    file.skipChunk();
}
