/*
 * Tests what a deletion takes along, what it leaves behind and whether undo restores all of it.
 * The pattern is the same in nearly every test: build a level, keep its state in a LevelState,
 * select, run the command, look at the result, undo and compare with the kept state. An empty
 * string from differences() means that nothing differs. The cases go from rooms and their exits
 * over children, prefabs and messages to a large level that checks the running time.
 */
#include "kavro/commands/selection/DeleteCommand.h"
#include "kavro/edits/tests/Level.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityJumppoint.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"

#include <chrono>

namespace {

class DeleteTest : public LevelTest {
protected:
    // Goes the way of a menu: a command that cannot execute counts as KV_NOT_EXECUTED, so a test
    // can't tell the two refusals apart.
    KV_CommandResult run() { return command.canExecute() ? command.execute(nullptr) : KV_NOT_EXECUTED; }
    // Asks for the level among the ancestors, at whatever depth, so it is false for an entity that
    // is detached but still alive in the undo record.
    bool isInLevel(const KV_LevelEntity* entity) { return entity->isParent(document.getLevel()); }

    KV_DeleteCommand command;
};

TEST_F(DeleteTest, RoomThatGoesLeavesAWall) {
    KV_Material* const paint = document.accessMaterials()->addCategory("Default")->add();
    KV_LevelEntityMesh* const left = addBox(document.accessLevel(), "Left", {0, 0, 0}, {4, 2, 2});
    KV_LevelEntityMesh* const right = addBox(document.accessLevel(), "Right", {4, 0, 0}, {8, 2, 2});
    join(left, right);
    add<KV_LevelEntityRadiosityLight>(right, "Lamp")->setRadiosityPolygon(&right->m_polygons[0]);
    add<KV_LevelEntityPolygonGroup>(right, "Floor")->addPolygon(&right->m_polygons[0]);
    // Taken after the exit, lamp and polygon group are in place, since undo has to restore their
    // links to the polygons of the room, too.
    const LevelState before = level();

    // The room with all that hangs on its walls, the room alone, and just the door.
    const auto roomWithAll = [&] { document.accessSelection()->addSubTrees(true, right); };
    const auto room = [&] { select({right}); };
    const auto door = [&] { select({left->hasChildNamed("ToRight")}); };
    // All passes work on the same pointers, so undo must bring back the very objects that were
    // deleted, not copies. The room comes a second time at the end to show that the earlier rounds
    // left nothing behind.
    for (const auto& choose : std::vector<std::function<void()>>{roomWithAll, room, door, room}) {
        document.accessSelection()->clear();
        choose();
        // Has to be asked before run(), which empties the selection. It is false only for the
        // door, the pass in which the right room stays.
        const bool roomGoes = document.accessSelection()->isInSelection(right);
        ASSERT_EQ(run(), KV_DOCUMENT_CHANGED);
        EXPECT_EQ(isInLevel(right), !roomGoes);
        EXPECT_EQ(document.accessSelection()->getCount(), 0);
        EXPECT_FALSE(left->isRoom());
        // The polygon that was the exit is a plain wall again and takes its material from the
        // "Default" category.
        EXPECT_EQ(left->m_polygons[3].getMaterial(), paint);
        EXPECT_TRUE(left->getChildren().empty());
        if (!roomGoes) {
            EXPECT_FALSE(right->m_polygons[2].isExitPolygon());
            // Lamp and Floor remain; the portal is the one child that went.
            EXPECT_EQ(right->getChildren().size(), 2u);
        }
        // One step, however many entities went. As undo() takes the step off again, the count is 1
        // in each pass and does not grow.
        ASSERT_EQ(document.getUndoStack()->getStepCount(), 1);
        undo();
        EXPECT_EQ(differences(level(), before), "");
        EXPECT_TRUE(left->isRoom());
        EXPECT_GT(document.accessSelection()->getCount(), 0);
    }
    // Undone or not, the record frees what it holds.
    run();
}

TEST_F(DeleteTest, ExitWithinOneMeshGoesWithBothPolygons) {
    KV_LevelEntityMesh* const room = addBox(document.accessLevel(), "Room", {0, 0, 0}, {4, 2, 2});
    // Both ends of the exit lie in the same mesh, so one deletion takes two polygons from the same
    // list: of the six sides of the box, four remain.
    join(room, room);
    const LevelState before = level();
    select({room->hasChildNamed("ToLeft")});
    ASSERT_EQ(run(), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(room->m_polygons.size(), 4u);
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

TEST_F(DeleteTest, ChildrenThatAreNotSelectedStay) {
    auto* const parent = add<KV_LevelEntityFSM>(document.accessLevel(), "Parent", {1, 2, 3});
    // With a turned and shifted parent, a child that merely kept its local position would land
    // elsewhere when it moves up to the level.
    parent->setRotation(M_Matrix3d().makeRotation({0, 1, 0}, 0.7f));
    auto* const child = add<KV_LevelEntityFSM>(parent, "Thing", {4, 5, 6});
    add<KV_LevelEntityWaypoint>(child, "Below", {7, 8, 9});
    add<KV_LevelEntityWaypoint>(document.accessLevel(), "Thing"); // has the name already
    const LevelState before = level();
    select({parent});
    ASSERT_EQ(run(), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(child->getParent(), document.getLevel());
    EXPECT_NEAR((child->getWorldPosition() - Vector(4, 5, 6)).length(), 0, 1e-6);
    // The level already has a "Thing", so the child that moves up gets another name, and undo must
    // give the old one back.
    EXPECT_STRNE(child->getName(), "Thing");
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

TEST_F(DeleteTest, PrefabGoesWhole) {
    for (const bool editable : {true, false}) {
        auto* const prefab = add<KV_LevelEntityPrefab>(document.accessLevel(), "Prefab");
        prefab->setEditable(editable);
        auto* const part = add<KV_LevelEntityWaypoint>(prefab->createPrefabContent(), "Part");
        const LevelState before = level();
        select({prefab});
        KV_LevelEntity* const content = prefab->accessPrefabContent();
        // Leaves the prefab alone in the selection, to show that its content node goes with it
        // without being selected.
        document.accessSelection()->remove(content);
        ASSERT_EQ(run(), KV_DOCUMENT_CHANGED);
        EXPECT_FALSE(isInLevel(content));
        // What stands in an open prefab is an entity like any other.
        EXPECT_EQ(isInLevel(part), editable);
        undo();
        EXPECT_EQ(differences(level(), before), "");
        // The second deletion is not undone, so the next pass starts without this prefab; its
        // state is taken anew in any case.
        select({prefab});
        run();
    }
}

TEST_F(DeleteTest, MessagesGoAfterAQuestion) {
    auto* const speaker = add<KV_LevelEntityFSM>(document.accessLevel(), "Speaker");
    auto* const waypoint = add<KV_LevelEntityWaypoint>(document.accessLevel(), "Waypoint");
    auto* const jump = add<KV_LevelEntityJumppoint>(document.accessLevel(), "Jump");
    tell(speaker, waypoint);
    tell(speaker, jump);
    const LevelState before = level();
    const auto count = [&] {
        int messages = 0;
        speaker->accessFSM()->forEachMessage([&](const E_FSM::Message&) { ++messages; });
        return messages;
    };

    // The answers are used up in this order: No for the waypoint, Yes for the waypoint, Yes for
    // the speaker.
    testkit::Messages answers{platform::Answer::No, platform::Answer::Yes, platform::Answer::Yes};
    select({waypoint});
    // After a No nothing may have happened: no change in the level, no step to undo, and the
    // waypoint still selected.
    EXPECT_EQ(run(), KV_NOT_EXECUTED);
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_TRUE(document.getUndoStack()->isEmpty());
    EXPECT_EQ(document.accessSelection()->getCount(), 1);

    EXPECT_EQ(run(), KV_DOCUMENT_CHANGED);
    // Of the two messages of the speaker, the one to the waypoint went and the one to the jump
    // point stays.
    EXPECT_EQ(count(), 1);
    undo();
    EXPECT_EQ(differences(level(), before), "");

    select({speaker}); // says something itself
    EXPECT_EQ(run(), KV_DOCUMENT_CHANGED);
    undo();
    EXPECT_EQ(answers.texts.size(), 3u);

    // No question is asked, so the number of texts stays 3, and both messages remain, even the one
    // to the deleted jump point.
    select({jump}); // nothing but a state machine, or a few kinds by their place, is spoken to
    EXPECT_EQ(run(), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(count(), 2);
    EXPECT_EQ(answers.texts.size(), 3u);
}

TEST_F(DeleteTest, ManyGoInOnePass) {
    KV_LevelEntity* parent = nullptr;
    // Makes 200 parents with 100 children each and selects every tenth child, 2000 in all, so ten
    // go from each parent.
    for (int i = 0; i < 20000; ++i) {
        if (i % 100 == 0) parent = add<KV_LevelEntityFSM>(document.accessLevel(), "Parent");
        auto* const child = add<KV_LevelEntityWaypoint>(parent, "Child");
        if (i % 10 == 0) document.accessSelection()->add(child);
    }
    const auto start = std::chrono::steady_clock::now();
    ASSERT_EQ(run(), KV_DOCUMENT_CHANGED);
    undo();
    // A walk through the level for each of them would take minutes.
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

} // namespace
