/*
 * Joins what is under the mouse when the command starts with what is under it at a later click.
 * execute stores the first partner and enters the mode; a press of any of the three buttons picks
 * the second. As the level can change in between, each mouse event first checks that the stored
 * partner still belongs to it, and leaves the mode if not.
 */
#include "kavro/geometrytools/JoinModes.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/geometrytools/MeshJoin.h"
#include "kavro/geometrytools/PolygonPlane.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Polygon.h"

static void leaveMode() { KV_ModeMgr::instance().exitSubMode(); }

// The entity from which a mode started, unless the level has been closed or an undo has taken it away.
static bool isInLevel(const KV_LevelEntity* entity) {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return entity && document && entity->isParent(document->accessLevel());
}

static bool isPress(UINT message) {
    return message == WM_LBUTTONDOWN || message == WM_MBUTTONDOWN || message == WM_RBUTTONDOWN;
}

// --- meshes

bool KV_JoinObjectsMode::canExecute() { return getActiveMesh() != nullptr; }

KV_CommandResult KV_JoinObjectsMode::execute(KV_CommandParams*) {
    m_first = getActiveMesh();
    KV_ModeMgr::instance().enterSubMode(this);
    return KV_DONE;
}

void KV_JoinObjectsMode::onMouseMove(unsigned, int, int) {
    if (!isInLevel(m_first)) leaveMode();
}

void KV_JoinObjectsMode::onMouseButton(UINT message, unsigned, int, int) {
    if (!isPress(message)) return;
    // The cast holds because execute stores nothing but the active mesh. The partner is fetched
    // before the mode is left, and the mode ends with this press even if no second mesh is under
    // the mouse.
    auto* const first = isInLevel(m_first) ? static_cast<KV_LevelEntityMesh*>(m_first.get()) : nullptr;
    leaveMode();
    if (!first) return;
    if (KV_LevelEntityMesh* const second = getActiveMesh()) joinMeshes(first, second, this);
}

// --- polygons

static KV_Polygon* activePolygon() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document ? document->getActivePolygon() : nullptr;
}

bool KV_JoinPolygonsMode::canExecute() { return activePolygon() != nullptr; }

KV_CommandResult KV_JoinPolygonsMode::execute(KV_CommandParams*) {
    m_first = activePolygon();
    KV_ModeMgr::instance().enterSubMode(this);
    return KV_DONE;
}

void KV_JoinPolygonsMode::onMouseMove(unsigned, int, int) {
    if (!m_first || !isInLevel(m_first->getParent())) leaveMode();
}

void KV_JoinPolygonsMode::onMouseButton(UINT message, unsigned, int, int) {
    if (!isPress(message)) return;
    if (!m_first || !isInLevel(m_first->getParent())) return leaveMode();
    KV_Polygon* const second = activePolygon();
    // Without a second polygon, or when the join gives none, the first one stays and the mode goes
    // on, so the user can click another.
    KV_Polygon* const whole = second ? joinPolygons(m_first, second, this) : nullptr;
    if (whole) m_first = whole; // the next click joins on
}
