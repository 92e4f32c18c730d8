/*
 * Joins two neighbouring polygons into one, and when they are exits, their far sides as well. The
 * meshes are recorded first, then the joined outlines are built beside the old polygons on trial.
 * They take over only when each has come out as a single outline; otherwise they vanish and the
 * records are dropped. What stood for the second polygons is removed last, in the same undo step,
 * with a note of what stands in for it.
 */
#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/geometrytools/MeshJoin.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/Polygon.h"

#include <set>
#include <vector>

namespace {

// What stood for a polygon, and what stands for it now.
struct Obsolete {
    // The node is null when the polygon had none; unite drops such entries.
    KV_VirtualNode *node, *successor;
};

// The outline of two polygons together, beside them in their mesh. It goes again unless it takes their place.
class Union {
public:
    Union(KV_Polygon* a, KV_Polygon* b)
        : m_mesh(static_cast<KV_LevelEntityMesh*>(a->accessParent())), m_a(a), m_b(b),
          m_vertices(m_mesh->m_vertices.size()) {
        // Only helps to build the parts, which are polygons of their own, so it goes again at
        // once.
        KV_Polygon* const place = m_mesh->addPolygon();
        m_parts = place->buildFrom(a, b);
        m_mesh->deletePolygon(place);
    }
    ~Union() {
        if (m_taken) return;
        for (KV_Polygon* part : m_parts) m_mesh->deletePolygon(part);
        // New vertices are appended, so cutting back to the old number removes just those. Two
        // trials in the same mesh end in reverse order, which keeps both numbers right.
        m_mesh->m_vertices.resize(m_vertices);
    }
    Union(const Union&) = delete;
    Union& operator=(const Union&) = delete;

    // Two outlines that merely touch do not give exactly one part.
    KV_Polygon* get() const { return m_parts.size() == 1 ? m_parts.front() : nullptr; }

    // What stands for the first polygon stands for the whole now. Gives what stood for the second.
    Obsolete takePlace() {
        m_taken = true;
        KV_Polygon* const whole = get();
        // Read before the second polygon is deleted below.
        KV_VirtualNode* const obsolete = m_b->m_pVirtualNode;
        if (auto* const light = m_a->getRadiosityLight()) light->setRadiosityPolygon(whole);
        if (auto* const portal = dynamic_cast<KV_LevelEntityPortal*>(m_a->m_pVirtualNode))
            portal->setPortalPolygon(whole);
        // Light, portal and groups move over while the first polygon still exists, because
        // deleting it would take away what they refer to.
        const std::set<KV_LevelEntityPolygonGroup*> groups = m_a->m_groups;
        for (KV_LevelEntityPolygonGroup* group : groups) group->addPolygon(whole);
        m_mesh->deletePolygon(m_a);
        m_mesh->deletePolygon(m_b);
        whole->triangulize(true);
        return {obsolete, whole->m_pVirtualNode};
    }

private:
    KV_LevelEntityMesh* m_mesh;
    KV_Polygon *m_a, *m_b;
    std::size_t m_vertices; // that were there before
    std::vector<KV_Polygon*> m_parts;
    bool m_taken = false;
};

// Null, and both meshes are as they were, when the outlines only touch. The far sides are null but for exits.
KV_Polygon* unite(KV_Polygon* first, KV_Polygon* second, KV_Polygon* farFirst, KV_Polygon* farSecond,
                  std::vector<Obsolete>& obsolete) {
    Union whole(first, second);
    if (!whole.get()) return nullptr;
    if (farSecond) {
        Union farWhole(farFirst, farSecond);
        // Both outlines must have succeeded before either takes its place: a Union that has done
        // so no longer goes back.
        if (!farWhole.get()) return nullptr;
        obsolete.push_back(farWhole.takePlace());
        // The two new polygons lead to each other, as the old pairs did.
        farWhole.get()->m_pExitDestination = whole.get();
        whole.get()->m_pExitDestination = farWhole.get();
    }
    obsolete.push_back(whole.takePlace());
    std::erase_if(obsolete, [](const Obsolete& each) { return !each.node; });
    return whole.get();
}

void removeNodes(const std::vector<Obsolete>& nodes, MFC_KavroDoc& document) {
    document.getUndoStack()->pushSelectionUndo();
    document.accessSelection()->clear();
    KV_DeleteEntitySelectionUndo* const undo = createDeleteEntitySelectionUndo();
    for (const auto& [node, successor] : nodes)
        if (KV_LevelEntity* const parent = node->getParent()) {
            parent->remove(node);
            // The successor is copied into the callback, which may be asked long after the list of
            // nodes is gone.
            undo->addReplaced(node, parent, [to = successor](const E_FSM::Message&) { return to; });
        }
    document.getUndoStack()->push(undo);
}

KV_Polygon* refuse(const char* reason) {
    AfxMessageBox(reason);
    return nullptr;
}

} // namespace

KV_Polygon* joinPolygons(KV_Polygon* first, KV_Polygon* second, KV_Command* command) {
    if (!second->canUnify(first)) return nullptr;
    KV_Polygon *const farFirst = first->m_pExitDestination, *const farSecond = second->m_pExitDestination;
    // The first far side is used without a test for null, so this relies on canUnify not pairing
    // an exit with a wall.
    if (farSecond && farFirst->getParent() != farSecond->getParent())
        return refuse("Trying to join an exit whose parts point to different rooms!");

    auto* const mesh = static_cast<KV_LevelEntityMesh*>(second->accessParent());
    auto* const farMesh = farSecond ? static_cast<KV_LevelEntityMesh*>(farSecond->accessParent()) : mesh;
    // Made before anything changes, but pushed only after success. When the far side lies in the
    // same mesh, one record covers both.
    KV_MeshChangeUndo* const undo = createMeshChangeUndo(mesh);
    KV_MeshChangeUndo* const farUndo = farMesh != mesh ? createMeshChangeUndo(farMesh) : nullptr;
    std::vector<Obsolete> obsolete;
    KV_Polygon* const whole = unite(first, second, farFirst, farSecond, obsolete);
    if (!whole) {
        undo->destroy();
        if (farUndo) farUndo->destroy();
        return refuse(farSecond ? "Couldn't join exits!" : "Join failed. No changes done.");
    }

    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const KV_UndoScope step(document.getUndoStack(), command);
    document.getUndoStack()->push(undo);
    document.getUndoStack()->push(farUndo);
    for (KV_LevelEntityMesh* changed : {mesh, farMesh}) {
        // Has to wait until the trials are over, because they count on the older vertices keeping
        // their places. When both meshes are one it is done twice, and the second time finds
        // nothing left to remove.
        changed->removeUnusedVertices();
        changed->invalidateObject(true);
    }
    if (!obsolete.empty()) removeNodes(obsolete, document);
    return whole;
}
