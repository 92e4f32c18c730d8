/*
 * Filters the selection down to the meshes that the lighting commands may change. The list and the
 * yes-or-no question share one test, so a command that is enabled by the one finds at least one
 * mesh in the other while the selection stays the same.
 */
#include "kavro/commands/lighting/SelectedMeshes.h"

#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityMesh.h"

#include <algorithm>

// Null for an entity that is no mesh as well as for a mesh that is ruled out.
static KV_LevelEntityMesh* findMesh(KV_LevelEntity* entity, bool withTriggers) {
    auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity);
    const bool counts =
        mesh && (withTriggers || !mesh->isTrigger()) && !KV_HierarchyUtils::getParentPrefab(mesh, false);
    return counts ? mesh : nullptr;
}

std::vector<KV_LevelEntityMesh*> getSelectedMeshes(const MFC_KavroDoc& document, bool withTriggers) {
    std::vector<KV_LevelEntityMesh*> meshes;
    for (KV_LevelEntity* entity : document.accessSelection()->getEntities())
        if (KV_LevelEntityMesh* const mesh = findMesh(entity, withTriggers)) meshes.push_back(mesh);
    return meshes;
}

// Stops at the first match and builds no list.
bool hasSelectedMeshes(const MFC_KavroDoc& document, bool withTriggers) {
    return std::ranges::any_of(document.accessSelection()->getEntities(),
                               [=](KV_LevelEntity* entity) { return findMesh(entity, withTriggers); });
}
