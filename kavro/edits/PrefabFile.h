#pragma once

#include "scenedoc/fsm/FSM.h"

class KV_LevelEntityPrefab;
class R_MemoryFile;

// What the state machine of every instance of a prefab offers: the names that begin with "pre_". They come
// with the file.
struct KV_PrefabNames {
    KV_PrefabNames() = default;
    explicit KV_PrefabNames(const E_FSM& fsm);
    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

    KV_PrefabNames without(const KV_PrefabNames& others) const;
    bool operator==(const KV_PrefabNames&) const = default;

    E_FSM::Names events, states, timers;
};

// A prefab file holds two chunks: the textures and materials that the content uses, then the content with its
// lightmaps, and the instance's name, radius and names above.
inline constexpr unsigned KV_PREFAB_MATERIALS_VERSION = 2, KV_PREFAB_ENTITIES_VERSION = 4;

// Whether a prefab may be written there: there is no file yet, or a prefab, even a damaged one.
bool KV_mayHoldPrefab(const char* path);
// Throws when it cannot be written. The old file is there until the new one is complete.
void KV_writePrefabFile(KV_LevelEntityPrefab& prefab, const char* path);
