#pragma once

#include "bedrock/Timer.h"
#include "outside/maths/Matrix3.h"
#include "outside/maths/Vector3.h"
#include "scenedoc/entities/LevelEntity.h"

#include <set>

class KV_Document;

// Knows in which room the camera stands, and hides those that are too many portals away.
class KV_RoomTracker {
public:
    void update(KV_Document* document);            // before each frame
    void updateHiddenRooms(KV_Document* document); // after a change of the display filter too
    void reset();                                  // forgets the rooms; they are looked for in the next frame
    void requestTest() { m_roomTestRequested = true; } // after a change of the level
    // For a camera that jumps: what is near this room is shown, unless the camera stands in another one.
    void startFrom(KV_LevelEntity* room);

    bool isHidden(const KV_LevelEntity* entity) const { return m_hiddenRooms.count(entity) != 0; }
    int getHiddenCount() const { return static_cast<int>(m_hiddenRooms.size()); }
    bool isInsideCurrentRoom() const { return m_insideCurrentRoom; }
    KV_LevelEntity* getCurrentRoom() const { return m_currentRoom; }
    // Since the camera came to rest, counted down from 0.5.
    float getSettleTime() const { return m_settleTime; }

private:
    void findRoom(KV_Document* document, const M_Vector3d& position);

    KV_Reference<KV_LevelEntity> m_currentRoom;    // a mesh
    std::set<const KV_LevelEntity*> m_hiddenRooms; // to compare with: some may be gone
    bool m_roomTestRequested = true, m_insideCurrentRoom = false, m_initialised = false;
    float m_settleTime = 0;
    R_Timer m_timer;
    M_Vector3d m_lastPosition;
    M_Matrix3d m_lastRotation;
};
