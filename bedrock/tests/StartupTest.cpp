/*
 * Runs a separate program as a child process and judges it by its exit status, its output and the
 * files it leaves. The fixture copies the program into a temporary folder, starts it through the
 * shell and gathers what it prints in one string, which grows from run to run until a test clears
 * it. The log is looked up in the same folder by the beginning of its name. Where the user's data
 * folder matters, a test points XDG_DATA_HOME at a second temporary folder, which the child
 * inherits.
 */
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>

using namespace testing;

namespace {

// Runs the start-up program in a folder of its own, as users run theirs.
struct StartupTest : Test {
    testkit::TemporaryFolder folder;
    std::string output;

    // A second run under the same name starts the copy that is already there, as skip_existing
    // leaves it alone. The path is quoted for the shell, the argument is not.
    int run(const std::string& argument = "", const std::string& name = "program") {
        std::filesystem::copy_file(STARTUP_PROGRAM, folder / name,
                                   std::filesystem::copy_options::skip_existing);
        return runCommand("'" + folder / name + "' " + argument);
    }
    int runCommand(const std::string& command) {
        std::FILE* pipe = ::popen((command + " 2>&1").c_str(), "r");
        // The int keeps EOF apart from a byte of value 255, which a char could not.
        for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
        const int status = ::pclose(pipe);
        // A shell that a signal ended has no exit status and counts as -1.
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

    // Directory entries come in no fixed order, so this suits folders with one log; an empty path
    // means that there is none.
    std::filesystem::path logFile() const {
        for (const auto& entry : std::filesystem::directory_iterator(folder.path()))
            if (entry.path().filename().string().starts_with("verbose")) return entry;
        return {};
    }
    std::string log() const { return logFile().empty() ? "no log" : testkit::readFile(logFile()); }
};

TEST_F(StartupTest, shutdownRoutinesRunLastAddedFirst) {
    EXPECT_EQ(run(), 0);
    // The program also adds "never" before "third", but "third" removes it while the routines are
    // already running.
    EXPECT_EQ(output, "third\nsecond\nfirst\n");
}

TEST_F(StartupTest, clearedLogHoldsWhatFollowsInWholeLines) {
    EXPECT_EQ(run("log"), 0);
    const std::string ruler(78, '=');
    std::string lines;
    // Four threads write 500 of these each. As the lines are all alike, their order does not
    // matter, only that none is broken up.
    for (int i = 0; i < 2000; ++i) lines += "a line that stays in one piece\n";
    // The long message is cut, and its line end with it.
    EXPECT_THAT(log(),
                MatchesRegex("\n [^\n]*\n" + ruler + "\n\nTür, łódź\nx{1023}" + lines + ruler + "\n\n"));
}

TEST_F(StartupTest, aSecondProgramLogsElsewhere) {
    std::filesystem::copy_file(STARTUP_PROGRAM, folder / "program");
    // The program waits for a line from this pipe and so stays alive. The loop below holds the
    // second one back until the first has its log.
    std::FILE* const first = ::popen(("'" + folder / "program' wait >/dev/null").c_str(), "w");
    while (log() == "no log") ::usleep(1000);
    std::FILE* const second = ::popen(("'" + folder / "program' wait >/dev/null").c_str(), "w");
    std::fputs("second\n", second);
    ::pclose(second);
    std::fputs("first\n", first);
    ::pclose(first);
    std::vector<std::string> logs;
    for (const auto& entry : std::filesystem::directory_iterator(folder.path()))
        if (entry.path().extension() == ".txt") logs.push_back(testkit::readFile(entry));
    EXPECT_THAT(logs, UnorderedElementsAre(HasSubstr("\n\nfirst\n="), HasSubstr("\n\nsecond\n=")));
}

TEST_F(StartupTest, logIsAmongTheUsersOwnDataWhenNothingMayBeWrittenBesideTheProgram) {
    // This run only serves to learn the name of the log, which a directory then occupies.
    EXPECT_EQ(run(), 0);
    const std::filesystem::path file = logFile();
    std::filesystem::remove(file);
    std::filesystem::create_directory(file); // which stops root, too
    const auto writable = std::filesystem::perms::owner_write;
    std::filesystem::permissions(folder.path(), writable, std::filesystem::perm_options::remove);
    const testkit::TemporaryFolder own;
    ::setenv("XDG_DATA_HOME", own.path().c_str(), 1);
    EXPECT_EQ(run("log"), 0);
    ::unsetenv("XDG_DATA_HOME");
    // Without write permission, an ordinary user could not delete what is in the folder.
    std::filesystem::permissions(folder.path(), writable, std::filesystem::perm_options::add);
    EXPECT_THAT(testkit::readFile(own.path() / "program" / file.filename()), HasSubstr("Tür, łódź\n"));
}

TEST_F(StartupTest, eachGameHasASavedGameOfItsOwnWhereNothingMayBeWrittenBesideIt) {
    folder.write("saved", "in the way of the folder");
    const testkit::TemporaryFolder own;
    own.write("Kavro/saved/1", "from before"); // when they had one together
    ::setenv("XDG_DATA_HOME", own.path().c_str(), 1);
    // Chess comes twice, with draughts between, so that its folder is tried both when it is new
    // and when it already exists.
    for (const std::string game : {"chess", "draughts", "chess"}) {
        output.clear();
        EXPECT_EQ(run("save", game), 0);
        EXPECT_THAT(output, StartsWith(own / game + "/saved\n"));
        EXPECT_EQ(testkit::readFile(own / game + "/saved/1"), "from before");
        own.write(game + "/saved/2", game);
    }
    EXPECT_EQ(testkit::readFile(own / "chess/saved/2"), "chess");
    // An update replaces a game that runs.
    output.clear();
    // The shell holds the file open as descriptor 3, deletes its name and starts it through /proc.
    // Linux then reports the program's path with " (deleted)" at its end, which must not get into
    // the name of the folder.
    runCommand("exec 3<'" + folder / "chess'; rm '" + folder / "chess'; /proc/self/fd/3 save");
    ::unsetenv("XDG_DATA_HOME");
    EXPECT_THAT(output, StartsWith(own / "chess/saved\n"));
}

// Or what one of them saves would be missing the next time.
TEST_F(StartupTest, gamesThatBeginAtOnceHaveTheSameSavedGames) {
    folder.write("saved", "in the way of the folder");
    const testkit::TemporaryFolder own;
    // The more files there are to take over, the longer the four starts overlap.
    for (int i = 0; i < 800; ++i) own.write("Kavro/saved/" + std::to_string(i), "from before");
    ::setenv("XDG_DATA_HOME", own.path().c_str(), 1);
    std::filesystem::copy_file(STARTUP_PROGRAM, folder / "chess");
    runCommand("for i in 1 2 3 4; do '" + folder / "chess' save & done; wait");
    ::unsetenv("XDG_DATA_HOME");
    EXPECT_THAT(output, HasSubstr(own / "chess/saved\n"));
    // The output joins the answers of all four, so a single one that names the common folder fails
    // the test.
    EXPECT_THAT(output, Not(HasSubstr(own / "Kavro/saved\n")));
}

TEST_F(StartupTest, ceasedLogIsGone) {
    EXPECT_EQ(run("cease"), 0);
    EXPECT_EQ(log(), "no log");
}

// Unlike "cease", "mute" logs nothing before it ends the log.
TEST_F(StartupTest, whoeverNeverLogsLeavesTheLogOfAnother) {
    EXPECT_EQ(run("log"), 0);
    const std::string other = log();
    EXPECT_EQ(run("mute"), 0);
    EXPECT_EQ(log(), other);
}

TEST_F(StartupTest, logGoesOnWhenAFullDiskHasRoomAgain) {
    EXPECT_EQ(run("full"), 0);
    EXPECT_THAT(log(), HasSubstr("after\n"));
}

TEST_F(StartupTest, failedAssertionIsLoggedAndShownAndEndsTheProgram) {
    EXPECT_EQ(run("assert"), 255);
    const std::string report =
        "R_ASSERT\\( argc == 0 \\)\nFile: [^\n]*main.cpp\nLine: [0-9]+\n\nReason: 100%s sure";
    // The routine "failing" trips an assertion too. As the whole output must match, no second
    // report may appear, and the routines after it must still run.
    EXPECT_THAT(output, MatchesRegex("Assertion failed: " + report + "\nfailing\nthird\nsecond\nfirst\n"));
    const std::string ruler(78, '-');
    EXPECT_THAT(log(), ContainsRegex("\n\n" + ruler + "\n" + report + "\n" + ruler + "\n\n"));
}

TEST_F(StartupTest, damagedArchiveBesideTheProgramEndsItWithItsMessage) {
    folder.write("data.zas", std::string(100, '?'));
    EXPECT_EQ(run(), 1);
    // The message is the whole output, so no shutdown routine has printed anything.
    EXPECT_THAT(output, MatchesRegex("Archive \"[^\n]*data.zas\" is corrupted\n"));
    EXPECT_THAT(log(), HasSubstr(output));
}

} // namespace
