/*
 * Builds a small level of two rooms in a document, from bare corner points up to a door that opens
 * when it is used. Rooms, lamps and the door all begin as boxes whose faces are rings of corners,
 * and the direction in which a ring runs decides from which side its face is seen. The materials
 * come first because the faces need them, then the rooms with their exits, then what stands in
 * them. Parenting and bounding boxes are handled once the tree is complete, and the walls get
 * their lightmaps after that. The wall at z = 0 is shared knowledge: the room boxes, the opening,
 * the exits, the door and the trigger all rely on it.
 */
#include "TwoRooms.h"

#include "scenedoc/fsm/FSM.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityDynPointlight.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityItem.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/animation/MeshAnimation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

namespace {

using Vector = M_Vector3d;
using Matrix = M_Matrix3d;
using Ring = std::vector<Vector>;

// Metres. The rooms meet at z = 0; the hall lies in front of it and the store behind.
constexpr double Height = 3, HallHalfWidth = 4, HallLength = 8, StoreHalfWidth = 3, StoreLength = 5;
// The door's box and the opening use the same width and height, so the closed door fills the
// opening exactly: 1.5 wide and 2.2 high, under a ceiling at 3.
constexpr double DoorHalfWidth = 0.75, DoorHeight = 2.2, DoorThickness = 0.05;
// The height counts twice: it hangs the lamp's box below the ceiling, and it puts the point from
// which lightUp paints at the box's underside.
const Vector LampSize(0.8, 0.1, 0.8);

// Serves for one build: a second call of build would add the rooms and their contents again. It
// refers to the document and must not outlive it.
class Builder {
public:
    explicit Builder(KV_Document& document) : m_document(document) {
        m_bricks = addMaterial("Default", "Bricks", "textures\\bricks.tga");
        m_plaster = addMaterial("Default", "Plaster", "textures\\plaster.tga");
        m_tiles = addMaterial("Concrete", "Tiles", "textures\\tiles.tga");
        m_planks = addMaterial("Wood", "Planks", "textures\\planks.tga");
        m_lamp = addMaterial("Glass", "Lamp", "textures\\lamp.tga");
    }

    // The order matters. Both rooms must exist before their exits can be joined, and the tree must
    // be complete before the walk that computes the bounding boxes.
    void build() {
        // The sign of the far wall's z puts a room on its side of the shared wall: -8 for the
        // hall, 5 for the store.
        KV_LevelEntityMesh* hall = addRoom("Hall", -HallLength, HallHalfWidth);
        KV_LevelEntityMesh* store = addRoom("Store", StoreLength, StoreHalfWidth);
        connect(*hall, *store);
        addLamp(*hall, {0, Height, -HallLength / 2});
        addLamp(*store, {0, Height, StoreLength / 2});

        auto* glow =
            add<KV_LevelEntityDynPointlight>(*store, KV_TYPE_DYN_POINTLIGHT, "WorkbenchLight", {2, 1.5, 4});
        glow->setColor({255, 190, 110});
        glow->setFalloff(4);
        auto* kit = add<KV_LevelEntityItem>(*store, KV_TYPE_ITEM, "first_aid", {2, 0.1, 4});
        kit->setSharedDBName("First Aid", true);

        // The door is made first, as the argument, because the trigger's messages point to it.
        addDoorTrigger(*hall, addDoor(*store));
        addGuard(*hall);
        // At z = -7, a metre from the hall's far wall.
        m_document.accessPlayer()->setPosition({0, 0, 1 - HallLength});
        m_document.accessLevel()->handleParenting(true);
        // The walk goes through the whole tree, so the lamps and the door get their boxes as well
        // as the two rooms.
        m_document.accessLevel()->visitTree([](KV_LevelEntity* entity) {
            if (entity->getEntityId() == KV_TYPE_MESH)
                static_cast<KV_LevelEntityMesh*>(entity)->calculateBoundingBox();
        });

        // The same place as the lamp's underside: (0, 2.9, -4) in the hall and (0, 2.9, 2.5) in
        // the store.
        lightUp(*hall, {0, Height - LampSize.y, -HallLength / 2});
        lightUp(*store, {0, Height - LampSize.y, StoreLength / 2});
        m_document.accessKVCamera()->setPosition(-3, 2.2, 0.5 - HallLength);
        m_document.accessKVCamera()->setAngles(0.15f, 0.4f, 0);
    }

private:
    KV_Material* addMaterial(const char* category, const char* name, const char* picture) {
        KV_Material* material = m_document.accessMaterials()->addCategory(category)->add();
        material->editName() = name;
        material->setDiffuseTextures(std::vector<CString>{picture});
        return material;
    }

    // The cast is unchecked, so the type id must belong to the class given as Entity; a wrong pair
    // compiles and goes wrong at run time. The rooms themselves stand at the origin, so positions
    // in a room read like positions in the level.
    template <class Entity>
    Entity* add(KV_LevelEntity& parent, int typeId, const char* name, const Vector& position = {}) {
        KV_LevelEntity* entity = KV_EntityFactory::instance()->createEntity(typeId, &m_document);
        entity->setName(name, true);
        entity->setPosition(position);
        parent.add(entity, false);
        return static_cast<Entity*>(entity);
    }

    // A face is seen from where its corners run clockwise. Its picture stands upright and fills a metre.
    static KV_Polygon* addFace(KV_Mesh& mesh, const Ring& ring, KV_Material* material) {
        KV_Polygon* face = mesh.addPolygon();
        // The last corner is joined to the first again, so a ring must not repeat its first corner
        // at the end.
        for (std::size_t i = 0; i < ring.size(); ++i) face->addEdge(ring[i], ring[(i + 1) % ring.size()]);
        face->m_numVertices = static_cast<int>(ring.size());
        // The first three corners alone decide the normal. They must not lie on one line, and the
        // ring must turn the convex way at the second, or the face would look the wrong way. The
        // rings with the door cut into them keep to this: the store's wall begins (-3, 0), (-0.75,
        // 0), (-0.75, 2.2), which gives +z, into the store.
        face->m_normal = face->m_referenceNormal = ((ring[1] - ring[0]) ^ (ring[2] - ring[1])).normalize();
        face->m_pointOnPlane = ring[0];
        face->editUVSpace(0) = uprightSpace(face->m_normal, ring[0]);
        face->setMaterial(material);
        face->triangulize(true);
        return face;
    }

    static M_PlanarSpace3d uprightSpace(const Vector& normal, const Vector& origin) {
        // For a floor or ceiling the cross product of the y axis with the normal would be zero, so
        // the x axis is taken instead. On a wall the second axis always comes out pointing down:
        // the normal (0, 0, -1) gives (-1, 0, 0) and (0, -1, 0).
        const bool level = std::abs(normal.y) > 0.5;
        const Vector right = level ? Vector::unitX() : Vector::unitY() ^ normal;
        return {Matrix(right, right ^ normal, normal), origin};
    }

    // The faces of a box, which look inwards: floor, ceiling, then left, right, front and back.
    static std::array<Ring, 6> boxAround(const Vector& a, const Vector& b) {
        // Expects a to be the lower corner in x, y and z; otherwise faces turn outwards. Callers
        // count on the order of the faces: addRoom picks the floor and the door's wall by index
        // and matches its materials to it, and addLamp takes the first face for the underside.
        return {{{{a.x, a.y, a.z}, {a.x, a.y, b.z}, {b.x, a.y, b.z}, {b.x, a.y, a.z}},
                 {{a.x, b.y, a.z}, {b.x, b.y, a.z}, {b.x, b.y, b.z}, {a.x, b.y, b.z}},
                 {{a.x, a.y, a.z}, {a.x, b.y, a.z}, {a.x, b.y, b.z}, {a.x, a.y, b.z}},
                 {{b.x, a.y, a.z}, {b.x, a.y, b.z}, {b.x, b.y, b.z}, {b.x, b.y, a.z}},
                 {{a.x, a.y, a.z}, {b.x, a.y, a.z}, {b.x, b.y, a.z}, {a.x, b.y, a.z}},
                 {{a.x, a.y, b.z}, {a.x, b.y, b.z}, {b.x, b.y, b.z}, {b.x, a.y, b.z}}}};
    }

    // From the door's wall at z = 0 to the far one, with an opening where the door comes.
    KV_LevelEntityMesh* addRoom(const char* name, double farWall, double halfWidth) {
        // The far wall may lie on either side of 0, so the two z values are sorted for boxAround:
        // -8 to 0 for the hall, 0 to 5 for the store.
        auto* room = add<KV_LevelEntityMesh>(*m_document.accessLevel(), KV_TYPE_MESH, name);
        std::array<Ring, 6> faces =
            boxAround({-halfWidth, 0, std::min(farWall, 0.0)}, {halfWidth, Height, std::max(farWall, 0.0)});
        // The opening lies in the wall's lower edge, which the floor shares.
        const Ring opening = {{-DoorHalfWidth, 0, 0},
                              {-DoorHalfWidth, DoorHeight, 0},
                              {DoorHalfWidth, DoorHeight, 0},
                              {DoorHalfWidth, 0, 0}};
        // The hall ends at z = 0, so its door is in the back face, 5; the store begins there, so
        // its door is in the front face, 4.
        cutIn(faces[farWall < 0 ? 5 : 4], opening);
        // The floor gets the two threshold points too, so that floor and wall have the same
        // corners along their common edge. Without them the wall's corners would touch the middle
        // of a longer floor edge.
        cutIn(faces[0], {opening.front(), opening.back()});

        // In the order of boxAround: floor, ceiling, then the four walls.
        KV_Material* const materials[] = {m_tiles, m_plaster, m_bricks, m_bricks, m_bricks, m_bricks};
        for (std::size_t i = 0; i < faces.size(); ++i) addFace(*room, faces[i], materials[i]);
        return room;
    }

    // Inserts points, given from left to right, into the ring's edge at the door's threshold.
    static void cutIn(Ring& ring, Ring points) {
        // Looks for the edge whose two ends both have y = 0 and z = 0; a ring without one stays as
        // it is. The hall's back wall runs along it from x = 4 to x = -4, so the points are
        // reversed and follow the fourth corner, which makes eight corners in all.
        for (std::size_t i = 0; i < ring.size(); ++i) {
            const Vector &from = ring[i], &to = ring[(i + 1) % ring.size()];
            if (from.y != 0 || to.y != 0 || from.z != 0 || to.z != 0) continue;
            if (from.x > to.x) std::reverse(points.begin(), points.end());
            // The insertion can move the ring's storage, after which from and to refer to nothing.
            // That is why the function returns at once and does not go on looking.
            ring.insert(ring.begin() + static_cast<std::ptrdiff_t>(i) + 1, points.begin(), points.end());
            return;
        }
    }

    // Fills the opening with an exit on either side and leads each to the other.
    void connect(KV_LevelEntityMesh& hall, KV_LevelEntityMesh& store) {
        // Both exits have to exist before either can point to the other.
        KV_Polygon* const inHall = addExit(hall, true);
        KV_Polygon* const inStore = addExit(store, false);
        inHall->m_pExitDestination = inStore;
        inStore->m_pExitDestination = inHall;
    }

    // Both rooms use the same four corners. As listed they face +z, into the store, so the hall's
    // exit is the one to be reversed.
    KV_Polygon* addExit(KV_LevelEntityMesh& room, bool reverse) {
        KV_Polygon* exit = room.addPolygon();
        exit->createExitPolygon({{-DoorHalfWidth, 0, 0},
                                 {DoorHalfWidth, 0, 0},
                                 {DoorHalfWidth, DoorHeight, 0},
                                 {-DoorHalfWidth, DoorHeight, 0}},
                                reverse, false, uprightSpace(Vector::unitZ(), {}));
        // lightUp goes by this type when it leaves the exits without a lightmap.
        exit->m_type = KV_Polygon::PT_EXIT;
        add<KV_LevelEntityPortal>(room, KV_TYPE_PORTAL, "Exit0")->setPortalPolygon(exit);
        return exit;
    }

    // A box that is seen from outside.
    KV_LevelEntityMesh* addBox(KV_LevelEntity& room, const char* name, const Vector& a, const Vector& b,
                               KV_Material* material) {
        auto* box = add<KV_LevelEntityMesh>(room, KV_TYPE_MESH, name);
        for (Ring& face : boxAround(a, b)) {
            // The rings of boxAround look inwards; run backwards, they look outwards.
            std::reverse(face.begin(), face.end());
            addFace(*box, face, material);
        }
        return box;
    }

    void addLamp(KV_LevelEntityMesh& room, const Vector& onCeiling) {
        // From the middle of the lamp's top to its lower corner: (0, 3, -4) gives (-0.4, 2.9,
        // -4.4), and the opposite corner is then (0.4, 3, -3.6), level with the ceiling.
        const Vector corner = onCeiling - Vector(LampSize.x / 2, LampSize.y, LampSize.z / 2);
        KV_LevelEntityMesh* lamp = addBox(room, "Lamp", corner, corner + LampSize, m_lamp);
        lamp->relocateCenter(KV_Mesh::SnapStep);
        auto* light = add<KV_LevelEntityRadiosityLight>(*lamp, KV_TYPE_RADIOSITY_LIGHT, "Light");
        light->setRadiosityPolygon(&*lamp->m_polygons.begin()); // its underside
    }

    // Paints the light of one lamp onto the walls, as the lighting programs do for all lamps, their shadows
    // and their reflections.
    void lightUp(KV_LevelEntityMesh& room, const Vector& lamp) {
        // Goes through the room's own polygons, not those of its children, so the lamp and the
        // door get no lightmap here.
        for (KV_Polygon& wall : room.m_polygons) {
            if (wall.m_type == KV_Polygon::PT_EXIT) continue;
            int width, height;
            M_PlanarSpace3d space;
            KV_LightmapMapping& mapping = wall.m_lightmapMapping;
            KV_LightmapMapping::determineLightmapSize(&wall, mapping.getResolution(), width, height, space);

            KV_LightmapPool& pool = *m_document.accessLightmapPool();
            KV_Lightmap* lightmap = pool.allocateNew(pool.getNextFreeID());
            lightmap->create(width, height);
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x) {
                    // Samples the middle of each pixel: in a map four wide, the first column lies
                    // at 0.125 of the width.
                    const Vector toLamp = lamp - space.unproject({(x + 0.5) / width, (y + 0.5) / height});
                    const double squared = toLamp.lengthSquared();
                    // The cosine between the wall's normal and the way to the lamp, or 0 where the
                    // wall looks away. The square cannot be 0, because the lamp's point hangs 0.1
                    // below the ceiling and farther from the other faces.
                    const double facing = std::max(0.0, toLamp.dot(wall.m_normal)) / std::sqrt(squared);
                    // A base of 90 and a part that falls with the square of the distance. On the
                    // floor right under the lamp the square is 2.9 * 2.9 = 8.41, so the light is
                    // 90 + 1800 / 8.41, about 304; green and blue get a little less, for a warm
                    // tint.
                    const auto light = static_cast<float>(90 + 1800 * facing / squared);
                    lightmap->setPixel(x, y, {light, light * 0.95f, light * 0.85f});
                }
            // The wall must keep the very space in which the pixels were computed, or the light
            // would lie elsewhere on it.
            mapping.setLightmapping(space);
            mapping.setValidLightmapID(lightmap->getID());
            pool.referenceLightmap(lightmap->getID());
        }
    }

    // It turns about its left edge, into the store.
    KV_LevelEntityMesh& addDoor(KV_LevelEntityMesh& store) {
        KV_LevelEntityMesh* door = addBox(store, "Door", {-DoorHalfWidth, 0, 0},
                                          {DoorHalfWidth, DoorHeight, DoorThickness}, m_planks);
        // Puts the door's origin at its lower left edge. The rotation below would otherwise turn
        // it about the middle of the doorway.
        door->changeSpaceExplicit({Matrix(), {-DoorHalfWidth, 0, 0}});
        door->makeDynamic(true);
        const std::string closed = door->getDefaultKeyframe(), open = "Keyframe_Open";
        // The door is turned before the key frame that is to hold the open pose is added, and then
        // sent back, so that the level starts with it closed.
        door->setRotation(Matrix().makeRotation(Vector::unitY(), -std::numbers::pi_v<float> / 2));
        door->addKeyframe(open);
        door->gotoKeyframe(closed);
        addAnimation(*door, "open", closed, open);
        addAnimation(*door, "close", open, closed);
        return *door;
    }

    static void addAnimation(KV_LevelEntityMesh& mesh, const char* name, const std::string& from,
                             const std::string& to) {
        std::unique_ptr<KV_MeshAnimation> animation = mesh.accessAnimations()->allocate();
        animation->setStartFrame(from);
        animation->setEndFrame(to);
        animation->setLength(1.5);
        // Comes after the frames and the length, on which the graphs depend.
        animation->updateAllGraphs();
        mesh.accessAnimations()->insert(name, std::move(animation));
    }

    // Whoever uses the door opens it when it is closed and closes it when it is open.
    void addDoorTrigger(KV_LevelEntityMesh& hall, KV_LevelEntityMesh& door) {
        // In the middle of the doorway. A radius of 1.2 reaches into both rooms, so the door can
        // be used from either.
        auto* trigger = add<KV_LevelEntityTrigger>(hall, KV_TYPE_TRIGGER, "DoorTrigger", {0, 1, 0});
        trigger->setRadius(1.2);
        trigger->setPlayerTrigger(true);
        trigger->setUseTrigger(true);
        // Must come before the first call of message, which reads the sender's state machine.
        trigger->createFSM();
        E_FSM& machine = *trigger->accessFSM();
        machine.addState("closed");
        machine.addState("open");
        // Has to agree with the pose in which addDoor leaves the door; otherwise the first use
        // would play the wrong animation.
        machine.setDefaultState("closed");
        auto& onState = machine.createMessageHandler("T_Activate")->sendOnState;
        // Each state sends two messages: one moves the door, the other switches the trigger's own
        // state. From "closed" the door plays "open" and the state becomes "open", so the next use
        // finds the other pair.
        onState["closed"] = {message(*trigger, door, "DO_Animate", {"open"}),
                             message(*trigger, *trigger, "FSM_Switch", {"open"})};
        onState["open"] = {message(*trigger, door, "DO_Animate", {"close"}),
                           message(*trigger, *trigger, "FSM_Switch", {"closed"})};
    }

    // The patrol runs across the hall at z = -2, a metre short of the walls at x = -4 and 4, and
    // the guard starts on that line. The command names the waypoints by their full paths, so
    // renaming the hall or a waypoint means changing them there too.
    void addGuard(KV_LevelEntityMesh& hall) {
        add<KV_LevelEntity>(hall, KV_TYPE_WAYPOINT, "wp1", {-3, 0.5, -2});
        add<KV_LevelEntity>(hall, KV_TYPE_WAYPOINT, "wp2", {3, 0.5, -2});
        auto* guard = add<KV_LevelEntityEnemy>(hall, KV_TYPE_ENEMY, "guard1", {2, 0, -2});
        guard->setSharedDBName("Guard", true);
        guard->setGroup("GUARDS");
        guard->createFSM();
        guard->accessFSM()->createMessageHandler("OnActivate")->sendBefore = {
            message(*guard, *guard, "AI_AddPatrolCommand", {"::Hall::wp1", "::Hall::wp2"})};
    }

    // A line of a state machine, as a designer would type it.
    static E_FSM::Message message(const KV_LevelEntity& sender, KV_LevelEntity& receiver, const char* name,
                                  const std::vector<E_FSM::Name>& arguments) {
        E_FSM::Message message;
        message.m_name = name;
        message.m_pTarget = &receiver;
        // The target is given as a pointer and by name, and the text repeats it:
        // "this->FSM_Switch" when the receiver is the sender, otherwise the qualified name before
        // the arrow.
        message.m_targetName = receiver.getQualifiedName();
        message.m_arguments = arguments;
        message.m_text = (&receiver == &sender ? E_FSM::Name("this") : message.m_targetName) + "->" + name;
        message.updateArguments();
        // The sender must already have a state machine.
        sender.getFSM()->pushObjectArguments(message);
        return message;
    }

    KV_Document& m_document;
    // Set once in the constructor; the materials themselves stay in the document's categories.
    KV_Material *m_bricks, *m_plaster, *m_tiles, *m_planks, *m_lamp;
};

} // namespace

// The document needs its level, player and camera beforehand. The builder is gone when this
// returns, and what it made stays in the document.
void buildTwoRooms(KV_Document& document) { Builder(document).build(); }
