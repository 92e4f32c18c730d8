#pragma once

#include "outside/maths/Vector2.h"
#include "outside/maths/Vector3.h"

#include <vector>

class KV_Polygon;
class R_MemoryFile;

// One convex piece of a polygon as it is drawn: three corners after triangulation, more after convexify.
class KV_Triangle {
public:
    struct Corner {
        int vertex = -1; // in the mesh's vertex list
        M_Vector2Template<float> texture, lightmap, detail;
    };

    KV_Triangle() = default;
    KV_Triangle(KV_Polygon* parent, int a, int b, int c)
        : m_corners{{a, {}, {}, {}}, {b, {}, {}, {}}, {c, {}, {}, {}}}, m_pParent(parent) {}

    void setParent(KV_Polygon* parent) { m_pParent = parent; }
    int size() const { return static_cast<int>(m_corners.size()); }

    const M_Vector3d& getNormal() const; // the polygon's, in the mesh's space
    const M_Vector3d& getVertexLocal(int corner) const;
    const M_Vector3d& getVertex(int corner) const; // in world space
    int hasVertex(int vertex) const;               // the corner, or -1

    double area() const;
    void flip();
    // A side of this triangle that the other has in the opposite direction: corner numbers i and j.
    bool sharesEdge(const KV_Triangle& other, int* i = nullptr, int* j = nullptr) const;
    bool formsConvexRegion(const KV_Triangle& other) const;
    void unify(const KV_Triangle& a, const KV_Triangle& b);

    // The piece of the segment p-q inside this triangle, in the polygon's plane.
    bool intersectEdge(M_Vector3d& start, M_Vector3d& end, const M_Vector3d& p, const M_Vector3d& q,
                       double tolerance) const;

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

    std::vector<Corner> m_corners;
    KV_Polygon* m_pParent = nullptr;
};
