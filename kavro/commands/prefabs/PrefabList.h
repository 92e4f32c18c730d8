#pragma once

#include "bedrock/String.h"

#include <cstdint>
#include <map>
#include <string>

class KV_LevelEntity;
class KV_LevelEntityPrefab;
class KV_PrefabFolder;

// A prefab file and what its instances are for the level.
struct KV_PrefabInfo {
    static constexpr int Unknown = -1;

    KV_PrefabInfo(const char* path, KV_PrefabFolder& folder); // of a file that the level does not use
    void countTriangles(KV_LevelEntityPrefab& instance);
    std::int64_t total(int ofOne) const { return ofOne == Unknown ? 0 : std::int64_t(count) * ofOne; }

    std::string path, typeName;
    int count = 0;
    int collisionTriangles = Unknown, renderTriangles = Unknown; // of one instance
    int fileSizeKB = Unknown;                                    // when the file is missing
};
using KV_PrefabList = std::map<R_StringI, KV_PrefabInfo>; // by path

KV_PrefabList KV_listPrefabs(KV_LevelEntity* level, KV_PrefabFolder& folder);
