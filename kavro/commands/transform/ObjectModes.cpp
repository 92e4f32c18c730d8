/*
 * Lets the mouse move or turn the selection live and records each drag as one undo step. Entering
 * a mode only resets its state. The first movement that has an effect calls beginDrag(), which
 * prepares the shared transformer and pushes the undo operation; further movements hand the
 * transformer a new total instead of a new operation. Leaving or Escape ends in endDrag(), which
 * either marks that operation as work or takes it off the stack and undoes it. The turning mode
 * also shows its axes and pivot in the view while it is active.
 */
#include "kavro/commands/transform/ObjectModes.h"

#include "kavro/commands/transform/SelectionCommands.h"
#include "kavro/commands/view/GridModes.h"
#include "kavro/edits/ObjectMoveUndo.h"
#include "kavro/edits/SelectionTransformer.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/RenderingContext.h"
#include "outside/maths/Scalar.h"
#include "platform/windows/Keys.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <algorithm>
#include <numbers>
#include <utility>

static void leaveMode() { KV_ModeMgr::instance().exitSubMode(); }

KV_CommandResult KV_ObjectDragMode::execute(KV_CommandParams* params) { return enterOrLeaveOnEvent(params); }

void KV_ObjectDragMode::enter() {
    KV_SubMode::enter();
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->pushStatusText(m_statusText, true);
    m_dragging = m_hasMoved = false;
}

void KV_ObjectDragMode::leave() {
    endDrag(m_hasMoved);
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->popStatusText();
    KV_SubMode::leave();
}

void KV_ObjectDragMode::onEscape() {
    endDrag(false);
    KV_SubMode::onEscape();
}

const char* KV_ObjectDragMode::getRefusal() const { return whySelectedRoomsStay(); }

// Called by the modes just before their first change, so the undo operation has its saved state
// before anything moves. Axis, pivot and offset are given to the transformer afterwards, since it
// is prepared here.
void KV_ObjectDragMode::beginDrag() {
    KV_SelectionTransformer& transformer = KV_SelectionTransformer::instance();
    KV_ObjectMoveUndo* const undo = KV_ObjectMoveUndo::create(this);
    transformer.prepare(undo->getSaved());
    undo->isWork = false; // yet: it may end where it began
    KV_ObjectMoveUndo::push(undo);
    // The number of the operation just pushed. endDrag() compares it with the last one on the
    // stack to see whether that operation is still on top.
    m_step = MFC_KavroDoc::getActive()->getUndoStack()->getLastNumber();
    transformer.selectChildren();
    m_dragging = true;
}

void KV_ObjectDragMode::endDrag(bool isWork) {
    // Clears the flag while testing it, so a second call, such as from leave() after Escape, does
    // nothing.
    if (!std::exchange(m_dragging, false)) return;
    KV_SelectionTransformer::instance().deselectChildren();
    KV_UndoStack& steps = *MFC_KavroDoc::getActive()->getUndoStack();
    if (steps.getLastNumber() != m_step) return; // somebody has taken it back
    if (isWork)
        steps.getLast()->isWork = true;
    else
        steps.popLast()->undo();
}

void KV_ObjectDragMode::showState(const char* text) const {
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->pushStatusText(text, false);
}

// --- moving

bool KV_ObjectMoveMode::canExecute() { return canTransformSelection(); }

void KV_ObjectMoveMode::enter() {
    KV_ObjectDragMode::enter();
    KV_MouseTracker::instance().reset(false); // the whole way counts, not the last step
    m_offset = {};
    m_hasStart = false;
}

void KV_ObjectMoveMode::onMouseMove(unsigned flags, int x, int y) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // Movement without either button ends the mode, so it does not depend on the release being
    // reported.
    if (!(flags & (MK_LBUTTON | MK_RBUTTON)) || !document) return leaveMode();
    const KV_Grid& grid = *document->getGrid();
    if (flags & MK_LBUTTON) {
        M_Vector3d point;
        const bool hit = grid.pickPoint({x, y}, point);
        // The first call sets the start and moves nothing. While the mouse misses the grid,
        // m_hasStart stays false and the next call tries again; a miss later on keeps the last
        // offset.
        if (!m_hasStart) {
            m_start = point;
            m_hasStart = hit;
            return;
        }
        if (hit) m_offset = point - m_start;
    } else {
        // Ten mouse steps make one step of the grid. With a resolution of 16, 30 steps give 48,
        // and the offset is 48 against the grid's third axis.
        const double way = KV_MouseTracker::instance().getStepsY() / 10.0 * grid.getResolution();
        m_offset = grid.basis[2] * -M_roundToStep(way, grid.getResolution());
    }
    if (!m_dragging) {
        if (m_offset == M_Vector3d()) return; // what does not reach a step of the grid leaves none to undo
        beginDrag();
    }
    // Takes the whole offset since the start, not the difference from the last call. Back at the
    // start it is zero, m_hasMoved becomes false, and leave() then drops the undo step.
    KV_SelectionTransformer::instance().move(m_offset);
    m_hasMoved = m_offset != M_Vector3d();
    CString text;
    text.Format("(%.2f, %.2f, %.2f)", m_offset.x, m_offset.y, m_offset.z);
    showState(text);
}

void KV_ObjectMoveMode::onMouseButton(UINT message, unsigned, int, int) {
    if (message == WM_LBUTTONUP || message == WM_RBUTTONUP) leaveMode();
}

// --- turning

static M_Vector3d middleOf(const MFC_KavroDoc& document) {
    // For a prefab that is not editable, the active portal entity counts instead, if there is one.
    const KV_LevelEntity* entity = document.getActiveEntity();
    const auto* const prefab = dynamic_cast<const KV_LevelEntityPrefab*>(entity);
    if (prefab && !prefab->isEditable() && document.getActivePortalEntity())
        entity = document.getActivePortalEntity();
    // The box of a marker lies about its own place.
    if (dynamic_cast<const KV_UISphereEntity*>(entity)) return entity->getWorldPosition();
    return (entity->getBBoxMin() + entity->getBBoxMax()) / 2;
}

// The axes about which the selection turns. Where each entity has its own, those of the one under the mouse.
static M_Matrix3d turningFrame(const MFC_KavroDoc& document) {
    M_Matrix3d frame;
    for (int axis = 0; axis < 3; ++axis) frame[axis] = rotationAxis(axis);
    if (KV_EditSettings::instance().getGridCoordinateSpace()) return frame;
    // Starts at the active entity, or at the first selected one if the active one is not selected,
    // and climbs as long as the parent is selected too. front() needs a selection that is not
    // empty.
    const KV_LevelEntity* entity = document.getActiveEntity();
    if (!entity->selected()) entity = document.accessSelection()->getEntities().front();
    while (entity->getParent() && entity->getParent()->selected()) entity = entity->getParent();
    return frame * entity->getWorldRotation();
}

// Stays available while this mode is the current one, even if the selection check would now
// refuse.
bool KV_ObjectRotateMode::canExecute() {
    return KV_ModeMgr::instance().getCurrentMode() == this || canTransformSelection();
}

const char* KV_ObjectRotateMode::getRefusal() const { return whySelectionDoesNotTurn(); }

void KV_ObjectRotateMode::enter() {
    KV_ObjectDragMode::enter();
    m_pending = 0;
    const MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    // GetKeyState is negative while the key is down. The pivot is chosen once here and serves the
    // whole drag, so it does not wander as the entities turn.
    m_pivot = GetKeyState(VK_SHIFT) < 0 ? middleOf(document) : KV_SelectionTransformer::choosePivot();
    if (document.getRenderingContext())
        document.getRenderingContext()->renderSelection(true, std::max(heldAxis(), 0), m_pivot,
                                                        turningFrame(document));
}

void KV_ObjectRotateMode::leave() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (document && document->getRenderingContext()) document->getRenderingContext()->renderSelection(false);
    KV_ObjectDragMode::leave();
}

void KV_ObjectRotateMode::onMouseMove(unsigned, int, int) {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const int axis = heldAxis();
    if (axis < 0 || !document) return leaveMode();
    const double snap = document->getPreferences()->getAngleSnap() * std::numbers::pi / 180;
    // A hundred steps make one radian. With a snap of 15 degrees, about 0.262, ten steps give 0.1
    // and only wait in m_pending; at 27 steps the 0.27 turns the selection by 0.262. The rest is
    // dropped when m_pending is cleared. A snap of 0 turns freely.
    m_pending += KV_MouseTracker::instance().takeStepsX() / 100.0;
    const double step = snap > 0 ? M_roundToStep(m_pending, snap) : m_pending;
    if (step == 0) return;
    m_pending = 0;
    KV_SelectionTransformer& transformer = KV_SelectionTransformer::instance();
    if (!m_dragging) {
        // Set before beginDrag(), which hands this command to the undo operation.
        KV_Command::m_name = rotationName(axis);
        beginDrag();
        transformer.setPivot(m_pivot);
        transformer.setAxis(rotationAxis(axis));
    }
    // The angle adds up in the transformer. Turned back to exactly 0, the drag counts as not moved
    // and leaves no undo step.
    transformer.addAngle(step);
    transformer.rotate();
    m_hasMoved = transformer.getAngle() != 0;
    CString text;
    text.Format("Angle: %.2lf", transformer.getAngle() * 180 / std::numbers::pi);
    showState(text);
}
