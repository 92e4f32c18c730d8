#include "zoneforge/gameplay/AINetwork.h"

#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/FatLineSegmentTest.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "scenedoc/entities/LevelEntityAINode.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/PointGrid.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Placement.h"
#include "zoneforge/export/Verbose.h"
#include "zoneforge/gameplay/NodeLinks.h"
#include "zoneforge/gameplay/WalkTest.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace zoneforge {
namespace {

constexpr unsigned EnemyMask = X_CollisionLayers::RoomEnemy;
constexpr double TooClose = 0.01;
constexpr float LevelDifference = 0.05f, WalkingRadius = 0.3f, DeepestDrop = 5.0f;
// Of an enemy: its chest and its head above the line between two nodes, and how far it keeps from walls.
constexpr float BodyHeights[] = {0.5f, 1.05f}, BodyRadius = 0.31f, WallDistance = 0.42f;
constexpr float ArrivalDistance = 0.2f; // nodes may lie closer to a wall than anybody gets
constexpr float HighestNode = 1.5f;     // above the ground on which one stands there

bool isSeen(const X_LineSegment& line) {
    return X_LineSegmentTest::getInstance()->hasLineOfSight(line, EnemyMask, 0, nullptr, nullptr);
}
bool isFree(const X_LineSegment& line, float radius) {
    return X_FatLineSegmentTest::getInstance()->hasFatLineOfSight(line, radius, EnemyMask, 0, nullptr);
}
bool isFreeAbove(const M_Vector3& from, const M_Vector3& to, float radius) {
    return std::all_of(std::begin(BodyHeights), std::end(BodyHeights), [&](float height) {
        const M_Vector3 up(0, height, 0);
        return isFree({from + up, to + up}, radius);
    });
}

// Nodes may hang in the air or lie a little below the ground. Above a pit the place stays as it is.
M_Vector3 placeAboveGround(const M_Vector3& place) {
    X_LineSegmentTestResult ground;
    X_LineSegmentTest::getInstance()->findClosestPointOfCollision(
        &ground, {place, place - M_Vector3(0, NodeHeight + HighestNode, 0)}, EnemyMask, 0, nullptr, nullptr);
    return ground.hasCollided() ? place + M_Vector3(0, NodeHeight - ground.getCollisionDistance(), 0) : place;
}

class Network {
public:
    explicit Network(LevelExport& level)
        : m_level(level), m_nodes(findNodes(level)), m_links(m_nodes.size()) {
        for (std::size_t i = 0; i < m_nodes.size(); ++i) {
            const M_Vector3d position = getPlacement(m_nodes[i]).translation;
            m_places.push_back(M_Vector3(position) + M_Vector3(0, NodeHeight, 0));
            m_rooms[level.objects.roomIndexOf(m_nodes[i])].push_back(i);
        }
        findNodesTooClose();
    }

    void calculate() {
        try {
            linkRooms();
            leaveOutDetours();
        } catch (const Stopped&) {
            printVerbose("...aborted");
            m_links.clear();
            return;
        }
        warnOfLonelyNodes();
        printVerbose("...network successfully calculated");
    }

    void write() {
        R_MemoryFile& body = m_level.body;
        body << int(m_nodes.size());
        for (std::size_t i = 0; i < m_nodes.size(); ++i)
            body << getEntityPath(m_nodes[i]) << M_Matrix4x3(getPlacement(m_nodes[i]))
                 << m_level.objects.roomIndexOf(m_nodes[i]) << m_level.pool.writeShortArray(m_links.get(i));
    }

private:
    using Nodes = std::vector<std::size_t>;

    struct Stopped {}; // by the user
    static void checkStop() {
        if (isAINetAborted()) throw Stopped();
    }

    static std::vector<const KV_LevelEntity*> findNodes(LevelExport& level) {
        std::vector<const KV_LevelEntity*> nodes;
        level.objects.visit([&](const KV_LevelEntity* entity) {
            const bool isNode = dynamic_cast<const KV_LevelEntityWaypoint*>(entity) ||
                                dynamic_cast<const KV_LevelEntityAINode*>(entity);
            if (isNode && level.objects.findRoomOf(entity)) nodes.push_back(entity);
        });
        return nodes;
    }

    std::map<int, const KV_Mesh*> findRooms() {
        std::map<int, const KV_Mesh*> rooms;
        for (const auto& [room, nodes] : m_rooms)
            rooms[room] = m_level.objects.findRoomOf(m_nodes[nodes.front()]);
        return rooms;
    }

    // Of several at one place all but the last.
    void findNodesTooClose() {
        KV_PointGrid grid(TooClose, m_nodes.size());
        for (std::size_t i = m_nodes.size(); i-- > 0;) {
            const M_Vector3d place = getPlacement(m_nodes[i]).translation;
            bool isTooClose = false;
            grid.visitNear(place, TooClose, [&](int, const M_Vector3d&) {
                isTooClose = true;
                return false;
            });
            if (isTooClose)
                m_level.nodesTooClose.push_back(m_nodes[i]);
            else
                grid.add(place, int(i));
        }
    }

    void linkRooms() {
        const std::map<int, const KV_Mesh*> rooms = findRooms();
        std::set<int> done;
        float printed = 0;
        for (const auto& [room, nodes] : m_rooms) {
            std::set<int> neighbours{room};
            for (const KV_Polygon* exit : rooms.at(room)->getExitList())
                neighbours.insert(m_level.objects.roomIndexOfMesh(exit->getExitDestinationMesh()));
            for (const int neighbour : neighbours)
                if (!done.count(neighbour) && m_rooms.count(neighbour)) testPairs(nodes, m_rooms[neighbour]);
            done.insert(room);
            const float part = float(done.size()) / float(m_rooms.size());
            if (printed + 0.1f > part) continue;
            printVerbose("  %3i%% complete", int(part * 100));
            printed = part;
        }
    }

    void testPairs(const Nodes& first, const Nodes& second) {
        for (std::size_t i = 0; i < first.size(); ++i) {
            checkStop();
            for (std::size_t j = &first == &second ? i + 1 : 0; j < second.size(); ++j)
                testPair(first[i], second[j]);
        }
    }

    void testPair(std::size_t a, std::size_t b) {
        const M_Vector3 &p = m_places[a], &q = m_places[b];
        const X_LineSegment line(p, q);
        const float drop = p.y - q.y;
        // The upper edge of stairs hides who stands behind it, but not his head. One step hides nobody.
        const M_Vector3 up(0, 1, 0);
        if (!isSeen(line) && (std::abs(drop) <= NodeHeight || !isSeen({p + up, q + up}))) return;
        if (std::abs(drop) <= LevelDifference) {
            if (!isFree(line, WalkingRadius)) return;
            m_links.add(a, b);
            m_links.add(b, a);
            return;
        }
        if (drop < DeepestDrop && m_walk.canWalk(p, q)) m_links.add(a, b);
        if (-drop < DeepestDrop && m_walk.canWalk(q, p)) m_links.add(b, a);
    }

    // Few links lead below a rail or through a slit: all are tested for it only when one is left that does,
    // and that may take longer than all before.
    void leaveOutDetours() {
        std::vector<M_Vector3> places;
        std::ranges::transform(m_places, std::back_inserter(places), placeAboveGround);
        std::size_t tested = m_nodes.size();
        const auto fits = [&](std::size_t a, std::size_t b) {
            if (std::exchange(tested, a) != a) checkStop();
            // Between nodes on different levels somebody has walked.
            return std::abs(m_places[a].y - m_places[b].y) > LevelDifference ||
                   fitsThrough(places[a], places[b]);
        };
        NodeLinks all = m_links;
        m_links.prune(m_places);
        // On one level they lead both ways.
        const bool areAllWide =
            !m_links.keepOnly([&](std::size_t a, std::size_t b) { return a < b || fits(a, b); });
        if (areAllWide) return;
        printVerbose("  Looking for narrow places...");
        // One test tells of both directions, which also keeps rounding from closing only one of them.
        std::vector<std::vector<std::size_t>> narrow(m_nodes.size()); // ways from nodes before each one
        all.keepOnly([&](std::size_t a, std::size_t b) {
            if (a > b) return !std::ranges::binary_search(narrow[a], b);
            const bool isWide = fits(a, b);
            if (!isWide) narrow[b].push_back(a);
            return isWide;
        });
        all.prune(m_places);
        m_links = std::move(all);
    }

    // In the game nobody would get there, or away. A waypoint of which no enemy is told may be a camera's.
    void warnOfLonelyNodes() {
        if (m_level.options.partial) return; // its neighbours may stay behind
        std::vector<bool> isReached(m_nodes.size());
        for (std::size_t i = 0; i < m_nodes.size(); ++i)
            for (const std::uint16_t target : m_links.get(i)) isReached[target] = isReached[i] = true;
        const std::set<const KV_LevelEntity*> goals = findGoals();
        for (std::size_t i = m_nodes.size() > 1 ? m_nodes.size() : 0; i-- > 0;)
            if (!isReached[i] &&
                (dynamic_cast<const KV_LevelEntityAINode*>(m_nodes[i]) || goals.contains(m_nodes[i])))
                m_level.errors.warnings.push_back(getEntityPath(m_nodes[i]) +
                                                  ": no enemy can walk from here to another node, or back");
    }

    std::set<const KV_LevelEntity*> findGoals() const {
        std::set<const KV_LevelEntity*> goals;
        m_level.objects.visit([&](const KV_LevelEntity* entity) {
            if (!entity->hasFSM()) return;
            entity->getFSM()->forEachMessage([&](const E_FSM::Message& message) {
                if (message.m_name.starts_with("AI_"))
                    goals.insert(message.m_argumentEntities.begin(), message.m_argumentEntities.end());
            });
        });
        return goals;
    }

    bool fitsThrough(M_Vector3 from, M_Vector3 to) {
        if (isFreeAbove(from, to, WallDistance)) return true;
        if (!isFreeAbove(from, to, BodyRadius)) return false;
        const float length = (to - from).length();
        if (length <= 2 * ArrivalDistance) return true;
        const M_Vector3 ahead = (to - from) * (1 / length);
        from += ahead * ArrivalDistance;
        to -= ahead * ArrivalDistance;
        // What is so close may be a corner, with room on its other side, or a gap that is too narrow. Where
        // there are corners on both sides only a try tells.
        const M_Vector3 aside = (ahead ^ M_Vector3(0, 1, 0)) * (WallDistance - BodyRadius);
        return isFreeAbove(from + aside, to + aside, WallDistance) ||
               isFreeAbove(from - aside, to - aside, WallDistance) ||
               (m_walk.canWalk(from, to) && m_walk.canWalk(to, from));
    }

    LevelExport& m_level;
    const std::vector<const KV_LevelEntity*> m_nodes;
    std::vector<M_Vector3> m_places; // above the ground
    std::map<int, Nodes> m_rooms;
    NodeLinks m_links;
    WalkTest m_walk;
};

} // namespace

void writeAINetwork(LevelExport& level) {
    Network network(level);
    // In large levels that takes minutes, and this one is not written before its errors are mended.
    if (level.options.saveDespiteErrors || !hasErrors(level))
        network.calculate();
    else
        printVerbose("...left out, since the level has errors");
    network.write();
}

void listAINodePlacementErrors(const LevelExport& level, std::vector<std::string>& lines) {
    if (level.nodesTooClose.empty()) return;
    lines.insert(lines.end(), {"AI NODE/WAYPOINT PLACEMENT ERRORS", "",
                               "Following nodes are too close to another node:", ""});
    for (const KV_LevelEntity* node : level.nodesTooClose) lines.push_back(getEntityPath(node));
    lines.push_back("");
}

} // namespace zoneforge
