/*
 * Cleans up triangle meshes by compacting their arrays in place. Remove faces before calling
 * DeleteIsoVerts, so that vertices which only those faces used go too.
 */
#include "platform/max/Mesh.h"

#include <algorithm>

namespace max {

// Sizes the channel to the present number of vertices, with zeros for new values, so fill verts
// first.
void Mesh::setVDataSupport(int channel, bool support) {
    if (support)
        m_vertexData[channel].resize(verts.size());
    else
        m_vertexData.erase(channel);
}

// Since kept never passes i, the condition still sees face i and its texture and colour faces
// unchanged.
template <class Condition> void Mesh::removeFaces(Condition&& isBad) {
    std::size_t kept = 0;
    for (std::size_t i = 0; i < faces.size(); ++i) {
        if (isBad(i)) continue;
        faces[kept] = faces[i];
        if (i < tvFace.size()) tvFace[kept] = tvFace[i];
        if (i < vcFace.size()) vcFace[kept] = vcFace[i];
        ++kept;
    }
    faces.resize(kept);
    tvFace.resize(std::min(tvFace.size(), kept));
    vcFace.resize(std::min(vcFace.size(), kept));
}

void Mesh::RemoveDegenerateFaces() {
    removeFaces([this](std::size_t i) {
        const auto& v = faces[i].v;
        return v[0] == v[1] || v[1] == v[2] || v[2] == v[0];
    });
}

// A face also goes when just its texture or colour corners are out of range.
void Mesh::RemoveIllegalFaces() {
    const auto outside = [](const std::array<DWORD, 3>& corners, const std::vector<Point3>& vertices) {
        return std::ranges::any_of(corners, [&](DWORD corner) { return corner >= vertices.size(); });
    };
    removeFaces([&](std::size_t i) {
        return outside(faces[i].v, verts) || (i < tvFace.size() && outside(tvFace[i].t, tVerts)) ||
               (i < vcFace.size() && outside(vcFace[i].t, vertCol));
    });
}

void Mesh::DeleteIsoVerts() {
    // First marks the used vertices, then holds their new numbers. With four vertices and one face
    // on 0, 2 and 3, vertex 1 goes and the face becomes 0, 1, 2.
    std::vector<DWORD> place(verts.size(), 0);
    for (const Face& face : faces)
        for (const DWORD corner : face.v)
            if (corner < place.size()) place[corner] = 1;
    DWORD kept = 0;
    for (std::size_t i = 0; i < verts.size(); ++i) {
        if (!place[i]) continue;
        verts[kept] = verts[i];
        if (!normals.empty()) normals[kept] = normals[i];
        // Each channel needs a value for every vertex, so that it moves along with them.
        for (auto& [channel, values] : m_vertexData) values[kept] = values[i];
        place[i] = kept++;
    }
    verts.resize(kept);
    if (!normals.empty()) normals.resize(kept);
    for (auto& [channel, values] : m_vertexData) values.resize(kept);
    for (Face& face : faces)
        for (DWORD& corner : face.v)
            if (corner < place.size()) corner = place[corner];
}

} // namespace max
