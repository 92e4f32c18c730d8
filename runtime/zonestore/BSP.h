#pragma once

#include "runtime/zonestore/BSPPolygon.h"
#include "runtime/zonestore/ObjectBase.h"

class X_LevelDBBSP;

// What lies on one side of a node's plane: polygons of the tree, and perhaps a further node.
class X_LevelDBBSP_HalfSpace {
public:
    X_LevelDBBSP_HalfSpace() : m_polygonIndices(sm_polygonIndexPool) {}

    int getPolygonCount() const { return m_polygonIndices.getCount(); }
    int getPolygonIndex(int index) const { return m_polygonIndices[index]; }
    std::vector<int> getPolygonIndices() const { return m_polygonIndices.copy(); }
    void addPolygonIndex(int index) { m_polygonIndices.add(index); }
    void setPolygonIndices(const std::vector<int>& indices) { m_polygonIndices.set(indices); }

    int getNodeIndex() const { return m_nodeIndex; }
    void setNodeIndex(int index) { m_nodeIndex = index; }
    bool isTerminal() const { return m_nodeIndex == -1; }

    // Not stored: zero until it is calculated.
    const X_LevelDBBSP_BoundingSphere& getPolygonsBoundingSphere() const { return m_polygonsBoundingSphere; }
    void calculatePolygonsBoundingSphere(X_LevelDBBSP* tree); // from the spheres of its polygons

private:
    friend R_MemoryFile& operator>>(R_MemoryFile& file, X_LevelDBBSP_HalfSpace& halfSpace);
    friend R_MemoryFile& operator<<(R_MemoryFile& file, const X_LevelDBBSP_HalfSpace& halfSpace);

    static X_LevelDBPool<int> sm_polygonIndexPool;

    X_LevelDBPoolRange<int> m_polygonIndices;
    int m_nodeIndex = -1;
    X_LevelDBBSP_BoundingSphere m_polygonsBoundingSphere;
};

class X_LevelDBBSP_Node {
public:
    enum HalfSpace { HALFSPACE_FRONT = 0, HALFSPACE_BACK = 1 };

    const M_Plane3& getPlane() const { return m_plane; }
    void setPlane(const M_Plane3& plane) { m_plane = plane; }
    X_LevelDBBSP_HalfSpace& getHalfSpace(HalfSpace side) { return m_halfSpaces[side]; }
    const X_LevelDBBSP_HalfSpace& getHalfSpace(HalfSpace side) const { return m_halfSpaces[side]; }

    // Not stored: zero until it is set.
    const X_LevelDBBSP_BoundingSphere& getHalfspaceBoundingSphere() const { return m_boundingSphere; }
    void setHalfspaceBoundingSphere(const X_LevelDBBSP_BoundingSphere& sphere) { m_boundingSphere = sphere; }

private:
    friend R_MemoryFile& operator>>(R_MemoryFile& file, X_LevelDBBSP_Node& node);
    friend R_MemoryFile& operator<<(R_MemoryFile& file, const X_LevelDBBSP_Node& node);

    M_Plane3 m_plane;
    X_LevelDBBSP_HalfSpace m_halfSpaces[2];
    X_LevelDBBSP_BoundingSphere m_boundingSphere;
};

// A tree of planes that divides space, with the polygons on either side, for those who ask what collides or
// can be seen. The nodes and polygons of all trees lie in two pools.
//
// The base form of a stored tree tells only where; read where the pools do not reach that far it is empty.
// The full form holds all but the surface materials.
class X_LevelDBBSP : public X_LevelDBObjectBase {
public:
    using Vertices = std::vector<M_Vector3>;
    enum PolygonOnPlaneResult {
        POLYGON_ON_PLANE_SAME_FACING,
        POLYGON_ON_PLANE_OPPOSITE_FACING,
        POLYGON_IN_FRONT,
        POLYGON_BEHIND,
        POLYGON_SPANNING
    };

    X_LevelDBBSP();
    X_LevelDBBSP(const X_LevelDBBSP&) = delete;

    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;
    void load(R_MemoryFile& file) override;
    void save(R_MemoryFile& file) const override;

    void clear();
    bool isRootValid() const { return m_nodes.getCount() > 0; }
    const X_LevelDBBSP_Node& getRoot() const { return getNode(0); }
    int getNodeCount() const { return m_nodes.getCount(); }
    const X_LevelDBBSP_Node& getNode(int index) const { return m_nodes[index]; }
    void setNodes(const std::vector<X_LevelDBBSP_Node>& nodes) { m_nodes.set(nodes); }
    int getPolygonCount() const { return m_polygons.getCount(); }
    const X_LevelDBBSP_Polygon& getPolygon(int index) const { return m_polygons[index]; }
    void setPolygons(const std::vector<X_LevelDBBSP_Polygon>& polygons) { m_polygons.set(polygons); }

    static int getConstructedCount() { return sm_constructedCount; } // of trees, since the program began

    // --- for building one
    static PolygonOnPlaneResult isOnPlane(const Vertices& vertices, const M_Vector3& normal,
                                          const M_Plane3& plane);
    // Cuts a polygon in two. What lies on the plane belongs to both sides.
    static void splitPolygon(const Vertices& vertices, const M_Plane3& plane, Vertices& front,
                             Vertices& back);
    // Each that lies where the one before it does; the last one stands before the first.
    static void removeDuplicateVertices(Vertices& vertices);
    static bool hasPolygonIndex(const std::vector<int>& indices, int index);
    static bool polygonRemoved(std::vector<int>& indices, int index); // whether it was there

protected:
    X_LevelDBBSP& operator=(const X_LevelDBBSP&) = default;

private:
    static X_LevelDBPool<X_LevelDBBSP_Node> sm_nodePool;
    static X_LevelDBPool<X_LevelDBBSP_Polygon> sm_polygonPool;
    static int sm_constructedCount;

    X_LevelDBPoolRange<X_LevelDBBSP_Polygon> m_polygons;
    X_LevelDBPoolRange<X_LevelDBBSP_Node> m_nodes;
};
