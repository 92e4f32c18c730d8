/*
 * Lets mouse movement drag or turn the active document's grid for as long as a button or key is
 * held. Each enter resets the state of its drag before it calls the shared one, which leaves again
 * when no document is active. Each mouse move first checks that the button or key is still down
 * and the document still there, and otherwise ends the mode. The moving modes also end when their
 * button is released.
 */
#include "kavro/commands/view/GridModes.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/windows/Keys.h"

#include <algorithm>
#include <cmath>

static void leaveMode() { KV_ModeMgr::instance().exitSubMode(); }

void KV_GridDragMode::enter() {
    KV_SubMode::enter();
    if (!MFC_KavroDoc::getActive()) leaveMode();
}

KV_CommandResult KV_GridDragMode::execute(KV_CommandParams* params) {
    enterOrLeaveOnEvent(params);
    return KV_DONE;
}

// --- in its plane

void KV_GridMoveMode::enter() {
    m_firstMove = true;
    KV_GridDragMode::enter();
}

void KV_GridMoveMode::onMouseMove(unsigned flags, int x, int y) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!(flags & MK_LBUTTON) || !document) return leaveMode();
    // Stays set until pickPoint succeeds, so dragging doesn't start before m_anchor holds a point
    // of the grid.
    if (m_firstMove)
        m_firstMove = !document->getGrid()->pickPoint({x, y}, m_anchor);
    else
        document->getGrid()->dragTo({x, y}, m_anchor);
}

void KV_GridMoveMode::onMouseButton(UINT message, unsigned, int, int) {
    if (message == WM_LBUTTONUP) leaveMode();
}

// --- up and down

void KV_GridMoveUpDownMode::enter() {
    m_begins = true;
    KV_GridDragMode::enter();
}

// A pixel is a step of the grid. With those that only tell a drag from a click it would leave the room.
void KV_GridMoveUpDownMode::onMouseMove(unsigned flags, int, int) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!(flags & MK_RBUTTON) || !document) return leaveMode();
    const int down = KV_MouseTracker::instance().takeStepsY();
    // The first movement that isn't 0 is dropped: steps of 0, 3 and 2 move the grid by nothing,
    // nothing and -2. The sign turns because the steps count downwards.
    if (!m_begins) document->getGrid()->moveAlongNormal(-down);
    m_begins &= down == 0;
}

void KV_GridMoveUpDownMode::onMouseButton(UINT message, unsigned, int, int) {
    if (message == WM_RBUTTONUP) leaveMode();
}

// --- turning

int heldAxis() {
    // The order decides when several keys are held: 2 goes before 3, and 3 before 1. A negative
    // key state means that the key is down.
    for (const int axis : {1, 2, 0})
        if (GetKeyState('1' + axis) < 0) return axis;
    return -1;
}

void KV_GridRotateMode::enter() {
    m_angle = m_pending = 0;
    // Pushed before the shared enter, as that may leave at once, and leave pops a status text.
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->pushStatusText("Angle: 0.00", true);
    KV_GridDragMode::enter();
    showAxis();
}

void KV_GridRotateMode::showAxis() const {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document || !document->getRenderingContext()) return;
    const KV_Grid& grid = *document->getGrid();
    // Without a held key heldAxis gives -1, which becomes the first axis here.
    document->getRenderingContext()->renderSelection(true, std::max(heldAxis(), 0), grid.origin, grid.basis);
}

void KV_GridRotateMode::leave() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (document && document->getRenderingContext()) document->getRenderingContext()->renderSelection(false);
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->popStatusText();
    KV_GridDragMode::leave();
}

void KV_GridRotateMode::onMouseMove(unsigned, int, int) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const int axis = heldAxis();
    if (axis < 0 || !document) return leaveMode();
    const double snap = document->getPreferences()->getAngleSnap();
    m_pending += KV_MouseTracker::instance().takeStepsX();
    // Small movements add up until they reach the snap. With a snap of 15, moves of 6, 5 and 5
    // make 16 and turn the grid once by 15; the 1 left over is dropped. A single move of 40 also
    // makes one step.
    if (m_pending == 0 || std::abs(m_pending) < std::abs(snap)) return;
    const double step = m_pending < 0 ? -snap : snap;
    m_pending = 0;
    // The sum since the mode was entered, for the status text; the grid itself is turned by the
    // step alone.
    m_angle += step;
    KV_Grid& grid = *document->getGrid();
    if (axis == 0) grid.rotateAroundX(step);
    if (axis == 1) grid.rotateAroundY(step);
    if (axis == 2) grid.rotateAroundZ(step);
    showAxis();
    CString text;
    text.Format("Angle: %.2lf", m_angle);
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->pushStatusText(text, false);
}
