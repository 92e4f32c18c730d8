/*
 * Keeps a movable plane in the level, turns mouse positions into points on it, and draws its
 * lines. Rows 0 and 1 of the basis span the plane and row 2 is its normal; snapping happens in
 * these plane coordinates, counted from the origin. A mouse position is stored, turned into a ray
 * through the camera of the active document, met with the plane and then snapped. This is repeated
 * when the cursor is asked for, because the stored point may be out of date. Whatever changes the
 * basis has to renew the inverse as well, and draw() needs a current rendering context.
 */
#include "kavro/rendering/Grid.h"

#include "bedrock/System.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/rendering/Overlays.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/mfc/Archive.h"
#include "scenedoc/geometry/Edge.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Halves go up, below zero as well: with step 1, 2.5 becomes 3 and -2.5 becomes -2. The step must
// not be 0.
static double roundToMultiple(double value, double step) { return std::floor(value / step + 0.5) * step; }

KV_Grid::KV_Grid(const char* name) : m_name(name) { reset(); }

// Changes to the basis go through here, so that the inverse matches it; load() fills the rows
// itself and renews the inverse on its own.
void KV_Grid::setBasis(const M_Matrix3d& frame) {
    basis = frame;
    updateInverse();
}

void KV_Grid::reset() {
    origin = {};
    // The first axis is x, the second is -z and the normal is +y, so the plane lies flat.
    setBasis(M_Matrix3d(1, 0, 0, 0, 0, -1, 0, 1, 0));
    m_resolution = 1;
    m_extent = 32;
    m_cursorPoint = m_mouseRay = {};
    m_mousePoint = {};
}

void KV_Grid::setResolution(double resolution) {
    m_resolution = resolution;
    // There may be no main window, and the resolution is then set without being shown.
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->showGridResolution(resolution);
}

// From 32, two calls reach 128 and further ones change nothing. The lower bound in halveExtent()
// is 1.
void KV_Grid::doubleExtent() { m_extent = std::min(m_extent * 2, 128.0); }
void KV_Grid::halveExtent() { m_extent = std::max(m_extent / 2, 1.0); }

// --- the mouse

bool KV_Grid::intersectMouseRay(const POINT& clientPoint, M_Vector3d& hit, M_Vector3d& direction) const {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    KV_RenderingContext* const context = document ? document->getRenderingContext() : nullptr;
    if (!context) return false;
    const R::Camera& camera = *context->getCamera();
    const CSize area = context->getArea();
    // The place as a share of the area, in window units as the mouse reports it: (400, 150) in 800
    // by 600 gives (0.5, 0.25).
    const M_Vector2 at(static_cast<float>(clientPoint.x) / static_cast<float>(area.cx),
                       static_cast<float>(clientPoint.y) / static_cast<float>(area.cy));
    // Written as soon as there is a view, even if the plane is then missed, while hit changes only
    // on success. updateCursor() depends on both.
    direction = M_Vector3d(camera.getViewportRay(at));
    M_Vector3d point;
    if (!intersectLine(point, M_Vector3d(camera.getPosition()), direction)) return false;
    hit = point;
    return true;
}

// Counts from zero, not from the origin of the grid, unlike snapPoint().
double KV_Grid::snapValue(double value) const { return roundToMultiple(value, m_resolution); }

// Goes through plane coordinates, so the result lies on the plane and in whole steps from its
// origin, whichever way the grid is turned.
void KV_Grid::snapPoint(M_Vector3d& point) const {
    M_Vector2d uv = project(point);
    uv.x = M_roundToStep(uv.x, m_resolution);
    uv.y = M_roundToStep(uv.y, m_resolution);
    point = unproject(uv);
}

// When this returns false, the point is as it was before.
bool KV_Grid::pickPoint(const POINT& clientPoint, M_Vector3d& point) const {
    M_Vector3d direction;
    if (!intersectMouseRay(clientPoint, point, direction)) return false;
    snapPoint(point);
    return true;
}

void KV_Grid::setMousePoint(const POINT& clientPoint) {
    m_mousePoint = clientPoint;
    updateCursor();
}

void KV_Grid::updateCursor() {
    // Cleared first, so that a zero ray afterwards means that there was no view to shoot it from.
    m_mouseRay = {};
    intersectMouseRay(m_mousePoint, m_cursorPoint, m_mouseRay);
    // Also done after a miss: the old point then moves onto the plane as it lies now.
    snapPoint(m_cursorPoint);
}

// Grid and camera may have moved since the mouse did.
const M_Vector3d& KV_Grid::getCursorPoint() {
    // Without a ray there was no view, and the last point is kept. The new direction goes into a
    // local variable, so getMouseRay() still gives the ray of the last updateCursor().
    if (M_Vector3d direction; m_mouseRay != M_Vector3d())
        intersectMouseRay(m_mousePoint, m_cursorPoint, direction);
    snapPoint(m_cursorPoint);
    return m_cursorPoint;
}

// --- moving it

void KV_Grid::dragTo(const POINT& clientPoint, M_Vector3d& previous) {
    M_Vector3d hit;
    // The hit is snapped, so nothing moves until the mouse reaches another grid point. Held at 2
    // and now over 5 along one axis, the origin moves by 3 and the held point becomes 5.
    if (!pickPoint(clientPoint, hit) || hit == previous) return;
    origin += hit - previous;
    previous = hit;
}

void KV_Grid::moveAlongNormal(int steps) {
    // Three steps at resolution 0.5 move the plane by 1.5; negative steps go against the normal.
    origin += normal * roundToMultiple(static_cast<float>(steps * m_resolution), m_resolution);
}

void KV_Grid::moveOriginToCursor() {
    // The extent rounded up to whole gaps, as in draw(): 32 at resolution 5 gives 35.
    const double half = std::ceil(m_extent / m_resolution) * m_resolution;
    const M_Vector2d at = project(getCursorPoint());
    // getCursorPoint() has just renewed m_cursorPoint, so the point tested is the one taken. The
    // tiny allowance lets in a point on the outermost line despite rounding.
    if (std::max(std::abs(at.x), std::abs(at.y)) <= half * (1 + 1e-9)) origin = m_cursorPoint;
}

// Exact, since turns add up, and what is drawn after them has to meet what was drawn before.
void KV_Grid::rotate(int axis, double degrees) {
    const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
    // The two other axes in cyclic order: for axis 1 they are 2 and 0.
    const int first = (axis + 1) % 3, second = (axis + 2) % 3;
    M_Matrix3d turned = basis;
    // Both rows are computed from the old basis, since the second needs the first as it was. A
    // turn of 90 degrees about axis 2 makes the first row the old second, and the second row the
    // old first, negated.
    turned[first] = basis[first] * c + basis[second] * s;
    turned[second] = basis[second] * c - basis[first] * s;
    setBasis(turned);
}
void KV_Grid::rotateAroundX(double degrees) { rotate(0, degrees); }
void KV_Grid::rotateAroundY(double degrees) { rotate(1, degrees); }
void KV_Grid::rotateAroundZ(double degrees) { rotate(2, degrees); }

// The x direction may have any length but must not be parallel to the normal, or the cross product
// vanishes and no frame results.
static M_Matrix3d frameAlong(const M_Vector3d& x, const M_Vector3d& normal) {
    M_Matrix3d frame;
    frame[0] = x;
    frame[1] = normal ^ x;
    frame[2] = normal;
    return frame.orthonormalize();
}

void KV_Grid::alignToPlane(const M_Matrix3d& frame, const M_Vector3d& at, const M_Vector3d* xDirection) {
    setBasis(M_Matrix3d(frame).orthonormalize());
    if (xDirection) setBasis(frameAlong(*xDirection, basis[2]));
    // Set before the ray is shot, because hit and snapping below refer to the plane in its new
    // place.
    origin = at;
    if (!xDirection) return;
    // Starts at the given point, so if the ray misses, the origin stays there. Otherwise it moves
    // by whole steps towards the mouse, and the lines still run through the given point.
    M_Vector3d hit = at, direction;
    intersectMouseRay(m_mousePoint, hit, direction);
    snapPoint(hit);
    origin = hit;
}

bool KV_Grid::alignXAxisToEdge(const KV_Edge* edge, const M_Vector3d& vertex) {
    M_Vector3d direction = edge->dirWorld();
    projectVector(direction);
    // An edge that stands on the plane leaves almost no length in it, and its direction would be
    // mere rounding noise. The axes then stay, but the origin still moves to the vertex.
    const bool turns = direction.length() > 0.001;
    if (turns) setBasis(frameAlong(direction, basis[2]));
    M_Vector3d at = vertex;
    projectPoint(at);
    origin = at;
    return turns;
}

void KV_Grid::alignToFace(const M_Vector3d& faceNormal) {
    // The largest component picks the axis, and the lower one wins a tie: (0.2, -0.9, 0.3) gives
    // axis 1.
    int axis = 0;
    for (int i = 1; i < 3; ++i)
        if (std::abs(faceNormal[i]) > std::abs(faceNormal[axis])) axis = i;
    // On floors and ceilings it lies as a new one does. On walls, forward is up, and right is so for whoever
    // stands before them.
    M_Matrix3d frame;
    frame[2] = frame[1] = {};
    // The sign counts on walls only. A normal near -x gives the rows (0, 0, -1), (0, -1, 0) and
    // (-1, 0, 0), while floor and ceiling both get +y.
    frame[2][axis] = axis != 1 && faceNormal[axis] < 0 ? -1 : 1;
    frame[1][axis == 1 ? 2 : 1] = -1;
    frame[0] = frame[1] ^ frame[2];
    if (const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
        document && document->getActiveVertex())
        for (int i = 0; i < 3; ++i) origin[i] = snapValue((*document->getActiveVertex())[i]);
    setBasis(frame);
}

// --- drawing

void KV_Grid::draw() {
    if (!m_visible) return;
    const KV_SystemPreferences& preferences = MFC_KavroApp::accessPreferences();
    const double half = std::ceil(m_extent / m_resolution) * m_resolution;
    const auto line = [&](double u0, double v0, double u1, double v1, const G_Color& colour) {
        drawPulledLine(unproject({u0, v0}), unproject({u1, v1}), colour, m_linePull);
    };
    // The further from the eye, the fewer lines: every tenth, then every hundredth. All of them would cover
    // what lies behind, and take long.
    const R::Camera& camera = *KV_RenderingContext::getCurrent()->getCamera();
    const M_Vector3d eye(camera.getPosition());
    const M_Vector2d below = project(eye);
    const double height = distance(eye);
    // How many window units one unit of the level covers at distance 1: with a width of 800 and a
    // field of view of 90 degrees, 400.
    const double pixels = KV_RenderingContext::getCurrent()->getArea().cx / std::tan(camera.getFov() / 2) / 2;
    for (double gap = m_resolution; gap <= half; gap *= 10) {
        constexpr double leastGap = 4; // in pixels
        // The distance at which neighbouring lines are still 4 pixels apart: for gap 1 and 400
        // pixels, 100. From a height of 60, Pythagoras leaves a reach of 80 on the plane; from 100
        // up it leaves nothing.
        const double fromEye = gap * pixels / leastGap;
        const double reach = std::sqrt(std::max(fromEye * fromEye - height * height, 0.0));
        const bool isMinor = gap == m_resolution;
        const G_Color& colour = isMinor ? preferences.gridMinorColor : preferences.gridMajorColor;
        const M_Vector2d low(std::max(below.x - reach, -half), std::max(below.y - reach, -half));
        const M_Vector2d high(std::min(below.x + reach, half), std::min(below.y + reach, half));
        // Goes on instead of stopping, since the next gap is ten times as wide and reaches
        // further.
        if (low.x >= high.x || low.y >= high.y) continue;
        const auto forEach = [&](double first, double last, const auto& draw) {
            // Whole multiples of the gap, so lines stay put as the eye moves. If a line at ten
            // gaps is within the extent, so is the next gap, and the loop gets to draw it. The
            // line at zero is left to the coloured axes below.
            for (double i = std::ceil(first / gap); i * gap <= last; ++i)
                if (std::fmod(i, 10) != 0) draw(i * gap); // the others come with the next gap
        };
        forEach(low.x, high.x, [&](double at) { line(at, high.y, at, low.y, colour); });
        forEach(low.y, high.y, [&](double at) { line(high.x, at, low.x, at, colour); });
    }
    line(0, half, 0, -half, {32, 32, 192});
    line(half, 0, -half, 0, {192, 32, 32});

    constexpr G_Color red(255, 0, 0), green(0, 255, 0), blue(0, 0, 255);
    constexpr float markPull = 0.1f;
    // Three lines spreading from the origin make a narrow fan for each direction. Blue runs
    // against the second axis.
    for (const double side : {0.0, 0.1, -0.1}) {
        drawPulledLine(origin, origin + basis[0] + basis[1] * side, red, markPull);
        drawPulledLine(origin, origin + basis[2] + basis[1] * side, green, markPull);
        drawPulledLine(origin, origin - (basis[1] + basis[0] * side), blue, markPull);
    }

    const KV_ModeMgr& modes = KV_ModeMgr::instance();
    M_Vector2 cursor;
    if (modes.isMainBuildMode() && !modes.isFlying() &&
        findOnScreen(*KV_RenderingContext::getCurrent()->getCamera(), getCursorPoint(), cursor))
        drawSquareMark(cursor, {255, 255, 255});
}

void KV_Grid::dump() const {
    const auto row = [](const M_Vector3d& v) {
        Sys->verbose("(%7.3f %7.3f %7.3f)\n", float(v.x), float(v.y), float(v.z));
    };
    Sys->verbose("KV_Grid dump\nMatrix\n");
    for (int i = 0; i < 3; ++i) row(basis[i]);
    Sys->verbose("origin\n");
    row(origin);
    Sys->verbose("Res %.6lf, extent %.6lf\n\n", m_resolution, m_extent);
}

void KV_Grid::store(CArchive& archive) const {
    // load() reads the values in just this order and with these types, so both have to change
    // together. The name, the line pull and the mouse are not stored.
    for (int i = 0; i < 3; ++i) archive << basis[i].x << basis[i].y << basis[i].z;
    archive << origin.x << origin.y << origin.z << m_resolution << m_extent << BYTE(m_visible);
}

void KV_Grid::load(CArchive& archive) {
    BYTE visible;
    for (int i = 0; i < 3; ++i) archive >> basis[i].x >> basis[i].y >> basis[i].z;
    // The rows were read straight into the basis, past setBasis(), so the inverse has to be
    // renewed here.
    updateInverse();
    archive >> origin.x >> origin.y >> origin.z >> m_resolution >> m_extent >> visible;
    m_visible = visible != 0;
}
