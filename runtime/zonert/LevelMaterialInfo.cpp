/*
 * Moves one material record between memory and a level file; load takes the values purely by
 * position, so it and save must name the same members in the same order.
 */
#include "runtime/zonert/LevelMaterialInfo.h"

#include "bedrock/MemoryFile.h"

void X_LevelMaterialInfo::load(R_MemoryFile& file) {
    file >> materialTemplate >> firstTexture >> lastTexture >> lightmap >> detailTexture >>
        reflectionTexture >> glossTexture >> alphaReference >> sortPriority >> detailOffset >> twoSided >>
        writesDepth >> animationFPS >> animationDefaultFrame;
}

void X_LevelMaterialInfo::save(R_MemoryFile& file) const {
    file << materialTemplate << firstTexture << lastTexture << lightmap << detailTexture << reflectionTexture
         << glossTexture << alphaReference << sortPriority << detailOffset << twoSided << writesDepth
         << animationFPS << animationDefaultFrame;
}
