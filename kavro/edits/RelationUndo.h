#pragma once

#include "kavro/framework/UndoStack.h"
#include "platform/mfc/String.h"
#include "scenedoc/entities/Reference.h"

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

class KV_LevelEntity;
class KV_Mesh;
class KV_Polygon;
class KV_VirtualNode;

// Who hung below whom, at which place, and under which name.
class KV_ParentChildRelationUndo : public KV_UndoOperation {
public:
    void undo() override;
    void restore(); // the same, but the record stays
    // Before another parent gets the entity. Its name counts only when the move may change it.
    virtual void addRelation(KV_LevelEntity* entity, KV_LevelEntity* formerParent,
                             std::unique_ptr<CString> formerName = nullptr);
    // For mesh tools, which say what a virtual node stood for as well.
    void addRelation(KV_LevelEntity* entity, KV_LevelEntity* formerParent, KV_Polygon*,
                     std::unique_ptr<CString> formerName) {
        KV_ParentChildRelationUndo::addRelation(entity, formerParent, std::move(formerName));
    }

protected:
    struct Relation {
        KV_LevelEntity* entity;
        std::unique_ptr<CString> formerName;
        KV_LevelEntity* formerParent;
        std::uint32_t formerRank;
    };
    std::vector<Relation> m_relations;
};

// The same for portals, lights and polygon groups, with the polygons that they get back. Where these are gone
// the record of their mesh, which makes them anew, links them.
class KV_VirtualNodeParentChildRelationUndo : public KV_ParentChildRelationUndo {
public:
    void undo() override;
    void addPolygon(KV_VirtualNode* node, KV_Polygon* polygon);

private:
    std::vector<std::pair<KV_VirtualNode*, KV_Reference<KV_Polygon>>> m_polygons;
};

// Which polygons of their mesh groups and lights referred to, by position: another record may make the mesh
// anew.
class KV_VirtualNodePolygonUndo : public KV_UndoOperation {
public:
    void addNode(KV_VirtualNode* node);
    void undo() override;

private:
    struct Entry {
        KV_VirtualNode* node;
        std::vector<int> polygons;
    };
    std::vector<Entry> m_entries;
    const KV_Mesh* m_numbered = nullptr; // the mesh of the last node
    std::unordered_map<const KV_Polygon*, int> m_positions;
};

// Moves entities below other parents and keeps the record, which goes to the undo stack at the end.
class KV_LevelEntityAddWithUndoFunctor {
public:
    explicit KV_LevelEntityAddWithUndoFunctor(KV_Command* command = nullptr, KV_LevelEntity* target = nullptr)
        : m_command(command), m_target(target) {}
    KV_LevelEntityAddWithUndoFunctor(KV_LevelEntityAddWithUndoFunctor&& other) noexcept;
    KV_LevelEntityAddWithUndoFunctor& operator=(KV_LevelEntityAddWithUndoFunctor&&) = delete;
    ~KV_LevelEntityAddWithUndoFunctor();

    void operator()(KV_LevelEntity* entity) { add(entity, m_target); }
    void add(KV_LevelEntity* entity, KV_LevelEntity* parent) { m_pending.emplace_back(entity, parent); }
    void flush();
    KV_ParentChildRelationUndo* detachUndo() {
        return std::exchange(m_undo, nullptr);
    } // null when nothing moved
    void commit();

private:
    KV_Command* m_command;
    KV_LevelEntity* m_target;
    KV_ParentChildRelationUndo* m_undo = nullptr;
    std::vector<std::pair<KV_LevelEntity*, KV_LevelEntity*>> m_pending;
};

KV_ParentChildRelationUndo* createParentChildRelationUndo();
KV_VirtualNodeParentChildRelationUndo* createVirtualNodeParentChildRelationUndo();
