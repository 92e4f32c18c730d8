/*
 * Takes a set of polygons out of a mesh as one undo step, together with the exits and lights that
 * hang on them. The mesh is recorded first, then exits are dissolved while both of their sides
 * still exist, and only then are the polygons erased. Lights left without a polygon go after that,
 * and the mesh itself follows when no polygon remains. The set holds plain addresses, so after the
 * erase its entries must not be followed.
 */
#include "kavro/geometrytools/PolygonDeletion.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/ExitUndo.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/edits/SelectionUtils.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/geometrytools/MeshRim.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/Polygon.h"

using Polygons = std::unordered_set<const KV_Polygon*>;

void erasePolygons(KV_LevelEntityMesh& mesh, const Polygons& polygons) {
    // May point at a polygon that is about to be erased.
    mesh.m_pLastHitPolygon = nullptr;
    for (auto polygon = mesh.m_polygons.begin(); polygon != mesh.m_polygons.end();) {
        // The step forward is taken first, because erasing ends the iterator that stands on the
        // polygon.
        const auto next = std::next(polygon);
        if (polygons.count(&*polygon)) mesh.m_polygons.erase(polygon);
        polygon = next;
    }
    mesh.removeUnusedVertices();
    mesh.m_bFlipped = KV_looksOutwards(mesh); // a pillar may be all that is left of a hall
    mesh.invalidateObject(true);
}

// An exit whose far side goes leads nowhere: what is left of it becomes wall.
static void closeExits(KV_LevelEntityMesh& mesh, const Polygons& polygons, MFC_KavroDoc& document) {
    for (KV_Polygon& polygon : mesh.m_polygons) {
        if (!polygon.isExitPolygon() || !polygons.count(&polygon)) continue;
        // The far side is sealed only if it survives; one that is in the set goes anyway. Both
        // pointers are cleared in either case, so that neither side leads to an erased polygon.
        KV_Polygon* const farSide = polygon.m_pExitDestination;
        document.getUndoStack()->push(deleteExitPortalsWithUndo(&polygon));
        if (!polygons.count(farSide)) farSide->sealExit(document.getMaterials()->getDefaultMaterial());
        polygon.m_pExitDestination = farSide->m_pExitDestination = nullptr;
    }
}

static void deleteEmptyMesh(KV_LevelEntityMesh& mesh, KV_UndoStack& undoStack) {
    KV_Selection alone;
    alone.add(&mesh);
    undoStack.push(KV_SelectionUtils::selectNonSelectedChildren(&alone, false));
    // Read before the removal, because the record needs the parent to put the mesh back under.
    KV_LevelEntity* const parent = mesh.getParent();
    KV_DeleteEntitySelectionUndo* const undo = createDeleteEntitySelectionUndo();
    parent->remove(&mesh);
    undo->addRelation(&mesh, parent);
    undoStack.push(undo);
}

void deleteRemains(KV_LevelEntityMesh& mesh, KV_UndoStack& undoStack) {
    KV_DeleteEntitySelectionUndo* undo = nullptr;
    // Goes through a copy, since removing a child changes the mesh's own list.
    for (KV_LevelEntity* child : std::vector(mesh.getChildren().begin(), mesh.getChildren().end())) {
        const auto* const light = dynamic_cast<const KV_LevelEntityRadiosityLight*>(child);
        if (!light || light->getRadiosityPolygon()) continue;
        // No message names a light: a search of the level for each would find nothing.
        if (!undo) undo = R_new<KV_DeleteEntitySelectionUndo>(false);
        mesh.remove(child);
        undo->addRelation(child, &mesh);
    }
    undoStack.push(undo);
    if (mesh.m_polygons.empty()) deleteEmptyMesh(mesh, undoStack);
}

void deletePolygons(KV_LevelEntityMesh& mesh, const Polygons& polygons, KV_Command* command) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_UndoStack& undoStack = *document.getUndoStack();
    const KV_UndoScope step(&undoStack, command);
    undoStack.pushSelectionUndo();
    document.accessSelection()->clear();
    // Has to come before closeExits, so that the record holds the mesh with its exits still open.
    undoStack.push(createMeshChangeUndo(&mesh));
    closeExits(mesh, polygons, document);
    erasePolygons(mesh, polygons);
    deleteRemains(mesh, undoStack);
}
