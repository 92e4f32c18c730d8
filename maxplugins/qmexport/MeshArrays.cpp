/*
 * Turns a Max mesh into arrays in which each vertex has one normal and one value in each
 * coordinate set, and writes them out grouped by material. The constructor moves everything to the
 * engine's axes; makeNormals() and splitByCoordinates() then append copies of vertices where
 * corners disagree and point the corners to them; fill() needs the results of both. Normals come
 * first: once the vertices are split along a texture seam, the faces on its two sides share none,
 * and the shading would break there.
 */
#include "maxplugins/qmexport/MeshArrays.h"

#include <algorithm>
#include <numeric>

using namespace max;

MeshArrays::MeshArrays(const Mesh& mesh, const Matrix3& matrix, float scale, bool keepOrder) {
    m_positions.reserve(mesh.verts.size());
    for (const Point3& vertex : mesh.verts) {
        const M_Vector3 place(M_Vector3d(vertex) * matrix);
        // Negating z mirrors the mesh and would turn its faces inside out, which is why
        // cornersOf() reverses their corners. With a matrix that mirrors as well the two cancel
        // out, and the order has to stay.
        m_positions.push_back(M_Vector3(place.x, place.y, -place.z) * scale);
    }
    // Positions doubled in x need normals halved in x: the slope (1, -1, 0) becomes (2, -1, 0),
    // and its normal (1, 1, 0) has to become (0.5, 1, 0) to stay at a right angle. There has to be
    // one normal for each vertex, since copyVertex() looks them up by vertex number.
    if (!mesh.normals.empty()) {
        // They stay upright on what is stretched.
        const M_Matrix3d turned = Inverse(matrix).rotation.transposed();
        for (const Point3& normal : mesh.normals) {
            const M_Vector3 along(M_Vector3d(normal) * turned);
            m_setNormals.push_back(M_Vector3(along.x, along.y, -along.z).normalizeSafe());
        }
    }
    m_corners = cornersOf(
        [](const Mesh& m, std::size_t i) -> const auto& { return m.faces[i].v; }, mesh, keepOrder);
    m_smoothing.reserve(mesh.faces.size());
    for (const Face& face : mesh.faces) m_smoothing.push_back(face.smGroup);
    // Corners are found at the same place in all lists, so a set is taken only if it has as many
    // faces as the mesh.
    if (!mesh.tVerts.empty() && mesh.tvFace.size() == mesh.faces.size())
        addSet(mesh.tVerts, cornersOf(
                                [](const Mesh& m, std::size_t i) -> const auto& { return m.tvFace[i].t; },
                                mesh, keepOrder));
    // Without texture coordinates this becomes set 0.
    if (!mesh.vertCol.empty() && mesh.vcFace.size() == mesh.faces.size())
        addSet(mesh.vertCol, cornersOf(
                                 [](const Mesh& m, std::size_t i) -> const auto& { return m.vcFace[i].t; },
                                 mesh, keepOrder));

    // Has to be found out before any copies are made: makeNormals() can leave an original without
    // corners, and that one must not be exported as isolated.
    std::vector<bool> isUsed(m_positions.size());
    for (const int vertex : m_corners) isUsed[std::size_t(vertex)] = true;
    for (std::size_t i = 0; i < isUsed.size(); ++i)
        if (!isUsed[i]) m_isolated.push_back(int(i));
    m_sources.resize(m_positions.size());
    std::iota(m_sources.begin(), m_sources.end(), 0);
}

std::vector<int> MeshArrays::cornersOf(const std::array<DWORD, 3>& (*corners)(const Mesh&, std::size_t),
                                       const Mesh& mesh, bool keepOrder) {
    std::vector<int> result;
    result.reserve(3 * mesh.faces.size());
    for (std::size_t face = 0; face < mesh.faces.size(); ++face) {
        const std::array<DWORD, 3>& v = corners(mesh, face);
        // Reversed, 5, 6, 7 becomes 7, 6, 5. All sets need the same `keepOrder` as the positions,
        // or coordinates would go to the wrong corners.
        for (const std::size_t corner : {0, 1, 2}) result.push_back(int(v[keepOrder ? corner : 2 - corner]));
    }
    return result;
}

void MeshArrays::addSet(const std::vector<Point3>& coordinates, std::vector<int> corners) {
    CoordinateSet& set = m_sets.emplace_back();
    set.corners = std::move(corners);
    set.coordinates.reserve(coordinates.size());
    // The third number means nothing to a picture, and its rows go down.
    for (const Point3& point : coordinates) set.coordinates.emplace_back(point.x, -point.y, 0.0f);
}

// Extends each list already filled, so that the new number is valid in all of them; those still
// empty are filled later at their full length. The corners are left to the caller.
int MeshArrays::copyVertex(int vertex) {
    const auto copy = [vertex](auto& list) {
        const auto value = list[std::size_t(vertex)]; // which may move
        list.push_back(value);
    };
    copy(m_positions);
    copy(m_sources);
    if (!m_normals.empty()) copy(m_normals);
    if (!m_setNormals.empty()) copy(m_setNormals);
    for (CoordinateSet& set : m_sets)
        if (!set.values.empty()) copy(set.values);
    return int(m_positions.size()) - 1;
}

// --------------------------------------------------------------------------------------------------- normals

M_Vector3 MeshArrays::faceNormal(std::size_t face) const {
    const M_Vector3 &a = m_positions[std::size_t(m_corners[3 * face])],
                    &b = m_positions[std::size_t(m_corners[3 * face + 1])],
                    &c = m_positions[std::size_t(m_corners[3 * face + 2])];
    // At length 1, large and small faces weigh the same in the normal of a vertex.
    return ((b - a) ^ (c - a)).normalizeSafe();
}

// Of the faces around a vertex, the first of those that are smooth together with most others. `isOne` tells
// that it is with all of them.
static int seedFace(const std::vector<int>& faces, const std::vector<DWORD>& smoothing, bool& isOne) {
    std::vector<DWORD> seen; // many faces have the same groups
    // Below any count, so that a face without groups, which is smooth with none and counts 0, can
    // still be the seed.
    std::ptrdiff_t most = -1;
    int seed = -1;
    for (const int face : faces) {
        const DWORD groups = smoothing[std::size_t(face)];
        if (std::ranges::count(seen, groups)) continue;
        seen.push_back(groups);
        const std::ptrdiff_t count = std::ranges::count_if(
            faces, [&](int other) { return (smoothing[std::size_t(other)] & groups) != 0; });
        if (count > most) most = count, seed = face;
        if (count == std::ptrdiff_t(faces.size())) break;
    }
    isOne = most == std::ptrdiff_t(faces.size());
    return seed;
}

// Takes faces away from each vertex, a seed and those smooth with it at a time, and gives each
// such bunch a copy of the vertex with its own normal. The rest keeps the vertex once one face is
// smooth with all of it. Of four faces with the groups 1, 1, 2, 2, the first two go to a copy and
// the last two stay.
void MeshArrays::makeNormals() {
    const std::size_t faceCount = m_smoothing.size(), vertexCount = m_positions.size();
    std::vector<M_Vector3> faceNormals(faceCount);
    std::vector<int> begin(vertexCount + 1), list(3 * faceCount); // the faces of each vertex
    // Counts the corners of each vertex one place further on, so that the sums become starting
    // places: 2, 1 and 3 corners give 0, 2, 3, 6, and the faces of vertex 1 begin at 2.
    for (const int vertex : m_corners) ++begin[std::size_t(vertex) + 1];
    std::partial_sum(begin.begin(), begin.end(), begin.begin());
    std::vector<int> end(begin.begin(), begin.end() - 1);
    for (std::size_t face = 0; face < faceCount; ++face) {
        faceNormals[face] = faceNormal(face);
        for (const std::size_t corner : {0, 1, 2})
            list[std::size_t(end[std::size_t(m_corners[3 * face + corner])]++)] = int(face);
    }

    const auto normalOf = [&](const std::vector<int>& faces) {
        M_Vector3 sum;
        for (const int face : faces) sum += faceNormals[std::size_t(face)];
        return sum.normalizeSafe();
    };
    // Filled before the first copy, as copyVertex() passes over an empty list. The loop ends at
    // the old vertex count because copies have their normal as soon as they are made.
    m_normals.assign(vertexCount, {});
    std::vector<int> faces, moving;
    for (std::size_t vertex = 0; vertex < vertexCount; ++vertex) {
        faces.assign(list.begin() + begin[vertex], list.begin() + begin[vertex + 1]);
        while (!faces.empty()) {
            bool isOne;
            const int seed = seedFace(faces, m_smoothing, isOne);
            if (isOne) {
                m_normals[vertex] = normalOf(faces);
                break;
            }
            // The others stay, in their order.
            moving.clear();
            std::erase_if(faces, [&](int face) {
                // A face without groups shares none even with itself. If the seed were not named
                // here, nothing would move and the loop would not end.
                const bool moves =
                    face == seed || (m_smoothing[std::size_t(face)] & m_smoothing[std::size_t(seed)]);
                if (moves) moving.push_back(face);
                return moves;
            });
            const int copy = copyVertex(int(vertex));
            m_normals[std::size_t(copy)] = normalOf(moving);
            for (const int face : moving)
                for (const std::size_t corner : {0, 1, 2})
                    if (int& v = m_corners[3 * std::size_t(face) + corner]; v == int(vertex)) v = copy;
        }
    }
    // Normals set in the mesh win over calculated ones, and zero means not set. The copies are in
    // this list too, so they keep the normal of their original.
    for (std::size_t vertex = 0; vertex < m_setNormals.size(); ++vertex)
        if (m_setNormals[vertex] != M_Vector3()) m_normals[vertex] = m_setNormals[vertex];
}

// ----------------------------------------------------------------------------------------------- coordinates

void MeshArrays::splitByCoordinates() {
    // A split for one set also copies the values of the sets before it, so these stay right.
    for (CoordinateSet& set : m_sets) {
        set.values.assign(m_positions.size(), {});
        // The copies of a vertex hang on each other; 0 ends them, as vertex 0 is nobody's copy.
        std::vector<int> next(m_positions.size(), -1); // -1: no value yet
        for (std::size_t corner = 0; corner < m_corners.size(); ++corner) {
            const M_Vector3& value = set.coordinates[std::size_t(set.corners[corner])];
            const int vertex = m_corners[corner];
            int& first = next[std::size_t(vertex)];
            if (first < 0) {
                first = 0;
                set.values[std::size_t(vertex)] = value;
                continue;
            }
            // Looks through the vertex and its copies for exactly this value. If the corners of
            // vertex 7 bring A, B, A, the first gives 7 its value, the second makes a copy, and
            // the third finds 7 again.
            int same = vertex;
            while (same >= 0 && set.values[std::size_t(same)] != value)
                same = next[std::size_t(same)] ? next[std::size_t(same)] : -1;
            if (same < 0) {
                same = copyVertex(vertex);
                set.values[std::size_t(same)] = value;
                // The copy goes in right behind the vertex: 7, 10 becomes 7, 11, 10. `first` must
                // not be used after this, as the list may have moved.
                next.push_back(next[std::size_t(vertex)]);
                next[std::size_t(vertex)] = same;
            }
            m_corners[corner] = same;
        }
    }
}

// ---------------------------------------------------------------------------------------------------- groups

bool MeshArrays::fill(QM2::MeshChunk& record, const std::vector<int>& faceMaterials,
                      std::vector<int>& sources) const {
    sources.clear();
    if (m_positions.empty()) return true; // a bone
    const std::size_t materials = record.materialNames ? record.materialNames->names.size() : 0;
    // The extra group at the end takes faces with a negative material number. It is dropped if
    // empty; otherwise a material without a name is added, so that groups and names still match.
    std::vector<std::vector<std::size_t>> groups(materials + 1);
    for (std::size_t face = 0; face < m_smoothing.size(); ++face)
        groups[faceMaterials[face] < 0 ? materials : std::size_t(faceMaterials[face])].push_back(face);
    if (materials && groups.back().empty())
        groups.pop_back();
    else if (materials)
        record.materialNames.fill().names.emplace_back();

    QM2::MeshVertexChunk& vertices = record.vertices.fill();
    QM2::MeshTriangleChunk& triangles = record.triangles.fill();
    for (std::size_t set = 0; set < m_sets.size(); ++set) record.channels[set].fill().channel = unsigned(set);

    std::vector<int> place(m_positions.size(), -1); // of a vertex within the group
    std::vector<int> members;
    // Numbers vertices by first use within the group: the corners 9, 4, 9 give 0, 1, 0.
    const auto placeOf = [&](int vertex) {
        int& found = place[std::size_t(vertex)];
        if (found < 0) {
            found = int(members.size());
            members.push_back(vertex);
        }
        return found;
    };
    for (const std::vector<std::size_t>& faces : groups) {
        for (const std::size_t face : faces)
            for (const std::size_t corner : {0, 1, 2})
                triangles.indices.push_back(
                    static_cast<unsigned short>(placeOf(m_corners[3 * face + corner])));
        // No face leads to isolated vertices, so they are added to the last group by hand.
        if (&faces == &groups.back())
            for (const int vertex : m_isolated) placeOf(vertex);
        // Indices have 16 bits and count from the start of their group, so each group may have
        // 65536 vertices. On failure the record is left half filled.
        if (members.size() > 0x10000) return false;
        for (const int vertex : members) {
            const std::size_t i = std::size_t(vertex);
            vertices.positions.push_back(m_positions[i]);
            vertices.normals.push_back(m_normals[i]);
            for (std::size_t set = 0; set < m_sets.size(); ++set)
                record.channels[set].fill().coordinates.push_back(m_sets[set].values[i]);
            sources.push_back(m_sources[i]);
            // The next group numbers its vertices anew, and one that both use is written twice.
            place[i] = -1;
        }
        QM2::appendRun(vertices.groups, unsigned(members.size()));
        QM2::appendRun(triangles.groups, unsigned(3 * faces.size()));
        members.clear();
    }
    // Coordinates were written side by side with the positions and so have the same groups.
    for (std::size_t set = 0; set < m_sets.size(); ++set)
        record.channels[set].fill().groups = vertices.groups;
    return true;
}
