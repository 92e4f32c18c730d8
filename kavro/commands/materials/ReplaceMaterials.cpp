/*
 * Walks the surfaces of a mesh or triangle mesh and gives the replacement to those whose material
 * is in the set, recording each one first.
 */
#include "kavro/commands/materials/ReplaceMaterials.h"

#include "kavro/edits/ApplyTextureUndo.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

template <class Surfaces>
void ReplaceMaterialsFunctor::replace(KV_LevelEntity* entity, Surfaces& surfaces) const {
    int index = -1;
    for (auto& surface : surfaces) {
        // Counted before the checks, so skipped surfaces still use up their index in the undo
        // record.
        ++index;
        if (!m_materials.count(surface.getMaterial())) continue;
        // This depends on the entity alone, so its other surfaces need no look.
        if (!m_includeClosedPrefabs && KV_HierarchyUtils::isNonEditablePrefabContent(entity)) return;
        m_undo.recordPolygon(entity, index, m_replacement);
        surface.setMaterial(m_replacement);
    }
}

void ReplaceMaterialsFunctor::operator()(KV_LevelEntity* entity) const {
    if (auto* const mesh = dynamic_cast<KV_Mesh*>(entity)) replace(entity, mesh->m_polygons);
    if (auto* const mesh = dynamic_cast<KV_LevelEntityTriMesh*>(entity))
        replace(entity, mesh->accessTriangles());
}
