/*
 * Stores a trigger's settings in a versioned chunk and reads them back in the same field order,
 * passing the animation name through the shared database where there is one.
 */
#include "scenedoc/entities/TriggerProperties.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/document/SharedDB.h"

void KV_TriggerProperties::save(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_LVL_ENTITY_TRIGGER_VERSION);
    file << playerTrigger << useTrigger << enemyTrigger << bulletTrigger << lookAtTrigger
         << visibilityTrigger;
    file << useAnimation;
    file.closeChunk();
}

void KV_TriggerProperties::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_LVL_ENTITY_TRIGGER_VERSION);
    data >> playerTrigger >> useTrigger >> enemyTrigger >> bulletTrigger >> lookAtTrigger;
    // Records below version 3 lack visibilityTrigger and those below 2 also the animation; a
    // missing field keeps the value it had.
    if (data.getVersion() > 2) data >> visibilityTrigger;
    if (data.getVersion() > 1) useAnimation = KV_readUseAnimation(data);
}

R_StringI KV_readUseAnimation(R_MemoryFile& file) {
    std::string name;
    file >> name;
    if (const KV_SharedDB* database = KV_SharedDB::instance()) name = database->getCheckedUseAnimName(name);
    return R_StringI(name.c_str());
}
