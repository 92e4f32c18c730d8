#pragma once

#include "models/records/MeshChunk.h"
#include "platform/max/Mesh.h"

// A mesh on its way from the scene, where faces carry everything, to the engine, where vertices do: each has
// one normal and one place in every picture, and belongs to one material.
class MeshArrays {
public:
    // The scene counts corners counter-clockwise. The engine's space is mirrored, and its faces turn the
    // other way, unless `keepOrder` says that the matrix mirrors them too.
    MeshArrays(const max::Mesh& mesh, const max::Matrix3& matrix, float scale, bool keepOrder);

    // For each vertex, a number that it and its copies keep.
    void setSources(std::vector<int> sources) { m_sources = std::move(sources); }

    // A vertex of faces that are not smooth together becomes several. What an artist has set stays.
    void makeNormals();
    // So does one that lies in several places of a picture.
    void splitByCoordinates();
    // Parts vertices and triangles into a group for each material, and one more for faces without. Returns
    // the vertices' sources in the record's order. False when a group has more vertices than triangles can
    // number.
    bool fill(QM2::MeshChunk& record, const std::vector<int>& faceMaterials, std::vector<int>& sources) const;

private:
    struct CoordinateSet {
        std::vector<M_Vector3> coordinates;
        std::vector<int> corners;      // for each corner of the mesh
        std::vector<M_Vector3> values; // for each vertex
    };

    static std::vector<int> cornersOf(const std::array<DWORD, 3>& (*corners)(const max::Mesh&, std::size_t),
                                      const max::Mesh& mesh, bool keepOrder);
    void addSet(const std::vector<max::Point3>& coordinates, std::vector<int> corners);
    int copyVertex(int vertex);
    M_Vector3 faceNormal(std::size_t face) const;

    std::vector<M_Vector3> m_positions, m_normals;
    std::vector<M_Vector3> m_setNormals; // as in the scene: for each vertex, or none
    std::vector<int> m_corners;          // three for each face
    std::vector<DWORD> m_smoothing;
    std::vector<CoordinateSet> m_sets;
    std::vector<int> m_sources;
    std::vector<int> m_isolated; // vertices without a face
};
