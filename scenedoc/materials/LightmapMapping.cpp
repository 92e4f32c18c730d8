#include "scenedoc/materials/LightmapMapping.h"

#include "bedrock/MemoryFile.h"
#include "outside/mathgfx/Stream.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>

M_Vector2Template<float> KV_LightmapMapping::getRenderingUV(const M_Vector3d& local) const {
    return M_Vector2Template<float>(m_space.project(local));
}

void KV_LightmapMapping::initialFitLightmap(const KV_Polygon* polygon, bool force) {
    if (m_lightmapID != NoLightmap && !force) return;
    int width, height;
    determineLightmapSize(polygon, m_resolution, width, height, m_space);
}

void KV_LightmapMapping::determineLightmapSize(const KV_Polygon* polygon, float resolution, int& width,
                                               int& height, M_PlanarSpace3d& space) {
    const M_PlanarSpace3d frame = polygon->getFrame();
    M_Vector2d min, max;
    for (const KV_Edge& edge : polygon->m_edges) {
        const M_Vector2d corner = frame.project(edge.getLocal(0));
        const bool first = &edge == &polygon->m_edges.front();
        min = first ? corner : M_Vector2d(std::min(min.x, corner.x), std::min(min.y, corner.y));
        max = first ? corner : M_Vector2d(std::max(max.x, corner.x), std::max(max.y, corner.y));
    }

    // The middles of the outer texels lie a little within the outline, so that its border is not lit by what
    // lies behind it.
    const M_Vector2d extent = max - min;
    const double margin = std::min({extent.x / 10, extent.y / 10, 0.05});
    M_Matrix3d basis = frame.basis;
    M_Vector2d corner;
    for (int axis = 0; axis < 2; ++axis) {
        // At most what the exporter can combine with others. What is not a number gives the least.
        const double texels = std::min(std::max(4.0, std::ceil(extent[axis] * resolution) + 1), 256.0);
        const double step = std::max(1e-6, (extent[axis] - margin) / (texels - 1));
        (axis == 0 ? width : height) = static_cast<int>(texels);
        corner[axis] = min[axis] + (margin - step) / 2;
        basis[axis] *= step * texels;
    }
    space = M_PlanarSpace3d(basis, frame.unproject(corner));
}

void KV_LightmapMapping::load(R_MemoryFile& file) {
    try {
        file >> m_space;
    } catch (M_PlanarSpace3Exception_Singular*) {
        m_space = {}; // lighting may leave such a frame on a sliver; it has been read whole
    }
    R_ULong id;
    file >> m_resolution >> id;
    setValidLightmapID(id);
    m_bValid = m_bValid && KV_Polygon::s_bLightmapIDsAreValidAtLoadTime;
}

void KV_LightmapMapping::save(R_MemoryFile& file) const {
    file << m_space << m_resolution << R_ULong(m_lightmapID);
}
