#pragma once

#include "outside/mathgfx/Color.h"
#include "outside/maths/Vector2.h"
#include "outside/maths/Vector3.h"
#include "scenedoc/materials/MaterialUse.h"

#include <utility>

class KV_LevelEntityTriMesh;
class R_MemoryFile;

// A vertex of an imported triangle mesh.
class KV_TMVertex {
public:
    static constexpr int KAVRO_TMVERTEX_VERSION = 1;

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

    M_Vector3d m_position;
    M_Vector3d m_normal;
    G_Color m_color; // its alpha is always 255 and not stored
    M_Vector2d m_texture;
};

// A triangle of an imported triangle mesh.
class KV_TMTriangle {
public:
    static constexpr int KAVRO_TMTRIANGLE_VERSION = 2;

    KV_TMTriangle() = default;
    KV_TMTriangle(const KV_TMTriangle&) = default;
    KV_TMTriangle& operator=(const KV_TMTriangle& other); // the parent draws itself anew

    void setParent(KV_LevelEntityTriMesh* parent) { m_pParent = parent; }
    KV_Material* getMaterial() const { return m_material.get(); }
    void setMaterial(KV_Material* material);

    void getNormal(M_Vector3d& normal) const; // not normalised
    void getCenter(M_Vector3d& world) const;
    // The side nearest to a world point, as its two corners; (-1, -1) when no foot point lies on a side.
    std::pair<int, int> getClosestEdge(const M_Vector3d& worldPoint) const;

    void load(R_MemoryFile& file); // the parent must be set
    void save(R_MemoryFile& file) const;

    int m_vertices[3] = {};
    M_Vector2Template<float> m_texture[3];
    KV_MaterialUse m_material;
    int m_value = 0;
    KV_LevelEntityTriMesh* m_pParent = nullptr;
};
