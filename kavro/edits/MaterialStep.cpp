#include "kavro/edits/MaterialStep.h"

#include "kavro/edits/PrefabUpdater.h"
#include "kavro/framework/KavroDoc.h"

bool KV_MaterialStep::begin(const std::set<KV_Material*>& materials) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_PrefabUpdater* const updater = document.getPrefabState();
    m_prefabs.clear();
    if (updater && !updater->confirmMaterialChange(materials, m_prefabs)) return false;
    m_changesPrefabs = !m_prefabs.empty();
    m_before = document.getUndoStack()->getLastNumber();
    document.getUndoStack()->beginMacro();
    if (!m_changesPrefabs) return true;
    const auto close = [&](KV_LevelEntityPrefab* prefab) {
        updater->closePrefab(prefab);
        return true;
    };
    if (!updater->refreshPrefabs(m_prefabs, nullptr, "Prefab refreshing failed.", close)) {
        document.getUndoStack()->cancelMacro();
        document.accessSelection()->clear();
        return false;
    }
    m_prefabs.clear(); // those inside of others have been replaced by new ones
    updater->findPrefabsUsingMaterials(materials, m_prefabs);
    return true;
}

void KV_MaterialStep::savePrefabs() {
    if (!m_prefabs.empty()) MFC_KavroDoc::getActive()->getPrefabState()->savePrefabTypes(m_prefabs);
}

void KV_MaterialStep::end(KV_Command* label) {
    savePrefabs();
    KV_UndoStack& stack = *MFC_KavroDoc::getActive()->getUndoStack();
    if (stack.getLastNumber() != m_before)
        stack.endMacro(label);
    else
        stack.cancelMacro();
}
