#pragma once

#include "bedrock/Exception.h"
#include "outside/maths/Matrix4x3.h"
#include "platform/physics/TreeShape.h"

#include <cstdint>
#include <memory>
#include <vector>

class P_TriangleMesh;
class R_MemoryFile;

class X_HavokGeometry_TooLarge_Exception : public R_Exception {
public:
    X_HavokGeometry_TooLarge_Exception(const char* name, unsigned vertices, unsigned triangles);
};

// The triangles that something collides with. Rooms collide by their tree, which the exporter stores with the
// level; convex bodies are made from the vertices.
//
// The arrays belong to whoever sets them, until the last body over the geometry is freed by
// X_RigidBody::freeRigidBodyAndGeometries, which frees them too. They must outlive the tree.
class X_HavokGeometry {
public:
    struct TriangleIndices {
        std::uint16_t corners[3] = {0, 0, 0};
    };
    static constexpr int MaximumCount = 32767;   // of vertices, and of triangles
    static constexpr float SmallestArea = 2e-6f; // of a triangle; below that it counts as none

    static X_HavokGeometry* allocateGeometry();
    static void freeGeometry(const X_HavokGeometry* geometry); // without its arrays; null does nothing
    static void freeGeometryAndArrays(const X_HavokGeometry* geometry);
    struct Free {
        void operator()(const X_HavokGeometry* geometry) const { freeGeometryAndArrays(geometry); }
    };
    using Owner = std::unique_ptr<X_HavokGeometry, Free>; // until a body takes it over
    static M_Vector3* allocateVertices(int count);
    static void freeVertices(const M_Vector3* vertices);
    static TriangleIndices* allocateTriangleIndices(int count);
    static void freeTriangleIndices(const TriangleIndices* triangles);

    X_HavokGeometry() = default;
    X_HavokGeometry(const X_HavokGeometry&) = delete;
    X_HavokGeometry& operator=(const X_HavokGeometry&) = delete;

    void setVertices(M_Vector3* vertices, int count) {
        m_vertices = vertices;
        m_vertexCount = static_cast<std::int16_t>(count);
    }
    void setTriangles(TriangleIndices* triangles, int count) {
        m_triangles = triangles;
        m_triangleCount = static_cast<std::int16_t>(count);
    }
    void setVertex(int index, const M_Vector3& vertex) { m_vertices[index] = vertex; }
    void setTriangleIndices(int index, int a, int b, int c) {
        m_triangles[index] = {static_cast<std::uint16_t>(a), static_cast<std::uint16_t>(b),
                              static_cast<std::uint16_t>(c)};
    }
    const M_Vector3& getVertex(int index) const { return m_vertices[index]; }
    int getVertexIndex(int triangle, int corner) const { return m_triangles[triangle].corners[corner]; }
    M_Vector3* getVertices() const { return m_vertices; }
    int getVertexCount() const { return m_vertexCount; }
    TriangleIndices* getTriangles() const { return m_triangles; }
    int getTriangleCount() const { return m_triangleCount; }

    // For each triangle the place of its material among the surface materials of the game database. May be
    // null.
    void setSurfaceMaterialIndices(unsigned char* indices) { m_surfaceMaterialIndices = indices; }
    unsigned char* getSurfaceMaterialIndices() const { return m_surfaceMaterialIndices; }
    void setIsConvex(bool convex) { m_isConvex = convex; }
    bool isConvex() const { return m_isConvex; }
    void setCollisionMask(unsigned layers) { m_collisionMask = layers; }
    unsigned getCollisionMask() const { return m_collisionMask; }
    void setUserData(const void* data) { m_userData = data; }
    const void* getUserData() const { return m_userData; }
    std::int16_t& accessReferenceCount() { return m_referenceCount; } // of bodies; 1 stands for the first

    void calculateMoppAndBuildBVTree();
    void writeMopp(R_MemoryFile& file); // compiles a tree for the file when there is none, and drops it again
    // Throws the stream's data error when the data does not lie within the file, or a triangle names a vertex
    // that is not there. A tree that does not fit the triangles is skipped, and built anew.
    void readMoppAndBuildBVTree(R_MemoryFile& file);
    const hkTreeShape* accessBVTree() const { return m_bvTree.get(); } // null until built or read
    const std::shared_ptr<hkTreeShape>& shareBVTree() const { return m_bvTree; }
    // The triangles that a box may touch; all of them while there is no tree.
    void collectTriangles(std::vector<int>& triangles, const M_Matrix4x3& box,
                          const M_Vector3& halfExtents) const;

    bool testIsApproximatelyConvex() const;
    unsigned testIsValidPolytope() const; // 0, or the bits of hkPolytopeError
    bool testContainsZeroAreaTriangles(std::vector<int>* triangles) const; // null when only the answer counts
    int removeDuplicateVertices();                                         // returns how many stay

    // The first triangle that a line pierces, or -1.
    int findTriangle(const M_Vector3& start, const M_Vector3& end) const;

    // Takes over a mesh whose triangles form a convex hull. The arrays that were there are not freed. Throws
    // the exception above, with the object's name, for one that is too large.
    void constructFromConvexTriangleMesh(P_TriangleMesh* mesh, const M_Matrix4x3& transform,
                                         const char* name = "<unknown>");

private:
    hkMesh getMesh() const; // over the arrays above
    void buildBVTree(std::shared_ptr<const hkMoppCode> code);

    std::shared_ptr<hkTreeShape> m_bvTree;
    unsigned char* m_surfaceMaterialIndices = nullptr;
    bool m_isConvex = false;
    std::int16_t m_referenceCount = 1;
    unsigned m_collisionMask = 0;
    std::int16_t m_vertexCount = 0, m_triangleCount = 0;
    M_Vector3* m_vertices = nullptr;
    TriangleIndices* m_triangles = nullptr;
    const void* m_userData = nullptr;
};

static_assert(sizeof(X_HavokGeometry::TriangleIndices) == 6); // as level files hold them
