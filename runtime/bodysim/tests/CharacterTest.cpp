/*
 * Puts a physics character into small scenes of boxes, slopes, crates and moving bodies and checks
 * where it gets to. A test builds a World first and then one or more Walkers, so that the walkers
 * are gone before the world they stand in. Walker::walk turns a velocity and a time into frames:
 * each gives the velocity to the movement properties, updates the character and then runs the
 * world, and the tests read the result from the physical properties. As speeds are in metres per
 * second, most expected places are simply speed times time, cut short by walls, steps or falls.
 * Many tests repeat this at several frame rates, because the results must not depend on them.
 */
#include "bedrock/MemoryFile.h"
#include "runtime/bodysim/CharacterMovementProperties.h"
#include "runtime/bodysim/CharacterPhysicalProperties.h"
#include "runtime/bodysim/PhysicalCharacter.h"
#include "runtime/bodysim/tests/Fixtures.h"
#include "testkit/Random.h"

#include <gmock/gmock.h>

using namespace bodysimtest;

namespace {

// As slow machines, usual ones and fast screens run the game.
constexpr int Rates[] = {30, 60, 144};

// One as the exporter sends through levels.
struct Walker {
    // The character gets pointers to two members of the same struct, so a Walker must stay where
    // it was made; a copy would have a character that still uses the properties of the first one.
    explicit Walker(const M_Vector3& place, bool isPlayer = false)
        : character(0, 1.95f, 0.31f, nullptr, isPlayer, &physical, &movement, 100000) {
        // The place has to be set before dragDown, which looks for ground from there.
        physical.setPhysicalTransformation({{}, place});
        character.setState(X_PhysicalCharacter::Alive, false, true, false, true);
        // Success is expected here for each walker, thus also where there is nothing below it. A
        // failure is reported by the test that made the walker, which then goes on.
        EXPECT_TRUE(character.dragDown());
    }

    M_Vector3 getPlace() const { return physical.getPhysicalTransformation().translation; }
    // Runs as many frames as begin within the time, so a part of one counts as a whole: 0.01 s at
    // 144 is 1.44 and gives two frames. Callers that want a single frame pass half of one, 0.5 /
    // rate, as no rounding can turn that into none or two.
    void walk(const M_Vector3& velocity, float seconds) {
        const float rate = static_cast<float>(stepsPerSecond);
        for (int i = 0; i < seconds * rate; ++i) {
            // Deltas add up, so without the reset the walker would get faster with each frame. A
            // jumping velocity outlasts it: tests set that before they call walk and still see the
            // jump.
            movement.resetVelocities();
            movement.addMovementDelta(velocity);
            // The character goes first, then the world with the same time step. Tests with several
            // walkers keep to this too: they update the others by hand and let one walk() run the
            // world.
            character.update(1 / rate);
            World::run(1 / rate);
        }
    }

    // Tests change it after construction and before they walk; getRise counts on the default.
    int stepsPerSecond = 60;

    // These two must stay above the character: members are constructed in this order and destroyed
    // in reverse, so the properties outlive the character that points to them.
    X_CharacterMovementProperties movement;
    X_CharacterPhysicalProperties physical{-20};
    X_PhysicalCharacter character;
};

TEST(Character, ClimbsStairsAndComesDownAgain) {
    World world;
    world.addFloor();
    for (int i = 0; i < 6; ++i) {
        const float step = static_cast<float>(i);
        // Six steps of 0.3 m height and 0.4 m depth. The last begins at z = 4, is 1.8 high and
        // reaches to 12, which leaves room for the 3 * 2.5 = 7.5 m that the walker goes.
        world.addBox({-2, 0, 2 + step * 0.4f}, {2, 0.3f * (step + 1), i == 5 ? 12 : 2.4f + step * 0.4f});
    }
    Walker walker({0, 0, 0});
    walker.walk({0, 0, 3}, 2.5f);
    EXPECT_NEAR(walker.getPlace().y, 1.8f, 0.02f);
    EXPECT_NEAR(walker.getPlace().z, 7.5f, 0.5f);
    EXPECT_FALSE(walker.physical.isAirborne());
    // The same way back, which ends near z = 0 on the floor.
    walker.walk({0, 0, -3}, 2.5f);
    EXPECT_NEAR(walker.getPlace().y, 0, 0.02f);
}

TEST(Character, ClimbsSteepStairsAtEverySpeedAndRate) {
    for (const int rate : Rates)
        for (const float speed : {1.5f, 3.0f, 5.25f}) {
            World world;
            world.addFloor();
            for (int i = 0; i < 10; ++i) {
                const float step = static_cast<float>(i);
                // As high as they are deep, so the stairs rise at 45 degrees. The tenth starts at
                // z = 4.7 with its top at 3.
                world.addBox({-2, 0, 2 + step * 0.3f},
                             {2, 0.3f * (step + 1), i == 9 ? 12 : 2.3f + step * 0.3f});
            }
            Walker walker({0, 0, 0});
            walker.stepsPerSecond = rate;
            // Always 9 m, whatever the speed, so about 4 m may be lost on the stairs before the
            // walker fails to reach the top.
            walker.walk({0, 0, speed}, 9 / speed);
            EXPECT_NEAR(walker.getPlace().y, 3, 0.02f) << speed << " m/s at " << rate;
        }
}

TEST(Character, ComesDownStairsWithoutFalling) {
    constexpr int count = 15;
    struct Case {
        float height, depth, aside;
    };
    for (const auto& [height, depth, aside] :
         {Case{0.17f, 0.29f, 0}, {0.3f, 0.25f, 0}, {0.17f, 0.29f, 2.2f}}) // the last one along a wall
        for (const int rate : Rates)
            for (const float speed : {1.0f, 3.0f, 6.0f}) {
                World world;
                world.addFloor();
                for (int i = 0; i < count; ++i) {
                    const float step = static_cast<float>(i);
                    // All the boxes start at z = -5 and lie within each other, the highest ending
                    // first: the one for step 0 is 15 heights tall and ends at z = 0, the last is
                    // one height tall and ends at 14 depths, at 4.06 for a depth of 0.29.
                    world.addBox({-2, 0, -5}, {2, height * (count - step), depth * step});
                }
                world.addBox({1, 0, -5}, {2, 9, 10});
                Walker walker({0.5f, height * count, -1});
                walker.stepsPerSecond = rate;
                for (int i = 0; i < 10; ++i) {
                    // Ten times 0.6 m lead from z = -1 to about 5, past the last step. With aside
                    // at 2.2 the walker also presses towards the wall at x = 1, more than twice as
                    // fast as it goes ahead.
                    walker.walk({aside * speed, 0, speed}, 0.6f / speed);
                    // Stops for a frame, or two at 144, so that standing still somewhere on the
                    // stairs is tested as well as walking.
                    walker.walk({}, 0.01f);
                    EXPECT_FALSE(walker.physical.isAirborne())
                        << height << " " << speed << " m/s at " << rate;
                }
                EXPECT_NEAR(walker.getPlace().y, 0, 0.001f);
                // A fall that ended on one of the steps would have left its speed here, as the
                // jump in JumpsOnceForEachRise does.
                EXPECT_EQ(walker.physical.getLandingVelocity(), 0)
                    << height << " " << speed << " m/s at " << rate;
            }
}

TEST(Character, HardlyDipsIntoTheGapsBetweenBoards) {
    for (const int rate : Rates)
        for (const float aside : {0.0f, 6.6f}) { // also along a wall
            World world;
            world.addFloor();
            world.addBox({1, 0, -1}, {2, 3, 6});
            // Boards of 0.3 m with gaps of 0.1 m between them, their tops at 0.3.
            for (float z = -1; z < 6; z += 0.4f) world.addBox({-2, 0, z}, {2, 0.3f, z + 0.3f});
            Walker walker({0.5f, 0.3f, 0.1f});
            walker.stepsPerSecond = rate;
            // One and a half seconds at 3 m/s, thus 4.5 m from z = 0.1, which ends before the
            // boards do. Checking after each frame catches a dip that is over at the next board.
            for (int i = 0; i < 3 * rate / 2; ++i) {
                walker.walk({aside, 0, 3}, 0.5f / static_cast<float>(rate));
                ASSERT_GT(walker.getPlace().y, 0.26f) << aside << " at " << rate;
            }
        }
}

TEST(Character, SlidesAlongAWallAndStopsInACorner) {
    World world;
    world.addFloor();
    world.addBox({-10, 0, 3}, {10, 3, 4});
    world.addBox({5, 0, -10}, {6, 3, 10});
    Walker walker({0, 0, 2});
    // Along x nothing is in the way yet, so 2 * 1.5 = 3 m must be kept in full although the wall
    // at z = 3 takes the other half of the velocity.
    walker.walk({2, 0, 2}, 1.5f);
    EXPECT_NEAR(walker.getPlace().x, 3, 0.3f);
    EXPECT_LT(walker.getPlace().z, 3 - 0.26f);
    EXPECT_GT(walker.getPlace().z, 3 - 0.26f - 0.12f);
    // Would lead to x = 9, but the second wall begins at 5.
    walker.walk({2, 0, 2}, 3);
    const M_Vector3 corner = walker.getPlace();
    EXPECT_LT(corner.x, 5 - 0.26f);
    EXPECT_GT(corner.x, 5 - 0.26f - 0.2f);
    walker.walk({2, 0, 2}, 1);
    EXPECT_LT((walker.getPlace() - corner).length(), 0.05f);
    walker.stepsPerSecond = 1000;
    // In 5 s this would add up to 0.25 m along each axis if steps that small were let into the
    // walls.
    walker.walk({0.05f, 0, 0.05f}, 5); // less than a tenth of a millimetre in each frame
    EXPECT_LT((walker.getPlace() - corner).length(), 0.05f);
}

TEST(Character, PassesAWideDoorAndNotANarrowOne) {
    for (const auto& [width, passes] : {std::pair(0.8f, true), {0.5f, false}}) {
        World world;
        world.addFloor();
        // The two boxes leave an opening of the given width around x = 0, between z = 2 and 2.3.
        world.addBox({-5, 0, 2}, {-width / 2, 3, 2.3f});
        world.addBox({width / 2, 0, 2}, {5, 3, 2.3f});
        for (const float offset : {0.0f, 0.1f}) {
            // Made anew for each offset and gone at the end of the round, so the second does not
            // meet the first. An offset of 0.1 leaves 0.3 m to the nearer side of the wide door.
            Walker walker({offset, 0, 0});
            walker.walk({0, 0, 3}, 2);
            // The way is 6 m, so a walker that gets through is well past 4, and one that is held
            // stays before 2.
            EXPECT_EQ(walker.getPlace().z > 4, passes)
                << width << " " << offset << " " << walker.getPlace().z;
        }
    }
}

// How far the walker rises within a second.
float getRise(Walker& walker) {
    // Measured from where the walker is now, and sinking counts as no rise. The 60 calls make one
    // frame each only at 60 frames per second; at 30 they would cover two seconds.
    const float start = walker.getPlace().y;
    float highest = start;
    for (int i = 0; i < 60; ++i) {
        walker.walk({}, 1 / 60.0f);
        highest = std::max(highest, walker.getPlace().y);
    }
    return highest - start;
}

TEST(Character, JumpsOnceForEachRise) {
    World world;
    world.addFloor();
    Walker walker({0, 0, 0});
    EXPECT_LT(getRise(walker), 0.01f);
    walker.movement.setJumpingVelocity(6);
    // A jump rises by v * v / (2 * g), here 36 / 40 = 0.9 with the 20 that Walker gives to its
    // physical properties.
    EXPECT_NEAR(getRise(walker), 0.9f, 0.05f);
    // Coming back to the height it started from, it lands as fast as it left, only downwards.
    EXPECT_NEAR(walker.physical.getLandingVelocity(), -6, 0.3f);
    // Nothing here has changed the jumping velocity since, so one that stays the same must not
    // start another jump. Tests that want a further jump set a higher value.
    EXPECT_LT(getRise(walker), 0.01f);
}

TEST(Character, JumpsAsHighFromTheEdgeOfACrate) {
    for (const float mass : {30.0f, 150.0f}) {
        World world;
        world.addFloor();
        world.addCrate(at(0, 0.25f, 0), 0.5f, mass);
        // The crate reaches from -0.25 to 0.25, so the walker stands 5 cm from its edge. The jump
        // must neither be weakened by the crate giving way nor lead aside.
        Walker walker({0.2f, 0.5f, 0});
        walker.movement.setJumpingVelocity(6);
        EXPECT_NEAR(getRise(walker), 0.9f, 0.06f) << mass;
        EXPECT_NEAR(walker.getPlace().x, 0.2f, 0.01f) << mass;
    }
}

TEST(Character, TipsOrSlidesTheSmallCrateThatItJumpsOnto) {
    for (const int rate : Rates)
        for (float start = -1.4f; start < -0.7f; start += 0.1f) {
            World world;
            world.addFloor();
            const X_RigidBodyDynamicObject& crate = world.addCrate(at(0.25f, 0.25f, 0), 0.5f, 26);
            Walker walker({0, 0, start}, true);
            walker.stepsPerSecond = rate;
            walker.movement.setJumpingVelocity(6);
            for (int i = 0; i < rate; ++i) {
                // Walks only until it is just before the crate, whose front is at z = -0.25, and
                // lets the jump carry it on from there. The different starts make it meet the
                // crate at different moments of the jump.
                walker.walk({0, 0, walker.getPlace().z > -0.3f ? 0.0f : 3.0f},
                            0.5f / static_cast<float>(rate));
                const hkVector4 velocity = crate.getLinearVelocity();
                // Height is left out, as a crate may well fall; what must not happen is that it
                // shoots away sideways.
                ASSERT_LT(std::hypot(velocity.x, velocity.z), 5) << start << " at " << rate;
            }
        }
}

TEST(Character, FallsAtOnceWhenItHitsACeiling) {
    World world;
    world.addFloor();
    world.addBox({-5, 2.5f, -5}, {5, 3, 5});
    Walker walker({0, 0, 0});
    walker.movement.setJumpingVelocity(9);
    // Without the ceiling the jump would take 2 * 9 / 20 = 0.9 s. Even a walker that only stopped
    // below the ceiling until its speed was used up, after 0.45 s, would still be in the air now.
    walker.walk({}, 0.4f);
    EXPECT_NEAR(walker.getPlace().y, 0, 0.001f);
}

TEST(Character, LandsOnTheFloorAndNoDeeper) {
    // From 1 m it arrives at about 6.3 m/s, which is 0.21 m in a frame at 30. The heights differ
    // so that the floor comes at different points within that frame, and none may show the walker
    // more than 3 cm below it.
    for (const float height : {1.0f, 1.1f, 1.2f, 1.3f}) {
        World world;
        world.addFloor();
        Walker walker({0, height, 0});
        walker.stepsPerSecond = 30;
        for (int i = 0; i < 30; ++i) {
            walker.walk({}, 1 / 30.0f);
            ASSERT_GT(walker.getPlace().y, -0.03f) << height;
        }
    }
}

TEST(Character, JumpsAsHighOnALiftThatSinks) {
    for (const int rate : Rates) {
        World world;
        X_RigidBodyDynamicObject& lift = world.addCrate(at(0, -1, 0), 2);
        lift.setState(true, true);
        lift.setLinearVelocity({0, -3, 0});
        Walker walker({0, 0, 0});
        walker.stepsPerSecond = rate;
        walker.movement.setJumpingVelocity(6);
        float highest = 0;
        for (int i = 0; i < rate; ++i) {
            walker.walk({}, 0.5f / static_cast<float>(rate));
            // The lift is a cube of 2 m, so its top is 1 above its centre. The rise is taken
            // against that top, which sinks meanwhile: the jump must start from the lift's own
            // speed to get as high as on firm ground.
            highest = std::max(highest, walker.getPlace().y - lift.getDisplayToWorldTranslation().y - 1);
        }
        EXPECT_NEAR(highest, 0.95f, 0.06f) << rate;
    }
}

// On the floor, from z = 2 on.
void addSlope(World& world, float degrees) {
    // Over a length of 10 m, so 45 degrees give a height of 10.
    const float rise = 10 * std::tan(degrees * 3.14159f / 180);
    const M_Vector3 a(-5, 0, 2), b(5, 0, 2), c(-5, rise, 12), d(5, rise, 12);
    // The order of the corners matters: (c - a) x (d - a) points up and back to smaller z, from
    // where the walkers come.
    world.addRoom({{a, c, d}, {a, d, b}});
}

TEST(Character, WalksUpSlopesThatAreNotTooSteep) {
    for (const auto& [angle, climbs] : {std::pair(45.0f, true), {60.0f, false}}) {
        World world;
        world.addFloor();
        addSlope(world, angle);
        Walker walker({0, 0, 0});
        walker.walk({0, 0, 3}, 2);
        if (climbs) {
            EXPECT_GT(walker.getPlace().y, 2);
            // At 45 degrees the height equals the way beyond the foot of the slope at z = 2.
            EXPECT_NEAR(walker.getPlace().y, walker.getPlace().z - 2, 0.05f);
        } else {
            EXPECT_LT(walker.getPlace().y, 0.2f);
            EXPECT_GT(walker.getPlace().y, -0.1f);
        }
    }
}

TEST(Character, StandsStillBeforeSteepSlopes) {
    // Goes through 51, 56 and so on to 81; whole numbers are exact in a float, so the last one is
    // included.
    for (const float speed : {1.0f, 3.0f, 6.0f})
        for (float angle = 51; angle <= 81; angle += 5) {
            World world;
            world.addFloor();
            addSlope(world, angle);
            Walker walker({0, 0, 0});
            // 2.5 m of way where the slope begins after 2, so the walker has reached it at each
            // speed before its place is taken.
            walker.walk({0, 0, speed}, 2.5f / speed);
            const M_Vector3 place = walker.getPlace();
            EXPECT_GT(place.z, 1.5f);
            EXPECT_NEAR(place.y, 0, 0.001f);
            for (int i = 0; i < 60; ++i) {
                walker.walk({0, 0, speed}, 1 / 60.0f);
                // It goes on pressing against the slope, and may neither creep up nor tremble.
                ASSERT_LT((walker.getPlace() - place).length(), 0.001f) << angle << " at " << speed;
            }
        }
}

TEST(Character, WalksAlongDitchesAndNarrowCorridors) {
    // The first pair makes a ditch whose sides meet at the bottom and rise at about 55 degrees,
    // the second two upright walls 0.68 m apart. Only the corridor gets a floor.
    for (const auto& [foot, top] : {std::pair(0.0f, 2.8f), {0.34f, 0.34f}}) {
        World world;
        if (foot > 0) world.addFloor();
        std::vector<Triangle> sides;
        for (const float side : {-1.0f, 1.0f}) {
            // Start and end change places with the side, which turns the corner order round, so
            // that both sides face the middle.
            const float start = -60 * side, end = 60 * side; // seen from within
            const M_Vector3 a(start, 0, side * foot), b(end, 0, side * foot), c(start, 4, side * top),
                d(end, 4, side * top);
            sides.insert(sides.end(), {{a, c, d}, {a, d, b}});
        }
        world.addRoom(sides);
        Walker walker({0, foot > 0 ? 0 : 0.5f, 0});
        // Lets it drop into the ditch, where it starts half a metre up, and come to rest between
        // the sides. From there it must go the full 3 * 2 = 6 m.
        walker.walk({}, 1);
        walker.walk({3, 0, 0}, 2);
        EXPECT_NEAR(walker.getPlace().x, 6, 0.1f) << foot;
    }
}

// Which is behind him then, and must not hold him at the wall that he walks against.
TEST(Character, WalksOnAlongAWallWhereHeCameDownALedge) {
    for (const float height : {0.7f, 0.8f}) {
        World world;
        world.addFloor();
        world.addBox({-5, 0, -5}, {5, height, 0});
        world.addBox({0, 0, -5}, {5, 3, 20});
        Walker walker({-0.3f, height, -0.5f}, true);
        walker.stepsPerSecond = 30;
        // A velocity of 1 m/s turned 0.82 rad from z towards the wall at x = 0. About 0.68 of it
        // runs along the wall, so 5 s lead from z = -0.5 to nearly 2.9; a walker caught at the
        // ledge would stay near 0.
        walker.walk({std::sin(0.82f), 0, std::cos(0.82f)}, 5);
        EXPECT_GT(walker.getPlace().z, 1) << height;
    }
}

// Which are as steep, but lead to ground that it can walk on.
TEST(Character, RunsOverKerbsAndHighSteps) {
    for (const auto& [height, depth] :
         {std::pair(0.1f, 0.05f), {0.1f, 0.06f}, {0.2f, 0.02f}, {0.2f, 0.07f}, {0.4f, 0.0f}, {0.6f, 0.0f}})
        for (const int rate : Rates)
            for (const float speed : {0.5f, 1.5f, 5.25f}) {
                // The step of 0.6 is therefore tried at 5.25 m/s only, and at 30 and 60 frames.
                if (height > 0.5f && (speed < 5 || rate > 60)) continue; // higher than anybody has to step
                World world;
                world.addFloor();
                const M_Vector3 a(-5, 0, 2), b(5, 0, 2), c(-5, height, 2 + depth), d(5, height, 2 + depth),
                    e(-5, height, 12), f(5, height, 12);
                // The first two triangles are the front, which rises within the given depth, or is
                // upright where that is 0. The other two are the level ground behind it, up to z =
                // 12.
                world.addRoom({{a, c, d}, {a, d, b}, {c, e, f}, {c, f, d}});
                Walker walker({0, 0, 0});
                walker.stepsPerSecond = rate;
                walker.walk({0, 0, speed}, 5 / speed);
                EXPECT_NEAR(walker.getPlace().y, height, 0.01f) << speed << " m/s at " << rate;
                EXPECT_GT(walker.getPlace().z, 4) << speed << " m/s at " << rate;
                if (height > 0.5f) continue;
                // Whoever comes askew is not led along its front.
                Walker other({-4, 0, 1.5f});
                other.stepsPerSecond = rate;
                // Goes 2 m along each axis, which would end at z = 3.5, so the step may cost it no
                // more than 0.3 m of that.
                other.walk({speed, 0, speed}, 2 / speed);
                EXPECT_GT(other.getPlace().z, 3.2f) << speed << " m/s at " << rate;
            }
}

TEST(Character, StandsOnACrateWithoutMovingIt) {
    for (const float mass : {30.0f, 150.0f}) {
        World world;
        world.addFloor();
        const X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 0.5f, 0), 1, mass);
        Walker walker({0.2f, 1, 0});
        walker.walk({}, 5);
        // After 5 s, so even a slow drift under the walker's weight would show.
        EXPECT_LT((crate.getDisplayToWorldTranslation() - M_Vector3(0, 0.5f, 0)).length(), 0.002f) << mass;
        EXPECT_NEAR(walker.getPlace().y, 1, 0.01f);
    }
}

TEST(Character, StaysBehindWhenItsCrateIsShotAway) {
    for (const int rate : Rates) {
        World world;
        world.addFloor();
        X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 0.4f, 0), 0.8f);
        Walker walker({0, 0.8f, 0});
        walker.stepsPerSecond = rate;
        crate.setLinearVelocity({15, 1, 0});
        walker.walk({}, 1);
        // One bound for two things: the walker starts 0.8 up and must have come down to the floor,
        // and it must not have gone along with a crate that leaves at 15 m/s.
        EXPECT_LT(walker.getPlace().length(), 0.5f) << rate;
    }
}

TEST(Character, MeetsWhatComesWhetherItWalksOrNot) {
    for (const float speed : {0.0f, 0.05f}) {
        SCOPED_TRACE(speed);
        World world;
        world.addFloor();
        // Three encounters 10 m apart in one world: one walker has a crate thrown at it, one has a
        // crate fall on its head, and one is pushed by a door.
        Walker walker({0, 0, 0}), below({10, 0, 0}), pushed({20, 0, 0});
        X_RigidBodyDynamicObject& thrown = world.addCrate(at(0, 1.2f, -2), 0.5f);
        thrown.setLinearVelocity({0, 1, 5});
        const X_RigidBodyDynamicObject& falling = world.addCrate(at(10.05f, 4, 0), 0.5f);
        X_RigidBodyDynamicObject& door = world.addCrate(at(20, 1.01f, -2), 2);
        door.setState(true, true);
        door.setLinearVelocity({0, 0, 1});
        const X_RigidBodyDynamicObject& neighbour =
            world.addCrate(at(0.6f, 0.3f, 0), 0.5f); // lands beside it
        float lowest = 4;
        for (int i = 0; i < 120; ++i) {
            // These two get what walk() does without running the world, which the walk below does
            // once for all three. Calling walk() for each would run the world three times in a
            // frame.
            for (Walker* other : {&below, &pushed}) {
                other->movement.resetVelocities();
                other->movement.addMovementDelta({speed, 0, 0});
                other->character.update(1 / 60.0f);
            }
            walker.walk({speed, 0, 0}, 1 / 60.0f);
            const M_Vector3 place = falling.getDisplayToWorldTranslation();
            // The same y on both sides leaves only the distance from the walker's axis, so a crate
            // that has slipped off the head and falls beside it does not count.
            if ((place - M_Vector3(10, place.y, 0)).length() < 0.3f) lowest = std::min(lowest, place.y);
        }
        EXPECT_LT(thrown.getDisplayToWorldTranslation().z, -0.4f);
        EXPECT_GT(thrown.getDisplayToWorldTranslation().z, -2) << "it was thrown back";
        EXPECT_GT(lowest, 1.9f) << "it went through the head";
        // In 2 s the door comes from z = -2 to 0 and its front to 1, so the walker that began at 0
        // must have been pushed ahead of it.
        EXPECT_GT(pushed.getPlace().z, door.getDisplayToWorldTranslation().z + 1.2f);
        // A walker at 0.05 m/s gets 0.1 m further in that time and may touch the neighbour, so
        // this holds only for one that stands.
        if (speed == 0) {
            EXPECT_NEAR(neighbour.getDisplayToWorldTranslation().x, 0.6f, 0.01f) << "nobody pushed it";
        }
    }
}

TEST(Character, PushesWhatIsLightEnough) {
    for (const auto& [mass, moves] : {std::pair(50.0f, true), {250.0f, false}}) {
        World world;
        world.addFloor();
        const X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 0.5f, 2), 1, mass);
        Walker walker({0, 0, 0});
        for (int i = 0; i < 20; ++i) {
            // Short walks that make up 2 s, so that the crate's speed can be checked in between;
            // it must not be flung away faster than it is pushed.
            walker.walk({0, 0, 3}, 0.1f);
            EXPECT_LT(crate.getLinearVelocity().length3(), 4.2f);
        }
        // The light crate must have moved by more than 1 m from z = 2, and the walker must have
        // followed; the heavy one has to stop it.
        EXPECT_EQ(crate.getDisplayToWorldTranslation().z > 3, moves) << mass;
        EXPECT_EQ(walker.getPlace().z > 2.5f, moves) << mass;
    }
}

TEST(Character, DoesNotTipOverACrateThatItPressesAgainstAWall) {
    for (const int rate : Rates)
        for (const float mass : {20.0f, 50.0f}) {
            World world;
            world.addFloor();
            world.addBox({-5, 0, 2}, {5, 3, 3});
            // The crate reaches from z = 0.75 to 1.4, so it is first pushed 0.6 m and then held by
            // the wall, while the walker goes on pressing.
            const X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 0.325f, 1.075f), 0.65f, mass);
            Walker walker({0, 0, -0.5f}, true);
            walker.stepsPerSecond = rate;
            walker.walk({0, 0, 3}, 2);
            M_Matrix4x3 place;
            crate.getDisplayToWorldTransform(place);
            // This entry is the cosine of the angle between the crate's own upward axis and the
            // vertical: 1 when upright, 0 when on its side. 0.78 allows a tilt of about 39
            // degrees.
            EXPECT_GT(place.rotation[1].y, 0.78f) << mass << " at " << rate;
        }
}

TEST(Character, TipsACrateOverAnEdgeAtEveryRate) {
    for (const int rate : Rates) {
        World world;
        world.addBox({-10, -1, -10}, {0, 0, 10});
        // Its middle is at x = -0.2, above the box that ends at 0, so it stands by itself. The
        // walker at 0.25 is beyond the edge, and only its weight can tip the crate.
        world.addCrate(at(-0.2f, 0.5f, 0), 1, 150);
        Walker walker({0.25f, 1, 0});
        walker.stepsPerSecond = rate;
        walker.walk({}, 3);
        // There is no floor here, so whoever comes off the box keeps falling.
        EXPECT_LT(walker.getPlace().y, 0) << rate;
    }
}

// Or they would go through whoever stands there.
TEST(Character, GetsOutOfTheWayOfWhatItCannotPush) {
    for (const int rate : Rates)
        for (const bool isDoor : {false, true}) {
            World world;
            world.addFloor();
            const float size = isDoor ? 1.8f : 1.0f;
            // One centimetre above the floor, so that it starts without touching it.
            X_RigidBodyDynamicObject& object = world.addCrate(at(0, size / 2 + 0.01f, -3), size, 250);
            if (isDoor) object.setState(true, true);
            object.setLinearVelocity({0, 0, isDoor ? 4.0f : 8.0f});
            Walker walker({0.1f, 0, 0});
            walker.stepsPerSecond = rate;
            for (int i = 0; i < rate; ++i) {
                walker.walk({}, 0.5f / static_cast<float>(rate));
                const M_Vector3 way = walker.getPlace() - object.getDisplayToWorldTranslation();
                // The walker must be ahead of the object's centre in each frame, or have left its
                // path sideways by more than half its width.
                ASSERT_TRUE(way.z > 0 || std::abs(way.x) > size / 2)
                    << (isDoor ? "a door" : "a crate") << " at " << rate << " went through it";
            }
        }
}

TEST(Character, IsNotPressedIntoTheFloorByALift) {
    for (const int rate : Rates)
        for (int start = 0; start < 8; ++start) {
            World world;
            world.addFloor();
            X_RigidBodyDynamicObject& lift = world.addCrate(at(0, 4, 0), 3);
            lift.setState(true, true);
            lift.setLinearVelocity({0, -1, 0});
            const float angle = static_cast<float>(start) * 0.8f;
            // Eight places on a circle of 1 m around the middle, all below the lift, which reaches
            // 1.5 m to each side.
            Walker walker({std::sin(angle), 0, std::cos(angle)});
            walker.stepsPerSecond = rate;
            for (int i = 0; i < 2 * rate; ++i) {
                // The direction turns by 3 rad in a second, so the walker circles rather than
                // simply leaving. The lift's underside sinks from 2.5 to 0.5 meanwhile.
                const float turn = angle + static_cast<float>(i) * 3 / static_cast<float>(rate);
                walker.walk({std::sin(turn), 0, std::cos(turn)}, 0.5f / static_cast<float>(rate));
                ASSERT_GT(walker.getPlace().y, -0.08f) << start << " at " << rate;
            }
        }
}

TEST(Character, RidesAnElevator) {
    for (const int rate : {2, 6, 30, 60, 144}) // also when a frame takes long
        for (const float speed : {3.0f, -3.0f}) {
            World world;
            X_RigidBodyDynamicObject& lift = world.addCrate(at(0, -1, 0), 2);
            lift.setState(true, true);
            lift.setIsElevator(true);
            Walker walker({0, 0, 0});
            walker.stepsPerSecond = rate;
            for (int i = 1; i <= rate; ++i) {
                const float time = static_cast<float>(i) / static_cast<float>(rate);
                // Gives the lift the velocity that brings it to this place by the end of the
                // frame, so it has to come before the walk. At 2 frames per second a single one
                // moves it by 1.5 m.
                lift.setVelocities(at(0, -1 + time * speed, time), 1 / static_cast<float>(rate));
                walker.walk({}, 0.5f / static_cast<float>(rate));
                // The walker started on top at the origin, so its place is just the lift's way,
                // with no frame of lag allowed.
                ASSERT_LT((walker.getPlace() - M_Vector3(0, time * speed, time)).length(), 0.001f) << rate;
            }
            EXPECT_EQ(walker.physical.getLandingVelocity(), 0);
            M_Vector3 velocity;
            EXPECT_TRUE(walker.character.isStandingOnTopOfDynamicObject(velocity));
            EXPECT_NEAR(velocity.y, speed, 0.01f);
        }
}

// The crate has the lift's speed from the lift, and the character from the crate.
TEST(Character, RidesOnACrateThatStandsOnALift) {
    for (const int rate : Rates)
        for (const float speed : {1.0f, -1.0f}) {
            World world;
            X_RigidBodyDynamicObject& lift = world.addCrate(at(0, -1, 0), 2);
            lift.setState(true, true);
            const X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 0.3f, 0), 0.6f);
            Walker walker({0.2f, 0.6f, 0});
            walker.stepsPerSecond = rate;
            // A second of rest before the lift sets off, so that crate and walker have settled.
            walker.walk({}, 1);
            lift.setLinearVelocity({0, speed, 0.5f});
            walker.walk({}, 2);
            const M_Vector3 floor = lift.getDisplayToWorldTranslation() + M_Vector3(0, 1, 0);
            // Measured against the lift's top, which has gone 2 m up or down and 1 m along z by
            // now. Both riders may be 4 cm off from where they stood.
            EXPECT_LT((crate.getDisplayToWorldTranslation() - floor - M_Vector3(0, 0.3f, 0)).length(), 0.04f);
            EXPECT_LT((walker.getPlace() - floor - M_Vector3(0.2f, 0.6f, 0)).length(), 0.04f) << rate;
        }
}

TEST(Character, ComesDownWhereItJumpedOnACart) {
    World world;
    X_RigidBodyDynamicObject& cart = world.addCrate(at(0, -1, 0), 2);
    cart.setState(true, true);
    cart.setLinearVelocity({0, 0, 4});
    Walker walker({0, 0, 0});
    walker.walk({}, 0.2f);
    walker.movement.setJumpingVelocity(6);
    // Half of the 2 * 6 / 20 = 0.6 s that the jump takes, so the walker is near its highest point
    // of 0.9.
    walker.walk({}, 0.3f);
    M_Vector3 velocity;
    EXPECT_GT(walker.getPlace().y, 0.8f);
    EXPECT_FALSE(walker.character.isStandingOnTopOfDynamicObject(velocity));
    R_MemoryFile game(1000); // which is saved and loaded on the way
    walker.character.save(game);
    game.toRead();
    walker.character.load(game);
    walker.walk({}, 0.7f);
    EXPECT_TRUE(walker.character.isStandingOnTopOfDynamicObject(velocity));
    // The cart has gone on at 4 m/s, and the walker was given no velocity of its own. It can only
    // land on the same spot if the cart's speed stays with it in the air, and is saved as well.
    EXPECT_LT((walker.getPlace() - cart.getDisplayToWorldTranslation() - M_Vector3(0, 1, 0)).length(), 0.01f);
}

TEST(Character, LeavesTheCartBehindWhenItIsPutElsewhere) {
    World world;
    world.addFloor();
    X_RigidBodyDynamicObject& cart = world.addCrate(at(0, 0.5f, 0));
    cart.setState(true, true);
    cart.setLinearVelocity({0, 0, 4});
    Walker walker({0, 1, 0});
    walker.movement.setJumpingVelocity(6);
    const auto setState = [&] {
        walker.character.setState(X_PhysicalCharacter::Alive, false, true, false, true);
    };
    walker.walk({}, 0.1f);
    setState(); // alone changes nothing
    walker.walk({}, 0.1f);
    EXPECT_NEAR(walker.getPlace().z, cart.getDisplayToWorldTranslation().z, 0.01f);
    // Only a new place followed by setState ends the tie to the cart. If its 4 m/s were kept, the
    // fall from 2 m, which takes about 0.45 s, would carry the walker some 1.8 m along z.
    walker.physical.setPhysicalTransformation(at(9, 2, 9));
    setState();
    walker.walk({}, 1);
    EXPECT_LT((walker.getPlace() - M_Vector3(9, 0, 9)).length(), 0.01f);
}

TEST(Character, IsFreeAtOnceWhenAWallEndsItsJumpOffACart) {
    World world;
    X_RigidBodyDynamicObject& cart = world.addCrate(at(0, -1, 0), 2);
    cart.setState(true, true);
    cart.setLinearVelocity({0, 0, 10});
    // Starts 0.1 above the cart's top, so the cart passes below and only the walker is stopped.
    world.addBox({-5, 0.1f, 3}, {5, 9, 4});
    Walker walker({0, 0, 0});
    walker.movement.setJumpingVelocity(9);
    // At the cart's 10 m/s this would lead to z = 4, and the jump of 0.9 s is not over yet.
    walker.walk({}, 0.4f);
    const float stopped = walker.getPlace().z;
    EXPECT_NEAR(stopped, 2.6f, 0.15f);
    walker.walk({0, 0, -3}, 0.1f);
    // Its own 3 m/s must count in full while it is still in the air; a remainder of the cart's
    // speed would hold it at the wall.
    EXPECT_NEAR(stopped - walker.getPlace().z, 0.3f, 0.05f);
}

TEST(Character, StaysWhereItStandsOnATurntable) {
    for (const int rate : Rates) {
        World world;
        X_RigidBodyDynamicObject& turntable = world.addCrate(at(0, -1.5f, 0), 3);
        turntable.setState(true, true);
        turntable.setAngularVelocity({0, 3.14f, 0});
        Walker walker({1.2f, 0, 0});
        walker.stepsPerSecond = rate;
        walker.walk({}, 10);
        // Five turns in 10 s. A walker moved along the tangent in each frame would spiral
        // outwards: at 30 frames it turns 0.105 rad at a time, which lengthens the radius by about
        // half a percent, 300 times over.
        EXPECT_NEAR(walker.getPlace().length(), 1.2f, 0.02f) << "at " << rate;
    }
}

// The way up is longer than the steps that it goes in, and each of them would lift it.
TEST(Character, IsLiftedNoHigherThanWhatComesUpBelowIt) {
    World world;
    X_RigidBodyDynamicObject& lift = world.addCrate(at(0, -1, 0), 2);
    lift.setState(true, true);
    Walker walker({0, 0, 0}, true);
    // Put there at once instead of moved, with its top at 0.45, so the walker suddenly stands deep
    // within it.
    lift.setDisplayToWorldTransform(at(0, -0.55f, 0));
    for (int i = 0; i < 10; ++i) {
        walker.walk({}, 0.01f);
        EXPECT_LT(walker.getPlace().y, 0.46f);
    }
    EXPECT_NEAR(walker.getPlace().y, 0.45f, 0.01f);
}

TEST(Character, StaysInARoomFullOfThingsThatMove) {
    testkit::Random random;
    const auto between = [&](float low, float high) {
        // Takes one of a thousand equal steps from low towards high.
        return low + (high - low) * static_cast<float>(random.upTo(1000)) / 1000;
    };
    for (int run = 0; run < testkit::Random::commands(5); ++run) {
        SCOPED_TRACE(run);
        World world;
        world.addFloor();
        // The walls leave the space from -4 to 4 along both axes, which is what the walker's place
        // is checked against below.
        for (const float side : {-5.0f, 4.0f}) {
            world.addBox({side, 0, -5}, {side + 1, 9, 5});
            world.addBox({-5, 0, side}, {5, 9, side + 1});
        }
        X_RigidBodyDynamicObject &lift = world.addCrate(at(-2, -0.8f, 0), 2),
                                 &door = world.addCrate(at(0, 1.05f, 2), 2);
        for (X_RigidBodyDynamicObject* moving : {&lift, &door}) moving->setState(true, true);
        std::vector<X_RigidBodyDynamicObject*> crates;
        // Each starts 1 m above the one before, and none is larger than 0.9, so they do not
        // overlap at first although their places are random.
        for (int i = 0; i < 10; ++i)
            crates.push_back(&world.addCrate(at(between(0, 3), 0.6f + static_cast<float>(i), between(-3, 0)),
                                             between(0.2f, 0.9f), between(5, 250)));
        Walker walker({-3, 1, -3}, true);
        const int rate = walker.stepsPerSecond = random.anyOf(Rates);
        const float frame = 1 / static_cast<float>(rate);
        M_Vector3 way;
        for (int i = 1; i <= 8 * rate; ++i) {
            const float time = static_cast<float>(i) * frame, swing = std::sin(time);
            // The top moves between 0.2 and 1.2 and never sinks into the floor, as the square is
            // not negative. The door goes 2 m to either side.
            lift.setVelocities(at(-2, -0.8f + swing * swing, 0), frame);
            door.setVelocities(at(2 * swing, 1.05f, 2), frame);
            // About three times in a second, every 10, 20 or 48 frames, the walker gets a new
            // direction and a random crate a kick.
            if (i % (rate / 3) == 0) {
                way = {between(-5, 5), 0, between(-5, 5)};
                random.anyOf(crates)->setLinearVelocity({between(-9, 9), between(0, 5), between(-9, 9)});
                // Adds to the present value, since setting 6 again would be no rise and start no
                // jump.
                if (!walker.physical.isAirborne())
                    walker.movement.setJumpingVelocity(walker.movement.getJumpingVelocity() + 6);
            }
            walker.walk(way, frame / 2);
            const M_Vector3 place = walker.getPlace();
            ASSERT_TRUE(place.y > -0.1f && std::abs(place.x) < 4 && std::abs(place.z) < 4)
                << place.x << " " << place.y << " " << place.z << " at " << rate;
            for (const X_RigidBodyDynamicObject* crate : crates) {
                // Its centre below 0 would mean that it has been pressed through the floor.
                ASSERT_GT(crate->getDisplayToWorldTranslation().y, 0) << "at " << rate;
                ASSERT_LT(crate->getLinearVelocity().length3(), 25) << "at " << rate;
            }
        }
    }
}

TEST(Character, IsPushedOffAnothersHead) {
    World world;
    world.addFloor();
    Walker below({0, 0, 0}), above({0, 1.9f, 0});
    // True before any frame has run, so this comes from what the constructor did.
    EXPECT_TRUE(above.character.isStandingOnTopOfAnotherCharacterOrDynamicObject());
    above.walk({}, 1);
    EXPECT_NEAR(above.getPlace().y, 0, 0.05f);
    EXPECT_GT((above.getPlace() - below.getPlace()).length(), 0.5f);
}

TEST(Character, DragsDownOntoGroundAndAlsoIntoAVoid) {
    World world;
    Walker walker({0, 5, 0}); // expects success
    EXPECT_EQ(walker.getPlace(), M_Vector3(0, 5, 0));
    world.addFloor();
    walker.physical.setPhysicalTransformation(at(0, 0.1f, 0));
    // The flag that is now false is the one for walking; dragDown has to work without it.
    walker.character.setState(X_PhysicalCharacter::Alive, false, false, false, true);
    EXPECT_TRUE(walker.character.dragDown());
    EXPECT_NEAR(walker.getPlace().y, 0, 0.001f);
    // What it has jumped before does not come back.
    for (int i = 1; i <= 4; ++i) {
        // Each value is above the last, as only a rise counts. Then dragDown must leave none of
        // them over, or the walker would be off the floor after the next 0.2 s.
        walker.movement.setJumpingVelocity(5.0f * static_cast<float>(i));
        walker.walk({}, 1);
    }
    EXPECT_TRUE(walker.character.dragDown());
    walker.walk({}, 0.2f);
    EXPECT_NEAR(walker.getPlace().y, 0, 0.001f);
    // Put into the air it falls, although it does not walk.
    walker.physical.setPhysicalTransformation(at(0, 3, 0));
    walker.character.setState(X_PhysicalCharacter::Alive, false, false, false, true);
    // Falls about 0.9 m of the 3, so it is still well above the floor when dragDown is called.
    walker.walk({}, 0.3f);
    EXPECT_TRUE(walker.physical.isAirborne());
    EXPECT_TRUE(walker.character.dragDown()); // where another fall begins
    EXPECT_FALSE(walker.physical.isAirborne());
    walker.walk({}, 1);
    EXPECT_NEAR(walker.getPlace().y, 0, 0.001f);
    // Leaves only 0.6 m above the floor where the walker stands, too little for it, so dragDown
    // has to report failure.
    world.addBox({-1, 0.6f, -1}, {1, 3, 1});
    EXPECT_FALSE(walker.character.dragDown());
}

TEST(Character, ComesBackFromSavedGames) {
    World world;
    world.addFloor();
    Walker walker({0, 0, 0});
    walker.movement.setJumpingVelocity(6);
    // Saved at 0.2 s of a jump that takes 0.6, so the file has to hold a rise in progress.
    walker.walk({0, 0, 3}, 0.2f);
    R_MemoryFile file(1000);
    walker.character.save(file);
    walker.physical.save(file);
    const M_Vector3 before = walker.getPlace();
    walker.walk({0, 0, 3}, 0.5f);
    const M_Vector3 after = walker.getPlace();
    EXPECT_NE(before, after);

    Walker other({5, 0, 5});
    // The movement properties are not in this file, so the other walker is given the same value by
    // hand.
    other.movement.setJumpingVelocity(6);
    file.toRead();
    // The place of a character is where its properties say.
    R_MemoryFile character(file);
    // The character was written first but is to be loaded last. The copy still stands at its
    // chunk, while this file skips it and goes on to the physical properties.
    file.skipChunk();
    other.physical.load(file);
    EXPECT_EQ(other.getPlace(), before);
    // The first walker still stands where the other one is about to arrive.
    walker.character.setState(X_PhysicalCharacter::Dead, false, false, false, true);
    other.character.load(character);
    other.walk({0, 0, 3}, 0.5f);
    // Exactly equal, not just near: the same state and the same frames have to give the same
    // numbers.
    EXPECT_EQ(other.getPlace(), after);
}

TEST(Character, WalksOnWhateverADamagedSavedGameHeld) {
    World world;
    world.addFloor();
    Walker walker({0, 0, 0});
    walker.walk({0, 0, 3}, 0.2f);
    R_MemoryFile file(1000);
    walker.physical.save(file);
    walker.movement.save(file);
    walker.character.save(file);
    for (const unsigned width : {1u, 4u}) // four make a number that is none
        for (unsigned i = 0; i + width <= file.getSize(); ++i) {
            // A fresh copy for each position, so only one spot is damaged at a time. The walker,
            // however, is the same throughout and carries on with whatever the earlier rounds left
            // in it.
            std::vector<unsigned char> bytes(file.getAddress(), file.getAddress() + file.getSize());
            std::fill_n(&bytes[i], width, 0xFF);
            R_MemoryFile damaged(bytes.data(), file.getSize(), false);
            try {
                // In the order in which they were saved. When one of them throws, those after it
                // keep their state, and the walker must be able to go on with such a mixture too.
                walker.physical.load(damaged);
                walker.movement.load(damaged);
                walker.character.load(damaged);
            } catch (R_MemoryFileException*) {
            }
            ASSERT_NO_THROW(walker.walk({0, 0, 1}, 0.02f)) << i;
            ASSERT_LT(walker.getPlace().maxNorm(), 1e7f) << i;
        }
}

// What the first version of a saved character held.
TEST(Character, ReadsOldSavedGames) {
    World world;
    world.addFloor();
    R_MemoryFile file(1000);
    file.createChunk(0x77770011, 1);
    // Within the chunk opened above, as is the next one; the last closeChunk ends the outer one.
    file.createChunk(0x77770002, 1);
    file << at(1, 0, 2);
    file.closeChunk();
    file.createChunk(0x77770012, 1);
    file << 0.0f << 7.0f << 0.0f << true << 0.0f << 1.0f << M_Vector3(1, 2, 3);
    file.closeChunk();
    file.closeChunk();
    file.toRead();
    Walker walker({0, 0, 0});
    // The first three flags are the reverse of what the constructor set, so that the expectations
    // below do not hold merely because of that.
    walker.character.setState(X_PhysicalCharacter::Dead, true, false, true, true);
    walker.character.load(file);
    // Nothing may be left unread, or whatever follows in a saved game would be read from the wrong
    // place.
    EXPECT_EQ(file.getRemaining(), 0u);
    EXPECT_TRUE(walker.character.isAddedToWorld());
    EXPECT_TRUE(walker.character.isCollidingAgainstOtherCharacters());
    EXPECT_TRUE(walker.character.collidesAgainstDOs());
    EXPECT_FALSE(walker.character.isInCinematicMode());
}

TEST(Character, MovementAddsUpToVelocities) {
    X_CharacterMovementProperties movement;
    movement.addMovementDelta({1, 0, 0});
    movement.addMovementDelta({1, 0, 2});
    M_Matrix3 turned;
    turned.makeRotation(M_Vector3::unitY(), -0.5f);
    movement.setAngularMovementDelta({}, turned);
    movement.normalizeVelocities(0.5f);
    // The two deltas add up to (2, 0, 2), and divided by half a second they give 4. The turn of
    // -0.5 becomes -1 in the same way.
    EXPECT_EQ(movement.getVelocity(), M_Vector3(4, 0, 4));
    EXPECT_NEAR(movement.getAngularVelocity(), -1, 1e-5f);
    // A frame without length has to give no velocity instead of a division by zero.
    movement.normalizeVelocities(0);
    EXPECT_EQ(movement.getVelocity(), M_Vector3());
}

} // namespace
