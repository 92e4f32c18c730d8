/*
 * The tests run the code of the lighting servers' common kit against real files, signals and
 * terminals. The first ones read configuration files from a temporary folder, the next ones try a
 * share folder, its file names and the watches over it, and the last ones run the main loop until
 * a key or a signal ends it. Tests of files make a temporary folder of their own and share nothing
 * through it. Those of the main loop do change their process: standard input, the handling of
 * signals and the limit of open files, so what later tests need is put back.
 */
#include "gi/net/tests/Loopback.h"
#include "lighting/serverkit/ConfigFile.h"
#include "lighting/serverkit/MainLoop.h"
#include "lighting/serverkit/ShareFiles.h"
#include "lighting/serverkit/ShareWatch.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>
#include <pty.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <future>
#include <thread>

using namespace GI;

namespace {

// A read uses up one line whether or not it fits, so the calls have to follow the order of the
// lines in the file.
TEST(ConfigFile, ReadsEachLineInItsPlace) {
    const testkit::TemporaryFolder folder;
    ConfigFile config(folder.write("config.txt",
                                   "ShareDir=/srv/Für the share\r\nX_SharedDBDir=data\n"
                                   " Port=1\nPort= 10000\nResolution=0.5x\nPort=many\nFolder=X:\\data"));
    ASSERT_TRUE(config.good());
    // The value ends at the first blank, slashes become backslashes, and the two UTF-8 bytes of ü
    // become the single byte FC. getLine() still gives the line as it was written, without its
    // carriage return.
    EXPECT_EQ(config.readFolder("ShareDir"), "\\srv\\F\xFCr");
    EXPECT_EQ(config.getLine(), "ShareDir=/srv/Für the share");
    EXPECT_EQ(platform::diskPath(*config.readFolder("X_SharedDBDir")), platform::currentFolder() + "/data");
    // The blank before the name makes " Port=1" a mismatch. That line is gone all the same, so the
    // same call then meets "Port= 10000", where a blank after the sign does no harm.
    EXPECT_EQ(config.readInteger("Port"), std::nullopt);
    EXPECT_EQ(config.readInteger("Port"), 10000);
    // What follows the number is ignored: "0.5x" reads as 0.5, while "many" has no number to begin
    // with and gives nothing.
    EXPECT_EQ(config.readFloat("Resolution"), 0.5f);
    EXPECT_EQ(config.readInteger("Port"), std::nullopt);
    EXPECT_EQ(config.readFolder("Folder"), "X:\\data");
    // Reading past the last line gives nothing but leaves good() true; it is false for a file that
    // does not exist.
    EXPECT_EQ(config.readText("Folder"), std::nullopt);
    EXPECT_TRUE(config.good());
    EXPECT_FALSE(ConfigFile(folder / "none").good());
}

TEST(ConfigFile, SaysWhichLineIsMissing) {
    const testkit::TemporaryFolder folder;
    const std::string name = folder.write("config.txt", "ShareDir=share\nPort=1\nX_SharedDBDir=db\n");
    ConfigFile config(name);
    EXPECT_TRUE(config.readFolder("ShareDir"));
    EXPECT_EQ(config.getComplaint(), "");
    EXPECT_FALSE(config.readFolder("X_SharedDBDir") || config.readInteger("Port"));
    EXPECT_EQ(config.getComplaint(), name + ", line 2: X_SharedDBDir=… was expected");
}

TEST(ConfigFile, MayEndBeforeTheLastLineButNotHaveAWrongOne) {
    const testkit::TemporaryFolder folder;
    // With no setting in the file the default 80 is returned. A line with a differently written
    // name gives nothing instead of the default, so that a slip in the file does not pass for a
    // missing line.
    EXPECT_EQ(ConfigFile(folder.write("short.txt", "\n")).readInteger("HTTPPort", 80), 80);
    EXPECT_EQ(ConfigFile(folder.write("whole.txt", "HTTPPort=8080")).readInteger("HTTPPort", 80), 8080);
    EXPECT_EQ(ConfigFile(folder.write("wrong.txt", "HttpPort=8080")).readInteger("HTTPPort", 80),
              std::nullopt);
}

TEST(Share, IsTriedOutByServersSideBySide) {
    const testkit::TemporaryFolder folder;
    const std::string share = folder.path().string();
    std::vector<std::future<void>> servers;
    // Eight threads make 400 tries in one folder, so temporary files that got in each other's way
    // would show. get() throws again here what a thread threw, and the empty folder afterwards
    // proves that each try cleaned up.
    for (int i = 0; i < 8; ++i)
        servers.push_back(std::async(std::launch::async, [&] {
            for (int round = 0; round < 50; ++round) checkShareDir(share);
        }));
    for (std::future<void>& server : servers) EXPECT_NO_THROW(server.get());
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));

    // Of "ShareDir=/srv/light share" a server takes what stands before the blank, and says so.
    std::string complaint;
    // If nothing is thrown, the complaint stays empty and the comparison below fails.
    try {
        checkShareDir(share + "/light");
    } catch (const InvalidShareDirException& error) {
        complaint = error.what();
    }
    EXPECT_EQ(complaint, share + "/light: Cant't create temp file, probably no write access!");
}

TEST(ShareFiles, KeepNamesInTheShare) {
    // Whatever stands before the last slash or backslash is dropped, so a name cannot lead out of
    // the share: "..\..\cell.dat" becomes "cell.dat".
    for (const char* name : {"cell.dat", "/srv/share/cell.dat", "..\\..\\cell.dat", "X:\\a/b\\cell.dat"})
        EXPECT_EQ(nameInShare("/srv/share", name), "/srv/share\\cell.dat") << name;
    // What is left after the last separator is empty or made of dots here, which names no file,
    // and the answer is an empty string.
    for (const char* name : {"", "..", "a/..", "/etc/", "a\\."})
        EXPECT_EQ(nameInShare("/srv/share", name), "") << name;
    const std::string longest(255, 'a'), tooLong(256, 'a');
    EXPECT_EQ(nameInShare("/srv/share", longest), "/srv/share\\" + longest);
    // The length 3 is given because the view would otherwise end at the zero byte. Control
    // characters are refused like the name of 256 characters, one more than the longest allowed.
    for (const std::string_view name :
         {std::string_view("a\0b", 3), std::string_view("a\x1B[2Jb"), std::string_view(tooLong)})
        EXPECT_EQ(nameInShare("/srv/share", name), "");
}

TEST(ShareFiles, NameResultsAfterTheOriginalLevel) {
    const testkit::TemporaryFolder folder;
    const std::string share = folder.path().string();
    const std::string copy = share + "\\SCE1F.tmp__orig_room.LV2.scene_l";
    // The name between the mark "__orig_" and the level's ending is kept, whatever its case:
    // "room" plus "_done" plus ".lv2".
    EXPECT_EQ(resultName(share, copy, "_done"), share + "\\room_done.lv2");
    folder.write("room_done.lv2", "");
    // Names are compared without regard to case, so Room_Done2.lv2 takes the number 2 and the next
    // free one is 3. Another ending, as in "_canceled", is counted by itself.
    folder.write("Room_Done2.lv2", "");
    EXPECT_EQ(resultName(share, copy, "_done"), share + "\\room_done3.lv2");
    EXPECT_EQ(resultName(share, copy, "_canceled"), share + "\\room_canceled.lv2");
    // Without the mark the whole name is kept and "_finished.lv2" is added, whatever ending was
    // asked for. With the mark but no level's ending the whole name gets the ending that was asked
    // for.
    EXPECT_EQ(resultName(share, share + "\\room.lv2", "_done"), share + "\\room.lv2_finished.lv2");
    EXPECT_EQ(resultName(share, share + "\\x__orig_room.txt", "_done"),
              share + "\\x__orig_room.txt_done.lv2");
    // A mark in the share's own name does not count.
    EXPECT_EQ(resultName("/a__orig_b.lv2", "/a__orig_b.lv2/room", "_done"),
              "/a__orig_b.lv2/room_finished.lv2");
}

TEST(ShareFiles, KeepTheNameOfAResult) {
    const testkit::TemporaryFolder folder;
    const std::string share = folder.path().string(), copy = share + "\\SCE1F.tmp__orig_room.lv2";
    // No file exists yet when the second name is asked for, so it is the reservation alone that
    // leads to "room_done2.lv2".
    const std::string first = reserveResult(share, copy, "_done"),
                      second = reserveResult(share, copy, "_done");
    EXPECT_EQ(first, share + "\\room_done.lv2");
    EXPECT_EQ(second, share + "\\room_done2.lv2");
    folder.write("room_done.lv2", "lit");
    releaseResult(first);
    releaseResult(second);
    EXPECT_EQ(reserveResult(share, copy, "_done"), second); // the other one was written
    // One that was not renamed is written anew.
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(reserveResult(share, share + "\\room.lv2", "_done"), share + "\\room.lv2_finished.lv2");
}

TEST(ShareFiles, DeleteOnlyTheCopiesOfLevels) {
    const testkit::TemporaryFolder folder;
    const char* const copy = "SCE1F.tmp__orig_room.lv2";
    for (const std::string& name : {std::string(copy), copy + std::string(".scene"),
                                    copy + std::string(".SCENE_L"), std::string("room_done.lv2")}) {
        // The names differ from the copy's only in what follows it, or are a result's. Just the
        // exact copy may vanish; the scene files beside it have to stay.
        folder.write(name, "");
        removeLevelCopy(folder.path().string() + "\\" + name);
        EXPECT_EQ(std::filesystem::exists(folder / name), name != copy) << name;
    }
}

TEST(ShareFiles, TellWhichLevelsCanBeLit) {
    const testkit::TemporaryFolder folder;
    const std::string level = folder / "room.lv2";
    EXPECT_FALSE(canBeLit(level));
    folder.write("room.lv2", "");
    EXPECT_FALSE(canBeLit(level));
    folder.write("room.lv2", "level");
    EXPECT_TRUE(canBeLit(level));
    // The level is now as long as all the space that is free, and is refused: its size counts, not
    // just that it has content.
    std::filesystem::resize_file(level, std::filesystem::space(level).available); // takes no room itself
    EXPECT_FALSE(canBeLit(level));
}

TEST(ShareWatch, WaitsWhileNoLevelCanBeFound) {
    bool found = true;
    const auto look = [&] { return found; };
    // The time is how long a failing look is put down to an absent share. With zero seconds the
    // watch gives up at once, and a second call does not change its mind.
    ShareWatch patient(std::chrono::minutes(5)), impatient(std::chrono::seconds(0));
    EXPECT_FALSE(patient.isAway(look));
    found = false;
    EXPECT_TRUE(patient.isAway(look));
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(impatient.isAway(look));
    found = true;
    // The watch need not notice the return at the first call, so it is asked repeatedly.
    EXPECT_TRUE(eventually([&] { return !patient.isAway(look); }));
}

TEST(DeletionWatch, TakesNoShareThatIsAwayForADeletedLevel) {
    const testkit::TemporaryFolder folder;
    const std::string level = folder.write("share/a.lv2", "level"), share = folder / "share";
    DeletionWatch watch(level);
    EXPECT_FALSE(watch.isDeleted());
    std::filesystem::rename(share, folder / "away");
    EXPECT_FALSE(watch.isDeleted());
    // The empty folder is not the one the watch began with. The original folder is just as empty
    // at the end of the test, and there the missing level does count as deleted.
    std::filesystem::create_directory(share); // as the system shows it
    EXPECT_FALSE(watch.isDeleted());
    std::filesystem::remove(share);
    std::filesystem::rename(folder / "away", share);
    std::filesystem::rename(level, folder / "former");
    // The level comes back after a second, while isDeleted() is running. The call must wait longer
    // than that before it believes that the level is gone.
    std::thread replaced([&] {
        std::this_thread::sleep_for(std::chrono::seconds(1));
        std::filesystem::rename(folder / "former", level);
    });
    EXPECT_FALSE(watch.isDeleted());
    // Without the join the thread could still be about to rename the file when it is removed
    // below.
    replaced.join();
    std::filesystem::remove(level);
    EXPECT_TRUE(watch.isDeleted());
    EXPECT_FALSE(DeletionWatch().isDeleted());
}

// Runs the loop in another process, whose terminal is the test's, and returns its exit code.
template <class Act> int runInTerminal(Act act) {
    int terminal;
    // The child gets the new terminal as its standard input and output, so keys written to the
    // parent's end reach the loop.
    const pid_t server = ::forkpty(&terminal, nullptr, nullptr, nullptr);
    if (server == 0) {
        int passes = 0;
        runUntilStopped([&] {
            // By the second pass the loop is running. A signal sent earlier could meet a process
            // that does not handle it yet, and the exit code would say nothing about the loop.
            if (++passes == 2) (void)!::write(STDOUT_FILENO, "ready", 5);
            return passes < 2;
        });
        ::_exit(7);
    }
    if (server < 0) { // nothing was started, and a signal to -1 would reach every program of the machine
        ADD_FAILURE() << "There is no terminal to be had: " << std::strerror(errno);
        return -1;
    }
    char ready[5];
    EXPECT_EQ(::read(terminal, ready, sizeof ready), 5);
    act(server, terminal);
    int status = 0;
    // The terminal is closed after this wait, because closing it hangs up on the child, which
    // would end the loop for another reason than the one tested.
    EXPECT_EQ(::waitpid(server, &status, 0), server);
    ::close(terminal);
    // A child killed by a signal has no exit code and gives -1. Only a loop that returned reaches
    // the 7.
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

TEST(MainLoop, EndsInOrderOnAKeyOrASignal) {
    EXPECT_EQ(runInTerminal([](pid_t, int terminal) { EXPECT_EQ(::write(terminal, "q", 1), 1); }), 7);
    EXPECT_EQ(runInTerminal([](pid_t server, int) { ::kill(server, SIGTERM); }), 7);
    EXPECT_EQ(runInTerminal([](pid_t, int terminal) { EXPECT_EQ(::write(terminal, "\3", 1), 1); }),
              7); // Ctrl+C
}

TEST(MainLoop, TakesTheEndOfAScriptsInputForNoKey) {
    // The copy keeps the real standard input open, to be put back once the loop has ended.
    const int input = ::dup(STDIN_FILENO);
    ASSERT_NE(std::freopen("/dev/null", "r", stdin), nullptr);
    int passes = 0;
    runUntilStopped([&] {
        // /dev/null is at its end from the first read. If that counted as a key, the loop would
        // end before the fifth pass.
        if (++passes == 5) ::raise(SIGINT);
        return true;
    });
    EXPECT_EQ(passes, 5);
    ::dup2(input, STDIN_FILENO);
    ::close(input);
}

TEST(MainLoop, EndsInOrderWhenItsTerminalIsClosed) {
    // raise() returns 0 after the signal has been delivered. The second SIGHUP comes after the
    // loop's return and would kill the test if the default handling were back by then.
    runUntilStopped([] { return ::raise(SIGHUP) == 0; });
    ::raise(SIGHUP); // the shell's, while the server puts its work away
    ::signal(SIGHUP, SIG_DFL);
}

TEST(MainLoop, LetsTheServerOpenAsManyFilesAsItMay) {
    rlimit files;
    ::getrlimit(RLIMIT_NOFILE, &files);
    // Just the soft limit is lowered; the hard one stays, and the loop has to raise the soft one
    // from 64 up to it.
    files.rlim_cur = 64;
    ::setrlimit(RLIMIT_NOFILE, &files);
    runUntilStopped([] { return ::raise(SIGINT) == 0; });
    ::getrlimit(RLIMIT_NOFILE, &files);
    EXPECT_EQ(files.rlim_cur, files.rlim_max);
}

} // namespace
