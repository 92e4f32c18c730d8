/*
 * These records restore parents, ranks, names and polygon links after entities were moved in the
 * tree. The functor at the end collects moves, and flush() carries them out and fills one relation
 * record, which commit() pushes. Links to polygons are kept in two ways: as references, which help
 * while the polygon exists, and as positions in the mesh, which still work when its polygons were
 * made anew. Position records find the mesh through the node's parent, so the node must hang below
 * it again before they are undone.
 */
#include "kavro/edits/RelationUndo.h"

#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <set>

KV_ParentChildRelationUndo* createParentChildRelationUndo() { return R_new<KV_ParentChildRelationUndo>(); }
KV_VirtualNodeParentChildRelationUndo* createVirtualNodeParentChildRelationUndo() {
    return R_new<KV_VirtualNodeParentChildRelationUndo>();
}

// Has to be called before the move, since the rank is read from the entity here. A null name means
// that restore() keeps the name the entity has at that time.
void KV_ParentChildRelationUndo::addRelation(KV_LevelEntity* entity, KV_LevelEntity* formerParent,
                                             std::unique_ptr<CString> formerName) {
    m_relations.push_back({entity, std::move(formerName), formerParent, entity->getRank()});
}

// Entities go back from the place where they are: one that left its parent first would lose its place in the
// world. On the way one may meet a sibling that still bears its name; the names are right once all are back.
void KV_ParentChildRelationUndo::restore() {
    std::vector<CString> names;
    std::vector<KV_LevelEntity*> returned;
    std::set<KV_LevelEntity*> parents;
    // Name and missing parent are read before add(), which changes the parent and may change the
    // name.
    for (const Relation& relation : m_relations) {
        names.push_back(relation.formerName ? *relation.formerName : relation.entity->getName());
        if (!relation.entity->getParent()) returned.push_back(relation.entity);
        relation.formerParent->add(relation.entity, true);
        relation.entity->setRank(relation.formerRank);
        parents.insert(relation.formerParent);
    }
    // Done once for each parent, after all ranks are set; sorting earlier would use ranks from the
    // time of the move.
    for (KV_LevelEntity* parent : parents) parent->sortChildren();
    // Whatever was told to the level in the meantime, that pictures or the way of showing them have changed,
    // has not reached them.
    for (KV_LevelEntity* entity : returned) entity->invalidateMapping();
    // Two passes let entities swap names. If one is now "B" and was "A", and the other the
    // reverse, the first pass makes them "A~" and "B~", and the second "A" and "B". Set directly,
    // the first would meet a sibling still called "A". Entities that already have the right name
    // are left alone in both passes.
    for (const bool last : {false, true}) {
        auto name = names.begin();
        for (const Relation& relation : m_relations) {
            if (relation.entity->getName() != *name)
                relation.entity->setName(last ? *name : *name + "~", !last);
            ++name;
        }
    }
}

void KV_ParentChildRelationUndo::undo() {
    restore();
    destroy();
}

void KV_VirtualNodeParentChildRelationUndo::addPolygon(KV_VirtualNode* node, KV_Polygon* polygon) {
    m_polygons.emplace_back(node, polygon);
}

void KV_VirtualNodeParentChildRelationUndo::undo() {
    restore();
    for (const auto& [node, reference] : m_polygons) {
        KV_Polygon* const polygon = reference;
        // The reference is null when the polygon is gone.
        if (!polygon) continue;
        if (auto* const light = dynamic_cast<KV_LevelEntityRadiosityLight*>(node))
            light->setRadiosityPolygon(polygon);
        if (auto* const portal = dynamic_cast<KV_LevelEntityPortal*>(node)) {
            portal->setPortalPolygon(polygon);
            // The portal's polygon still knows its other side, but that side may have lost the
            // link back, so it is set again.
            if (KV_Polygon* const far = polygon->m_pExitDestination) far->m_pExitDestination = polygon;
        }
    }
    destroy();
}

void KV_VirtualNodePolygonUndo::addNode(KV_VirtualNode* node) {
    // The entry is made even when the parent is no mesh. It then has no positions, and undo() does
    // nothing for it.
    Entry& entry = m_entries.emplace_back(Entry{node, {}});
    const auto* const mesh = dynamic_cast<const KV_Mesh*>(node->getParent());
    if (!mesh) return;
    // Nodes mostly come one after the other from the same mesh.
    if (mesh != m_numbered || int(m_positions.size()) != mesh->m_polygons.size()) {
        m_numbered = mesh;
        m_positions.clear();
        for (const KV_Polygon& polygon : mesh->m_polygons)
            m_positions.emplace(&polygon, static_cast<int>(m_positions.size()));
    }
    const auto add = [&](const KV_Polygon* polygon) {
        // Null and polygons of another mesh have no number and are left out.
        if (const auto found = m_positions.find(polygon); found != m_positions.end())
            entry.polygons.push_back(found->second);
    };
    if (const auto* const group = dynamic_cast<const KV_LevelEntityPolygonGroup*>(node))
        for (const KV_Polygon* polygon : group->getSet()) add(polygon);
    if (const auto* const light = dynamic_cast<const KV_LevelEntityRadiosityLight*>(node))
        add(light->getRadiosityPolygon());
}

void KV_VirtualNodePolygonUndo::undo() {
    const KV_Mesh* last = nullptr;
    std::vector<KV_Polygon*> polygons;
    for (const Entry& entry : m_entries) {
        auto* const mesh = dynamic_cast<KV_Mesh*>(entry.node->getParent());
        if (!mesh) continue;
        // The pointers are collected again whenever the mesh changes from one entry to the next,
        // so that a position leads to its polygon without a walk through the mesh.
        if (mesh != last) {
            last = mesh;
            polygons.clear();
            for (KV_Polygon& polygon : mesh->m_polygons) polygons.push_back(&polygon);
        }
        for (const int position : entry.polygons) {
            // The mesh may have fewer polygons now. Of positions 2 and 5 in a mesh with 4
            // polygons, only 2 is given back.
            if (position >= static_cast<int>(polygons.size())) continue;
            KV_Polygon* const polygon = polygons[std::size_t(position)];
            if (auto* const group = dynamic_cast<KV_LevelEntityPolygonGroup*>(entry.node))
                group->addPolygon(polygon);
            if (auto* const light = dynamic_cast<KV_LevelEntityRadiosityLight*>(entry.node))
                light->setRadiosityPolygon(polygon);
        }
    }
    destroy();
}

// The other one is left without record and moves, so that its destructor neither pushes nor
// destroys what this one now has.
KV_LevelEntityAddWithUndoFunctor::KV_LevelEntityAddWithUndoFunctor(
    KV_LevelEntityAddWithUndoFunctor&& other) noexcept
    : m_command(other.m_command), m_target(other.m_target), m_undo(std::exchange(other.m_undo, nullptr)),
      m_pending(std::exchange(other.m_pending, {})) {}

// Moves still waiting are carried out and pushed here. After a flush() the caller has to take the
// record with detachUndo(); otherwise it is destroyed here, and the moves stay without undo.
KV_LevelEntityAddWithUndoFunctor::~KV_LevelEntityAddWithUndoFunctor() {
    commit();
    if (m_undo) m_undo->destroy();
}

void KV_LevelEntityAddWithUndoFunctor::flush() {
    // The list is emptied before the loop, so a second flush() does not move the same entities
    // again. The former parent and name are read before add() changes them.
    for (const auto& [entity, parent] : std::exchange(m_pending, {})) {
        if (!m_undo) m_undo = createParentChildRelationUndo();
        m_undo->addRelation(entity, entity->getParent(), std::make_unique<CString>(entity->getName()));
        parent->add(entity, true);
        m_undo->command = m_command;
    }
}

void KV_LevelEntityAddWithUndoFunctor::commit() {
    if (m_pending.empty()) return;
    flush();
    MFC_KavroDoc::getActive()->getUndoStack()->push(detachUndo());
}
