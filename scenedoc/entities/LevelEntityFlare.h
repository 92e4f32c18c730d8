#pragma once

#include "scenedoc/entities/UISphereEntity.h"

#include <vector>

// A lens flare of the shared game database.
class KV_LevelEntityFlare : public KV_UISphereEntity {
public:
    static constexpr int KAVRO_LVL_ENTITY_FLARE_VERSION = 1;

    KV_LevelEntityFlare();
    KV_LevelEntityFlare(const KV_LevelEntityFlare& other); // of the usual size

    static void getFlareArray(std::vector<CString>& names); // appends what the database holds

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    bool onCanAdd(int) const override { return false; }
    G_Color getColor() const override { return {240, 240, 130}; }
};
