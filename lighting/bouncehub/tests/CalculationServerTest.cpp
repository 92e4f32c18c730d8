#include "lighting/bouncehub/tests/Farm.h"
#include "lighting/exchange/SharedTexels.h"
#include "platform/webpages/WebPage.h"
#include "testkit/Source.h"

#include <csignal>
#include <limits>

using namespace GI;
using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace {

constexpr double Light = 16000; // of the chain's lamp: 1000 on 4 by 4

// Two clients share four cells, so light has to pass through three openings and between clients.
// The sum must stay at 16000 within rounding, and the server's temporary files must be gone.
TEST_F(Farm, SpreadsAllLightOverTheCells) {
    addClient();
    addClient();
    server.addSceneTask(saveScene(chainScene(4)));
    runUntilEnded();
    EXPECT_EQ(ended[0].outcome, Task::Outcome::Finished);
    EXPECT_EQ(ended[0].file, m_folder / "test.scene_l");
    const Scene lit = loadScene(ended[0].file);
    EXPECT_NEAR(lightIn(lit), Light, 1);
    EXPECT_GT(lit.lightMaps.at(3).imagesF[0].pixel(0, 0).g, 0); // three openings away
    EXPECT_THAT(filesInShare(), IsEmpty());
}

TEST_F(Farm, DarkensSharedTexelsInTheEnd) {
    server.addSceneTask(saveScene(chainScene(1)));
    StandInClient& client = addBusyClient(); // which lights one texel alone
    // The coverage is changed in the client's own copy before it answers, so the result carries it
    // back. With a quarter of each texel covered, 16000 must become 4000 in the final file.
    for (auto& [id, map] : client.work->scene.coverageMaps)
        for (std::size_t i = 0; i < map.intensityF[0].pixelCount(); ++i)
            map.intensityF[0].pixels()[i] = sharedCoverage(0.25f);
    client.answer();
    runUntilEnded();
    EXPECT_NEAR(lightIn(loadScene(ended[0].file)), Light / 4, 1);
}

// One cell after another goes to clients that fail in different ways. If the server forgot what it
// had sent, the final sum would fall below 16000; if it counted a failed result as well, the sum
// would rise above it.
TEST_F(Farm, LosesNoLightWithItsClients) {
    server.addSceneTask(saveScene(chainScene(3)));
    addBusyClient("vanishing").vanish();
    addBusyClient("silent");
    // With no time allowed, the silent client counts as lost at the next check and its cell is
    // free for the next one. The long limit is restored below so that the later clients fail only
    // for the reason under test.
    server.setAliveTimeout(std::chrono::seconds(0));
    addBusyClient("next").vanish(); // gets the cell once the server has lost patience
    server.setAliveTimeout(std::chrono::seconds(900));

    // One that is dropped before it has looked at its cell.
    Peer blind(settings.port);
    sendCellTo(blind);
    blind.send(frame(CELL_FINISHED, ""));

    // One that is cut off before it can say where its result is.
    StandInClient& cutOff = addBusyClient("cut off");
    // The file exists but was never announced, so the server must not count on it, and it must not
    // be left in the share at the end.
    OutFileBinStream(cutOff.resultName()) << 0u;
    cutOff.vanish();

    // Results that are none: the sender is dropped, and another client gets the cell.
    const auto sendBroken = [&](auto change) {
        StandInClient& client = addBusyClient("broken");
        Scene result;
        result.lightMaps = client.work->scene.lightMaps;
        result.coverageMaps = client.work->scene.coverageMaps;
        std::vector<std::optional<Lumigraph>> leaving(client.work->arrived.size());
        change(result, leaving);
        client.sendResult(result, leaving);
    };
    sendBroken([](Scene& result, auto&) { result.lightMaps.clear(); });
    sendBroken([](Scene& result, auto&) { result.lightMaps.begin()->second.imagesF[0].create(1, 1); });
    sendBroken([](Scene& result, auto&) {
        result.lightMaps.begin()->second.imagesF[0].pixel(0, 0).r = std::numeric_limits<float>::quiet_NaN();
    });
    sendBroken([](Scene& result, auto&) { result.coverageMaps.begin()->second.intensityF[0].create(1, 1); });
    sendBroken([](Scene& result, auto&) { // of another cell, or of none
        Texture map = result.coverageMaps.begin()->second;
        map.intensityF[0].pixel(0, 0) = sharedCoverage(0.5f);
        result.coverageMaps.emplace(12345, map);
    });
    // This lumigraph is built from default settings instead of the portal's own.
    sendBroken([](Scene&, auto& leaving) { leaving[0].emplace().build(LumigraphSettings()); });
    // Without entries the list no longer matches the number of the cell's portals.
    sendBroken([](Scene&, auto& leaving) { leaving.clear(); });
    // The client may claim any name as its result's, even an empty one or the parent folder. None
    // of these may be opened as a result.
    for (const char* name : {"", "tworooms.lv2", "..", "FFFFFFFFx"}) addBusyClient("liar").sendFinished(name);

    // Only now does a client join that works properly. It gets the cells that the others have
    // failed to light.
    addClient();
    runUntilEnded();
    EXPECT_NEAR(lightIn(loadScene(ended[0].file)), Light, 1);
    EXPECT_THAT(filesInShare(), IsEmpty());
}

// Hides the share, the working file, the task's folder and three portal files in turn, each while
// a result is due. The server must wait and go on where it was, without losing or doubling light.
TEST_F(Farm, WaitsForItsShare) {
    StandInClient& client = addClient();
    server.addSceneTask(saveScene(chainScene(3)));
    const std::string task = m_share + "/temp_test.scene";
    for (const std::string& hidden : {m_share, m_folder / "test.scene_l", task, task + "/LumigraphA0.dat",
                                      task + "/LumigraphB1.dat", task + "/LumigraphA2.dat"}) {
        runUntil([&] { return client.work.has_value(); }, false);
        // The client answers before the path is hidden, so its result has reached the share. The
        // server then meets the gap while it takes the result in.
        client.answer();
        std::thread back = hide(hidden);
        for (int i = 0; i < 50; ++i) server.poll();
        back.join();
    }
    // A client is lost meanwhile, and its light is not.
    runUntil([&] { return client.work.has_value(); }, false);
    // Here the cell has to go back into the queue while the share is away, which must not cost the
    // light that was sent with it.
    client.vanish();
    std::thread back = hide(m_share);
    for (int i = 0; i < 50; ++i) server.poll();
    back.join();
    addClient();
    runUntilEnded();
    EXPECT_NEAR(lightIn(loadScene(ended[0].file)), Light, 1);
    EXPECT_THAT(filesInShare(), IsEmpty());
}

TEST_F(Farm, SaysWhatItForgetsWhenTheShareStaysAway) {
    // The empty limit leaves the server no patience, so the missing share makes it fail instead of
    // wait. Settings take effect through start().
    settings.shareLimit = {};
    start();
    server.addSceneTask(saveScene(chainScene(2)));
    // This scene need not exist: it stays behind the first one and is only listed by its name.
    server.addSceneTask("next.scene");
    addBusyClient().answer();
    std::filesystem::remove_all(m_share);
    runUntilFailure();
    // Capturing begins after the failure, so the lines must come from stop(). They have to name
    // the running task as well as the waiting one.
    testing::internal::CaptureStdout();
    server.stop();
    const std::string console = testing::internal::GetCapturedStdout();
    for (const char* name : {"test.scene", "next.scene"})
        EXPECT_THAT(console, testing::ContainsRegex("To be sent again: '.*" + std::string(name) +
                                                    "' from Command line\n"));
}

// Covers two ways to give up a level: a cancellation while a client still holds a cell, and a
// failure because the working file has vanished. Both must leave the share empty.
TEST_F(Farm, ClearsTheShareOfLevelsThatItGivesUp) {
    settings.shareLimit = {};
    start();
    server.addSceneTask(saveScene(chainScene(2)));
    Peer blind(settings.port);
    // The cell is out when the task is cancelled, so its files have to go without waiting for the
    // client's reply.
    sendCellTo(blind);
    get("/?cmd=canceltask?taskid=0");
    EXPECT_THAT(filesInShare(), IsEmpty());
    blind.send(frame(CELL_FINISHED, "")); // which ends it

    server.addSceneTask(saveScene(chainScene(2)));
    addBusyClient().answer();
    std::filesystem::remove(m_folder / "test.scene_l");
    runUntilFailure();
    server.stop();
    EXPECT_THAT(filesInShare(), IsEmpty());
}

// The result is first absent, then half written and at last whole, as a slow network share may
// show it. The server has to retry within the limit and neither drop the client nor give up its
// result.
TEST_F(Farm, TakesResultsThatTheShareShowsLate) {
    settings.resultLimit = std::chrono::minutes(1);
    start();
    server.addSceneTask(saveScene(chainScene(2)));
    StandInClient& client = addBusyClient();
    client.answer();
    // The content is kept before the file is removed, since the test puts it back later in two
    // steps.
    const std::string result = m_share + "/" + filesInShare().front(), whole = testkit::readFile(result);
    std::filesystem::remove(result);
    for (int i = 0; i < 50; ++i) server.poll();
    std::ofstream(result) << whole.substr(0, whole.size() / 2);
    runUntil([&] { return get("/").find("busy") != std::string::npos; }, false);
    // While the result is incomplete, the client must get neither a new cell nor a disconnection.
    EXPECT_FALSE(client.receive() || client.isGone());
    std::ofstream(result) << whole;
    runUntilEnded();
    EXPECT_NEAR(lightIn(loadScene(ended[0].file)), Light, 1);
}

// A client whose results never arrive is sent away only when another client's results do arrive.
// Until then its failures merely end the connection, and its cell goes to the next one.
TEST_F(Farm, SendsAwayWhoAloneFailsAgainAndAgain) {
    Scene scene = chainScene(5);
    // All five cells give off 16000 each, so the sum at the end is 80000 and there is plenty of
    // work for the failing clients.
    for (auto& [id, cell] : scene.cells)
        for (Polygon& polygon : cell.polygons) polygon.radiosity = {1000, 1000, 1000};
    server.addSceneTask(saveScene(scene));
    const auto fail = [&]() -> StandInClient& {
        StandInClient& ill = addBusyClient("ill");
        ill.sendFinished(ill.resultName()); // which is not there
        runUntil([&] { return ill.isGone(); }, false);
        return ill;
    };
    // When nobody's results arrive, the server's own share is to blame.
    for (int i = 0; i < 4; ++i) EXPECT_FALSE(fail().isSentAway());
    EXPECT_THAT(get("/"),
                testing::ContainsRegex("<client status=\"lost\"><id>3</id><name>ill</name>.*<losttime>"));

    // One good result shows that the share works. From here on the failures of the other client
    // are its own.
    addBusyClient("well", 9999).answer();
    runUntil([&] { return clients.back().work.has_value(); }, false);
    EXPECT_TRUE(fail().isSentAway());
    // Sending it away also clears its record, so a client of the same name may try again and is
    // not refused at its first new failure.
    EXPECT_FALSE(fail().isSentAway()); // it was mended, or so somebody thought
    get("/?cmd=dropclient?clientid=6");
    // Ids count the connections: 0 to 3 are the first four failures, 4 is the good client, 5 the
    // one sent away and 6 the last failure. Once 6 is dropped, the name must be gone from the
    // page.
    EXPECT_THAT(get("/"), Not(HasSubstr("ill")));
    runUntilEnded();
    EXPECT_NEAR(lightIn(loadScene(ended[0].file)), 5 * Light, 1);
}

// The first client takes a cell and then stops reading, so only the command on the web page can
// free the cell.
TEST_F(Farm, GivesTheCellOfADroppedClientToAnother) {
    StandInClient frozen(settings.port, "frozen");
    server.addSceneTask(saveScene(chainScene(2)));
    runUntil([&] { return frozen.receive(); }); // and never again
    addClient();
    get("/?cmd=dropclient?clientid=0");
    runUntilEnded();
    EXPECT_NEAR(lightIn(loadScene(ended[0].file)), Light, 1);
    // Now the frozen client reads again. It first works through what has been waiting for it and
    // must then learn that it was sent away.
    EXPECT_TRUE(eventually([&] { return !frozen.receive() && frozen.isSentAway(); }));
}

// Stands beside the tests in place of the level converter: a level is a scene, and the result its copy. A
// level that names a mode of the converter fails there, or once loses the share or stays at work.
class Conversions : public Farm {
protected:
    void submit(const std::string& file) {
        submitLevel(server, settings.port, file, "C:\\levels\\cellar.lv2");
    }
    // The mark is stored as a texture's file name. This puts it as plain text into the saved
    // level, where the converter's script can find it.
    std::string saveLevel(const std::string& name, const char* mark = "") {
        Scene scene = chainScene(2);
        scene.addTexture().fileName = mark;
        return saveScene(scene, "share/" + name);
    }

    // The script gets the database folder, a mode (/e on the way to the scene, /i on the way
    // back), the source and the target. It turns backslashes into slashes and copies the file. A
    // mark applies to one mode: "fail/i" fails only with /i. For "stay" and "lose" it first writes
    // its process id into a file, whose presence lets the next run pass; exec keeps that id for
    // the sleeping program. The warning on stderr comes with exit code 0 and must not count as a
    // failure.
    StandInProgram lightprep{"lightprep", "path() { printf %s \"$1\" | tr '\\\\' /; }\n"
                                          "[ \"$1\" = /data/shareddb ] || exit 3\n"
                                          "grep -aqs \"fail$2\" \"$(path \"$3\")\" &&"
                                          " echo 'no <rooms>' >&2 && exit 1\n"
                                          "[ ! -e stay ] && grep -aqs \"stay$2\" \"$(path \"$3\")\" &&"
                                          " echo $$ > stay && exec sleep 1000\n"
                                          "lost=lost${2#/}\n"
                                          "[ ! -e $lost ] && grep -aqs \"lose$2\" \"$(path \"$3\")\" &&"
                                          " echo $$ > $lost && mv share share~ && exit 1\n"
                                          "sleep 0.05; echo careful >&2\n"
                                          "cp \"$(path \"$3\")\" \"$(path \"$4\")\"\n"};
};

TEST_F(Conversions, TurnLevelsIntoLitLevels) {
    addClient();
    // The editor names the file by a path of its own machine. Only the last part counts, and it is
    // looked up in the share.
    submit("X:\\elsewhere\\SCE1.tmp__orig_my cellar.LV2");
    for (int i = 0; i < 50; ++i) server.poll(); // the editor has not closed its file yet
    EXPECT_THAT(ended, IsEmpty());
    saveLevel("SCE1.tmp__orig_my cellar.LV2");
    runUntilEnded();
    EXPECT_EQ(ended[0].outcome, Task::Outcome::Finished);
    // The result is named after what follows "__orig_": "my cellar.LV2" becomes "my
    // cellar_done.lv2". The submitted file is removed once this exists.
    EXPECT_EQ(ended[0].file, m_share + "\\my cellar_done.lv2");
    EXPECT_NEAR(lightIn(loadScene(ended[0].file)), Light, 1);
    EXPECT_EQ(filesInShare(), std::vector<std::string>{"my cellar_done.lv2"});
}

TEST_F(Conversions, AreMadeAgainWhenTheShareIsBack) {
    addClient();
    submit(saveLevel("a__orig_a.lv2", "lose/e lose/i"));
    for (const char* lost : {"loste", "losti"}) {
        // The script writes its process id before it moves the share, so the id can be read as
        // soon as the renamed folder exists.
        runUntil([&] { return std::filesystem::exists(m_share + "~"); });
        const pid_t converter = std::stoi(testkit::readFile(lost));
        // Signal 0 only asks whether the process exists. A program that has ended still does until
        // its parent has waited for it, so a failing call shows that the server knows the exit
        // code. Bringing the share back earlier would hide the loss from it.
        runUntil([&] { return ::kill(converter, 0) != 0; }); // the server has seen it fail
        std::filesystem::rename(m_share + "~", m_share);
    }
    runUntilEnded();
    EXPECT_EQ(ended[0].outcome, Task::Outcome::Finished);
    EXPECT_EQ(filesInShare(), std::vector<std::string>{"a_done.lv2"});
}

TEST_F(Conversions, AreMadeAgainWhenTheServerEndsTogetherWithThem) {
    addClient();
    submit(saveLevel("a__orig_a.lv2", "stay/i"));
    // The shell creates the file before it writes the id, so existence alone is not enough.
    runUntil([&] { return std::filesystem::exists("stay") && !testkit::readFile("stay").empty(); });
    const pid_t converter = std::stoi(testkit::readFile("stay"));
    // With 0 or a negative number, kill would reach whole groups of processes.
    ASSERT_GT(converter, 0);
    ::kill(converter, SIGINT); // as Ctrl+C in a terminal does
    // The conversion was interrupted and not refuted by its input, so stop() has to run it again.
    // The second run finds the file "stay" and passes.
    server.stop();
    ASSERT_EQ(ended.size(), 1u);
    EXPECT_EQ(ended[0].outcome, Task::Outcome::Finished);
    EXPECT_EQ(filesInShare(), std::vector<std::string>{"a_done.lv2"});
}

// Only names with "__orig_" mark files that an editor has left for the server. Others are kept,
// whether their task finishes or is cancelled.
TEST_F(Conversions, DeleteOnlyWhatEditorsLeave) {
    addClient();
    submit(saveLevel("notes.txt"));
    runUntilEnded();
    submit(saveLevel("a_done.lv2"));
    submit(saveLevel("plan.txt"));
    runUntil([&] { return get("/").find("<pendingtask>") != std::string::npos; }, false);
    // The tasks have the ids 0, 1 and 2. The waiting one is cancelled before the running one,
    // since otherwise it would move up and no longer be waiting.
    for (const char* id : {"2", "1"}) get(std::string("/?cmd=canceltask?taskid=") + id);
    EXPECT_THAT(filesInShare(), testing::IsSupersetOf({"a_done.lv2", "notes.txt",
                                                       "notes.txt.scene_l_finished.lv2", "plan.txt"}));
}

// A failure on the way to the scene leaves just the level, and one on the way back also leaves the
// scene and its light, so that nobody has to light it again.
TEST_F(Conversions, KeepLevelAndLightWhenTheyFail) {
    addClient();
    submit(saveLevel("a__orig_a.lv2", "fail/e"));
    submit(saveLevel("b__orig_b.lv2", "fail/i"));
    runUntilEnded(2);
    for (const Ended& task : ended) EXPECT_EQ(task.outcome, Task::Outcome::Failed);
    EXPECT_EQ(filesInShare(), (std::vector<std::string>{"a__orig_a.lv2", "b__orig_b.lv2",
                                                        "b__orig_b.lv2.scene", "b__orig_b.lv2.scene_l"}));
    // The second task failed after the lighting, so its file must hold the full 16000.
    EXPECT_NEAR(lightIn(loadScene(ended[1].file)), Light, 1);
    // The reason is what the converter wrote to stderr, escaped for XML.
    EXPECT_THAT(get("/"), HasSubstr("<outputfile>" + m_share +
                                    "/a__orig_a.lv2</outputfile><reason>no &lt;rooms&gt;</reason>"));

    // The script copies this text and reports success, so the server itself must notice that the
    // result is no scene. The page then shows no reason between the two elements.
    submit(m_folder.write("share/d__orig_d.lv2", "no scene")); // which lightprep has not noticed
    runUntilEnded(3);
    EXPECT_THAT(get("/"), HasSubstr("/d__orig_d.lv2</outputfile><filename>"));

    // Longer than its scene's name may be with what comes before or behind it.
    submit(saveLevel("e__orig_" + std::string(235, 'e') + ".lv2"));
    runUntilEnded(4);
    // The level's name has 8 + 235 + 4 = 247 characters, which still fits the usual limit of 255
    // for a file name. The task's folder would need "temp_" before it and ".scene" behind it: 5 +
    // 247 + 6 = 258.
    EXPECT_THAT(get("/"), HasSubstr("<reason>The level's name is too long</reason>"));

    // Without the program the conversion cannot even start, which must fail the task and not the
    // server.
    lightprep.remove();
    submit(saveLevel("c__orig_c.lv2"));
    runUntilEnded(5);
    EXPECT_EQ(ended[4].outcome, Task::Outcome::Failed);
    EXPECT_THAT(get("/"), HasSubstr("<finishedtask><status>failed</status>"));
}

TEST_F(Conversions, GoOnWithoutALevelWhoseFilesAreDeleted) {
    submit(saveLevel("a__orig_a.lv2"));
    // The client already holds a cell when the files go, so the server finds them missing in the
    // middle of its work.
    StandInClient& client = addBusyClient();
    for (const std::string& name : filesInShare()) // as by "rm *a.lv2*", which leaves folders
        if (name.find("__orig_a") != std::string::npos && !name.starts_with("temp_"))
            std::filesystem::remove(m_share + "/" + name);
    client.answer();
    runUntilEnded(); // at once, though nothing else tells that the share is there
    EXPECT_EQ(ended[0].outcome, Task::Outcome::Failed);
    submit(saveLevel("b__orig_b.lv2"));
    runUntilEnded(2);
    EXPECT_EQ(ended[1].outcome, Task::Outcome::Finished);
    // The next level is not affected, and nothing of the first one is left, not even the folder
    // that the deletion had spared.
    EXPECT_EQ(filesInShare(), std::vector<std::string>{"b_done.lv2"});
}

// Cancels one running and one waiting level, then stops the server during the third. The running
// ones must still be converted back with the light they have.
TEST_F(Conversions, EndWithTheLightSoFarWhenCancelled) {
    StandInClient& client = addClient();
    submit(saveLevel("a__orig_a.lv2"));
    submit(saveLevel("b__orig_b.lv2"));
    submit(saveLevel("c__orig_c.lv2"));
    runUntil([&] { return client.work.has_value(); }, false);
    client.answer();
    // A second cell shows that the first result has been taken, so the cancelled level has light
    // to keep.
    runUntil([&] { return client.work.has_value(); }, false);
    // There is no task 7, and "x" is no number: both must change nothing. Task 1 is still waiting
    // and vanishes without an entry in the list of ended tasks.
    for (const char* id : {"7", "x", "1", "0"}) get(std::string("/?cmd=canceltask?taskid=") + id);
    runUntil([&] { return ended.size() == 1; }, false);
    EXPECT_EQ(ended[0].outcome, Task::Outcome::Canceled);
    EXPECT_EQ(ended[0].file, m_share + "\\a_canceled.lv2");
    // The first result has put 8000 of the 16000 into the light maps. The other half was on its
    // way through the opening, in the cell that the client has to forget.
    EXPECT_NEAR(lightIn(loadScene(ended[0].file)), Light / 2, 1);
    EXPECT_FALSE(client.work); // it was told to forget the cell

    // So does the end of the server, even while a client hands in its result.
    runUntil([&] { return client.work.has_value(); }, false);
    client.answer();
    // No poll comes between the answer and the stop, so the server may not have seen the result
    // yet.
    server.stop();
    ASSERT_EQ(ended.size(), 2u);
    EXPECT_EQ(ended[1].file, m_share + "\\c_canceled.lv2");
    EXPECT_EQ(filesInShare(), (std::vector<std::string>{"a_canceled.lv2", "c_canceled.lv2"}));
}

// The files are missing, too short, filled with bytes that are no scene, or hold an infinite
// coordinate. Each must fail alone and let the next task run. A scene without cells is valid, and
// with nothing to light it finishes.
TEST_F(Farm, PassesOverScenesThatAreNone) {
    server.addSceneTask(m_folder / "missing.scene");
    server.addSceneTask(m_folder.write("short.scene", "\x08"));
    server.addSceneTask(m_folder.write("old.scene", std::string(64, '\x07')));
    Scene broken = chainScene(1);
    broken.cells[0].vertices[0].x = std::numeric_limits<float>::infinity();
    server.addSceneTask(saveScene(broken, "broken.scene"));
    server.addSceneTask(saveScene(Scene(), "empty.scene"));
    runUntilEnded(5);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(ended[std::size_t(i)].outcome, Task::Outcome::Failed) << i;
    EXPECT_EQ(ended[4].outcome, Task::Outcome::Finished);
}

TEST_F(Farm, GivesTheFastestClientTheBrightestCell) {
    Scene scene = chainScene(3);
    for (Polygon& polygon : scene.cells[2].polygons) polygon.radiosity = {5000, 5000, 5000};
    StandInClient &slow = addClient("slow", 2000), &fast = addClient("fast", 3000);
    // Both clients have to be known to the server before the scene arrives. Otherwise the first to
    // connect would get the brightest cell whatever its speed.
    runUntil([&] {
        return get("/").find("fast") != std::string::npos && get("/").find("slow") != std::string::npos;
    });
    server.addSceneTask(saveScene(scene));
    runUntil([&] { return slow.work && fast.work; }, false);
    EXPECT_EQ(fast.work->cell().id, 2u);
    EXPECT_EQ(slow.work->cell().id, 0u);

    // The light of a cell is its own only once: what comes back for it later is what others sent.
    fast.answer();
    slow.answer();
    // Once both lamps' cells are back, the middle one has received light from either side, and the
    // faster client gets it.
    runUntil([&] { return fast.work.has_value(); }, false);
    EXPECT_EQ(fast.work->cell().id, 1u);
    fast.answer();
    runUntil([&] { return fast.work.has_value(); }, false);
    EXPECT_EQ(fast.work->cell().polygons[0].radiosity, ColorF());
    EXPECT_GT(fast.work->arrived[0].energy(), 0);
    runUntilEnded();
}

TEST_F(Farm, LaysOneFrameOverBothSidesOfAnOpening) {
    Scene scene = chainScene(2);
    for (Polygon& polygon : scene.cells[1].polygons) polygon.radiosity = {1, 1, 1};
    const auto framesOf = [&](const std::string& file) {
        server.addSceneTask(file);
        // The work is copied, because the clients are removed before the frames are compared. Both
        // cells give off light, so two clients get one each at the same time.
        const StandInClient::Work first = *addBusyClient().work, second = *addBusyClient().work;
        const std::size_t before = ended.size();
        runUntil([&] { return ended.size() > before; });
        clients.clear();
        return std::pair(first.arrived, second.arrived);
    };
    const auto [near, far] = framesOf(saveScene(scene));
    ASSERT_EQ(near.size() + far.size(), 2u);
    const PortalFrame &a = near[0].getFrame(), &b = far[0].getFrame();
    EXPECT_EQ(a.axes[2], M_Vector3(0, 0, -1)); // into the cell
    EXPECT_EQ(b.axes[2], M_Vector3(0, 0, 1));
    // The third axes point in opposite directions, each into its own cell, but the first two
    // agree. So a position in the opening has the same coordinates on both sides, and light can be
    // handed over without resampling.
    EXPECT_EQ(std::pair(a.axes[0], a.axes[1]), std::pair(b.axes[0], b.axes[1]));
    EXPECT_EQ(near[0].settings().spatialResX, 16);

    // An opening without a plane, or without a way back, passes no light.
    Scene flat = scene, oneWay = scene;
    for (auto& [id, portal] : flat.portals) portal.normal = {};
    // The scene has two cells, so the destination 7 leads nowhere.
    oneWay.portals[1].destinationID = 7;
    for (const Scene& closed : {flat, oneWay}) EXPECT_THAT(framesOf(saveScene(closed)).first, IsEmpty());
}

TEST_F(Farm, ShowsItsStateToBrowsers) {
    EXPECT_THAT(get("/"), HasSubstr("\r\nContent-type: text/xml\r\n"));
    EXPECT_THAT(get("/"), HasSubstr("<server_status version=\"XYZ\">\r\n</server_status>\r\n"));
    // The names contain characters that XML reserves, and the client's also a control character.
    // The page must escape the former and show a question mark for the latter.
    server.addSceneTask(saveScene(chainScene(2), "a&b.scene"));
    server.addSceneTask("<later>");
    StandInClient& client = addBusyClient("<b>\x01", 1500);
    addClient("free", 800);
    runUntil([&] { return get("/").find("free") != std::string::npos; }, false);
    const std::string page = get("/");
    for (const char* part :
         {"a&amp;b.scene</filename><submitter>Command line</submitter><eta>...</eta>",
          "<cancelURI><![CDATA[confirm/?cmd=canceltask?taskid=0]]></cancelURI><viewport>256</"
          "viewport><portals>YES"
          "</portals><totalenergy>16000.0</totalenergy><residual>0.0</residual><stopat>300.0%</stopat>"
          "<maxenergypershoot>400.0%</maxenergypershoot></"
          "currenttask>\r\n<pendingtask><filename>&lt;later&gt;<",
          "<client "
          "status=\"free\"><id>1</id><name>free</name><ip>127.0.0.1</ip><speed>800</speed><energy>-</energy>",
          "<client "
          "status=\"busy\"><id>0</id><name>&lt;b&gt;?</name><ip>127.0.0.1</ip><speed>1500</speed><cell>0</"
          "cell>"
          "<rendertime>0h 0m 0s</rendertime><energy>16000.0</energy>"
          "<dropURI><![CDATA[confirm/?cmd=dropclient?clientid=0]]></dropURI></client>\r\n"})
        EXPECT_THAT(page, HasSubstr(part));
    // Applies the style sheet from the source folder, as a browser would, to check that it fits
    // the XML and keeps the names escaped.
    EXPECT_THAT(
        platform::makeWebPage(page.substr(page.find("<?xml")), testkit::source("lighting/bouncehub")),
        testing::Optional(AllOf(HasSubstr("a&amp;b.scene</h2>"), HasSubstr("<td>&lt;b&gt;?</td>"),
                                HasSubstr("<a href=\"confirm/?cmd=dropclient?clientid=0\">Drop</a>"))));

    // Dropping a client takes two steps: this page only asks, and its link carries the command.
    // The parameters are separated by question marks and may come back in a different order.
    EXPECT_THAT(
        get("/confirm/?cmd=dropclient?clientid=0"),
        HasSubstr("<html>\r\n<body>\r\nDrop client: Are you sure?<br>\r\n"
                  "<a href=\"/?clientid=0?cmd=dropclient\">YES</a><br>\r\n<a href=\"/\">No</a><br>\r\n"
                  "</body></html>\r\n"));
    // What the request contains must not get into the page as markup.
    EXPECT_THAT(get("/confirm/?cmd=canceltask?x=\"><script>"), Not(HasSubstr("<script>")));
    // Useless commands are answered like good ones, by a redirect to the status page. Only the
    // last of these takes effect and drops the busy client.
    for (const char* command :
         {"", "=", "cmd=dropclient", "cmd=dropclient?clientid=9", "cmd=dropclient?clientid=0"})
        EXPECT_THAT(get(std::string("/?") + command), HasSubstr("Location: /\r\n"));
    runUntil([&] { return client.isGone(); }, false);
    get("/?cmd=disconnectall");
    runUntil([&] { return clients.back().isGone(); }, false);
    EXPECT_THAT(get("/"), Not(HasSubstr("<client")));
}

TEST_F(Farm, AnswersAndOutlivesStrangers) {
    Peer editor(settings.port), stranger(settings.port);
    editor.send(frame(SHARE_LOCATION_QUERY, ""));
    // The kinds come with three bytes that fit no message, and the server must close this
    // connection without disturbing the editor's.
    for (const std::uint32_t kind : {0, 1, 3, 5, 8, 9, 10, 11, 1000})
        stranger.send(frame(kind, std::string(3, '\xFF')));
    runUntil([&] { return get("/").size() > 0 && stranger.isClosed(); });
    // Beside the share's name there are 16 bytes: 8 for the head of the frame, 4 for the length of
    // the name and 4 for the web port.
    const std::string share = editor.receive(16 + m_share.size());
    const std::string page(reinterpret_cast<const char*>(&settings.httpPort), 4);
    EXPECT_EQ(share, frame(SHARE_LOCATION, std::string{char(m_share.size()), 0, 0, 0} + m_share + page));

    // Who asks for a thousand pages at once gets one in each pass, and nobody waits for all of them.
    Peer greedy(settings.httpPort);
    std::string requests;
    for (int i = 0; i < 1000; ++i) requests += "GET / HTTP/1.1\r\n\r\n";
    greedy.send(requests);
    EXPECT_THAT(get("/"), HasSubstr("</server_status>")); // a hundred passes
    const std::string log = testkit::readFile(m_folder / "BNC_HTTPLog.txt");
    std::size_t answered = 0;
    // Moves one character past each match, so that the next search finds the following line of the
    // log.
    for (std::size_t at = 0; (at = log.find("GET / HTTP/1.1\n", at)) != log.npos; ++at) ++answered;
    EXPECT_LE(answered, 100u);
}

// Runs the real program three times: without a configuration, with a share that does not exist,
// and properly. The first two must end with exit code 1.
TEST(ServerProgram, EndsInOrderWithTheLightSoFar) {
    const testkit::TemporaryFolder folder;
    const auto start = [&](const std::vector<std::string>& arguments) {
        platform::Process server;
        EXPECT_TRUE(server.start(PROGRAM, arguments, folder.path().string()));
        return server;
    };
    const auto exitCode = [](platform::Process& server) {
        EXPECT_TRUE(server.wait(std::chrono::seconds(60)));
        return server.exitCode();
    };
    platform::Process unconfigured = start({});
    EXPECT_EQ(exitCode(unconfigured), 1);

    const std::string ports =
        "\nPort=" + std::to_string(portForLater()) + "\nHTTPPort=" + std::to_string(portForLater()) + "\n";
    folder.write("config.txt", "ShareDir=missing\nX_SharedDBDir=db" + ports);
    platform::Process shareless = start({});
    EXPECT_EQ(exitCode(shareless), 1);

    // Writing this file also creates the share's folder, which the run before lacked.
    folder.write("share/level.lv2", "");
    folder.write("config.txt", "ShareDir=share\nX_SharedDBDir=db" + ports);
    OutFileBinStream(folder / "test.scene") << chainScene(1);
    platform::Process server = start({"test.scene"});
    // The working file shows that the task has begun. No client ever connects, so the task cannot
    // finish before the signal.
    EXPECT_TRUE(eventually([&] { return std::filesystem::exists(folder / "test.scene_l"); }));
    ASSERT_GT(server.id(), 0); // a signal to -1 would reach every program
    ::kill(server.id(), SIGTERM);
    // The signal must lead to an orderly end with code 0, which includes removing the task's
    // folder from the share.
    EXPECT_EQ(exitCode(server), 0);
    EXPECT_FALSE(std::filesystem::exists(folder / "share/temp_test.scene"));
}

} // namespace
