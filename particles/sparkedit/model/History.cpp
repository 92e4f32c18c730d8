/*
 * Keeps whole stored effects as undo steps, with one more, m_current, for the state the effect has
 * now. An edit pushes m_current onto the undo pile, and undo and redo pass states between the two
 * piles through move. start must come before the first checkpoint, which compares with m_current.
 */
#include "particles/sparkedit/model/History.h"

#include "particles/sparkedit/model/Configuration.h"
#include "particles/sparkedit/model/Records.h"

static void takeModels(PSE_PreviewSettings& preview, const PSE_PreviewSettings& from) {
    preview.sceneScript = from.sceneScript;
    preview.objectScript = from.objectScript;
    preview.sceneBlock = from.sceneBlock;
    preview.objectBlock = from.objectBlock;
}

// Undo leaves the preview's models alone, so that choosing one must not make a step.
PSE_History::Backup PSE_History::storeEdits(PSE_Configuration& effect) {
    // The model fields are blanked only while the document is written, then put back.
    const PSE_PreviewSettings before = effect.preview;
    takeModels(effect.preview, {});
    Backup backup{PSE_store(effect), {}};
    effect.preview = before;
    for (const PSE_Base* object : effect.getObjects()) backup.identities.push_back(object->identity);
    return backup;
}

void PSE_History::start(PSE_Configuration& effect) {
    m_undo.clear();
    m_redo.clear();
    m_current = storeEdits(effect);
}

bool PSE_History::checkpoint(PSE_Configuration& effect) {
    Backup now = storeEdits(effect);
    // Equal bytes mean no step, and the redo pile survives.
    if (now.document == m_current.document) return false;
    m_undo.push_front(std::exchange(m_current, std::move(now)));
    if (m_undo.size() > MaximumUndoCount) m_undo.pop_back();
    m_redo.clear();
    return true;
}

void PSE_History::move(PSE_Configuration& effect, Backups& from, Backups& to) {
    if (from.empty()) return;
    const PSE_PreviewSettings before = effect.preview;
    Backup& backup = from.front();
    CMemFile file(backup.document.data(), static_cast<unsigned>(backup.document.size()));
    CArchive archive(&file, CArchive::load);
    effect.load(archive, false, nullptr);
    const std::vector<PSE_Base*> objects = effect.getObjects();
    // Identities are matched by position, so getObjects must give the same order as when they were
    // stored.
    for (std::size_t i = 0; i < objects.size(); ++i) objects[i]->identity = backup.identities[i];
    // backup refers to this front element, so it is popped only after its last use.
    from.pop_front();
    takeModels(effect.preview, before);
    to.push_front(std::exchange(m_current, storeEdits(effect)));
}
