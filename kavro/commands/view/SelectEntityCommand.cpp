#include "kavro/commands/view/SelectEntityCommand.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "platform/windows/Keys.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <utility>

// An entity, with what belongs to it: a closed prefab and its content are one thing.
static void select(MFC_KavroDoc& document, KV_LevelEntity* entity, bool add) {
    KV_Selection& selection = *document.accessSelection();
    const auto change = [&](KV_LevelEntity* changed) {
        if (add)
            selection.add(changed);
        else
            selection.remove(changed);
    };
    KV_LevelEntity* target = entity;
    if (entity->getEntityId() != KV_TYPE_PREFAB) {
        if (KV_LevelEntityPrefab* const prefab = KV_HierarchyUtils::getParentPrefab(entity, false)) {
            change(prefab);
            target = prefab->accessPrefabContent();
        } else if (entity->getEntityId() == KV_TYPE_PREFAB_CONTENT) {
            change(entity->getParent());
        }
    }
    if (document.getAutoSelectChildren()) selection.addSubTrees(add, target);
    change(target);
}

bool KV_SceneViewSelectEntityCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

KV_CommandResult KV_SceneViewSelectEntityCommand::execute(KV_CommandParams* params) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return KV_NOT_EXECUTED;
    KV_Selection& selection = *document->accessSelection();
    KV_LevelEntity* const entity = document->getActiveEntity();
    if (!entity) {
        selection.clear();
        m_selectedOnPress = false;
        selection.notifyObservers(nullptr);
        return KV_NOT_EXECUTED;
    }

    const bool pressed = params->flags & MK_LBUTTON, control = GetKeyState(VK_CONTROL) < 0;
    const bool isSelected = selection.isInSelection(entity);
    if (pressed) {
        if (control || isSelected) return KV_DONE;
        m_selectedOnPress = true;
    } else if (std::exchange(m_selectedOnPress, false) || (!control && !isSelected)) {
        return KV_DONE;
    }

    if (!control) selection.clear();
    const bool takenAway = control && isSelected;
    select(*document, entity, !takenAway);
    selection.notifyObservers(nullptr);
    if (!takenAway && GetKeyState(VK_SHIFT) < 0)
        KV_ModeMgr::instance().executeCommand("KV_ShowActiveEntityInHiearchyViewCommand");
    return KV_DONE;
}
