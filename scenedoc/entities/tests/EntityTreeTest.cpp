// The tree of entities: names, places, walks.

#include "scenedoc/animation/MeshAnimation.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"
#include "scenedoc/entities/NameValidator.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <numbers>

using testing::ElementsAre;
using Vector = M_Vector3d;
using Matrix = M_Matrix3d;

namespace {

// The parent owns the new entity. Its name may differ from the one given: addNew() adds a number
// when a sibling already has that name.
KV_LevelEntity* addChild(KV_LevelEntity& parent, const char* name) {
    return parent.addNew(KV_TYPE_FSM, name);
}

// Lists the names in the order of the walk. The entity itself is not among them, only what stands
// below it.
std::vector<std::string> namesBelow(const KV_LevelEntity& entity) {
    std::vector<std::string> names;
    for (auto i = entity.createConstIterator(); !i.end(); ++i) names.push_back((*i)->getName().GetString());
    return names;
}

Matrix turn(const Vector& axis, float degrees) {
    return Matrix().makeRotation(axis, degrees * std::numbers::pi_v<float> / 180);
}

// Turning and turning back leaves rounding errors, so places are compared by distance instead of
// by equality.
void expectNear(const Vector& a, const Vector& b) {
    EXPECT_LT((a - b).length(), 1e-9) << a.x << ' ' << a.y << ' ' << a.z;
}

} // namespace

TEST(EntityNames, ClashesTakeTheNextNumber) {
    // A name that is free is taken as it is. Otherwise the lowest free number above its own is
    // used, at least as wide as before: "Item007" leads to "item008", "Box99" to "Box100". Letter
    // case does not tell names apart, but the wanted spelling is kept. Numbers compare by value:
    // next to "Lamp1", "Lamp02" and "Lamp04" a second "Lamp1" becomes "Lamp3", since 2 is taken.
    // The name with eleven digits goes beyond what 32 bits hold.
    const struct {
        std::vector<const char*> siblings;
        const char* wanted;
        const char* given;
    } cases[] = {
        {{"Lamp01"}, "Lamp", "Lamp"},
        {{"Enemy", "Enemy01"}, "Enemy", "Enemy02"},
        {{"Box", "Box01", "Box02"}, "BOX", "BOX03"},
        {{"Door7"}, "Door7", "Door8"},
        {{"Item007"}, "item007", "item008"},
        {{"Lamp1", "Lamp02", "Lamp04"}, "Lamp1", "Lamp3"},
        {{"Box99", "Box"}, "Box99", "Box100"},
        {{"A12345678901"}, "A12345678901", "A12345678902"},
        {{"Lamp ", "Lamp 01"}, "Lamp ", "Lamp 02"},
    };
    for (const auto& c : cases) {
        KV_KavroLevel level;
        for (const char* name : c.siblings) addChild(level, name);
        EXPECT_STREQ(addChild(level, c.wanted)->getName(), c.given);
    }
}

TEST(EntityNames, NumbersOfRemovedAndRenamedSiblingsAreFreeAgain) {
    KV_KavroLevel level;
    for (int i = 0; i < 6; ++i) addChild(level, "Lamp");
    EXPECT_THAT(namesBelow(level), ElementsAre("Lamp", "Lamp01", "Lamp02", "Lamp03", "Lamp04", "Lamp05"));
    // remove() takes the entity out of the tree without deleting it, so the pointer here has to
    // own it.
    std::unique_ptr<KV_LevelEntity> removed(level.hasChildNamed("Lamp03"));
    level.remove(removed.get());
    level.hasChildNamed("Lamp01")->setName("Torch", false);
    // Free are now 01, by renaming, and 03, by removal. The gaps are filled from the lowest up,
    // and only then does the count go on with 06.
    EXPECT_STREQ(addChild(level, "Lamp")->getName(), "Lamp01");
    EXPECT_STREQ(addChild(level, "Lamp")->getName(), "Lamp03");
    EXPECT_STREQ(addChild(level, "Lamp")->getName(), "Lamp06");
    // Its own number does not stand in the way of the one that asks.
    KV_LevelEntity* last = level.hasChildNamed("Lamp06");
    // With true, a clash leads to a number instead of a refusal. "Lamp" and 01 to 05 are taken by
    // others, so the search ends at 06, the name it already has.
    EXPECT_TRUE(last->setName("Lamp", true));
    EXPECT_STREQ(last->getName(), "Lamp06");
}

TEST(EntityNames, RenamingKeepsTheRulesAndThePathsBelow) {
    KV_KavroLevel level;
    auto* room = addChild(level, "Room");
    auto* door = addChild(*room, "Door");
    addChild(level, "Hall");
    EXPECT_EQ(door->getQualifiedName(), "::Room::Door");

    // With false, a clash is refused and the old name stays. The reason can then be read from the
    // validator, a single shared object that keeps the description of the last fault.
    EXPECT_FALSE(room->setName("HALL", false));
    EXPECT_EQ(KV_NameValidator::instance()->getLastNameFaultDescription(),
              "Naming Error! Already has a child named :\"HALL\"!");
    for (const char* refused : {"", "parent", "This"}) EXPECT_FALSE(room->setName(refused, false)) << refused;
    EXPECT_STREQ(room->getName(), "Room");
    EXPECT_EQ(level.hasChildNamed("room"), room);

    EXPECT_TRUE(room->setName("ROOM", false)); // only the letter case
    EXPECT_STREQ(room->getName(), "ROOM");
    EXPECT_TRUE(room->setName("Cellar", false));
    // Siblings are found by the new name only, so whatever the parent uses for the lookup has to
    // follow a rename.
    EXPECT_EQ(level.hasChildNamed("Room"), nullptr);
    // The path of the door was asked for before the rename. It has to be renewed for everything
    // below the renamed entity, not just for the entity itself.
    EXPECT_STREQ(door->getQualifiedName().c_str(), "::Cellar::Door");
}

TEST(EntityNames, TheNamelessAreNamedAfterTheirKind) {
    KV_KavroLevel level;
    EXPECT_STREQ(level.addNew(KV_TYPE_WAYPOINT, "")->getName(), "Waypoint_00");
    EXPECT_STREQ(level.addNew(KV_TYPE_WAYPOINT, "")->getName(), "Waypoint_01");
    // "Portal_" has seven characters; the number behind it is left open here.
    EXPECT_EQ(level.addNew(KV_TYPE_PORTAL, "")->getName().Left(7), "Portal_");
}

TEST(EntityNames, AreFoundInMessages) {
    KV_KavroLevel level;
    auto* room = addChild(level, "Room");
    auto* guard = addChild(*room, "guard-1");
    addChild(*guard, "Hat");
    // The name is what stands before "->" or the first quoted argument of FSM_Send. It is given as
    // start and length within the message: for the FSM_Send case that is 11 and 15, without the
    // quotes. A call without an object has none, and neither has a line that starts with "#", even
    // though a name follows.
    const std::pair<const char*, const char*> cases[] = {
        {"Hat->Wear( );", "Hat"},
        {"FSM_Send( \"parent::Guard-1\", go );", "parent::Guard-1"},
        {" this->FSM_Switch(Open);", "this"},
        {"FSM_Switch(Open);", ""},
        {" # Hat->Wear( );", ""},
        {"", ""}};
    for (const auto& [message, name] : cases) {
        // Both start at 0, so a call that finds nothing and leaves them alone gives the empty text
        // expected for it.
        int start = 0, length = 0;
        EXPECT_EQ(level.getObjectReferenceFromMessageString(guard, message, start, length), *name != 0)
            << message;
        EXPECT_EQ(std::string(message).substr(start, length), name);
    }
}

TEST(EntityTree, NeverGrowsIntoItself) {
    KV_KavroLevel level;
    auto* outer = addChild(level, "Outer");
    auto* inner = addChild(*outer, "Inner");
    // Each of these four calls has to be ignored: an entity below its own child, below itself, a
    // null pointer, and a removal by an entity that is not the direct parent. The first would cut
    // a ring off the tree that no walk from the level could reach.
    inner->add(outer, true);
    inner->add(inner, true);
    inner->add(nullptr, true);
    level.remove(inner); // no child of the level
    EXPECT_THAT(namesBelow(level), ElementsAre("Outer", "Inner"));
    // isParent() asks for an ancestor at any distance: the level is two steps above `inner`.
    EXPECT_TRUE(inner->isParent(&level));
    EXPECT_FALSE(level.isParent(inner));
}

TEST(EntityTree, IsWalkedParentsFirst) {
    KV_KavroLevel level;
    EXPECT_TRUE(level.createIterator().end());
    auto* a = addChild(level, "A");
    addChild(*addChild(*a, "A1"), "A1a");
    addChild(*a, "A2");
    addChild(level, "B");
    EXPECT_THAT(namesBelow(level), ElementsAre("A", "A1", "A1a", "A2", "B"));
    EXPECT_THAT(namesBelow(*a), ElementsAre("A1", "A1a", "A2"));

    auto walk = level.createIterator();
    // The walk starts at A, so two steps lead past A1 to A1a. The copy has to stay there while the
    // original goes on, which means that iterators share no position.
    ++ ++walk;
    auto copy = walk;
    ++walk;
    EXPECT_STREQ((*copy)->getName(), "A1a");
    while (!walk.end()) ++walk;
    // A step beyond the end is allowed and stays at the end.
    EXPECT_TRUE((++walk).end());

    // A hundred entities, each below the one before, added to A1, A1a and A2 make 103. The walk
    // has to find its way back from any such depth.
    KV_LevelEntity* deepest = a;
    for (int i = 0; i < 100; ++i) deepest = addChild(*deepest, "Down");
    EXPECT_EQ(namesBelow(*a).size(), 103u);
}

TEST(EntityTree, AVisitorSeesTheKindsItAsksFor) {
    // The visitor takes waypoints and, through KV_EntityACVisitor, plain entities. The second is
    // no fallback: the FSM entity "F", whose own kind the visitor does not take, is passed over,
    // so `others` stays 0.
    struct Visitor : KV_AcyclicLevelVisitor, KV_WaypointACVisitor, KV_EntityACVisitor {
        void visit(KV_LevelEntityWaypoint&) override { ++waypoints; }
        void visit(KV_LevelEntity&) override { ++others; }
        int waypoints = 0, others = 0;
    } visitor;
    KV_KavroLevel level;
    level.addNew(KV_TYPE_WAYPOINT, "W");
    addChild(level, "F");
    level.visitTree([&](KV_LevelEntity* entity) { entity->acceptACVisitor(visitor); });
    EXPECT_EQ(visitor.waypoints, 1);
    EXPECT_EQ(visitor.others, 0);
}

TEST(EntityTree, CountsTheEnemiesOfEachGroup) {
    KV_Document document;
    KV_KavroLevel level;
    level.setDocument(&document);
    auto* enemy = new KV_LevelEntityEnemy();
    enemy->setDocument(&document);
    enemy->setGroup("Guards");
    auto& groups = document.accessAICharacterGroups();
    // Asked with count(), because operator[] would create the entry whose absence is checked.
    EXPECT_EQ(groups.count("Guards"), 0u); // it stands in no level yet
    level.add(enemy, false);
    // Found as "guards" though it was set as "Guards": the map ignores letter case.
    EXPECT_EQ(groups["guards"], 1);
    enemy->setGroup("Rebels");
    EXPECT_EQ(groups["Guards"], 0);
    EXPECT_EQ(groups["Rebels"], 1);
    // The enemy is still in the group that disappears. When it leaves afterwards, the count must
    // not bring the entry back, least of all with -1.
    groups.erase("Rebels"); // as the editor deletes a group
    enemy->setGroup("");
    EXPECT_EQ(groups.count("Rebels"), 0u);
    EXPECT_EQ(groups[""], 1);
    enemy->setGroup("Guards");
    level.remove(enemy);
    EXPECT_EQ(groups["Guards"], 0);
    {
        // Any parent with the document makes the enemy count, not just a level. The trigger owns
        // the enemy from here on, so the end of the block destroys both, and the count has to fall
        // without a call of remove().
        KV_LevelEntityTrigger parent;
        parent.setDocument(&document);
        parent.add(enemy, false);
        EXPECT_EQ(groups["Guards"], 1);
    }
    EXPECT_EQ(groups["Guards"], 0);
}

TEST(EntityPlacement, AChildKeepsItsWorldPlaceUnderANewParent) {
    KV_KavroLevel level;
    auto* from = addChild(level, "From");
    auto* to = addChild(level, "To");
    from->setRotation(turn({0, 1, 0}, 90));
    from->setPosition({10, 0, 0});
    to->setRotation(turn({1, 2, 3}, 40));
    to->setPosition({-3, 5, 1});
    auto* mesh = new KV_LevelEntityTriMesh();
    // With false the entity keeps its place relative to the parent; with true, as in the move
    // below, it keeps its place in the world.
    from->add(mesh, false);
    mesh->setRotation(turn({0, 0, 1}, 30));
    mesh->setPosition({1, 2, 3});
    mesh->makeDynamic(false);
    auto* marker = addChild(*mesh, "Marker");
    marker->setPosition({0, 0, 4});
    // A point away from the origin is followed, not just the position, so that a wrong rotation
    // shows as well. The marker stands for everything that moves along below the mesh.
    const Vector before = mesh->worldTransform({1, 1, 1}), markerBefore = marker->getWorldPosition();

    to->add(mesh, true);
    expectNear(mesh->worldTransform({1, 1, 1}), before);
    expectNear(marker->getWorldPosition(), markerBefore);
    // The dynamic mesh has a keyframe with a matrix in the space of its parent. A new parent
    // changes that space, so the keyframe has to be recalculated together with the mesh.
    const auto& keyframe = mesh->accessKeyframes()->begin()->second->getMatrix();
    expectNear(Vector(1, 1, 1) * keyframe, mesh->inParentSpace({1, 1, 1}));

    // Without a parent before there is no world place to keep: the entity stands in its parent's space.
    auto* fresh = new KV_LevelEntityWaypoint();
    to->add(fresh, true);
    expectNear(fresh->getWorldPosition(), to->getWorldPosition());
}

TEST(EntityPlacement, NewEntitiesStandWhereTheirParentDoes) {
    KV_Document document;
    document.createKavroLevelEntities();
    auto* parent = document.accessLevel()->addNew<KV_LevelEntityTrigger>(KV_TYPE_TRIGGER, "Lever");
    parent->setPosition({1, 2, 3});
    KV_LevelEntity* child = parent->addNew(KV_TYPE_WAYPOINT, "Handle");
    EXPECT_EQ(child->getWorldPosition(), Vector(1, 2, 3));
    EXPECT_EQ(child->getQualifiedName(), "::Lever::Handle");
    EXPECT_EQ(child->getDocument(), &document);
    // addNew() returns null for such a number and leaves the children as they are, so callers with
    // a type number from outside have to check the result.
    EXPECT_EQ(parent->addNew(101, "Nothing"), nullptr); // no kind has this number
    EXPECT_EQ(parent->getChildren().size(), 1u);
}

TEST(EntityPlacement, ChangingSpaceLeavesTheChildrenWhereTheyAre) {
    KV_KavroLevel level;
    auto* parent = addChild(level, "Parent");
    parent->setRotation(turn({0, 1, 0}, 25));
    auto* child = addChild(*parent, "Child");
    child->setPosition({1, 2, 3});
    const Vector before = child->worldTransform({0, 1, 0});
    // The parent gets a new rotation and position while the child has to keep its world place, so
    // the child's place relative to the parent is recalculated. setPosition() on the parent would
    // carry the child along instead.
    parent->changeSpaceExplicit({turn({1, 1, 0}, 70), {5, 5, 5}});
    parent->handleOwnHierarchy();
    expectNear(parent->getWorldPosition(), {5, 5, 5});
    expectNear(child->worldTransform({0, 1, 0}), before);
}

TEST(EntityProperties, TheGameNeedsEverythingButWhatSaysOtherwise) {
    KV_KavroLevel level;
    auto* mesh = level.addNew(KV_TYPE_TRI_MESH, "Mesh");
    auto* inner = mesh->addNew(KV_TYPE_TRI_MESH, "Inner");
    mesh->accessGeneralProperties()->gameplayCritical = inner->accessGeneralProperties()->gameplayCritical =
        false;
    EXPECT_FALSE(level.addNew(KV_TYPE_MESH, "Wall")->getGeneralProperties().gameplayCritical);
    EXPECT_TRUE(inner->isGameplayCritical()); // outside a room the walk ends at the level
    level.remove(mesh);
    EXPECT_FALSE(inner->isGameplayCritical());
    // A trigger is critical by default, and what is critical below makes everything above it
    // critical: the trigger counts for `inner` and through it for `mesh`.
    inner->addNew(KV_TYPE_TRIGGER, "Trigger");
    EXPECT_TRUE(mesh->isGameplayCritical());
    inner->accessGeneralProperties()->excludedFromGame = true;
    // Exclusion works the other way, from the top down: the trigger below `inner` is excluded, the
    // mesh above is not.
    EXPECT_FALSE(mesh->isInExcludedFromGameSubtree());
    EXPECT_TRUE(inner->getChildren().front()->isInExcludedFromGameSubtree());
    // Out of the level since remove(), the mesh has no owner but the test. Its children go with
    // it.
    delete mesh;
}
