#include "runtime/bodysim/CharacterMovementProperties.h"
#include "runtime/bodysim/CharacterPhysicalProperties.h"
#include "runtime/bodysim/PhysicalCharacter.h"
#include "runtime/bodysim/tests/Fixtures.h"

#include <gmock/gmock.h>

using namespace bodysimtest;

namespace {

// One as the exporter sends through levels.
struct Walker {
    explicit Walker(const M_Vector3& place) {
        physical.setPhysicalTransformation({{}, place});
        character.setState(X_PhysicalCharacter::Alive, false, true, false, true);
        EXPECT_TRUE(character.dragDown());
    }

    M_Vector3 getPlace() const { return physical.getPhysicalTransformation().translation; }
    void walk(const M_Vector3& velocity, float seconds) {
        for (int i = 0; i < seconds * 60; ++i) {
            movement.resetVelocities();
            movement.addMovementDelta(velocity);
            character.update(1 / 60.0f);
            World::simulation().stepSimulation(1 / 60.0f);
            if (getenv("TRACE")) {
                auto p = getPlace();
                printf("%d: %.4f %.4f %.4f v=%.3f air=%d\n", i, p.x, p.y, p.z, physical.getUpwardVelocity(), physical.isAirborne());
            }
        }
    }

    X_CharacterMovementProperties movement;
    X_CharacterPhysicalProperties physical{-20};
    X_PhysicalCharacter character{0, 1.95f, 0.31f, nullptr, false, &physical, &movement, 100000};
};

TEST(Character, ClimbsStairsAndComesDownAgain) {
    World world;
    world.addFloor();
    for (int i = 0; i < 6; ++i) {
        const float step = static_cast<float>(i);
        world.addBox({-2, 0, 2 + step * 0.4f}, {2, 0.3f * (step + 1), i == 5 ? 12 : 2.4f + step * 0.4f});
    }
    Walker walker({0, 0, 0});
    walker.walk({0, 0, 3}, 2.5f);
    EXPECT_NEAR(walker.getPlace().y, 1.8f, 0.02f);
    EXPECT_NEAR(walker.getPlace().z, 7.5f, 0.5f);
    EXPECT_FALSE(walker.physical.isAirborne());
    walker.walk({0, 0, -3}, 2.5f);
    EXPECT_NEAR(walker.getPlace().y, 0, 0.02f);
}

TEST(Character, SlidesAlongAWallAndStopsInACorner) {
    World world;
    world.addFloor();
    world.addBox({-10, 0, 3}, {10, 3, 4});
    world.addBox({5, 0, -10}, {6, 3, 10});
    Walker walker({0, 0, 2});
    walker.walk({2, 0, 2}, 1.5f);
    EXPECT_NEAR(walker.getPlace().x, 3, 0.3f);
    EXPECT_LT(walker.getPlace().z, 3 - 0.26f);
    EXPECT_GT(walker.getPlace().z, 3 - 0.26f - 0.12f);
    walker.walk({2, 0, 2}, 3);
    const M_Vector3 corner = walker.getPlace();
    EXPECT_LT(corner.x, 5 - 0.26f);
    EXPECT_GT(corner.x, 5 - 0.26f - 0.2f);
    walker.walk({2, 0, 2}, 1);
    EXPECT_LT((walker.getPlace() - corner).length(), 0.05f);
}

TEST(Character, PassesAWideDoorAndNotANarrowOne) {
    for (const auto& [width, passes] : {std::pair(0.8f, true), {0.5f, false}}) {
        World world;
        world.addFloor();
        world.addBox({-5, 0, 2}, {-width / 2, 3, 2.3f});
        world.addBox({width / 2, 0, 2}, {5, 3, 2.3f});
        for (const float offset : {0.0f, 0.1f}) {
            Walker walker({offset, 0, 0});
            walker.walk({0, 0, 3}, 2);
            EXPECT_EQ(walker.getPlace().z > 4, passes) << width << " " << offset << " " << walker.getPlace().z;
        }
    }
}

TEST(Character, JumpsOnceForEachRise) {
    World world;
    world.addFloor();
    Walker walker({0, 0, 0});
    const auto jump = [&] {
        float highest = 0;
        for (int i = 0; i < 60; ++i) {
            walker.walk({}, 1 / 60.0f);
            highest = std::max(highest, walker.getPlace().y);
        }
        return highest;
    };
    EXPECT_LT(jump(), 0.01f);
    walker.movement.setJumpingVelocity(6);
    EXPECT_NEAR(jump(), 0.9f, 0.05f);
    EXPECT_NEAR(walker.physical.getLandingVelocity(), -6, 0.3f);
    EXPECT_LT(jump(), 0.01f);
}

} // namespace
