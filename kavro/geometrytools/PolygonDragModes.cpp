/*
 * Turns the mouse's way up or down since the press into a distance or an angle in whole steps, and
 * changes the polygon by the difference to what it has already. The base class runs the drag from
 * entering to the release of a button, and the derived modes supply the step, the change and the
 * text. The first change that succeeds makes the undo record and later ones go under it, so the
 * drag ends as soon as another operation is last on the stack.
 */
#include "kavro/geometrytools/PolygonDragModes.h"

#include "kavro/edits/MeshRepair.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/geometrytools/PolygonPlane.h"
#include "kavro/rendering/Grid.h"
#include "outside/maths/Scalar.h"
#include "platform/windows/Keys.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <numbers>

static void leaveMode() { KV_ModeMgr::instance().exitSubMode(); }

static void showStatus(const CString& text, bool push) {
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->pushStatusText(text, push);
}

static void showRefusal(const char* reason) { // after the drag
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->showRefusal(reason);
}

KV_CommandResult KV_PolygonDragMode::execute(KV_CommandParams*) {
    KV_ModeMgr::instance().enterSubMode(this);
    return KV_DONE;
}

void KV_PolygonDragMode::enter() {
    KV_SubMode::enter();
    KV_MouseTracker::instance().reset(false); // the whole way counts, not the last step
    // Used without a test for null below: canExecute must have found a wall first.
    m_polygon = getActiveWall();
    m_amount = m_refused = 0;
    m_undoNumber = 0;
    showStatus(describe(*m_polygon, 0), true);
}

void KV_PolygonDragMode::leave() {
    m_polygon = nullptr;
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->popStatusText();
    KV_SubMode::leave();
}

KV_Polygon* KV_PolygonDragMode::polygon() const {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document || !m_polygon || !m_polygon->getParent()->isParent(document->accessLevel())) return nullptr;
    // Until something has changed there is no number to compare. After that the drag's own record
    // must be the last one, or further changes would no longer be covered by it.
    const KV_UndoOperation* const last = document->getUndoStack()->getLastOperation();
    return !m_undoNumber || (last && last->number == m_undoNumber) ? m_polygon.get() : nullptr;
}

bool KV_PolygonDragMode::changeOnce(KV_Polygon& polygon, double amount) {
    // The record already holds the mesh from before the drag, so later changes need none of their
    // own. A refused first change leaves the number at 0, and the next try records again.
    if (m_undoNumber) return change(polygon, amount);
    auto& mesh = static_cast<KV_LevelEntityMesh&>(*polygon.accessParent());
    if (!changeMeshWithUndo(mesh, this, [&] { return change(polygon, amount); })) return false;
    m_undoNumber = MFC_KavroDoc::getActive()->getUndoStack()->getLastOperation()->number;
    return true;
}

void KV_PolygonDragMode::onMouseMove(unsigned flags, int, int) {
    KV_Polygon* const polygon = this->polygon();
    // The flags also tell of a button that was released without a message arriving here.
    if (!(flags & (MK_LBUTTON | MK_RBUTTON)) || !polygon) return leaveMode();
    const double step = getStep();
    if (!(step > 0)) return;
    // Counted from the press, so rounding errors do not add up. With getStepsY at -45, a step of
    // 0.5 and 20 pixels per step this is 1.125, which rounds to 1.0.
    const double wanted =
        M_roundToStep(-KV_MouseTracker::instance().getStepsY() * step / getPixelsPerStep(), step);
    // A total that was just refused is not tried again, or each small movement of the mouse would
    // sound the refusal anew.
    if (wanted == m_amount || wanted == m_refused) return;
    // Only the difference is applied: at 1.0 already and 1.5 wanted, the polygon moves by 0.5. A
    // refusal leaves m_amount alone, so the next difference still starts from where the polygon
    // is.
    if (!changeOnce(*polygon, wanted - m_amount)) {
        m_refused = wanted;
        const char* const reason = whyPolygonStays(*polygon);
        showStatus(reason, false);
        showRefusal(reason);
        return playRefuseSound();
    }
    showRefusal("");
    m_amount = m_refused = wanted;
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    document.markChanged();
    showStatus(describe(*polygon, m_amount), false);
}

void KV_PolygonDragMode::onMouseButton(UINT message, unsigned, int, int) {
    if (message == WM_LBUTTONUP || message == WM_RBUTTONUP) leaveMode();
}

// --- moving

bool KV_PolygonMoveMode::canExecute() { return getActiveWall() != nullptr; }
double KV_PolygonMoveMode::getStep() const { return MFC_KavroDoc::getActive()->getGrid()->getResolution(); }
bool KV_PolygonMoveMode::change(KV_Polygon& polygon, double amount) const {
    return movePolygon(polygon, amount);
}

CString KV_PolygonMoveMode::describe(const KV_Polygon& polygon, double) const {
    const M_Vector3d at = polygon.getParent()->worldTransform(polygon.getPointOnPlane());
    CString text;
    text.Format("(%.2lf, %.2lf, %.2lf)", at.x, at.y, at.z);
    return text;
}

// --- turning

bool KV_PolygonRotateMode::canExecute() {
    return getActiveWall() && MFC_KavroDoc::getActive()->getActiveEdge();
}

void KV_PolygonRotateMode::enter() {
    const KV_Edge& edge = *MFC_KavroDoc::getActive()->getActiveEdge();
    // Copied in the mesh's space before the drag begins, because the active edge can change while
    // the mouse moves and the axis must not.
    for (int end = 0; end < 2; ++end) m_axis[end] = edge.getLocal(end);
    KV_PolygonDragMode::enter();
}

double KV_PolygonRotateMode::getStep() const {
    // The preference is in degrees, the rotation in radians: 15 becomes about 0.262.
    return MFC_KavroDoc::getActive()->getPreferences()->getAngleSnap() * std::numbers::pi / 180;
}
bool KV_PolygonRotateMode::change(KV_Polygon& polygon, double amount) const {
    return rotatePolygon(polygon, m_axis, amount);
}

CString KV_PolygonRotateMode::describe(const KV_Polygon&, double amount) const {
    CString text;
    text.Format("Angle: %.2lf", amount * 180 / std::numbers::pi);
    return text;
}
