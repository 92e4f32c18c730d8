/*
 * Runs randomly chosen selection and transform commands on randomly built levels and checks that
 * undo leads back through the recorded states. makeLevel sets up the entities, runAny picks a
 * selection and a command, and the test keeps one snapshot for each step on the undo stack.
 * Snapshots and names must be pushed and popped together with the steps, or a state would be
 * compared with the wrong one.
 */
#include "kavro/commands/selection/DeleteCommand.h"
#include "kavro/commands/selection/GroupCommands.h"
#include "kavro/commands/selection/HideCommands.h"
#include "kavro/commands/selection/RemoveCommands.h"
#include "kavro/commands/selection/SelectCommands.h"
#include "kavro/commands/transform/SelectionCommands.h"
#include "kavro/edits/tests/Level.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"
#include "testkit/Random.h"

namespace {

// Whatever is done to whatever level, undo brings back what was there.
class RandomCommandsTest : public LevelTest, protected testkit::Random {
protected:
    // Steps of 0.1 from 0 to 15.9 along x and to 3.9 along y and z, which covers the row of four
    // rooms. upTo(n) stays below n, as its use as an index needs.
    Vector somewhere() { return Vector(upTo(160), upTo(40), upTo(40)) / 10; }
    // The list is collected anew on each call, because any command may have added or removed
    // entities.
    KV_LevelEntity* anyEntity() {
        std::vector<KV_LevelEntity*> all;
        document.accessLevel()->visitTree([&](KV_LevelEntity* entity) { all.push_back(entity); });
        return all[std::size_t(upTo(int(all.size())))];
    }

    void makeLevel() {
        clearLevel();
        KV_LevelEntityMesh* last = nullptr;
        for (int i = 0; i < 4; ++i) {
            // Room i reaches from 4i to 4i + 4 along x, so room 2 lies between 8 and 12. Each
            // shares a wall with the one before, where the two are joined.
            KV_LevelEntityMesh* const room =
                addBox(document.accessLevel(), "Room", Vector(4 * i, 0, 0), Vector(4 * i + 4, 4, 4));
            if (last) join(last, room);
            last = room;
            add<KV_LevelEntityRadiosityLight>(room, "Lamp")->setRadiosityPolygon(&room->m_polygons[upTo(2)]);
            auto* const group = add<KV_LevelEntityPolygonGroup>(room, "Group");
            // The same polygon may be drawn more than once.
            for (int polygon = 0; polygon < 3; ++polygon) group->addPolygon(&room->m_polygons[upTo(6)]);
        }
        // Parents are drawn from what is there already, things from earlier rounds included, so
        // the tree grows to varying depths.
        for (int i = 0; i < 30; ++i) {
            KV_LevelEntity* parent = anyEntity();
            // Whether a state machine may be added is the test for a parent in general. The level
            // takes whatever the chosen one refuses.
            if (!parent->onCanAdd(KV_TYPE_FSM)) parent = document.accessLevel();
            const Vector at = somewhere();
            switch (upTo(5)) {
            case 0:
                add<KV_LevelEntityWaypoint>(parent, "Thing", at);
                break;
            case 1:
                // Prefabs are asked about separately. Where they are refused, this round adds
                // nothing.
                if (parent->onCanAdd(KV_TYPE_PREFAB)) {
                    auto* const prefab = add<KV_LevelEntityPrefab>(parent, "Thing", at);
                    prefab->setEditable(upTo(2));
                    add<KV_LevelEntityWaypoint>(prefab->createPrefabContent(), "Thing", at);
                }
                break;
            case 2:
                addBox(parent, "Thing", at, at + Vector(1, 1, 1))
                    ->setRotation(M_Matrix3d().makeRotation(somewhere(), float(upTo(6))));
                break;
            case 3:
                addBox(parent, "Thing", at, at + Vector(1, 1, 1))->makeDynamic(false);
                break;
            default:
                tell(add<KV_LevelEntityFSM>(parent, "Thing", at), anyEntity());
            }
        }
    }

    void runAny() {
        // The commands are static and so keep their state from one call to the next, as a later
        // press may go on with the step of an earlier one.
        static KV_DeleteCommand deletion;
        static KV_GroupSelectionCommand group;
        static KV_GroupToRoomCommand toRooms(true);
        static KV_LiftChildrenCommand liftChildren;
        static KV_LiftThisCommand liftThis;
        static KV_RemoveChildrenCommand removeChildren;
        static KV_RemoveSaveChildrenCommand removeOne;
        static KV_HideCommand hide;
        static KV_HideChildrenCommand hideChildren;
        static KV_InverseHideCommand inverseHide;
        static KV_UnhideAllCommand unhide;
        static KV_SelectAllCommand selectAll;
        static KV_MirrorSelectionCommand mirror;
        static KV_MoveSelectionCommand moves[] = {KV_MoveSelectionCommand(0), KV_MoveSelectionCommand(3),
                                                  KV_MoveSelectionCommand(4)};
        // Grouping and the first move stand here twice and so come up more often.
        static const std::vector<KV_Command*> commands = {
            &deletion,       &group,     &group,    &toRooms,      &liftChildren, &liftThis,
            &removeChildren, &removeOne, &hide,     &hideChildren, &inverseHide,  &unhide,
            &selectAll,      &mirror,    &moves[0], &moves[0],     &moves[1],     &moves[2]};

        // In one of three cases the selection stays as the last command left it, which lets
        // commands build on each other.
        if (upTo(3)) {
            document.accessSelection()->clear();
            // One to five picks: a draw of 0 still runs the loop once.
            for (int i = upTo(5); i >= 0; --i) {
                if (upTo(2))
                    document.accessSelection()->add(anyEntity());
                else
                    document.accessSelection()->addSubTrees(true, anyEntity());
            }
            // The level may have come in with the picks. It is no object to be deleted or moved.
            document.accessSelection()->remove(document.accessLevel());
        }
        // A tilted grid changes the directions of moves and the plane of the mirror.
        if (upTo(10) == 0) document.getGrid()->rotateAroundX(upTo(90));
        KV_CommandParams params;
        params.parent = anyEntity();
        KV_Command* const command = commands[std::size_t(upTo(int(commands.size())))];
        // Noted before the command runs, so a failure names the right one even if nothing was
        // executed.
        last = command->getName();
        if (command->canExecute()) command->execute(&params);
    }

    std::string last;
};

TEST_F(RandomCommandsTest, UndoBringsEverythingBack) {
    const testkit::Messages yes;    // where a question has a default
    std::vector<LevelState> states; // before each step that can be undone
    std::vector<std::string> names;
    const int count = commands(2000);
    for (int i = 0; i < count; ++i) {
        // Each hundred commands get a new level. The snapshots belong to the old one and go with
        // it.
        if (i % 100 == 0) {
            states.clear();
            names.clear();
            makeLevel();
        }
        const LevelState before = level();
        // Comparing this with the newest step after the command tells whether a step was added.
        // One that was merged into the last step adds no snapshot, so the kept one still shows the
        // state before the first of them.
        const KV_UndoOperation* const newest = document.getUndoStack()->getLast();
        runAny();
        // A macro left open would swallow the steps of the commands that follow.
        ASSERT_EQ(document.getUndoStack()->getMacroDepth(), 0);
        // Whatever is selected must still hang in the level. A deleted entity left in the
        // selection would be met by the next command.
        for (const KV_LevelEntity* entity : document.accessSelection()->getEntities())
            ASSERT_TRUE(entity == document.getLevel() || entity->isParent(document.getLevel())) << last;
        if (document.getUndoStack()->getLast() != newest) {
            states.push_back(before);
            names.push_back(last);
        } else if (!dynamic_cast<const KV_UndoMacro*>(newest)) {
            // No new step means that nothing may have changed. Where a macro is newest this is not
            // asked, as a command may have gone on within it.
            ASSERT_EQ(differences(level(), before), "") << last << " left no step";
        }
        // Seven times out of eight the steps pile up. Otherwise one to ten are undone, fewer if
        // the stack runs empty.
        if (upTo(8)) continue;
        for (int undos = upTo(10); undos >= 0 && !document.getUndoStack()->isEmpty(); --undos) {
            undo();
            ASSERT_EQ(differences(level(), states.back()), "") << "command " << i << ", " << names.back();
            states.pop_back();
            names.pop_back();
        }
    }
}

} // namespace
