#include "kavro/edits/MaterialStep.h"

#include "kavro/edits/PrefabUpdater.h"
#include "kavro/framework/KavroDoc.h"

bool KV_MaterialStep::begin(const std::set<KV_Material*>& materials) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_PrefabUpdater* const updater = document.getPrefabState();
    m_prefabs.clear();
    if (updater && !updater->confirmMaterialChange(materials, m_prefabs)) return false;
    document.getUndoStack()->beginMacro();
    if (m_prefabs.empty()) return true;
    if (!updater->refreshPrefabs(m_prefabs)) {
        KV_clearSelectionAndNotify(); // the macro is closed and undone
        return false;
    }
    m_prefabs.clear(); // those inside of others have been replaced by new ones
    updater->findPrefabsUsingMaterials(materials, m_prefabs);
    return true;
}

void KV_MaterialStep::savePrefabs() {
    if (changesPrefabs()) MFC_KavroDoc::getActive()->getPrefabState()->savePrefabTypes(m_prefabs);
}

void KV_MaterialStep::end(KV_Command* label) {
    savePrefabs();
    KV_endMacro(label);
}

void KV_endMacro(KV_Command* label) {
    KV_UndoStack& stack = *MFC_KavroDoc::getActive()->getUndoStack();
    stack.endMacro(label);
    const auto* const macro = dynamic_cast<const KV_UndoMacro*>(stack.getLast());
    if (macro && macro->count == 0) stack.popLast()->destroy();
}

void KV_clearSelectionAndNotify() {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    document.accessSelection()->clear();
    document.notifyDocObservers(nullptr);
    document.accessSelection()->notifyObservers(nullptr);
}
