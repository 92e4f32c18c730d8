/*
 * Tries moving, turning and mirroring on a small level, mostly by calling the commands directly
 * and without a window. A mesh with two children shows what follows a transformation and what
 * stays: selected entities go along, an unselected child keeps its place in the world. Tests take
 * a snapshot, act, compare positions and then undo back to the snapshot. The grid gives the
 * directions, the step length and the mirror plane, and switches of the edit settings have to be
 * toggled back before a test ends.
 */
#include "kavro/commands/transform/ScaleCommand.h"
#include "kavro/commands/transform/SelectionCommands.h"
#include "kavro/edits/ObjectMoveUndo.h"
#include "kavro/edits/SelectionTransformer.h"
#include "kavro/edits/tests/Level.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"

#include <numbers>

namespace {

class TransformTest : public LevelTest {
protected:
    // Asks first and executes only if allowed. It passes no parameters, so a command that needs
    // the point under the mouse answers KV_NOT_EXECUTED.
    KV_CommandResult press(KV_Command& command) {
        return command.canExecute() ? command.execute(nullptr) : KV_NOT_EXECUTED;
    }
    // As a drag does: many small turns, each from the beginning.
    void turn(const Vector& pivot, double angle) {
        // The undo operation saves the poses before anything turns, and the transformer is
        // prepared from these saved ones. Axis and pivot have to be set before the first turn.
        KV_SelectionTransformer& transformer = KV_SelectionTransformer::instance();
        KV_ObjectMoveUndo* const undo = KV_ObjectMoveUndo::create(nullptr);
        transformer.prepare(undo->getSaved());
        KV_ObjectMoveUndo::push(undo);
        transformer.setAxis(rotationAxis(1));
        transformer.setPivot(pivot);
        transformer.selectChildren();
        for (int i = 0; i < 10; ++i) {
            // The angle adds up while each turn starts from the saved poses. For a quarter the
            // calls turn by 9, 18 and so on up to 90 degrees, not by their sum.
            transformer.addAngle(angle / 10);
            transformer.rotate();
        }
        // Ends what selectChildren began, so the test finds its own selection again.
        transformer.deselectChildren();
    }

    // The box has its pivot at its lower corner (1, 0, 0). One child lies in its middle, the other
    // far outside, so a child that is carried along by mistake shows at once.
    KV_LevelEntityMesh* const mesh = addBox(document.accessLevel(), "Mesh", {1, 0, 0}, {2, 1, 1});
    KV_LevelEntityFSM* const inside = add<KV_LevelEntityFSM>(mesh, "Inside", {1.5, 0.5, 0.5});
    KV_LevelEntityWaypoint* const staying = add<KV_LevelEntityWaypoint>(mesh, "Staying", {5, 5, 5});
};

TEST_F(TransformTest, KeysInARowAreOneStep) {
    document.getGrid()->setResolution(0.5);
    const LevelState before = level();
    KV_MoveSelectionCommand right(0), up(4);
    KV_RotateSelectionCommand turnCommand(1);
    // The child is selected together with its parent. It must move once, not a second time with
    // the parent.
    select({mesh, inside});
    for (int i = 0; i < 5; ++i) {
        EXPECT_EQ(press(right), KV_DOCUMENT_CHANGED);
        // The refused turn between the moves must not break up the row.
        EXPECT_EQ(press(turnCommand), KV_NOT_EXECUTED); // nothing lies under the mouse
    }
    // Five presses of 0.5 each make 2.5.
    const Vector way = document.getGrid()->basis[0] * 2.5;
    EXPECT_EQ(mesh->getWorldPosition(), Vector(1, 0, 0) + way);
    EXPECT_EQ(inside->getWorldPosition(), Vector(1.5, 0.5, 0.5) + way);
    EXPECT_EQ(staying->getWorldPosition(), Vector(5, 5, 5));
    ASSERT_EQ(document.getUndoStack()->getStepCount(), 1);
    undo();
    EXPECT_EQ(differences(level(), before), "");

    press(right); // neither after an undo nor with another selection does the last one go on
    select({inside});
    press(up);
    EXPECT_EQ(document.getUndoStack()->getStepCount(), 2);
    undo();
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

TEST_F(TransformTest, TurnsAboutAPivot) {
    const LevelState before = level();
    // Only the mesh is selected, and the pivot is its own position, so it turns on the spot.
    select({mesh});
    turn({1, 0, 0}, std::numbers::pi / 2);
    EXPECT_EQ(mesh->getWorldPosition(), Vector(1, 0, 0));
    // A determinant of 1 means a pure turn, neither mirrored nor stretched.
    EXPECT_NEAR(mesh->getWorldRotation().determinant(), 1, 1e-6);
    // After a quarter turn the x of the first axis is 0 instead of 1.
    EXPECT_GT(std::abs(mesh->getWorldRotation()[0].x - 1), 0.9);
    EXPECT_NEAR((staying->getWorldPosition() - Vector(5, 5, 5)).length(), 0, 1e-9);
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

TEST_F(TransformTest, KeyframesGoAlong) {
    mesh->makeDynamic(false);
    mesh->addKeyframe("Open");
    const LevelState before = level();
    select({mesh});
    // Direction 4 follows the third axis of the grid, as the expected place below shows, and
    // direction 0 the first.
    KV_MoveSelectionCommand up(4);
    press(up);
    const Vector moved = Vector(1, 0, 0) + document.getGrid()->basis[2] * document.getGrid()->getResolution();
    // Outside animation a move takes each keyframe along, or the mesh would jump back to the old
    // place when played.
    for (const auto& [name, keyframe] : *mesh->accessKeyframes())
        EXPECT_EQ(keyframe->getMatrix().translation, moved) << name;
    undo();
    EXPECT_EQ(differences(level(), before), "");

    press(up);
    KV_EditSettings::instance().toggleAnimate();
    press(up); // now of one keyframe alone: the other stays where the first press has brought it
    KV_EditSettings::instance().toggleAnimate();
    // Counts the keyframes that are still where the first press brought them. One is right: two
    // would mean that the second press did nothing, none that it moved both.
    int stayed = 0;
    for (const auto& [name, keyframe] : *mesh->accessKeyframes())
        stayed += keyframe->getMatrix().translation == moved;
    EXPECT_EQ(stayed, 1);
    // The press with animation on is a step of its own, so two undos are needed.
    undo();
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

// As a trapdoor, which would fall through the floor otherwise.
TEST_F(TransformTest, HalfATurnIsPlayedTheWayItWasTurned) {
    // Half a turn can be played either way round with the same end, so both directions are tried.
    for (const double quarter : {std::numbers::pi / 2, -std::numbers::pi / 2}) {
        auto* const door = addBox(document.accessLevel(), "Door", {1, 0, 0}, {2, 1, 1});
        door->makeDynamic(false);
        door->addKeyframe("Open");
        select({door});
        // Taken before animation is switched on: the turns that follow change the open keyframe,
        // and this remains the start.
        const M_Matrix4x3d closed(door->getRotation(), door->getPosition());
        KV_EditSettings::instance().toggleAnimate();
        turn(door->getPosition(), quarter);
        // The pose after the first quarter is the middle of the whole way, so it tells which way
        // round was meant.
        const Vector onTheWay = door->getRotation()[0];
        turn(door->getPosition(), quarter);
        KV_EditSettings::instance().toggleAnimate();
        const M_Matrix4x3d open = door->accessKeyframes()->begin()->second->getMatrix();
        // Putting the poses into a room rounds them, and near half a turn a tiny difference could
        // tip the choice of the way. Many rooms are tried for that reason.
        for (int turned = 0; turned < 360; ++turned) { // the room, which the game takes into account
            const M_Matrix4x3d room(
                M_Matrix3d().makeRotation(Vector(1, 2, 3).normalize(), static_cast<float>(turned)),
                {50, 0, 7});
            const M_Movement way{M_Matrix4x3(closed * room), M_Matrix4x3(open * room)};
            // Halfway through the movement the first axis has to be the one noted above, carried
            // into the room. Played the wrong way it would point in the opposite direction.
            EXPECT_NEAR((Vector(way.at(0, 0.5f).rotation[0]) - onTheWay * room.rotation).length(), 0, 1e-3)
                << quarter << " in a room turned by " << turned;
        }
    }
}

TEST_F(TransformTest, PivotMovesAlone) {
    const LevelState before = level();
    KV_EditSettings::instance().toggleEditPivotOnly();
    select({mesh});
    KV_MoveSelectionCommand right(0);
    // Two presses in a row merge into one step here as well.
    press(right);
    press(right);
    turn({0, 3, 0}, 1);
    KV_EditSettings::instance().toggleEditPivotOnly();
    const LevelState now = level();
    EXPECT_GT((mesh->getWorldPosition() - Vector(1, 0, 0)).length(), 1);
    // The pivot has moved away, but the child and the corner of the mesh stay where they were in
    // the world.
    EXPECT_NEAR(now.at("::Mesh::Inside").numbers[0], 1.5, 1e-6);
    EXPECT_NEAR((mesh->m_vertices[0].m_world - Vector(1, 0, 0)).length(), 0, 1e-9);
    press(right); // the switch is off: that is another operation
    // One step for the two presses, one for the turn, one for the last press.
    EXPECT_EQ(document.getUndoStack()->getStepCount(), 3);
    for (int i = 0; i < 3; ++i) undo();
    EXPECT_EQ(differences(level(), before), "");
}

TEST_F(TransformTest, RoomsHoldOnToTheirNeighbours) {
    KV_LevelEntityMesh* const next = addBox(document.accessLevel(), "Next", {2, 0, 0}, {4, 1, 1});
    // The boxes touch at x = 2 and are joined there. Moving one alone would tear the portal apart,
    // moving both keeps it.
    join(mesh, next);
    KV_MoveSelectionCommand right(0);
    select({mesh});
    EXPECT_FALSE(right.canExecute());
    select({mesh, next});
    EXPECT_TRUE(right.canExecute());
}

TEST_F(TransformTest, MirrorsAtTheGrid) {
    *static_cast<M_PlanarSpace3d*>(document.getGrid()) = {{{0, 0, 1}, {0, 1, 0}, {1, 0, 0}}, {4, 0, 0}};
    // A group refers to polygons of the mesh, so the snapshot after undo also tells whether it
    // still holds the right one.
    add<KV_LevelEntityPolygonGroup>(mesh, "Wall")->addPolygon(&mesh->m_polygons[2]);
    // Three by two by two cells, numbered in the order in which they are stored, so a cell can be
    // followed by its intensity.
    std::vector<KV_VolumeLighting::LightingData> cells(12);
    for (int i = 0; i < 12; ++i) cells[i].intensity = float(i);
    cells[0].direction[0] = 0; // as far to this side as can be told; to the other that is a little less
    mesh->replaceVolumeLighting(std::make_unique<KV_VolumeLighting>());
    mesh->accessVolumeLighting()->addGrid({1, 0, 0}, {2, 1, 1}, 3, 2, 2, cells);
    // Reads the grid anew on each call and returns a copy, so it shows the state at that moment.
    const auto light = [&] { return mesh->getVolumeLighting()->getGrids()[0]; };
    const LevelState before = level();
    select({mesh, inside});
    KV_MirrorSelectionCommand mirror;
    EXPECT_EQ(press(mirror), KV_DOCUMENT_CHANGED);
    // The mirror plane is x = 4, so x becomes 8 - x: 1.5 goes to 6.5, and the box from 1 to 2
    // comes to lie between 6 and 7.
    EXPECT_NEAR((inside->getWorldPosition() - Vector(6.5, 0.5, 0.5)).length(), 0, 1e-6);
    EXPECT_NEAR((staying->getWorldPosition() - Vector(5, 5, 5)).length(), 0, 1e-6);
    EXPECT_NEAR((mesh->getBBoxMin() - Vector(6, 0, 0)).length(), 0, 1e-6);
    EXPECT_EQ(light().min, M_Vector3(6, 0, 0));
    EXPECT_EQ(light().max, M_Vector3(7, 1, 1));
    // Each row of three cells is reversed along x. Cell 0 now holds what was in cell 2, while cell
    // 10 is the middle of its row and keeps its own value.
    EXPECT_EQ(float(light().cells[0].intensity), 2);
    EXPECT_EQ(float(light().cells[10].intensity), 10);
    undo();
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_EQ(light().min, M_Vector3(1, 0, 0));
    EXPECT_EQ(float(light().cells[0].intensity), 0);
    // Mirroring back would not give 0 again, as its image cannot be stored exactly. Undo has to
    // restore the saved data.
    EXPECT_EQ(light().cells[0].direction[0], 0);
}

TEST_F(TransformTest, MirroredMarkersLookWhereTheirImagesLook) {
    *static_cast<M_PlanarSpace3d*>(document.getGrid()) = {{{0, 0, 1}, {0, 1, 0}, {1, 0, 0}}, {4, 0, 0}};
    // A marker below a marker, each turned by its own amount, so the rotation of the parent enters
    // into that of the child.
    auto* const below = add<KV_LevelEntityWaypoint>(inside, "Below", {1.75, 0.5, 0.75});
    const auto looks = [](const KV_LevelEntity* marker) { return marker->getWorldRotation()[2]; };
    inside->setRotation(M_Matrix3d().makeRotation({0, 1, 0}, 0.5));
    below->setRotation(M_Matrix3d().makeRotation({0, 1, 0}, 0.25));
    const LevelState before = level();
    // The same entities are selected parent first and child first. The order may not matter,
    // though mirroring a parent moves what hangs below it.
    for (const bool fromAbove : {false, true}) {
        // Read before the mirror, as the expected images are made from these.
        const Vector old[] = {looks(inside), looks(below), below->getWorldPosition()};
        fromAbove ? select({mesh, inside, below}) : select({below, inside, mesh});
        KV_MirrorSelectionCommand mirror;
        press(mirror);
        // Turns a direction over at the plane. A position needs 8 added as well, because the plane
        // lies at x = 4.
        const auto image = [](const Vector& v) { return Vector(-v.x, v.y, v.z); };
        EXPECT_NEAR((looks(inside) - image(old[0])).length(), 0, 1e-6);
        EXPECT_NEAR((looks(below) - image(old[1])).length(), 0, 1e-6);
        EXPECT_NEAR((below->getWorldPosition() - image(old[2]) - Vector(8, 0, 0)).length(), 0, 1e-6);
        // A marker cannot be turned inside out like a mesh, so it gets a proper rotation that
        // looks the mirrored way and still stands upright.
        EXPECT_NEAR(inside->getWorldRotation()[1].y, 1, 1e-6);
        undo();
        EXPECT_EQ(differences(level(), before), "");
    }
}

} // namespace
