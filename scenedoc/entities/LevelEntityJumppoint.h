/*
 * Marks a jump point as a red sphere that accepts no children and adds nothing to the saved file.
 */
#pragma once

#include "scenedoc/entities/UISphereEntity.h"

// A marked place to jump to.
class KV_LevelEntityJumppoint : public KV_UISphereEntity {
public:
    static constexpr int KAVRO_LVL_ENTITY_JUMPPOINT_VERSION = 1;

    KV_LevelEntityJumppoint() : KV_UISphereEntity(KV_TYPE_JUMPPOINT, KV_PICTURE_JUMPPOINT, 0.5) {}
    // A clone gets its sphere renderer here, after the base has copied the other entity.
    KV_LevelEntityJumppoint(const KV_LevelEntityJumppoint& other) : KV_UISphereEntity(other) {
        createRenderer(&KV_EntityRendererFactory::createSphereRenderer);
    }

    KV_LevelEntity* clone() const override { return R_new<KV_LevelEntityJumppoint>(*this); }
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    // With no record to read, the radius is worked out from the entity's bounds; reading here
    // would take data that belongs to something else.
    void loadEntitySpecificData(R_MemoryFile&) override { takeRadiusFromBounds(); }
    void saveEntitySpecificData(R_MemoryFile&) const override {}
    bool onCanAdd(int) const override { return false; }
    G_Color getColor() const override { return {255, 0, 0}; }
};
