/*
 * Creates the property records and holds the setters that a change and its undo share, so that
 * both redraw alike.
 */
#include "kavro/edits/PropertyUndo.h"

#include "scenedoc/entities/LevelEntity.h"
#include "scenedoc/entities/MeshInterface.h"

KV_GeneralEntityPropertiesUndo* createGeneralEntityPropertiesUndo() {
    return R_new<KV_GeneralEntityPropertiesUndo>();
}
KV_MeshPropertiesUndo* createMeshPropertiesUndo() { return R_new<KV_MeshPropertiesUndo>(); }

void KV_setProperties(KV_LevelEntity& entity, const KV_GeneralEntityProperties& properties) {
    entity.setGeneralProperties(properties);
}

void KV_setProperties(KV_LevelEntity& entity, const KV_MeshProperties& properties) {
    auto& mesh = dynamic_cast<KV_MeshInterface&>(entity);
    // Read before the new properties are set; afterwards the comparison would find no difference.
    // The entity is invalidated only when this flag changes.
    const bool lit = mesh.getMeshProperties().pointlightsAffect;
    mesh.setMeshProperties(properties);
    if (lit != properties.pointlightsAffect) entity.invalidateObject(true);
}
