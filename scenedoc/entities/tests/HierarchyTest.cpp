// Paths, places and names in the tree.

#include "platform/mfc/String.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/entities/NameValidator.h"
#include "scenedoc/fsm/tests/Level.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

#include <gmock/gmock.h>

using namespace KV_HierarchyUtils;
using testing::ElementsAre;

namespace {

// One wall is an exit, to nowhere in particular.
KV_LevelEntityMesh* makeRoom(Level& level, const char* name, const Vector& from, const Vector& to) {
    // Static, so that the address stays valid for every room that points to it. An exit only needs
    // some destination here.
    static KV_Polygon elsewhere;
    auto* room = level.add<KV_LevelEntityMesh>(name);
    addRoom(*room, from, to).front()->m_pExitDestination = &elsewhere;
    // Comes after the faces are added and linked, so that the room is brought up to date with all
    // of them.
    room->handleOwnHierarchy();
    return room;
}

} // namespace

TEST(Hierarchy, PathsLeadThroughTheTree) {
    Level level;
    auto* room = level.add("Room");
    auto* door = level.add("Door", room);
    auto* bolt = level.add("Bolt", door);
    auto* lamp = level.add("Lamp");
    KV_LevelEntity* root = level.accessLevel();
    // `found` is the result, `reached` the last entity on the way. Names count from the context,
    // or from the root after a leading "::", and are not searched for further up: "Lamp" seen from
    // the door is not found. A part that fails ends the walk, so "::Room::Gone::Bolt" stops at the
    // room. An empty part fails too, as in "Room::", but an empty path is the context itself.
    const struct {
        const char* path;
        KV_LevelEntity *context, *found, *reached;
    } cases[] = {
        {"THIS", door, door, door},
        {"this::Bolt", door, nullptr, door},
        {"bolt", door, bolt, bolt},
        {"Lamp", door, nullptr, door},
        {"::room::DOOR", bolt, door, door},
        {"::Room::Gone::Bolt", bolt, nullptr, room},
        {"Parent::parent::Lamp", door, lamp, lamp},
        {"parent", root, nullptr, nullptr},
        {"Room::Door", root, door, door},
        {"Room::", root, nullptr, room},
        {"::", door, nullptr, root},
        {"Room::::Door", root, nullptr, room},
        {"", door, door, door},
    };
    for (const auto& c : cases) {
        // Starts at the lamp, so a call that leaves it untouched shows in each case that does not
        // end there. Above the root it even has to become null.
        const KV_LevelEntity* reached = lamp;
        EXPECT_EQ(mapNameToObject(c.path, &reached, c.context), c.found) << c.path;
        EXPECT_EQ(reached, c.reached) << c.path;
    }
    EXPECT_STREQ(getFullyQualifiedName(bolt), "::Room::Door::Bolt");
    EXPECT_STREQ(getFullyQualifiedName(root), "");
    EXPECT_EQ(getTopLevelParent(bolt), room);
    EXPECT_EQ(getTopLevelParent(room), room);
    EXPECT_EQ(getTopLevelParent(root), nullptr);
    EXPECT_EQ(getEntityDepth(bolt), 3);
    EXPECT_EQ(getLevel(nullptr), nullptr);
    level.accessSelection()->add(room);
    level.accessSelection()->add(door);
    // The search begins at the parent, not at the entity: the room is selected itself, but nothing
    // above it is. For the bolt, door and room are both selected, so the first one that is not is
    // the root.
    EXPECT_EQ(getFirstSelectedParent(bolt, level.getSelection()), door);
    EXPECT_EQ(getFirstSelectedParent(room, level.getSelection()), nullptr);
    EXPECT_EQ(getFirstNonSelectedParent(bolt, level.getSelection()), root);
}

TEST(Hierarchy, PrefabsOwnTheirContent) {
    Level level;
    auto* prefab = level.add<KV_LevelEntityPrefab>("Crate");
    // What a prefab owns hangs below this content entity. "Beside" is a child of the prefab too,
    // but not of the content, and so belongs to no prefab.
    auto* content = level.add<KV_LevelEntityPrefabContent>("prefab", prefab);
    auto* lid = level.add("Lid", content);
    auto* hinge = level.add("Hinge", lid);
    auto* beside = level.add("Beside", prefab);
    for (KV_LevelEntity* entity : std::initializer_list<KV_LevelEntity*>{prefab, content, lid, hinge})
        EXPECT_EQ(findParentPrefab(entity), prefab);
    EXPECT_EQ(findParentPrefab(beside), nullptr);
    // The hinge is not directly below the content, the lid stands between. Only with true does the
    // search get past it.
    EXPECT_EQ(getParentPrefab(hinge, true), prefab);
    EXPECT_EQ(getParentPrefab(hinge, false), nullptr);
    EXPECT_FALSE(isNonEditablePrefabContent(hinge));

    // Locking the prefab locks its content at any depth, but neither the prefab itself nor what
    // stands beside the content.
    prefab->setEditable(false);
    EXPECT_TRUE(isNonEditablePrefabContent(hinge));
    EXPECT_TRUE(isNonEditablePrefabContent(content));
    EXPECT_FALSE(isNonEditablePrefabContent(prefab));
    EXPECT_FALSE(isNonEditablePrefabContent(beside));
}

TEST(Hierarchy, TheImageTellsTheState) {
    Level level;
    int overlay = -1;
    auto* mesh = level.add<KV_LevelEntityMesh>("Mesh");
    auto* triMesh = level.add<KV_LevelEntityTriMesh>("TriMesh");
    mesh->m_pTriggerProperties = std::make_unique<KV_TriggerProperties>();
    EXPECT_EQ(getImageIndex(mesh, true, overlay), KV_PICTURE_TRIGGER_MESH);
    // The mesh still has its trigger properties. Being dynamic comes first when the picture is
    // chosen.
    mesh->setDynamic(true);
    triMesh->setDynamic(true);
    EXPECT_EQ(getImageIndex(mesh, true, overlay), KV_PICTURE_DYNAMIC_MESH);
    EXPECT_EQ(getImageIndex(triMesh, true, overlay), KV_PICTURE_DYNAMIC_TRI_MESH);
    EXPECT_EQ(overlay, -1);

    auto* prefab = level.add<KV_LevelEntityPrefab>("Crate");
    auto* lid =
        level.add<KV_LevelEntityTrigger>("Lid", level.add<KV_LevelEntityPrefabContent>("prefab", prefab));
    // The picture of the kind alone. The pictures lie in blocks of KV_EntityPictureCount, so
    // adding whole blocks keeps the kind and changes only the state shown.
    const int base = lid->getImageIndex();
    EXPECT_EQ(getImageIndex(lid, false, overlay), base);
    EXPECT_EQ(overlay, 0);
    // These settings go to the prefab alone, while the lid is just hidden. Even so the lid moves
    // by three blocks and its overlay from 0 to 8; the prefab, which is visible, moves by two and
    // gets 4.
    prefab->setEditable(false);
    prefab->accessGeneralProperties()->excludedFromGame = true;
    prefab->accessGeneralProperties()->exportRegroupingEnabled = true;
    lid->setVisible(false);
    EXPECT_EQ(getImageIndex(lid, false, overlay), base + 3 * KV_EntityPictureCount);
    EXPECT_EQ(overlay, 2 + 6);
    EXPECT_EQ(getImageIndex(prefab, false, overlay), prefab->getImageIndex() + 2 * KV_EntityPictureCount);
    EXPECT_EQ(overlay, 1 + 3);
}

TEST(Hierarchy, RoomsAreFoundByPosition) {
    Level level;
    // The two rooms share the wall at x = 4.
    auto* first = makeRoom(level, "First", {0, 0, 0}, {4, 4, 4});
    auto* second = makeRoom(level, "Second", {4, 0, 0}, {8, 4, 4});
    auto* lamp = level.add("Lamp", first);
    EXPECT_EQ(getRoomContaining(lamp), first);
    EXPECT_EQ(getRoomContaining(level.add("Loose")), nullptr);
    // The entity only tells which level to search; without one there is no result. Its own room
    // has no say: the lamp stands in the first room, but x = 6 leads to the second.
    EXPECT_EQ(getRoomContainingPosition({2, 2, 2}, lamp), first);
    EXPECT_EQ(getRoomContainingPosition({6, 2, 2}, lamp), second);
    EXPECT_EQ(getRoomContainingPosition({8, 2, 2}, lamp), second); // on its wall
    EXPECT_EQ(getRoomContainingPosition({9, 2, 2}, lamp), nullptr);
    EXPECT_EQ(getRoomContainingPosition({2, 2, 2}, nullptr), nullptr);
    second->setPosition({0, 10, 0}); // which nobody draws there
    // Moved by 10 along y, the second room reaches from y = 10 to 14. It has to be found there and
    // no longer at its old place.
    second->handleOwnHierarchy();
    EXPECT_EQ(getRoomContainingPosition({6, 12, 2}, lamp), second);
    EXPECT_EQ(getRoomContainingPosition({6, 2, 2}, lamp), nullptr);
    // Now the second room covers x from 0 to 4 and y from 4 to 8, right on top of the first. The
    // point at y = 4 lies on the ceiling of one and the floor of the other, and the upper room
    // wins. This time the position alone has to be enough, without handleOwnHierarchy().
    second->setPosition({-4, 4, 0});
    EXPECT_EQ(getRoomContainingPosition({2, 4, 2}, lamp), second) << "on the floor above the first one";
    Vector min, max;
    // The local box ignores the position: it is still that of the faces as they were made.
    calculateBoundingBoxLocal(second, min, max);
    EXPECT_EQ(min, Vector(4, 0, 0));
    EXPECT_EQ(max, Vector(8, 4, 4));
}

TEST(Hierarchy, OnlyRoomsMayStandOnTopOfAnExportedLevel) {
    Level level;
    // A text of its own shows that a successful check does not write to the message.
    std::string message = "untouched";
    auto* room = makeRoom(level, "Room", {0, 0, 0}, {4, 4, 4});
    level.add("Lamp", room);
    EXPECT_TRUE(canExportLevelOrSelection(&level, false, message));
    EXPECT_EQ(message, "untouched");
    auto* loose = level.add("Loose");
    EXPECT_FALSE(canExportLevelOrSelection(&level, false, message));
    EXPECT_EQ(message, "Can't export. There are 1 top level entities that are not grouped to a room!");
    level.accessSelection()->add(room);
    // With true only the selection counts, so the loose entity does no harm until it is selected
    // too.
    EXPECT_TRUE(canExportLevelOrSelection(&level, true, message));
    level.accessSelection()->add(loose);
    EXPECT_FALSE(canExportLevelOrSelection(&level, true, message));
    EXPECT_EQ(message,
              "Can't export. The selection has 1 top level entities that are not grouped to a room!");
    level.accessSelection()->clear();
    // The lamp belongs to a room, but that room is not selected. This is a case of its own with
    // its own message.
    level.accessSelection()->add(room->getChildren().front());
    EXPECT_FALSE(canExportLevelOrSelection(&level, true, message));
    EXPECT_EQ(message,
              "Can't export. There are entities selected that are not grouped to a room, which is selected!");

    // The yard is seen from inside, like a room, and has no ceiling; the crate is seen from outside.
    auto* const yard = makeRoom(level, "Yard", {0, 0, 0}, {4, 4, 4});
    // The faces of a room look inwards, so the ceiling is the one whose normal points down.
    yard->deletePolygon(&*std::ranges::find_if(
        yard->m_polygons, [](const KV_Polygon& polygon) { return polygon.m_normal.y < -0.9; }));
    yard->setPosition({0, -50, 0});
    yard->handleOwnHierarchy();
    auto* const crate = makeRoom(level, "Crate", {10, 10, 10}, {11, 11, 11});
    // makeRoom() gave each of them an exit on its first face. Without it the yard is still taken
    // for a room and is told that it needs an exit.
    for (KV_LevelEntityMesh* mesh : {yard, crate}) mesh->m_polygons.front().m_pExitDestination = nullptr;
    // With its normals turned outwards the crate is a solid thing instead of a room, and so gets
    // the same advice as the loose entity. "Room" has its exit and is not mentioned.
    for (KV_Polygon& polygon : crate->m_polygons) polygon.m_normal = -polygon.m_normal;
    EXPECT_THAT(describeEntitiesWithoutRoom(&level, false),
                ElementsAre("::Loose is not grouped to a room: drag it onto its room in the tree.",
                            "::Yard is a room without an exit: a portal has to lead to the next room.",
                            "::Crate is not grouped to a room: drag it onto its room in the tree."));
}

TEST(NameValidator, SaysWhatIsWrongWithAName) {
    KV_NameValidator* validator = KV_NameValidator::instance();
    // Digits may come first, and a reserved word is only refused as the whole name: "players" is
    // fine, "Player" is not.
    for (const char* name : {"Door_01", "a+b", "9lives", "x-y", "players"}) {
        EXPECT_TRUE(validator->isValidEntityName(name)) << name;
        // A valid name also clears the fault of an earlier one, which matters because all callers
        // share the one validator.
        EXPECT_EQ(validator->getLastNameFaultDescription(), "");
    }
    // Only one fault is named, in a fixed order: a space before a tab, a tab before other
    // characters. So "a. b\t", which has all three, is reported for its space. An underscore is
    // allowed inside a name but not in front, and the reserved words are refused in any letter
    // case.
    const std::pair<const char*, const char*> refused[] = {
        {"a. b\t", "Naming Error! The name \"a. b\t\" has a space character which is illegal in a name!"},
        {"a.\tb", "Naming Error! The name \"a.\tb\" has a tab character which is illegal in a name!"},
        {"a.b", "Naming Error! The name \"a.b\" has illegal character(s) in it!"},
        {"_door", "Naming Error! The name \"_door\" has illegal character(s) in it!"},
        {"", "Naming Error! The name \"\" has illegal character(s) in it!"},
        {"d\xF6r", "Naming Error! The name \"d\xF6r\" has illegal character(s) in it!"},
        {"Player", "Naming Error! \"Player\" is a reserved keyword!"},
        {"PARENT", "Naming Error! \"PARENT\" is a reserved keyword!"},
    };
    for (const auto& [name, fault] : refused) {
        EXPECT_FALSE(validator->isValidEntityName(CString(name)));
        EXPECT_EQ(validator->getLastNameFaultDescription(), fault);
    }
}
