/*
 * Adds what some containers need once their elements are read: lightmaps release the decode
 * buffer, characters and level items are checked against the shared database. The inherited read()
 * runs first, since the checks walk the finished elements.
 */
#include "runtime/zonestore/ObjectContainers.h"

#include "outside/commonstore/SharedDB.h"
#include "runtime/zonestore/Level.h"
#include "runtime/zonestore/LevelDBException.h"

void X_LevelDBLightmapContainer::freeSourceData() {
    // The walk moves the container's one cursor, so a caller must not be in the middle of its own
    // walk here.
    for (X_LevelDBLightmap* lightmap = getFirst(); lightmap; lightmap = getNext()) lightmap->freeData();
}

void X_LevelDBLightmapContainer::read(R_MemoryFile& file, Load form) {
    X_LevelDBLevelContainer::read(file, form);
    X_LevelDBImage::freeDecodeBuffer(); // the last pictures of a level
}

// Throws the error for the first element whose record is missing.
template <class Error, class Elements, class Records>
static void demandRecords(Elements& elements, const Records& records) {
    // This too uses up the cursor, which stands at the end when no record is missing.
    for (const auto* element = elements.getFirst(); element; element = elements.getNext()) {
        const char* const name = element->getSharedDBName().c_str();
        if (!records.find(name)) R_throw<Error>(name);
    }
}

void X_LevelDBCharacterContainer::read(R_MemoryFile& file, Load form) {
    X_LevelDBLevelContainer::read(file, form);
    // Without a database the names stay unchecked. An error comes after the whole container was
    // read, so its elements are already in.
    if (const X_SharedDB* const database = getLevel()->getSharedDB())
        demandRecords<X_LevelDBException_InvalidCharacter>(*this, *database->getSkinContainer());
}

void X_LevelDBLevelItemContainer::read(R_MemoryFile& file, Load form) {
    X_LevelDBLevelContainer::read(file, form);
    if (const X_SharedDB* const database = getLevel()->getSharedDB())
        demandRecords<X_LevelDBException_InvalidLevelItem>(*this, *database->getLevelItemContainer());
}
