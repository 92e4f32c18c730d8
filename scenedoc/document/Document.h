#pragma once

#include "bedrock/String.h"
#include "scenedoc/document/Camera.h"
#include "scenedoc/document/DocumentPreferences.h"
#include "scenedoc/document/Selection.h"
#include "scenedoc/entities/Reference.h"
#include "scenedoc/materials/LightmapPool.h"
#include "scenedoc/materials/MaterialWrapper.h"
#include "scenedoc/materials/TextureList.h"

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

class KV_KavroLevel;

// One open level: its entity tree with everything that it refers to, and the unit that a level file holds.
// It reads and writes streams; opening files is the business of the program.
class KV_Document {
public:
    static constexpr int KAVRO_DOCUMENT_VERSION = 1;
    static constexpr int KAVRO_KV_DOCUMENT_VERSION = 3;

    KV_Document();
    KV_Document(const KV_Document&) = delete;
    KV_Document& operator=(const KV_Document&) = delete;
    virtual ~KV_Document();

    // A document has no level until one of these has run. After a load that throws it is to be discarded.
    void createKavroLevelEntities();
    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;
    // What every stream with parts of a level begins with: prefabs and the clipboard too.
    void saveDocumentVersion(R_MemoryFile& file) const;
    void loadDocumentVersion(R_MemoryFile& file);

    KV_KavroLevel* accessLevel() { return m_level.get(); }
    const KV_KavroLevel* getLevel() const { return m_level.get(); }
    KV_Selection* accessSelection() { return &m_selection; }
    const KV_Selection* getSelection() const { return &m_selection; }
    KV_DocumentPreferences* accessPreferences() { return &m_preferences; }
    const KV_DocumentPreferences* getPreferences() const { return &m_preferences; }
    KV_MaterialWrapper* accessMaterials() { return &m_materials; }
    const KV_MaterialWrapper* getMaterials() const { return &m_materials; }
    KV_TextureList* accessTextures() { return &m_textures; }
    const KV_TextureList* getTextures() const { return &m_textures; }
    KV_LightmapPoolInterface* accessLightmaps() { return &m_lightmaps; }
    const KV_LightmapPoolInterface* getLightmaps() const { return &m_lightmaps; }
    KV_LightmapPool* accessLightmapPool() { return &m_lightmaps; }
    KV_Camera* accessKVCamera() { return &m_camera; }
    const KV_Camera* getKVCamera() const { return &m_camera; }
    // Null while it stands outside the tree: an undo step may keep it. The next load brings a new one.
    KV_LevelEntity* accessPlayer();
    const KV_LevelEntity* getPlayer() const { return const_cast<KV_Document*>(this)->accessPlayer(); }
    // How many enemies each group has.
    std::map<R_StringI, int>& accessAICharacterGroups() { return m_aiCharacterGroups; }
    const std::map<R_StringI, int>& getAICharacterGroups() const { return m_aiCharacterGroups; }
    const std::string& getInfoDocumentCreatedWithBuild() const { return m_createdWithBuild; }
    void setInfoDocumentCreatedWithBuild(const std::string& build) { m_createdWithBuild = build; }
    bool getAutoSelectChildren() const { return m_bAutoSelectChildren; }
    void setAutoSelectChildren(bool select) { m_bAutoSelectChildren = select; }

    void addToLastHidden(KV_LevelEntity* entity) { m_lastHidden.insert(entity); }
    void removeFromLastHidden(KV_LevelEntity* entity) { m_lastHidden.erase(entity); }
    void resetLastHidden() { m_lastHidden.clear(); }
    const std::set<KV_LevelEntity*>& getLastHidden() const { return m_lastHidden; }

    // --- what a load found wrong
    void addBrokenEntity(const KV_LevelEntity* entity); // counts only while loading
    void addBrokenFSMDefaultStateEntity(const KV_LevelEntity* entity);
    const std::vector<const KV_LevelEntity*>& getBrokenFSMDefaultStateEntityList() const {
        return m_brokenFSMs;
    }
    void clearBrokenFSMDefaultStateEntityList() { m_brokenFSMs.clear(); }
    // What a newer editor has written more of than this program reads, as people call it. Without that the
    // rest of it would be lost if the level were saved.
    const std::vector<CString>& getNewerParts() const { return m_newerParts; }
    void forgetNewerParts() { m_newerParts.clear(); }  // a file without them is the level's now
    void addNewerEntity(const KV_LevelEntity* entity); // counts only while loading
    // An entity of the tree stands for nothing any more. While the level loads, the document removes it as
    // soon as the selection has been read, which still counts it. At other times it returns false: the caller
    // sees to it.
    bool addLostEntity(KV_LevelEntity* entity);

    // --- host
    using ErrorCallback = std::function<void(int level, const CString& text)>;
    using CursorCallback = std::function<void(int code)>; // 1 start, 2 stop, 3 once for each entity
    void setErrorCallback(ErrorCallback callback) { m_errorCallback = std::move(callback); }
    void setCursorCallback(CursorCallback callback) { m_cursorCallback = std::move(callback); }
    void showMessage(int level, const CString& text) const;
    void startWaitCursor() const { cursor(1); }
    void stopWaitCursor() const { cursor(2); }
    void advanceWaitCursor() const { cursor(3); }

private:
    void clear();
    void addPlayer(bool keepWorldPlacement);
    void loadAICharacterGroups(R_MemoryFile& file);
    void reportBrokenEntities();
    void reportNewerParts() const;
    void removeLostEntities();
    void cursor(int code) const {
        if (m_cursorCallback) m_cursorCallback(code);
    }

    // Materials refer to textures, the level to all of it: destroyed in reverse.
    KV_TextureList m_textures;
    KV_MaterialWrapper m_materials;
    KV_LightmapPool m_lightmaps;
    KV_DocumentPreferences m_preferences;
    KV_Selection m_selection;
    KV_Camera m_camera;
    std::map<R_StringI, int> m_aiCharacterGroups;
    std::set<KV_LevelEntity*> m_lastHidden;
    std::unique_ptr<KV_KavroLevel> m_level;
    KV_Reference<KV_LevelEntity> m_pPlayer;
    bool m_bAutoSelectChildren = true;
    std::string m_createdWithBuild;
    std::vector<const KV_LevelEntity*> m_brokenEntities, m_brokenFSMs, m_newerEntities;
    std::vector<CString> m_newerParts;
    std::vector<KV_LevelEntity*> m_lostEntities;
    bool m_bLoading = false;
    ErrorCallback m_errorCallback;
    CursorCallback m_cursorCallback;
};

class KV_Document_Exception_InvalidFileFormat : public R_Exception {
public:
    explicit KV_Document_Exception_InvalidFileFormat(int found, bool isNewer = false) {
        setError("Invalid file format. Was expecting version [%d] got [%d]!%s",
                 KV_Document::KAVRO_KV_DOCUMENT_VERSION, found,
                 isNewer ? "\nA newer editor has saved this file. It takes that one to open it." : "");
    }
};
class KV_Document_Exception_InvalidPrefabFormat : public R_Exception {
public:
    KV_Document_Exception_InvalidPrefabFormat(int expected, int found) {
        setError("Invalid prefab format. Was expecting version [%d] got [%d]!", expected, found);
    }
};
