/*
 * Marks a pathfinding node in the level as a blue sphere that accepts no children and keeps no
 * data of its own in the file.
 */
#pragma once

#include "scenedoc/entities/UISphereEntity.h"

// A point of the network on which enemies find their way.
class KV_LevelEntityAINode : public KV_UISphereEntity {
public:
    static constexpr int KAVRO_LVL_ENTITY_AINODE_VERSION = 1;

    KV_LevelEntityAINode() : KV_UISphereEntity(KV_TYPE_AI_NODE, KV_PICTURE_AI_NODE, 0.5) {}
    // Copies, and so clones, get their sphere renderer here; the default constructor creates none.
    KV_LevelEntityAINode(const KV_LevelEntityAINode& other) : KV_UISphereEntity(other) {
        createRenderer(&KV_EntityRendererFactory::createSphereRenderer);
    }

    KV_LevelEntity* clone() const override { return R_new<KV_LevelEntityAINode>(*this); }
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    // Has to leave the file untouched, because the save below writes nothing that could be read
    // back.
    void loadEntitySpecificData(R_MemoryFile&) override { takeRadiusFromBounds(); }
    void saveEntitySpecificData(R_MemoryFile&) const override {}
    bool onCanAdd(int) const override { return false; }
    G_Color getColor() const override { return {0, 0, 255}; }
};
