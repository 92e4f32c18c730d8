/*
 * Starts real programs and checks what reaches them, what comes back and what happens when they
 * fail, are ended or are let go. A small shell script reports its arguments and open files through
 * files in a temporary folder.
 */
#include "platform/services/Process.h"

#include "platform/services/Files.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace platform;
using namespace std::chrono_literals;

TEST(Process, PassesArgumentsAsTheyAreAndReturnsTheExitCode) {
    testkit::TemporaryFolder folder;
    folder.write("Show", "#!/bin/sh\nprintf '%s|' \"$@\" > out; ls /proc/self/fd | wc -l > files;"
                         "echo why >&2; exit 7\n");
    folder.write("errors", "before\n");
    ::chmod((folder / "Show").c_str(), 0755);
    // Passed on by a plain exec. The count of 4 below shows that the program did not inherit it.
    std::FILE* stray = std::fopen("/dev/null", "r"); // not marked to be closed
    Process process;
    // The script is called Show, so the other letter case and the .exe must not get in the way.
    // The errors are added to the file's old text.
    ASSERT_TRUE(process.start(folder / "SHOW.exe", {"a b", "\"$HOME\"", "", "*"}, folder.path().native(),
                              folder / "errors"))
        << lastError();
    EXPECT_TRUE(process.wait(20s));
    EXPECT_EQ(process.exitCode(), 7);
    EXPECT_FALSE(process.isRunning());
    EXPECT_EQ(testkit::readFile(folder / "out"), "a b|\"$HOME\"||*|");
    EXPECT_EQ(testkit::readFile(folder / "files"), "4\n"); // the standard three and the listing's own
    EXPECT_EQ(testkit::readFile(folder / "errors"), "before\nwhy\n");
    std::fclose(stray);
}

TEST(Process, TellsWhenAProgramCannotStart) {
    testkit::TemporaryFolder folder;
    folder.write("text", "");
    Process process;
    EXPECT_FALSE(process.start("no-such-program-anywhere", {}));
    EXPECT_EQ(lastError(), "No such file or directory");
    // The file exists but has no permission to run.
    EXPECT_FALSE(process.start(folder / "text", {}));
    EXPECT_EQ(lastError(), "Permission denied");
    EXPECT_FALSE(process.start("true", {}, folder / "missing"));
    EXPECT_FALSE(process.isRunning());
    EXPECT_EQ(process.exitCode(), std::nullopt);
}

TEST(Process, EndsOrLeavesAProgram) {
    Process process;
    ASSERT_TRUE(process.start("sleep", {"60"}));
    EXPECT_FALSE(process.wait(10ms));
    EXPECT_EQ(process.exitCode(), std::nullopt);
    process.terminate();
    // Death by a signal is reported as 128 plus its number, here 128 + 9 = 137.
    EXPECT_EQ(process.exitCode(), 128 + SIGKILL);

    ASSERT_TRUE(process.start("sleep", {"0.05"}));
    const int left = process.id();
    process = Process();
    EXPECT_EQ(::kill(left, 0), 0);
    // Its entry in the system's list goes with it.
    for (int i = 0; i < 1000 && ::kill(left, 0) == 0; ++i) ::usleep(10'000);
    // An ended program that nobody has waited for still answers signal 0, so this also shows that
    // it was collected.
    EXPECT_NE(::kill(left, 0), 0);
}
