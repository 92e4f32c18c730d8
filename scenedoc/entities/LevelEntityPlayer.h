#pragma once

#include "outside/mathgfx/Color.h"
#include "scenedoc/entities/LevelEntity.h"

// Where the player starts. Every level has one, named "player"; it is always shown.
class KV_LevelEntityPlayer : public KV_LevelEntity {
public:
    static constexpr int KAVRO_LVL_ENTITY_PLAYER_VERSION = 1;

    KV_LevelEntityPlayer();
    KV_LevelEntityPlayer(const KV_LevelEntityPlayer& other);

    const R_StringI& getGroup() const { return m_group; }
    void setGroup(const R_StringI&) {} // it changes by loading alone
    G_Color getColor() const { return {0, 255, 0}; }

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    void createFSM() override;
    void setVisible(bool) override {}
    bool onCanAdd(int) const override { return false; }

private:
    void createHandlers();

    R_StringI m_group = "PLAYER_GROUP";
};
