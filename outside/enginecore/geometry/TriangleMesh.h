#pragma once

#include "outside/enginecore/geometry/Primitive.h"
#include "outside/enginecore/geometry/TriangleBuffer.h"
#include "outside/enginecore/geometry/VertexBuffer.h"

class R_MemoryFile;

// A mesh of triangles.
//
//     mesh->allocate(triangles, vertices, false);
//     mesh->lock();
//     mesh->getVertexBuffer().setPosition(0, position);
//     mesh->getTriangleBuffer().setVertexIndices(0, 0, 1, 2);
//     mesh->unlock();
class P_TriangleMeshBase : public P_Primitive {
public:
    P_TriangleMeshBase(P_CPUDriver* driver, const P_VertexFormat& format);

    const P_VertexFormat& getVertexFormat() const { return m_format; }
    // All of them count as used. Throws R_MemoryException_Allocation for more vertices than 16 bits tell.
    void allocate(unsigned triangles, unsigned vertices, bool keepContents);
    unsigned getTriangleCount() const { return m_triangles->getUsedCount(); }
    unsigned getVertexCount() const { return m_vertices->getUsedCount(); }

    void lock();
    void unlock();
    P_VertexBuffer& getVertexBuffer() { return *m_vertices; }
    const P_VertexBuffer& getVertexBuffer() const { return *m_vertices; }
    P_TriangleBuffer& getTriangleBuffer() { return *m_triangles; }
    const P_TriangleBuffer& getTriangleBuffer() const { return *m_triangles; }
    P_Buffer* getPlaces() override { return m_vertices.get(); }

    // From the triangles, each weighted by its area. Vertices at one place keep their own normals.
    void calculateVertexNormals();

    // Reads a mesh as levels store it: the two counts, then the arrays. A lightmap and a detail texture each
    // have coordinates in the stream when their flag is set; detail coordinates are kept only if they are
    // wanted. Throws R_MemoryFileException_DataError when a triangle names a vertex that is not there.
    void loadFromMemoryFile(R_MemoryFile& file, bool hasLightmap, bool hasDetail, bool useDetail);

protected:
    void duplicate(const P_TriangleMeshBase& other);

private:
    P_VertexFormat m_format;
    std::unique_ptr<P_VertexBuffer> m_vertices;
    std::unique_ptr<P_TriangleBuffer> m_triangles;
};

class P_TriangleMesh : public P_TriangleMeshBase {
public:
    using P_TriangleMeshBase::P_TriangleMeshBase;
    std::unique_ptr<P_Primitive> createDuplicate(P_CPUDriver* driver) const override;
};
