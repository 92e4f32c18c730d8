#pragma once

#include "bedrock/Exception.h"
#include "outside/commonstore/Records.h"
#include "platform/services/Files.h"

#include <string>

using X_SharedDBSurfaceMaterialContainer = X_SharedDBContainer<X_SharedDBSurfaceMaterial>;

// The keys of the texts that the game shows.
class X_SharedDBStringTable {
public:
    X_SharedDBStringTable() = default;
    explicit X_SharedDBStringTable(X_SharedDBContainer<X_SharedDBRecord> keys) : m_keys(std::move(keys)) {}
    bool doesStringExist(const char* name) const { return m_keys.find(name) != nullptr; }
    const auto& getKeys() const { return m_keys; }

private:
    X_SharedDBContainer<X_SharedDBRecord> m_keys;
};

// The game's catalogue of named records, read from a folder that holds one script for each kind. The README
// tells what the scripts look like.
class X_SharedDB {
public:
    // Opens the folder at once, or not before construct().
    X_SharedDB(const std::string& directory, bool open);
    virtual ~X_SharedDB();
    X_SharedDB(const X_SharedDB&) = delete;
    X_SharedDB& operator=(const X_SharedDB&) = delete;

    static const X_SharedDB* getInstance() { return m_pInstance; } // the one that was opened last, or null

    void construct(); // throws an R_Exception* that names the file
    bool isConstructed() const { return m_constructed; }
    // Whether a script was written, added or removed since they were read. It is told once: if the new ones
    // cannot be read, nobody need try again before the next change.
    bool takeChange();
    bool isOutdated() const; // they differ from those that were read

    // A kind without a script has an empty container.
    const auto* getSurfaceMaterialContainer() const { return &m_surfaceMaterials; }
    const auto* getPhysicalMaterialContainer() const { return &m_physicalMaterials; }
    const auto* getSkinContainer() const { return &m_skins; }
    const auto* getSkeletonContainer() const { return &m_skeletons; }
    const auto* getRagdollContainer() const { return &m_ragdolls; }
    const auto* getWeaponContainer() const { return &m_weapons; }
    const auto* getProjectileContainer() const { return &m_projectiles; }
    const auto* getParticleContainer() const { return &m_particles; }
    const auto* getFlareContainer() const { return &m_flares; }
    const auto* getLevelItemContainer() const { return &m_levelItems; }
    const auto* getStoryEventContainer() const { return &m_storyEvents; }
    const auto* getSoundCategoryContainer() const { return &m_soundCategories; }
    const auto* getSoundEnvironmentContainer() const { return &m_soundEnvironments; }
    const auto* getMusicContainer() const { return &m_music; }
    const auto* getMessageBatchContainer() const { return &m_messageBatches; }
    const auto* getLevelContainer() const { return &m_levels; }
    const auto* getCameraPathContainer() const { return &m_cameraPaths; }
    const auto* getGraphicNovelPageContainer() const { return &m_graphicNovelPages; }
    const auto* getStringTable() const { return &m_strings; }

private:
    static const X_SharedDB* m_pInstance;

    std::vector<platform::FileInfo> listScripts() const;

    std::string m_directory;
    std::vector<platform::FileInfo> m_read, m_seen; // the scripts as they were then, and at the last look
    bool m_constructed = false;
    X_SharedDBSurfaceMaterialContainer m_surfaceMaterials;
    X_SharedDBContainer<X_SharedDBPhysicalMaterial> m_physicalMaterials;
    X_SharedDBContainer<X_SharedDBSkin> m_skins;
    X_SharedDBContainer<X_SharedDBSkeleton> m_skeletons;
    X_SharedDBContainer<X_SharedDBRagdoll> m_ragdolls;
    X_SharedDBContainer<X_SharedDBWeapon> m_weapons;
    X_SharedDBContainer<X_SharedDBProjectile> m_projectiles;
    X_SharedDBContainer<X_SharedDBParticle> m_particles;
    X_SharedDBContainer<X_SharedDBFlare> m_flares;
    X_SharedDBContainer<X_SharedDBLevelItem> m_levelItems;
    X_SharedDBContainer<X_SharedDBStoryEvent> m_storyEvents;
    X_SharedDBContainer<X_SharedDBSoundCategory> m_soundCategories;
    X_SharedDBContainer<X_SharedDBSoundEnvironment> m_soundEnvironments;
    X_SharedDBContainer<X_SharedDBMusic> m_music;
    X_SharedDBContainer<X_SharedDBMessageBatch> m_messageBatches;
    X_SharedDBContainer<X_SharedDBLevel> m_levels;
    X_SharedDBContainer<X_SharedDBCameraPath> m_cameraPaths;
    X_SharedDBContainer<X_SharedDBGraphicNovelPage> m_graphicNovelPages;
    X_SharedDBStringTable m_strings;
};

class X_SharedDBException_NotFound : public R_Exception {
public:
    explicit X_SharedDBException_NotFound(const char* directory) {
        setError("The folder \"%s\" holds no shared database", directory);
    }
};
class X_SharedDBException_Script : public R_Exception {
public:
    X_SharedDBException_Script(const char* file, const char* reason) { setError("%s\n%s", file, reason); }
};
