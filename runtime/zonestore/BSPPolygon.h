/*
 * Holds a convex polygon as a range of vertices, a plane given by normal and point, a collision
 * mask and a surface material, with a sphere that bounds it. The vertices of all polygons lie in
 * one static pool, and a polygon keeps only its range of it. The setters store what they are given
 * and derive nothing, so whoever changes the vertices also has to bring the normal, the plane
 * point and the sphere up to date. The sphere comes last, once the vertices are in place.
 */
#pragma once

#include "bedrock/MemoryFile.h"
#include "outside/maths/Plane3.h"
#include "runtime/zonestore/CollisionMask.h"
#include "runtime/zonestore/Pool.h"

class X_SharedDBSurfaceMaterial;

class X_LevelDBBSP_BoundingSphere {
public:
    X_LevelDBBSP_BoundingSphere() = default;
    X_LevelDBBSP_BoundingSphere(const M_Vector3& center, float radius) : m_center(center), m_radius(radius) {}

    const M_Vector3& getCenter() const { return m_center; }
    void setCenter(const M_Vector3& center) { m_center = center; }
    float getRadius() const { return m_radius; }
    void setRadius(float radius) { m_radius = radius; }

    // Compares squares, which spares a square root. Spheres that just touch count as overlapping:
    // centres 5 apart with radii 2 and 3 give 25 <= 25.
    bool doesOverlapSphere(const M_Vector3& center, float radius) const {
        return (center - m_center).lengthSquared() <= (radius + m_radius) * (radius + m_radius);
    }
    void unify(const X_LevelDBBSP_BoundingSphere& other); // becomes the smallest one around both

private:
    M_Vector3 m_center;
    float m_radius = 0;
};

// A convex polygon of a tree. Its vertices lie in a pool.
class X_LevelDBBSP_Polygon {
public:
    enum PointInsidePolygonResult { POINT_OUTSIDE, POINT_INSIDE, POINT_ON_EDGE };

    // The range has to be tied to the pool from the start, since the vertex functions all go
    // through it.
    X_LevelDBBSP_Polygon() : m_vertices(sm_vertexPool) {}

    int getVertexCount() const { return m_vertices.getCount(); }
    const M_Vector3& getVertex(int index) const { return m_vertices[index]; }
    std::vector<M_Vector3> getVertices() const { return m_vertices.copy(); }
    void setVertex(int index, const M_Vector3& vertex) { m_vertices[index] = vertex; }
    void addVertex(const M_Vector3& vertex) { m_vertices.add(vertex); }
    void setVertices(const std::vector<M_Vector3>& vertices) { m_vertices.set(vertices); }

    // Where it comes from.
    int getOriginalPolygonIndex() const { return m_originalPolygonIndex; }
    void setOriginalPolygonIndex(int index) { m_originalPolygonIndex = index; }
    int getMeshIndex() const { return m_meshIndex; }
    void setMeshIndex(int index) { m_meshIndex = index; }

    const M_Vector3& getNormal() const { return m_normal; }
    void setNormal(const M_Vector3& normal) { m_normal = normal; }
    const M_Vector3& getPointOnPlane() const { return m_pointOnPlane; }
    void setPointOnPlane(const M_Vector3& point) { m_pointOnPlane = point; }
    const X_CollisionMask& getCollisionMask() const { return m_collisionMask; }
    void setCollisionMask(const X_CollisionMask& mask) { m_collisionMask = mask; }
    const X_SharedDBSurfaceMaterial* getSharedDBSurfaceMaterial() const { return m_surfaceMaterial; }
    void setSharedDBSurfaceMaterial(const X_SharedDBSurfaceMaterial* material) {
        m_surfaceMaterial = material;
    }

    // Not stored: zero until it is calculated.
    const X_LevelDBBSP_BoundingSphere& getBoundingSphere() const { return m_boundingSphere; }
    // Has to be called again after setVertex, addVertex or setVertices, which leave the old sphere
    // as it was.
    void calculateBoundingSphere();

    // For a point of its plane. The vertices may go round either way.
    PointInsidePolygonResult isInside(const M_Vector3& point) const;

private:
    friend R_MemoryFile& operator>>(R_MemoryFile& file, X_LevelDBBSP_Polygon& polygon);
    friend R_MemoryFile& operator<<(R_MemoryFile& file, const X_LevelDBBSP_Polygon& polygon);

    static X_LevelDBPool<M_Vector3> sm_vertexPool;

    X_LevelDBPoolRange<M_Vector3> m_vertices;
    // -1 means that no origin has been set.
    int m_originalPolygonIndex = -1, m_meshIndex = -1;
    M_Vector3 m_normal, m_pointOnPlane;
    X_CollisionMask m_collisionMask;
    // Not owned: the material has to stay alive for as long as the polygon is asked for it.
    const X_SharedDBSurfaceMaterial* m_surfaceMaterial = nullptr;
    X_LevelDBBSP_BoundingSphere m_boundingSphere;
};
