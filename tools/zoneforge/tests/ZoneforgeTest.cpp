#include "platform/services/Process.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

// Runs the program where the folder is; returns its exit status.
int run(const testkit::TemporaryFolder& folder, std::vector<std::string> arguments) {
    platform::Process program;
    EXPECT_TRUE(program.start(PROGRAM, arguments, folder.path().string()));
    EXPECT_TRUE(program.wait(std::chrono::minutes(1)));
    return program.exitCode().value_or(-1);
}

} // namespace

TEST(Zoneforge, ExportsWhereTheUserStands) {
    const testkit::TemporaryFolder folder;
    const std::filesystem::path samples = testkit::source("samples");
    std::filesystem::copy(samples / "shareddb", folder / "db");
    std::filesystem::copy(samples / "tworooms.lv2", folder / "level.lv2");
    ASSERT_EQ(run(folder, {"db", "level.lv2", "level.ldb", "-l"}), 0);
    const std::string level = testkit::readFile(folder / "level.ldb");
    EXPECT_EQ(level.substr(0, 4), "LDB2");
    EXPECT_TRUE(std::filesystem::exists(folder / "lm0000.TGA"));
    EXPECT_EQ(
        run(folder, {(samples / "shareddb").string(), (samples / "tworooms.lv2").string(), "again.ldb"}), 0);
    EXPECT_TRUE(testkit::readFile(folder / "again.ldb") == level) << "equal levels give equal files";

    EXPECT_EQ(run(folder, {"db", "level.lv2", "level.ldb", "-p"}), 1) << "nothing is selected";
    EXPECT_TRUE(testkit::readFile(folder / "level.ldb") == level);
    EXPECT_EQ(run(folder, {"db", "level.lv2", "-v"}), 1) << "a name is missing";
    EXPECT_EQ(run(folder, {"db", "missing.lv2", "none.ldb"}), 1);
    folder.write("cut.lv2", testkit::readFile(folder / "level.lv2").substr(0, 9000));
    EXPECT_EQ(run(folder, {"db", "cut.lv2", "none.ldb"}), 1);
    EXPECT_FALSE(std::filesystem::exists(folder / "none.ldb"));
}
