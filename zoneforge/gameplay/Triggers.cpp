/*
 * Picks out the entities of a level that act as triggers and writes a record for each to the
 * level's body, with the index of its state machine, a radius and its flags. A mesh is followed by
 * its collision geometry, which an earlier pass, makeTriggerShapes, has to have made, since
 * CollisionExport looks it up with at(). Both passes choose meshes by isTriggerMesh, so the second
 * finds a shape for each mesh it writes.
 */
#include "zoneforge/gameplay/Triggers.h"

#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "zoneforge/export/LevelExport.h"

namespace zoneforge {

static void write(LevelExport& level, const KV_LevelEntity* trigger, const KV_TriggerProperties& properties,
                  bool isMesh) {
    level.body << level.stateMachines.at(trigger) << float(properties.radius) << properties.playerTrigger
               << properties.useTrigger << properties.enemyTrigger << properties.bulletTrigger
               << properties.lookAtTrigger << properties.visibilityTrigger << properties.useAnimation
               << isMesh;
}

static bool isTriggerMesh(const KV_LevelEntity* entity) {
    const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity);
    return mesh && mesh->isTrigger() && mesh->hasFSM();
}

void makeTriggerShapes(LevelExport& level) {
    level.objects.visit([&](const KV_LevelEntity* entity) {
        if (isTriggerMesh(entity))
            level.collision.makeConvex(level, CollisionMode::Trigger, *entity,
                                       level.objects.gatherExportedMeshes(entity, true));
    });
}

void writeTriggers(LevelExport& level) {
    std::vector<const KV_LevelEntityTrigger*> spheres;
    std::vector<const KV_LevelEntityMesh*> meshes;
    level.objects.visit([&](const KV_LevelEntity* entity) {
        // Without a state machine there is no index for write() to look up.
        if (!entity->hasFSM()) return;
        if (const auto* const sphere = dynamic_cast<const KV_LevelEntityTrigger*>(entity))
            spheres.push_back(sphere);
        if (isTriggerMesh(entity)) meshes.push_back(static_cast<const KV_LevelEntityMesh*>(entity));
    });
    // The count stands before the records, which is why both kinds are gathered first.
    level.body << int(spheres.size() + meshes.size());
    for (const KV_LevelEntityTrigger* sphere : spheres)
        write(level, sphere, sphere->getTriggerProperties(), false);
    for (const KV_LevelEntityMesh* mesh : meshes) {
        write(level, mesh, *mesh->m_pTriggerProperties, true);
        level.collision.writeTrigger(level, *mesh);
    }
}

} // namespace zoneforge
