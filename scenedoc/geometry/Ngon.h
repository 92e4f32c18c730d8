#pragma once

#include "outside/maths/Plane3.h"

#include <vector>

class KV_Polygon;
class KV_Triangle;

// A small convex polygon held by value: the working piece of the BSP trees.
class KV_Ngon {
public:
    enum CLASSIFICATION { CL_UNCLASSIFIED, CL_OUTSIDE, CL_INSIDE, CL_ON_SAME, CL_ON_OPPOSITE };

    KV_Ngon() = default;
    explicit KV_Ngon(const KV_Triangle& triangle, bool local = false) { construct(triangle, local); }

    void construct(const KV_Triangle& triangle, bool local);
    void addVertex(const M_Vector3d& point) { m_vertices.push_back(point); }
    int hasVertex(const M_Vector3d& point) const; // exactly equal; -1 if none
    int size() const { return static_cast<int>(m_vertices.size()); }

    void flip();
    double area() const;
    double aspectRatio() const;    // smallest width / largest width
    bool degenerate() const;       // all edges parallel to the first
    bool linear(double eps) const; // too thin to count

    void calcMinMax(const M_Plane3d& plane, double& min, double& max, bool full,
                    const M_Vector3d& offset = {}) const;
    bool contained(const M_Plane3d& plane) const; // every corner within 0.001 of it
    bool isInside(const M_Plane3d& plane) const;  // no corner 0.001 or more behind it

    bool sharesEdge(const KV_Ngon& other, M_Vector3d* a = nullptr, M_Vector3d* b = nullptr) const;
    bool formsConvexRegion(const KV_Ngon& other) const;
    void unify(const KV_Ngon& a, const KV_Ngon& b);
    // Cuts into the parts on the non-negative and on the negative side; either may come out a sliver.
    void split(const M_Plane3d& plane, KV_Ngon& front, KV_Ngon& back) const;
    void dump() const;

    std::vector<M_Vector3d> m_vertices;
    M_Plane3d m_plane;
    KV_Polygon* m_pPolygon = nullptr; // where it was cut from
    bool m_bLocal = false;            // corners in the mesh's space, else in world space
    CLASSIFICATION m_classification = CL_UNCLASSIFIED;
    CLASSIFICATION m_forcedClassification = CL_UNCLASSIFIED; // when set, replaces the computed one
};
