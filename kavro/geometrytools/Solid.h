#pragma once

#include "kavro/geometrytools/BoxTree.h"
#include "kavro/geometrytools/MeshShape.h"

#include <functional>
#include <span>
#include <vector>

// What a mesh bounds. Like the faces of a room, those of a solid look into it; those of
// a flipped mesh look out of it. A single face bounds all that lies in front of it.
class KV_Solid {
public:
    // One convex piece of a polygon.
    struct Face {
        int place; // of the polygon in the mesh
        std::span<const M_Vector3d> corners;
        M_Vector3d normal; // unit
    };

    // Polygons for which `open` answers true part nothing, such as the two sides of an exit within a room.
    KV_Solid(const KV_MeshShape& shape, const std::function<bool(const KV_Polygon&)>& open);
    KV_Solid(const KV_Solid&) = delete; // the faces lend their corners from it
    KV_Solid& operator=(const KV_Solid&) = delete;

    bool isEmpty() const { return m_faces.empty(); } // it bounds nothing
    KV_Box getBounds() const { return m_tree.getBounds(); }
    // For points that do not lie on a face.
    bool contains(const M_Vector3d& point) const;
    template <class Function> void visitFaces(const KV_Box& box, Function&& function) const {
        m_tree.visitOverlapping(box, [&](int face) { function(m_faces[face]); });
    }

private:
    std::vector<Face> facesOf(const KV_MeshShape& shape, const std::function<bool(const KV_Polygon&)>& open);
    std::vector<KV_Box> boxes() const;
    struct Hit {
        bool fromFront = false, clear = false; // clear of edges, and not along the face
    };
    Hit findFirstHit(const M_Vector3d& origin, const M_Vector3d& direction) const;

    std::vector<M_Vector3d> m_corners; // of all faces
    std::vector<Face> m_faces;
    bool m_flipped;
    KV_BoxTree m_tree;
};
