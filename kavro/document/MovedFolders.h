#pragma once

#include "platform/mfc/String.h"

class KV_TextureList;

// Where the files that levels refer to lay once, and where they lie now.
struct KV_MovedFolder {
    const char *from, *to;

    // The name within the new folder; letter case does not count. False when it does not begin with the old
    // one.
    bool apply(CString& name) const;
};

inline constexpr KV_MovedFolder KV_movedPrefabs{"x:\\art\\levels\\prefabs", "x:\\art\\ps2\\levels\\prefabs"};
inline constexpr KV_MovedFolder KV_movedTextures{"x:\\textures", "x:\\art\\ps2\\textures"};
inline constexpr KV_MovedFolder KV_movedLevels{"x:\\art\\levels", "x:\\art\\ps2\\levels"};

void KV_moveTextures(KV_TextureList& textures);
