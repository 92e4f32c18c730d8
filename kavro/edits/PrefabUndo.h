#pragma once

#include "bedrock/String.h"
#include "kavro/framework/UndoStack.h"

#include <string>
#include <utility>
#include <vector>

class KV_LevelEntityPrefab;

// Instances that were given another file.
class KV_ChangePrefabTypeUndo : public KV_UndoOperation {
public:
    static KV_ChangePrefabTypeUndo* create() { return R_new<KV_ChangePrefabTypeUndo>(); }
    void add(KV_LevelEntityPrefab* prefab, const R_StringI& formerType) {
        m_entries.emplace_back(prefab, formerType);
    }
    void undo() override;

private:
    std::vector<std::pair<KV_LevelEntityPrefab*, R_StringI>> m_entries;
};

// A prefab file as it was before it was written anew: a copy beside it, which goes with the record.
class KV_SavePrefabUndo : public KV_UndoOperation {
public:
    static KV_SavePrefabUndo* create() { return R_new<KV_SavePrefabUndo>(); }
    ~KV_SavePrefabUndo() override;
    // Throws when there is no room for the copy.
    void backUpFile(const std::string& path);
    void undo() override; // a file that is new stays

private:
    std::string m_backupPath; // empty when there was no file
    std::string m_prefabPath;
};

// An instance that was opened or closed.
class KV_SetPrefabEditableUndo : public KV_UndoOperation {
public:
    static KV_SetPrefabEditableUndo* create() { return R_new<KV_SetPrefabEditableUndo>(); }
    void undo() override;

    bool editable = false;
    KV_LevelEntityPrefab* prefab = nullptr;
};
