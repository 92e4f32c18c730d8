/*
 * Builds, copies and stores the player start, whose only data of its own is a group name. Both
 * constructors make sure that there is a state machine with the player's message handlers, and
 * loading does so again before it reads the group.
 */
#include "scenedoc/entities/LevelEntityPlayer.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/fsm/FSM.h"

KV_LevelEntityPlayer::KV_LevelEntityPlayer() : KV_LevelEntity(KV_TYPE_PLAYER, KV_PICTURE_CHARACTER) {
    createFSM();
}

KV_LevelEntityPlayer::KV_LevelEntityPlayer(const KV_LevelEntityPlayer& other)
    : KV_LevelEntity(other), m_group(other.m_group) {
    createFSM();
}

KV_LevelEntity* KV_LevelEntityPlayer::clone() const { return R_new<KV_LevelEntityPlayer>(*this); }

void KV_LevelEntityPlayer::createFSM() {
    if (hasFSM()) return;
    KV_LevelEntity::createFSM();
    createHandlers();
}

void KV_LevelEntityPlayer::createHandlers() {
    for (const char* name : {"OnDeath", "OnActivate", "OnLowHealth"}) accessFSM()->createMessageHandler(name);
}

void KV_LevelEntityPlayer::saveEntitySpecificData(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_LVL_ENTITY_PLAYER_VERSION);
    file << m_group;
    file.closeChunk();
}

void KV_LevelEntityPlayer::loadEntitySpecificData(R_MemoryFile& file) {
    // The common data is loaded earlier and may already have brought a state machine. createFSM
    // then returns at once without adding handlers, so they are requested separately.
    createFSM();
    createHandlers();
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_LVL_ENTITY_PLAYER_VERSION);
    data >> m_group;
    if (getDocument()) KV_LevelEntityEnemy::count(*getDocument(), m_group, 0);
}
