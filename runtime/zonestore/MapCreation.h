/*
 * Gathers the settings for engine maps and applies them to a map that was just made.
 */
#pragma once

#include "outside/enginecore/materials/Map.h"

// How the engine's maps of one kind are made.
struct X_LevelDBMapCreation {
    static constexpr int ID = P_Map::USAGE_TEXTURE;

    int mipmaps;
    P_Map::MapType mapType = P_Map::TYPE_TEXTURE;
    P_Map::BitsPerTexel bitsPerTexel = P_Map::BITS_NORMAL;

    // validate() comes last, when every setting is in place. The mipmap count has no default, so
    // whoever makes this struct must give one.
    void finish(P_Map& map, const char* name) const {
        map.setName(name);
        map.setMapType(mapType);
        map.setBitsPerTexel(bitsPerTexel);
        map.setMipmapCount(mipmaps);
        map.setUsage(ID);
        map.validate();
    }
};
