/*
 * Turns the primitives of a glTF mesh into one mesh of the scene, with joint weights beside it.
 * For each primitive, add() reads the vertices and the triangle corners, joins equal vertices
 * through placeOf(), and then gives the new faces their texture coordinates. The vertices found so
 * far are kept between calls, so primitives that touch share vertices too. Normals and weights run
 * parallel to the mesh's vertices and have to grow together with them.
 */
#include "tools/modelhost/MeshReader.h"

#include <algorithm>
#include <numeric>

using namespace max;

static int attribute(const tinygltf::Primitive& primitive, const char* name) {
    const auto found = primitive.attributes.find(name);
    return found == primitive.attributes.end() ? -1 : found->second;
}

// Spreads a flat list over one field of the vertices, N numbers for each. Two vertices and N = 3
// need six values; with another count the copy would read past the end or mix up vertices.
template <std::size_t N> void MeshReader::take(std::vector<Vertex>& vertices,
                                               const std::vector<double>& values,
                                               std::array<double, N> Vertex::*part) const {
    if (values.size() != vertices.size() * N) m_file.fail("the attributes of a mesh differ in their number");
    for (std::size_t i = 0; i < vertices.size(); ++i)
        std::copy_n(&values[i * N], N, (vertices[i].*part).begin());
}

std::vector<MeshReader::Vertex> MeshReader::readVertices(const tinygltf::Primitive& primitive) const {
    const std::vector<double> places = m_file.numbers(attribute(primitive, "POSITION"), 3);
    // The positions decide how many vertices there are, and take() holds the other attributes to
    // that number.
    std::vector<Vertex> vertices(places.size() / 3);
    take(vertices, places, &Vertex::place);
    if (const int normals = attribute(primitive, "NORMAL"); normals >= 0)
        take(vertices, m_file.numbers(normals, 3), &Vertex::normal);
    if (const int joints = attribute(primitive, "JOINTS_0"); joints >= 0) {
        take(vertices, m_file.numbers(joints, 4), &Vertex::joints);
        take(vertices, m_file.numbers(attribute(primitive, "WEIGHTS_0"), 4), &Vertex::weights);
    }
    return vertices;
}

// Strips and fans become triangles, three corners for each.
std::vector<DWORD> MeshReader::readCorners(const tinygltf::Primitive& primitive, std::size_t vertices) const {
    std::vector<DWORD> list;
    // Without indices the vertices are used in the order in which they stand.
    if (primitive.indices < 0) {
        list.resize(vertices);
        std::iota(list.begin(), list.end(), 0);
    } else {
        for (const double index : m_file.numbers(primitive.indices, 1)) {
            // Tested before the cast to DWORD, and the only such test: add() uses the corners as
            // indices without looking again.
            if (index < 0 || index >= double(vertices)) m_file.fail("a triangle has a corner in no vertex");
            list.push_back(DWORD(index));
        }
    }
    std::vector<DWORD> corners;
    if (list.size() < 3) return corners;
    switch (primitive.mode) {
    case TINYGLTF_MODE_TRIANGLE_STRIP:
        // Every second triangle of a strip has its last two corners swapped, or it would face the
        // other way. Corners 0 1 2 3 give 0 1 2 for i = 2 and 1 3 2 for i = 3.
        for (std::size_t i = 2; i < list.size(); ++i)
            corners.insert(corners.end(), {list[i - 2], list[i - 1 + i % 2], list[i - i % 2]});
        break;
    case TINYGLTF_MODE_TRIANGLE_FAN:
        for (std::size_t i = 2; i < list.size(); ++i)
            corners.insert(corners.end(), {list[0], list[i - 1], list[i]});
        break;
    case TINYGLTF_MODE_TRIANGLES:
    case -1: // not said
        // Corners that fill no triangle are dropped, 8 become 6, as add() takes them by threes.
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
    // Corners count within their primitive, the list goes on through the whole mesh. After 100
    // coordinates of earlier parts, corner 2 means entry 102.
    const auto before = DWORD(coordinates.size());
    if (accessor >= 0) {
        const std::vector<double> values = m_file.numbers(accessor, 2);
        if (values.size() != 2 * vertices) m_file.fail("the attributes of a mesh differ in their number");
        for (std::size_t i = 0; i < values.size(); i += 2) // the scene counts v from the bottom
            coordinates.emplace_back(float(values[i]), float(-values[i + 1]), 0.0f);
    }
    if (coordinates.empty()) return;
    // This also makes up the faces of earlier parts that had no such set, so that the list matches
    // the mesh's faces one to one.
    faces.resize(mesh.faces.size());
    if (accessor < 0) return;
    // The faces of this primitive are the last ones, three corners each. So add() must have made
    // them before, and none after them.
    TVFace* const own = faces.data() + faces.size() - corners.size() / 3;
    for (std::size_t i = 0; i < corners.size(); ++i) own[i / 3].t[i % 3] = before + corners[i];
}

// The joints that hold a vertex, with shares that make up 1.
template <class Vertex> static std::vector<MeshReader::Weight> weightsOf(const Vertex& vertex) {
    // The limits keep the conversion to int within its range; a number that is out of bounds stays
    // recognizable as -1 or 65536.
    const auto joint = [&](std::size_t i) { return int(std::clamp(vertex.joints[i], -1.0, 65536.0)); };
    double sum = 0;
    for (const double weight : vertex.weights) sum += std::max(weight, 0.0);
    if (sum <= 0) return {{joint(0), 1}}; // which holds the vertex where it was made
    // Weights of 2, 1, 1 and 0 become shares of 0.5, 0.25 and 0.25, and the joint with 0 is left
    // out.
    std::vector<MeshReader::Weight> weights;
    for (std::size_t i = 0; i < vertex.weights.size(); ++i)
        if (vertex.weights[i] > 0) weights.push_back({joint(i), float(vertex.weights[i] / sum)});
    return weights;
}

// Along the seams of a picture most programs write the normals of one vertex with small differences.
static bool isSmoothBetween(const Point3& a, const Point3& b) {
    constexpr float cosine = 0.99863f;                                               // of 3 degrees
    // Comparing with the product of the lengths spares a division by zero. A normal of no length
    // has a dot product of 0 with any other, and 0 >= 0 would make it fit them all; the test for >
    // 0 prevents that. Two such normals are still equal.
    return a == b || (a.dot(b) > 0 && a.dot(b) >= cosine * a.length() * b.length()); // some have none
}

// Finds the vertex of the mesh for one of the file, or adds it. Only vertices at exactly the same
// position are compared, and the first that fits is taken with its own normal, so small
// differences do not add up from vertex to vertex. Different weights keep vertices apart, as they
// would move apart.
DWORD MeshReader::placeOf(const Vertex& vertex) {
    const Point3 normal(float(vertex.normal[0]), float(vertex.normal[1]), float(vertex.normal[2]));
    const std::vector<Weight> own = weightsOf(vertex);
    std::vector<DWORD>& here = m_places[vertex.place];
    for (const DWORD other : here)
        if (isSmoothBetween(mesh.normals[other], normal) && weights[other] == own) return other;
    // The index is noted before the vertex is added, when the size is still the index it will get.
    here.push_back(DWORD(mesh.verts.size()));
    mesh.verts.emplace_back(float(vertex.place[0]), float(vertex.place[1]), float(vertex.place[2]));
    mesh.normals.push_back(normal);
    weights.push_back(own);
    return here.back();
}

void MeshReader::add(const tinygltf::Primitive& primitive, unsigned short material) {
    const std::vector<Vertex> vertices = readVertices(primitive);
    const std::vector<DWORD> corners = readCorners(primitive, vertices.size());
    // Without normals the faces are flat.
    const DWORD smoothing = attribute(primitive, "NORMAL") >= 0;

    for (std::size_t i = 0; i < corners.size(); i += 3) {
        // The reference holds through the loop, as placeOf() adds vertices but no faces.
        Face& face = mesh.faces.emplace_back();
        for (std::size_t corner = 0; corner < 3; ++corner)
            face.v[corner] = placeOf(vertices[corners[i + corner]]);
        face.smGroup = smoothing;
        face.matID = material;
    }
    // The engine lays a material's picture by the first set, wherever the file has it.
    const char *first = "TEXCOORD_0", *second = "TEXCOORD_1";
    // If the base color uses set 1, that set goes to tVerts and set 0 to vertCol. A primitive
    // without a material keeps the usual order.
    if (primitive.material >= 0 && m_file.at(m_file.model().materials, primitive.material, "material")
                                           .pbrMetallicRoughness.baseColorTexture.texCoord == 1)
        std::swap(first, second);
    addCoordinates(primitive, first, vertices.size(), corners, mesh.tVerts, mesh.tvFace);
    addCoordinates(primitive, second, vertices.size(), corners, mesh.vertCol, mesh.vcFace);
}
