/*
 * Writes and reads a mesh as one chunk, with an inner chunk for each part that is present, and
 * checks what was read. The writer knows just the newest layout, with elements in groups; the
 * reader goes by the id of each inner chunk and takes both the grouped and the older polygon
 * layout, marking the latter with current = false. After the inner chunks, a mesh below version 2
 * goes through convertLegacy, and then isConsistent decides whether the record is accepted.
 * Conversion must come first, because the check compares groups that old parts do not have yet.
 */
#include "models/records/MeshChunk.h"

#include "models/records/ChunkId.h"

namespace QM2 {

void MeshVertexChunk::clear() {
    positions.clear();
    normals.clear();
    colors.clear();
    groups.clear();
    current = true;
}

void MeshTriangleChunk::clear() {
    indices.clear();
    groups.clear();
    legacyPolygons.clear();
    current = true;
}

void MeshMaterialNameChunk::clear() {
    names.clear();
    legacyNumbers.clear();
}

void MeshTexCoordSet::clear() {
    coordinates.clear();
    groups.clear();
    channel = 0;
    legacyPolygons.clear();
    current = true;
}

void MeshChunk::clear() {
    node = {};
    vertices.clear();
    triangles.clear();
    faceMaterials.clear();
    materialNames.clear();
    for (auto& channel : channels) channel.clear();
    instanceSource.clear();
}

// Comparing counts is enough: appendRun derives each first from the runs before it, so equal
// counts give equal ranges.
static bool sameCounts(const GroupRuns& a, const GroupRuns& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](const GroupRun& a, const GroupRun& b) { return a.count == b.count; });
}

// Corners count from the start of their group, so each is held against that group's vertex count,
// not the length of the whole list. With vertex groups of 4 and 3, corner 3 passes in the first
// group and fails in the second. Channels that are not current have no groups to compare and are
// left out.
bool MeshChunk::isConsistent() const {
    for (const auto& channel : channels)
        if (channel && channel->current && vertices && !sameCounts(channel->groups, vertices->groups))
            return false;
    if (!triangles || triangles->groups.empty()) return true;
    if (!vertices || triangles->groups.size() != vertices->groups.size()) return false;
    for (std::size_t group = 0; group < triangles->groups.size(); ++group)
        for (const unsigned short corner : triangles->groups[group].of(triangles->indices))
            if (corner >= vertices->groups[group].count) return false;
    return true;
}

// Bulk lists stand in the file as they lie in memory, behind their count.

template <class T> static void writeBulk(R_MemoryFile& file, const Vector<T>& list) {
    // The bytes go out without conversion, so the memory layout of T is the file format.
    file.write(list.data(), static_cast<unsigned>(list.size() * sizeof(T)));
}

template <class T> static void readBulk(R_MemoryFile& file, Vector<T>& list, unsigned count) {
    list.resize(count);
    file.read(list.data(), static_cast<unsigned>(count * sizeof(T)));
}

// Runs count list elements, but files count whole triangles for indices: with elementsEach 3, a
// run of 12 indices is written as 4.
static void writeGroups(R_MemoryFile& file, const GroupRuns& groups, unsigned elementsEach) {
    file << static_cast<unsigned>(groups.size());
    for (const GroupRun& group : groups) file << group.count / elementsEach;
}

// `length` is that of the list which the groups part.
static void readGroups(R_MemoryFile& file, GroupRuns& groups, unsigned elementsEach, std::size_t length) {
    groups.clear();
    std::uint64_t end = 0;
    for (unsigned left = file.readCount<unsigned>(2); left; --left) {
        unsigned count;
        file >> count;
        // The sum has 64 bits so that a huge count cannot wrap: 0x55555556 triangles times 3 would
        // be 2 in 32 bits and could pass. After the check the 32-bit product below is exact, as it
        // lies within a list whose own length was read as an unsigned.
        end += std::uint64_t(count) * elementsEach;
        if (end > length) file.throwDataError();
        appendRun(groups, count * elementsEach);
    }
}

static void readPolygons(R_MemoryFile& file, Vector<LegacyPolygonChunk>& polygons) {
    polygons.resize(file.readCount(13 + 2));
    for (LegacyPolygonChunk& polygon : polygons) {
        R_MemoryFile::Chunk data = file.takeChunk();
        data >> polygon.count;
        // The array has room for three corners, so the count is checked before the loop. The
        // indices are not checked here; in convertLegacy a negative one becomes a huge unsigned
        // number and fails the range test.
        if (polygon.count < 0 || polygon.count > 3) data.throwDataError();
        for (int corner = 0; corner < polygon.count; ++corner) data >> polygon.indices[corner];
    }
}

static void readVectors(R_MemoryFile& file, Vector<M_Vector3>& vectors) {
    vectors.resize(file.readCount(1 + sizeof(M_Vector3)));
    for (M_Vector3& vector : vectors) file >> vector;
}

static void write(R_MemoryFile& file, const MeshVertexChunk& vertices) {
    file.createChunk(MeshVertexId, 1);
    // One count serves both lists, so normals must be as long as positions.
    file << static_cast<unsigned>(vertices.positions.size());
    writeBulk(file, vertices.positions);
    writeBulk(file, vertices.normals);
    writeGroups(file, vertices.groups, 1);
    file.closeChunk();
}

// A damaged mesh may hold a part twice, in two versions: nothing of the first stays.
static void read(R_MemoryFile::Chunk& data, MeshVertexChunk& vertices) {
    vertices.clear();
    vertices.current = data.getVersion();
    if (vertices.current) {
        const unsigned count = data.readCount<unsigned>(2 * sizeof(M_Vector3));
        readBulk(data, vertices.positions, count);
        readBulk(data, vertices.normals, count);
        readGroups(data, vertices.groups, 1, count);
    } else {
        readVectors(data, vertices.positions);
        // The old layout has no normals here. Conversion copies one along with each position it
        // uses, so the list must be as long as positions.
        vertices.normals.assign(vertices.positions.size(), {});
    }
}

static void write(R_MemoryFile& file, const MeshTriangleChunk& triangles) {
    file.createChunk(MeshTriangleId, 1);
    file << static_cast<unsigned>(triangles.indices.size());
    writeBulk(file, triangles.indices);
    writeGroups(file, triangles.groups, 3);
    file.closeChunk();
}

static void read(R_MemoryFile::Chunk& data, MeshTriangleChunk& triangles) {
    triangles.clear();
    triangles.current = data.getVersion();
    if (triangles.current) {
        readBulk(data, triangles.indices, data.readCount<unsigned>(2));
        readGroups(data, triangles.groups, 3, triangles.indices.size());
    } else {
        readPolygons(data, triangles.legacyPolygons);
        triangles.indices.assign(3 * triangles.legacyPolygons.size(), 0);
    }
}

static void write(R_MemoryFile& file, const MeshMaterialNameChunk& materials) {
    file.createChunk(MeshMaterialNameId, 1);
    file.writeCount(materials.names.size());
    for (const R_String& name : materials.names) file << name;
    file.closeChunk();
}

static void read(R_MemoryFile::Chunk& data, MeshMaterialNameChunk& materials) {
    materials.names.resize(data.readCount(3));
    for (R_String& name : materials.names) data >> name;
    if (data.getVersion()) return;
    materials.legacyNumbers.resize(data.readCount(2));
    for (int& number : materials.legacyNumbers) data >> number;
}

static void write(R_MemoryFile& file, const MeshTexCoordSet& set) {
    file.createChunk(MeshTexCoordId, 1);
    file << set.channel << static_cast<unsigned>(set.coordinates.size());
    writeBulk(file, set.coordinates);
    writeGroups(file, set.groups, 1);
    file.closeChunk();
}

static void read(R_MemoryFile::Chunk& data, MeshTexCoordSet& set) {
    // No clear is needed: the mesh reader empties all sets first and fills each slot at most once.
    set.current = data.getVersion();
    if (set.current) {
        data >> set.channel;
        readBulk(data, set.coordinates, data.readCount<unsigned>(sizeof(M_Vector3)));
        readGroups(data, set.groups, 1, set.coordinates.size());
    } else {
        int channel, unused;
        data >> channel;
        set.channel = static_cast<unsigned>(channel);
        readPolygons(data, set.legacyPolygons);
        // Two values stand between the polygons and the coordinates and must be read to reach the
        // latter.
        data >> unused >> unused;
        readVectors(data, set.coordinates);
    }
}

R_MemoryFile& operator<<(R_MemoryFile& file, const MeshChunk& mesh) {
    file.createChunk(MeshId, 2);
    file << mesh.node;
    if (mesh.vertices) write(file, *mesh.vertices);
    if (mesh.triangles) write(file, *mesh.triangles);
    if (mesh.materialNames) write(file, *mesh.materialNames);
    // Reading fills the slots in file order, so a set's slot need not match its channel number,
    // which is stored in the set.
    for (unsigned channel = 0; channel < 2; ++channel)
        if (mesh.channels[channel]) write(file, *mesh.channels[channel]);
    if (mesh.instanceSource) {
        file.createChunk(MeshInstanceId, 0);
        file << *mesh.instanceSource;
        file.closeChunk();
    }
    file.closeChunk();
    return file;
}

R_MemoryFile& operator>>(R_MemoryFile& file, MeshChunk& mesh) {
    R_MemoryFile::Chunk data = file.takeChunk();
    mesh.clear();
    auto channel = mesh.channels.begin();
    for (R_MemoryFile::Chunk part = data.peekChunk(); part.isValid(); data.peekChunk(part)) {
        switch (part.getID()) {
        case NodeId:
            // Peeking leaves data in front of the inner chunk. The node takes its chunk from data
            // itself and so moves it on; continue avoids the skipChunk below, which would drop the
            // next part. The other cases read through part and need that skip, as do unknown ids.
            data >> mesh.node;
            continue;
        case MeshVertexId:
            read(part, mesh.vertices.fill());
            break;
        case MeshTriangleId:
            read(part, mesh.triangles.fill());
            break;
        case MeshFaceMaterialId: {
            Vector<unsigned>& materials = mesh.faceMaterials.fill();
            materials.resize(part.readCount(2));
            for (unsigned& material : materials) part >> material;
            break;
        }
        case MeshMaterialNameId:
            read(part, mesh.materialNames.fill());
            break;
        case MeshTexCoordId:
            // Sets after the tenth find no slot and are skipped like unknown parts.
            if (channel != mesh.channels.end()) read(part, (channel++)->fill());
            break;
        case MeshInstanceId:
            part >> mesh.instanceSource.fill();
            break;
        }
        data.skipChunk();
    }
    if (data.getVersion() < 2 && !mesh.convertLegacy()) data.throwDataError();
    if (!mesh.isConsistent()) data.throwDataError();
    return file;
}

} // namespace QM2
