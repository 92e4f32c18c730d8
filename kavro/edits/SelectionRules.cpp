/*
 * Both entry points run one routine that adds or removes an entity together with the prefab around
 * it, and with its subtree when the document selects children automatically.
 */
#include "kavro/edits/SelectionRules.h"

#include "scenedoc/document/Document.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

static void select(KV_LevelEntity* entity, KV_Selection& selection, bool add) {
    const auto change = [&](KV_LevelEntity* changed) {
        if (add)
            selection.add(changed);
        else
            selection.remove(changed);
    };
    KV_LevelEntity* target = entity;
    // A prefab is taken as it is. For something inside one, the prefab changes and its content
    // becomes the target in place of the entity pointed at.
    if (entity->getEntityId() != KV_TYPE_PREFAB) {
        if (KV_LevelEntityPrefab* const prefab = KV_HierarchyUtils::getParentPrefab(entity, false)) {
            change(prefab);
            target = prefab->accessPrefabContent();
        } else if (entity->getEntityId() == KV_TYPE_PREFAB_CONTENT) {
            change(entity->getParent());
        }
    }
    if (entity->getDocument() && entity->getDocument()->getAutoSelectChildren())
        selection.addSubTrees(add, target);
    // On adding, the target comes last and so stands in front.
    change(target);
}

void selectWithRules(KV_LevelEntity* entity, KV_Selection* selection) { select(entity, *selection, true); }
void deselectWithRules(KV_LevelEntity* entity, KV_Selection* selection) { select(entity, *selection, false); }
