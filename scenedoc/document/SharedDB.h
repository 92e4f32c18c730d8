#pragma once

#include "bedrock/String.h"
#include "outside/commonstore/SharedDB.h"
#include "scenedoc/entities/EntityTypes.h"

#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

// The level model's one connection to the shared game database. Callers test instance() for null: without a
// database the model works on.
class KV_SharedDB : public X_SharedDB {
public:
    using Names = std::set<R_StringI>;
    // Chooses another name for a record that the database does not hold; empty keeps the name. The kind is a
    // word for the user, like "skin".
    using RemapNameCallback =
        std::function<std::string(const char* kind, const std::string& name, const Names& candidates)>;
    struct Remap {
        const char* kind;
        std::string from, to;
        int count; // of the things that had the old name
    };

    static KV_SharedDB* instance() { return m_pSharedDatabase; }
    // Opens the database of the host's path in place of the present one. When it fails, the user is told, the
    // present one stays, and the answer is null.
    static KV_SharedDB* createInstance();
    static KV_SharedDB* openInstance(const std::string& directory); // the same, but it throws the reason
    static void deleteInstance();
    static void setRemapNameCallback(RemapNameCallback callback);

    KV_SharedDB(const std::string& directory, bool open);

    std::string getDefaultPhysicalMaterial() const;
    // The name as the database spells it, for a kind of entity; an unknown name comes back unchanged, or as
    // the host remaps it.
    std::string getCheckedSharedDBName(KV_EntityTypeId kind, const std::string& name) const;
    std::string getCheckedUseAnimName(const std::string& name) const;
    // What the host's answers have replaced since the last call. They are kept; a name that was to stay is
    // asked for again.
    std::vector<Remap> takeRemaps();

    Names cameraPaths, graphicNovelPages, levels, messageBatches, music, particles, projectiles,
        soundCategories, weapons, skins, upperBodyBones, lowerBodyBones, soundEnvironments, levelItems,
        useAnimations, storyEvents, flares, physicalMaterials;

private:
    void fillItemNameSets();
    std::string check(const Names& names, const char* kind, const std::string& name) const;

    static KV_SharedDB* m_pSharedDatabase;
    static RemapNameCallback m_remapName;

    // What the host has answered.
    mutable std::map<std::pair<const Names*, R_StringI>, Remap> m_remaps;
};
