#include "kavro/geometrytools/PolygonPlane.h"

#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/EdgesAtVertices.h"
#include "scenedoc/geometry/Neighbourhood.h"

#include <algorithm>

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
    KV_Mesh& mesh = *polygon.accessParent();
    // A wall that was turned keeps its way, and one that was flipped has it behind.
    if (polygon.m_referenceNormal.dot(polygon.m_normal) < 0) distance = -distance;
    if (!mesh.movePolygonPlaneWorker(&polygon, distance, gridStep(), false, {}, {})) return false;
    mesh.calculateBoundingBox();
    return true;
}

bool rotatePolygon(KV_Polygon& polygon, const M_Vector3d (&axis)[2], double angle) {
    KV_Mesh& mesh = *polygon.accessParent();
    if (!mesh.rotatePolygonPlane(&polygon, axis[0], axis[1], angle, gridStep())) return false;
    mesh.calculateBoundingBox();
    return true;
}

// An exit must stay the same as its partner in the next room.
static bool touchesExit(KV_Polygon& polygon) {
    KV_Mesh& mesh = *polygon.accessParent();
    KV_Neighbourhood(mesh).createSharedEdgeLists();
    std::vector<KV_Polygon*> moved{&polygon};
    polygon.createListOfCoplanarNeighbors(moved, KV_EdgesAtVertices(mesh));
    return std::ranges::any_of(moved, [](const KV_Polygon* each) {
        return each->isExitPolygon() ||
               std::ranges::any_of(each->m_sharedEdgePolygons, &KV_Polygon::isExitPolygon);
    });
}

const char* whyPolygonStays(KV_Polygon& polygon) {
    return touchesExit(polygon)
               ? "This face touches a portal, which has to fit the next room. Delete the portal "
                 "and unite the rooms first."
               : "The faces around this one cannot follow. Move what is in the way first, such as "
                 "the back of a window, mend the mesh with \"Fix Object\" (F5, F), or take smaller steps.";
}

bool changeMeshWithUndo(KV_LevelEntityMesh& mesh, KV_Command* command, const std::function<bool()>& change) {
    KV_MeshChangeUndo* const undo = createMeshChangeUndo(&mesh);
    undo->command = command;
    if (!change()) {
        undo->destroy();
        return false;
    }
    MFC_KavroDoc::getActive()->getUndoStack()->push(undo);
    return true;
}
