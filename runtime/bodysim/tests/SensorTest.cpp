/*
 * Tests the bodies that notice others, namely triggers and portals, and the level items and the
 * camera that move among boxes. Overlaps are kept on both sides, so the tests ask the sensor as
 * well as the body inside it, and ask again after one of them has moved or been freed. Items and
 * triggers are also saved and loaded into a second object, which has to take over the state of the
 * first.
 */
#include "bedrock/MemoryFile.h"
#include "runtime/bodysim/PhysicalCamera.h"
#include "runtime/bodysim/PhysicalLevelItem.h"
#include "runtime/bodysim/PhysicalPortal.h"
#include "runtime/bodysim/PhysicalTrigger.h"
#include "runtime/bodysim/RigidBodyCharacter.h"
#include "runtime/bodysim/RigidBodyLevelItem.h"
#include "runtime/bodysim/RigidBodyPortal.h"
#include "runtime/bodysim/RigidBodyTrigger.h"
#include "runtime/bodysim/tests/Fixtures.h"

#include <gmock/gmock.h>

using namespace bodysimtest;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST(Trigger, ReportsACharacterThatEntersAndLeaves) {
    World world;
    X_PhysicalTrigger ball(X_RigidBodyTrigger::allocateRigidBodyTrigger(1), nullptr);
    X_PhysicalTrigger boxes(X_RigidBodyTrigger::allocateRigidBodyTrigger(
                                {makeGeometry(makeBox({-1, -1, -1}, {1, 1, 1}), 0, true),
                                 makeGeometry(makeBox({1, -1, -1}, {3, 1, 1}), 0, true)}),
                            nullptr);
    // Both kinds go through the same steps: a ball of size 1, and two boxes that share the face x
    // = 1. The character stays at x = 0, so it is in the first box only.
    for (X_PhysicalTrigger* trigger : {&ball, &boxes}) {
        X_RigidBodyTrigger* const body = trigger->getRigidBody();
        EXPECT_EQ(body->isGeometric(), trigger == &boxes);
        trigger->moveToTransformation(at(0, 0, 5));
        X_RigidBodyCharacter character(0.8f, -0.8f, 0.3f, nullptr, true);
        character.addToWorld({});
        std::vector<X_RigidBody*> inside;
        body->queryOverlaps(L::PlayerAmongCharacters, inside);
        EXPECT_THAT(inside, IsEmpty());
        EXPECT_THAT(character.getOverlappingTriggers(), IsEmpty());
        // The trigger is centred on z = 5 and reaches from 4 to 6, so 4.5 is inside it, while the
        // start at the origin is not.
        character.setDisplayToWorldTransform(at(0, 0, 4.5f));
        body->queryOverlaps(L::PlayerAmongCharacters, inside);
        EXPECT_THAT(inside, ElementsAre(&character));
        EXPECT_THAT(character.getOverlappingTriggers(), ElementsAre(body));
        // Here the trigger moves and the character stands still, and the character's list must
        // follow that too.
        trigger->moveToTransformation(at(0, 0, 9));
        EXPECT_THAT(character.getOverlappingTriggers(), IsEmpty());
        trigger->moveToTransformation(at(0, 0, 5));

        // The copy belongs to no X_PhysicalTrigger, so it is freed by hand below. ElementsAre also
        // checks the order: the trigger that was entered first comes first.
        X_RigidBodyTrigger* const copy = X_RigidBodyTrigger::allocateRigidBodyTrigger(*body);
        copy->addToWorld(at(0, 0, 5));
        EXPECT_THAT(character.getOverlappingTriggers(), ElementsAre(body, copy));
        X_RigidBody::freeRigidBodyAndGeometries(copy);
        EXPECT_THAT(character.getOverlappingTriggers(), ElementsAre(body));
        character.setDisplayToWorldTransform({});
        // The list still holds the character from the query before, which must not count for this
        // one.
        inside.clear();
        body->queryOverlaps(L::PlayerAmongCharacters, inside);
        EXPECT_THAT(inside, IsEmpty());
        // Out of the way, so that the ball does not turn up in the lists while the boxes are
        // tested.
        trigger->moveToTransformation(at(0, 50, 0));
    }
    R_MemoryFile file(100);
    ball.save(file);
    file.toRead();
    boxes.load(file);
    EXPECT_EQ(boxes.getRigidBody()->getDisplayToWorldTranslation(), M_Vector3(0, 50, 0));
}

TEST(Portal, AndWhatStandsInItKnowEachOther) {
    World world;
    X_PhysicalPortal portal;
    EXPECT_FALSE(portal.isConstructed());
    portal.construct({{-1, 0, 5}, {1, 0, 5}, {1, 2, 5}, {-1, 2, 5}}, {0, 0, 1}, nullptr);
    X_RigidBodyPortal* const body = portal.getRigidBody();
    // The portal counts one geometry but returns null for it, so whoever walks through a body's
    // geometries has to expect null.
    EXPECT_EQ(body->getGeometryCount(), 1);
    EXPECT_EQ(body->getGeometry(0), nullptr);
    EXPECT_EQ(body->getConcaveGeometryCount(), 0);

    // The crate is 1 wide and covers z from 4.9 to 5.9, across the portal's plane at 5. The
    // character at 4.8 reaches both the plane and the crate.
    X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 1, 5.4f));
    X_RigidBodyCharacter character(0.8f, -0.8f, 0.3f, nullptr, true);
    character.addToWorld(at(0, 1, 4.8f));
    EXPECT_THAT(body->getOverlappingRigidBodies(), ElementsAre(&crate, &character));
    EXPECT_THAT(crate.getOverlappingPortals(), ElementsAre(body));
    EXPECT_THAT(character.getOverlappingPortals(), ElementsAre(body));
    EXPECT_THAT(X_RigidBodyDynamicObject::getDynamicObjectsWithOverlaps(), ElementsAre(&crate));
    // The character also touches the crate's box.
    EXPECT_THAT(crate.getOverlappingCharacters(), ElementsAre(&character));

    // A freed body has to vanish from the portal's list and from the static list of objects with
    // overlaps, or both would keep a dangling pointer.
    world.free(crate);
    EXPECT_THAT(body->getOverlappingRigidBodies(), ElementsAre(&character));
    EXPECT_THAT(X_RigidBodyDynamicObject::getDynamicObjectsWithOverlaps(), IsEmpty());
    portal.destruct();
    EXPECT_THAT(character.getOverlappingPortals(), IsEmpty());
}

TEST(LevelItem, FallsAndTellsWhatItHit) {
    World world;
    world.addFloor();
    X_PhysicalLevelItem item(makeGeometry(makeBox({-0.1f, -0.1f, -0.1f}, {0.1f, 0.1f, 0.1f}), 0, true), 1, 0,
                             0.5f, nullptr, true);
    X_PhysicalLevelItem still(item, nullptr);
    item.addToSimulation(at(0, 2, 0));
    int material;
    M_Matrix4x3 frame;
    EXPECT_FALSE(item.evaluateCollisionEvents(material, frame));
    world.run(4);
    // The box reaches 0.1 down from its centre, so it comes to rest with the centre at 0.1.
    EXPECT_NEAR(item.getCurrentPosition().y, 0.1f, 0.005f);
    EXPECT_FALSE(item.isActive());
    EXPECT_TRUE(item.evaluateCollisionEvents(material, frame));
    EXPECT_TRUE(material == 6 || material == 7);
    // The second row of the frame points away from the floor, straight up.
    EXPECT_NEAR(frame.rotation[1].y, 1, 0.01f);

    R_MemoryFile file(1000);
    item.save(file);
    file.toRead();
    // Loading also adds the copy to the simulation, asleep and in exactly the same place. It now
    // lies inside item, yet must not count as penetrating.
    still.load(file);
    EXPECT_TRUE(still.isAddedToSimulation());
    EXPECT_EQ(still.getCurrentTransformation(), item.getCurrentTransformation());
    EXPECT_FALSE(still.isActive());
    EXPECT_FALSE(still.isPenetrating());

    // Picked up where it lay and dropped, and put elsewhere in flight.
    item.removeFromSimulation();
    // The second round adds the item again while it is falling, without removing it first. In both
    // rounds it has to start from rest, and after 0.4 seconds it has fallen about 0.8, from 2 to
    // 1.2.
    for (int i = 0; i < 2; ++i) {
        item.addToSimulation(at(3, 2, 0));
        EXPECT_EQ(item.getRigidBody()->getLinearVelocity().length3(), 0);
        world.run(0.4f);
        EXPECT_LT(item.getCurrentPosition().y, 1.5f);
    }

    // One that hangs where the level has put it, also when that begins again, and falls elsewhere.
    X_PhysicalLevelItem picture(makeGeometry(makeBox({-0.1f, -0.1f, -0.1f}, {0.1f, 0.1f, 0.1f}), 0, true), 1,
                                0, 0.5f, nullptr, false);
    // The item hangs at x = -3, where it was first added. At -4 it falls from 2 to about 1.2, and
    // back at -3 it has to hang again.
    for (const auto& [x, height] : {std::pair(-3.0f, 2.0f), {-4.0f, 1.2f}, {-3.0f, 2.0f}}) {
        picture.addToSimulation(at(x, 2, 0));
        world.run(0.4f);
        EXPECT_NEAR(picture.getCurrentPosition().y, height, 0.1f) << x;
        picture.removeFromSimulation();
    }

    // Also after a saved game, whatever rooms that has shown.
    const M_Matrix4x3 place(M_Matrix3().makeRotation({0, 1, 0}, 0.3f), {-3, 2, 0});
    for (const bool isHidden : {false, true}) {
        X_PhysicalLevelItem hanging(picture, nullptr), loaded(picture, nullptr);
        hanging.addToSimulation(place);
        // Saves the item once in the simulation and once out of it. Either way the file must tell
        // where it hangs, or loaded would fall when it is added there.
        if (isHidden) hanging.removeFromSimulation();
        R_MemoryFile saved(1000);
        hanging.save(saved);
        // Makes room, so that loaded does not begin inside hanging.
        hanging.removeFromSimulation();
        saved.toRead();
        loaded.load(saved);
        loaded.addToSimulation(place);
        world.run(0.4f);
        EXPECT_EQ(loaded.getCurrentPosition().y, 2) << isHidden;
    }
}

TEST(Camera, StopsAtAWall) {
    World world;
    world.addBox({-5, -5, 3}, {5, 5, 3.2f});
    world.addBox({2, -5, -5}, {2.2f, 5, 5});
    X_PhysicalCamera camera(0.3f);
    camera.addToSimulation();
    EXPECT_NEAR(camera.moveAlong({0, 0, 0}, {0, 0, 2}).z, 2, 1e-4f);
    // One target lies within the wall and one beyond it. Both times the camera has to stop its own
    // 0.3 before the face, at 3 - 0.3 = 2.7.
    for (const float target : {3.1f, 9.0f}) {
        const M_Vector3 stopped = camera.moveAlong({0, 0, 0}, {0, 0, target});
        EXPECT_NEAR(stopped.z, 2.7f, 0.01f);
        EXPECT_NEAR(stopped.x, 0, 0.01f);
    }
    // On the straight line x reaches 1.7 when z is only 2.55. The camera must then slide along the
    // side wall until z is 2.7, so merely stopping at the first hit would fail.
    const M_Vector3 corner = camera.moveAlong({0, 0, 0}, {4, 0, 6});
    EXPECT_NEAR(corner.x, 1.7f, 0.02f);
    EXPECT_NEAR(corner.z, 2.7f, 0.02f);
    camera.setCollisionMask(false);
    EXPECT_NEAR(camera.moveAlong({0, 0, 0}, {0, 0, 9}).z, 9, 1e-3f);
}

} // namespace
