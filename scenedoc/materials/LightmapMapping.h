#pragma once

#include "outside/mathgfx/PlanarSpace3.h"
#include "outside/maths/Vector2.h"

#include <cstdint>

class KV_Polygon;
class R_MemoryFile;

// Where the lightmap of a polygon lies: the plane frame whose units are the lightmap, its resolution in
// texels per metre, and which lightmap it is.
class KV_LightmapMapping {
public:
    static constexpr std::uint32_t NoLightmap = 0xFFFFFFFF;

    std::uint32_t getLightmapID() const { return m_lightmapID; }
    void setValidLightmapID(std::uint32_t id) {
        m_lightmapID = id;
        m_bValid = id != NoLightmap;
    }
    void setLightmapID(std::uint32_t id) { setValidLightmapID(id); }
    // False also while the id is another document's, which the reader replaces.
    bool isLightmapValid() const { return m_bValid; }
    float getResolution() const { return m_resolution; }
    void setResolution(float resolution) { m_resolution = resolution; }
    M_PlanarSpace3d& getPhysicalSpace() { return m_space; }
    const M_PlanarSpace3d& getPhysicalSpace() const { return m_space; }
    void setLightmapping(const M_PlanarSpace3d& space) { m_space = space; }

    // Where a point of the mesh lies in the lightmap, which reaches from 0 to 1.
    M_Vector2Template<float> getRenderingUV(const M_Vector3d& local) const;
    // Lays the frame over the polygon. One with a lightmap keeps the frame that belongs to it unless `force`.
    void initialFitLightmap(const KV_Polygon* polygon, bool force);
    // The size and frame that a polygon's lightmap gets at a resolution.
    static void determineLightmapSize(const KV_Polygon* polygon, float resolution, int& width, int& height,
                                      M_PlanarSpace3d& space);

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

private:
    M_PlanarSpace3d m_space;
    float m_resolution = 4.0f;
    std::uint32_t m_lightmapID = NoLightmap;
    bool m_bValid = false;
};
