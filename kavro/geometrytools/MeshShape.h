#pragma once

#include "outside/maths/Matrix4x3.h"
#include "outside/maths/Plane3.h"

#include <array>
#include <span>
#include <vector>

class KV_Mesh;
class KV_Polygon;

// The corners and planes of a mesh as they lie in another space: what there is to know about where it is, for
// much less than a copy.
class KV_MeshShape {
public:
    using Side = std::array<int, 2>; // the vertices at its ends
    struct Wall {
        const KV_Polygon* polygon;
        M_Plane3d plane; // through the middle of the corners
        std::size_t firstSide, sideCount;
    };

    KV_MeshShape(const KV_Mesh& mesh, const M_Matrix4x3d& toSpace);

    void addWall(const KV_Polygon& polygon); // with the same vertices

    static M_Plane3d s_move(const M_Plane3d& plane, const M_Matrix4x3d& map);

    std::span<const Side> sidesOf(const Wall& wall) const {
        return {m_sides.data() + wall.firstSide, wall.sideCount};
    }

    const KV_Mesh& mesh;
    const M_Matrix4x3d toSpace;
    std::vector<M_Vector3d> corners; // the vertices of the mesh
    std::vector<Wall> walls;         // its polygons

private:
    const bool m_moves; // numbers that need no change keep their last digit
    std::vector<Side> m_sides;
};
