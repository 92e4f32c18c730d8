#pragma once

#include "bedrock/List.h"
#include "outside/maths/Vector3.h"

#include <vector>

class KV_Polygon;
class KV_Vertex;

// One side of a polygon's ring. It names its ends by their index in the mesh's vertex list.
class KV_Edge {
public:
    KV_Edge() = default;
    KV_Edge(int a, int b) : m_index{a, b} {}
    KV_Edge(KV_Polygon* parent, int a, int b) : m_pParent(parent), m_index{a, b} {}
    KV_Edge(const KV_Edge&) = default;
    // The mark belongs to the place, not to the edge: it stays.
    KV_Edge& operator=(const KV_Edge& other) {
        m_pParent = other.m_pParent;
        set(other.m_index[0], other.m_index[1]);
        return *this;
    }

    void set(int a, int b) {
        m_index[0] = a;
        m_index[1] = b;
    }
    void swap() { set(m_index[1], m_index[0]); }
    int& index(int end) { return m_index[end]; }
    int index(int end) const { return m_index[end]; }
    void setParent(KV_Polygon* parent) { m_pParent = parent; }
    KV_Polygon* getParent() const { return m_pParent; }

    const M_Vector3d& getLocal(int end) const;
    const M_Vector3d& getWorld(int end) const;
    M_Vector3d dir() const; // end 1 minus end 0, in the mesh's space
    M_Vector3d dirWorld() const;

    // Whether the two join the same world positions, in either direction.
    bool operator==(const KV_Edge& other) const;
    // Whether the directions agree, forwards or backwards, within an angle.
    bool colinear(const KV_Edge& other, double tolerance) const;
    // The end nearer to a world point.
    KV_Vertex& findSelectedVertex(const M_Vector3d& point) const;

    // Whether the two run along each other, in either direction, for a stretch longer than the thickness of
    // an edge (KV_Polygon::s_dEdgeThickness) over which they are nowhere further apart than that. Gives the
    // ends of the stretch, on this edge and in its direction; when there is none, leaves them alone. Edges
    // that only meet at an end or cross share nothing.
    bool sharesSpace(const KV_Edge* other, M_Vector3d& a, M_Vector3d& b) const;
    bool sharesSpaceLocal(const KV_Edge* other, M_Vector3d& a,
                          M_Vector3d& b) const; // in the mesh's space

    // Whether the edge can follow when a region of coplanar polygons moves to a new plane: along the first
    // one's reference normal by a distance, with a new normal. Edges that touch the region nowhere are
    // collected. An edge that leaves the region is stretched along its line: it must keep its direction, stay
    // at least as long as the minimum and grow no more than tenfold.
    bool requestPlaneIntersect(const std::vector<KV_Polygon*>& region, std::vector<KV_Edge*>& collected,
                               double distance, const M_Vector3d& newNormal, double minimumStretch);
    // Proposes where an edge that leaves the region goes when the planes have moved: the polygons' points on
    // their planes are the new ones, the vertices still the old ones. The end that lies in the region moves
    // along the edge's line to the new plane; `moved` tells which one. An edge with both ends in the region,
    // or with none, or one parallel to the new plane, proposes nothing: `ends` are then where they were.
    void intersectWithPlane(const std::vector<KV_Polygon*>& region, const M_Vector3d& newNormal,
                            M_Vector3d (&ends)[2], bool (&moved)[2]) const;

    KV_Polygon* m_pParent = nullptr;
    int m_index[2] = {-1, -1};
    bool m_bMarked = false;
};
