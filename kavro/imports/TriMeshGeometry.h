#pragma once

#include "kavro/framework/UndoStack.h"
#include "kavro/imports/AsciiScene.h"
#include "scenedoc/geometry/TMVertex.h"

#include <cstdint>

class KV_Document;
class KV_LightmapPoolInterface;

// Vertices and triangles as a triangle mesh has them, made from those of a scene file. Corners share a vertex
// when they lie in one place of the mesh and of its texture, within one smoothing group.
class KV_TriMeshGeometry {
public:
    // `materials` are those of the scene, in its order.
    KV_TriMeshGeometry(const KV_AsciiScene::Mesh& source, const std::vector<KV_Material*>& materials,
                       const KV_Document& document);
    // The mesh keeps its light when it keeps its shape.
    void copyTo(KV_LevelEntityTriMesh& mesh) const;

private:
    std::vector<KV_TMVertex> m_vertices;
    std::vector<KV_TMTriangle> m_triangles;
};

// The geometry of a triangle mesh, how it is turned, and its light, before a command replaces them.
class KV_TriMeshGeometryUndo : public KV_UndoOperation {
public:
    explicit KV_TriMeshGeometryUndo(KV_LevelEntityTriMesh* mesh);
    ~KV_TriMeshGeometryUndo() override;
    void undo() override;

private:
    void countUses(bool add) const;

    KV_LevelEntityTriMesh* m_mesh;
    M_Matrix3d m_rotation;
    std::vector<KV_TMVertex> m_vertices;
    std::vector<KV_TMTriangle> m_triangles;
    KV_LightmapPoolInterface& m_lightmaps;
    std::uint32_t m_lightmap;
};
