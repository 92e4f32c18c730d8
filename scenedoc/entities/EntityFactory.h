#pragma once

#include <map>
#include <memory>
#include <string>

class KV_Document;
class KV_LevelEntity;

// Makes every entity of every level: a clone of the prototype of its kind, bound to a document.
class KV_EntityFactory {
public:
    static KV_EntityFactory* instance();

    // Null for a number that no kind has, and for a kind that needs the shared game database when there is
    // none; the user has been told then. The caller owns the entity until it adds it to a parent.
    KV_LevelEntity* createEntity(int typeId, KV_Document* document);
    void registerEntity(int typeId, const KV_LevelEntity& prototype);

    std::string getEntityTypeName(int typeId) const;
    int getEntityType(const std::string& name) const; // 0 when no kind has the name

private:
    KV_EntityFactory() = default;

    std::map<int, std::unique_ptr<KV_LevelEntity>> m_prototypes;
};
