/*
 * Stores an entity's trigger switches and its use animation in one versioned chunk. Loading reads
 * them in the order of saving, and leaves out what older versions lack.
 */
#include "scenedoc/model/TriggerProperties.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/model/SharedDB.h"

void KV_TriggerProperties::save(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_LVL_ENTITY_TRIGGER_VERSION);
    file << playerTrigger << useTrigger << enemyTrigger << bulletTrigger << lookAtTrigger
         << visibilityTrigger;
    file << useAnimation;
    file.closeChunk();
}

void KV_TriggerProperties::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.openChunk(0);
    R_MemoryFile& data = chunk.getMemoryFile();
    data >> playerTrigger >> useTrigger >> enemyTrigger >> bulletTrigger >> lookAtTrigger;
    // Version 1 holds neither of these two, version 2 only the animation. What is not read keeps
    // the value it had.
    if (chunk.getVersion() > 2) data >> visibilityTrigger;
    if (chunk.getVersion() > 1) useAnimation = KV_readUseAnimation(data);
    file.skipChunk();
}

R_StringI KV_readUseAnimation(R_MemoryFile& file) {
    std::string name;
    file >> name;
    // Without a database the name stays as it was read.
    if (const KV_SharedDB* database = KV_SharedDB::instance()) name = database->getCheckedUseAnimName(name);
    return R_StringI(name.c_str());
}
