/*
 * Combines boxes with performBoolean and checks what becomes of the things attached to them:
 * children, exits, messages, lights, groups, materials and keyframes. The usual course is to take
 * a snapshot of the level, run an operation, look at the result and undo, after which no
 * difference to the snapshot may remain. An operation that is refused or fails has to leave the
 * level and the undo stack as they were. The last test does the same with long random rows of
 * operations.
 */
#include "kavro/geometrytools/BooleanOperation.h"

#include "kavro/edits/MaterialController.h"
#include "kavro/edits/tests/Level.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"

#include <gmock/gmock.h>

#include <random>

namespace {

constexpr auto Union = KV_BooleanKind::Union, Difference = KV_BooleanKind::Difference,
               Intersection = KV_BooleanKind::Intersection;

class BooleanOperationTest : public LevelTest {
protected:
    // Looks the mesh up afresh by name, because a finished operation replaces the meshes it worked
    // on. Null if there is no such child or it is no mesh.
    KV_LevelEntityMesh* mesh(const char* name) {
        return dynamic_cast<KV_LevelEntityMesh*>(document.accessLevel()->hasChildNamed(name));
    }
    KV_LevelEntity* root() { return document.accessLevel(); }
    // A material that nobody uses can be deleted, so the uses must be right at any time.
    int miscountedUses(KV_Material* paint) {
        // Starts at minus the material's own count and adds one per polygon found with it. Zero
        // means both agree; a count of 10 against 9 polygons gives -1.
        int uses = -paint->getUseCount();
        root()->visitTree([&](KV_LevelEntity* entity) {
            if (const auto* const mesh = dynamic_cast<const KV_Mesh*>(entity))
                for (const KV_Polygon& polygon : mesh->m_polygons) uses += polygon.getMaterial() == paint;
        });
        return uses;
    }
    // The order matters: the tests below find the result under the second mesh's name, and
    // Difference takes the first away from the second.
    KV_BooleanOutcome run(KV_LevelEntityMesh* first, KV_LevelEntityMesh* second, KV_BooleanKind kind) {
        return performBoolean(*first, *second, kind, nullptr);
    }
};

TEST_F(BooleanOperationTest, EverythingMovesToTheResultAndOneUndoBringsAllBack) {
    // Next shares the side at x = 4 with the hall. The niche overlaps the hall from z = 1 to 2 and
    // sticks out to 4, which is where the greatest z of the result comes from.
    KV_LevelEntityMesh *const hall = addBox(root(), "Hall", {0, 0, 0}, {4, 2, 2}),
                              *const next = addBox(root(), "Next", {4, 0, 0}, {8, 2, 2}),
                              *const niche = addBox(root(), "Niche", {1, 0, 1}, {2, 1, 4});
    join(hall, next);
    add<KV_LevelEntityRadiosityLight>(hall, "Lamp")->setRadiosityPolygon(&hall->m_polygons[5]); // is cut
    add<KV_LevelEntityPolygonGroup>(hall, "Group")->addPolygon(&hall->m_polygons[0]);
    add<KV_LevelEntityPolygonGroup>(niche, "Group")->addPolygon(&niche->m_polygons[1]);
    auto* const thing = add<KV_LevelEntityWaypoint>(hall, "Thing", {3, 1, 1});
    add<KV_LevelEntityWaypoint>(niche, "Thing", {1.5, 0.5, 3});
    tell(niche, thing);
    tell(next, niche);
    tell(next, hall);
    const LevelState before = level();

    ASSERT_EQ(run(niche, hall, Union), KV_BooleanOutcome::Done);
    KV_LevelEntityMesh* const result = mesh("Hall");
    // The result is a new object. The pointer to the hall is not followed until the undo has put
    // that same object back.
    ASSERT_TRUE(result && result != hall);
    EXPECT_EQ(mesh("Niche"), nullptr);
    EXPECT_TRUE(result->isRoom());
    EXPECT_EQ(result->getBBoxMax(), Vector(4, 2, 4));
    EXPECT_TRUE(result->connected(nullptr));
    EXPECT_EQ(thing->getParent(), result);
    EXPECT_EQ(thing->getWorldPosition(), Vector(3, 1, 1));
    const KV_Polygon* const exit = result->getExitList().at(0);
    EXPECT_EQ(exit->m_pExitDestination->getParent(), next);
    EXPECT_EQ(exit->m_pExitDestination->m_pExitDestination, exit);
    EXPECT_EQ(exit->getLevelEntityPortal()->getParent(), result);
    int told = 0;
    // Next had sent one message to the niche and one to the hall; both must now name the result.
    next->accessFSM()->forEachMessage(
        [&](const E_FSM::Message& message) { told += message.m_pTarget == result; });
    EXPECT_EQ(told, 2);
    EXPECT_TRUE(result->hasFSM());

    ASSERT_EQ(document.getUndoStack()->getStepCount(), 1);
    undo();
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_EQ(hall->m_polygons[3].m_pExitDestination->m_pExitDestination, &hall->m_polygons[3]);
}

TEST_F(BooleanOperationTest, WhatCannotBeCombinedStaysAsItIs) {
    // Left and right lead to each other at x = 4, and the box reaches across that side. Far
    // touches nothing, and door and lift are the two moving ones.
    KV_LevelEntityMesh *const left = addBox(root(), "Left", {0, 0, 0}, {4, 2, 2}),
                              *const right = addBox(root(), "Right", {4, 0, 0}, {8, 2, 2}),
                              *const box = addBox(root(), "Box", {3, 0, 0}, {5, 1, 1}),
                              *const far = addBox(root(), "Far", {20, 0, 0}, {22, 1, 1}),
                              *const door = addBox(right, "Door", {6, 0, 0}, {7, 1, 1}),
                              *const lift = addBox(root(), "Lift", {6, 0, 0}, {7, 1, 1});
    join(left, right);
    tell(box, left);
    door->makeDynamic(false);
    lift->makeDynamic(false);
    const LevelState before = level();
    const auto refused = KV_BooleanOutcome::Refused, failed = KV_BooleanOutcome::Failed;
    EXPECT_EQ(run(left, left, Union), refused);
    EXPECT_EQ(run(left, right, Union), refused);
    EXPECT_EQ(run(door, lift, Union), refused);
    EXPECT_EQ(run(box, left, Difference), failed); // an exit would lose something
    // The two have no space in common, so nothing would be left.
    EXPECT_EQ(run(far, left, Intersection), failed);
    right->flipFaces();
    EXPECT_EQ(run(box, right, Union), refused);
    right->flipFaces();
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_TRUE(document.getUndoStack()->isEmpty());
}

TEST_F(BooleanOperationTest, ARoomStaysAtTheTopOfTheTree) {
    KV_LevelEntityMesh *const left = addBox(root(), "Left", {0, 0, 0}, {4, 2, 2}),
                              *const right = addBox(root(), "Right", {4, 0, 0}, {8, 2, 2}),
                              *const other = addBox(root(), "Other", {0, 0, 8}, {4, 2, 9}),
                              *const niche = addBox(other, "Niche", {0, 0, 1}, {1, 1, 4});
    join(left, right);
    const LevelState before = level();
    // The niche comes second and hangs below Other, but the left mesh is a room, so the result has
    // to go to the top instead.
    ASSERT_EQ(run(left, niche, Union), KV_BooleanOutcome::Done);
    EXPECT_TRUE(right->m_polygons[2].getExitDestinationMesh()->getParent() == root());
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

// Faces that float beside the rest may go; what is open, or nothing but such faces, raises no question.
TEST_F(BooleanOperationTest, AsksAboutFloatingFacesAlone) {
    // The number of polygons serves twice: so many of the box's six sides are kept, and so many
    // must be in the result. The stray face makes six again in the last case and has to be gone by
    // then.
    const struct {
        const char* of;
        int polygons;
        std::size_t questions;
    } cases[] = {{"a sheet", 1, 0}, {"an open box", 5, 0}, {"an open box with a stray face", 5, 2}};
    for (const auto& [of, polygons, questions] : cases) {
        clearLevel();
        KV_LevelEntityMesh *const below = addBox(root(), "Below", {0, -5, 0}, {1, -4, 1}),
                                  *const open = addBox(root(), "Open", {0, 0, 0}, {4, 2, 4});
        const auto keepFirst = [&](int count) {
            while (open->m_polygons.size() > count) open->deletePolygon(&open->m_polygons.back());
        };
        // Cut down before the stray face is added, or the trimming would count that face in.
        keepFirst(polygons);
        if (questions) open->addFace({{8, 0, 0}, {8, 0, 1}, {9, 0, 1}});
        open->invalidateObject(true);
        // One answer for each question of the last case; in the first two cases neither is used.
        const testkit::Messages messages{platform::Answer::Yes, platform::Answer::Ok};
        EXPECT_EQ(run(below, open, Difference), KV_BooleanOutcome::Done) << of;
        EXPECT_EQ(messages.texts.size(), questions) << of;
        ASSERT_TRUE(mesh("Open")) << of;
        EXPECT_EQ(mesh("Open")->m_polygons.size(), polygons) << of;
    }
}

TEST_F(BooleanOperationTest, AMovingMeshKeepsItsPlaceInTheTreeAndItsKeyframes) {
    KV_LevelEntityMesh *const room = addBox(root(), "Room", {0, 0, 0}, {8, 4, 4}), *const box = addBox(
                                                                                       root(), "Box",
                                                                                       {1, 0, 1}, {3, 1, 2});
    // Turned before the door is added, so the door's own space differs from the world's and a
    // mix-up of the two would show.
    room->setRotation(M_Matrix3d().makeRotation({0, 1, 0}, 1));
    KV_LevelEntityMesh* const door = addBox(room, "Door", {2, 0, 1}, {4, 1, 2});
    door->makeDynamic(false);
    const M_Matrix4x3d placed = door->accessKeyframes()->begin()->second->getMatrix();
    const LevelState before = level();
    ASSERT_EQ(run(box, door, Union), KV_BooleanOutcome::Done);
    auto* const result = dynamic_cast<KV_LevelEntityMesh*>(room->hasChildNamed("Door"));
    ASSERT_TRUE(result && result->isDynamic());
    EXPECT_EQ(result->accessKeyframes()->begin()->second->getMatrix().translation, placed.translation);
    EXPECT_EQ(result->getPosition(), placed.translation);
    // The box stood in the world and its geometry now belongs to the door, yet its corner at (1,
    // 0, 1) must still be there.
    EXPECT_TRUE(std::any_of(
        result->m_vertices.begin(), result->m_vertices.end(),
        [](const KV_Vertex& vertex) { return (vertex.m_world - Vector(1, 0, 1)).length() < 1e-6; }))
        << "the box has moved";
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

// Whatever is combined, in a level where rooms lead to each other and messages name everything, undo finds
// back.
TEST_F(BooleanOperationTest, LongRowsOfOperationsCanBeUndone) {
    // A value that is no number becomes 0, and without rounds the last check fails, as 0 is not
    // greater than 0.
    const int rounds = std::getenv("ROUNDS") ? std::atoi(std::getenv("ROUNDS")) : 15;
    std::size_t done = 0;
    for (int round = 0; round < rounds; ++round) {
        // Seeded with the round, so a failure can be repeated from the number in its message.
        std::mt19937 random(round);
        clearLevel();
        std::vector<KV_LevelEntityMesh*> rooms;
        for (int i = 0; i < 3; ++i)
            rooms.push_back(
                addBox(root(), ("Room" + std::to_string(i)).c_str(), {i * 4.0, 0, 0}, {i * 4.0 + 4, 2, 4}));
        join(rooms[0], rooms[1]);
        for (int i = 0; i < 6; ++i) {
            const Vector low(random() % 10, random() % 2, random() % 4);
            KV_LevelEntity* const parent = random() % 3 ? root() : rooms[random() % 3];
            KV_LevelEntityMesh* const box =
                addBox(parent, ("Box" + std::to_string(i)).c_str(), low,
                       low + Vector(1 + random() % 3, 1 + random() % 2, 1 + random() % 3));
            if (random() % 3 == 0)
                box->setRotation(M_Matrix3d().makeRotation({0, 1, 0}, float(random() % 7)));
            if (random() % 5 == 0) box->makeDynamic(false);
            add<KV_LevelEntityRadiosityLight>(box, "Lamp")
                ->setRadiosityPolygon(&box->m_polygons[random() % 6]);
            add<KV_LevelEntityPolygonGroup>(box, "Group")->addPolygon(&box->m_polygons[random() % 6]);
            tell(box, rooms[random() % 3]);
            if (random() % 2) tell(rooms[random() % 3], box);
        }
        root()->handleParenting(true);
        (void)document.getMaterialController()->getDefaultCategory();
        KV_Material* const paint = document.getMaterialController()->getDefaultMaterial();
        for (KV_LevelEntityMesh* room : rooms) room->texturize(paint, false);
        std::vector<LevelState> states;
        for (int i = 0; i < 8; ++i) {
            // Gathered anew for each try, because a finished operation takes meshes out of the
            // level and puts another in. The same mesh may be drawn twice, which has to be
            // refused.
            std::vector<KV_LevelEntityMesh*> meshes;
            root()->visitTree([&](KV_LevelEntity* entity) {
                if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity)) meshes.push_back(mesh);
            });
            const LevelState before = level();
            KV_LevelEntityMesh *const first = meshes[random() % meshes.size()],
                                      *const second = meshes[random() % meshes.size()];
            if (run(first, second, KV_BooleanKind(random() % 3)) == KV_BooleanOutcome::Done)
                states.push_back(before);
            else
                ASSERT_EQ(differences(level(), before), "") << "round " << round;
            ASSERT_EQ(miscountedUses(paint), 0) << "round " << round;
        }
        done += states.size();
        // Newest first: after five finished operations the first undo must lead to the state
        // before the fifth, the next to that before the fourth.
        for (; !states.empty(); states.pop_back()) {
            undo();
            ASSERT_EQ(differences(level(), states.back()), "")
                << "round " << round << ", left " << states.size();
        }
        ASSERT_TRUE(document.getUndoStack()->isEmpty());
        ASSERT_EQ(miscountedUses(paint), 0) << "round " << round;
    }
    // More than one finished operation per round on average: with 15 rounds at least 16 of the 120
    // tries.
    EXPECT_GT(done, rounds) << "most operations were refused";
}

} // namespace
