#pragma once

#include "bedrock/MemoryFile.h"

// Exits and meshes have their vertices behind an unsigned count, without the tag of a list.
inline void readVertices(R_MemoryFile& file, std::vector<M_Vector3>& vertices) {
    vertices.resize(file.readCount<unsigned>(sizeof(M_Vector3)));
    for (M_Vector3& vertex : vertices) file >> vertex;
}

inline void writeVertices(R_MemoryFile& file, const std::vector<M_Vector3>& vertices) {
    file << unsigned(vertices.size());
    for (const M_Vector3& vertex : vertices) file << vertex;
}
