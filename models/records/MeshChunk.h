#pragma once

#include "models/records/NodeChunk.h"

#include <array>

namespace QM2 {

// A polygon as old files have it, with up to three corners.
struct LegacyPolygonChunk {
    std::array<int, 3> indices{};
    int count = 0;
};

// Vertices, triangles and texture coordinates are parted into groups, one for each material of the mesh.
struct MeshVertexChunk {
    Vector<M_Vector3> positions, normals;
    Vector<unsigned> colors; // of each vertex, or none; they do not stand in files
    GroupRuns groups;
    bool current = true; // false for what an old file holds, without groups

    void clear();
};

struct MeshTriangleChunk {
    Vector<unsigned short> indices; // three for each triangle, counted within its group's vertices
    GroupRuns groups;               // of indices
    Vector<LegacyPolygonChunk> legacyPolygons;
    bool current = true;

    void clear();
};

struct MeshMaterialNameChunk {
    Vector<R_String> names; // one for each group
    Vector<int> legacyNumbers;

    void clear();
};

struct MeshTexCoordSet {
    Vector<M_Vector3> coordinates; // one for each vertex
    GroupRuns groups;
    unsigned channel = 0;
    Vector<LegacyPolygonChunk> legacyPolygons;
    bool current = true;

    void clear();
};

// One mesh of a model file. Readers take a record again and again, so that its lists keep their memory.
struct MeshChunk {
    static constexpr unsigned ChannelCount = 10;

    NodeChunk node;
    OptionalPart<MeshVertexChunk> vertices;
    OptionalPart<MeshTriangleChunk> triangles;
    OptionalPart<Vector<unsigned>>
        faceMaterials; // of each legacy polygon: its place in the names; never written
    OptionalPart<MeshMaterialNameChunk> materialNames;
    std::array<OptionalPart<MeshTexCoordSet>, ChannelCount> channels; // the first two are written
    OptionalPart<R_String> instanceSource; // the earlier mesh whose geometry this one has too

    void clear();
    // Turns what an old file holds into vertices that carry all their texture coordinates, in groups. False
    // when the old lists refer to what is not there, or a group takes more vertices than triangles can
    // number.
    bool convertLegacy();
    // Whether groups, corners and texture coordinates all refer to vertices that are there.
    bool isConsistent() const;
};

R_MemoryFile& operator<<(R_MemoryFile& file, const MeshChunk& mesh);
R_MemoryFile& operator>>(R_MemoryFile& file, MeshChunk& mesh);

} // namespace QM2
