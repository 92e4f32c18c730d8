#pragma once

#include "runtime/zonestore/MeshPolygon.h"

class X_LevelDBMeshPolygonContainer;

// A piece of geometry, in its own space.
//
// A derived class that makes a polygon container of its own calls construct() in its constructor and
// destruct() in its destructor.
class X_LevelDBStaticMesh : public X_LevelDBCompound<X_LevelDBObjectBase>,
                            public X_LevelDBLevelPointerImplementation {
public:
    static constexpr unsigned SmallestSize = 55;

    explicit X_LevelDBStaticMesh(X_LevelDBLevel* level = nullptr);
    X_LevelDBStaticMesh(const X_LevelDBStaticMesh& other); // with polygons of its own, in the same pool
    ~X_LevelDBStaticMesh() override;

    // Both reach its polygons.
    void setLevel(X_LevelDBLevel* level);
    void setPool(X_LevelDBMeshPolygon::VertexPool* pool);

    int getVertexCount() const { return int(m_vertices.size()); }
    const M_Vector3& getVertex(int index) const { return m_vertices[std::size_t(index)]; }
    M_Vector3 getVertexNormal(int index) const { // zero for a vertex without one
        return std::size_t(index) < m_vertexNormals.size() ? m_vertexNormals[std::size_t(index)]
                                                           : M_Vector3();
    }
    M_Vector3 getMidPoint() const;

    const M_Matrix4x3& getMatrix() const { return m_matrix; }
    void setMatrix(const M_Matrix4x3& matrix) { m_matrix = matrix; }
    const M_Matrix3& getRotation() const { return m_matrix.rotation; }
    const M_Vector3& getPosition() const { return m_matrix.translation; }

    X_LevelDBMeshPolygonContainer* getPolygonContainer() { return m_polygons.get(); }
    const X_LevelDBMeshPolygonContainer* getPolygonContainer() const { return m_polygons.get(); }

    virtual void destruct();
    virtual void freeSourceData(); // what only the making of levels needs

protected:
    void construct();
    virtual X_LevelDBMeshPolygonContainer* allocatePolygonContainer();
    void read(R_MemoryFile& file, Load form) override;
    void write(R_MemoryFile& file, Save form) const override;

private:
    X_LevelDBStaticMesh& operator=(const X_LevelDBStaticMesh&) = delete;

    std::vector<M_Vector3> m_vertices, m_vertexNormals;
    M_Matrix4x3 m_matrix;
    std::unique_ptr<X_LevelDBMeshPolygonContainer> m_polygons;
};
