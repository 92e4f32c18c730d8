/*
 * Keeps the records for entities that commands make or take out, and chooses the room that an
 * entity hangs below. Undoing a creation deletes the entities, while a deletion holds them in its
 * record and deletes them only if it is thrown away without an undo. While they are out of the
 * level, their meshes do not count as users of materials. State machines with messages to them are
 * copied before they are changed, so that undo can restore them.
 */
#include "kavro/edits/EntityUndo.h"

#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"

KV_CreateEntityUndo* createCreateEntityUndo() { return R_new<KV_CreateEntityUndo>(); }
KV_DeleteEntitySelectionUndo* createDeleteEntitySelectionUndo() {
    return R_new<KV_DeleteEntitySelectionUndo>();
}

void KV_CreateEntityUndo::undo() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    document->accessSelection()->clear(); // it may name them
    for (KV_LevelEntity* entity : m_entities)
        if (KV_LevelEntity* const parent = entity->getParent()) parent->remove(entity);
    for (KV_LevelEntity* entity : m_entities) R_delete(entity); // none stands below another any more
    document->clearActive(false);
    destroy();
}

static void countMaterials(KV_LevelEntity* entity, bool add) {
    if (auto* const mesh = dynamic_cast<KV_MeshInterface*>(entity)) mesh->updateMaterialRefCounts(add);
}

void KV_DeleteEntitySelectionUndo::take(KV_LevelEntity* entity) {
    // Read before the removal, after which the entity cannot be asked for it. An entity without a
    // parent must not be passed in.
    KV_LevelEntity* const parent = entity->getParent();
    parent->remove(entity);
    addRelation(entity, parent);
}

void KV_DeleteEntitySelectionUndo::addRelation(KV_LevelEntity* entity, KV_LevelEntity* formerParent,
                                               std::unique_ptr<CString> formerName) {
    countMaterials(entity, false);
    KV_ParentChildRelationUndo::addRelation(entity, formerParent, std::move(formerName));
    if (!m_cleanReferences) return;
    // The copies are saved before the messages are deleted. The level is reached through the
    // former parent, since the entity itself hangs nowhere by now.
    KV_ReferringMessages messages(FSMPred_EntityReferencedViaTargetOrArgument(entity));
    messages.collectLevel(formerParent->getDocument()->accessLevel());
    messages.saveFSMCopies(m_machines);
    messages.deleteMessages();
}

void KV_DeleteEntitySelectionUndo::addReplaced(KV_LevelEntity* entity, KV_LevelEntity* formerParent,
                                               const KV_Successor& successor) {
    // Has to come before addRelation, which may delete the messages that still name the entity. If
    // the entity has a machine of its own, nothing is passed on.
    if (!entity->hasFSM()) {
        KV_ReferringMessages messages(FSMPred_EntityReferencedViaTargetOrArgument(entity));
        messages.collectLevel(formerParent->getDocument()->accessLevel());
        messages.saveFSMCopies(m_machines);
        messages.passOn(entity, successor);
    }
    addRelation(entity, formerParent);
}

void KV_DeleteEntitySelectionUndo::undo() {
    // The entities return to the level, so the destructor must neither delete them nor count their
    // materials again.
    m_ownsEntities = false;
    for (const Relation& relation : m_relations) countMaterials(relation.entity, true);
    m_machines.restore();
    KV_ParentChildRelationUndo::undo();
}

KV_DeleteEntitySelectionUndo::~KV_DeleteEntitySelectionUndo() {
    if (!m_ownsEntities) return;
    for (const Relation& relation : m_relations) {
        countMaterials(relation.entity, true); // which its own end takes back
        R_delete(relation.entity);
    }
}

bool canParentTo(KV_LevelEntityMesh* room, KV_LevelEntity* entity) {
    if (entity->getEntityId() == KV_TYPE_PLAYER) return false;
    const CWaitCursor wait; // for rooms that have changed
    return room->isParentableNonRoom(entity);
}

KV_LevelEntity* findParentRoom(KV_LevelEntity* entity) {
    KV_KavroLevel* const level = MFC_KavroDoc::getActive()->accessLevel();
    if (entity->getEntityId() == KV_TYPE_PLAYER) return level;
    const CWaitCursor wait; // for rooms that have changed
    const M_Vector3d place = entity->worldTransform(KV_HierarchyUtils::getMiddle(entity));
    // On a floor or a ceiling that two rooms share, it comes into the one from which it was put there.
    const M_Vector3d towardsEye =
        (MFC_KavroDoc::getActive()->getCamera()->readPosition() - place).normalizeSafe() * 0.01;
    KV_LevelEntity* const room = KV_HierarchyUtils::getRoomContainingPosition(place, level, towardsEye);
    // A room that does not accept the entity counts as no room, and the level takes its place.
    return room && room->canAdd(entity) ? room : level;
}
