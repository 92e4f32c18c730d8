#pragma once

#include <string>
#include <vector>

class KV_LevelEntity;
class KV_MaterialWrapper;

// What an entity needs from the game database and does not get: the database lacks the name, or none was ever
// chosen.
struct KV_MissingRecord {
    const KV_LevelEntity* entity;
    const char* kind; // a word for the user, like "skin"
    std::string name; // empty: none was chosen

    std::string describe() const; // a line that names the entity, too
};

// Those of one entity. Without a database only names that were never chosen.
void KV_findMissingRecords(const KV_LevelEntity& entity, std::vector<KV_MissingRecord>& found);

// Names of categories that the database does not know, and that something is painted with: it cannot be
// exported. Old levels have many others.
std::vector<std::string> KV_findMissingCategories(const KV_MaterialWrapper& materials);
