/*
 * Finds entities below the level's rooms that stand in the wrong place: meshes that reach into
 * several rooms, and entities that lie in a room but not in their own. All rooms are gathered
 * first, each with its BSP tree and box, because an entity is tested against every one of them.
 * Then the tree below each room is walked and the findings are added to the caller's lists. If a
 * room has no bounding BSP, the answer is false and nothing is tested.
 */
#include "kavro/document/LevelFindings.h"
#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <algorithm>

namespace {

using Vector = M_Vector3d;

struct Box {
    Vector min, max;

    // Without points the box stays as clearBoundingBox() leaves it.
    explicit Box(const std::vector<Vector>& points) {
        KV_LevelEntity::clearBoundingBox(min, max);
        for (const Vector& point : points) KV_LevelEntity::checkBoundingBox(point, min, max);
    }
    // Boxes that only touch do meet: 0 to 4 and 4 to 8 along an axis pass, 0 to 4 and 5 to 8 do
    // not, as 4 < 5. This is just the quick test before the BSP tree is asked.
    bool meets(const Box& other) const {
        for (int axis = 0; axis < 3; ++axis)
            if (max[axis] < other.min[axis] || min[axis] > other.max[axis]) return false;
        return true;
    }
};

// In the world: the corners of a mesh, of anything else the place where it stands.
std::vector<Vector> pointsOf(const KV_LevelEntity& entity) {
    // Stays empty for a mesh without vertices. Such a mesh is found in no room and so is never
    // reported.
    std::vector<Vector> points;
    if (const auto* const mesh = dynamic_cast<const KV_Mesh*>(&entity))
        for (const KV_Vertex& vertex : mesh->m_vertices)
            points.push_back(mesh->worldTransform(vertex.m_local));
    else if (const auto* const triMesh = dynamic_cast<const KV_LevelEntityTriMesh*>(&entity))
        for (const KV_TMVertex& vertex : triMesh->getVertices())
            points.push_back(triMesh->worldTransform(vertex.m_position));
    else
        points.push_back(entity.getWorldPosition());
    return points;
}

class RoomTest {
public:
    explicit RoomTest(KV_LevelFindings& found) : m_found(found) {}

    // False when the room has no bounding BSP; it is then left out of m_rooms.
    bool addRoom(KV_LevelEntityMesh& room) {
        const KV_BSPTree* const solid = room.getBoundingBSP();
        if (solid) m_rooms.push_back({&room, solid, Box(pointsOf(room))});
        return solid != nullptr;
    }
    void run() {
        for (const Room& room : m_rooms) {
            testBelow(*room.mesh);
            MFC_KavroDoc::stepBusyCursor();
        }
    }

private:
    struct Room {
        const KV_LevelEntityMesh* mesh;
        const KV_BSPTree* solid;
        Box box;
    };

    // What moves in the game, and what starts something, may reach through walls.
    void testBelow(const KV_LevelEntity& parent) {
        for (const KV_LevelEntity* entity : parent.getChildren()) {
            const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
            const auto* const polygonMesh = dynamic_cast<const KV_Mesh*>(entity);
            // Leaves out the whole branch, children included. The types named further down are
            // only spared the test themselves, and their children are still visited.
            if ((mesh && mesh->isDynamic()) || (polygonMesh && polygonMesh->isTrigger())) continue;
            const int type = entity->getEntityId();
            if (type != KV_TYPE_VOL_LIGHTING_BOX && type != KV_TYPE_PREFAB_CONTENT && !KV_isVirtualNode(type))
                test(*entity, mesh != nullptr);
            testBelow(*entity);
        }
    }

    void test(const KV_LevelEntity& entity, bool isMesh) {
        // One point within a room is enough to count it. Meshes need a point strictly inside, so a
        // corner at x = 4 does not count for a room from 4 to 8, while for other entities inside()
        // decides.
        const std::vector<Vector> points = pointsOf(entity);
        const Box box(points);
        int count = 0;
        bool isInItsOwn = false;
        for (const Room& room : m_rooms) {
            if (!room.box.meets(box)) continue;
            // A wall may stand against that of the next room.
            if (std::ranges::none_of(points, [&](const Vector& point) {
                    return isMesh ? room.solid->strictlyInside(point) : room.solid->inside(point);
                }))
                continue;
            ++count;
            isInItsOwn = isInItsOwn || entity.isParent(room.mesh);
        }
        // A mesh in two or more rooms is reported as that alone, even if none of them is its own.
        // An entity found in no room is not reported, nor is one outside its room when export
        // regrouping is enabled for it.
        if (isMesh && count > 1)
            m_found.inSeveralRooms.push_back(&entity);
        else if (count > 0 && !isInItsOwn && !entity.isExportRegroupingEnabled())
            m_found.outsideTheirRoom.push_back(&entity);
    }

    KV_LevelFindings& m_found;
    std::vector<Room> m_rooms;
};

} // namespace

bool testPlacesInRooms(KV_KavroLevel& level, KV_LevelFindings& found) {
    RoomTest test(found);
    for (KV_LevelEntity* entity : level.getTopLevelChildren())
        if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity);
            mesh && mesh->isRoom() && !test.addRoom(*mesh))
            return false;
    test.run();
    return true;
}
