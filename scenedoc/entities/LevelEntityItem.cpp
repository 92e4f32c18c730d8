/*
 * Places game items as spheres of one fixed size and lists the item names of the shared database.
 */
#include "scenedoc/entities/LevelEntityItem.h"

#include "scenedoc/document/SharedDB.h"

KV_LevelEntityItem::KV_LevelEntityItem() : KV_UISphereEntity(KV_TYPE_ITEM, KV_PICTURE_ITEM, Radius) {}

KV_LevelEntityItem::KV_LevelEntityItem(const KV_LevelEntityItem& other) : KV_UISphereEntity(other) {
    createRenderer(&KV_EntityRendererFactory::createSphereRenderer);
}

KV_LevelEntity* KV_LevelEntityItem::clone() const { return R_new<KV_LevelEntityItem>(*this); }

void KV_LevelEntityItem::getItemsArray(std::vector<CString>& names) {
    // With no database loaded, names is left unchanged.
    if (const KV_SharedDB* database = KV_SharedDB::instance())
        for (const auto& record : *database->getLevelItemContainer())
            names.push_back(record.getName().c_str());
}

void KV_LevelEntityItem::loadEntitySpecificData(R_MemoryFile& file) {
    KV_UISphereEntity::loadEntitySpecificData(file);
    // Has to come after the base's load, which would otherwise overwrite the fixed radius with the
    // stored one.
    setRadius(Radius); // whatever an old file says
}
