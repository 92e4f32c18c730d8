#pragma once

#include "scenedoc/entities/UISphereEntity.h"

#include <vector>

// An enemy of the shared game database, in one of the level's AI character groups.
class KV_LevelEntityEnemy : public KV_UISphereEntity {
public:
    static constexpr int KAVRO_LVL_ENTITY_ENEMY_VERSION = 2;

    KV_LevelEntityEnemy();
    KV_LevelEntityEnemy(const KV_LevelEntityEnemy& other);
    ~KV_LevelEntityEnemy() override;

    const R_StringI& getGroup() const { return m_group; }
    void setGroup(const R_StringI& group); // the document's counts follow
    // In the document's table of groups: how many enemies of the level each one has.
    static void count(KV_Document& document, const R_StringI& group, int change);
    const R_StringI& getCustomAnimationName() const { return m_customAnimation; }
    void setCustomAnimationName(const R_StringI& name) { m_customAnimation = name; }
    static void getSkinsArray(std::vector<CString>& names); // appends what the database holds

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    void createFSM() override;
    bool onCanAdd(int typeId) const override { return KV_isPlaceable(typeId); }
    G_Color getColor() const override { return {0, 255, 255}; }

private:
    void createHandlers();

    R_StringI m_group, m_customAnimation = "Default";
};
