/*
 * Tests the simulated world as a whole: crates that fall, pile up, sleep and wake, the errors for
 * calls made too early, a program that ends without cleaning up, and the files with statistics. A
 * World from the fixtures sets up what most tests need. The test of early calls does without one
 * and goes through setup() and cleanup() by itself, as it looks at the states in between.
 */
#include "bedrock/File.h"
#include "runtime/bodysim/CharacterMovementProperties.h"
#include "runtime/bodysim/CharacterPhysicalProperties.h"
#include "runtime/bodysim/PhysicalCamera.h"
#include "runtime/bodysim/PhysicalCharacter.h"
#include "runtime/bodysim/RigidBodyTrigger.h"
#include "runtime/bodysim/tests/Fixtures.h"
#include "testkit/Errors.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <functional>
#include <random>

using namespace bodysimtest;

namespace {

TEST(World, ACrateFallsRestsOnTheFloorAndStays) {
    World world;
    world.addFloor();
    const X_RigidBodyDynamicObject& crate = world.addCrate(at(0.3f, 3, 0.2f));
    world.run(2);
    const M_Vector3 rest = crate.getDisplayToWorldTranslation();
    EXPECT_NEAR(rest.y, 0.5f, 0.005f);
    world.run(2);
    EXPECT_LT((crate.getDisplayToWorldTranslation() - rest).length(), 0.001f);
    EXPECT_FALSE(crate.isActive());
}

TEST(World, ASleepingCrateWakesWhenItsSupportMovesOrGoes) {
    World world;
    world.addFloor();
    X_RigidBodyDynamicObject& support = world.addCrate(at(0, 0.5f, 0));
    const X_RigidBodyDynamicObject& crate = world.addCrate(at(0, 1.5f, 0));
    world.run(3);
    // The crate has to be asleep at this point, or its fall would not show that it was woken.
    ASSERT_FALSE(crate.isActive());
    // Takes the support away sideways, so the crate drops from 1.5 to the floor, where its centre
    // is at 0.5.
    support.setDisplayToWorldTransform(at(0, 0.3f, 5));
    world.run(2);
    EXPECT_NEAR(crate.getDisplayToWorldTranslation().y, 0.5f, 0.01f);

    X_RigidBodyDynamicObject& other = world.addCrate(at(5, 0.5f, 0));
    const X_RigidBodyDynamicObject& upper = world.addCrate(at(5, 1.5f, 0));
    world.run(3);
    ASSERT_FALSE(upper.isActive());
    // The same with a support that is freed instead of moved.
    world.free(other);
    world.run(2);
    EXPECT_NEAR(upper.getDisplayToWorldTranslation().y, 0.5f, 0.01f);
}

TEST(World, APileOfTenStands) {
    World world;
    world.addFloor();
    std::vector<const X_RigidBodyDynamicObject*> pile;
    // The crates touch from the start, and the lowest hangs 0.05 above the floor, so the whole
    // pile drops by that much. Crate 3 begins at 3.55 and has to end at 3.5.
    for (int i = 0; i < 10; ++i) pile.push_back(&world.addCrate(at(0, static_cast<float>(i) + 0.55f, 0)));
    world.run(10);
    for (int i = 0; i < 10; ++i) {
        const M_Vector3 place = pile[i]->getDisplayToWorldTranslation();
        EXPECT_NEAR(place.y, static_cast<float>(i) + 0.5f, 0.02f);
        EXPECT_LT(M_Vector3(place.x, 0, place.z).length(), 0.05f);
    }
}

TEST(World, PilesOfSmallCratesStand) {
    constexpr float Size = 0.1f;
    World world;
    world.addFloor();
    std::mt19937 random(3);
    // Gives -0.005 to 0.005 in steps of 0.001. The seed is fixed and the standard lays down the
    // numbers of mt19937, so the piles are the same in each run.
    const auto aside = [&] { return static_cast<float>(random() % 11) * 0.001f - 0.005f; };
    std::vector<const X_RigidBodyDynamicObject*> tops;
    for (int pile = 0; pile < 12; ++pile) {
        const X_RigidBodyDynamicObject* top = nullptr;
        for (int i = 0; i < 10; ++i) {
            const float x = static_cast<float>(pile) + aside(), z = aside();
            // The crates are 0.12 apart but only 0.1 high, so each begins with a gap of 0.02
            // beneath it. The tenth must come to rest at 9.5 * 0.1 = 0.95.
            top = &world.addCrate(at(x, 0.07f + static_cast<float>(i) * 0.12f, z), Size, 0.5f);
        }
        tops.push_back(top);
    }
    for (int i = 0; i < 85 * 10; ++i) world.simulation().stepSimulation(1 / 85.0f);
    for (const X_RigidBodyDynamicObject* top : tops)
        EXPECT_NEAR(top->getDisplayToWorldTranslation().y, 9.5f * Size, 0.01f);
}

TEST(World, WhatComesTooEarlyNamesTheMissingCall) {
    X_CharacterMovementProperties movement;
    X_CharacterPhysicalProperties physical(-20);
    X_RigidBodyTrigger trigger(1);
    // Each call is made twice, first with nothing set up and then with setup() done but no world,
    // and each time the error has to name the step that is lacking. The three objects above need
    // neither.
    const std::function<void()> early[] = {
        [] { X_PhysicalSimulation::getInstance()->stepSimulation(0.01f); },
        [] { X_PhysicalSimulation::getInstance()->dumpMonitorBankBeginFrame(); },
        [] { X_PhysicalSimulation::getInstance()->dumpMonitorBankEndFrame(); },
        [&] { X_PhysicalCharacter(0, 1.95f, 0.31f, nullptr, true, &physical, &movement, 100000); },
        [] { X_PhysicalCamera(0.2f); },
        [&] { trigger.addToWorld({}); },
    };
    const auto expectAll = [&](const char* missing) {
        for (const auto& call : early) EXPECT_THAT(testkit::errorOf(call), testing::HasSubstr(missing));
    };
    expectAll("setup() has not been called");
    X_PhysicalSimulation::setup();
    expectAll("createWorld() has not been called");
    X_PhysicalSimulation::cleanup();
}

TEST(World, AProgramMayEndWithoutCleaningUp) {
    // std::exit() does not destroy local objects, so World's destructor is skipped while static
    // objects are still destroyed. A crash in that phase would end the child with a signal instead
    // of code 3.
    EXPECT_EXIT(
        {
            const World world;
            World::simulation().createWorld(10);
            std::exit(3);
        },
        testing::ExitedWithCode(3), "");
}

TEST(World, WritesWhatItTakes) {
    const testkit::TemporaryFolder folder;
    R_File::setArchiveHandling(0);
    // Both files are written to the current directory. The change is declared before the world and
    // after the folder, so the world goes first, then the directory is restored, then the folder
    // is deleted.
    const R_FileDirectoryChange change(folder.path().c_str());
    World world;
    X_PhysicalSimulation::dumpHavokMemory(nullptr);
    EXPECT_THAT(testkit::readFile(folder / "havok_memory.txt"), testing::HasSubstr("Bytes in use: "));
    for (int frame = 0; frame < 2; ++frame) {
        world.simulation().dumpMonitorBankBeginFrame();
        world.run(0.03f);
        world.simulation().dumpMonitorBankEndFrame();
    }
    const std::string metrics = testkit::readFile(folder / "havok_metrics.txt");
    // The text has to open the file and to occur again later, which shows that the second frame
    // was appended and did not overwrite the first.
    EXPECT_EQ(metrics.find("Steps: 3\n"), 0u);
    EXPECT_NE(metrics.rfind("Steps: 3\n"), 0u);
}

} // namespace
