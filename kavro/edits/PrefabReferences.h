#pragma once

#include "scenedoc/entities/Reference.h"
#include "scenedoc/fsm/FSM.h"

#include <unordered_map>
#include <unordered_set>
#include <vector>

class KV_FSMEditUndo;
class KV_LevelEntity;
class KV_LevelEntityPrefab;

// Which state machines send messages into a prefab, or name something there, from outside of its content. The
// level is walked once, for as many prefabs as are asked for.
class KV_PrefabReferences {
public:
    explicit KV_PrefabReferences(KV_LevelEntity* level) : m_level(level) { addBelow(level); }
    void addBelow(KV_LevelEntity* root); // machines that have come since

    // The owners that still stand in the level.
    std::vector<KV_LevelEntity*> findOwners(const KV_LevelEntityPrefab* prefab) const;

private:
    const KV_LevelEntity* m_level;
    std::unordered_map<const KV_LevelEntity*, std::vector<KV_Reference<KV_LevelEntity>>> m_owners;
};

using KV_EntitySet = std::unordered_set<const KV_LevelEntity*>;
bool KV_namesAny(const KV_LevelEntity* owner, const KV_EntitySet& entities); // in its messages

// Entities leave the level: the messages to them go too, in one walk for all of them. Returns how to undo it.
KV_FSMEditUndo* KV_deleteMessagesTo(const KV_EntitySet& entities, KV_LevelEntity* level);

// Entities were replaced by new ones: the messages that named them are read again and find these. What finds
// none, or is wrong now, is deleted with a word to the user.
void KV_renewMessages(KV_LevelEntity* owner, const KV_EntitySet& replaced);
