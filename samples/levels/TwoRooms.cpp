#include "samples/levels/Levels.h"
#include "samples/levels/RoomBuilder.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityDynPointlight.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityItem.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/fsm/FSM.h"

#include <numbers>

namespace {

using Vector = M_Vector3d;
using Matrix = M_Matrix3d;

// The rooms meet at z = 0; the hall lies in front of it and the store behind.
constexpr double Height = 3, HallHalfWidth = 4, HallLength = 8, StoreHalfWidth = 3, StoreLength = 5;
constexpr double DoorThickness = 0.05;

template <class Entity>
Entity* addAt(KV_LevelEntity& room, const Vector& position, int typeId, const char* name) {
    auto* entity = room.addNew<Entity>(typeId, name);
    entity->setPosition(position);
    return entity;
}

// It turns about its left edge, into the store. In the plane between the rooms neither of them would light
// it.
KV_LevelEntityMesh& addDoor(RoomBuilder& builder, KV_LevelEntityMesh& store, const Doorway& doorway) {
    const Vector behind(0, 0, 0.1), hinge = doorway.corner(-1, 0) + behind;
    KV_LevelEntityMesh* door = builder.addBox(
        store, "Door", hinge, doorway.corner(1, Doorway::Height) + behind + Vector(0, 0, DoorThickness),
        builder.planks);
    door->changeSpaceExplicit({Matrix(), hinge});
    // Not as far as a wall beside it, in which it would flicker: designers hang it into passages, too.
    constexpr float angle = -std::numbers::pi_v<float> * 85 / 180;
    const Matrix open = Matrix().makeRotation(Vector::unitY(), angle);
    builder.letMove(*door, "Keyframe_Open", {open, door->getPosition()}, "open", "close");
    return *door;
}

// A line of a state machine, as a designer would type it.
E_FSM::Message message(const KV_LevelEntity& sender, KV_LevelEntity& receiver, const char* name,
                       const std::vector<E_FSM::Name>& arguments) {
    E_FSM::Message message;
    message.m_name = name;
    message.m_pTarget = &receiver;
    message.m_targetName = receiver.getQualifiedName();
    message.m_arguments = arguments;
    message.m_text = (&receiver == &sender ? E_FSM::Name("this") : message.m_targetName) + "->" + name;
    message.updateArguments();
    sender.getFSM()->pushObjectArguments(message);
    return message;
}

// Whoever uses the door opens it when it is closed and closes it when it is open; while it moves, it turns
// round. Who only comes near does not: it would close before those who come back.
void addDoorTrigger(KV_LevelEntityMesh& hall, KV_LevelEntityMesh& door) {
    auto* trigger = addAt<KV_LevelEntityTrigger>(hall, {0, 1, 0}, KV_TYPE_TRIGGER, "DoorTrigger");
    trigger->setRadius(1.2);
    trigger->setUseTrigger(true);
    trigger->createFSM();
    E_FSM& machine = *trigger->accessFSM();
    machine.addState("closed");
    machine.addState("closing");
    machine.addState("open");
    machine.setDefaultState("closed");
    auto& onState = machine.createMessageHandler("T_Activate")->sendOnState;
    onState["closed"] = {message(*trigger, door, "DO_Animate", {"open"}),
                         message(*trigger, *trigger, "FSM_Switch", {"open"})};
    onState["open"] = {message(*trigger, door, "DO_InvertAnimation", {}),
                       message(*trigger, *trigger, "FSM_Switch", {"closing"})};
    onState["closing"] = {message(*trigger, door, "DO_InvertAnimation", {}),
                          message(*trigger, *trigger, "FSM_Switch", {"open"})};
}

// One on the other. Whoever pushes them lets the upper one fall.
void addCrates(RoomBuilder& builder, KV_LevelEntityMesh& store) {
    const auto add = [&](const char* name, const Vector& onFloor, double size) {
        const Vector aside(size / 2, 0, size / 2);
        KV_LevelEntityMesh& crate = *builder.addBox(store, name, onFloor - aside,
                                                    onFloor + aside + Vector(0, size, 0), builder.planks);
        crate.makeDynamic(false);
        crate.m_meshProperties.physicalMaterial = "Wood";
    };
    const Vector corner(-2.2, 0, 4);
    add("LargeCrate", corner, 0.6);
    add("SmallCrate", corner + Vector(0.05, 0.6, -0.05), 0.4);
}

void addGuard(KV_LevelEntityMesh& hall) {
    addAt<KV_LevelEntity>(hall, {-3, 0.5, -2}, KV_TYPE_WAYPOINT, "wp1");
    addAt<KV_LevelEntity>(hall, {3, 0.5, -2}, KV_TYPE_WAYPOINT, "wp2");
    auto* guard = addAt<KV_LevelEntityEnemy>(hall, {2, 0, -2}, KV_TYPE_ENEMY, "guard1");
    guard->setSharedDBName("Guard", true);
    guard->setGroup("GUARDS");
    guard->createFSM();
    guard->accessFSM()->createMessageHandler("OnActivate")->sendBefore = {
        message(*guard, *guard, "AI_AddPatrolCommand", {"::Hall::wp1", "::Hall::wp2"})};
}

} // namespace

void buildTwoRooms(KV_Document& document) {
    RoomBuilder builder(document);
    const Doorway doorway = {{}, Vector::unitX()};
    KV_LevelEntityMesh& hall =
        *builder.addRoom("Hall", {-HallHalfWidth, 0, -HallLength}, {HallHalfWidth, Height, 0}, {doorway});
    KV_LevelEntityMesh& store =
        *builder.addRoom("Store", {-StoreHalfWidth, 0, 0}, {StoreHalfWidth, Height, StoreLength}, {doorway});
    builder.connect(hall, store, doorway);
    const Vector lamps[] = {{0, Height, -HallLength / 2}, {0, Height, StoreLength / 2}};
    const Vector below(0, -0.4, 0); // from where a lamp lights its own housing
    builder.lightUp(*builder.addLamp(hall, lamps[0]), {lamps[0] + below});
    builder.lightUp(*builder.addLamp(store, lamps[1]), {lamps[1] + below});

    auto* glow =
        addAt<KV_LevelEntityDynPointlight>(store, {2, 1.5, 4}, KV_TYPE_DYN_POINTLIGHT, "WorkbenchLight");
    glow->setColor({255, 190, 110});
    glow->setFalloff(4);
    auto* kit = addAt<KV_LevelEntityItem>(store, {2, 0.1, 4}, KV_TYPE_ITEM, "first_aid");
    kit->setSharedDBName("First Aid", true);
    addCrates(builder, store);
    KV_LevelEntityMesh& door = addDoor(builder, store, doorway);
    builder.lightUp(door, {lamps[0] + below, lamps[1] + below});
    addDoorTrigger(hall, door);
    addGuard(hall);
    addAt<KV_LevelEntity>(hall, {-2, 0, 1 - HallLength}, KV_TYPE_JUMPPOINT, "Start");

    document.accessPlayer()->setPosition({0, 0, 1 - HallLength});
    document.accessKVCamera()->setPosition(-3, 2.2, 0.5 - HallLength);
    document.accessKVCamera()->setAngles(0.15f, 0.4f, 0);
}

void useSharedDB(const std::string& folder) {
    static CString path;
    path = folder.c_str();
    KV_Scenedoc::instance()->setSharedDBPathCallback([]() -> CString& { return path; });
}
