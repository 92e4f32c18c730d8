#pragma once

#include "kavro/edits/RelationUndo.h"
#include "kavro/fsmeditor/FSMReferences.h"

class KV_LevelEntityMesh;

// Entities that a command has made: undo deletes them.
class KV_CreateEntityUndo : public KV_UndoOperation {
public:
    void reserve(int count) { m_entities.reserve(std::size_t(count)); }
    void addEntity(KV_LevelEntity* entity) { m_entities.push_back(entity); }
    const std::vector<KV_LevelEntity*>& getEntities() const { return m_entities; }
    void undo() override;

private:
    std::vector<KV_LevelEntity*> m_entities;
};

// Entities that a command has taken out of the level. They live on in the record, until it is undone or
// thrown away.
class KV_DeleteEntitySelectionUndo : public KV_ParentChildRelationUndo {
public:
    // With `cleanReferences`, messages that name an entity go with it, and come back.
    explicit KV_DeleteEntitySelectionUndo(bool cleanReferences = true) : m_cleanReferences(cleanReferences) {}
    ~KV_DeleteEntitySelectionUndo() override;

    void take(KV_LevelEntity* entity); // out of its parent, with what hangs below it
    using KV_ParentChildRelationUndo::addRelation;
    // The entity has left its parent already.
    void addRelation(KV_LevelEntity* entity, KV_LevelEntity* formerParent,
                     std::unique_ptr<CString> formerName = nullptr) override;
    // The same for one whose place another takes: messages that named it name that, unless they were for a
    // machine that is lost.
    void addReplaced(KV_LevelEntity* entity, KV_LevelEntity* formerParent, const KV_Successor& successor);
    void undo() override;

private:
    bool m_ownsEntities = true, m_cleanReferences;
    KV_FSMEditUndo m_machines;
};

KV_CreateEntityUndo* createCreateEntityUndo();
KV_DeleteEntitySelectionUndo* createDeleteEntitySelectionUndo();

// Whether an entity at its place in the world lies in a room, and the room, or the level, that a new one
// hangs below.
bool canParentTo(KV_LevelEntityMesh* room, KV_LevelEntity* entity);
KV_LevelEntity* findParentRoom(KV_LevelEntity* entity);
