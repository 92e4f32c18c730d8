/*
 * Runs the level exporter as a child process in a temporary folder and checks its exit status, the
 * exported file and the error log. One test is about names, relative or absolute, and about
 * failures that must leave an earlier export alone. The other feeds it one kind of broken input
 * after another and looks for the reason in LDBErrors.txt. Both work on copies of the sample level
 * and its database.
 */
#include "platform/services/Process.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

// Runs the program where the folder is; returns its exit status.
int run(const testkit::TemporaryFolder& folder, std::vector<std::string> arguments) {
    // Without an exit code the result is -1, which is neither of the two values that the tests
    // expect, so a program that did not end by itself fails them.
    platform::Process program;
    EXPECT_TRUE(program.start(PROGRAM, arguments, folder.path().string()));
    EXPECT_TRUE(program.wait(std::chrono::minutes(1)));
    return program.exitCode().value_or(-1);
}

} // namespace

TEST(Zoneforge, ExportsWhereTheUserStands) {
    const testkit::TemporaryFolder folder;
    const std::filesystem::path samples = testkit::source("samples");
    // Copies the files that lie directly in the folder; without the recursive option, folders
    // inside it would stay behind.
    std::filesystem::copy(samples / "shareddb", folder / "db");
    std::filesystem::copy(samples / "tworooms.lv2", folder / "level.lv2");
    ASSERT_EQ(run(folder, {"db", "level.lv2", "level.ldb", "-l"}), 0);
    const std::string level = testkit::readFile(folder / "level.ldb");
    EXPECT_EQ(level.substr(0, 4), "LDB2");
    EXPECT_TRUE(std::filesystem::exists(folder / "lm0000.TGA"));
    // Other paths and no -l, yet the result must be the same to the byte.
    EXPECT_EQ(
        run(folder, {(samples / "shareddb").string(), (samples / "tworooms.lv2").string(), "again.ldb"}), 0);
    EXPECT_TRUE(testkit::readFile(folder / "again.ldb") == level) << "equal levels give equal files";

    // A failed export leaves the file from before in place.
    EXPECT_EQ(run(folder, {"db", "level.lv2", "level.ldb", "-p"}), 1) << "nothing is selected";
    EXPECT_TRUE(testkit::readFile(folder / "level.ldb") == level);
    // The option stands where the third name belongs, so it is not taken for a file name.
    EXPECT_EQ(run(folder, {"db", "level.lv2", "-v"}), 1) << "a name is missing";
    EXPECT_EQ(run(folder, {"db", "missing.lv2", "none.ldb"}), 1);
    EXPECT_FALSE(std::filesystem::exists(folder / "none.ldb"));
}

// Who has levels exported at night reads the log in the morning.
TEST(Zoneforge, LogsEachLevelThatFails) {
    const testkit::TemporaryFolder folder;
    const std::filesystem::path samples = testkit::source("samples");
    std::filesystem::copy(samples / "shareddb", folder / "db");
    std::filesystem::copy(samples / "shareddb", folder / "renamed");
    std::string surfaces = testkit::readFile(folder / "db/SurfaceMaterial.txt");
    // Replaces the 8 letters of Concrete, so the level asks for a category that this database no
    // longer has. If the name were not in the file, replace would throw.
    surfaces.replace(surfaces.find("Concrete"), 8, "Cheese");
    folder.write("renamed/SurfaceMaterial.txt", surfaces);
    const std::string level = testkit::readFile((samples / "tworooms.lv2").string());
    folder.write("good.lv2", level);
    // The sample has to be longer than 9000 bytes for this to cut anything off.
    folder.write("cut.lv2", level.substr(0, 9000));
    folder.write("empty.lv2", "");

    const struct {
        const char *database, *level, *exported, *reason;
    } cases[] = {{"db", "cut.lv2", "1.ldb", "Read of the end"},
                 {"db", "empty.lv2", "2.ldb", "Invalid file format"},
                 {"db", "missing.lv2", "3.ldb", "not found"},
                 {"nowhere", "good.lv2", "4.ldb", "holds no shared database"},
                 {"renamed", "good.lv2", "5.ldb", "Could not find material category [Concrete]"},
                 {"db", "good.lv2", "missing/6.ldb", "Error while saving"},
                 {"db", "good.lv2", "7.LDB", "extension is not LDB"}};
    for (const auto& test : cases) {
        // Starts without a log, so what is found below comes from this run.
        std::filesystem::remove(folder / "LDBErrors.txt");
        EXPECT_EQ(run(folder, {test.database, test.level, test.exported, "-i"}), 1) << test.reason;
        EXPECT_FALSE(std::filesystem::exists(folder / test.exported));
        const std::string log = testkit::readFile(folder / "LDBErrors.txt"), line(70, '=');
        // A level's entry begins with its name on a line of its own, underlined by 70 equals
        // signs. The reason is searched from there on, so that it stands under this level.
        const std::size_t title = log.find(std::string("\r\n") + test.level + "\r\n" + line + "\r\n");
        ASSERT_NE(title, std::string::npos) << log;
        EXPECT_NE(log.find(test.reason, title), std::string::npos) << log;
    }
    std::filesystem::remove(folder / "LDBErrors.txt");
    EXPECT_EQ(run(folder, {"db", "good.lv2", "good.ldb", "-i"}), 0);
    EXPECT_FALSE(std::filesystem::exists(folder / "LDBErrors.txt"));
}
