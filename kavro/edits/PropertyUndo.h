#pragma once

#include "kavro/framework/UndoStack.h"
#include "scenedoc/entities/GeneralEntityProperties.h"
#include "scenedoc/entities/MeshProperties.h"

class KV_LevelEntity;

// What an entity's properties were. The maker fills both members before the change.
class KV_GeneralEntityPropertiesUndo : public KV_UndoOperation {
public:
    void undo() override;
    KV_LevelEntity* entity = nullptr;
    KV_GeneralEntityProperties properties;
};
class KV_MeshPropertiesUndo : public KV_UndoOperation {
public:
    void undo() override;
    KV_LevelEntity* entity = nullptr;
    KV_MeshProperties properties;
};

KV_GeneralEntityPropertiesUndo* createGeneralEntityPropertiesUndo();
KV_MeshPropertiesUndo* createMeshPropertiesUndo();
