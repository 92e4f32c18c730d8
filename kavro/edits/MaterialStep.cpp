#include "kavro/edits/MaterialStep.h"

#include "bedrock/Exception.h"
#include "kavro/edits/PrefabUpdater.h"
#include "kavro/framework/KavroDoc.h"
#include "platform/mfc/MessageBox.h"

bool KV_MaterialStep::begin(const std::set<KV_Material*>& materials) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_PrefabUpdater* const updater = document.getPrefabState();
    m_prefabs.clear();
    if (updater && !updater->confirmMaterialChange(materials, m_prefabs)) return false;
    document.getUndoStack()->beginMacro();
    if (m_prefabs.empty() || updater->refreshPrefabs(m_prefabs)) return true;
    KV_clearSelectionAndNotify(); // the macro is closed and undone
    return false;
}

void KV_MaterialStep::savePrefabs() {
    if (!changesPrefabs()) return;
    try {
        MFC_KavroDoc::getActive()->getPrefabState()->savePrefabTypes(m_prefabs);
    } catch (const R_Exception* error) { // the level has changed all the same, and can be undone
        AfxMessageBox(error->getErrorMessage());
    }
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
