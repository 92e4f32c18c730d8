/*
 * Defines the root entity of a level, which adds no data of its own to a record and whose direct
 * children are the top level entities.
 */
#pragma once

#include "scenedoc/entities/LevelEntity.h"

// The root of a level's tree.
class KV_KavroLevel : public KV_LevelEntity {
public:
    KV_KavroLevel() : KV_LevelEntity(KV_TYPE_LEVEL, KV_PICTURE_LEVEL) { setExpanded(true); }
    // The base class copies an entity as collapsed and without its renderer, so both are seen to
    // again here.
    KV_KavroLevel(const KV_KavroLevel& other) : KV_LevelEntity(other) {
        setExpanded(true);
        createRenderer(&KV_EntityRendererFactory::createLevelRenderer);
    }

    const KV_EntityList& getTopLevelChildren() const { return getChildren(); }

    KV_LevelEntity* clone() const override { return R_new<KV_KavroLevel>(*this); }
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile&) override {}
    void saveEntitySpecificData(R_MemoryFile&) const override {}
    bool onCanAdd(int typeId) const override {
        return KV_isPlaceable(typeId) || typeId == KV_TYPE_PLAYER || typeId == KV_TYPE_VOL_LIGHTING_BOX;
    }
};
