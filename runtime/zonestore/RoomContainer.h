/*
 * Gives the level's indexed container for rooms its name and inherited constructors.
 */
#pragma once

#include "runtime/zonestore/ArrayContainer.h"
#include "runtime/zonestore/Room.h"

class X_LevelDBRoomContainer
    : public X_LevelDBLevelContainer<X_LevelDBIndexedObjectContainer<X_LevelDBRoom>> {
    using X_LevelDBLevelContainer::X_LevelDBLevelContainer;
};
