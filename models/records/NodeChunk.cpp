/*
 * Stores an object's name, parent and transform as one chunk; the extra text comes last and is
 * absent from version 0.
 */
#include "models/records/NodeChunk.h"

#include "models/records/ChunkId.h"

namespace QM2 {

R_MemoryFile& operator<<(R_MemoryFile& file, const NodeChunk& node) {
    file.createChunk(NodeId, 1);
    file << node.name << node.parentName << node.transform << node.hasParent << node.extraText;
    file.closeChunk();
    return file;
}

R_MemoryFile& operator>>(R_MemoryFile& file, NodeChunk& node) {
    R_MemoryFile::Chunk data = file.takeChunk();
    data >> node.name >> node.parentName >> node.transform >> node.hasParent;
    // Records are reused, so without this a version 0 chunk would leave the previous object's
    // text.
    node.extraText.clear();
    if (data.getVersion()) data >> node.extraText;
    return file;
}

} // namespace QM2
