/*
 * Checks that the simulation repeats itself exactly: the same scene, run in two processes, must
 * leave files with equal bytes. The test starts its own program twice with the name of an output
 * file in an environment variable. A process that finds the variable calls run() and writes that
 * file, and the parent compares the two.
 */
#include "bedrock/MemoryFile.h"
#include "platform/services/Process.h"
#include "runtime/bodysim/CharacterMovementProperties.h"
#include "runtime/bodysim/CharacterPhysicalProperties.h"
#include "runtime/bodysim/PhysicalCharacter.h"
#include "runtime/bodysim/tests/Fixtures.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <fstream>

using namespace bodysimtest;

namespace {

constexpr const char* FileVariable = "BODYSIM_RUN_FILE";

// A stored tree, and where 1,000 steps have brought crates that fall on each other while somebody runs into
// them.
void run(const char* fileName) {
    World world;
    R_MemoryFile file(100000);
    std::vector<Triangle> hills;
    for (int x = 0; x < 30; ++x)
        for (int z = 0; z < 30; ++z) {
            // Uses only the sums x + dx and z + dz, so neighbouring squares get identical corners
            // and the ground has no cracks. For the sums 1 and 2 the height is 2 % 3 * 0.1 = 0.2.
            const auto corner = [&](int dx, int dz) {
                const auto px = static_cast<float>(x + dx - 15), pz = static_cast<float>(z + dz - 15);
                return M_Vector3(px, static_cast<float>((x + dx) * (z + dz) % 3) * 0.1f, pz);
            };
            hills.push_back({corner(0, 0), corner(0, 1), corner(1, 1)});
            hills.push_back({corner(0, 0), corner(1, 1), corner(1, 0)});
        }
    world.addRoom(hills).getGeometry(0)->writeMopp(file);
    std::vector<X_RigidBodyDynamicObject*> crates;
    // The places repeat after twelve crates, so crate 12 comes down on crate 0.
    for (int i = 0; i < 40; ++i)
        crates.push_back(&world.addCrate(
            at(static_cast<float>(i % 4) * 0.8f, 1 + static_cast<float>(i), static_cast<float>(i % 3)),
            0.7f));
    X_CharacterMovementProperties movement;
    X_CharacterPhysicalProperties physical(-20);
    X_PhysicalCharacter character(0, 1.95f, 0.31f, nullptr, false, &physical, &movement, 100000);
    physical.setPhysicalTransformation(at(-5, 1, 0));
    character.setState(X_PhysicalCharacter::Alive, false, true, false, true);
    movement.addMovementDelta({1, 0, 0.1f});
    for (int i = 0; i < 1000; ++i) {
        character.update(0.01f);
        world.simulation().stepSimulation(0.01f);
    }
    for (X_RigidBodyDynamicObject* crate : crates) crate->save(file);
    character.save(file);
    // The temporary stream closes at the end of this statement, so the file is complete before the
    // process ends.
    std::ofstream(fileName, std::ios::binary)
        .write(reinterpret_cast<const char*>(file.getAddress()), file.getSize());
}

TEST(Run, GivesTheSameBytesInTwoProcesses) {
    if (const char* fileName = std::getenv(FileVariable)) return run(fileName); // as one of the two
    const testkit::TemporaryFolder folder;
    const auto start = [&](const std::string& name) {
        ::setenv(FileVariable, (folder / name).c_str(), 1);
        platform::Process process;
        EXPECT_TRUE(process.start("/proc/self/exe", {"--gtest_filter=Run.*"}));
        EXPECT_TRUE(process.wait(std::chrono::minutes(4)));
        EXPECT_EQ(process.exitCode(), 0);
        return testkit::readFile(folder / name);
    };
    // The first process has ended before the variable is set anew for the second.
    const std::string first = start("first"), second = start("second");
    // Without this, two empty files would pass as equal.
    EXPECT_GT(first.size(), 10000u);
    EXPECT_TRUE(first == second);
}

} // namespace
