/*
 * Shows or hides entities one by one, and gives a whole group its former visibility back on undo.
 */
#include "kavro/edits/HideUndo.h"

#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/LevelEntity.h"
#include "scenedoc/entities/MeshInterface.h"

KV_HideUndo* createHideUndo(bool visibleBefore) { return R_new<KV_HideUndo>(visibleBefore); }

void changeVisibility(KV_LevelEntity* entity, bool visible) {
    entity->setVisible(visible);
    // Only a mesh that appears again has its mapping invalidated; hiding one leaves it.
    if (visible && dynamic_cast<KV_MeshInterface*>(entity)) entity->invalidateMapping();
}

void KV_HideUndo::undo() {
    for (KV_LevelEntity* entity : m_entities) changeVisibility(entity, m_visibleBefore);
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (m_visibleBefore) document->getDocument()->resetLastHidden();
    destroy();
}
