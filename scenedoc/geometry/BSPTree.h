#pragma once

#include "scenedoc/geometry/Ngon.h"

#include <list>
#include <memory>
#include <set>
#include <vector>

class KV_Mesh;

// A plane with what lies on either side. No front child: solid, "inside". No back child: empty, "outside".
class KV_BSPNode {
public:
    KV_BSPNode() = default;
    explicit KV_BSPNode(const M_Plane3d& plane) : m_plane(plane) {}
    ~KV_BSPNode(); // of whole subtrees, however deep
    KV_BSPNode(const KV_BSPNode&) = delete;
    KV_BSPNode& operator=(const KV_BSPNode&) = delete;

    bool leaf() const { return !m_pFront && !m_pBack; }
    bool intersects(const KV_Ngon& ngon) const; // corners strictly on both sides
    bool isInside(const M_Vector3d& a, const M_Vector3d& b) const;
    bool edgeIntersects(const M_Vector3d& a, const M_Vector3d& b) const;
    bool isInside(const KV_Ngon& ngon) const { return ngon.isInside(m_plane); }
    bool contained(const KV_Ngon& ngon) const { return ngon.contained(m_plane); }

    M_Plane3d m_plane;
    std::unique_ptr<KV_BSPNode> m_pFront, m_pBack;
};

// The solid that a set of convex pieces bounds. Rooms are modelled with their normals facing into the room,
// so inside is where the normals point.
class KV_BSPTree {
public:
    using Ngons = std::list<KV_Ngon>;

    KV_BSPTree() = default;
    KV_BSPTree(const KV_BSPTree&) = delete;
    KV_BSPTree& operator=(const KV_BSPTree&) = delete;

    // Replaces the tree. False, with a log of the pieces, when some of them cannot bound a solid.
    bool build(const KV_Mesh& mesh); // in world space
    bool build(Ngons& ngons);        // consumes the list

    // A point on the boundary counts as inside; for strictlyInside it does not.
    bool inside(const M_Vector3d& point) const;
    bool strictlyInside(const M_Vector3d& point) const;
    bool inside(const KV_Ngon& ngon) const; // every corner
    bool isInsideSubtree(const KV_BSPNode* node, const KV_Ngon& ngon) const;

    const KV_BSPNode* getsSplit(const KV_Ngon& ngon) const; // the first node whose plane cuts it
    void gatherSplitPlanes(const M_Vector3d& point, double radius, std::set<const KV_BSPNode*>& nodes,
                           const KV_BSPNode* from = nullptr) const;

    // Cuts a polygon along the tree into its m_ngons and tells for each where it lies. The tree must have
    // been built in the polygon's local space.
    void classify2(KV_Polygon* polygon, bool removeSlivers) const;
    KV_Ngon::CLASSIFICATION classify2(const KV_BSPNode* node, const KV_Ngon& ngon, bool checked) const;

    // Grows the tree by the pieces of one more polygon, in world space.
    void insertBounding(const KV_Polygon& polygon);
    // Cuts a piece by one plane after the other, from a given one on.
    static void insertSplit(Ngons& out, const KV_Ngon& ngon, const std::vector<M_Plane3d>& planes,
                            std::size_t from = 0);
    void enumerateNodes(std::vector<const KV_BSPNode*>& nodes) const; // front, node, back

    std::unique_ptr<KV_BSPNode> m_pRoot;
    const KV_Mesh* m_pMesh = nullptr; // what it was last built from

private:
    void splitIfNecessary(const KV_Ngon& ngon, std::vector<KV_Ngon>& pieces) const;
    static void insertBounding(KV_BSPNode& root, const KV_Ngon& ngon);
};
