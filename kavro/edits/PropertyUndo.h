#pragma once

#include "kavro/framework/UndoStack.h"
#include "scenedoc/entities/GeneralEntityProperties.h"
#include "scenedoc/entities/MeshProperties.h"

class KV_LevelEntity;

// Gives an entity properties, and redraws what shows them. There is one for each kind of properties that a
// sheet changes, so that a change and its undo do the same.
void KV_setProperties(KV_LevelEntity& entity, const KV_GeneralEntityProperties& properties);
void KV_setProperties(KV_LevelEntity& entity, const KV_MeshProperties& properties);

// What an entity's properties were. The maker fills both members before the change.
template <class Properties> class KV_EntityPropertiesUndo : public KV_UndoOperation {
public:
    void undo() override {
        KV_setProperties(*entity, properties);
        destroy();
    }
    KV_LevelEntity* entity = nullptr;
    Properties properties;
};
using KV_GeneralEntityPropertiesUndo = KV_EntityPropertiesUndo<KV_GeneralEntityProperties>;
using KV_MeshPropertiesUndo = KV_EntityPropertiesUndo<KV_MeshProperties>;

KV_GeneralEntityPropertiesUndo* createGeneralEntityPropertiesUndo();
KV_MeshPropertiesUndo* createMeshPropertiesUndo();
