/*
 * Follows the camera through the level and keeps the set of rooms that are left out of the
 * picture. update() compares the camera with that of the previous frame, tests whether it still
 * stands inside the current room, and if not lets findRoom() search the top level entities.
 * updateHiddenRooms() then walks the portals outward from the current room and refills
 * m_hiddenRooms, which isHidden() reads. reset() and startFrom() merely change the state and
 * request a test; the search itself waits for the next update().
 */
#include "kavro/rendering/RoomTracker.h"

#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/OutputWindow.h"
#include "platform/windows/CmdTarget.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/geometry/BSPTree.h"

#include <utility>
#include <vector>

void KV_RoomTracker::reset() {
    m_currentRoom = nullptr;
    m_hiddenRooms.clear();
    m_insideCurrentRoom = false;
    // m_initialised stays as it is, so after the first completed test a reset no longer brings
    // back the fallback to the first room in findRoom().
    m_roomTestRequested = true;
}

void KV_RoomTracker::startFrom(KV_LevelEntity* room) {
    m_currentRoom = room;
    m_roomTestRequested = true;
}

// Null when its walls enclose nothing. Whoever built them reads of that once.
static const KV_BSPTree* getSolid(KV_LevelEntityMesh& room) {
    if (!room.m_bBSPDirty) return room.getBoundingBSP();
    const CWaitCursor wait;
    const KV_BSPTree* const solid = room.getBoundingBSP();
    if (!solid) KV_OutputWindowController::instance().print("BSP tree creation failed!");
    return solid;
}

void KV_RoomTracker::update(KV_Document* document) {
    const KV_Camera& camera = *document->getKVCamera();
    const M_Vector3d position = camera.readPosition();
    const M_Matrix3d& rotation = camera.getMatrix();
    constexpr double tiny = 1e-6;
    const bool moved = (position - m_lastPosition).length() > tiny;
    bool turned = false;
    for (int row = 0; row < 3; ++row)
        turned = turned || (rotation[row] - m_lastRotation[row]).length() > tiny;
    m_lastPosition = position;
    m_lastRotation = rotation;

    const float elapsed = m_timer.sample();
    // Each movement sets the time back to 0.5. At rest it falls by the length of the frame, so
    // five still frames of 0.1 seconds bring it to about 0, and it stops falling once it has
    // reached -1.
    if (moved || turned)
        m_settleTime = 0.5f;
    else if (m_settleTime > -1)
        m_settleTime -= elapsed;

    // Turning alone does not get past here, because the room depends on the position only. The
    // timer and the settle time above must still be brought up to date in such frames.
    if (!moved && !m_roomTestRequested && m_initialised) return;
    const bool changed = std::exchange(m_roomTestRequested, false);
    if (!MFC_DisplayFilterDlg::instance().getFilter().IsRooms) {
        reset();
        // reset() has just raised the request. Unless it is lowered again, a resting camera would
        // come through here in each frame while the filter is off.
        m_roomTestRequested = false;
        return;
    }
    // An undo step may keep what was deleted.
    if (m_currentRoom && m_currentRoom->getParent() != document->accessLevel()) m_currentRoom = nullptr;
    // The cast is unchecked: findRoom() stores nothing but meshes, and startFrom() has to be given
    // one.
    auto* const current = static_cast<KV_LevelEntityMesh*>(m_currentRoom.get());
    const KV_BSPTree* const solid = current ? getSolid(*current) : nullptr;
    m_insideCurrentRoom = solid && solid->inside(position);
    // findRoom() works out the hidden rooms itself. Within the same room they do not depend on the
    // position, so they are worked out again only on request.
    if (!m_insideCurrentRoom)
        findRoom(document, position);
    else if (changed)
        updateHiddenRooms(document);
    m_initialised = true;
}

// Takes the first visible mesh whose box and then whose BSP tree contain the position. If there is
// none, the current room stays, so a camera that leaves through a wall keeps the rooms it had.
void KV_RoomTracker::findRoom(KV_Document* document, const M_Vector3d& position) {
    KV_LevelEntityMesh* firstRoom = nullptr;
    for (KV_LevelEntity* entity : document->accessLevel()->getTopLevelChildren()) {
        auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity);
        if (!mesh || !mesh->isVisible()) continue;
        if (!firstRoom && mesh->isRoom()) firstRoom = mesh;
        const M_Vector3d &min = mesh->getBBoxMin(), &max = mesh->getBBoxMax();
        bool within = true;
        // The box is compared first because getSolid() may have to build a tree. A point exactly
        // on a face of the box counts as outside.
        for (int axis = 0; axis < 3; ++axis)
            within = within && min[axis] < position[axis] && position[axis] < max[axis];
        if (!within) continue;
        const KV_BSPTree* const solid = getSolid(*mesh);
        if (!solid || !solid->inside(position)) continue;
        m_currentRoom = mesh;
        m_insideCurrentRoom = true;
        break;
    }
    if (!m_initialised && !m_currentRoom) m_currentRoom = firstRoom;
    updateHiddenRooms(document);
}

void KV_RoomTracker::updateHiddenRooms(KV_Document* document) {
    m_hiddenRooms.clear();
    const KV_LevelEntity* const current = m_currentRoom;
    if (!current) return;
    const int limit = MFC_DisplayFilterDlg::instance().roomsCount();
    std::set<const KV_LevelEntity*> visited{current};
    std::vector<const KV_LevelEntity*> rooms{current}, further;
    // Goes breadth first, so a room is met at its smallest number of portals. With a limit of 1
    // and rooms A, B, C in a row, B is found from A at depth 0 and shown, C at depth 1 and hidden.
    // The walk goes on past the limit so that visited holds whatever can be reached.
    for (int depth = 0; !rooms.empty(); ++depth, rooms = std::exchange(further, {}))
        for (const KV_LevelEntity* room : rooms)
            for (const KV_LevelEntity* child : room->getChildren()) {
                const auto* const portal = dynamic_cast<const KV_LevelEntityPortal*>(child);
                const KV_Polygon* const exit = portal ? portal->getPortalPolygon() : nullptr;
                const KV_LevelEntity* const behind = exit ? exit->getExitDestinationMesh() : nullptr;
                // A room met before is not entered again, which ends the walk where rooms form a
                // ring.
                if (!behind || !visited.insert(behind).second) continue;
                further.push_back(behind);
                if (depth >= limit) m_hiddenRooms.insert(behind);
            }
    // No way leads to the others.
    for (const KV_LevelEntity* entity : document->accessLevel()->getTopLevelChildren()) {
        const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity);
        if (mesh && mesh->isRoom() && !visited.count(mesh)) m_hiddenRooms.insert(mesh);
    }
}
