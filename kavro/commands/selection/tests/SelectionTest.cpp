/*
 * Tests the commands that hide, select, group, lift and remove, on a small tree that the fixture
 * builds anew for each test. Commands are run through run(), which asks canExecute() first, and
 * then the tree, the selection or the list of hidden names is looked at. Where a command changes
 * the tree, undo has to bring back the state kept before it. Several tests go through a chain of
 * commands in which each result is the start of the next, so their order matters.
 */
#include "kavro/commands/selection/DeleteCommand.h"
#include "kavro/commands/selection/GroupCommands.h"
#include "kavro/commands/selection/HideCommands.h"
#include "kavro/commands/selection/RemoveCommands.h"
#include "kavro/commands/selection/SelectCommands.h"
#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/tests/Level.h"
#include "scenedoc/entities/LevelEntityDynPointlight.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class SelectionTest : public LevelTest {
protected:
    template <class Command> KV_CommandResult run(KV_CommandParams params = {}) {
        // One object for each command type, kept for the whole run of the program: whatever a
        // command stores in itself carries over into later calls and tests.
        static Command command;
        return command.canExecute() ? command.execute(&params) : KV_NOT_EXECUTED;
    }
    // Names come in the order of the walk through the tree, which ElementsAre relies on. An entity
    // counts by its own flag, not by that of its parent.
    std::vector<std::string> hidden() {
        std::vector<std::string> names;
        document.accessLevel()->visitTree([&](const KV_LevelEntity* entity) {
            if (!entity->isVisible()) names.emplace_back(entity->getName());
        });
        return names;
    }

    // The tree is A > B > C, with D beside A. Members are initialized in the order of declaration,
    // so each parent must be declared before its children.
    KV_LevelEntityFSM* const a = add<KV_LevelEntityFSM>(document.accessLevel(), "A", {1, 2, 3});
    KV_LevelEntityFSM* const b = add<KV_LevelEntityFSM>(a, "B", {2, 3, 4});
    KV_LevelEntityWaypoint* const c = add<KV_LevelEntityWaypoint>(b, "C", {5, 6, 7});
    KV_LevelEntityWaypoint* const d = add<KV_LevelEntityWaypoint>(document.accessLevel(), "D");
};

TEST_F(SelectionTest, HidesAndShows) {
    // A is hidden already, so the command below has only B to change and still counts as done.
    a->setVisible(false);
    select({a, b});
    EXPECT_EQ(run<KV_HideCommand>(), KV_DONE);
    EXPECT_THAT(hidden(), ElementsAre("A", "B"));
    EXPECT_EQ(run<KV_HideCommand>(), KV_NOT_EXECUTED); // there is nothing left to hide
    EXPECT_EQ(run<KV_HideChildrenCommand>(), KV_DONE);
    EXPECT_THAT(hidden(), ElementsAre("A", "B", "C"));
    // Takes back the last hiding, that of C; A and B stay hidden.
    undo();
    EXPECT_EQ(run<KV_UnhideLastCommand>(), KV_NOT_EXECUTED); // undo has shown them

    // Together these two leave the selected A and B visible and the rest hidden.
    EXPECT_EQ(run<KV_InverseHideCommand>(), KV_DONE);
    EXPECT_EQ(run<KV_UnhideCommand>(), KV_DONE);
    EXPECT_THAT(hidden(), ElementsAre("World_Group", "C", "D"));
    // Refers to the last hiding, not to the unhiding that came after it: what the inverse hiding
    // took away comes back.
    EXPECT_EQ(run<KV_UnhideLastCommand>(), KV_DONE);
    EXPECT_THAT(hidden(), IsEmpty());
    EXPECT_EQ(run<KV_UnhideLastCommand>(), KV_NOT_EXECUTED);
    const int steps = document.getUndoStack()->getStepCount();
    // Reports KV_DONE even with nothing to show, unlike the command above, but adds no step.
    EXPECT_EQ(run<KV_UnhideAllCommand>(), KV_DONE);
    EXPECT_EQ(document.getUndoStack()->getStepCount(), steps); // it had nothing to do
}

TEST_F(SelectionTest, WhatWasDeletedMeanwhileIsNotShown) {
    select({c, d});
    run<KV_HideCommand>();
    select({c});
    EXPECT_EQ(run<KV_DeleteCommand>(), KV_DOCUMENT_CHANGED);
    // C is out of the level, held by the record of its deletion, so only D is there to be shown.
    run<KV_UnhideLastCommand>();
    EXPECT_THAT(hidden(), IsEmpty());
    // Hiding, deletion and unhiding are on the stack; ten more records make it drop its oldest
    // ones.
    for (int i = 0; i < 10; ++i) document.getUndoStack()->push(createCreateEntityUndo());
    // Now the deletion is forgotten.
    while (!document.getUndoStack()->isEmpty()) undo();
    // The unhiding was still there to be undone, which hides D again. The hiding itself is older
    // than the deletion and was dropped with it, so nothing shows D afterwards.
    EXPECT_THAT(hidden(), ElementsAre("D"));
}

TEST_F(SelectionTest, ContentOfAPrefabStaysAsThePrefabIs) {
    auto* const prefab = add<KV_LevelEntityPrefab>(d->getParent(), "Prefab");
    add<KV_LevelEntityWaypoint>(prefab->createPrefabContent(), "Part");
    select({prefab});
    run<KV_HideChildrenCommand>();
    // Only the part is hidden. The node "prefab", which holds the content, is passed over, as it
    // follows the prefab itself.
    EXPECT_THAT(hidden(), ElementsAre("Part"));
    run<KV_HideCommand>();
    run<KV_UnhideChildrenCommand>();
    // The part is shown again, but the content node stays hidden along with its prefab.
    EXPECT_THAT(hidden(), ElementsAre("Prefab", "prefab"));
}

TEST_F(SelectionTest, SelectsWhatIsVisible) {
    b->setVisible(false);
    select({d});
    EXPECT_EQ(run<KV_SelectAllCommand>(), KV_DONE);
    const KV_Selection& selection = *document.accessSelection();
    // These are A, C and D: C counts although its parent B is hidden, and the player is left out.
    EXPECT_EQ(selection.getCount(), 3);
    EXPECT_FALSE(selection.isInSelection(b));
    undo();
    // Undo brings back the selection from before the command, not an empty one.
    EXPECT_THAT(selection.getEntities(), ElementsAre(d));
    EXPECT_EQ(run<KV_ClearSelectionCommand>(), KV_DONE);
    EXPECT_EQ(run<KV_ClearSelectionCommand>(), KV_NOT_EXECUTED);
}

TEST_F(SelectionTest, GroupsBelowANewParent) {
    auto* const target = add<KV_LevelEntityFSM>(document.accessLevel(), "Target", {9, 9, 9});
    // The turn makes sure that world positions are converted for the new parent and not just
    // copied.
    target->setRotation(M_Matrix3d().makeRotation({1, 1, 0}, 1));
    add<KV_LevelEntityWaypoint>(target, "A"); // the name is taken there
    const LevelState before = level();
    KV_CommandParams params;
    params.parent = target;
    select({a, c}); // what lies between them stays
    EXPECT_EQ(run<KV_GroupSelectionCommand>(params), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(a->getParent(), target);
    // C hangs from its nearest selected ancestor and not directly from the target, while B, which
    // was between them, moves up to where A was.
    EXPECT_EQ(c->getParent(), a);
    EXPECT_EQ(b->getParent(), document.getLevel());
    EXPECT_NEAR((c->getWorldPosition() - Vector(5, 6, 7)).length(), 0, 1e-9);
    undo();
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_TRUE(document.getUndoStack()->isEmpty());

    params.parent = b; // below one of its own children: that one leaves it first
    select({a});
    run<KV_GroupSelectionCommand>(params);
    EXPECT_EQ(a->getParent(), b);
    undo();
    EXPECT_EQ(differences(level(), before), "");

    params.parent = a->getParent(); // which has it already
    // A move that changes nothing is done without a step, so the stack is still empty at the end.
    EXPECT_EQ(run<KV_GroupSelectionCommand>(params), KV_DONE);
    params.parent = d; // takes nothing
    EXPECT_EQ(run<KV_GroupSelectionCommand>(params), KV_DONE);
    EXPECT_TRUE(document.getUndoStack()->isEmpty());
}

TEST_F(SelectionTest, GroupsIntoRooms) {
    KV_GroupToRoomCommand all(true);
    // There is no room yet, so there is nothing to group into.
    EXPECT_EQ(all.execute(nullptr), KV_DONE);
    EXPECT_TRUE(document.getUndoStack()->isEmpty());

    KV_LevelEntityMesh* const left = addBox(document.accessLevel(), "Left", {0, 0, 0}, {4, 4, 4});
    KV_LevelEntityMesh* const right = addBox(document.accessLevel(), "Right", {4, 0, 0}, {8, 4, 4});
    // The exit is what makes the two boxes rooms. The crate has none, so it is put into a room
    // like other things.
    join(left, right);
    KV_LevelEntityMesh* const crate = addBox(document.accessLevel(), "Crate", {5, 1, 1}, {6, 2, 2});
    auto* const statue = add<KV_LevelEntityTriMesh>(document.accessLevel(), "Statue"); // beside its pivot
    // The pivot is left at its default place and the only vertex is at x = 5, within the right box
    // (4 to 8): the vertices decide.
    statue->accessVertices().emplace_back().m_position = {5, 1, 1};
    const LevelState before = level();
    EXPECT_EQ(all.execute(nullptr), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(a->getParent(), left);
    EXPECT_EQ(crate->getParent(), right);
    EXPECT_EQ(statue->getParent(), right);
    // The player is not grouped, wherever it stands.
    EXPECT_EQ(document.getDocument()->accessPlayer()->getParent(), document.getLevel());
    undo();
    EXPECT_EQ(differences(level(), before), "");

    // Lies on top of the left room, so y = 4 belongs to both. Chair and lamp are at that same
    // height, and what kind of thing each is decides between floor and ceiling.
    KV_LevelEntityMesh* const upper = addBox(document.accessLevel(), "Upper", {0, 4, 0}, {4, 8, 4});
    join(upper, right);
    auto* const chair = add<KV_LevelEntityWaypoint>(document.accessLevel(), "Chair", {1, 4, 1});
    auto* const lamp = add<KV_LevelEntityDynPointlight>(document.accessLevel(), "Lamp", {2, 4, 1});
    all.execute(nullptr);
    EXPECT_EQ(chair->getParent(), upper) << "its floor is the ceiling of the room below";
    EXPECT_EQ(lamp->getParent(), left) << "it hangs from that ceiling";
}

TEST_F(SelectionTest, LiftsAndRemoves) {
    const LevelState before = level();
    // Checks that the command made exactly one step, then undoes it and returns what still
    // differs, so that each case below starts from the same tree.
    const auto undone = [&] {
        EXPECT_EQ(document.getUndoStack()->getStepCount(), 1);
        undo();
        return differences(level(), before);
    };
    select({a, b}); // the upper one counts
    EXPECT_EQ(run<KV_LiftChildrenCommand>(), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(b->getParent(), document.getLevel());
    // B is lifted as a child of A. Although it is selected itself, its own child stays with it.
    EXPECT_EQ(c->getParent(), b);
    EXPECT_EQ(document.accessSelection()->getCount(), 2);
    EXPECT_EQ(undone(), "");

    select({c});
    // C has no children to lift.
    EXPECT_EQ(run<KV_LiftChildrenCommand>(), KV_NOT_EXECUTED);
    EXPECT_EQ(run<KV_LiftThisCommand>(), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(c->getParent(), a);
    EXPECT_EQ(undone(), "");
    select({a});
    // A is directly below the level and can't go higher.
    EXPECT_EQ(run<KV_LiftThisCommand>(), KV_NOT_EXECUTED);

    EXPECT_EQ(run<KV_RemoveChildrenCommand>(), KV_DOCUMENT_CHANGED);
    EXPECT_TRUE(a->getChildren().empty());
    EXPECT_EQ(undone(), "");
    select({b});
    EXPECT_EQ(run<KV_RemoveSaveChildrenCommand>(), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(c->getParent(), a);
    // B is detached but still alive in the undo record, which is why it can be asked here.
    EXPECT_EQ(b->getParent(), nullptr);
    EXPECT_EQ(document.accessSelection()->getCount(), 0);
    EXPECT_EQ(undone(), "");
    run<KV_RemoveSaveChildrenCommand>(); // the record frees it
}

} // namespace
