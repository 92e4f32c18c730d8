/*
 * Reads and writes a vertex as one versioned chunk that holds just the local position, so m_world
 * and m_index have to be set again after a load.
 */
#include "scenedoc/geometry/Vertex.h"

#include "outside/mathgfx/Stream.h"
#include "scenedoc/document/RecordVersion.h"

void KV_Vertex::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_VERTEX_VERSION);
    data >> m_local;
}

void KV_Vertex::save(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_VERTEX_VERSION);
    file << m_local;
    file.closeChunk();
}
