/*
 * Handles enemies together with the document's table of how many enemies each group has.
 * setGroup() and the destructor adjust that table only for an enemy that has both a parent and a
 * document. Construction gives the enemy a state machine with a fixed set of message handlers, and
 * loading makes sure of them again. Loading then takes the group from the enemy's chunk or,
 * failing that, from its name.
 */
#include "scenedoc/entities/LevelEntityEnemy.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/TriggerProperties.h"
#include "scenedoc/fsm/FSM.h"

#include <cstdlib>

namespace {

// Before enemies stored their group, their names told it: "Guard_g3".
R_StringI groupFromName(const CString& name) {
    // Searches backwards, so the last mark in the name wins. In "Guard_g12" it matches at i = 5
    // and gives "12"; "Guard_g0" gives "PLAYER_GROUP". A name shorter than three characters never
    // enters the loop and gives an empty group.
    for (int i = name.GetLength() - 3; i >= 0; --i) {
        const char* at = name.GetString() + i;
        if (at[0] != '_' || (at[1] != 'g' && at[1] != 'G') || at[2] < '0' || at[2] > '9') continue;
        const long number = std::strtol(at + 2, nullptr, 10);
        return number == 0 ? R_StringI("PLAYER_GROUP") : R_StringI(std::to_string(number).c_str());
    }
    return {};
}

} // namespace

KV_LevelEntityEnemy::KV_LevelEntityEnemy() : KV_UISphereEntity(KV_TYPE_ENEMY, KV_PICTURE_CHARACTER, 0.5) {
    createFSM();
}

KV_LevelEntityEnemy::KV_LevelEntityEnemy(const KV_LevelEntityEnemy& other)
    : KV_UISphereEntity(other), m_group(other.m_group), m_customAnimation(other.m_customAnimation) {
    createFSM();
    createRenderer(&KV_EntityRendererFactory::createSphereRenderer);
}

KV_LevelEntityEnemy::~KV_LevelEntityEnemy() {
    if (getParent() && getDocument()) count(*getDocument(), m_group, -1); // it goes with its parent
}

KV_LevelEntity* KV_LevelEntityEnemy::clone() const { return R_new<KV_LevelEntityEnemy>(*this); }

void KV_LevelEntityEnemy::setGroup(const R_StringI& group) {
    if (getParent() && getDocument()) {
        // The old group is released while m_group still names it; setting the same group again
        // takes one off and puts one back.
        count(*getDocument(), m_group, -1);
        count(*getDocument(), group, 1);
    }
    m_group = group;
}

void KV_LevelEntityEnemy::count(KV_Document& document, const R_StringI& group, int change) {
    std::map<R_StringI, int>& groups = document.accessAICharacterGroups();
    if (change >= 0) {
        // operator[] enters an unknown group at 0 before adding, so even a change of 0 puts it in
        // the table.
        groups[group] += change;
    } else if (const auto found = groups.find(group);
               found != groups.end()) { // else it was deleted meanwhile
        found->second += change;
    }
}

void KV_LevelEntityEnemy::getSkinsArray(std::vector<CString>& names) {
    if (const KV_SharedDB* database = KV_SharedDB::instance())
        for (const auto& record : *database->getSkinContainer()) names.push_back(record.getName().c_str());
}

void KV_LevelEntityEnemy::createFSM() {
    // Keeps a machine that is already there, which makes repeated calls harmless to its contents.
    if (hasFSM()) return;
    KV_UISphereEntity::createFSM();
    createHandlers();
}

void KV_LevelEntityEnemy::createHandlers() {
    for (const char* name : {"OnDeath", "OnActivate", "OnLowHealth", "OnPlayerAttack", "OnUse"})
        accessFSM()->createMessageHandler(name);
}

void KV_LevelEntityEnemy::saveEntitySpecificData(R_MemoryFile& file) const {
    KV_UISphereEntity::saveEntitySpecificData(file);
    file.createChunk(0, KAVRO_LVL_ENTITY_ENEMY_VERSION);
    file << m_group << m_customAnimation;
    file.closeChunk();
}

void KV_LevelEntityEnemy::loadEntitySpecificData(R_MemoryFile& file) {
    KV_UISphereEntity::loadEntitySpecificData(file);
    createFSM();
    // Needed besides createFSM(), which returns before adding handlers when the enemy already has
    // a machine.
    createHandlers();
    accessFSM()->deleteMessageHandler("OnSpecial");

    // Only a peek, so that a file without this chunk is not moved forward; skipChunk() follows
    // once the chunk is known to exist.
    R_MemoryFile::Chunk chunk = file.peekChunk();
    if (chunk.isValid()) {
        KV_noteVersion(chunk, KAVRO_LVL_ENTITY_ENEMY_VERSION);
        file.skipChunk();
        chunk >> m_group;
        // Version 1 holds the group alone, so the animation keeps its present value, "Default" in
        // a new enemy.
        if (chunk.getVersion() > 1) m_customAnimation = KV_readUseAnimation(chunk);
    } else if (m_group.empty()) {
        m_group = groupFromName(getName());
    }
    // The change of 0 lists the group without counting this enemy.
    if (getDocument()) count(*getDocument(), m_group, 0);
}
