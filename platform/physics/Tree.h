#pragma once

#include "platform/physics/Bullet.h"
#include "platform/physics/TreeShape.h"

#include <BulletCollision/CollisionShapes/btOptimizedBvh.h>

// Bullet's tree, with walks of our own through it. A node stands before its children; a leaf holds its
// triangle, any other node how many nodes to skip past it, below 0.
struct hkMoppCode::Tree final : btOptimizedBvh {
    explicit Tree(const hkMesh& mesh);

    void build(const hkMesh& mesh);
    // False, and the tree is of no use, unless the nodes are a sound tree over all triangles of the mesh.
    bool restore(const hkMesh& mesh, const std::int32_t* nodes, int count);

    int getNodeCount() const { return m_curNodeIndex; }
    std::int32_t getNode(int index) const {
        return m_quantizedContiguousNodes[index].m_escapeIndexOrTriangleIndex;
    }

    // Calls visit(triangle) for the leaves that a test lets through, of which it asks all nodes on the way.
    // What it gets are the corners of their boxes on the tree's grid.
    template <class Test, class Visit> void walk(Test&& test, Visit&& visit) const {
        for (int i = 0; i < m_curNodeIndex;) {
            const btQuantizedBvhNode& node = m_quantizedContiguousNodes[i];
            const bool inside = test(node.m_quantizedAabbMin, node.m_quantizedAabbMax);
            if (node.isLeafNode()) {
                if (inside) visit(node.m_escapeIndexOrTriangleIndex);
                ++i;
            } else {
                i += inside ? 1 : node.getEscapeIndex();
            }
        }
    }

    // Between space and the grid.
    const btVector3& getOrigin() const { return m_bvhAabbMin; }
    const btVector3& getScale() const { return m_bvhQuantization; }

    hkAabb box;                 // of the mesh
    std::uint32_t checksum = 0; // of the mesh
};
