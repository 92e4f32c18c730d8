#pragma once

#include "outside/maths/Plane3.h"
#include "outside/maths/Vector2.h"
#include "render/dxshim/VBuffer.h"

#include <cfloat>
#include <cstdint>
#include <memory>
#include <vector>

class KV_LevelEntityMesh;
class KV_LevelEntityVolLightingBox;
class KV_Material;
class IDirect3DTexture9;

namespace gridbake {

// In world space, as everything here.
struct SceneTriangle {
    M_Vector3 corners[3];
    M_Vector2 textureUVs[3], lightmapUVs[3];
    const KV_Material* material = nullptr;
    std::uint32_t lightmap = 0;
};

// A mesh right below the level's root with all that stands in it: what light comes from, and where it is
// measured.
class Room {
public:
    struct Voxel {
        int x, y, z; // in the grid
    };
    // An opening into another room.
    struct Link {
        Room* room;
        std::vector<M_Vector3> outline;

        bool isNear(const M_Vector3& position, const M_Vector3& reach) const; // no further along each axis
    };
    // Triangles that are drawn at once.
    struct Batch {
        IDirect3DTexture9 *texture, *lightmaps;
        bool isDoubleSided;
        std::unique_ptr<D::VBuffer> vertices;
    };

    explicit Room(KV_LevelEntityMesh& mesh) : mesh(mesh) {}

    // Throws when the mesh encloses no space.
    void buildScene();
    bool reaches(int axis, float coordinate) const; // whether its mesh does
    // Whether its light is wanted at a place. The further the grid lines are apart that a volume lighting box
    // asks for, the fewer voxels count; but around an opening all do, as in the room beyond it: what goes
    // through is then lit alike on both sides.
    bool acceptsVoxel(const M_Vector3& position, const Voxel& voxel, const M_Vector3& spacing) const;
    float distance(const M_Vector3& position) const; // 0 inside its bounds
    bool opensInto(const Room& other, const M_Vector3& position, const M_Vector3& reach) const;
    // A place in the room moved away from the walls that are nearer than that.
    M_Vector3 clearOfWalls(const M_Vector3& position, double distance) const;

    KV_LevelEntityMesh& mesh;
    M_Vector3 min{FLT_MAX, FLT_MAX, FLT_MAX}, max{-FLT_MAX, -FLT_MAX, -FLT_MAX}; // of the triangles
    std::vector<SceneTriangle> triangles; // until the batches hold them
    std::vector<const KV_LevelEntityVolLightingBox*> boxes;
    std::vector<Link> links;
    std::vector<Voxel> voxels;

    int triangleCount = 0;
    std::vector<Batch> batches;

private:
    void addMesh(KV_LevelEntityMesh& part);

    std::vector<M_Plane3d> m_walls;
};

// Whether a box holds a grid line's place. On its faces none counts, unless the box is no higher than a cell:
// in a level of one low storey the grid has lines on floors and ceilings alone.
bool isWithin(const KV_LevelEntityVolLightingBox& box, const M_Vector3& position, const M_Vector3& spacing);

} // namespace gridbake
