/*
 * Notes the material of each polygon or triangle before a command changes it, and puts it back on
 * undo. Entries hold plain pointers and indices, so the entities' lists must be in the same order
 * again when undo runs.
 */
#include "kavro/edits/ApplyTextureUndo.h"

#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <algorithm>

void KV_ApplyTextureUndo::recordPolygon(KV_LevelEntity* entity, int index, const KV_Material* newMaterial) {
    if (auto* const mesh = dynamic_cast<KV_Mesh*>(entity)) {
        const KV_Polygon& polygon = mesh->m_polygons[index];
        // A polygon that keeps its material is left out unless textures are laid anew. Triangles
        // have no texture spaces here, so for them only the material decides.
        if (m_rescaled || polygon.getMaterial() != newMaterial)
            m_entries.push_back({entity, index, polygon.getMaterial(), polygon.m_uvSpaces});
    }
    if (auto* const mesh = dynamic_cast<KV_LevelEntityTriMesh*>(entity)) {
        KV_Material* const material = mesh->getTriangles()[std::size_t(index)].getMaterial();
        if (material != newMaterial) m_entries.push_back({entity, index, material, {}});
    }
}

// Painted from A to B and then to C, a polygon has the entries A and B. Going backwards sets B
// first and A last.
void KV_ApplyTextureUndo::undo() {
    // Of several entries of one polygon the first one has what was there before the command.
    std::for_each(m_entries.rbegin(), m_entries.rend(), [](const Entry& entry) {
        if (auto* const mesh = dynamic_cast<KV_Mesh*>(entry.entity)) {
            KV_Polygon& polygon = mesh->m_polygons[entry.index];
            polygon.setMaterial(entry.material);
            polygon.m_uvSpaces = entry.spaces;
            polygon.setUVDirty();
        }
        if (auto* const mesh = dynamic_cast<KV_LevelEntityTriMesh*>(entry.entity)) {
            mesh->accessTriangles()[std::size_t(entry.index)].setMaterial(entry.material);
            mesh->setGeometryDirty(true);
        }
    });
    destroy();
}
