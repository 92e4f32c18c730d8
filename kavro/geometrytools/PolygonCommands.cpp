/*
 * Commands that move or turn the polygon under the mouse, or highlight one by its number. Moving
 * and turning both go through change(), which runs the edit inside an undo step or as a
 * continuation of the last one, and reports a refusal to the user. Their canExecute() has to hold
 * first, because execute() dereferences the wall and edge unchecked.
 */
#include "kavro/geometrytools/PolygonCommands.h"

#include "kavro/edits/MeshRepair.h"
#include "kavro/framework/EditStep.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/TextDialogs.h"
#include "kavro/geometrytools/PolygonPlane.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/RenderingContext.h"
#include "scenedoc/document/PolygonValidator.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <cstdlib>

// The act returns whether it changed the polygon. If the series still continues on this mesh, it
// runs bare and joins the step already on the stack; otherwise changeMeshWithUndo() wraps it in a
// new one. Only success carries the series on.
static KV_CommandResult change(KV_Polygon& polygon, KV_Command* command, KV_Series& series,
                               const std::function<bool()>& act) {
    auto& mesh = static_cast<KV_LevelEntityMesh&>(*polygon.accessParent());
    const KV_UndoStack& undoStack = *MFC_KavroDoc::getActive()->getUndoStack();
    // The step holds the whole mesh, so it does for each wall that the mouse passes meanwhile.
    if (series.continues(undoStack, &mesh) ? act() : changeMeshWithUndo(mesh, command, act)) {
        series.goOn(undoStack, &mesh);
        return KV_DOCUMENT_CHANGED;
    }
    playRefuseSound();
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance())
        frame->showRefusal(whyPolygonStays(polygon));
    return KV_NOT_EXECUTED;
}

bool KV_MovePolygonCommand::canExecute() { return getActiveWall() != nullptr; }

KV_CommandResult KV_MovePolygonCommand::execute(KV_CommandParams*) {
    KV_Polygon& polygon = *getActiveWall();
    const double step = MFC_KavroDoc::getActive()->getGrid()->getResolution();
    // Static, so it outlives the single command; up and down share it, and a move up followed by
    // one down can be one step.
    static KV_Series moves;
    return change(polygon, this, moves, [&] { return movePolygon(polygon, m_up ? step : -step); });
}

bool KV_RotatePolygonCommand::canExecute() {
    return getActiveWall() && MFC_KavroDoc::getActive()->getActiveEdge();
}

KV_CommandResult KV_RotatePolygonCommand::execute(KV_CommandParams*) {
    KV_Polygon& polygon = *getActiveWall();
    const MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const KV_Edge& edge = *document.getActiveEdge();
    // The ends are taken as values before the turn changes the mesh.
    const M_Vector3d axis[] = {edge.getLocal(0), edge.getLocal(1)};
    // Degrees to radians: a snap of 15 becomes about 0.262.
    const float angle = static_cast<float>(document.getPreferences()->getAngleSnap()) * 3.1415927f / 180.0f;
    static KV_Series turns;
    return change(polygon, this, turns,
                  [&] { return rotatePolygon(polygon, axis, m_clockwise ? -angle : angle); });
}

bool KV_LocatePolygonCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && document->getRenderingContext();
}

KV_CommandResult KV_LocatePolygonCommand::execute(KV_CommandParams*) {
    MFC_TextInputDlg dialog("Locate Polygon", "Enter polyon index", "-1");
    dialog.setTextLimit(20);
    if (dialog.DoModal() != IDOK) return KV_NOT_EXECUTED;
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    // The number counts in the order in which the validator enumerates the document's polygons,
    // from 0.
    const long index = std::strtol(dialog.getText(), nullptr, 10);
    std::vector<KV_Polygon*> polygons;
    KV_PolygonValidator::instance()->enumeratePolygons(document.getDocument(), &polygons);
    // Of 10 polygons, 0 to 9 can be highlighted, and -1 takes the highlight away. Any other number
    // leaves the highlight as it was.
    if (index < -1 || index >= static_cast<long>(polygons.size())) {
        KV_OutputWindowController::instance().warning("Locate polygon; illegal index!");
        return KV_DONE;
    }
    document.getRenderingContext()->setHighlightedPolygon(index < 0 ? nullptr : polygons[std::size_t(index)]);
    document.notifyDocObservers(nullptr);
    return KV_DONE;
}
