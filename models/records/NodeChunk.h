#pragma once

#include "models/records/Record.h"

namespace QM2 {

// Name and place of an object of the exported scene: the first thing in the chunk of every object.
struct NodeChunk {
    R_String name;
    M_Matrix4x3 transform;
    R_String parentName;    // counts only with hasParent
    bool hasParent = false; // without one, the transform is the world's
    R_String extraText;     // the user's own text on the object

    bool operator==(const NodeChunk&) const = default;
};

R_MemoryFile& operator<<(R_MemoryFile& file, const NodeChunk& node);
R_MemoryFile& operator>>(R_MemoryFile& file, NodeChunk& node);

} // namespace QM2
