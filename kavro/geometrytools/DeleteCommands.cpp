/*
 * Acts on what the user is busy with: the delete handler of the current mode, or the document's
 * active polygon. Each execute relies on its canExecute having said yes, for it uses the handler,
 * the document and the polygon without testing them again.
 */
#include "kavro/geometrytools/DeleteCommands.h"

#include "kavro/edits/ExitUndo.h"
#include "kavro/framework/EscapeManager.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/geometrytools/PolygonDeletion.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Polygon.h"

static KV_DeleteHandler* deleteHandler() {
    return dynamic_cast<KV_DeleteHandler*>(KV_ModeMgr::instance().getCurrentMode());
}

bool KV_DeleteLastVertexCommand::canExecute() { return deleteHandler() != nullptr; }

KV_CommandResult KV_DeleteLastVertexCommand::execute(KV_CommandParams*) {
    deleteHandler()->onDelete();
    return KV_DONE;
}

bool KV_DeletePolygonCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const KV_Polygon* const polygon = document ? document->getActivePolygon() : nullptr;
    return polygon && !(m_others && polygon->getParent()->hasExits());
}

KV_CommandResult KV_DeletePolygonCommand::execute(KV_CommandParams*) {
    KV_Polygon* const polygon = MFC_KavroDoc::getActive()->getActivePolygon();
    auto& mesh = static_cast<KV_LevelEntityMesh&>(*polygon->accessParent());
    if (!m_others && polygon->isExitPolygon()) {
        removeExitWithUndo(polygon, this);
        return KV_DOCUMENT_CHANGED;
    }
    std::unordered_set<const KV_Polygon*> polygons{polygon};
    // The set starts with the active polygon and the loop adds it again, so it is taken out
    // afterwards. A mesh of one polygon leaves the set empty, and nothing has been changed by
    // then.
    if (m_others) {
        for (const KV_Polygon& other : mesh.m_polygons) polygons.insert(&other);
        polygons.erase(polygon);
        if (polygons.empty()) return KV_NOT_EXECUTED;
    }
    deletePolygons(mesh, polygons, this);
    return KV_DOCUMENT_CHANGED;
}
