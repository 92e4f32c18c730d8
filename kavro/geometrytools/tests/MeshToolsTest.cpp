/*
 * Exercises the mesh tools that delete, repair, join, separate and split, plus the joining of exit
 * halves, on small levels built from boxes. A test sets up its level, takes a LevelState snapshot,
 * runs a tool and checks the meshes, children and messages that result. After a successful edit
 * the snapshot is compared again once the edit is undone; after a refused one the level must equal
 * it at once and the undo stack must be empty. Snapshots therefore have to be taken after all
 * setup and before the tool runs. Pointers to meshes are used across edits and undos, so the tests
 * also rely on undo bringing back the same objects.
 */
#include "kavro/framework/TextDialogs.h"
#include "kavro/geometrytools/BooleanOperation.h"
#include "kavro/geometrytools/MeshCommands.h"
#include "kavro/geometrytools/MeshJoin.h"
#include "kavro/geometrytools/MeshSeparation.h"
#include "kavro/geometrytools/PolygonDeletion.h"
#include "kavro/geometrytools/PolygonPlane.h"
#include "kavro/geometrytools/SplitObjectCommand.h"
#include "kavro/geometrytools/tests/Exits.h"
#include "kavro/geometrytools/tests/Soundness.h"
#include "kavro/rendering/Grid.h"
#include "platform/windows/tests/Modal.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"

namespace {

// Shared fixture: the constructor fetches the root of the test document, and the tests hang their
// meshes and entities below it.
class MeshToolsTest : public ExitTest {
protected:
    MeshToolsTest() { root = document.accessLevel(); }

    KV_LevelEntity* find(const char* path) {
        // Paths run from the root through the parents, as in "::Box::Lamp", so a lookup also
        // proves whose child an entity is. A null result means that nothing has that path, which
        // tests use to show that a mesh is gone.
        return const_cast<KV_LevelEntity*>(root->mapNameToObject(path));
    }
    // Everything is one step, which undo takes back.
    void expectUndo(const LevelState& before) {
        // Faults are looked for both in the edited level and after the undo. The stack must hold
        // exactly one step, so a test that ran several tools has to undo the later ones first. A
        // failing ASSERT_EQ leaves only this helper: the undo is skipped, but the calling test
        // goes on.
        EXPECT_EQ(faultsOf(document), "");
        ASSERT_EQ(document.getUndoStack()->getStepCount(), 1);
        undo();
        EXPECT_EQ(differences(level(), before), "");
        EXPECT_EQ(faultsOf(document), "");
    }

    KV_LevelEntity* root;
    KV_FixCommand label;
};

TEST_F(MeshToolsTest, AnEmptyMeshGoesAndItsContentsStay) {
    KV_LevelEntityMesh* const box = addBox(root, "Box", {1, 0, 0}, {2, 1, 1});
    // The lamp is tied to polygon 2, the one that the first deletion spares, so it must survive
    // that step.
    add<KV_LevelEntityRadiosityLight>(box, "Lamp")->setRadiosityPolygon(&box->m_polygons[2]);
    add<KV_LevelEntityWaypoint>(box, "Thing", {3, 0, 0});
    const LevelState before = level();
    std::unordered_set<const KV_Polygon*> polygons;
    for (const KV_Polygon& polygon : box->m_polygons)
        if (&polygon != &box->m_polygons[2]) polygons.insert(&polygon);
    deletePolygons(*box, polygons, &label);
    EXPECT_EQ(box->m_polygons.size(), 1);
    // The one remaining quad needs four vertices; those used only by the five deleted polygons
    // have to go as well.
    EXPECT_EQ(box->m_vertices.size(), 4u) << "or it would reach into rooms where nothing of it is";
    EXPECT_TRUE(find("::Box::Lamp"));
    const LevelState oneLeft = level();
    // Deleting the last polygon removes the mesh itself. Its child moves up to the root and must
    // keep its world position of (3, 0, 0).
    deletePolygons(*box, {&box->m_polygons.front()}, &label);
    EXPECT_FALSE(find("::Box"));
    ASSERT_TRUE(find("::Thing"));
    EXPECT_EQ(find("::Thing")->getWorldPosition(), Vector(3, 0, 0));
    // Takes back the second deletion alone, which leaves the single step that expectUndo asks for.
    undo();
    EXPECT_EQ(differences(level(), oneLeft), "");
    expectUndo(before);
}

TEST_F(MeshToolsTest, ARepairTakesLightsWithTheirPolygons) {
    KV_addTextDialogs();
    // At a thickness of 0.0001 the four side faces are nearly without area while top and bottom
    // stay 1 by 1, so the repair is expected to leave 2 of the 6 polygons.
    KV_LevelEntityMesh* const plate = addBox(root, "Plate", {0, 0, 0}, {1, 0.0001, 1});
    // One lamp per polygon, so the number of children left afterwards shows whether the lamps of
    // the removed polygons went with them: 6 before, 2 after.
    for (KV_Polygon& polygon : plate->m_polygons)
        add<KV_LevelEntityRadiosityLight>(plate, "Lamp")->setRadiosityPolygon(&polygon);
    auto* const prefab = add<KV_LevelEntityPrefab>(root, "Closed");
    prefab->setEditable(false);
    // The same thin box inside a prefab that isn't editable. It is selected too, so its 6 polygons
    // show that the repair passes over it despite the selection.
    auto* const same = addBox(prefab->createPrefabContent(), "Plate", {0, 0, 0}, {1, 0.0001, 1});
    select({plate, same});
    const LevelState before = level();
    // Has to be set up before execute, because the dialog is opened during that call and waits
    // there for the Return key.
    gui::whenModal([](QWidget& dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
    EXPECT_EQ(label.execute(nullptr), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(plate->m_polygons.size(), 2);
    EXPECT_EQ(same->m_polygons.size(), 6) << "closed prefabs stay as they are";
    EXPECT_EQ(plate->getChildren().size(), 2u);
    expectUndo(before);
}

TEST_F(MeshToolsTest, TellsWhyMeshesCannotBeJoined) {
    KV_LevelEntityMesh *const room = addBox(root, "Room", {0, 0, 0}, {4, 4, 4}), *const next = addBox(
                                                                                     root, "Next", {4, 0, 0},
                                                                                     {8, 4, 4});
    join(room, next);
    KV_LevelEntityMesh* const box = addBox(room, "Box", {1, 0, 0}, {2, 1, 1});
    KV_LevelEntityMesh* const lid = addBox(box, "Lid", {1, 1, 0}, {2, 2, 1});
    KV_LevelEntityMesh* const door = addBox(room, "Door", {3, 0, 0}, {4, 1, 1});
    KV_LevelEntityMesh* const trap = addBox(room, "Trap", {3, 2, 0}, {4, 3, 1});
    door->makeDynamic(false);
    trap->m_pTriggerProperties = std::make_unique<KV_TriggerProperties>();
    const LevelState before = level();
    // The order of the two meshes matters in each case. Box holds Lid, so it can't be joined as
    // the first of the two, and for Trap and Door the question names what the second mesh would
    // lose.
    const struct {
        KV_LevelEntityMesh *first, *second;
        const char* text;
    } cases[] = {{box, room, "Join: Cannot join rooms!"},
                 {box, lid, "Join: First mesh cannot be the second's parent!"},
                 {trap, door,
                  "Join: Both objects are of type dynamic or trigger.\n"
                  "The FSM and animations in the second mesh will be lost! Continue?"},
                 {door, trap,
                  "Join: Both objects are of type dynamic or trigger.\n"
                  "The trigger properties of the second mesh will be lost! Continue?"}};
    for (const auto& [first, second, text] : cases) {
        // Made anew for each case so that texts holds just the message of that one call. The
        // answer No turns the two questions into refusals, so all four cases must return false and
        // change nothing.
        const testkit::Messages messages{platform::Answer::No};
        EXPECT_FALSE(joinMeshes(first, second, &label));
        EXPECT_EQ(messages.texts, std::vector<std::string>{text});
        EXPECT_EQ(differences(level(), before), "");
        EXPECT_TRUE(document.getUndoStack()->isEmpty());
    }
}

TEST_F(MeshToolsTest, KeepsTheMeshThatDoesSomething) {
    KV_LevelEntityMesh* const outer = addBox(root, "Outer", {0, 0, 0}, {1, 1, 1});
    add<KV_LevelEntityRadiosityLight>(outer, "Lamp")->setRadiosityPolygon(&outer->m_polygons[1]);
    add<KV_LevelEntityPolygonGroup>(outer, "Group")->addPolygon(&outer->m_polygons[1]);
    add<KV_LevelEntityWaypoint>(outer, "Thing", {5, 0, 0});
    KV_LevelEntityMesh* const door = addBox(outer, "Door", {3, 0, 0}, {4, 1, 1});
    // The turn gives the door a coordinate system that differs from that of Outer, so polygons
    // taken over from there must be converted to stay where they are in the world.
    door->setRotation(M_Matrix3d().makeRotation({0, 1, 0}, 0.5f));
    door->makeDynamic(false);
    select({outer});
    const LevelState before = level();
    // World position of a corner of the lit polygon before the join. The lamp's polygon is
    // compared with it afterwards, which shows both that the lamp follows its polygon and that the
    // conversion is right.
    const Vector corner = outer->m_polygons[1].m_edges[0].getWorld(0);
    {
        const testkit::Messages messages;
        // The door is a child of the mesh that it absorbs. It has to move up to the root before
        // Outer disappears, and it takes over Outer's lamp, group and waypoint as well as its 6
        // polygons, giving 12.
        EXPECT_TRUE(joinMeshes(door, outer, &label));
        EXPECT_TRUE(messages.texts.empty());
        EXPECT_EQ(door->getParent(), root);
        EXPECT_TRUE(door->isDynamic() && door->selected());
        EXPECT_EQ(door->m_polygons.size(), 12);
        EXPECT_FALSE(find("::Outer"));
        for (const char* path : {"::Door::Lamp", "::Door::Group", "::Door::Thing"}) EXPECT_TRUE(find(path));
        const KV_Polygon* const lit =
            dynamic_cast<KV_LevelEntityRadiosityLight&>(*find("::Door::Lamp")).getRadiosityPolygon();
        EXPECT_NEAR((lit->m_edges[0].getWorld(0) - corner).length(), 0, 1e-9);
        expectUndo(before);
        EXPECT_TRUE(outer->selected());
    }
}

TEST_F(MeshToolsTest, SeparatesWhatDoesNotHangTogether) {
    for (const int kind : {0, 1, 2}) { // static, dynamic, trigger
        clearLevel();
        KV_LevelEntityMesh* const mesh = addBox(root, "Mesh", {1, 0, 0}, {2, 1, 1});
        // A single box hangs together, so there is nothing to separate: the call returns false and
        // adds no undo step.
        EXPECT_FALSE(separateMesh(&mesh->m_polygons.front(), &label));
        EXPECT_TRUE(document.getUndoStack()->isEmpty());
        // The new polygons follow the first six, so indices 0 to 5 belong to the first box and 6
        // to 11 to the second. The lamps on 1 and 7 and the group with 0 and 6 thus have a share
        // in both pieces.
        addRoom(*mesh, {1, 1, 1}, {2, 2, 2}); // they touch at a corner
        mesh->invalidateObject(true);
        add<KV_LevelEntityRadiosityLight>(mesh, "Lamp")->setRadiosityPolygon(&mesh->m_polygons[1]);
        add<KV_LevelEntityRadiosityLight>(mesh, "Lamp2")->setRadiosityPolygon(&mesh->m_polygons[7]);
        auto* const group = add<KV_LevelEntityPolygonGroup>(mesh, "Group");
        for (const int polygon : {0, 6}) group->addPolygon(&mesh->m_polygons[polygon]);
        // Lies outside both boxes, so neither piece can claim it by position. It goes to the root
        // if the mesh is static and otherwise stays with the mesh, whereas Inside, at the centre
        // of the first box, must end up in a piece.
        add<KV_LevelEntityWaypoint>(mesh, "Thing", {3, 0, 0});
        const KV_LevelEntity* const inside = add<KV_LevelEntityWaypoint>(mesh, "Inside", {1.5, 0.5, 0.5});
        if (kind == 1) mesh->makeDynamic(false);
        if (kind == 2) mesh->m_pTriggerProperties = std::make_unique<KV_TriggerProperties>();
        const LevelState before = level();
        ASSERT_TRUE(separateMesh(&mesh->m_polygons.back(), &label));

        std::vector<KV_LevelEntityMesh*> pieces;
        for (KV_LevelEntity* child : root->getChildren())
            if (auto* const piece = dynamic_cast<KV_LevelEntityMesh*>(child)) pieces.push_back(piece);
        ASSERT_EQ(pieces.size(), 2u);
        // A static mesh is replaced by two new ones and leaves the root. A dynamic or trigger mesh
        // stays as one of the pieces and alone keeps that role.
        EXPECT_EQ(mesh->getParent() == root, kind != 0);
        for (KV_LevelEntityMesh* piece : pieces) {
            EXPECT_EQ(piece->m_polygons.size(), 6);
            EXPECT_EQ(piece->isDynamic(), kind == 1 && piece == mesh);
            EXPECT_EQ(piece->isTrigger(), kind == 2 && piece == mesh);
            int lamps = 0, groups = 0;
            for (KV_LevelEntity* child : piece->getChildren()) {
                lamps += child->getEntityId() == KV_TYPE_RADIOSITY_LIGHT;
                // The group of two polygons must be divided, so that each piece has a group of its
                // own with one polygon.
                if (auto* const own = dynamic_cast<KV_LevelEntityPolygonGroup*>(child))
                    groups += own->getSorted().size() == 1;
            }
            EXPECT_EQ(lamps, 1);
            EXPECT_EQ(groups, 1);
        }
        EXPECT_TRUE(find(kind == 0 ? "::Thing" : "::Mesh::Thing"));
        EXPECT_TRUE(std::ranges::count(pieces, inside->getParent()));
        expectUndo(before);
    }
}

TEST_F(MeshToolsTest, WhatStandsInASplitHallBelongsToItsHalf) {
    KV_LevelEntityMesh* const hall = addBox(root, "Hall", {0, 0, 0}, {8, 4, 8});
    for (const double height : {0.5, 3.5}) add<KV_LevelEntityWaypoint>(hall, "Thing", {4, height, 4});
    const LevelState before = level();
    // The split is made at the height of the grid origin, here y = 2, which puts the waypoints at
    // 0.5 and 3.5 into different halves.
    document.getGrid()->origin = {4, 2, 4};
    ASSERT_TRUE(splitMesh(hall, &label));
    int halves = 0;
    for (KV_LevelEntity* half : root->getChildren()) {
        if (!dynamic_cast<KV_LevelEntityMesh*>(half)) continue;
        ++halves;
        ASSERT_EQ(half->getChildren().size(), 1u);
        const double height = half->getChildren().front()->getWorldPosition().y;
        EXPECT_TRUE(half->getBBoxMin().y < height && height < half->getBBoxMax().y);
    }
    EXPECT_EQ(halves, 2);
    expectUndo(before);
}

// A block that was cut out of a hall and taken out of it is solid, as if it had been made so.
TEST_F(MeshToolsTest, WhatWasCutOutOfAHallCountsAsFlipped) {
    const auto meshes = [&] { // those that are flipped come first
        std::vector<KV_LevelEntityMesh*> all;
        for (KV_LevelEntity* child : root->getChildren())
            if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(child)) all.push_back(mesh);
        // Puts flipped meshes first and otherwise keeps the order of the root's children, so index
        // 0 is the block once it exists beside the hall.
        std::ranges::stable_partition(all, [](const auto* mesh) { return mesh->m_bFlipped; });
        return all;
    };
    performBoolean(*addBox(root, "Tool", {3, 1, 3}, {5, 2, 5}), *addBox(root, "Hall", {0, 0, 0}, {8, 4, 8}),
                   KV_BooleanKind::Difference, &label);
    ASSERT_EQ(meshes().size(), 1u);
    const LevelState before = level();
    ASSERT_TRUE(separateMesh(&meshes()[0]->m_polygons.front(), &label));
    ASSERT_EQ(meshes().size(), 2u);
    KV_LevelEntityMesh &block = *meshes()[0], &hall = *meshes()[1];
    EXPECT_TRUE(block.m_bFlipped);
    EXPECT_FALSE(hall.m_bFlipped);
    ASSERT_EQ(block.getBBoxMin(), Vector(3, 1, 3));

    document.getGrid()->origin = {4, 1.5, 4};
    for (const bool isMarked : {true, false}) { // older levels have such blocks without the mark
        // Set directly and not as an undo step, so the snapshot has to be taken after it. Both
        // rounds expect the same halves: the block measures 2 by 1 by 2, and a cut at y = 1.5
        // gives two of 2 by 0.5 by 2.
        block.m_bFlipped = isMarked;
        const LevelState whole = level();
        ASSERT_TRUE(splitMesh(&block, &label));
        ASSERT_EQ(meshes().size(), 3u);
        for (const int half : {0, 1})
            EXPECT_EQ(meshes()[half]->getBBoxMax() - meshes()[half]->getBBoxMin(), Vector(2, 0.5, 2));
        undo();
        EXPECT_EQ(differences(level(), whole), "");
    }
    // The last round left the mark off, and undoing the split doesn't bring it back. The join
    // below needs it on to show that undo restores it.
    block.m_bFlipped = true;

    ASSERT_TRUE(joinMeshes(&hall, &block, &label)); // back in the hall it is a part of that again
    EXPECT_FALSE(block.m_bFlipped);
    undo();
    EXPECT_TRUE(block.m_bFlipped);
    // The first undo took back the join; this one takes back the separation, so the block is again
    // a hole in the hall.
    undo();
    EXPECT_EQ(differences(level(), before), "");

    std::unordered_set<const KV_Polygon*> walls;
    // The hall's faces measure 32 or 64 and those of the hole 2 or 4, so "greater than 4" picks
    // just the six outer ones. What remains is the block, which must now count as flipped.
    for (const KV_Polygon& polygon : meshes()[0]->m_polygons)
        if (polygon.calcArea() > 4) walls.insert(&polygon);
    deletePolygons(*meshes()[0], walls, &label);
    EXPECT_EQ(meshes()[0]->m_polygons.size(), 6);
    EXPECT_TRUE(meshes()[0]->m_bFlipped);
}

// Adds three rooms in a row along x, the first two linked by an exit that consists of two halves.
// In halves the first index picks the half and the second the side of the wall.
class ExitJoinTest : public MeshToolsTest {
protected:
    ExitJoinTest() {
        for (int i = 0; i < 3; ++i) rooms[i] = addBox(root, "Room", {4.0 * i, 0, 0}, {4.0 * i + 4, 4, 4});
        halves = joinInHalves(rooms[0], rooms[1]);
    }

    KV_LevelEntityMesh* rooms[3];
    Halves halves;
};

TEST_F(ExitJoinTest, BothSidesBecomeOne) {
    // The message is aimed at the portal of the half that is joined as second and loses its
    // portal, so the join has to redirect it to the portal that stays.
    tell(rooms[2], halves[0][0]->getLevelEntityPortal());
    const LevelState before = level();
    KV_LevelEntityPortal* const portal = halves[1][0]->getLevelEntityPortal();
    KV_Polygon* const whole = joinPolygons(halves[1][0], halves[0][0], &label);
    ASSERT_TRUE(whole);
    EXPECT_NEAR(whole->calcArea(), 16, 1e-9);
    EXPECT_EQ(whole->m_edges.size(), 4u);
    // The far side must be joined along with the near one: both halves cover 8 there too, and
    // together the whole 4 by 4 wall of 16.
    EXPECT_NEAR(whole->m_pExitDestination->calcArea(), 16, 1e-9);
    EXPECT_EQ(whole->getExitDestinationMesh(), rooms[1]);
    EXPECT_EQ(whole->getLevelEntityPortal(), portal);
    const E_FSM::Messages& told = rooms[2]->accessFSM()->createMessageHandler("Event")->sendAfter;
    ASSERT_EQ(told.size(), 1u);
    EXPECT_EQ(told[0].m_pTarget, portal);
    expectUndo(before);
}

TEST_F(ExitJoinTest, IsRefusedWhenTheyLeadToDifferentRooms) {
    KV_Polygon *const high = halves[1][0], *const oldFarSide = halves[1][1];
    // The upper half now leads to the third room while the other still leads to the second, which
    // is what makes the join impossible.
    link(high, &rooms[2]->m_polygons[2]);
    // Fetched before the exit is sealed, since the far side no longer leads anywhere after that.
    // The portal is then taken out of its room before it is deleted, so that the room keeps no
    // pointer to it.
    KV_LevelEntityPortal* const unused = oldFarSide->getLevelEntityPortal();
    oldFarSide->sealExit(nullptr);
    rooms[1]->remove(unused);
    R_delete(unused);
    const LevelState before = level();
    const testkit::Messages messages;
    EXPECT_FALSE(joinPolygons(high, halves[0][0], &label));
    EXPECT_EQ(messages.texts,
              std::vector<std::string>{"Trying to join an exit whose parts point to different rooms!"});
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_TRUE(document.getUndoStack()->isEmpty());
}

} // namespace
