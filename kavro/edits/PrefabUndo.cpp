/*
 * These undo records put a prefab's type, its file or its editable state back, and each destroys
 * itself at the end of undo(), so it can run only once. The file record needs a fixed order:
 * backUpFile() before the new file is written, setWritten() after it. Its backup lives as long as
 * the record, because the destructor removes it.
 */
#include "kavro/edits/PrefabUndo.h"

#include "bedrock/MemoryFile.h"
#include "bedrock/System.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/SharedFiles.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

void KV_ChangePrefabTypeUndo::undo() {
    for (const auto& [prefab, formerType] : m_entries) prefab->setPrefabType(formerType);
    destroy();
}

KV_SavePrefabUndo::~KV_SavePrefabUndo() {
    if (!m_backupPath.empty()) platform::removeFile(m_backupPath);
}

// The file itself stays in its place until the new one is complete.
void KV_SavePrefabUndo::backUpFile(const std::string& path) {
    m_prefabPath = path;
    if (!platform::fileInfo(m_prefabPath)) return;
    const std::string name = platform::fileNameOf(m_prefabPath);
    // The dot is sought in the file name alone, so one in a folder's name does not count. With
    // "lev.1/box.kv" the ending has 3 characters, and the first backup tried is "lev.1/box_1.tmp".
    const std::size_t endingSize = name.size() - std::min(name.rfind('.'), name.size());
    const std::string stem = m_prefabPath.substr(0, m_prefabPath.size() - endingSize);
    std::string backup;
    for (int n = 1; backup.empty() || platform::fileInfo(backup); ++n)
        backup = stem + "_" + std::to_string(n) + ".tmp";
    if (!platform::copyFile(m_prefabPath, backup))
        R_throw<R_MemoryFileException_UnableToWrite>(backup.c_str(), platform::lastError().c_str());
    // Set only after the copy succeeded, so a throw leaves nothing for undo() or the destructor to
    // touch.
    m_backupPath = backup;
}

void KV_SavePrefabUndo::undo() {
    if (!m_backupPath.empty() && platform::fileInfo(m_backupPath) &&
        KV_mayReplace(m_prefabPath.c_str(), m_written) &&
        !platform::copyFile(m_backupPath, m_prefabPath, true)) {
        // Read at once, before another call can replace the error.
        const std::string reason = platform::lastError();
        KV_OutputWindowController::instance().error(R_STR(
            "%s could not be brought back: %s. It is now in %s.", platform::shownName(m_prefabPath).c_str(),
            reason.c_str(), platform::shownName(m_backupPath).c_str()));
        m_backupPath.clear(); // the only copy of what it held
    }
    destroy();
}

void KV_SetPrefabEditableUndo::undo() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    prefab->setEditable(editable);
    document->accessSelection()->clear();
    document->accessSelection()->add(prefab);
    destroy();
}
