/*
 * Saves a mesh by cloning it and restores it by assignment into the same object. Assignment
 * replaces the polygons, so pointers that portals, lights and groups hold to them would no longer
 * fit; they are saved as positions and looked up anew. Undo therefore goes from geometry to the
 * children's transforms to the links.
 */
#include "kavro/edits/MeshChangeUndo.h"

#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/Polygon.h"

#include <unordered_map>

KV_MeshChangeUndo* createMeshChangeUndo(KV_LevelEntityMesh* mesh) { return R_new<KV_MeshChangeUndo>(mesh); }

KV_MeshChangeUndo::KV_MeshChangeUndo(KV_LevelEntityMesh* mesh, bool referencesOnly) : m_mesh(mesh) {
    std::unordered_map<const KV_Polygon*, int> positions;
    for (KV_LevelEntity* child : mesh->getChildren()) {
        auto* const node = dynamic_cast<KV_VirtualNode*>(child);
        if (!node) continue;
        // The table is built at the first virtual node, so a mesh without any pays nothing for it.
        // Each polygon gets the size before its own insertion: 0, 1, 2 and so on.
        if (positions.empty())
            for (const KV_Polygon& polygon : mesh->m_polygons)
                positions.emplace(&polygon, static_cast<int>(positions.size()));
        Link link{node, {}};
        // Null, or a polygon of another mesh, is not in the table and adds nothing. The link is
        // kept even when empty, so that a group can be emptied on undo.
        const auto add = [&](const KV_Polygon* polygon) {
            if (const auto found = positions.find(polygon); found != positions.end())
                link.polygons.push_back(found->second);
        };
        if (const auto* const portal = dynamic_cast<const KV_LevelEntityPortal*>(node))
            add(portal->getPortalPolygon());
        if (const auto* const light = dynamic_cast<const KV_LevelEntityRadiosityLight*>(node))
            add(light->getRadiosityPolygon());
        if (const auto* const group = dynamic_cast<const KV_LevelEntityPolygonGroup*>(node))
            for (const KV_Polygon* polygon : group->getSorted()) add(polygon);
        m_links.push_back(std::move(link));
    }
    // Leaves the snapshot null, by which undo() and the destructor know that there is no geometry
    // to restore.
    if (referencesOnly) return;
    for (KV_LevelEntity* child : mesh->getChildren()) m_children.emplace_back(child);
    m_snapshot.reset(static_cast<KV_LevelEntityMesh*>(mesh->clone()));
    m_snapshot->updateMaterialRefCounts(false); // a record is no user: its materials may be deleted
}

KV_MeshChangeUndo::~KV_MeshChangeUndo() {
    if (m_snapshot) m_snapshot->updateMaterialRefCounts(true); // which its own end takes back
}

void KV_MeshChangeUndo::undo() {
    if (m_snapshot) {
        m_mesh->setGeometryDirty();
        // The mesh keeps its place in the tree, its children and its state machine; assignment replaces the
        // rest.
        *m_mesh = *m_snapshot;
        m_mesh->transform();
        // A child that has since gone to another parent keeps its transform, as the saved one
        // belongs to its place in this mesh.
        for (const KV_SavedTransform& child : m_children)
            if (child.entity->getParent() == m_mesh) child.restore();
        m_mesh->invalidateObject(true);
    }
    restoreLinks();
    destroy();
}

void KV_MeshChangeUndo::restoreLinks() {
    if (m_links.empty()) return;
    std::vector<KV_Polygon*> polygons;
    for (KV_Polygon& polygon : m_mesh->m_polygons) polygons.push_back(&polygon);
    for (const Link& link : m_links) {
        // Emptied first, or polygons that joined the group after the record was made would stay in
        // it.
        if (auto* const group = dynamic_cast<KV_LevelEntityPolygonGroup*>(link.node)) group->removeAll();
        for (const int position : link.polygons) {
            // A record of references alone does not bring the geometry back, so the mesh may have
            // fewer polygons now: position 7 is passed over when there are 6.
            if (position >= static_cast<int>(polygons.size())) continue;
            KV_Polygon* const polygon = polygons[std::size_t(position)];
            if (auto* const portal = dynamic_cast<KV_LevelEntityPortal*>(link.node))
                portal->setPortalPolygon(polygon);
            if (auto* const light = dynamic_cast<KV_LevelEntityRadiosityLight*>(link.node))
                light->setRadiosityPolygon(polygon);
            if (auto* const group = dynamic_cast<KV_LevelEntityPolygonGroup*>(link.node))
                group->addPolygon(polygon);
        }
    }
}
