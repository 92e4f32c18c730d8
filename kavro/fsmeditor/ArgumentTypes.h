#pragma once

#include "bedrock/String.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/fsm/FSMMessageInfoProvider.h"

#include <array>
#include <map>
#include <vector>

// What an argument of a message names, by the numbers of "messages.txt".
enum KV_ArgumentType : unsigned {
    KV_ARG_LISTED = 0, // a value that the definition lists
    KV_ARG_SOUND_CATEGORY = 1,
    KV_ARG_SOUND = 2, // of the category before it
    KV_ARG_MUSIC = 4,
    KV_ARG_AI_TARGET = 5,
    KV_ARG_AI_GROUP = 6,
    KV_ARG_WEAPON = 7,
    KV_ARG_JUMPPOINT = 8,
    KV_ARG_CAMERA_PATH = 9,
    KV_ARG_ROOM = 10,
    KV_ARG_MOVING_OBJECT = 11,
    KV_ARG_ANIMATION = 12, // these three are the receiver's
    KV_ARG_CUSTOM_EVENT = 13,
    KV_ARG_STATE = 14,
    KV_ARG_PORTAL = 15,
    KV_ARG_LEVEL = 16,
    KV_ARG_TRIGGER = 17,
    KV_ARG_MESSAGE_BATCH = 18,
    KV_ARG_CHARACTER = 19,
    KV_ARG_GRAPHIC_NOVEL_PAGE = 20,
    KV_ARG_TEXT = 21, // by its key
    KV_ARG_PROJECTILE = 22,
    KV_ARG_PARTICLE = 23,
    KV_ARG_FREE = 25,
    KV_ARG_PLACE = 26,
    KV_ARG_SKELETON_ANIMATION = 27,
    KV_ARG_ANYTHING = 28,
    KV_ARG_DEPENDENT = 29, // on the first argument
    KV_ARG_TIMER = 30,
    KV_ARG_WAYPOINT = 31,
    KV_ARG_SUB_SKELETON_ANIMATION = 32,
    KV_ARG_STORY_EVENT = 33,
    KV_ARG_MACHINE = 34,
    KV_ARG_LEVEL_ITEM = 35
};

// A name of the game database that arguments use. That of a sound is "sound:category".
struct SArgumentName {
    int type = 0;
    R_StringI name;
    bool operator<(const SArgumentName& other) const {
        const int order = name.compare(other.name);
        return order < 0 || (order == 0 && type < other.type);
    }
};
// To its new name, empty while there is none.
struct ArgumentReplacementMap : std::map<SArgumentName, R_StringI> {};

// The types that name a record of the database.
struct KV_DatabaseType {
    const char* name;
    unsigned type;
    KV_SharedDB::Names KV_SharedDB::*records; // null where it takes more than the type to know them
};
extern const std::array<KV_DatabaseType, 14> KV_databaseTypes;
const KV_DatabaseType* KV_findDatabaseType(unsigned type); // null for the others

using KV_MessageInfo = KV_FSMMessageInfoProvider::MessageInfo;

// Of an argument of the message; it stays KV_ARG_DEPENDENT when the first one tells nothing.
unsigned KV_getArgumentType(const KV_MessageInfo& info, std::size_t index,
                            const std::vector<R_StringI>& arguments);
// The database's name that an argument is. False when it names no record there.
bool KV_getDatabaseName(const KV_MessageInfo& info, std::size_t index,
                        const std::vector<R_StringI>& arguments, SArgumentName& name);
// All names that the database has for a type. Sounds need their category.
KV_SharedDB::Names KV_listDatabaseNames(const KV_SharedDB& database, unsigned type,
                                        const R_StringI& soundCategory = {});
