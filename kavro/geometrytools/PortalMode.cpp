/*
 * Lets an exit be drawn corner by corner where edges cross the grid, and then cuts it into the
 * mesh. The mouse keeps a candidate and the reason against it up to date; the first good click
 * fixes the mesh and the side of the camera, further clicks add corners, and a right-click checks
 * the outline and cuts. Corners are kept in the mesh's space and turned back into the world for
 * checking and drawing. The level can change meanwhile, so the mesh is looked up through mesh(),
 * which answers null once it has left the level.
 */
#include "kavro/geometrytools/PortalMode.h"

#include "kavro/edits/MeshRepair.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/SelectionUndo.h"
#include "kavro/geometrytools/ExitCut.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/Overlays.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Edge.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <utility>

KV_PortalMode::KV_PortalMode()
    : KV_MainMode(Portal, 212, "Portal Mode",
                  "Click the corners of the opening where the grid cuts it, then right-click."),
      KV_MouseHandler(212) {}
// The manager must not keep a pointer to a mode that is gone.
KV_PortalMode::~KV_PortalMode() { KV_EscapeManager::instance().removeObserver(this); }

void KV_PortalMode::enter() {
    KV_MainMode::enter();
    KV_ModeMgr::instance().setMouseHandler(this);
    takeView();
    reset();
}

void KV_PortalMode::takeView() {
    if (const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
        document && document->getRenderingContext())
        document->getRenderingContext()->setModeRenderHook(this);
}

void KV_PortalMode::leave() {
    endDrawing();
    if (const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
        document && document->getRenderingContext())
        document->getRenderingContext()->setModeRenderHook(nullptr);
    KV_ModeMgr::instance().setMouseHandler(nullptr);
    KV_MainMode::leave();
}

// Leaves the selection record alone: endDrawing has to destroy it first, or the pointer would be
// all that is cleared.
void KV_PortalMode::reset() {
    m_drawing = false;
    m_obstacle = nullptr;
    m_mesh = nullptr;
    m_gridPoint = m_candidate = {};
    m_points.clear();
}

KV_LevelEntityMesh* KV_PortalMode::mesh() const {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && m_mesh && m_mesh->isParent(document->accessLevel())
               ? static_cast<KV_LevelEntityMesh*>(m_mesh.get())
               : nullptr;
}

// However the outline ended, Escape no longer belongs to it.
void KV_PortalMode::endDrawing() {
    // Exchanged for null, so that the record is used up once. After Escape has played it back
    // there is nothing left to destroy here.
    if (KV_SelectionUndo* const undo = std::exchange(m_selectionUndo, nullptr)) undo->destroy();
    KV_EscapeManager::instance().removeObserver(this);
    reset();
}

void KV_PortalMode::onEscape() {
    // Brings back the selection that the first click cleared.
    if (KV_SelectionUndo* const undo = std::exchange(m_selectionUndo, nullptr)) undo->undo();
    MFC_KavroDoc* const document = m_document;
    endDrawing();
    if (document) document->UpdateAllViews(nullptr);
}

// While an outline is drawn, other keys and the panes go on changing the level.
bool KV_PortalMode::hasCorners() const {
    // False once the last undo number differs from the one at the newest corner. If that was 7 and
    // a key has made step 8, the corners no longer count until another one is added.
    return !m_points.empty() && mesh() && m_newestStep == m_document->getUndoStack()->getLastNumber();
}

void KV_PortalMode::onDelete() {
    if (!m_points.empty()) m_points.pop_back();
    if (m_drawing && m_points.empty()) onEscape(); // the next click may begin in another room
}

void KV_PortalMode::onMouseMove(unsigned, int, int) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return;
    takeView(); // the level may have been opened since
    lookForCorner();
}

// Keys change what is under a mouse that rests: which faces it reaches, and where the grid lies.
void KV_PortalMode::lookForCorner() {
    // Needs an open document.
    m_gridPoint = MFC_KavroDoc::getActive()->getGrid()->getCursorPoint();
    m_obstacle = findCandidate();
}

CString KV_PortalMode::getNextStep() const {
    // The obstacle has three states: null for a good corner, an empty text when there is no edge
    // to speak of, and a text that explains. Only the last is worth showing.
    const bool isExplained = m_obstacle && *m_obstacle;
    if (!m_drawing) return isExplained ? CString(m_obstacle) : KV_MainMode::getNextStep();
    const CString text = isExplained ? m_obstacle : "Click the next corner of the opening.";
    if (m_points.size() >= 3) return text + " Right-click makes the exit.";
    CString count;
    count.Format(" An exit has three corners at least: %d so far.", static_cast<int>(m_points.size()));
    return text + count;
}

// Where the edge under the mouse crosses the grid. Answers null, or why there is no such place; "" when the
// mouse is at no edge.
const char* KV_PortalMode::findCandidate() {
    static constexpr const char* passes =
        "The grid does not cut this edge: point at one that runs through the "
        "opening, or move the grid with Page Up and Page Down.";
    // The point on the grid stands in until a crossing is found, so there is something to mark in
    // any case.
    m_candidate = m_gridPoint;
    const MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(document.getActiveEntity());
    const KV_Polygon* const polygon = document.getActivePolygon();
    const KV_Edge* const edge = document.getActiveEdge();
    if (!mesh || !polygon || !edge) return "";
    if (mesh->isDynamic()) return "This object can move: only rooms have exits.";
    if (m_drawing && mesh != m_mesh.get()) return "This is another object than that of the first corner.";
    const KV_Grid& grid = *document.getGrid();
    // An edge with both ends in the grid has no single crossing, so it is turned down before one
    // is computed.
    if (grid.distance(edge->getWorld(0)) < 0.01 && grid.distance(edge->getWorld(1)) < 0.01)
        return "This edge lies in the grid: press Page Down until the grid stands inside the opening. "
               "Two rooms that only touch have to be united first.";

    // The grid is brought into the mesh's space, where the ends of the edge are given: the normal
    // as a direction, the origin as a point.
    const M_Plane3d plane(mesh->vectorWorldToObject(grid.normal), mesh->worldToObject(grid.origin));
    const M_Vector3d along = edge->getLocal(1) - edge->getLocal(0);
    const double towards = plane.normal.dot(along);
    // The edge runs parallel to the grid; the division below would be by zero.
    if (towards == 0) return passes;
    // The fraction of the edge at which it meets the grid. With the normal along z, the grid at 2
    // and an edge from 0 to 8 it is 2 / 8, a quarter of the way. It is not limited to 0..1, so the
    // point may lie beyond the ends and is tested against the polygon next.
    const M_Vector3d point =
        edge->getLocal(0) +
        along * ((plane.normal.dot(plane.origin) - plane.normal.dot(edge->getLocal(0))) / towards);
    // Set even when the point is refused below, so that the mark shows where the crossing would
    // be.
    m_candidate = mesh->worldTransform(point);
    const bool within =
        polygon->isExitPolygon() ? polygon->pointSkinsPolygon(point) : polygon->vertexIsInPolygon(point);
    if (!within) return passes;
    return std::ranges::find(m_points, point) != m_points.end() ? "This corner is there already." : nullptr;
}

bool KV_PortalMode::addPoint() {
    // m_mesh has to be set by now, because the corner is stored in that mesh's space. The distance
    // to the newest corner stops a second click on the same place.
    const M_Vector3d point = mesh()->worldToObject(m_candidate);
    if (m_obstacle || (!m_points.empty() && (point - m_points.back()).length() < 0.0001)) {
        playRefuseSound();
        return false;
    }
    m_points.push_back(point);
    m_newestStep = m_document->getUndoStack()->getLastNumber();
    return true;
}

void KV_PortalMode::onMouseButton(UINT message, unsigned, int, int) {
    // After that the click is treated as a first one and may begin a new outline.
    if (m_drawing && !mesh()) endDrawing(); // an undo may have taken the room away
    if (m_drawing) {
        if (message == WM_LBUTTONDOWN) lookForCorner(), addPoint();
        if (message == WM_RBUTTONDOWN) createPortal();
        return;
    }
    if (message != WM_LBUTTONDOWN) return;
    m_document = MFC_KavroDoc::getActive();
    if (!m_document) return;
    lookForCorner();
    if (m_obstacle) return playRefuseSound();
    m_mesh = m_document->getActiveEntity();
    const KV_Grid& grid = *m_document->getGrid();
    // True when the normal of the grid points away from the camera: with the camera at z = 0, the
    // grid at 5 and the normal along z the product is 5. Taken at the first click, so turning the
    // view later does not change it.
    m_cameraSide = (grid.origin - m_document->getCamera()->readPosition()).dot(grid.normal) > 0;
    // Nothing that would have to be taken back has happened yet. Only after a stored corner is the
    // selection recorded and then cleared, and Escape claimed.
    if (!addPoint()) return;
    m_selectionUndo = createSelectionUndo();
    m_document->accessSelection()->clear();
    m_drawing = true;
    KV_EscapeManager::instance().addObserver(this);
}

void KV_PortalMode::createPortal() {
    KV_LevelEntityMesh* const room = mesh();
    // This and the next refusal keep the outline, so more corners can be added or the grid moved
    // back.
    if (!room || m_points.size() < 3) return playRefuseSound();
    // Keys move the grid while the outline is drawn, and walls are cut where the grid is.
    const KV_Grid& grid = *m_document->getGrid();
    if (!std::all_of(m_points.begin(), m_points.end(), [&](const M_Vector3d& point) {
            return grid.distance(room->worldTransform(point)) < 0.01;
        })) {
        playRefuseSound();
        KV_OutputWindowController::instance().warning("The outline of the exit does not lie in the grid.");
        return;
    }
    // Moved before the check, so that the check and the cut work on the same points.
    const std::vector<M_Vector3d> outline = bringExitOntoCut(*room, m_points, grid);
    std::vector<KV_Polygon*> crossed;
    const char* const refusal = findExitObstacle(*room, outline, crossed);
    // Unlike the refusals above, this one ends the drawing too.
    if (refusal) {
        AfxMessageBox(refusal);
    } else {
        float tolerance = 0;
        // A declined weld is passed on as no value at all, which keeps it apart from a tolerance
        // of 0.
        const bool weld = askWeldTolerance(tolerance);
        cutExit(*m_document, *room, outline, crossed, m_cameraSide,
                weld ? std::optional(tolerance) : std::nullopt);
    }
    endDrawing();
    // m_document outlives the reset in endDrawing. The cut may have replaced what was under the
    // mouse, so nothing stays active or selected.
    m_document->clearActive(false);
    m_document->accessSelection()->clear();
}

void KV_PortalMode::drawOutline(KV_RenderingContext& context) {
    lookForCorner();
    const G_Color colour = m_obstacle ? G_Color(255, 0, 0) : G_Color(255, 255, 255);
    M_Vector2 at;
    if (findOnScreen(*context.getCamera(), m_candidate, at)) drawCrossMark(at, {255, 255, 255});
    const KV_LevelEntityMesh* const room = mesh();
    if (!m_drawing || !room || m_points.empty()) return;
    constexpr float pull = 0.2f;
    std::vector<M_Vector3d> outline;
    for (const M_Vector3d& point : m_points) outline.push_back(room->worldTransform(point));
    // The candidate is drawn as if it were the next corner already.
    outline.push_back(m_candidate);
    for (std::size_t i = 0; i + 1 < outline.size(); ++i)
        drawPulledLine(outline[i], outline[i + 1], colour, pull);
    // With one corner and the candidate there are two points and one line, and closing would draw
    // it again. From two corners on, the third side completes the outline.
    if (outline.size() > 2) drawPulledLine(outline.back(), outline.front(), colour, pull);
}
