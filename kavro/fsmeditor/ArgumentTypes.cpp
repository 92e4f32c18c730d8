/*
 * Works out what the arguments of a message name in the game database. The type of an argument
 * comes from the definition of the message, or from the value of the first argument where it
 * depends on that. The table of database types then tells whether such a type names a record and
 * which list of the database holds its names. Sounds, skeleton animations and texts are gathered
 * by hand.
 */
#include "kavro/fsmeditor/ArgumentTypes.h"

#include <algorithm>

const std::array<KV_DatabaseType, 14> KV_databaseTypes = {{
    {"Sound", KV_ARG_SOUND, nullptr},
    {"Sound Category", KV_ARG_SOUND_CATEGORY, &KV_SharedDB::soundCategories},
    {"Particle Effect", KV_ARG_PARTICLE, &KV_SharedDB::particles},
    {"Skeleton Animation", KV_ARG_SKELETON_ANIMATION, nullptr},
    {"Sub Skeleton Animation", KV_ARG_SUB_SKELETON_ANIMATION, nullptr},
    {"Projectile", KV_ARG_PROJECTILE, &KV_SharedDB::projectiles},
    {"Weapon", KV_ARG_WEAPON, &KV_SharedDB::weapons},
    {"Music", KV_ARG_MUSIC, &KV_SharedDB::music},
    {"Camera Path", KV_ARG_CAMERA_PATH, &KV_SharedDB::cameraPaths},
    {"Message Batch", KV_ARG_MESSAGE_BATCH, &KV_SharedDB::messageBatches},
    {"Graphic Novel Page", KV_ARG_GRAPHIC_NOVEL_PAGE, &KV_SharedDB::graphicNovelPages},
    {"Storyevent", KV_ARG_STORY_EVENT, &KV_SharedDB::storyEvents},
    {"Level", KV_ARG_LEVEL, &KV_SharedDB::levels},
    {"Level Item", KV_ARG_LEVEL_ITEM, &KV_SharedDB::levelItems},
}};

const KV_DatabaseType* KV_findDatabaseType(unsigned type) {
    const auto found = std::ranges::find(KV_databaseTypes, type, &KV_DatabaseType::type);
    return found == KV_databaseTypes.end() ? nullptr : &*found;
}

// A dependent argument is looked up by the text of the first one: the listed value with that text
// carries the type in dependentType. Its own values are searched before those of the first
// argument, so a type given there wins over an entry without one. An index beyond the definition
// counts as dependent.
unsigned KV_getArgumentType(const KV_MessageInfo& info, std::size_t index,
                            const std::vector<R_StringI>& arguments) {
    if (index >= info.arguments.size()) return KV_ARG_DEPENDENT;
    const unsigned type = info.arguments[index].type;
    if (type != KV_ARG_DEPENDENT || arguments.empty()) return type;
    // The first one may list the same values without types, for itself.
    for (const auto* argument : {&info.arguments[index], &info.arguments.front()})
        for (const auto& value : argument->values)
            if (value.string == arguments.front()) return value.dependentType;
    return type;
}

bool KV_getDatabaseName(const KV_MessageInfo& info, std::size_t index,
                        const std::vector<R_StringI>& arguments, SArgumentName& name) {
    const unsigned type = KV_getArgumentType(info, index, arguments);
    // A sound needs its category from the argument before it, so one in first place has no full
    // name. This check also keeps index - 1 below from running under zero. On refusal name stays
    // as it was.
    if (index >= arguments.size() || !KV_findDatabaseType(type) || (type == KV_ARG_SOUND && index == 0))
        return false;
    name = {static_cast<int>(type), arguments[index]};
    // The arguments "Doors" and "Creak" with index 1 give "Creak:Doors".
    if (type == KV_ARG_SOUND) name.name += ":" + arguments[index - 1];
    return true;
}

KV_SharedDB::Names KV_listDatabaseNames(const KV_SharedDB& database, unsigned type,
                                        const R_StringI& soundCategory) {
    KV_SharedDB::Names names;
    if (type == KV_ARG_TEXT)
        for (const X_SharedDBRecord& key : database.getStringTable()->getKeys())
            names.insert(key.getName().c_str());
    const KV_DatabaseType* const kind = KV_findDatabaseType(type);
    // Texts are not in the table, so they leave here with the keys gathered above, while other
    // types without an entry leave with nothing.
    if (!kind) return names;
    if (kind->records) return database.*kind->records;
    if (type == KV_ARG_SOUND) {
        if (const auto* const category = database.getSoundCategoryContainer()->find(soundCategory.c_str()))
            for (const X_SharedDBSound& sound : *category->getSoundContainer())
                names.insert(sound.getName().c_str());
        return names;
    }
    // Only the two kinds of skeleton animation get this far. Both go through the animations of all
    // skins, and the sub animations are those whose names start with "sub_".
    for (const X_SharedDBSkin& skin : *database.getSkinContainer())
        for (const auto& [reference, index] : skin.getAnimationContainer()->getReferenceMap()) {
            const std::string name = X_SharedDBAnimationContainer::sm_ReferenceNamePool.getString(reference);
            if (type == KV_ARG_SKELETON_ANIMATION || name.starts_with("sub_")) names.insert(name.c_str());
        }
    return names;
}
