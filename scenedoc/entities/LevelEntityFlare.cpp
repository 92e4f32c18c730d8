/*
 * Places lens flares and lists the names that the shared database offers for them. Each flare is
 * stored as the base's sphere data followed by a chunk of its own.
 */
#include "scenedoc/entities/LevelEntityFlare.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/document/SharedDB.h"

KV_LevelEntityFlare::KV_LevelEntityFlare() : KV_UISphereEntity(KV_TYPE_FLARE, KV_PICTURE_FLARE, 0.25) {}

KV_LevelEntityFlare::KV_LevelEntityFlare(const KV_LevelEntityFlare& other) : KV_UISphereEntity(other) {
    // The base copy brings the other flare's radius, so a copy of one enlarged to 1.0 is set back
    // to 0.25.
    setRadius(0.25);
    createRenderer(&KV_EntityRendererFactory::createSphereRenderer);
}

KV_LevelEntity* KV_LevelEntityFlare::clone() const { return R_new<KV_LevelEntityFlare>(*this); }

void KV_LevelEntityFlare::getFlareArray(std::vector<CString>& names) {
    // Without a database the list stays as it was; names already in it are kept in either case.
    if (const KV_SharedDB* database = KV_SharedDB::instance())
        for (const auto& record : *database->getFlareContainer()) names.push_back(record.getName().c_str());
}

// The chunk is empty; later versions have room in it.
void KV_LevelEntityFlare::saveEntitySpecificData(R_MemoryFile& file) const {
    KV_UISphereEntity::saveEntitySpecificData(file);
    file.createChunk(0, KAVRO_LVL_ENTITY_FLARE_VERSION);
    file.closeChunk();
}

void KV_LevelEntityFlare::loadEntitySpecificData(R_MemoryFile& file) {
    KV_UISphereEntity::loadEntitySpecificData(file);
    // The result is dropped since there is nothing to read, but the chunk must still be taken to
    // match the one that saving wrote.
    KV_takeRecord(file, KAVRO_LVL_ENTITY_FLARE_VERSION);
}
