#pragma once

#include "bedrock/String.h"
#include "kavro/framework/UndoStack.h"
#include "platform/services/Files.h"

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
    void setWritten() { m_written = platform::fileStamp(m_prefabPath); } // when the new file is there
    // A file that is new stays. One that somebody else has saved since is replaced only if the user says so.
    void undo() override;

private:
    std::string m_backupPath; // empty when there was no file
    std::string m_prefabPath;
    platform::FileStamp m_written;
};

// An instance that was opened or closed.
class KV_SetPrefabEditableUndo : public KV_UndoOperation {
public:
    static KV_SetPrefabEditableUndo* create() { return R_new<KV_SetPrefabEditableUndo>(); }
    void undo() override;

    bool editable = false;
    KV_LevelEntityPrefab* prefab = nullptr;
};
