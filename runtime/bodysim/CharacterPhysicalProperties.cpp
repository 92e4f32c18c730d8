#include "runtime/bodysim/CharacterPhysicalProperties.h"

#include "bedrock/MemoryFile.h"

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
    R_MemoryFile& content = chunk.getMemoryFile();
    const unsigned version = chunk.getVersion();
    resetProperties();
    content >> m_physicalTransformation;
    if (version >= 4) content >> m_yOffsetInsideController;
    if (version >= 2) content >> m_upwardVelocity;
    content >> m_isAirborne >> m_ackdJumpingVelocity;
    if (version >= 3) content >> m_landingVelocity;
    file.skipChunk();
}
