#pragma once

#include "platform/max/Mesh.h"
#include "tools/modelhost/GltfFile.h"

#include <map>

// Gathers a mesh of the file. There a vertex carries everything; in the scene, texture coordinates have
// vertices of their own. Vertices that differ in nothing else become one, or the seams of the textures would
// show as edges.
class MeshReader {
public:
    struct Weight {
        int joint; // of the skin
        float weight;

        bool operator==(const Weight&) const = default;
    };

    explicit MeshReader(const GltfFile& file) : m_file(file) {}

    // Points and lines are left out.
    void add(const tinygltf::Primitive& primitive, unsigned short material);

    max::Mesh mesh;
    std::vector<std::vector<Weight>> weights; // of each vertex; empty without a skin

private:
    struct Vertex {
        std::array<double, 3> place{}, normal{};
        std::array<double, 4> joints{}, weights{};
    };

    std::vector<Vertex> readVertices(const tinygltf::Primitive& primitive) const;
    template <std::size_t N> void take(std::vector<Vertex>& vertices, const std::vector<double>& values,
                                       std::array<double, N> Vertex::*part) const;
    std::vector<DWORD> readCorners(const tinygltf::Primitive& primitive, std::size_t vertices) const;
    // To the faces that come last; `corners` are theirs.
    void addCoordinates(const tinygltf::Primitive& primitive, const char* name, std::size_t vertices,
                        const std::vector<DWORD>& corners, std::vector<max::Point3>& coordinates,
                        std::vector<max::TVFace>& faces) const;
    DWORD placeOf(const Vertex& vertex);

    const GltfFile& m_file;
    std::map<std::array<double, 3>, std::vector<DWORD>> m_places; // the vertices at each
};
