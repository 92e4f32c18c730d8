/*
 * Settles for each kind of element whether its container goes by number or by name: lightmaps and
 * static point lights have numbers, the others names. The containers that do more than hold their
 * elements override read(), through which both the base and the full form pass, so one override
 * serves both.
 */
#pragma once

#include "runtime/zonestore/ArrayContainer.h"
#include "runtime/zonestore/Exit.h"
#include "runtime/zonestore/FSM.h"
#include "runtime/zonestore/Image.h"
#include "runtime/zonestore/PlacedObjects.h"
#include "runtime/zonestore/StaticLights.h"

// The containers of a level that hold plain elements.

class X_LevelDBLightmapContainer
    : public X_LevelDBLevelContainer<X_LevelDBIndexedObjectContainer<X_LevelDBLightmap>> {
public:
    using X_LevelDBLevelContainer::X_LevelDBLevelContainer;
    // Polygons keep plain pointers to lightmaps, so the elements themselves must survive this.
    void freeSourceData(); // of all lightmaps, which stay

protected:
    // When the inherited read() throws, the decode buffer is not released here.
    void read(R_MemoryFile& file, Load form) override;
};

// Inherited constructors keep the access they have in the base, so this using line needs no public
// section. Names that differ just in letter case are equal keys, and find() then answers the one
// that was inserted first.
class X_LevelDBExitContainer : public X_LevelDBLevelContainer<X_LevelDBNamedObjectContainer<X_LevelDBExit>> {
    using X_LevelDBLevelContainer::X_LevelDBLevelContainer;
};
class X_LevelDBStaticLightContainer
    : public X_LevelDBLevelContainer<X_LevelDBNamedObjectContainer<X_LevelDBStaticLight>> {
    using X_LevelDBLevelContainer::X_LevelDBLevelContainer;
};
// Reading puts the next free number behind the highest one: after lights 2 and 7, insert(element)
// gives 8.
class X_LevelDBStaticPointLightContainer
    : public X_LevelDBLevelContainer<X_LevelDBIndexedObjectContainer<X_LevelDBStaticPointLight>> {
    using X_LevelDBLevelContainer::X_LevelDBLevelContainer;
};
class X_LevelDBStartpointContainer
    : public X_LevelDBLevelContainer<X_LevelDBNamedObjectContainer<X_LevelDBStartpoint>> {
    using X_LevelDBLevelContainer::X_LevelDBLevelContainer;
};
class X_LevelDBFSMContainer : public X_LevelDBLevelContainer<X_LevelDBNamedObjectContainer<X_LevelDBFSM>> {
    using X_LevelDBLevelContainer::X_LevelDBLevelContainer;
};
class X_LevelDBTriggerContainer
    : public X_LevelDBLevelContainer<X_LevelDBNamedObjectContainer<X_LevelDBTrigger>> {
    using X_LevelDBLevelContainer::X_LevelDBLevelContainer;
};

// The shared database, where there is one, must know the skins of characters and the level items.
class X_LevelDBCharacterContainer
    : public X_LevelDBLevelContainer<X_LevelDBNamedObjectContainer<X_LevelDBCharacter>> {
    using X_LevelDBLevelContainer::X_LevelDBLevelContainer;
    // Private, yet loadBase() and load() of the base still reach it, because the call is virtual.
    void read(R_MemoryFile& file, Load form) override;
};
class X_LevelDBLevelItemContainer
    : public X_LevelDBLevelContainer<X_LevelDBNamedObjectContainer<X_LevelDBLevelItem>> {
    using X_LevelDBLevelContainer::X_LevelDBLevelContainer;
    void read(R_MemoryFile& file, Load form) override;
};
