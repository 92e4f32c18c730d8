/*
 * Splits a polygon along the plane of the grid and hands what hung on it to the parts. The command
 * makes its undo records first, cutPolygon() fills in the lights that come and go, and only a cut
 * that really divided the polygon puts the records on the stack.
 */
#include "kavro/geometrytools/PolygonCut.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/SelectionUndo.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/Polygon.h"

// Returns false, with the polygon still in place, when the plane leaves everything on one side.
// The caller has to record the mesh beforehand, as only the lights are noted here.
bool cutPolygon(KV_Polygon* polygon, const M_Plane3d& plane, KV_CreateEntityUndo& newLights,
                KV_DeleteEntitySelectionUndo& removedLights) {
    KV_Mesh* const mesh = polygon->accessParent();
    std::vector<KV_Polygon*> parts, back;
    polygon->split(plane, mesh, &parts, &back, true);
    const bool divided = !parts.empty() && !back.empty();
    // From here on both sides are treated alike, whether they stay or are deleted again.
    parts.insert(parts.end(), back.begin(), back.end());
    if (!divided) { // into itself
        for (KV_Polygon* part : parts) mesh->deletePolygon(part);
        return false;
    }
    if (KV_LevelEntityRadiosityLight* const light = polygon->getRadiosityLight()) {
        KV_Selection& selection = *mesh->getDocument()->accessSelection();
        // Every part gets its own copy of the light, selected if the old one was; the old one then
        // leaves selection and mesh but is kept in the undo record.
        for (KV_Polygon* part : parts) {
            auto* const copy = static_cast<KV_LevelEntityRadiosityLight*>(light->clone());
            newLights.addEntity(copy);
            mesh->add(copy, true);
            copy->setRadiosityPolygon(part);
            if (light->selected()) selection.add(copy);
        }
        if (light->selected()) selection.remove(light);
        mesh->remove(light);
        removedLights.addRelation(light, mesh);
    }
    // A copy, so the loop doesn't hang on the polygon's own set while groups change.
    const std::set<KV_LevelEntityPolygonGroup*> groups = polygon->m_groups;
    for (KV_LevelEntityPolygonGroup* group : groups)
        for (KV_Polygon* part : parts) group->addPolygon(part);
    // Last, because light and groups are read from the polygon until here.
    mesh->deletePolygon(polygon);
    return true;
}

bool KV_SplitPolygonCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && document->getActivePolygon() && !document->getActivePolygon()->isExitPolygon();
}

KV_CommandResult KV_SplitPolygonCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_Polygon* const polygon = document.getActivePolygon();
    auto* const mesh = static_cast<KV_LevelEntityMesh*>(polygon->accessParent());
    const KV_Grid& grid = *document.getGrid();
    // The split works in the mesh's own space, so the grid's plane is brought there.
    const M_Plane3d plane(mesh->vectorWorldToObject(grid.normal), mesh->worldToObject(grid.origin));

    // Made before the cut, to hold the state that undo returns to; the casts below rely on this
    // order.
    KV_UndoOperation* const records[] = {createSelectionUndo(), createMeshChangeUndo(mesh),
                                         createCreateEntityUndo(), createDeleteEntitySelectionUndo()};
    if (!cutPolygon(polygon, plane, static_cast<KV_CreateEntityUndo&>(*records[2]),
                    static_cast<KV_DeleteEntitySelectionUndo&>(*records[3]))) {
        // Nothing was pushed, so the records are still this method's to destroy, and no empty step
        // appears.
        for (KV_UndoOperation* record : records) record->destroy();
        return KV_NOT_EXECUTED;
    }
    mesh->invalidateObject(true);
    const KV_UndoScope step(document.getUndoStack(), this);
    for (KV_UndoOperation* record : records) document.getUndoStack()->push(record);
    return KV_DOCUMENT_CHANGED;
}
