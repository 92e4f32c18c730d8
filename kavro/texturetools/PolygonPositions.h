#pragma once

#include "scenedoc/geometry/Mesh.h"

#include <unordered_map>

// Where polygons stand in their meshes' lists. Undo records name them so, since another record may make a
// mesh anew. Meshes must stay as they are meanwhile.
class KV_PolygonPositions {
public:
    int of(const KV_Polygon* polygon) {
        if (polygon->getParent() != m_mesh) {
            m_mesh = polygon->getParent();
            m_positions.clear();
            for (const KV_Polygon& each : m_mesh->m_polygons)
                m_positions.emplace(&each, static_cast<int>(m_positions.size()));
        }
        return m_positions.at(polygon);
    }

private:
    const KV_Mesh* m_mesh = nullptr; // of the last one asked for: they mostly come mesh by mesh
    std::unordered_map<const KV_Polygon*, int> m_positions;
};
