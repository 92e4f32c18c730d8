#include "models/records/MeshChunk.h"

namespace QM2 {

// Old files number positions and the texture coordinates of each channel apart, polygon by polygon, and give
// each polygon a material. A vertex now carries all of it, so a position whose corners differ in texture
// coordinates becomes several vertices, and so does one at which materials meet.
namespace {

class Conversion {
public:
    explicit Conversion(MeshChunk& mesh)
        : m_mesh(mesh), m_vertices(mesh.vertices.fill()), m_triangles(mesh.triangles.fill()) {}

    bool run() {
        if (!sortPolygons()) return false;
        m_newest.assign(m_vertices.positions.size(), None);
        for (const GroupRun& group : m_groups)
            if (!convertGroup(group.of(m_sorted))) return false;
        finish();
        return true;
    }

private:
    static constexpr unsigned None = ~0u, LargestGroup = 0x10000;

    // The triangles of each material in their order. Without a list of materials all have the first.
    bool sortPolygons() {
        const std::size_t count = m_triangles.legacyPolygons.size();
        const bool materials = bool(m_mesh.faceMaterials);
        if (materials && m_mesh.faceMaterials->size() < count) return false;
        const std::size_t names = m_mesh.materialNames ? m_mesh.materialNames->names.size() : 0;
        Vector<Vector<unsigned>> byMaterial(std::max<std::size_t>(names, 1));
        for (unsigned polygon = 0; polygon < count; ++polygon) {
            const unsigned material = materials ? (*m_mesh.faceMaterials)[polygon] : 0;
            if (material >= byMaterial.size()) return false;
            if (m_triangles.legacyPolygons[polygon].count == 3) byMaterial[material].push_back(polygon);
        }
        for (const Vector<unsigned>& polygons : byMaterial) {
            appendRun(m_groups, static_cast<unsigned>(polygons.size()));
            m_sorted.insert(m_sorted.end(), polygons.begin(), polygons.end());
        }
        return true;
    }

    bool convertGroup(std::span<const unsigned> polygons) {
        m_groupStart = static_cast<unsigned>(m_positions.size());
        for (const unsigned polygon : polygons)
            for (int corner = 0; corner < 3; ++corner) {
                const unsigned vertex = vertexOf(polygon, corner);
                if (vertex == None || vertex - m_groupStart >= LargestGroup) return false;
                m_indices.push_back(static_cast<unsigned short>(vertex - m_groupStart));
            }
        appendRun(m_vertexGroups, static_cast<unsigned>(m_positions.size()) - m_groupStart);
        appendRun(m_indexGroups, static_cast<unsigned>(polygons.size() * 3));
        return true;
    }

    // The vertex of this group with the corner's position and coordinates, made when there is none yet.
    unsigned vertexOf(unsigned polygon, int corner) {
        const unsigned position = m_triangles.legacyPolygons[polygon].indices[corner];
        if (position >= m_vertices.positions.size()) return None;
        std::array<M_Vector3, MeshChunk::ChannelCount> coordinates;
        for (unsigned i = 0; i < MeshChunk::ChannelCount; ++i) {
            if (!m_mesh.channels[i]) continue;
            const MeshTexCoordSet& set = *m_mesh.channels[i];
            // A channel without polygons has one pair of coordinates for each position.
            unsigned index = position;
            if (!set.current) {
                if (polygon >= set.legacyPolygons.size()) return None;
                index = set.legacyPolygons[polygon].indices[corner];
            }
            if (index >= set.coordinates.size()) return None;
            coordinates[i] = set.coordinates[index];
        }

        // Copies are chained from the newest back; those of earlier groups come last and do not count.
        unsigned vertex = m_newest[position];
        while (vertex != None && vertex >= m_groupStart && !hasCoordinates(vertex, coordinates))
            vertex = m_older[vertex];
        if (vertex != None && vertex >= m_groupStart) return vertex;

        vertex = static_cast<unsigned>(m_positions.size());
        m_positions.push_back(m_vertices.positions[position]);
        m_normals.push_back(m_vertices.normals[position]);
        for (unsigned i = 0; i < MeshChunk::ChannelCount; ++i)
            if (m_mesh.channels[i]) m_coordinates[i].push_back(coordinates[i]);
        m_older.push_back(m_newest[position]);
        m_newest[position] = vertex;
        return vertex;
    }

    bool hasCoordinates(unsigned vertex, const std::array<M_Vector3, MeshChunk::ChannelCount>& wanted) const {
        for (unsigned i = 0; i < MeshChunk::ChannelCount; ++i)
            if (m_mesh.channels[i] && m_coordinates[i][vertex] != wanted[i]) return false;
        return true;
    }

    void finish() {
        m_vertices.clear();
        m_vertices.positions = std::move(m_positions);
        m_vertices.normals = std::move(m_normals);
        m_vertices.groups = m_vertexGroups;
        m_triangles.clear();
        m_triangles.indices = std::move(m_indices);
        m_triangles.groups = std::move(m_indexGroups);
        for (unsigned i = 0; i < MeshChunk::ChannelCount; ++i) {
            if (!m_mesh.channels[i]) continue;
            MeshTexCoordSet& set = m_mesh.channels[i].fill();
            set.coordinates = std::move(m_coordinates[i]);
            set.groups = m_vertexGroups;
            set.legacyPolygons.clear();
            set.current = true;
        }
    }

    MeshChunk& m_mesh;
    MeshVertexChunk& m_vertices;
    MeshTriangleChunk& m_triangles;

    Vector<unsigned> m_sorted;          // polygons by material
    GroupRuns m_groups;                 // of them
    Vector<unsigned> m_newest, m_older; // copy of each old position, and the copy before each new vertex
    unsigned m_groupStart = 0;

    Vector<M_Vector3> m_positions, m_normals;
    std::array<Vector<M_Vector3>, MeshChunk::ChannelCount> m_coordinates;
    Vector<unsigned short> m_indices;
    GroupRuns m_vertexGroups, m_indexGroups;
};

} // namespace

bool MeshChunk::convertLegacy() {
    // What already has groups needs nothing.
    if (!vertices || !triangles || triangles->current) return true;
    return Conversion(*this).run();
}

} // namespace QM2
