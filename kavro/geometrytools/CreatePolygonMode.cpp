/*
 * Lets the user draw a polygon corner by corner on the grid. Entering the mode starts a
 * KV_PolygonDrawing with its first corner at the cursor; mouse moves update m_cursor, left clicks
 * add it as a corner, and a right click finishes the drawing if it can be closed. The drawing's
 * polygon holds the address of m_cursor as its additional point. The drawing lives from enter() to
 * leave(), and the handlers between them use it unchecked.
 */
#include "kavro/geometrytools/CreatePolygonMode.h"

#include "kavro/edits/MeshRepair.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/geometrytools/PolygonDrawing.h"
#include "kavro/rendering/Grid.h"
#include "platform/windows/Keys.h"
#include "scenedoc/geometry/Polygon.h"

// Callers do nothing with the drawing after this, because leave() destroys it.
static void leaveMode() { KV_ModeMgr::instance().exitSubMode(); }

KV_CreatePolygonMode::KV_CreatePolygonMode() : KV_SubMode(213, "CreatePolygonMode") {
    KV_Command::m_name = "Create Polygon";
}
KV_CreatePolygonMode::~KV_CreatePolygonMode() = default;

KV_CommandResult KV_CreatePolygonMode::execute(KV_CommandParams*) {
    // enter() uses the active document without a check, so the mode is not started without one.
    if (!MFC_KavroDoc::getActive()) return KV_NOT_EXECUTED;
    KV_ModeMgr::instance().enterSubMode(this);
    return KV_DONE;
}

void KV_CreatePolygonMode::setRenderHook(KV_ModeRenderHook* hook) const {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (document && document->getRenderingContext()) document->getRenderingContext()->setModeRenderHook(hook);
}

void KV_CreatePolygonMode::enter() {
    KV_SubMode::enter();
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    // The cursor has to be read first: it becomes the first corner.
    m_cursor = document.getGrid()->getCursorPoint();
    m_drawing = std::make_unique<KV_PolygonDrawing>(document);
    m_drawing->getPolygon().setAdditionalPoint(&m_cursor);
    m_drawing->addCorner(m_cursor);
    setRenderHook(this);
    // The one push of a status text, matched by the pop in leave(); mouse moves pass false.
    showDistance(true);
}

// However the mode ends, nothing is left of what is not finished.
void KV_CreatePolygonMode::leave() {
    m_drawing.reset();
    setRenderHook(nullptr);
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->popStatusText();
    KV_SubMode::leave();
    if (MFC_KavroDoc* const document = MFC_KavroDoc::getActive()) document->UpdateAllViews(nullptr);
}

void KV_CreatePolygonMode::onMouseMove(unsigned, int, int) {
    if (!m_drawing->isAlive()) return leaveMode();
    m_cursor = MFC_KavroDoc::getActive()->getGrid()->getCursorPoint();
    showDistance(false);
}

void KV_CreatePolygonMode::showDistance(bool push) const {
    const KV_Grid& grid = *MFC_KavroDoc::getActive()->getGrid();
    const M_Vector3d& last = m_drawing->getLastCorner();
    const M_Vector2d way = grid.project(m_cursor) - grid.project(last);
    // The length is taken in space but dx and dy on the grid, so they need not agree when the
    // cursor is off the last corner's plane.
    CString text;
    text.Format("%.4f m (dx %.4f, dy %.4f), %.4f m high: click the next corner, or right-click to close",
                (m_cursor - last).length(), way.x, way.y, m_drawing->getThickness());
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->pushStatusText(text, push);
}

void KV_CreatePolygonMode::onMouseButton(UINT message, unsigned, int, int) {
    if (!m_drawing->isAlive()) return leaveMode();
    if (message == WM_LBUTTONDOWN && !m_drawing->addCorner(m_cursor)) playRefuseSound();
    if (message == WM_RBUTTONDOWN) close();
}

void KV_CreatePolygonMode::close() {
    // A refusal keeps the mode and the corners set so far.
    if (!m_drawing->canClose()) return playRefuseSound();
    // GetAsyncKeyState() sets the top bit while the key is down, which makes its result negative.
    m_drawing->finish(GetAsyncKeyState(VK_SHIFT) < 0, this);
    leaveMode();
}

void KV_CreatePolygonMode::onDelete() {
    m_drawing->removeLastCorner();
    // The corner set by enter() counts too, so deleting it ends the mode.
    if (m_drawing->getCornerCount() == 0) leaveMode();
}

void KV_CreatePolygonMode::drawOutline(KV_RenderingContext& context) {
    if (m_drawing->isAlive()) context.drawPolygonOutline(&m_drawing->getPolygon());
}
