#pragma once

#include <string>

class KV_Document;

// Levels for samples, tests and benchmarks. Each is built into a new document, after
// createKavroLevelEntities(), and brings its pictures along.

// A hall and a store, lit by a lamp each, with a door between them, a trigger that moves the door, a guard on
// patrol and a first-aid kit. The last two need the shared game database: see useSharedDB().
void buildTwoRooms(KV_Document& document);

// A block of equal rooms with open doorways between them, and a lamp and a crate in each. A room has up to 22
// polygons: about 100,000 in 4600 rooms.
void buildRooms(KV_Document& document, int count);

// Where the level library finds the game database: that of samples/shareddb, or a copy of it.
void useSharedDB(const std::string& folder);
