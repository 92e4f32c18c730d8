/*
 * Drops, stacks, pushes, joins and squeezes bodies in a simulated world, then checks where they
 * lie, how fast they move and whether they sleep. Most tests build a fresh Level, add bodies to
 * it, let it run for some seconds and compare positions with heights worked out from the shapes'
 * sizes. The level's own floor is kept apart from its list of bodies, so where a test adds its own
 * ground first, that ground has index 0 and loops over the moving bodies begin at 1. Tests that
 * watch for a passing fault run one frame at a time and assert within the loop.
 */
#include "platform/physics/World.h"

#include "platform/physics/CollisionListener.h"
#include "platform/physics/System.h"
#include "platform/physics/tests/Fixtures.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cstring>
#include <string>

namespace {

using namespace physicstest;

// The components need not have unit length. With w at 1 the other three are the axis times the
// tangent of half the angle, so an x of 0.1 turns by about 0.2 radians and an x of 1 by a quarter
// turn.
hkTransform turned(const hkVector4& place, float x, float y, float z, float w) {
    return {hkQuaternion(x, y, z, w).getRotation(), place};
}

// Measures from the world-space box around the turned shape, so it gives 0 for a body resting on
// the floor wherever the body has its origin and whichever side it landed on.
float lowestPoint(const hkRigidBody& body) { return body.getShape()->getAabb(body.getTransform(), 0).min.y; }

// The shapes differ in how they can settle: boxes, hulls whose origin is a corner, and a plate
// with a post through it. Each starts tilted at a height of 2, so it has to tumble before it finds
// a side to lie on.
TEST(World, WhatFallsRestsOnTheFloorWithoutAGapAndStays) {
    const std::shared_ptr<const hkShape> shapes[] = {
        makeBox(1, 1, 1), makeBox(0.1f, 0.3f, 0.05f), makeHull(boxCorners({0, 0, 0}, {2, 0.5f, 1})),
        makeHull({{0, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0.3f, 0.8f, 0.3f}}),
        std::make_shared<hkListShape>(hkArray<std::shared_ptr<const hkShape>>{
            makeBox(1, 0.2f, 1),
            std::make_shared<hkTransformShape>(makeBox(0.2f, 1, 0.2f), at(0, 0.6f, 0))})};
    for (const auto& shape : shapes) {
        Level level;
        hkRigidBody& body = level.add(moving(shape, turned({0.3f, 2, 0.7f}, 0.1f, 0.2f, 0.3f, 1)));
        level.run(10);
        EXPECT_FALSE(body.isActive());
        // The tolerance holds both ways: neither a gap nor a sinking of more than 3 mm passes. The
        // pointer difference prints the index of the shape that failed.
        EXPECT_NEAR(lowestPoint(body), 0, 0.003f) << &shape - shapes;
        // A copy, taken once the body sleeps. The later comparison is exact, which holds only if a
        // sleeping body is not moved at all, not even by rounding.
        const hkTransform rest = body.getTransform();
        level.run(5);
        EXPECT_EQ(body.getTransform(), rest);
    }
}

// Two crates sleep on a keyframed support, and the support is then changed without touching the
// crates. The upper one is watched because it does not touch the support: waking has to reach it
// through the lower crate.
TEST(World, SleepersWakeWhenTheirSupportMovesOrGoes) {
    struct Listener final : hkActivationListener {
        void activated(hkRigidBody&) override { ++count; }
        int count = 0;
    };
    // Each change takes the support away in a different manner. The smallest drop comes from
    // "lowered": at 0.5 a second the support sinks by 0.5 in the second that follows, which brings
    // the upper crate from 2.75 to 2.25, below the limit of 2.5.
    const std::pair<const char*, void (*)(Level&, hkRigidBody&)> changes[] = {
        {"removed", [](Level& level, hkRigidBody& support) { level.world.remove(support); }},
        {"placed", [](Level&, hkRigidBody& support) { support.setTransform(at(9, 1, 0)); }},
        {"lowered",
         [](Level&, hkRigidBody& support) {
             support.setLinearVelocity({0, -0.5f, 0});
         }},
        {"made passable", [](Level&, hkRigidBody& support) { support.setCollisionFilterInfo(2); }},
        {"loosened", [](Level&, hkRigidBody& support) { support.setMotion(hkMotion::Dynamic); }}};
    for (const auto& [name, change] : changes) {
        Level level;
        hkLayerFilter filter;
        // The one pair this test enables is layer 1 with itself, and support and crates are put in
        // that layer. Giving the support the value 2 later takes it out of the pair, so the crates
        // fall through it.
        filter.enable(1, 1);
        level.world.setCollisionFilter(filter);
        hkRigidBodyInfo info = moving(makeBox(2, 0.5f, 2), at(0, 1, 0));
        info.motion = hkMotion::Keyframed;
        info.collisionFilterInfo = 1;
        hkRigidBody& support = level.add(info);
        hkRigidBodyInfo crate = moving(makeBox(1, 1, 1), at(0, 1.76f, 0));
        crate.collisionFilterInfo = 1;
        hkRigidBody& lower = level.add(crate);
        // Both crates start a centimetre or two too high. The support's top is at 1 + 0.25, so the
        // centres settle at 1.75 and 2.75.
        crate.transform = at(0, 2.77f, 0);
        hkRigidBody& upper = level.add(crate);
        Listener listener;
        upper.setActivationListener(&listener);
        level.run(6);
        ASSERT_FALSE(lower.isActive() || upper.isActive()) << name;
        ASSERT_NEAR(upper.getTransform().translation.y, 2.75f, 0.01f) << name;
        change(level, support);
        level.run(1);
        EXPECT_LT(upper.getTransform().translation.y, 2.5f) << name;
        // The listener is set while the crate is still awake, so the six seconds of settling add
        // nothing. A count of 1 means that it woke once and did not drop off and wake again while
        // falling.
        EXPECT_EQ(listener.count, 1) << name;
    }
}

TEST(World, APileOfTenStands) {
    for (const float size : {0.1f, 1.0f}) {
        Level level;
        // Crates are shifted sideways by 0, 0.1 or 0.2 of their size in turn, and start with gaps
        // of 3 percent between them. At size 1 the last begins at 0.5 + 1.03 * 9 = 9.77 and has to
        // end at 9.5, so the gaps must close without the pile sliding apart.
        for (int i = 0; i < 10; ++i)
            level.add(
                moving(makeBox(size, size, size), at(0.1f * size * static_cast<float>(i % 3),
                                                     size * (0.5f + 1.03f * static_cast<float>(i)), 0)));
        level.run(15);
        for (int i = 0; i < 10; ++i) {
            const hkRigidBody& crate = *level.bodies[i];
            // The tolerance grows with the size but not with the height in the pile, so overlaps
            // may not add up: the tenth crate is allowed as little error as the first.
            EXPECT_NEAR(crate.getTransform().translation.y, size * (0.5f + static_cast<float>(i)),
                        0.02f * size);
            EXPECT_FALSE(crate.isActive());
        }
    }
}

TEST(World, NothingPassesThroughTheFloorHoweverFast) {
    Mesh mesh;
    mesh.addFloor(800, 20);
    for (float size : {0.05f, 0.3f, 1.0f})
        for (float speed : {10.0f, 40.0f, 90.0f}) {
            Level level;
            // Without the level's own floor, nothing but the mesh can stop the body, and one that
            // gets through keeps falling and ends well below 0.
            level.world.remove(*level.floor);
            level.add(fixed(mesh.makeShape()));
            hkRigidBody& body = level.add(moving(makeBox(size, size, size), at(1.31f, 10, 0.2f)));
            // At 90 a body covers 1.5 in a sixtieth of a second, thirty times the smallest size
            // used here. Looking for overlaps at the end of each such step would miss the floor
            // altogether.
            body.setLinearVelocity({0, -speed, 0});
            level.run(4);
            EXPECT_GT(body.getTransform().translation.y, 0) << size << " at " << speed;
        }
}

// Also those that fly along with each other, as after a blast.
TEST(World, ABundleStopsAtAClosedDoor) {
    // The five boxes touch one another and move at the same speed, so each meets the door while in
    // contact with its neighbours. Starting 0.06 further back in each round changes the moment
    // within a step at which they arrive.
    for (int i = 0; i < 12; ++i) {
        Level level;
        level.add(fixed(makeBox(0.05f, 4, 4), at(0, 2, 0)));
        for (int j = 0; j < 5; ++j)
            level
                .add(moving(makeBox(0.1f, 0.1f, 0.1f),
                            at(-1 - 0.06f * static_cast<float>(i), 2 + 0.1f * static_cast<float>(j), 0)))
                .setLinearVelocity({4, 0, 0});
        level.run(1);
        // Index 0 is the door. Its centre is at x = 0 and the boxes come from the negative side,
        // so a positive x means that one went through.
        for (std::size_t j = 1; j < level.bodies.size(); ++j)
            EXPECT_LT(level.bodies[j]->getTransform().translation.x, 0) << i;
    }
}

TEST(World, SmallThingsStopAtAClosedDoor) {
    Level level;
    level.add(fixed(makeBox(0.03f, 4, 20), at(0, 2, 0)));
    // Sizes run from 0.008 to 0.0437 and so lie on both sides of the door's thickness of 0.03. The
    // speeds 1, 2 and 3 and the ten starting distances take turns, and the z positions keep the
    // things 0.15 apart along the door so that they do not meet.
    for (int i = 0; i < 120; ++i) {
        const float size = 0.008f + 0.0003f * static_cast<float>(i);
        level
            .add(moving(makeBox(size, size, size), at(-0.3f - 0.001f * static_cast<float>(i % 10), 1,
                                                      0.15f * static_cast<float>(i) - 9)))
            .setLinearVelocity({static_cast<float>(1 + i % 3), 1, 0});
    }
    level.run(1);
    for (std::size_t i = 1; i < level.bodies.size(); ++i)
        EXPECT_LT(level.bodies[i]->getTransform().translation.x, 0) << i;
}

TEST(World, BodiesLieOnFloorsOfAnySize) {
    Mesh mesh;
    // A corner and the two edges that leave it. As in the other calls here, the first edge crossed
    // with the second points to the side on which bodies lie: (0, 0, 10) x (600, 0, 0) = (0, 6000,
    // 0), which is up. Swapping the edges would turn the surface over.
    mesh.addRectangle({-300, 0, -5}, {0, 0, 10}, {600, 0, 0});
    Level level;
    level.world.remove(*level.floor);
    const hkRigidBody& street = level.add(fixed(mesh.makeShape()));
    const std::shared_ptr<const hkShape> forms[] = {
        makeBox(0.1f, 0.1f, 0.1f), makeBox(0.3f, 0.1f, 0.3f),
        std::make_shared<hkCapsuleShape>(hkVector4(0, 0, 0), hkVector4(0.4f, 0, 0), 0.05f)};
    // The bodies stand 10 apart from x = -295 to 295, nearly the whole length of the street. The
    // first thirty just drop, the others are thrown down at 20, so both gentle and hard landings
    // happen far from the middle, where floats are coarser.
    for (int i = 0; i < 60; ++i)
        level.add(moving(forms[i % 3], at(static_cast<float>(10 * i - 295), 0.5f, 1)))
            .setLinearVelocity({0, i < 30 ? 0.0f : -20.0f, 0});
    level.run(5);
    for (std::size_t i = 1; i < level.bodies.size(); ++i) {
        // One height serves for the three forms: both boxes are 0.1 high and the capsule has a
        // radius of 0.05, with its origin on its axis.
        EXPECT_NEAR(level.bodies[i]->getTransform().translation.y, 0.05f, 0.01f) << i;
        // The street takes index 0, so the body made from forms[k] has an index whose remainder is
        // k + 1, and the capsules, which are forms[2], end up with remainder 0.
        EXPECT_FALSE(i % 3 != 0 && hkIsPenetrating(*level.bodies[i], street)) << i; // capsules roll on
    }
}

TEST(World, LimbsAndBallsLieStill) {
    const std::shared_ptr<const hkShape> forms[] = {
        std::make_shared<hkSphereShape>(0.05f),
        std::make_shared<hkCapsuleShape>(hkVector4(0, 0, 0), hkVector4(0.4f, 0, 0), 0.05f)};
    for (const bool onPlate : {false, true}) {
        Level level;
        if (onPlate) {
            // The new floor is built before the assignment destroys the old one, and it has to be
            // added by hand, because the level knew only the floor it was made with. The plate is
            // 0.2 thick with its centre at -0.1, so its top is again at 0 and the same heights can
            // be expected.
            level.floor = std::make_unique<hkRigidBody>(fixed(makeBox(40, 0.2f, 40), at(0, -0.1f, 0)));
            level.world.add(*level.floor);
        }
        for (int i = 0; i < 20; ++i)
            level.add(moving(forms[i % 2], at(static_cast<float>(i) - 9.7f, 0.2f, 1.3f)));
        level.run(5);
        for (const auto& body : level.bodies) {
            // Round things may creep on, so the speed is limited here and sleep is not asked for.
            EXPECT_LT(body->getLinearVelocity().length3(), 0.1f) << onPlate;
            EXPECT_NEAR(body->getTransform().translation.y, 0.05f, 0.003f) << onPlate;
        }
    }
}

TEST(World, BallsRollOverAFloorWithoutHopping) {
    Level level;
    for (int i = 0; i < 10; ++i) {
        const float radius = 0.05f + 0.02f * static_cast<float>(i), speed = 6;
        hkRigidBody& ball = level.add(moving(std::make_shared<hkSphereShape>(radius),
                                             at(-9, radius, static_cast<float>(i) * 1.3f - 6)));
        ball.setLinearVelocity({speed, 0, 0});
        // This spin makes the ball roll without sliding: at its lowest point the spin adds -speed,
        // which cancels the forward motion. The smallest ball, of radius 0.05, turns at 120
        // radians a second. Friction then has nothing to change, and a hop can come only from the
        // contacts with the floor.
        ball.setAngularVelocity({0, 0, -speed / radius});
    }
    for (int i = 0; i < 120; ++i) {
        level.run(1 / 60.0f);
        // Asked after each frame, since a ball that hops has come down again by the end.
        for (const auto& ball : level.bodies) ASSERT_LT(lowestPoint(*ball), 0.01f) << i;
    }
}

TEST(World, LimbsRollOverTheEdgesOfLongTriangles) {
    Mesh hall;
    // Four squares that meet at x = 0 and z = 0, so limbs in the middle cross edges shared by
    // triangles 34 long.
    hall.addRectangle({-34, 0, -34}, {0, 0, 34}, {34, 0, 0});
    hall.addRectangle({-34, 0, 0}, {0, 0, 34}, {34, 0, 0});
    hall.addRectangle({0, 0, -34}, {0, 0, 34}, {34, 0, 0});
    hall.addRectangle({0, 0, 0}, {0, 0, 34}, {34, 0, 0});
    Level level;
    level.world.remove(*level.floor);
    level.add(fixed(hall.makeShape()));
    const auto limb = std::make_shared<hkCapsuleShape>(hkVector4(0, 0, 0), hkVector4(0.3f, 0, 0), 0.08f);
    for (int i = 0; i < 40; ++i) {
        // Even limbs start 0.2 beside the edge at z = 0 and, at half a unit a second, reach it
        // after about 0.4 seconds. Odd ones start close to the line x = z, which runs from corner
        // to corner of two of the squares. Each limb is turned a little further than the one
        // before, so the edges are met at many angles.
        const float along = 0.5f * static_cast<float>(i) - 10, turn = 0.1f * static_cast<float>(i);
        level.add(moving(limb, turned({along, 0.08f, i % 2 ? along + 0.2f : 0.2f}, 0, turn, 0, 1), 5))
            .setLinearVelocity({0, 0, -0.5f});
    }
    for (int i = 0; i < 300; ++i) {
        level.run(1 / 60.0f);
        for (std::size_t k = 1; k < level.bodies.size(); ++k)
            ASSERT_GT(lowestPoint(*level.bodies[k]), -0.02f) << k << " at " << i;
    }
}

// As a crate is placed whose model has its origin in the middle.
TEST(World, WhatBeginsHalfInTheFloorComesUp) {
    for (const float height : {0.01f, 0.1f, 0.3f}) {
        Level level;
        for (int i = 0; i < 8; ++i) {
            const float x = static_cast<float>(i);
            // The box has its origin in its middle and is placed at 0, so half its height is below
            // the floor. At a height of 0.3 it must rise by 0.15, and not be thrown off or pushed
            // out below.
            level.add(moving(makeBox(0.2f, height, 0.3f), at(1.37f * x - 5, 0, 0.21f * x)));
        }
        level.run(4);
        for (const auto& body : level.bodies)
            EXPECT_NEAR(body->getTransform().translation.y, height / 2, 0.01f) << height;
    }
}

// It must not be thrown up because its end is lower than what its middle lies on.
TEST(World, APlankRestsOnARailing) {
    for (const float tilt : {-0.2f, 0.1f, 0.2f}) {
        Level level;
        Mesh railing;
        railing.addRectangle({-3, 0.5f, -0.05f}, {0, 0, 0.1f}, {6, 0, 0});
        level.add(fixed(railing.makeShape()));
        // The plank reaches 1 to each side of the railing, so a tilt of 0.2 puts one end about 0.2
        // lower than the middle, well below the railing's top at 0.5. Taking that for depth of
        // overlap would lift the plank by as much; the limit in the loop allows 0.01 above where
        // it starts.
        const hkRigidBody& plank =
            level.add(moving(makeBox(0.3f, 0.04f, 2), turned({0, 0.54f, 0}, tilt / 2, 0, 0, 1)));
        for (int i = 0; i < 60; ++i) {
            level.run(1 / 60.0f);
            ASSERT_LT(plank.getTransform().translation.y, 0.55f) << tilt;
        }
    }
}

// Letters and cards turn fast, and sink deeper than their middle without being pressed.
TEST(World, ThinThingsStayAboveGutters) {
    Mesh gutter;
    // Two slopes that fall from 0.5 at z = -5 and z = 5 to a valley at z = 0, so no part of the
    // ground is lower than 0.
    gutter.addRectangle({-50, 0.5f, -5}, {0, -0.5f, 5}, {100, 0, 0});
    gutter.addRectangle({-50, 0, 0}, {0, 0.5f, 5}, {100, 0, 0});
    // The first entry settles the type of the list, and the braced ones are converted to it. The
    // numbers are multipliers: 7 and 8 give a speed of 2.59 and a z of -0.72.
    for (const auto& [turn, along] : {std::pair(7, 8), {4, 9}, {16, 11}, {6, 13}}) {
        Level level;
        level.world.remove(*level.floor);
        level.add(fixed(gutter.makeShape()));
        const float speed = 0.37f * static_cast<float>(turn), z = 0.41f * static_cast<float>(along) - 4;
        hkRigidBody& letter = level.add(moving(makeBox(0.06f, 0.01f, 0.09f), at(0, 1.5f, z), 0.1f));
        letter.setAngularVelocity({speed, 0, 3 - speed});
        level.run(4);
        EXPECT_GE(letter.getTransform().translation.y, 0) << turn;
    }
}

TEST(World, LettersComeToRestInGutters) {
    Mesh gutters;
    // The step of 0.5 is exact in binary, so the loop makes exactly 20 gutters, from x = -5 to 5.
    // Each falls from 0.65 to a valley at 0.5 and rises again within its half unit.
    for (float x = -5; x < 5; x += 0.5f) {
        gutters.addRectangle({x, 0.65f, -10}, {0, 0, 20}, {0.25f, -0.15f, 0});
        gutters.addRectangle({x + 0.25f, 0.5f, -10}, {0, 0, 20}, {0.25f, 0.15f, 0});
    }
    Level level;
    level.add(fixed(gutters.makeShape()));
    for (int i = 0; i < 50; ++i) {
        const float x = static_cast<float>(i % 5), z = static_cast<float>(i / 5);
        level.add(moving(makeBox(0.25f, 0.004f, 0.15f),
                         turned({1.7f * x - 3.5f, 1.5f, 1.7f * z - 8}, 0.3f * x - 1, 0.2f, 0.2f * z - 1, 1)));
    }
    // A gutter's valley lies 0.25 from its start, so x = i - 4.75 puts each beam right above one:
    // -4.75, -3.75 and so on. At z = 9 they reach from 8.25 to 9.75 and stay clear of where the
    // letters are dropped.
    for (int i = 0; i < 10; ++i) // both sides carry a beam at the same places
        level.add(moving(makeBox(0.06f, 0.06f, 1.5f), at(static_cast<float>(i) - 4.75f, 0.8f, 9)));
    level.run(12);
    // A few rock on an edge.
    EXPECT_LT(std::count_if(level.bodies.begin(), level.bodies.end(),
                            [](const auto& body) { return body->isActive(); }),
              15);
    for (std::size_t i = 1; i < level.bodies.size(); ++i)
        EXPECT_GT(level.bodies[i]->getTransform().translation.y, 0.5f) << i;
}

TEST(World, NoLetterFallsThroughStairs) {
    Level level;
    level.world.remove(*level.floor);
    Mesh stairs;
    stairs.addRectangle({-9, 0, -40}, {0, 0, 80}, {9, 0, 0});
    // Each step adds an upright face and the tread on top of it, 0.2 high and 0.3 deep. The
    // uprights face towards negative x, the side from which the stairs go up.
    for (int i = 0; i < 12; ++i) {
        const float step = static_cast<float>(i);
        stairs.addRectangle({0.3f * step, 0.2f * step, -40}, {0, 0, 80}, {0, 0.2f, 0});
        stairs.addRectangle({0.3f * step, 0.2f * (step + 1), -40}, {0, 0, 80}, {0.3f, 0, 0});
    }
    level.add(fixed(stairs.makeShape()));
    // The sines give each letter a different attitude that is the same in each run, so a failure
    // can be repeated. The letters are 3 mm thick and are dropped over the steps between x = 1.5
    // and 2.45.
    for (int i = 0; i < 200; ++i) {
        const float turn = static_cast<float>(i), along = 0.05f * static_cast<float>(i % 20);
        level.add(moving(makeBox(0.2f, 0.003f, 0.15f),
                         turned({1.5f + along, 3.5f, 0.38f * turn - 38}, std::sin(turn), std::sin(2 * turn),
                                std::sin(3 * turn), 1),
                         0.1f));
    }
    level.run(5);
    for (const auto& body : level.bodies) EXPECT_GE(body->getTransform().translation.y, 0);
}

TEST(World, PlanksComeToRestOnStairs) {
    Level level;
    level.world.remove(*level.floor);
    Mesh stairs;
    for (int i = 0; i < 16; ++i) {
        const float step = static_cast<float>(i);
        // The steps are 0.6 deep, so a plank of 1.8 is as long as three of them and may lie on
        // several edges at once.
        stairs.addRectangle({0.6f * step, 0.2f * step, -40}, {0, 0, 80}, {0, 0.2f, 0});
        stairs.addRectangle({0.6f * step, 0.2f * (step + 1), -40}, {0, 0, 80}, {0.6f, 0, 0});
    }
    level.add(fixed(stairs.makeShape()));
    for (int i = 0; i < 40; ++i) {
        const float turn = static_cast<float>(i);
        level.add(moving(makeBox(1.8f, 0.04f, 0.3f),
                         turned({5, 3.5f, 1.9f * turn - 37}, 0.3f * std::sin(turn), std::sin(2 * turn),
                                0.3f * std::sin(3 * turn), 1),
                         8));
    }
    level.run(12);
    EXPECT_LT(std::count_if(level.bodies.begin(), level.bodies.end(),
                            [](const auto& body) { return body->isActive(); }),
              6);
}

// It touches a hundred triangles, and four points must carry it.
TEST(World, BeamsComeToRestOnFloorsOfSmallTriangles) {
    Level level;
    level.world.remove(*level.floor);
    Mesh floor;
    floor.addFloor(14, 56);
    // The corners lie on one line, so the cross product of the edges is zero and gives no normal.
    // The line is the diagonal x = z, and four of the beams have their centres above it, so they
    // do meet this triangle.
    floor.add({-7, 0, -7}, {}, {7, 0, 7}); // levels have some without an area
    level.add(fixed(floor.makeShape()));
    for (int i = 0; i < 16; ++i) {
        const float x = static_cast<float>(i % 4), z = static_cast<float>(i / 4);
        level.add(moving(makeBox(3, 0.09f, 0.09f),
                         turned({3.4f * x - 5.1f, 0.07f, 3.4f * z - 5.1f}, 0, 0.2f * x + 0.7f * z, 0, 1)));
    }
    level.run(5);
    for (const auto& body : level.bodies) {
        EXPECT_FALSE(body->isActive());
        // The mesh itself is the first body and stays at 0; the beams rest at half their thickness
        // of 0.09. They start 0.025 above that height.
        EXPECT_NEAR(body->getTransform().translation.y, body == level.bodies.front() ? 0 : 0.045f, 0.002f);
    }
}

// Of a window, upright.
std::shared_ptr<const hkShape> makeFrame() {
    const auto bar = [](float width, float height, float x, float y) {
        return std::make_shared<hkTransformShape>(makeBox(width, height, 0.02f), at(x, y, 0));
    };
    return std::make_shared<hkListShape>(hkArray<std::shared_ptr<const hkShape>>{
        bar(1, 0.02f, 0, 0.5f), bar(1, 0.02f, 0, -0.5f), bar(0.02f, 1, 0.5f, 0), bar(0.02f, 1, -0.5f, 0)});
}

TEST(World, ThinThingsStayOnTheFloor) {
    for (const std::shared_ptr<const hkShape>& shape : std::initializer_list<std::shared_ptr<const hkShape>>{
             makeBox(1, 0.01f, 1), makeBox(0.2f, 0.03f, 0.3f), makeBox(0.04f, 0.008f, 0.04f), makeFrame()})
        for (float tilt = 0; tilt < 3; tilt += 0.2f) {
            Level level;
            const hkRigidBody& body =
                level.add(moving(shape, turned({0.3f, 1, 0.7f}, tilt, 0.2f, 0.3f, 1), 1));
            level.run(5);
            // The centre of mass is asked for because a thin body may tip through the floor edge
            // first; once more than half of it is below, this goes negative.
            EXPECT_GE(body.getCenterOfMass().y, 0) << tilt;
            EXPECT_LT(body.getAngularVelocity().length3(), 0.1f) << tilt;
        }
}

TEST(World, LettersLieOnALargeTable) {
    Level level;
    // The table is 0.4 thick and its centre is at 0.8, which puts its top at 1, the height that
    // the lowest points are compared with.
    level.add(fixed(makeBox(30, 0.4f, 30), at(0, 0.8f, 0)));
    for (int i = 0; i < 100; ++i) {
        const float x = static_cast<float>(i % 10), z = static_cast<float>(i / 10);
        hkRigidBody& letter =
            level.add(moving(makeBox(0.04f, 0.008f, 0.04f),
                             turned({x - 5, 2, z - 5}, 0.3f * x - 1, 0.2f, 0.2f * z - 1, 1), 0.1f));
        letter.setAngularVelocity({x - 5, 0, z - 5});
    }
    level.run(5);
    for (std::size_t i = 1; i < level.bodies.size(); ++i)
        EXPECT_NEAR(lowestPoint(*level.bodies[i]), 1, 0.002f) << i;
}

TEST(World, AFrameFallsOverAPost) {
    Level level;
    Mesh top;
    top.addRectangle({-0.05f, 0.7f, -0.05f}, {0, 0, 0.1f}, {0.1f, 0, 0});
    level.add(fixed(top.makeShape()));
    // An x and w of 1 make a quarter turn, which lays the upright frame flat with its opening
    // above the post. The frame has to drop past the top at 0.7 down to the floor; if the opening
    // counted as filled, it would hang on the post.
    const hkRigidBody& frame = level.add(moving(makeFrame(), turned({0, 1, 0}, 1, 0, 0, 1)));
    level.run(2);
    EXPECT_NEAR(lowestPoint(frame), 0, 0.003f);
}

TEST(World, RocksComeToRest) {
    Level level;
    for (int i = 0; i < 100; ++i) {
        hkArray<hkVector4> corners;
        // Rocks get 5 to 12 corners. Steps of 2.4 radians spread these around the upright axis,
        // and the other factor within the cosine keeps their heights from repeating along with
        // them.
        for (int k = 0; k < 5 + i % 8; ++k) {
            const float turn = static_cast<float>(i) + 2.4f * static_cast<float>(k);
            corners.emplace_back(0.3f * std::sin(turn), 0.2f * std::cos(1.7f * turn), 0.3f * std::cos(turn));
        }
        level.add(moving(makeHull(corners), at(1.7f * static_cast<float>(i % 10) - 8, 1,
                                               1.7f * static_cast<float>(i / 10) - 8)));
    }
    level.run(8);
    for (std::size_t i = 0; i < level.bodies.size(); ++i) EXPECT_FALSE(level.bodies[i]->isActive()) << i;
}

TEST(World, SlidingBodiesDoNotCatchOnTheEdgesOfTriangles) {
    Level level;
    hkRigidBody& crate = level.add(moving(makeBox(1, 1, 1), at(-10, 0.5f, 0.7f)));
    crate.setLinearVelocity({12, 0, 0});
    float leastUpright = 1;
    // The four seconds are more than the slide needs: at 12 and a friction of 0.5 it lasts 12 /
    // (0.5 * 9.81) = 2.4 seconds and covers 144 / 9.81 = 14.7.
    for (int i = 0; i < 240; ++i) {
        level.run(1 / 60.0f);
        // The y of the crate's own upward axis is the cosine of its lean. The least value is kept,
        // as a crate that trips may fall back upright; 0.99 stands for about 8 degrees.
        leastUpright = std::min(leastUpright, crate.getTransform().rotation.columns[1].y);
    }
    EXPECT_GT(leastUpright, 0.99f);
    // As far as friction lets it: v * v / (2 * 0.5 * g).
    EXPECT_NEAR(crate.getTransform().translation.x, -10 + 14.7f, 1.5f);
}

TEST(World, KeyframedBodiesKeepTheirVelocityAndCarryOthers) {
    Level level;
    hkRigidBodyInfo info = moving(makeBox(4, 0.5f, 4), at(0, 1, 0));
    info.motion = hkMotion::Keyframed;
    hkRigidBody& lift = level.add(info);
    // Far heavier than a usual crate, to show that a load does not slow a keyframed body. After
    // three seconds the lift has gone 1.5 aside and 3 up, its top is at 4.25, and the crate's
    // centre has to be half a unit above that.
    hkRigidBody& crate = level.add(moving(makeBox(1, 1, 1), at(0.5f, 1.76f, 0), 5000));
    lift.setLinearVelocity({0.5f, 1, 0});
    level.run(3);
    EXPECT_EQ(lift.getLinearVelocity(), hkVector4(0.5f, 1, 0));
    EXPECT_NEAR(lift.getTransform().translation.x, 1.5f, 1e-3f);
    EXPECT_NEAR(lift.getTransform().translation.y, 4, 1e-3f);
    EXPECT_NEAR(crate.getTransform().translation.x, 2, 0.15f);
    EXPECT_NEAR(crate.getTransform().translation.y, 4.75f, 0.02f);
    EXPECT_EQ(lift.getMass(), 0);
}

TEST(World, WhatADoorPressesAgainstAWallDoesNotShootAway) {
    for (int i = 0; i < 20; ++i) {
        Level level;
        level.add(fixed(makeBox(4, 3, 0.4f), at(-3, 1.5f, 0)));
        hkRigidBodyInfo info = moving(makeBox(2, 2.4f, 0.2f), at(2, 1.25f, 0));
        info.motion = hkMotion::Keyframed;
        hkRigidBody& door = level.add(info);
        // The wall's face is at x = -1 and the door's at x = 1. At 0.5 a second the gap of 2
        // closes after four seconds, yet the door goes on for a fifth. The crate then has no place
        // where it overlaps neither, and must not answer with a burst of speed.
        const float turn = static_cast<float>(i) * 0.04f, aside = static_cast<float>(i % 5) * 0.1f - 0.2f,
                    size = 0.3f + 0.02f * static_cast<float>(i);
        const hkRigidBodyInfo crate =
            moving(makeBox(size, size, size), turned({0, size / 2, aside}, 0, turn, 0, 1), 40);
        const hkRigidBody& first = level.add(crate);
        // Every second round adds a crate whose side reaches past x = 1, so it overlaps the door
        // from the start.
        if (i % 2) level.add(crate).setTransform(at(0.9f, size / 2, -aside)); // behind it
        door.setLinearVelocity({-0.5f, 0, 0});
        // Steps the world directly, to see the speed after each single step; a burst could be over
        // by the end of a longer run.
        for (int step = 0; step < 5 * 144; ++step) {
            level.world.step(1 / 144.0f);
            ASSERT_LT(first.getLinearVelocity().length3(), 4) << i;
        }
    }
}

TEST(World, WhatALiftPressesOntoTheFloorStaysAboveIt) {
    for (int i = 0; i < 20; ++i) {
        Level level;
        hkRigidBodyInfo info = moving(makeBox(2, 0.2f, 2), at(0, 2, 0));
        info.motion = hkMotion::Keyframed;
        hkRigidBody& lift = level.add(info);
        const hkRigidBody& small = level.add(moving(
            makeBox(0.4f, 0.4f, 0.4f), turned({0, 0.2f, 0}, 0, static_cast<float>(i) * 0.04f, 0, 1), 20));
        level.add(moving(makeBox(0.8f, 0.8f, 0.8f), at(0, 0.8f, 0), 40)); // on top
        // The lift's underside starts at 1.9, meets the upper crate's top at 1.2 after 0.7 seconds
        // and is at -0.1 in the end. The small crate is pressed down through the larger one, and
        // its centre may still not go below the floor.
        lift.setLinearVelocity({0, -1, 0});
        level.run(2);
        EXPECT_GT(small.getCenterOfMass().y, 0) << i;
    }
}

TEST(World, ALoadStaysWhereItIsWhenAGateMovesBesideIt) {
    Level level;
    // The gate's near face is at 0.598 and the pallet's side at 0.6, so they overlap by 2 mm,
    // while the load itself ends at 0.4 and does not touch the gate. The gate's rubbing reaches
    // the load through the pallet alone.
    hkRigidBodyInfo info = moving(makeBox(0.2f, 3, 1), at(0.698f, 1.5f, 0));
    info.motion = hkMotion::Keyframed;
    hkRigidBody& gate = level.add(info);
    level.add(moving(makeBox(1.2f, 0.2f, 1.2f), at(0, 0.1f, 0), 15)); // the pallet below it
    const hkRigidBody& load = level.add(moving(makeBox(0.8f, 0.8f, 0.8f), at(0, 0.6f, 0), 400));
    for (int second = 0; second < 12; ++second) {
        gate.setLinearVelocity({0, second % 2 ? 0.5f : -0.5f, 0});
        level.run(1);
    }
    EXPECT_LT((load.getTransform().translation - hkVector4(0, 0.6f, 0)).length3(), 0.03f);
}

TEST(World, ImpulsesMoveABodyAboutItsCentreOfMass) {
    hkWorld world{{}};
    // Its own place is a corner; the centre lies at (1, 0.5, 0.5).
    hkRigidBody body(moving(makeHull(boxCorners({0, 0, 0}, {2, 1, 1})), at(5, 0, 0), 4));
    world.add(body);
    EXPECT_NEAR((body.getCenterOfMass() - hkVector4(6, 0.5f, 0.5f)).length3(), 0, 1e-4f);
    // The impulse acts 1 beside the centre of mass. The body gains 8 / 4 = 2 upwards, and a spin
    // of 8 over the inertia 4 * (2 * 2 + 1 * 1) / 12, which is 4.8. A point 1 to the other side
    // then moves at 2 - 4.8 = -2.8.
    body.applyPointImpulse({0, 8, 0}, {7, 0.5f, 0.5f});
    EXPECT_NEAR(body.getLinearVelocity().y, 2, 1e-4f);
    EXPECT_NEAR(body.getAngularVelocity().z, 8 / (4 * 5 / 12.0f), 1e-3f); // the impulse over the inertia
    EXPECT_NEAR(body.getPointVelocity({5, 0.5f, 0.5f}).y, 2 - body.getAngularVelocity().z, 1e-4f);
    // This is exactly the body's weight, so the next step leaves the speed at 2. The step after
    // that takes off 9.81 * 0.01, which shows that a force lasts for one step and has to be given
    // again.
    body.applyForce({0, 4 * 9.81f, 0}, body.getCenterOfMass());
    world.step(0.01f);
    EXPECT_NEAR(body.getLinearVelocity().y, 2, 1e-3f);
    world.step(0.01f); // without the force
    EXPECT_NEAR(body.getLinearVelocity().y, 2 - 0.0981f, 1e-3f);
}

// As somebody who stands on it does.
TEST(World, ACrateThatIsPressedBesideItsMiddleStays) {
    for (const float rate : {30.0f, 85.0f, 200.0f}) {
        Level level;
        hkRigidBody& crate = level.add(moving(makeBox(1, 1, 1), at(0, 0.5f, 0), 30));
        crate.setLinearVelocity({-0.1f, 0, 0.1f}); // of which no friction may leave anything
        for (int i = 0; i < 5 * rate; ++i) {
            // Applied anew before each step, because a force does not outlast one. It is about six
            // times the crate's weight and acts above its base, beside the middle, so the crate
            // must neither tip nor creep.
            crate.applyForce({0, -1800, 0}, {0.2f, 1, 0.1f});
            level.world.step(1 / rate);
        }
        EXPECT_LT((crate.getTransform().translation - hkVector4(0, 0.5f, 0)).length3(), 0.005f) << rate;
    }
}

// Records what a body hears of its contacts and gives each the same verdict. Approaching speeds
// are negative, so the fastest impact is the minimum.
struct Impacts final : hkCollisionListener {
    void contactPointAdded(hkContactPointAddedEvent& event) override {
        ++count;
        fastest = std::min(fastest, event.projectedVelocity);
        // The normal points from bodyB towards bodyA. The listening crate may be either one, so
        // the sign is turned until up means away from the floor. Only the first contact is checked
        // this way, since later ones may come from a crate that has begun to tip.
        const float up = &event.entity == &event.bodyA ? 1.0f : -1.0f;
        if (count == 1) {
            EXPECT_NEAR(event.contact.separatingNormal.y * up, 1, 0.01f);
        }
        event.reject = reject;
    }
    bool reject = false;
    int count = 0;
    float fastest = 0;
};

TEST(World, CollisionListenersHearOfImpactsAndMayRejectThem) {
    for (const auto& [reject, height] : {std::pair(false, 1.0f), {true, 1.0f}, {true, 0.01f}})
        for (float speed : {5.0f, 60.0f}) {
            Level level;
            hkRigidBody& crate = level.add(moving(makeBox(1, height, 1), at(0.3f, 3, 0.7f)));
            crate.setLinearVelocity({0, -speed, 0});
            Impacts impacts;
            impacts.reject = reject;
            crate.setCollisionListener(&impacts);
            level.run(0.7f);
            EXPECT_GT(impacts.count, 0);
            if (!reject) {
                // The crate's underside falls 2.5, from 3 - 0.5 to the floor. A start at 5 gives
                // sqrt(25 + 49) = 8.6 on impact. The height of 1 is built into that 2.5, and the
                // thin box is left out because it is used only with rejection.
                EXPECT_NEAR(impacts.fastest, -std::sqrt(speed * speed + 2 * 9.81f * 2.5f), 0.3f);
            }
            // If its contacts are rejected the crate falls on through the floor: even at 5 it gets
            // to 3 - 3.5 - 2.4 = -2.9 in the 0.7 seconds.
            EXPECT_EQ(crate.getTransform().translation.y < -1, reject) << height << " at " << speed;
        }
}

TEST(World, BodiesOfManyPartsReportTooManyContacts) {
    struct Listener final : hkContactOverflowListener {
        void contactOverflow(hkCollidable& a, hkCollidable& b, int pointCount) override {
            EXPECT_NE(&a, &b);
            points = pointCount;
        }
        int points = 0;
    } listener;
    Level level;
    hkArray<std::shared_ptr<const hkShape>> feet;
    // Sixteen feet with four corners each make 64 points when they stand flat. That is below the
    // first limit of 250 and above the second of 30, so the same body is silent at first and
    // reported later.
    for (int i = 0; i < 16; ++i)
        feet.push_back(std::make_shared<hkTransformShape>(
            makeBox(0.3f, 0.3f, 0.3f), at(static_cast<float>(i % 4), 0, static_cast<float>(i / 4))));
    level.add(moving(std::make_shared<hkListShape>(std::move(feet)), at(0, 0.16f, 0)));
    level.world.setContactOverflowListener(&listener, 250);
    level.run(1);
    EXPECT_EQ(listener.points, 0);
    level.world.setContactOverflowListener(&listener, 30);
    level.run(1);
    EXPECT_GT(listener.points, 30);
}

// The bits of all bodies after many steps of a busy world.
std::string runBusyWorld() {
    Level level;
    const std::shared_ptr<const hkShape> shapes[] = {
        makeBox(1, 1, 1), std::make_shared<hkSphereShape>(0.4f),
        std::make_shared<hkCapsuleShape>(hkVector4(0, -0.5f, 0), hkVector4(0, 0.5f, 0), 0.3f),
        makeHull({{0, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0.3f, 0.8f, 0.3f}})};
    hkPhantom phantom(shapes[0], at(0, 1, 0), 0, nullptr);
    level.world.add(phantom);
    for (int i = 0; i < 80; ++i) {
        const float f = static_cast<float>(i);
        level.add(
            moving(shapes[i % 4], turned({std::fmod(f * 0.7f, 5.0f), 1 + f * 0.4f, std::fmod(f * 1.3f, 4.0f)},
                                         std::fmod(f, 3.0f), 1, 2, 3)));
    }
    for (int i = 0; i < 1000; ++i) {
        level.run(1 / 60.0f);
        if (i == 300) level.bodies.erase(level.bodies.begin() + 5);
        phantom.setTransform(at(static_cast<float>(i % 10), 1, 0));
    }
    std::string bits;
    for (const auto& body : level.bodies) {
        const hkTransform place = body->getTransform();
        bits.append(reinterpret_cast<const char*>(&place), sizeof place);
    }
    return bits;
}

TEST(World, TheSameStepsGiveTheSameBits) {
    const std::string first = runBusyWorld();
    // Blocks of odd sizes make the next ones lie elsewhere, and in another order.
    std::vector<std::vector<char>> blocks;
    // Disturbs the heap between two runs. As 7 and 4000 share no factor, i * 7 % 4000 picks a
    // different block each time, so 1334 of them are freed in a scattered order. Swapping with an
    // empty vector gives the memory back, which clear would not. A world whose results hang on the
    // order of addresses would then differ.
    for (int i = 0; i < 4000; ++i) blocks.emplace_back(i * 37 % 900 + 1);
    for (std::size_t i = 0; i < blocks.size(); i += 3)
        std::vector<char>().swap(blocks[i * 7 % blocks.size()]);
    EXPECT_EQ(runBusyWorld(), first);
}

TEST(World, RagdollsStayJoinedWithinTheirLimits) {
    Level level;
    // A body with two legs of two parts each, dropped on its side.
    const auto limb =
        std::make_shared<hkCapsuleShape>(hkVector4(0, -0.08f, 0), hkVector4(0, -0.35f, 0), 0.06f);
    const auto trunk = std::make_shared<hkCapsuleShape>(hkVector4(0, 0.1f, 0), hkVector4(0, 0.5f, 0), 0.15f);
    const hkTransform fallen = turned({0, 2, 0}, 0.5f, 0.1f, 0.6f, 0.6f);
    // Out of the child along its length, and bending about the character's side.
    const hkRotation axes{{{0, -1, 0}, {1, 0, 0}, {0, 0, 1}}};

    hkRigidBody& body = level.add(moving(trunk, fallen, 40));
    std::vector<std::unique_ptr<hkRagdollConstraint>> joints;
    struct Link {
        hkRigidBody *parent, *child;
        hkVector4 pivot;
        float maximumBend;
    };
    std::vector<Link> links;
    // The vector owns the joints, as the world is given only a reference. Holding them by pointer
    // keeps their addresses when the vector grows. It is declared after the level, so the joints
    // are destroyed before the bodies they hold.
    const auto join = [&](hkRigidBody& parent, hkRigidBody& child, const hkVector4& pivot,
                          float maximumBend) {
        hkRagdollLimits limits;
        limits.parentFrame = {axes, pivot};
        limits.childFrame = {axes, {}};
        limits.maximumBend = maximumBend;
        joints.push_back(std::make_unique<hkRagdollConstraint>(parent, child, limits));
        level.world.add(*joints.back());
        links.push_back({&parent, &child, pivot, maximumBend});
    };
    for (float side : {-0.1f, 0.1f}) {
        // Thigh and shin are placed in the trunk's frame right on their pivots, the shin 0.45
        // below the thigh, so the joints start closed although the figure lies turned.
        hkRigidBody& thigh = level.add(moving(limb, fallen * at(side, 0, 0), 8));
        hkRigidBody& shin = level.add(moving(limb, fallen * at(side, -0.45f, 0), 5));
        join(body, thigh, {side, 0, 0}, 1.2f);
        join(thigh, shin, {0, -0.45f, 0}, 2);
    }
    float widest = 0;
    for (int i = 0; i < 600; ++i) {
        // The figure weighs 40 + 2 * (8 + 5) = 66, so the impulse throws it up at about 3.8. It is
        // applied high on the trunk, which sets it turning too.
        if (i == 200) body.applyPointImpulse({100, 250, 50}, body.getTransform().transform({0, 0.4f, 0}));
        level.run(1 / 60.0f);
        for (const Link& link : links) {
            const hkTransform parent = link.parent->getTransform(), child = link.child->getTransform();
            // Taken in each frame, also while the figure is thrown, before the check below skips
            // the early ones.
            widest = std::max(widest, (parent.transform(link.pivot) - child.translation).length3());
            // The direction of the child's length as the parent sees it. A straight leg gives (0,
            // -1, 0) and a bend of atan2(0, 1) = 0; one that points along -z gives a quarter turn.
            // The sign therefore tells a knee that bends from one that gives way backwards.
            const hkVector4 down = parent.rotation.rotateBack(-child.rotation.columns[1]);
            const float bend = std::atan2(-down.z, -down.y);
            if (i < 500) continue; // a hard fall bends them a little further
            EXPECT_GT(bend, -0.05f);
            EXPECT_LT(bend, link.maximumBend + 0.05f);
        }
    }
    EXPECT_LT(widest, 0.05f);
    EXPECT_LT(body.getTransform().translation.y, 0.5f);
    EXPECT_LT(body.getLinearVelocity().length3(), 0.1f);
}

// Bones may be as hard to turn as a designer wants.
TEST(World, JoinedBodiesThatNothingTurnsFallAsOne) {
    Level level;
    hkRigidBodyInfo stiff = moving(makeBox(1, 1, 1), at(0, 9, 0));
    stiff.inertiaScale = 0;
    hkRigidBody& parent = level.add(stiff);
    stiff.transform = at(0, 8, 0);
    hkRigidBody& child = level.add(stiff);
    hkRagdollLimits limits;
    limits.parentFrame.translation = {0, -0.5f, 0};
    limits.childFrame.translation = {0, 0.5f, 0};
    hkRagdollConstraint joint(parent, child, limits);
    level.world.add(joint);
    for (int i = 0; i < 60; ++i) level.run(1 / 60.0f);
    // A fall of one second covers 9.81 / 2 = 4.9, from 9 to about 4.1 and from 8 to about 3.1. A
    // joint that held the pair back or pushed it apart would show as a difference from this.
    EXPECT_NEAR(parent.getTransform().translation.y, 4, 0.2f);
    EXPECT_NEAR(child.getTransform().translation.y, 3, 0.2f);
}

TEST(World, APileGoesAlongWithAFastLift) {
    for (const float speed : {-6.0f, 6.0f}) {
        Level level;
        level.world.remove(*level.floor);
        hkRigidBodyInfo info = moving(makeBox(4, 0.4f, 4), {});
        info.motion = hkMotion::Keyframed;
        hkRigidBody& lift = level.add(info);
        for (int i = 0; i < 3; ++i)
            level.add(moving(makeBox(0.1f, 0.1f, 0.1f), at(0, 0.25f + 0.1f * static_cast<float>(i), 0)));
        for (int frame = 1; frame <= 120; ++frame) {
            // The speed grows over 60 frames of a thirtieth of a second, so 6 is reached in two
            // seconds, at an acceleration of 3. This stays below gravity; a lift that sank faster
            // than things fall would leave the pile behind for good reason.
            lift.setLinearVelocity({0, speed * std::min(static_cast<float>(frame) / 60, 1.0f), 0});
            level.run(1 / 30.0f);
        }
        for (std::size_t i = 1; i < level.bodies.size(); ++i)
            EXPECT_NEAR((level.bodies[i]->getTransform().translation - lift.getTransform().translation).y,
                        0.15f + 0.1f * static_cast<float>(i), 0.01f)
                << speed;
    }
}

TEST(World, WhatSleepsOnTheHookOfACraneGoesAlong) {
    Level level;
    hkRigidBodyInfo crane = moving(makeBox(1, 1, 1), at(0, 9, 0));
    crane.motion = hkMotion::Keyframed;
    hkRigidBody &hook = level.add(crane), &load = level.add(moving(makeBox(1, 1, 1), at(0, 7, 0)));
    hkRagdollLimits limits;
    limits.parentFrame.translation = {0, -1, 0};
    limits.childFrame.translation = {0, 1, 0};
    hkRagdollConstraint joint(hook, load, limits);
    level.world.add(joint);
    // Put to sleep once the joint is in place and before the hook moves, so what wakes the load
    // has to come through the joint. Left asleep, it would be about 2.2 away from the hook after
    // two seconds.
    load.deactivate();
    hook.setLinearVelocity({1, 0.5f, 0});
    level.run(2);
    const hkVector4 rope =
        load.getTransform().transform({0, 1, 0}) - hook.getTransform().transform({0, -1, 0});
    EXPECT_LT(rope.length3(), 0.01f);
}

TEST(World, AShortStepAfterALongOneThrowsNothing) {
    Level level;
    for (const float height : {0.5f, 1.7f, 2.9f})
        level.add(moving(makeBox(1, 1, 1), at(0.1f * height, height, 0)));
    hkRigidBody &parent = level.add(moving(makeBox(0.2f, 0.5f, 0.2f), turned({5, 2, 0}, 0, 0, 0.5f, 1))),
                &child =
                    level.add(moving(makeBox(0.2f, 0.5f, 0.2f), parent.getTransform() * at(0, -0.6f, 0)));
    hkRagdollLimits limits;
    limits.parentFrame.translation = {0, -0.3f, 0};
    limits.childFrame.translation = {0, 0.3f, 0};
    hkRagdollConstraint joint(parent, child, limits);
    level.world.add(joint);
    for (int i = 0; i < 60; ++i) {
        level.run(1 / 30.0f);
        std::vector<float> speeds;
        for (const auto& body : level.bodies) speeds.push_back(body->getLinearVelocity().length3());
        // Three hundred times shorter than the step before. An overlap of 1 mm that is to be
        // undone within one step needs a speed of 0.03 in the long step but 10 in this one, so a
        // correction tied to the step's length would show here.
        level.world.step(0.0001f);
        for (std::size_t k = 0; k < speeds.size(); ++k)
            ASSERT_LT(level.bodies[k]->getLinearVelocity().length3(), speeds[k] + 1) << k << " at " << i;
    }
}

// Takes the place of the system's error handler for as long as it lives, so two must not exist at
// once. The test declares it before the level, and so it still listens while the level is torn
// down.
struct Reports final : hkErrorHandler {
    Reports() { hkSystem::setErrorHandler(this); }
    ~Reports() override { hkSystem::setErrorHandler(nullptr); }
    void message(const char*) override {}
    void error(const char* message, const char*, const char*, int) override { errors.push_back(message); }
    void warning(const char* message, const char*, const char*, int) override { warnings.push_back(message); }
    int disable(const char*, int) override { return 0; }
    std::vector<std::string> errors, warnings;
};

TEST(World, WhatMakesNoSenseIsReportedAndChangesNothing) {
    Reports reports;
    Level level;
    hkRigidBody& body = level.add(moving(makeBox(1, 1, 1), at(0, 5, 0)));
    hkPhantom phantom(makeBox(1, 1, 1), at(0, 5, 0), 0, nullptr);
    const float nan = std::nanf("");
    const hkTransform place = body.getTransform();
    body.setTransform(at(nan, 0, 0));
    body.setLinearVelocity({0, nan, 0});
    body.applyPointImpulse({1, 0, 0}, {nan, 0, 0});
    phantom.setTransform(at(0, 0, nan));
    level.world.step(nan);
    level.world.step(-1);
    hkRigidBody weightless(moving(makeBox(1, 1, 1), at(0, 1, 0), 0));
    // One for each call with a value that makes no sense: three on the body, one on the phantom,
    // two steps and the body of mass 0. Neither step may have run, or gravity would have changed
    // the velocity that is compared with zero below.
    EXPECT_EQ(reports.errors.size(), 7);
    EXPECT_EQ(body.getTransform(), place);
    EXPECT_EQ(body.getLinearVelocity(), hkVector4());
    EXPECT_EQ(weightless.getMotion(), hkMotion::Fixed);

    body.setTransform(at(0, -990, 0)); // from where it leaves the world
    level.run(5);
    // One warning in five seconds: the body is put to sleep once it has left and is not reported
    // again at each step.
    EXPECT_EQ(reports.warnings.size(), 1);
    EXPECT_FALSE(body.isActive());
}

TEST(World, BodiesMayGoBeforeOrAfterTheirWorld) {
    auto body = std::make_unique<hkRigidBody>(moving(makeBox(1, 1, 1), at(0, 1, 0)));
    hkRigidBody other(moving(makeBox(1, 1, 1), at(0, 3, 0)));
    hkPhantom phantom(makeBox(4, 4, 4), at(0, 1, 0), 0, nullptr);
    {
        // Declared before the world, so the world goes first at the end of the block and the joint
        // outlives it. The other body and the phantom, declared outside, must then have forgotten
        // the world.
        hkRagdollConstraint joint(*body, other, {});
        hkWorld world{{}};
        for (hkRigidBody* each : {body.get(), &other}) world.add(*each);
        world.add(phantom);
        world.add(joint);
        EXPECT_EQ(phantom.getOverlaps().size(), 2);
        // Destroying a body that is still in the world has to take it out, along with its joint
        // and its entry in the phantom's overlaps. The phantom reaches from -1 to 3 and the other
        // body begins at 2.5, so that one stays listed.
        body.reset();
        EXPECT_EQ(joint.getWorld(), nullptr);
        EXPECT_THAT(phantom.getOverlaps(), testing::ElementsAre(&other));
        world.step(0.01f);
        const float nan = std::nanf("");
        // Comparisons with NaN are false, so a search by this box would miss the phantom. The
        // world must still let go of it when it is destroyed.
        phantom.setAabb({{nan, nan, nan}, {nan, nan, nan}}); // which no query finds
    }
    EXPECT_EQ(other.getWorld(), nullptr);
    EXPECT_EQ(phantom.getWorld(), nullptr);
    EXPECT_TRUE(phantom.getOverlaps().empty());
}

} // namespace
