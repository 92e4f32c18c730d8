/*
 * Drives a lighting server from a test's own thread: levels are submitted over its port, the
 * server is polled until a condition holds, and the outcome is read from the status page, the
 * console and the files in the share. A shell script installed as gridbake replaces the
 * calculation and takes its orders from the text of the level, so a level reading "fail" makes the
 * run fail. The fixture works inside a temporary folder, which the script relies on for its
 * relative names. The last test starts the real program as a process of its own and judges it by
 * its exit code.
 */
#include "lighting/gridhub/gridhub.h"

#include "lighting/exchange/tests/SubmitLevel.h"
#include "lighting/serverkit/tests/ServerInTest.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <gmock/gmock.h>

#include <cerrno>
#include <csignal>

using namespace GI;
using testing::HasSubstr;
using testing::Not;

namespace {

using Names = std::vector<std::string>;

// What stands in place of gridbake does what the level says.
constexpr const char* Calculation = "file() { printf %s \"$1\" | tr '\\\\' /; }\n"
                                    "level=$(cat \"$(file \"$3\")\")\n"
                                    "case $level in\n"
                                    "fail) exit 3;;\n"
                                    "explain) echo first >&2; echo 'gridbake: <dark>' >&2; exit 1;;\n"
                                    "crash) kill -SEGV $$;;\n"
                                    "hang) echo $$ > \"$(file \"$4\")\"; exec sleep 1000;;\n"
                                    "lose) [ -e lost ] || { echo $$ > lost; mv share share~; exit 1; };;\n"
                                    "esac\n"
                                    "printf %s \"$1 $2 $level\" > \"$(file \"$4\")\"\n";

// Asks a server for its share until it listens and answers. The server may want to be polled meanwhile.
std::string askForShare(unsigned port, const std::function<void()>& poll) {
    // The lambda below runs again and again, so the connection, the flag and the answer live
    // outside it and carry the progress from one round to the next.
    N_DatagramService editor;
    unsigned connection = 0;
    bool asked = false;
    std::unique_ptr<N_Message> answer;
    EXPECT_TRUE(eventually([&] {
        poll();
        // A reported disconnection leads to a new attempt, so the server may begin to listen after
        // the first one.
        if (editor.takeDisconnection() != 0 || connection == 0)
            connection = editor.connect("127.0.0.1", port);
        if (!asked && editor.isConnected(connection)) {
            editor.send(N_Message(SHARE_LOCATION_QUERY), connection);
            asked = true;
        }
        return (answer = editor.receive()) != nullptr;
    }));
    // A timeout and an answer of another kind both give an empty string, which no caller expects
    // as a share.
    return answer && answer->getKind() == SHARE_LOCATION ? contentOf<ShareLocation>(*answer).share : "";
}

class Gridhub : public testing::Test {
protected:
    Gridhub() {
        platform::changeFolder(folder.path().string()); // for the log of the status page
        std::filesystem::create_directory(share);
        settings = {.shareDirectory = share, .sharedDBDirectory = "/data/shareddb", .resolution = 0.5f};
        startOnFreePorts(settings, [this] { server.init(settings); });
    }
    // The body runs before the members are destroyed, so the process has left the temporary folder
    // when that is removed.
    ~Gridhub() override { platform::changeFolder("/"); }

    // A timeout is noted as a failure, but the test goes on; what follows may then fail as well.
    void runUntil(const std::function<bool()>& condition) {
        EXPECT_TRUE(eventually([&] {
            server.poll();
            return condition();
        }));
    }
    void runUntilPageShows(const std::string& text) {
        runUntil([&] { return get("/").find(text) != std::string::npos; });
    }
    // The level must be in the share before it is announced. The folder X:\elsewhere doesn't exist
    // here, so the server can find the level just by the last part of that name.
    void send(const std::string& name, const std::string& level) {
        folder.write("share/" + name, level);
        submitLevel(server, settings.port, "X:\\elsewhere\\" + name, "C:\\levels\\" + name);
    }
    // Without GI:: the name would mean this member, which hides the free function.
    std::string get(const std::string& uri) { return GI::get(server, settings.httpPort, uri); }
    std::string read(const std::string& name) const { return testkit::readFile(share + "/" + name); }
    Names filesInShare() const {
        Names names;
        for (const platform::FileInfo& file : platform::listFolder(share + "/*")) names.push_back(file.name);
        return names;
    }

    // The order of the members counts: share is made from folder, and the server is destroyed
    // first, while its folder still exists.
    const testkit::TemporaryFolder folder;
    const std::string share = folder / "share";
    gridhub::Settings settings;
    gridhub server;
};

TEST_F(Gridhub, LightsOneLevelAfterTheOther) {
    const StandInProgram gridbake("gridbake", Calculation);
    // These two names are taken, so the results for "Level" have to become Level_done3 and
    // Level_done4. The part up to "__orig_" is dropped from a result's name.
    folder.write("share/Level_done.lv2", "");
    folder.write("share/Level_done2.lv2", "");
    send("SCE1.tmp__orig_Level.LV2", "first");
    send("SCE2.tmp__orig_Level.LV2", "second");
    send("my cellar.lv2", "third");
    // The third level is last in line, so once it is finished the other two are as well.
    runUntilPageShows("my cellar.lv2</a> from DESIGN?1 (finished in 00:00:0");
    EXPECT_EQ(filesInShare(),
              (Names{"Level_done.lv2", "Level_done2.lv2", "Level_done3.lv2", "Level_done4.lv2",
                     "my cellar.lv2", "my cellar.lv2_finished.lv2"})); // that is no editor's copy
    EXPECT_EQ(read("Level_done3.lv2"), "/data/shareddb 0.500000 first");
    EXPECT_EQ(read("Level_done4.lv2"), "/data/shareddb 0.500000 second");
    EXPECT_THAT(get("/"), HasSubstr("<a href=\"file://" + share + "/Level_done3.lv2\">C:/levels/SCE1"));
}

TEST_F(Gridhub, ShowsFailuresAndCancelsOnRequest) {
    const StandInProgram gridbake("gridbake", Calculation);
    testing::internal::CaptureStdout();
    // The script exits with 3 and prints nothing, so the page has no reason to give after FAILED.
    send("a__orig_<a>.lv2", "fail");
    runUntilPageShows("), FAILED<br>\n");
    const std::string console = testing::internal::GetCapturedStdout();
    EXPECT_THAT(console,
                HasSubstr("Client running: NO\nCurrent task: NONE from N/A\nPending tasks\nFinished tasks\n"
                          "   C:/levels/a__orig_<a>.lv2 from DESIGN?1 (finished in 00:00:0"));
    EXPECT_THAT(console, Not(HasSubstr("FAILED")));
    EXPECT_EQ(filesInShare(), Names{"a__orig_<a>.lv2"}); // for whoever looks into it
    // Two lines go to the error output; the page shows the last one, with its angle brackets
    // escaped.
    send("d__orig_d.lv2", "explain");
    runUntilPageShows("), FAILED: gridbake: &lt;dark&gt;<br>\n");
    // A failed level stays in the share, and this one would turn up in the list of files compared
    // further down.
    std::filesystem::remove(share + "/d__orig_d.lv2");
    // The shell kills itself with a signal, so there is no exit code, and the page names the
    // signal instead.
    send("e__orig_e.lv2", "crash");
    runUntilPageShows("), FAILED: ended by the system: Segmentation fault<br>\n");
    std::filesystem::remove(share + "/e__orig_e.lv2");

    send("b__orig_b.lv2", "hang");
    send("c__orig_c.lv2", "light");
    // The shell creates the file before echo fills it, so its mere existence would not do:
    // std::stoi throws on an empty string.
    runUntil([&] { return !read("b_done.lv2").empty(); });
    // The script turns into sleep through exec, which keeps the process id, so this number is that
    // of the running calculation.
    const pid_t calculation = std::stoi(read("b_done.lv2"));
    const std::string page = get("/");
    EXPECT_THAT(page, HasSubstr("Client running: YES<br>\nCurrent task: C:/levels/b__orig_b.lv2 from DESIGN?1"
                                "<br>\n (<a href=\"confirm/?cmd=canceltask?process=" +
                                std::to_string(calculation) +
                                "\">Cancel</a>)<br>\nPending tasks<br>\n"
                                "   C:/levels/c__orig_c.lv2 from DESIGN?1 (time since submission 00:00:0"));
    // The confirmation page merely offers the link; the calculation goes on until that is
    // followed.
    EXPECT_THAT(get("/confirm/?cmd=canceltask"), HasSubstr("<a href=\"/?cmd=canceltask\">YES</a>"));
    // None of these may cancel: the commands are incomplete or unknown, the pages are the wrong
    // ones, or the process named is not the running one.
    for (const char* uri :
         {"/?cmd=cancel", "/?", "/confirm/?cmd=drop", "/confirm/", "/other", "/?cmd=canceltask?process=1"})
        get(uri);
    // Signal 0 delivers nothing and just tells whether the process exists.
    EXPECT_EQ(::kill(calculation, 0), 0);
    EXPECT_THAT(get("/?cmd=canceltask"), HasSubstr("Location: /\r\n"));
    // An ended child still counts as existing until its parent has waited for it, so -1 means that
    // the server has done that too.
    EXPECT_EQ(::kill(calculation, 0), -1);
    EXPECT_THAT(get("/"), HasSubstr("), CANCELED<br>\n"));
    runUntilPageShows("c__orig_c.lv2</a>");
    EXPECT_EQ(filesInShare(), (Names{"a__orig_<a>.lv2", "b_done.lv2", "c_done.lv2"}));
    EXPECT_THAT(get("/?cmd=canceltask"), HasSubstr("Location: /\r\n")); // there is none
    EXPECT_THAT(get("/"), HasSubstr("c__orig_c.lv2</a>"));
}

TEST_F(Gridhub, KeepsATaskUntilTheCalculationCanStart) {
    send("a.lv2", "first");
    runUntilPageShows("Pending tasks<br>\n   C:/levels/a.lv2");
    EXPECT_THAT(get("/"), HasSubstr("Client running: NO"));
    // Until here there was no gridbake to start. The waiting task now runs without being sent
    // again.
    const StandInProgram gridbake("gridbake", Calculation);
    runUntilPageShows("a.lv2</a>");
}

TEST_F(Gridhub, CalculatesAnewWhenTheShareIsBack) {
    const StandInProgram gridbake("gridbake", Calculation);
    // The first run writes its process id to "lost", moves the share away and fails. The second
    // finds "lost" and lights the level.
    send("a__orig_a.lv2", "lose");
    runUntil([&] { return std::filesystem::exists(share + "~"); });
    const pid_t calculation = std::stoi(testkit::readFile("lost"));
    runUntil([&] { return ::kill(calculation, 0) != 0; }); // the server has seen it fail
    // Had the share come back earlier, the server could have taken the loss for an ordinary
    // failure of the level.
    std::filesystem::rename(share + "~", share);
    runUntilPageShows("a__orig_a.lv2</a>");
    EXPECT_EQ(filesInShare(), Names{"a_done.lv2"});
}

TEST_F(Gridhub, SaysWhatItForgets) {
    const std::string result = folder.write("share/a.lv2", "hang") + "_finished.lv2";
    // Runs a second server until the condition holds and returns what it prints while it is being
    // destroyed, hence the pointer and the capture that starts just before the reset.
    const auto consoleAtEnd = [&](const std::function<bool()>& isReady) {
        auto ending = std::make_unique<gridhub>();
        startOnFreePorts(settings, [&] { ending->init(settings); });
        submitLevel(*ending, settings.port, "a.lv2", "C:\\levels\\a.lv2");
        EXPECT_TRUE(eventually([&] {
            ending->poll();
            return isReady();
        }));
        testing::internal::CaptureStdout();
        ending.reset();
        return testing::internal::GetCapturedStdout();
    };
    const std::string forgotten = "To be sent again: 'C:/levels/a.lv2' from DESIGN?1\n";
    // There is no gridbake yet, so the file that appears comes from the server, which holds the
    // name of the result for the waiting task.
    EXPECT_EQ(consoleAtEnd([&] { return std::filesystem::exists(result); }), forgotten);
    EXPECT_FALSE(std::filesystem::exists(result)); // the name is free again

    const StandInProgram gridbake("gridbake", Calculation);
    const auto interrupt = [&] { // as Ctrl+C in a terminal does
        const std::string calculation = std::filesystem::exists(result) ? testkit::readFile(result) : "";
        // An empty file is ruled out before std::stoi, and 0 before kill, which would signal the
        // test's own process group.
        return !calculation.empty() && std::stoi(calculation) > 0 &&
               ::kill(std::stoi(calculation), SIGINT) == 0;
    };
    // A calculation ended by an interrupt counts as still to be done, not as failed.
    EXPECT_EQ(consoleAtEnd(interrupt), forgotten);
}

TEST_F(Gridhub, OutlivesStrangers) {
    const StandInProgram gridbake("gridbake", Calculation);
    const N_Message message = messageOf(SentLevel{"/srv/level.lv2", "DESIGN", "level.lv2"});
    const std::string whole(message.getPayload(), message.getSize());
    // Cuts the message at each length short of the whole, so no complete request is ever sent and
    // no task may come of it.
    for (std::size_t size = 0; size < whole.size(); ++size) {
        Peer stranger(settings.port);
        for (const std::uint32_t kind : {0, 1, 3, 9, 1000, int(NEW_TASK_REQUEST)})
            stranger.send(frame(kind, whole.substr(0, size)));
        for (int i = 0; i < 10; ++i) server.poll();
    }
    // An empty name, a parent folder, a name ending in a slash and one with a control character
    // must not become tasks either.
    for (const char* name : {"", "..", "/etc/", "a\x1B[2Jb"}) submitLevel(server, settings.port, name, name);
    EXPECT_EQ(askForShare(settings.port, [&] { server.poll(); }), share);
    EXPECT_THAT(get("/"), HasSubstr("Pending tasks<br>\nFinished tasks<br>\n</body>"));
}

TEST(GridhubProgram, StartsOnlyWithAWholeConfiguration) {
    const testkit::TemporaryFolder folder;
    const auto start = [&](const std::string& configuration) {
        folder.write("config.txt", configuration);
        platform::Process server;
        EXPECT_TRUE(server.start(PROGRAM, {}, folder.path().string()));
        return server;
    };
    std::filesystem::create_directory(folder / "share");
    // Holds its port until the test ends, so a server configured for that port can't listen.
    const N_Listener taken(0);
    const unsigned port = portForLater(), httpPort = portForLater();
    const auto configuration = [&](unsigned serverPort, const char* resolution) {
        return "ShareDir=share\nX_SharedDBDir=db\nPort=" + std::to_string(serverPort) +
               "\nResolution=" + resolution + "\nHTTPPort=" + std::to_string(httpPort) + "\n";
    };
    // In the last entry, position 9 follows "ShareDir=" and the five characters are "share", so
    // the folder becomes "none", which doesn't exist.
    for (const std::string& unusable :
         {std::string(), std::string("ShareDir=share\nPort=1\n"), configuration(port, ""),
          configuration(port, "4.01"), configuration(port, "0.05"), configuration(port, "nan"),
          configuration(taken.getPort(), "4"), configuration(port, "4").replace(9, 5, "none")}) {
        platform::Process server = start(unusable);
        EXPECT_TRUE(server.wait(std::chrono::seconds(60)));
        EXPECT_EQ(server.exitCode(), 1) << unusable;
    }
    platform::Process server = start(configuration(port, "4"));
    // The share was given as a relative name but is announced as a full path. Waiting for the
    // answer also makes sure that the server is up before it gets the signal.
    EXPECT_EQ(platform::diskPath(askForShare(port, [] {})), folder / "share");
    ASSERT_GT(server.id(), 0); // a signal to -1 would reach every program
    ::kill(server.id(), SIGTERM);
    EXPECT_TRUE(server.wait(std::chrono::seconds(60)));
    // An exit code of 0 shows that the server handles SIGTERM and ends in an orderly way.
    EXPECT_EQ(server.exitCode(), 0);
}

} // namespace
