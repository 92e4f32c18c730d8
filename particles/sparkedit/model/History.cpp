#include "particles/sparkedit/model/History.h"

#include "particles/sparkedit/model/Configuration.h"
#include "particles/sparkedit/model/Records.h"

void PSE_History::start(PSE_Configuration& effect) {
    m_undo.clear();
    m_redo.clear();
    m_current = PSE_store(effect);
}

bool PSE_History::checkpoint(PSE_Configuration& effect) {
    CEditorDocumentBackup now = PSE_store(effect);
    if (now == m_current) return false;
    m_undo.push_front(std::exchange(m_current, std::move(now)));
    if (m_undo.size() > MaximumUndoCount) m_undo.pop_back();
    m_redo.clear();
    return true;
}

void PSE_History::move(PSE_Configuration& effect, Backups& from, Backups& to) {
    if (from.empty()) return;
    const PSE_PreviewSettings before = effect.preview;
    CMemFile file(from.front().data(), static_cast<unsigned>(from.front().size()));
    CArchive archive(&file, CArchive::load);
    effect.load(archive, false, nullptr);
    from.pop_front();
    effect.preview.sceneScript = before.sceneScript;
    effect.preview.objectScript = before.objectScript;
    effect.preview.sceneBlock = before.sceneBlock;
    effect.preview.objectBlock = before.objectBlock;
    to.push_front(std::exchange(m_current, PSE_store(effect)));
}
