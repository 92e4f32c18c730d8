/*
 * Connects the tools to the mesh under the mouse: it finds the mesh or wall, passes on changes of
 * a plane with the step of the grid, and keeps a record of those that succeed. The geometry is
 * worked out by the mesh, which also knows what stood in the way. The reason for a refusal
 * therefore has to be asked for before the mesh is changed again.
 */
#include "kavro/geometrytools/PolygonPlane.h"

#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/LevelEntityMesh.h"

KV_LevelEntityMesh* getActiveMesh() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document ? dynamic_cast<KV_LevelEntityMesh*>(document->getActiveEntity()) : nullptr;
}

KV_Polygon* getActiveWall() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    KV_Polygon* const polygon = document ? document->getActivePolygon() : nullptr;
    return polygon && !polygon->isExitPolygon() ? polygon : nullptr;
}

static double gridStep() { return MFC_KavroDoc::getActive()->getGrid()->getResolution(); }

bool movePolygon(KV_Polygon& polygon, double distance) {
    // A wall that was turned keeps its way, and one that was flipped has it behind.
    if (polygon.m_referenceNormal.dot(polygon.m_normal) < 0) distance = -distance;
    return polygon.accessParent()->movePolygonPlaneWorker(&polygon, distance, gridStep(), false, {}, {});
}

bool rotatePolygon(KV_Polygon& polygon, const M_Vector3d (&axis)[2], double angle) {
    return polygon.accessParent()->rotatePolygonPlane(&polygon, axis[0], axis[1], angle, gridStep());
}

const char* whyPolygonStays(const KV_Polygon& polygon) {
    switch (polygon.getParent()->getObstacle()) {
    case KV_Mesh::Obstacle::None:
        break;
    case KV_Mesh::Obstacle::Portal:
        return "This face touches a portal, which has to fit the next room. Delete the portal and unite the "
               "rooms first.";
    case KV_Mesh::Obstacle::Corner:
        return "A corner of this face hangs on others that lead different ways. Move those first, or mend "
               "the mesh with \"Fix Object\" (F5, F).";
    case KV_Mesh::Obstacle::ShortEdge:
        return "An edge beside this face would get shorter than a step of the grid, or far too long. Move "
               "what is behind it first, such as the back of a window, or take smaller steps.";
    case KV_Mesh::Obstacle::Polygon:
        return "Another face is in the way. Move that one first.";
    case KV_Mesh::Obstacle::BentNeighbour:
        return "A face beside this one would no longer be flat. Split that one first.";
    case KV_Mesh::Obstacle::BrokenNeighbour:
        return "The sides of a face beside this one would cross. Take smaller steps, or move that one first.";
    }
    // Without an obstacle the text is empty, never null, so callers can show it as it is.
    return "";
}

bool changeMeshWithUndo(KV_LevelEntityMesh& mesh, KV_Command* command, const std::function<bool()>& change) {
    // Has to be made before the change, as it holds the mesh from before.
    KV_MeshChangeUndo* const undo = createMeshChangeUndo(&mesh);
    undo->command = command;
    if (!change()) {
        // The record is dropped, not played back: a change that answers false must itself have
        // left the mesh as it was.
        undo->destroy();
        return false;
    }
    MFC_KavroDoc::getActive()->getUndoStack()->push(undo);
    return true;
}
