/*
 * Frames a change of materials with an undo step and brings the prefabs along. The user is asked
 * before the step opens, so declining leaves no step behind. A failed refresh cancels the step
 * that is already open.
 */
#include "kavro/edits/MaterialStep.h"

#include "kavro/edits/PrefabUpdater.h"
#include "kavro/framework/KavroDoc.h"

bool KV_MaterialStep::begin(const std::set<KV_Material*>& materials, KV_Command* label) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_PrefabUpdater* const updater = document.getPrefabState();
    m_prefabs.clear();
    if (updater && !updater->confirmMaterialChange(materials, m_prefabs)) return false;
    m_changesPrefabs = !m_prefabs.empty();
    // Compared again in end(): 41 here and 41 there means that nothing was pushed, and the step is
    // cancelled.
    m_before = document.getUndoStack()->getLastNumber();
    m_step.emplace(document.getUndoStack(), label);
    if (!m_changesPrefabs) return true;
    const auto close = [&](KV_LevelEntityPrefab* prefab) {
        updater->closePrefab(prefab);
        return true;
    };
    if (!updater->refreshPrefabs(m_prefabs, nullptr, "Prefab refreshing failed.", close)) {
        m_step->cancel();
        return false;
    }
    m_prefabs.clear(); // those inside of others have been replaced by new ones
    updater->findPrefabsUsingMaterials(materials, m_prefabs);
    return true;
}

void KV_MaterialStep::end() {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    if (!m_prefabs.empty()) document.getPrefabState()->savePrefabTypes(m_prefabs);
    if (document.getUndoStack()->getLastNumber() == m_before) m_step->cancel();
    m_step.reset();
}
