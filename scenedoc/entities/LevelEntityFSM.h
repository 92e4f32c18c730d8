#pragma once

#include "scenedoc/entities/UISphereEntity.h"

// Holds a state machine that belongs to no object of the level.
class KV_LevelEntityFSM : public KV_UISphereEntity {
public:
    static constexpr int KAVRO_LVL_ENTITY_FSM_VERSION = 1;

    KV_LevelEntityFSM();
    KV_LevelEntityFSM(const KV_LevelEntityFSM& other); // of the usual size

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    bool onCanAdd(int typeId) const override { return KV_isPlaceable(typeId); }
    G_Color getColor() const override { return {0, 255, 64}; }

private:
    static constexpr double Radius = 0.05f;
};
