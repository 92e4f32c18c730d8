/*
 * Stores a skin as one chunk of eight lists and takes it back in the same order; both operators
 * must change together, since reading goes by order alone.
 */
#include "models/records/SkinChunk.h"

#include "models/records/ChunkId.h"

namespace QM2 {

R_MemoryFile& operator<<(R_MemoryFile& file, const SkinChunk& skin) {
    file.createChunk(SkinId, 1);
    file << skin.names << skin.boneNames << skin.firstInfluence << skin.boneCount << skin.boneIndices
         << skin.weights << skin.primitiveVertexCount << skin.primitiveFirstVertex;
    file.closeChunk();
    return file;
}

R_MemoryFile& operator>>(R_MemoryFile& file, SkinChunk& skin) {
    R_MemoryFile::Chunk data = file.takeChunk();
    if (!data.getVersion()) data.throwDataError(); // an older layout that no tool writes any more
    data >> skin.names >> skin.boneNames >> skin.firstInfluence >> skin.boneCount >> skin.boneIndices >>
        skin.weights >> skin.primitiveVertexCount >> skin.primitiveFirstVertex;
    // The flag is not in the chunk, so a record that was used before must have it set again here.
    skin.sortedByPrimitive = true;
    return file;
}

} // namespace QM2
