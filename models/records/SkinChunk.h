#pragma once

#include "models/records/Record.h"

namespace QM2 {

// The game numbers the bones of a vertex with a byte each.
inline constexpr int MostBones = 256;

// Which bones hold each vertex of the skinned meshes of a model, and how much: the content of a skin file.
struct SkinChunk {
    Vector<R_String> names;     // of the meshes
    Vector<R_String> boneNames; // bones are numbered by their place here
    // For each vertex, those of one mesh after those of the other: where its influences begin, and how many
    // it has.
    Vector<int> firstInfluence, boneCount;
    // For each influence.
    Vector<int> boneIndices;
    Vector<float> weights;
    bool sortedByPrimitive = true;
    // For each mesh: its vertices.
    Vector<unsigned> primitiveVertexCount, primitiveFirstVertex;

    bool operator==(const SkinChunk&) const = default;
};

R_MemoryFile& operator<<(R_MemoryFile& file, const SkinChunk& skin);
// Whether the lists fit each other is for the user of the skin to check, who can say what is wrong.
R_MemoryFile& operator>>(R_MemoryFile& file, SkinChunk& skin);

} // namespace QM2
