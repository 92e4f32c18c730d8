#pragma once

#include "kavro/edits/PrefabReferences.h"
#include "scenedoc/document/Problems.h"

#include <optional>

class KV_EntityTransfer;
class KV_SelectionUndo;
class MFC_KavroDoc;
class R_MemoryFile;
struct KV_PrefabNames;

// Reads instances again from their files, any number of them at the cost of one walk over the level. In the
// end the same is selected as before: with all that were read, the next key would move what is out of sight.
class KV_PrefabRefresh {
public:
    explicit KV_PrefabRefresh(MFC_KavroDoc* document);
    ~KV_PrefabRefresh();
    KV_PrefabRefresh(const KV_PrefabRefresh&) = delete;
    KV_PrefabRefresh& operator=(const KV_PrefabRefresh&) = delete;

    // Inside the caller's macro. False, with the reason told, when it failed: the instance is as it was.
    bool refresh(KV_LevelEntityPrefab* prefab, bool takeName);

private:
    bool read(KV_LevelEntityPrefab& prefab, bool takeName);
    void refreshInner(KV_LevelEntityPrefab& prefab);
    KV_EntitySet removeContent(KV_LevelEntity& content, const std::vector<KV_LevelEntity*>& owners,
                               KV_EntityTransfer& transfer);
    void applyNames(KV_LevelEntityPrefab& prefab, const KV_PrefabNames& names,
                    const std::vector<KV_LevelEntity*>& owners, KV_EntityTransfer& transfer);

    const KV_RecordProblems m_problems; // of all files, in one message
    MFC_KavroDoc& m_document;
    std::optional<KV_PrefabReferences> m_references; // made for the first instance
    KV_SelectionUndo* const m_selected;
    KV_EntitySet m_keptMachines;      // by their owners
    bool m_hasWarned = false;         // of a newer editor's file
    std::set<R_StringI> m_unreadable; // types of prefabs in prefabs
};
