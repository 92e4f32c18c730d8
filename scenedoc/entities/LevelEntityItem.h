/*
 * Declares the item entity, a small yellow sphere that relies on the base to save its data and
 * steps in only on loading, to fix the radius.
 */
#pragma once

#include "scenedoc/entities/UISphereEntity.h"

#include <vector>

// An item of the shared game database.
class KV_LevelEntityItem : public KV_UISphereEntity {
public:
    KV_LevelEntityItem();
    KV_LevelEntityItem(const KV_LevelEntityItem& other);

    static void getItemsArray(std::vector<CString>& names); // appends what the database holds

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    bool onCanAdd(int typeId) const override { return KV_isPlaceable(typeId); }
    G_Color getColor() const override { return {255, 255, 0}; }

private:
    // Shared by the constructor and the load, so new and loaded items have the same size.
    static constexpr double Radius = 0.05f;
};
