/*
 * Lets the mouse move, turn or stretch the texture of one polygon while a key or button is held.
 * The base class fixes the polygon on entry, turns mouse messages into points in its plane and
 * passes them on: begin gets the first point of a drag, drag the later ones. The tools work out a
 * new mapping and give it to setMapping, which gathers the changes of one use in one undo record.
 * Points and mappings are in the space of the polygon's mesh.
 */
#include "kavro/texturetools/TextureDragModes.h"

#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/rendering/Grid.h"
#include "kavro/texturetools/PickedPolygon.h"
#include "kavro/texturetools/PlanarMapping.h"
#include "kavro/texturetools/TextureMapping.h"
#include "kavro/texturetools/UVChangeUndo.h"
#include "platform/windows/Keys.h"
#include "scenedoc/entities/KavroLevel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

static bool isKeyDown(int key) { return GetAsyncKeyState(key) < 0; }

bool KV_TextureDragMode::canExecute() {
    // True for the running tool even with no polygon under the mouse, since execute also serves to
    // leave it.
    return KV_ModeMgr::instance().getCurrentMode() == this || KV_getTexturedPolygon();
}

void KV_TextureDragMode::enter() {
    KV_SubMode::enter();
    m_polygon = KV_getTexturedPolygon();
    // The record of an earlier use is let go, so the first change gets one of its own.
    m_step = 0;
    m_dragging = false;
}

bool KV_TextureDragMode::isPolygonThere() const {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && m_polygon && m_polygon->getParent()->isParent(document->accessLevel());
}

// The mouse moves in the steps of the grid, as seen from the eye; over the horizon in those that lie behind.
std::optional<M_Vector3d> KV_TextureDragMode::pointUnderMouse() const {
    const MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const KV_Grid& grid = *document.getGrid();
    const M_Vector3d eye = document.getCamera()->readPosition();
    if (grid.normal.dot(grid.getMouseRay()) == 0) return {};
    M_Vector3d step, point;
    const bool ahead = grid.intersectLine(step, eye, grid.getMouseRay());
    grid.snapPoint(step);
    // With the eye at (0, 0, 10), the grid at z = 0 and a ray along (1, 0, 1), the line meets the
    // grid behind, at (-10, 0, 0); eye - step is (10, 0, 10) and points along the ray again.
    if (!m_polygon->intersectPlane(point, ahead ? step - eye : eye - step, eye, nullptr, false)) return {};
    return m_polygon->getParent()->worldToObject(point);
}

void KV_TextureDragMode::onMouseMove(unsigned flags, int, int) {
    if (!isHeld(flags) || !isPolygonThere()) return KV_ModeMgr::instance().exitSubMode();
    if (!(flags & MK_RBUTTON)) {
        m_dragging = false;
        return;
    }
    const std::optional<M_Vector3d> point = pointUnderMouse();
    if (!point) return;
    // The button may have been down before the tool was entered; the first move then begins the
    // drag instead of measuring from a point not yet set.
    if (!std::exchange(m_dragging, true))
        begin(*point);
    else
        drag(*point, flags);
}

void KV_TextureDragMode::onMouseButton(UINT message, unsigned flags, int, int) {
    if (!isHeld(flags) || !isPolygonThere()) return KV_ModeMgr::instance().exitSubMode();
    if (message != WM_RBUTTONDOWN) return;
    if (const std::optional<M_Vector3d> point = pointUnderMouse()) {
        begin(*point);
        m_dragging = true;
    }
}

const M_PlanarSpace3d& KV_TextureDragMode::getMapping() const {
    return m_polygon->getUVSpace(m_polygon->getUVSpaceID());
}

void KV_TextureDragMode::setMapping(const M_PlanarSpace3d& space) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_UndoOperation* undo = document.getUndoStack()->getLastOperation();
    if (!undo || undo->number != m_step) { // the first change, or the step was undone meanwhile
        undo = R_new<KV_UVChangeUndo>(this);
        m_step = undo->number;
        document.getUndoStack()->push(undo);
    }
    KV_setMapping(*m_polygon, space, static_cast<KV_UVChangeUndo&>(*undo));
    document.markChanged();
}

// --- move

bool KV_TextureMoveMode::isHeld(unsigned flags) const { return flags & MK_RBUTTON; }

void KV_TextureMoveMode::begin(const M_Vector3d& point) { m_last = point; }

void KV_TextureMoveMode::drag(const M_Vector3d& point, unsigned) {
    M_PlanarSpace3d space = getMapping();
    M_Vector3d way = point - m_last;
    if (isKeyDown('1')) way = way.projectedOn(space.basis[1]);
    if (isKeyDown('2')) way = way.projectedOn(space.basis[0]);
    // With u along x and v along y, a way of (3, 4, 0) becomes (0, 4, 0) under 1; under both keys
    // nothing is left, and no undo record is made.
    if (way == M_Vector3d()) return;
    space.origin += way;
    setMapping(space);
    m_last = point;
}

// --- rotate

static void showAngle(double radians, bool push) {
    CString text;
    text.Format("Angle: %.2lf\xB0", radians * 180 / std::numbers::pi);
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->pushStatusText(text, push);
}

void KV_TextureRotateMode::enter() {
    KV_TextureDragMode::enter();
    m_pivot = KV_getPickedPoint(getPolygon());
    m_angle = 0;
    showAngle(0, true);
}

void KV_TextureRotateMode::leave() {
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->popStatusText();
    KV_TextureDragMode::leave();
}

bool KV_TextureRotateMode::isHeld(unsigned) const { return isKeyDown('Z'); }

void KV_TextureRotateMode::drag(const M_Vector3d& point, unsigned flags) {
    const M_Vector3d from = m_last - m_pivot, to = point - m_pivot;
    const double lengths = from.length() * to.length();
    if (lengths == 0) return; // the pivot lies in no direction
    // Rounding can carry the cosine past 1, for which acos gives NaN.
    double angle = std::acos(std::clamp(from.dot(to) / lengths, -1.0, 1.0));
    // acos gives 0 to pi without a side; the cross product tells it. From (1, 0, 0) to (0, -1, 0)
    // about (0, 0, 1) is 90 degrees, turned into -90.
    if (getMapping().basis[2].dot(from ^ to) < 0) angle = -angle;
    const double snap = MFC_KavroDoc::getActive()->getPreferences()->getAngleSnap() * std::numbers::pi / 180;
    if ((flags & MK_SHIFT) && snap > 0) {
        angle = M_roundToStep(angle, snap);
        if (angle == 0) return; // small movements add up
    }
    setMapping(KV_rotateTexture(KV_anchorTexture(getMapping(), m_pivot), angle));
    m_angle += angle;
    m_last = point;
    showAngle(m_angle, false);
}

// --- scale

void KV_TextureScaleMode::enter() {
    KV_TextureDragMode::enter();
    m_pivot = KV_getPickedPoint(getPolygon());
}

bool KV_TextureScaleMode::isHeld(unsigned) const { return isKeyDown(VK_TAB); }

void KV_TextureScaleMode::begin(const M_Vector3d& point) {
    // Kept for the whole drag: factors apply to this mapping and not to the last result, or they
    // would multiply up from move to move.
    m_saved = KV_anchorTexture(getMapping(), m_pivot);
    m_start = m_saved.project(point) - m_saved.offset;
}

void KV_TextureScaleMode::drag(const M_Vector3d& point, unsigned flags) {
    const M_Vector2d at = m_saved.project(point) - m_saved.offset;
    // From (0.5, 0.25) to (1, 0.25) gives u = 2 and v = 1. A start of 0 gives infinity, which
    // KV_scaleTexture limits or refuses, or NaN when the mouse is there as well.
    double u = at.x / m_start.x, v = at.y / m_start.y;
    if (std::isnan(u) || std::isnan(v)) return; // between the pivot and itself
    // Desktops keep Tab with Alt for themselves.
    const bool uniform = (flags & MK_SHIFT) || isKeyDown(VK_LMENU);
    if (uniform) {
        u = v = std::max(u, v);
    } else {
        if (isKeyDown('1')) u = 1;
        if (isKeyDown('2')) v = 1;
    }
    setMapping(KV_scaleTexture(m_saved, u, v, uniform));
}
