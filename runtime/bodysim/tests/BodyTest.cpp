/*
 * Checks rigid bodies, the listener that judges impacts, and the game's objects that hold bodies.
 * Each test makes a World of its own, and most let it run for some simulated time before they
 * compare places, speeds and who is asleep. Where several records go into one memory file, they
 * are loaded in the order in which they were saved, so a load that takes too much or too little
 * spoils the next. The listener's tests need no simulation: they make contact events by hand and
 * pass them straight in.
 */
#include "bedrock/MemoryFile.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/HavokErrorHandler.h"
#include "runtime/bodysim/PhysicalDynamicObject.h"
#include "runtime/bodysim/PhysicalLevelItem.h"
#include "runtime/bodysim/PhysicalSimulationStatistics.h"
#include "runtime/bodysim/RigidBodyCharacter.h"
#include "runtime/bodysim/RigidBodyCollector.h"
#include "runtime/bodysim/tests/Fixtures.h"

#include <gmock/gmock.h>

using namespace bodysimtest;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

TEST(RigidBody, KeepsItsSpeedWithinLimits) {
    World world;
    X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 5, 0));
    crate.setLinearVelocity({0, 0, 20});
    crate.applySpeedLimits();
    EXPECT_EQ(crate.getLinearVelocity().z, 20);
    // Each component is only 0.0005 from the velocity set before. The setter then keeps the old
    // one, which is why the comparison below can be exact.
    crate.setLinearVelocity({0.0005f, 0.0005f, 20.0005f}); // not worth it
    EXPECT_EQ(crate.getLinearVelocity(), hkVector4(0, 0, 20));
    crate.setLinearVelocity({0, 0, 30});
    crate.setAngularVelocity({12, 0, 0});
    crate.applySpeedLimits();
    // The speed is cut from 30 to 22.5, and the spin from 12 to three times pi, which is one and a
    // half turns per second.
    EXPECT_EQ(crate.getLinearVelocity(), hkVector4(0, 0, 22.5f));
    EXPECT_NEAR(crate.getAngularVelocity().x, 9.424778f, 1e-5f);
}

TEST(RigidBody, ReachesATransformationWithinTheTime) {
    World world;
    X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 5, 0));
    crate.setState(true, true);
    // No turn at all, a small one, nearly half a turn, and half a turn, where both ways round are
    // equally long.
    for (const float angle : {0.0f, 0.3f, 3.0f, 3.14159265f}) {
        crate.setDisplayToWorldTransform(at(0, 5, 0));
        M_Matrix4x3 target, reached;
        target.rotation.makeRotation({0.2f, 0.5f, -0.7f}, angle);
        target.translation = {1, 4, 2};
        // The way is (1, -1, 2) in 0.1 seconds, an average speed of about 24.5. That is more than
        // the 22.5 to which applySpeedLimits() cuts, so the limit must not apply here.
        crate.setVelocities(target, 0.1f);
        world.run(0.1f);
        crate.getDisplayToWorldTransform(reached);
        EXPECT_LT((reached.translation - target.translation).length(), 1e-4f);
        for (int row = 0; row < 3; ++row)
            EXPECT_LT((reached.rotation[row] - target.rotation[row]).length(), 0.01f) << angle;
    }
}

// As games do in each frame, also for a lift that stands.
TEST(RigidBody, LetsWhatLiesOnItSleepWhileItIsToldToStay) {
    World world;
    X_RigidBodyDynamicObject& lift = world.addCrate(at(0, -1, 0), 2);
    lift.setState(true, true);
    // Such numbers have no exact binary form. The velocities towards the place where the lift
    // already is may then come out as tiny remainders instead of zero, and these must not keep
    // anything awake.
    M_Matrix4x3 place = at(3.1f, -1, 2.7f);
    place.rotation.makeRotation(M_Vector3::unitY(), 0.4f);
    lift.setDisplayToWorldTransform(place);
    // The lift is 2 high around y = -1, so its top is at 0, and the crate of 0.5 stands on it with
    // its centre at 0.25.
    const X_RigidBodyDynamicObject& crate = world.addCrate(at(3.1f, 0.25f, 2.7f), 0.5f);
    for (int i = 0; i < 300; ++i) {
        lift.setVelocities(place, 1 / 60.0f);
        World::run(1 / 60.0f);
    }
    EXPECT_FALSE(lift.isActive());
    EXPECT_FALSE(crate.isActive());
}

TEST(RigidBody, TellsWhatIsNear) {
    World world;
    // The crates are 1 wide. From a, b is 1.05 - 1 = 0.05 away, c overlaps it by 0.1, and the last
    // one is 8 away.
    X_RigidBodyDynamicObject &a = world.addCrate(at(0, 0, 0)), &b = world.addCrate(at(1.05f, 0, 0)),
                             &c = world.addCrate(at(0, 0.9f, 0)), &far = world.addCrate(at(9, 0, 0));
    M_Vector3 normal, point;
    EXPECT_NEAR(a.getDistance(normal, point, &b), 0.05f, 1e-4f);
    // The normal points from the other body to this one, and the point lies on the other: the near
    // side of b is at 1.05 - 0.5 = 0.55.
    EXPECT_NEAR(normal.x, -1, 1e-4f);
    EXPECT_NEAR(point.x, 0.55f, 1e-4f);
    EXPECT_NEAR(a.getDistance(&c), -0.1f, 1e-3f);
    // The answer when there is nothing to measure: for the body itself, and for one that is too
    // far away.
    constexpr float Far = std::numeric_limits<float>::max();
    EXPECT_EQ(a.getDistance(&a), Far);
    EXPECT_EQ(a.getDistance(&far), Far);
    EXPECT_FALSE(a.intersects(&a));
    EXPECT_FALSE(a.intersects(&b));
    EXPECT_TRUE(a.intersects(&c));
    EXPECT_TRUE(a.isInside({0.4f, 0, 0}));
    EXPECT_FALSE(a.isInside({0.6f, 0, 0}));

    std::vector<X_RigidBody*> bodies;
    a.queryOverlaps(L::ObjectGeneric, bodies);
    EXPECT_THAT(bodies, ElementsAre(&c));
    EXPECT_TRUE(a.isPenetrating(L::ObjectGeneric));
    EXPECT_FALSE(a.isPenetrating(L::RoomGeneric));
    EXPECT_EQ(far.getClosestDistance(L::ObjectGeneric), Far);

    X_RigidBodyCollector& collector = *world.simulation().getArbitraryRigidBodyCollector();
    // The list still holds c from the query above. It must be replaced, not added to, or c would
    // be in it twice.
    collector.collect(bodies, {0, 0, 0}, 1, L::ObjectGeneric, &a);
    EXPECT_THAT(bodies, UnorderedElementsAre(&b, &c));
    collector.collect(bodies, {0, 0, 0}, 1, L::RoomGeneric, &a);
    EXPECT_TRUE(bodies.empty());
}

TEST(RigidBody, ComesBackFromSavedGames) {
    World world;
    X_RigidBodyDynamicObject &crate = world.addCrate(at(1, 5, 0)), &other = world.addCrate(at(5, 5, 0));
    crate.setLinearVelocity({1, 2, 3});
    crate.setAngularVelocity({3, 2, 1});
    world.run(0.1f);
    R_MemoryFile file(1000);
    // Two records, one of the moving body and one after it was put to sleep, to see that loading
    // brings back either state.
    crate.save(file);
    crate.forceDeactivate();
    crate.save(file);
    file.toRead();
    M_Matrix4x3 saved, loaded;
    crate.getDisplayToWorldTransform(saved);
    other.load(file);
    other.getDisplayToWorldTransform(loaded);
    EXPECT_EQ(saved, loaded);
    // The speeds were saved after 0.1 seconds of motion, so they need not be exactly those that
    // were set.
    EXPECT_NEAR(other.getLinearVelocity().x, 1, 0.01f);
    EXPECT_NEAR(other.getAngularVelocity().x, 3, 0.2f);
    EXPECT_TRUE(other.isActive());
    other.load(file);
    EXPECT_FALSE(other.isActive());
    EXPECT_EQ(file.getRemaining(), 0u);
}

// One damaged number would reach everything that the body touches.
TEST(RigidBody, RefusesSavedPlacesAndSpeedsThatCannotBe) {
    World world;
    X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 5, 0));
    // The other two are copied from the first while it is still a proper place; the damage below
    // then gives each a single fault.
    M_Matrix4x3 flat = at(1, 2, 3), stretched = flat, far = flat;
    flat.rotation[1] = {};
    stretched.rotation[0] *= 1000;
    far.translation.x = 1e30f;
    struct Case {
        M_Matrix4x3 place;
        M_Vector3 speed;
        bool isSound;
    };
    // A speed of 1e8 is fast but passes, as X_SavedValues::readVelocity() allows up to 1e6 * 1e6 =
    // 1e12. 1e20 is beyond that, and what is not a number fails every comparison.
    for (const auto& [place, speed, isSound] :
         {Case{at(1, 2, 3), {4, 0, 0}, true}, Case{at(1, 2, 3), {0, 1e8f, 0}, true}, Case{flat, {}, false},
          Case{stretched, {}, false}, Case{far, {}, false}, Case{at(1, 2, 3), {0, std::nanf(""), 0}, false},
          Case{at(1, 2, 3), {0, 0, 1e20f}, false}}) {
        R_MemoryFile file(100);
        file.createChunk(0x77770001, 1);
        file << place << speed << M_Vector3() << true;
        file.closeChunk();
        file.toRead();
        // Puts the crate back before each case, so that a refused load can be told from one that
        // changed the place: y must still be 5.
        crate.setDisplayToWorldTransform(at(0, 5, 0));
        if (isSound)
            crate.load(file);
        else
            EXPECT_THROW(crate.load(file), R_MemoryFileException_DataError*);
        EXPECT_EQ(crate.getDisplayToWorldTranslation(), isSound ? M_Vector3(1, 2, 3) : M_Vector3(0, 5, 0));
    }
}

TEST(RigidBody, IsCountedWhileItIsInTheWorld) {
    World world;
    const auto& counts = *X_PhysicalSimulationStatistics::getInstance();
    X_RigidBodyRoom& room = world.addFloor();
    X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 5, 0));
    EXPECT_EQ(counts.getStaticRigidBodyCount(), 1);
    EXPECT_EQ(counts.getStaticRigidBodyConcaveGeometryCount(), 1);
    EXPECT_EQ(counts.getDynamicGeometricRigidBodyCount(), 1);
    EXPECT_EQ(counts.getDynamicRigidBodyConcaveGeometryCount(), 0);
    // The crate is in the world already. Adding it again must move it without counting it twice.
    crate.addToWorld(at(0, 6, 0)); // anew
    EXPECT_EQ(counts.getDynamicRigidBodyCount(), 1);
    world.free(crate);
    room.removeFromWorld();
    EXPECT_EQ(counts.getDynamicRigidBodyCount(), 0);
    EXPECT_EQ(counts.getStaticRigidBodyGeometryCount(), 0);
}

TEST(RigidBody, CopiesShareGeometriesUntilTheLastIsFreed) {
    World world;
    X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 5, 0));
    X_RigidBodyDynamicObject* const copy = X_RigidBodyDynamicObject::allocateRigidBodyDynamicObject(crate);
    X_HavokGeometry* const geometry = crate.getGeometry(0);
    EXPECT_EQ(copy->getGeometry(0), geometry);
    EXPECT_EQ(copy->getMass(), crate.getMass());
    EXPECT_EQ(geometry->accessReferenceCount(), 2);
    world.free(crate);
    // The geometry outlives the first owner. A box has 12 triangles, each with 3 corners of its
    // own, which makes 36.
    EXPECT_EQ(geometry->getVertexCount(), 36);
    // This was the last user, so the geometry goes too and the pointer to it must not be used any
    // more.
    X_RigidBody::freeRigidBodyAndGeometries(copy);
}

TEST(RigidBody, IsAsHeavyAsItsMaterial) {
    World world;
    const auto weigh = [](bool hollow) {
        auto* const body = X_RigidBodyDynamicObject::allocateRigidBodyDynamicObject(
            {makeGeometry(makeBox({0, 0, 0}, {1, 1, 2}), AnyObject),
             makeGeometry(makeBox({1, 0, 0}, {2, 1, 2}), 0)},
            100, 0.3f, 0.7f, false, hollow, 0.01f, "box");
        const float mass = body->getMass();
        EXPECT_EQ(body->getGeometryCount(), 2);
        X_RigidBody::freeRigidBodyAndGeometries(body);
        return mass;
    };
    // Each box is 1 * 1 * 2 = 2 in volume, so both together weigh 4 * 100 = 400, although the
    // second has an empty collision mask.
    EXPECT_NEAR(weigh(false), 400, 0.1f);
    // Hollow bodies weigh what their walls do. Each box has a surface of 10, so it is 20 * 0.01 *
    // 100 = 20, with the sides where the boxes touch counted for both.
    EXPECT_NEAR(weigh(true), 20, 0.01f);
}

TEST(RigidBody, WhatMakesNoSenseBecomesAnException) {
    World world;
    X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 5, 0));
    try {
        crate.setTransform({{}, {std::numeric_limits<float>::quiet_NaN(), 0, 0}});
        FAIL();
    } catch (const X_HavokErrorHandler_ErrorException* exception) {
        EXPECT_THAT(exception->getErrorMessage(),
                    testing::StartsWith("Havok error in File RigidBody.cpp, Line "));
    }
    X_HavokErrorHandler handler;
    EXPECT_EQ(handler.disable("Some.cpp", 3), 1);
    handler.error("a", "b", "Some.cpp", 3);
    EXPECT_THROW(handler.error("a", "b", "Some.cpp", 4), X_HavokErrorHandler_ErrorException*);
}

// --- impacts

struct Impact {
    // The entity is the body for which the event is raised. It is always one of the other two
    // here, but may be either.
    hkRigidBody &entity, &a, &b;
    hkVector4 normal; // from b to a
    // Negative when the bodies approach each other; the listener reports the strength as a
    // positive number.
    float speed;
};

// Gives the event back because the listener can change it: `reject` tells whether the contact is
// to be dropped.
hkContactPointAddedEvent hit(X_CollisionListener& listener, const Impact& impact, const hkVector4& position) {
    hkContactPointAddedEvent event{
        impact.entity, impact.a, impact.b, {position, impact.normal}, impact.speed};
    listener.contactPointAdded(event);
    return event;
}

TEST(CollisionListener, KeepsTheHardestImpact) {
    World world;
    auto& floor = static_cast<hkRigidBody&>(*world.addFloor().getCollidable());
    X_RigidBodyDynamicObject& object = world.addCrate(at(0, 0.5f, 0));
    auto& crate = static_cast<hkRigidBody&>(*object.getCollidable());
    const hkVector4 up(0, 1, 0), place(1, -0.1f, 2); // the crate has entered the floor
    // The crate may come first or second. The normal always points from b to a, so it has to be
    // turned round with them.
    for (const bool crateIsA : {true, false}) {
        X_CollisionListener listener(L::RoomGeneric);
        const auto impact = [&](float speed) {
            return crateIsA ? Impact{crate, crate, floor, up, -speed}
                            : Impact{crate, floor, crate, -up, -speed};
        };
        // An impact of 2 is too weak to count. Of those after it, 4 must win over the later 3,
        // whose place would be (9, 0, 9).
        hit(listener, impact(2), place);
        EXPECT_FALSE(listener.hasCollided());
        hit(listener, impact(4), place);
        hit(listener, impact(3), {9, 0, 9});
        EXPECT_TRUE(listener.hasCollided());
        EXPECT_EQ(listener.getStrongestImpact(), 4);
        int material = 0;
        M_Matrix4x3 frame;
        EXPECT_TRUE(listener.evaluate(material, frame, 3.5f));
        EXPECT_TRUE(material == 6 || material == 7); // the top of the floor's box
        EXPECT_EQ(frame.rotation, M_Matrix3());
        // The contact was 0.1 below the floor's surface; the frame is moved up onto it, to y = 0.
        EXPECT_LT((frame.translation - M_Vector3(1, 0, 2)).length(), 1e-4f);
        // Evaluating used the impact up, so a second call finds nothing.
        EXPECT_FALSE(listener.evaluate(material, frame)); // once
    }
    X_CollisionListener other(L::RoomPlayer | L::Trigger);
    hit(other, {floor, floor, crate, -up, -5}, place);
    EXPECT_FALSE(other.hasCollided()); // objects are on none of its layers
}

TEST(CollisionListener, LetsIgnoredBodiesPassUntilTheyAreFreed) {
    World world;
    auto& floor = static_cast<hkRigidBody&>(*world.addFloor().getCollidable());
    X_RigidBodyDynamicObject& object = world.addCrate(at(0, 0.5f, 0));
    X_CollisionListener listener(~0u);
    listener.addIgnoredBody(&object);
    auto& crate = static_cast<hkRigidBody&>(*object.getCollidable());
    // The same two bodies meet in both events. Only when the floor is the entity is the ignored
    // crate the other one, and only then is the contact dropped.
    EXPECT_TRUE(hit(listener, {floor, floor, crate, {0, -1, 0}, -5}, {}).reject);
    EXPECT_FALSE(hit(listener, {crate, floor, crate, {0, -1, 0}, -5}, {}).reject);
    // Freeing must also take the body off the listener's list, which would otherwise hit a new
    // body at the same address.
    world.free(object);
    // Another may now lie where it was.
    X_RigidBodyDynamicObject& next = world.addCrate(at(0, 0.5f, 0));
    EXPECT_FALSE(
        hit(listener, {floor, floor, static_cast<hkRigidBody&>(*next.getCollidable()), {0, -1, 0}, -5}, {})
            .reject);
}

// --- as the game holds them

TEST(PhysicalDynamicObject, LiesStillUntilSomethingMovesIt) {
    World world;
    world.addFloor();
    X_PhysicalDynamicObject object(
        false, X_RigidBodyDynamicObject::allocateRigidBodyDynamicObject(world.addCrate(at(5, 0.5f, 0))),
        nullptr, 1);
    object.setState(false, true, false, false);
    object.moveToTransformation(at(0, 2, 0));
    world.run(0.5f);
    // Exactly 2, as the object has not fallen at all although nothing holds it up.
    EXPECT_EQ(object.getCurrentTransformation().translation.y, 2);
    EXPECT_FALSE(object.isActive());
    // The bullet hits the side at z = 0.5 and flies towards -z. This alone must wake the object,
    // which then falls to the floor.
    object.bulletCollided({0, 2, 0.5f}, {0, 0, -1}, 50);
    world.run(2);
    EXPECT_TRUE(object.isActive());
    EXPECT_NEAR(object.getCurrentTransformation().translation.y, 0.5f, 0.3f);

    const float before = object.getCurrentTransformation().translation.x;
    // The centre is 1 beside the object in x and level with it in z, so the push goes towards +x.
    object.pressureWave(400, {before - 1, 0.5f, object.getCurrentTransformation().translation.z});
    EXPECT_GT(object.getCurrentVelocity().x, 2);
    EXPECT_LT(object.getCurrentVelocity().x, 8);
}

TEST(PhysicalDynamicObject, ComesBackFromSavedGames) {
    World world;
    X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 5, 0));
    const auto make = [&](X_RigidBodyDynamicObject* body) {
        return std::make_unique<X_PhysicalDynamicObject>(false, body, nullptr, 3);
    };
    const auto copy = [&] { return X_RigidBodyDynamicObject::allocateRigidBodyDynamicObject(crate); };
    // The last one holds no body. It still has to write and read records, or the file would get
    // out of step.
    const auto object = make(copy()), other = make(copy()), dummy = make(nullptr);
    object->setState(true, true, false, false);
    object->moveToTransformation(at(0, 5, 0));
    world.run(0.5f);
    R_MemoryFile file(1000);
    object->save(file);
    object->save(file);
    dummy->save(file);
    dummy->save(file);
    file.toRead();
    other->load(file);
    EXPECT_TRUE(other->isActive());
    EXPECT_TRUE(other->collidesAgainstCharacters());
    EXPECT_FALSE(other->isKeyframed());
    EXPECT_EQ(other->getCurrentTransformation().translation, object->getCurrentTransformation().translation);
    EXPECT_NEAR(other->getCurrentVelocity().y, object->getCurrentVelocity().y, 1e-3f);
    // A body that is gone, and one that was not there yet.
    dummy->load(file);
    // The load before this one read a record of a body without having one. This one reads the
    // dummy's own first record, and the next gives the dummy's second to an object that does have
    // a body.
    dummy->load(file);
    other->load(file);
    EXPECT_FALSE(other->isActive());
    EXPECT_EQ(file.getRemaining(), 0u);
}

// Whether they hang, each where it was put, or have fallen into a pile.
TEST(PhysicalDynamicObject, LoadingLeavesAsleepWhatSlept) {
    World world;
    world.addFloor();
    X_RigidBodyDynamicObject& crate = world.addCrate(at(9, 0.5f, 0));
    std::vector<std::unique_ptr<X_PhysicalDynamicObject>> objects;
    const auto add = [&](bool active, const M_Matrix4x3& place) {
        objects.push_back(std::make_unique<X_PhysicalDynamicObject>(
            false, X_RigidBodyDynamicObject::allocateRigidBodyDynamicObject(crate), nullptr, 0.0f));
        objects.back()->moveToTransformation(place);
        objects.back()->setState(active, true, false, false);
    };
    // Boxes 1 wide with gaps of 0, 0.02 and 0.05 between them: touching, nearly touching and a
    // little apart.
    for (const float x : {0.0f, 1.0f, 2.02f, 3.07f}) add(false, at(x, 3, 0));
    for (const float y : {0.5f, 1.51f, 2.52f}) add(true, at(-5, y, 0));
    for (std::size_t i = 0; i < 4; ++i) objects[i]->setState(false, true, false, false);
    X_PhysicalLevelItem item(makeGeometry(makeBox({-0.1f, -0.1f, -0.1f}, {0.1f, 0.1f, 0.1f}), 0, true), 1, 0,
                             0.5f, nullptr, false);
    // The top of the first box is at 3.5 and the item reaches 0.1 down from its centre, so it
    // starts in contact and must not wake the box.
    item.addToSimulation(at(0, 3.6f, 0)); // on the first one
    world.run(5);
    std::vector<M_Matrix4x3> before;
    R_MemoryFile file(1000);
    for (const auto& object : objects) {
        before.push_back(object->getCurrentTransformation());
        // Asks the body, not the object: those in the pile have fallen asleep by themselves by
        // now.
        EXPECT_FALSE(object->getRigidBody()->isActive());
        object->save(file);
    }
    EXPECT_EQ(before[3].translation.y, 3);
    item.save(file);
    file.toRead();
    for (const auto& object : objects) object->load(file);
    item.load(file);
    world.run(2);
    for (std::size_t i = 0; i < objects.size(); ++i) {
        // The objects of the pile, from 4 on, were set active and still say so, although their
        // bodies were asleep when saved.
        EXPECT_EQ(objects[i]->isActive(), i >= 4);
        // Exactly equal: two seconds after loading, nothing may have moved even by a rounding
        // error.
        EXPECT_EQ(objects[i]->getCurrentTransformation(), before[i]) << i;
    }
}

// Although it sleeps when the lift begins to move, which may go faster than it falls.
TEST(RigidBody, StaysOnALiftThatHasStood) {
    for (const float speed : {-2.0f, -0.3f, 0.3f, 2.0f}) {
        World world;
        X_RigidBodyDynamicObject& lift = world.addCrate(at(0, -1, 0), 2);
        lift.setState(true, true);
        // Stands on the lift, whose top is at 0. The distance between the centres is 1 + 0.15 =
        // 1.15 and has to stay so while the lift moves.
        const X_RigidBodyDynamicObject& crate = world.addCrate(at(0.3f, 0.15f, 0), 0.3f);
        world.run(5);
        EXPECT_FALSE(crate.isActive());
        lift.setLinearVelocity({0, speed, 0});
        world.run(1);
        const float height = crate.getDisplayToWorldTranslation().y - lift.getDisplayToWorldTranslation().y;
        EXPECT_NEAR(height, 1.15f, 0.01f) << speed;
    }
}

// Nothing stops a lift. What lies below it gets out, or is still there when it rises.
TEST(RigidBody, IsNotPressedThroughTheFloor) {
    for (const int rate : {30, 60, 144})
        for (int i = 0; i < 6; ++i) {
            World world;
            world.addFloor();
            X_RigidBodyDynamicObject& lift = world.addCrate(at(0, 2, 0), 2);
            const float offset = static_cast<float>(i) * 0.15f;
            const X_RigidBodyDynamicObject& crate = world.addCrate(at(offset, 0.25f, offset / 2), 0.5f);
            lift.setState(true, true);
            for (int step = 0; step < 3 * rate; ++step) {
                // One second down, one at rest, one up. The underside of the lift starts at 1 and
                // so arrives at the floor, which leaves no room for the crate of 0.5 beneath it.
                lift.setLinearVelocity({0, step < rate ? -1.0f : step < 2 * rate ? 0.0f : 1.0f, 0});
                World::run(1 / static_cast<float>(rate));
            }
            // Lying on the floor its centre is at 0.25. Below 0.1 it would have been pressed well
            // into the floor.
            EXPECT_GT(crate.getDisplayToWorldTranslation().y, 0.1f) << offset << " at " << rate;
        }
}

TEST(RigidBody, IsStillThereWhenSomethingHeavyHasFallenOnIt) {
    for (int i = 0; i < 8; ++i) {
        World world;
        world.addFloor();
        const float offset = static_cast<float>(i) * 0.05f;
        const X_RigidBodyDynamicObject& key = world.addCrate(at(offset, 0.05f, offset / 2), 0.1f, 1);
        // Its underside starts at 1 and the top of the small one is at 0.1, so it has 0.9 to fall.
        // Offsets up to 0.35 keep the small one beneath it.
        world.addCrate(at(0, 1.5f, 0), 1, 1000);
        world.run(1.5f);
        EXPECT_GT(key.getDisplayToWorldTranslation().y, 0) << i;
    }
}

// As levels put them where they hang at the start.
TEST(PhysicalDynamicObject, DoesNotWakeWhatHangsBesideIt) {
    World world;
    const auto box = makeBox({-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f});
    std::vector<std::unique_ptr<X_PhysicalDynamicObject>> objects;
    for (int i = 0; i < 4; ++i) {
        auto* const body = X_RigidBodyDynamicObject::allocateRigidBodyDynamicObject(
            {makeGeometry(box, AnyObject, true)}, 50, 0, 0.5f, false, false, 0, "hanging");
        objects.push_back(std::make_unique<X_PhysicalDynamicObject>(false, body, nullptr, 0.0f));
        // The boxes are 1 wide and 1.01 apart, which leaves gaps of 0.01. Each is put to sleep
        // before the next is added, so every new one arrives beside one that already hangs.
        objects.back()->moveToTransformation(at(static_cast<float>(i) * 1.01f, 5, 0));
        objects.back()->setState(false, true, false, false);
    }
    world.run(1);
    for (const auto& object : objects)
        EXPECT_NEAR(object->getCurrentTransformation().translation.y, 5, 0.001f);
}

} // namespace
