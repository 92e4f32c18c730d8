#include "tools/modelhost/MeshReader.h"

#include <algorithm>
#include <numeric>

using namespace max;

static int attribute(const tinygltf::Primitive& primitive, const char* name) {
    const auto found = primitive.attributes.find(name);
    return found == primitive.attributes.end() ? -1 : found->second;
}

std::vector<MeshReader::Vertex> MeshReader::readVertices(const tinygltf::Primitive& primitive) const {
    const std::vector<double> places = m_file.numbers(attribute(primitive, "POSITION"), 3);
    std::vector<Vertex> vertices(places.size() / 3);
    const auto take = [&](const std::vector<double>& values, std::size_t components, std::size_t at) {
        if (values.size() != vertices.size() * components)
            m_file.fail("the attributes of a mesh differ in their number");
        for (std::size_t i = 0; i < vertices.size(); ++i)
            std::copy_n(&values[i * components], components, &vertices[i][at]);
    };
    if (vertices.empty()) return vertices;
    take(places, 3, 0);
    if (const int normals = attribute(primitive, "NORMAL"); normals >= 0)
        take(m_file.numbers(normals, 3), 3, 3);
    if (const int joints = attribute(primitive, "JOINTS_0"); joints >= 0) {
        take(m_file.numbers(joints, 4), 4, 6);
        take(m_file.numbers(attribute(primitive, "WEIGHTS_0"), 4), 4, 10);
    }
    return vertices;
}

// Strips and fans become triangles, three corners for each.
std::vector<DWORD> MeshReader::readCorners(const tinygltf::Primitive& primitive, std::size_t vertices) const {
    std::vector<DWORD> list;
    if (primitive.indices < 0) {
        list.resize(vertices);
        std::iota(list.begin(), list.end(), 0);
    } else {
        for (const double index : m_file.numbers(primitive.indices, 1)) {
            if (index < 0 || index >= double(vertices)) m_file.fail("a triangle has a corner in no vertex");
            list.push_back(DWORD(index));
        }
    }
    std::vector<DWORD> corners;
    if (list.size() < 3) return corners;
    switch (primitive.mode) {
    case TINYGLTF_MODE_TRIANGLE_STRIP:
        for (std::size_t i = 2; i < list.size(); ++i)
            corners.insert(corners.end(), {list[i - 2], list[i - 1 + i % 2], list[i - i % 2]});
        break;
    case TINYGLTF_MODE_TRIANGLE_FAN:
        for (std::size_t i = 2; i < list.size(); ++i)
            corners.insert(corners.end(), {list[0], list[i - 1], list[i]});
        break;
    case TINYGLTF_MODE_TRIANGLES:
    case -1: // not said
        list.resize(list.size() / 3 * 3);
        return list;
    }
    return corners;
}

// A mesh has a set of coordinates as soon as one of its parts does. The other parts lie in one spot of it.
void MeshReader::addCoordinates(const tinygltf::Primitive& primitive, const char* name, std::size_t vertices,
                                const std::vector<DWORD>& corners, std::vector<Point3>& coordinates,
                                std::vector<TVFace>& faces) const {
    const int accessor = attribute(primitive, name);
    const auto before = DWORD(coordinates.size());
    if (accessor >= 0) {
        const std::vector<double> values = m_file.numbers(accessor, 2);
        if (values.size() != 2 * vertices) m_file.fail("the attributes of a mesh differ in their number");
        for (std::size_t i = 0; i < values.size(); i += 2) // the scene counts v from the bottom
            coordinates.emplace_back(float(values[i]), float(-values[i + 1]), 0.0f);
    }
    if (coordinates.empty()) return;
    faces.resize(mesh.faces.size());
    if (accessor < 0) return;
    TVFace* const own = faces.data() + faces.size() - corners.size() / 3;
    for (std::size_t i = 0; i < corners.size(); ++i) own[i / 3].t[i % 3] = before + corners[i];
}

DWORD MeshReader::placeOf(const Vertex& vertex) {
    const auto [place, isNew] = m_places.try_emplace(vertex, DWORD(mesh.verts.size()));
    if (!isNew) return place->second;
    mesh.verts.emplace_back(float(vertex[0]), float(vertex[1]), float(vertex[2]));
    std::vector<Weight>& own = weights.emplace_back();
    double sum = 0;
    for (std::size_t i = 10; i < 14; ++i) sum += std::max(vertex[i], 0.0);
    if (sum <= 0) {
        own.push_back({int(vertex[6]), 1}); // which holds the vertex where it was made
        return place->second;
    }
    for (std::size_t i = 0; i < 4; ++i)
        if (vertex[10 + i] > 0) own.push_back({int(vertex[6 + i]), float(vertex[10 + i] / sum)});
    return place->second;
}

void MeshReader::add(const tinygltf::Primitive& primitive, unsigned short material) {
    const std::vector<Vertex> vertices = readVertices(primitive);
    const std::vector<DWORD> corners = readCorners(primitive, vertices.size());
    // Without normals the faces are flat.
    const DWORD smoothing = attribute(primitive, "NORMAL") >= 0;

    for (std::size_t i = 0; i < corners.size(); i += 3) {
        Face& face = mesh.faces.emplace_back();
        for (std::size_t corner = 0; corner < 3; ++corner)
            face.v[corner] = placeOf(vertices[corners[i + corner]]);
        face.smGroup = smoothing;
        face.matID = material;
    }
    addCoordinates(primitive, "TEXCOORD_0", vertices.size(), corners, mesh.tVerts, mesh.tvFace);
    addCoordinates(primitive, "TEXCOORD_1", vertices.size(), corners, mesh.vertCol, mesh.vcFace);
}
