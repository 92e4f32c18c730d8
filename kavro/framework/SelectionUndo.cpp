/*
 * Remembers the entities selected at construction and, on undo, replaces the current selection
 * with those of them that still belong to the level.
 */
#include "kavro/framework/SelectionUndo.h"

#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/KavroLevel.h"

#include <algorithm>

KV_SelectionUndo::KV_SelectionUndo() {
    isWork = false;
    const KV_EntityList& selected = MFC_KavroDoc::getActive()->accessSelection()->getEntities();
    m_entities.assign(selected.begin(), selected.end());
}

void KV_SelectionUndo::undo() {
    KV_Selection* const selection = MFC_KavroDoc::getActive()->accessSelection();
    const KV_LevelEntity* const level = MFC_KavroDoc::getActive()->accessLevel();
    selection->clear();
    // The selection puts each entity in front.
    std::for_each(m_entities.rbegin(), m_entities.rend(), [&](KV_LevelEntity* entity) {
        // The reference may be empty by now, or its entity may no longer hang under the level, so
        // both are tested.
        if (entity && (entity == level || entity->isParent(level))) selection->add(entity);
    });
    destroy();
}

KV_SelectionUndo* createSelectionUndo() { return R_new<KV_SelectionUndo>(); }
