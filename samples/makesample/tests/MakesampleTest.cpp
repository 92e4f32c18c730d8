// The sample that lies in the repository is what the program makes, byte for byte and on every run.

#include "platform/services/Process.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <filesystem>

// Without "shareddb" the program must give up before it creates "lighting" or writes a picture.
// Exit code 1 stands for a reported error; wrong arguments would give 2.
TEST(Makesample, LeavesAFolderWithoutAGameDatabaseAlone) {
    const testkit::TemporaryFolder folder;
    platform::Process program;
    ASSERT_TRUE(program.start(PROGRAM, {folder.path().string()}));
    ASSERT_TRUE(program.wait(std::chrono::minutes(1)));
    EXPECT_EQ(program.exitCode(), 1);
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}

// The new folder gets the database and nothing else, so the files compared below can come from
// this run alone.
TEST(Makesample, MakesTheSampleAgain) {
    const std::filesystem::path samples = testkit::source("samples");
    const testkit::TemporaryFolder folder;
    std::filesystem::copy(samples / "shareddb", folder / "shareddb");
    platform::Process program;
    ASSERT_TRUE(program.start(PROGRAM, {folder.path().string()}));
    ASSERT_TRUE(program.wait(std::chrono::minutes(1)));
    EXPECT_EQ(program.exitCode(), 0);
    // Compared with == inside EXPECT_TRUE, so that a failure prints the file's name and not its
    // binary content.
    for (const char* file :
         {"tworooms.lv2", "lighting/tworooms.lv2", "textures/bricks.dds", "textures/lamp.dds"})
        EXPECT_TRUE(testkit::readFile(folder / file) == testkit::readFile(samples / file)) << file;
}
