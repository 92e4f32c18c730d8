/*
 * Finds which rooms the camera can see by looking through the exits from room to room, and answers
 * whether a room or a ball may be in view. The constructor assigns each exit to its room and marks
 * rooms that lead into the open. Each call of look then starts from the rooms around the eye and
 * passes on the part of the picture that an opening leaves, cut by what was seen before it. The
 * questions are answered from the boxes that the last look has left, so it has to come first for
 * each new camera position.
 */
#include "Sight.h"

#include "outside/enginecore/scene/Camera.h"
#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "runtime/zonert/Level.h"
#include "runtime/zonert/LevelObjects.h"
#include "runtime/zonert/LevelRoom.h"

#include <algorithm>

bool Sight::Box::isNear(const Box& other, float distance) const {
    // The widest gap along an axis, negative where the boxes overlap. Boxes from 0 to 4 and from 4
    // to 8 have a gap of 0: near for a distance of 0.5, but not for -0.01, which demands an
    // overlap.
    return std::max({low.x - other.high.x, low.y - other.high.y, low.z - other.high.z, other.low.x - high.x,
                     other.low.y - high.y, other.low.z - high.z}) < distance;
}

// True only when the part has grown, which is what lets look come to rest where rooms form a ring.
// The result is the rectangle around both, so it may take in some picture between them.
bool Sight::Part::add(const Part& other) {
    if (other.isEmpty() ||
        (left <= other.left && bottom <= other.bottom && right >= other.right && top >= other.top))
        return false;
    *this = {std::min(left, other.left), std::min(bottom, other.bottom), std::max(right, other.right),
             std::max(top, other.top)};
    return true;
}

Sight::Part Sight::Part::cutBy(const Part& other) const {
    // Parts that do not meet come out reversed: 0.2 to 0.5 cut by 0.6 to 0.9 gives a left of 0.6
    // and a right of 0.5.
    return {std::max(left, other.left), std::max(bottom, other.bottom), std::min(right, other.right),
            std::min(top, other.top)};
}

// Whether the sky is somewhere above the way, up to the next wall.
static bool leadsIntoTheOpen(const M_Vector3& from, const M_Vector3& way) {
    constexpr float farthest = 1000;
    constexpr int places = 8;
    const auto look = [&](const M_Vector3& eye, const M_Vector3& direction) {
        X_LineSegmentTestResult hit;
        X_LineSegmentTest::getInstance()->findClosestPointOfCollision(
            &hit, {eye, eye + direction * farthest}, X_CollisionLayers::RoomLineOfSight, 0, nullptr, nullptr);
        // Whatever reaches the full 1000 counts as having met nothing, so the sky is compared with
        // exactly this value. Directions must have length 1 for that.
        return std::min(hit.getCollisionDistance(), farthest);
    };
    const float length = look(from, way);
    // Looks up from the middle of each eighth: on a way of 16 these are 1, 3, 5 and so on up to
    // 15.
    for (int i = 0; i < places; ++i)
        if (look(from + way * (length * (float(i) + 0.5f) / places), {0, 1, 0}) == farthest) return true;
    return false;
}

Sight::Sight(const X_Level& level) : m_level(level), m_rooms(std::size_t(level.getRoomCount())) {
    for (int i = 0; i < level.getRoomCount(); ++i)
        m_rooms[std::size_t(i)].box = {level.getRoom(i)->getBoundingBoxMin(),
                                       level.getRoom(i)->getBoundingBoxMax()};
    for (int i = 0; i < level.getExitCount(); ++i) {
        // The exit on the other side leads back to where this one is.
        const X_LevelExit& exit = *level.getExit(i);
        const int back = exit.getDestinationExitIndex(), corners = exit.getConvexHullVertices();
        const int index = back < level.getExitCount() ? level.getExit(back)->getDestinationRoomIndex() : -1;
        // An exit without corners is left out, since the middle below divides by their number and
        // look reads the first and the last of them.
        if (index < 0 || index >= level.getRoomCount() || !corners) continue;
        Room& room = m_rooms[std::size_t(index)];
        room.exits.push_back(i);
        M_Vector3 sum;
        for (int corner = 0; corner < corners; ++corner) sum += exit.getConvexHullVertex(corner);
        // Straight on there may be a roof all the way.
        const M_Vector3 &ahead = exit.getNormal(), aside = ahead ^ M_Vector3(0, 1, 0);
        // The box of such a room has no upper end, and look takes this height as the sign that
        // everything may be seen.
        for (const M_Vector3& way : {ahead, ahead + aside, ahead - aside})
            if (leadsIntoTheOpen(sum / float(corners), M_Vector3(way).normalize())) room.box.high.y = Most;
    }
}

void Sight::look(const P_Camera& camera) {
    constexpr float wall = 0.5f; // whoever stands in a doorway is in both rooms
    const M_Vector3& eye = camera.getPosition();
    // Rooms whose visible part has grown and whose exits have to be looked through again.
    std::vector<std::size_t> grown;
    const auto see = [&](std::size_t room, const Part& part) {
        if (m_rooms[room].seen.add(part)) grown.push_back(room);
    };
    for (std::size_t room = 0; room < m_rooms.size(); ++room) {
        m_rooms[room].seen = {};
        // Whoever is in a room sees it with the whole picture, which the exits then cut down.
        if (m_rooms[room].box.isNear({eye, eye}, wall)) see(room, {-Most, -Most, Most, Most});
    }
    m_seesAll = grown.empty(); // from outside
    while (!grown.empty() && !m_seesAll) {
        const Room& room = m_rooms[grown.back()];
        grown.pop_back();
        m_seesAll = room.box.high.y == Most;
        for (const int index : room.exits) {
            const X_LevelExit& exit = *m_level.getExit(index);
            const std::size_t next = exit.getDestinationRoomIndex();
            const M_Vector3* const corners = exit.getConvexHullVertexArray();
            // An exit is looked through from the side its normal points to. An eye 0.3 behind it
            // still counts as standing in the doorway, one 0.8 behind it does not.
            if (next >= m_rooms.size() || (eye - corners[0]).dot(exit.getNormal()) < -wall) continue;
            see(next, find(camera, corners, exit.getConvexHullVertices()).cutBy(room.seen));
        }
    }
    m_seen.clear();
    for (const Room& room : m_rooms)
        if (!room.seen.isEmpty()) m_seen.push_back(room.box);
}

// Where the opening lies in the picture: as much of it as lies before the camera.
Sight::Part Sight::find(const P_Camera& camera, const M_Vector3* corners, int count) {
    // Dividing by a depth of 0 fails and a negative one would mirror the point, so edges are cut
    // at this depth first.
    constexpr float nearest = 0.01f;
    Part part;
    const auto add = [&](const M_Vector3& point) {
        const float x = point.x / point.z, y = point.y / point.z;
        part = {std::min(part.left, x), std::min(part.bottom, y), std::max(part.right, x),
                std::max(part.top, y)};
    };
    // Starting from the last corner makes the closing edge the first one, and each corner is added
    // once, as the end of its edge.
    M_Vector3 from = corners[count - 1] * camera.getViewMatrix();
    for (int i = 0; i < count; ++i) {
        const M_Vector3 to = corners[i] * camera.getViewMatrix();
        // An edge from depth -1 to 1 is cut at 1.01 / 2 = 0.505 of its length. Without these
        // points an opening that reaches behind the camera would appear too small.
        if ((from.z < nearest) != (to.z < nearest))
            add(from + (to - from) * ((nearest - from.z) / (to.z - from.z)));
        if (to.z >= nearest) add(to);
        from = to;
    }
    return part;
}

bool Sight::seesRoom(int room) const {
    // What belongs to no room counts as seen. A room that no exit shows may still be seen if its
    // box overlaps that of a visible one.
    return room < 0 || !m_rooms[std::size_t(room)].seen.isEmpty() ||
           reachesIn(m_rooms[std::size_t(room)].box);
}

bool Sight::seesBall(const M_Vector3& middle, float radius) const {
    // The box around the ball stands in for it, so a ball just past a corner may count as seen,
    // but none in view is missed for its shape.
    const M_Vector3 size(radius, radius, radius);
    return reachesIn({middle - size, middle + size});
}

bool Sight::reachesIn(const Box& box) const {
    constexpr float overlap = 0.01f; // rooms side by side touch
    return m_seesAll ||
           std::ranges::any_of(m_seen, [&](const Box& room) { return room.isNear(box, -overlap); });
}
