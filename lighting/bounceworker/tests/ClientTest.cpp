/*
 * Runs a CellClient against a datagram server on the same machine, with a temporary folder as the
 * share through which cells travel. The client has no thread of its own here: it moves on when a
 * test calls clientStep, directly or through answer(), which also polls the server. A typical test
 * connects first, since tasks are sent to the connection that the report came from, then writes a
 * cell, sends its task and opens the file named in the reply. The last test starts the real
 * program in a container instead.
 */
#include "gi/net/tests/Loopback.h"
#include "gi/stream/FileBinStream.h"
#include "lighting/bounceworker/CellClient.h"
#include "lighting/bounceworker/tests/Room.h"
#include "lighting/exchange/CellFile.h"
#include "lighting/exchange/Messages.h"
#include "platform/services/Process.h"
#include "testkit/TemporaryFolder.h"

#include <sched.h>
#include <signal.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

using namespace GI;

namespace {

TEST(ServerAddress, comesFromTheFirstTwoLines) {
    const testkit::TemporaryFolder folder;
    const auto read = [&](const char* text) {
        testing::internal::CaptureStdout();
        const ServerAddress server = readServerAddress(folder.write("config.txt", text));
        testing::internal::GetCapturedStdout();
        return server.host + ":" + std::to_string(server.port);
    };
    // Carriage returns and spaces around the port do no harm. A port that is no number discards
    // the host as well, and both defaults are used.
    EXPECT_EQ(read("light.example\r\n 1234\n"), "light.example:1234");
    EXPECT_EQ(read("light.example\nport\n"), "127.0.0.1:10000");
    EXPECT_EQ(read(""), "127.0.0.1:10000");
}

// A client, and the server that it talks to.
class Client : public testing::Test {
protected:
    // The order of the members matters: opening the server yields the port, and the client needs
    // that port, so server, port and client must be declared in this order.
    Client()
        : port(openOnFreePort(server)),
          client(std::make_unique<CellClient>(ServerAddress{"127.0.0.1", int(port)})) {}

    // Lets the client work until the server hears from it.
    std::unique_ptr<N_Message> answer() {
        // Stays null when the client is sent away or the wait runs out, so a caller that expects a
        // message fails on that. A ClientFailure thrown by clientStep passes through to the
        // caller, which failure() relies on.
        std::unique_ptr<N_Message> message;
        EXPECT_TRUE(eventually([&] {
            turn = client->clientStep();
            message = server.receive();
            return message || turn == CellClient::Turn::SentAway;
        }));
        return message;
    }
    unsigned connect() {
        const std::unique_ptr<N_Message> report = answer();
        EXPECT_EQ(report->getKind(), CLIENTREPORTING);
        return report->getConnection();
    }
    // The name is what the server calls the file; only its last part counts.
    void sendTask(unsigned connection, const std::string& name) {
        // The task's number, 0xABC, comes back in the name of the result file.
        server.send(messageOf(CellTask{folder.path().string(), name, 0xABC}), connection);
    }
    std::string failure() {
        try {
            answer();
        } catch (const ClientFailure& error) {
            return error.what();
        }
        return "no failure";
    }

    // A lit room with a portal, as a cell's file.
    void writeCell(const std::string& name, bool damaged = false, const M_Vector3& place = {},
                   float width = 1) {
        Scene scene;
        Room room(scene);
        scene.maxEnergyPerShoot = 20;
        scene.minShootEnergy = 5;
        Room::Surface surface;
        room.addBox({0, 0, 0}, {3, 3, 3}, true, surface);
        surface.emission = 5000;
        room.add({1, 2.9f, 1}, {1, 0, 0}, {0, 0, 1}, surface);
        // Moves the finished room as a whole; the portal's corners get the same shift below, so
        // the two still fit together.
        for (M_Vector3& vertex : room.cell().vertices) vertex += place;
        std::vector<M_Vector3> corners = {
            {1, 0, 0.01f}, {1 + width, 0, 0.01f}, {1 + width, 2, 0.01f}, {1, 2, 0.01f}};
        for (M_Vector3& corner : corners) corner += place;
        Portal& portal = scene.addPortal();
        portal.lumigraphID = 5;
        portal.triangulation = {corners[0], corners[1], corners[2], corners[0], corners[2], corners[3]};
        room.cell().portalIDs = {portal.id};
        // A picture 2^30 wide and 0 high has no pixels, so it costs nothing to write, yet the
        // client is expected to refuse it.
        if (damaged) scene.lightMaps.begin()->second.imagesF[0].create(1 << 30, 0);

        LumigraphSettings settings(4, 4);
        settings.vertices = corners;
        settings.normal = {0, 0, 1};
        // Keeps density times width at 8 for any portal: 8 for a width of 1, and 80 for the slit
        // of 0.1.
        settings.density = 8 / width;
        Lumigraph incoming;
        incoming.build(settings);
        OutFileBinStream file(folder / name);
        // The reader takes things in this order, the cell first and the incoming light after it.
        // Closing has to succeed before a task names the file.
        GI::writeCell(file, scene, room.cell(), true);
        file << incoming;
        ASSERT_TRUE(file.close());
    }

    const testkit::TemporaryFolder folder;
    N_DatagramService server;
    const unsigned port;
    std::unique_ptr<CellClient> client;
    CellClient::Turn turn = CellClient::Turn::Idle;
};

TEST_F(Client, takesACellAndHandsItBackLit) {
    testing::internal::CaptureStdout();
    const unsigned connection = connect();
    writeCell("CELLDISPATCH1");
    sendTask(connection, "C:\\elsewhere\\CELLDISPATCH1");
    const std::unique_ptr<N_Message> finished = answer();
    testing::internal::GetCapturedStdout();
    // The client removes the cell from the share once it has taken it, which other tests use as a
    // sign that it was read.
    EXPECT_FALSE(std::filesystem::exists(folder / "CELLDISPATCH1"));

    ASSERT_EQ(finished->getKind(), CELL_FINISHED);
    const std::string name = contentOf<CellResult>(*finished).file;
    // The task's number appears as eight hexadecimal digits, after a backslash even though this
    // side uses slashes.
    EXPECT_EQ(name.find(folder.path().string() + "\\00000ABC"), 0u) << name;
    Scene scene;
    std::uint32_t hasLight;
    Lumigraph outgoing;
    InFileBinStream file(name);
    file >> scene >> hasLight >> outgoing;
    EXPECT_TRUE(scene.cells.empty() && scene.portals.empty() && scene.textures.empty() &&
                scene.stripIDMaps.empty());
    // Six sides of the box and the lamp. The portal has no light map.
    ASSERT_EQ(scene.lightMaps.size(), 7u);
    for (const auto& [id, map] : scene.lightMaps) EXPECT_GT(map.imagesF[0].pixel(2, 2).r, 1) << id;
    EXPECT_EQ(hasLight, 1u);
    EXPECT_GT(outgoing.energy(), 50);
}

TEST_F(Client, sendsOnTheLittleLightOfASlit) {
    testing::internal::CaptureStdout();
    const unsigned connection = connect();
    writeCell("slit", false, {}, 0.1f);
    sendTask(connection, "slit");
    Scene scene;
    std::uint32_t hasLight = 0;
    InFileBinStream(contentOf<CellResult>(*answer()).file) >> scene >> hasLight;
    testing::internal::GetCapturedStdout();
    EXPECT_EQ(hasLight, 1u);
}

TEST_F(Client, lightsADistantCellLikeANearOne) {
    testing::internal::CaptureStdout();
    const unsigned connection = connect();
    double light[2] = {};
    // Near 8192 a float moves in steps of about 0.001, so the portal's distance of 0.01 from the
    // wall is only some ten steps there. Light worked out in such coordinates could differ from
    // that of the near cell.
    for (const int far : {0, 1}) {
        writeCell("CELLDISPATCH", false, M_Vector3(8192, 0, 8192) * float(far));
        sendTask(connection, "CELLDISPATCH");
        Scene scene;
        std::uint32_t hasLight;
        Lumigraph outgoing;
        InFileBinStream(contentOf<CellResult>(*answer()).file) >> scene >> hasLight >> outgoing;
        EXPECT_EQ(outgoing.getFrame().centre.x, 1.5f + 8192 * float(far));
        for (const auto& [id, map] : scene.lightMaps)
            for (int i = 0; i < 3; ++i) light[far] += map.imagesF[0].pixel(i, i).r;
    }
    testing::internal::GetCapturedStdout();
    EXPECT_NEAR(light[1] / light[0], 1, 0.01);
}

// The server tells machines apart by their names, which mostly differ at the end.
TEST_F(Client, reportsTheWholeNameOfItsMachine) {
    const std::string longName = "lighting-node-01";
    // The new namespace keeps the name from the rest of the machine. The client already exists by
    // now but has not taken a step, so it has to look up the name no earlier than its report.
    if (::unshare(CLONE_NEWUTS) != 0 || ::sethostname(longName.data(), longName.size()) != 0)
        GTEST_SKIP() << "Only root can give this machine another name.";
    testing::internal::CaptureStdout();
    const std::unique_ptr<N_Message> report = answer();
    testing::internal::GetCapturedStdout();
    EXPECT_EQ(contentOf<ClientReport>(*report).name, longName);
}

TEST_F(Client, dropsACellWhenToldAndGoesWhenSentAway) {
    testing::internal::CaptureStdout();
    const unsigned connection = connect();
    writeCell("cell");
    sendTask(connection, "cell");
    // Once the file is gone the client holds the cell, so the messages below reach it in the
    // middle of its work.
    EXPECT_TRUE(eventually([&] {
        turn = client->clientStep();
        return !std::filesystem::exists(folder / "cell");
    }));
    for (const std::uint32_t kind : {SERVER_CLIENT_REINIT, NEW_TASK_REQUEST, SERVER_CLIENT_KICK})
        server.send(N_Message(kind), connection);
    // The server waits for no answer, and the client has been there for long.
    server.closeConnection(connection);
    // With no patience left for the connection, the client must still read the messages that
    // arrived before the closing, or it would not learn that it was sent away.
    client->setLimits({.connect = {}});
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    EXPECT_EQ(answer(), nullptr);
    EXPECT_EQ(turn, CellClient::Turn::SentAway);
    const std::string console = testing::internal::GetCapturedStdout();
    for (const char* text : {"got SERVER_CLIENT_REINIT\n", "UNKNOWN MESSAGE\n", "got SERVER_CLIENT_KICK\n"})
        EXPECT_NE(console.find(text), std::string::npos) << text;
    // Neither the cell nor a half-written result may stay behind.
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}

TEST_F(Client, reportsAgainWhenTheServerComesBack) {
    testing::internal::CaptureStdout();
    const unsigned connection = connect();
    server.closeConnection(connection);
    // A second report has to come by itself, under a new connection number.
    EXPECT_NE(connect(), connection);
    EXPECT_NE(testing::internal::GetCapturedStdout().find("Disconnected. CONNECTION = "), std::string::npos);
}

TEST_F(Client, waitsForTheShare) {
    testing::internal::CaptureStdout();
    const unsigned connection = connect();
    sendTask(connection, "late");
    const auto letPass = [&](int turns) {
        for (int i = 0; i < turns; ++i) {
            client->clientStep();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    };
    // The task is there before its file: for about 100 ms the client finds nothing and must keep
    // asking.
    letPass(10);
    writeCell("whole");
    const std::string whole = testkit::readFile(folder / "whole");
    folder.write("late", whole.substr(0, whole.size() - 1)); // the rest is on its way
    // A file that lacks its last byte must be neither given up nor removed during these 600 ms or
    // so.
    letPass(60);
    EXPECT_TRUE(std::filesystem::exists(folder / "late"));
    folder.write("late", whole);
    EXPECT_TRUE(eventually([&] {
        client->clientStep();
        return !std::filesystem::exists(folder / "late");
    }));

    client->setLimits({.arrival = {}}); // what is lit is worth more patience
    const std::string share = folder.path().string();
    std::filesystem::rename(share, share + "~");
    // An idle turn means that the cell is lit and the client waits to hand it over, since the
    // share is gone under its old name. Bringing the folder back lets the same result through
    // without a new task.
    EXPECT_TRUE(eventually([&] { return client->clientStep() == CellClient::Turn::Idle; }));
    letPass(10);
    std::filesystem::rename(share + "~", share);
    EXPECT_EQ(answer()->getKind(), CELL_FINISHED);
    EXPECT_NE(testing::internal::GetCapturedStdout().find("the share is away or full. Trying again..\n"),
              std::string::npos);
}

TEST_F(Client, endsOnACellThatItCannotRead) {
    // Without patience for late files, the first failed attempt already counts. The same client is
    // used for all three cells, so it has to take a new task after each failure.
    client->setLimits({.arrival = {}});
    testing::internal::CaptureStdout();
    const unsigned connection = connect();
    sendTask(connection, "missing");
    EXPECT_EQ(failure(), "Couldn't open " + folder.path().string() + "/missing for reading cell, exiting..");
    folder.write("text", "no cell");
    sendTask(connection, "text");
    EXPECT_EQ(failure(), "Couldn't read cell from " + folder.path().string() + "/text, exiting..");
    writeCell("damaged", true);
    sendTask(connection, "damaged");
    EXPECT_EQ(failure(), "Couldn't read cell from " + folder.path().string() + "/damaged, exiting..");
    testing::internal::GetCapturedStdout();
}

TEST_F(Client, endsOnACellThatItCannotHandBack) {
    if (::geteuid() != 0) GTEST_SKIP() << "Only root can be two users.";
    client->setLimits({.arrival = {}});
    testing::internal::CaptureStdout();
    writeCell("whole");
    sendTask(connect(), "whole");
    // Permission bits do not stop root, so the test also changes its effective user. Reading the
    // cell still works in a folder of mode 0555, but creating the result does not.
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0555));
    constexpr uid_t nobody = 65534;
    ASSERT_EQ(::seteuid(nobody), 0);
    const std::string reason = failure();
    // Root's rights return before the reason is checked, because the folder could not be emptied
    // without them.
    ASSERT_EQ(::seteuid(0), 0);
    testing::internal::GetCapturedStdout();
    EXPECT_EQ(reason, "Couldn't write into " + folder.path().string() + ", exiting.. Permission denied");
}

// The first process of a container hears only the signals that it handles.
TEST(Program, endsWhenItsContainerIsStopped) {
    // Tries out whether this user may create the namespaces that the test needs.
    if (std::system("unshare -r -p -f true 2>/dev/null") != 0) GTEST_SKIP() << "No containers here.";
    const testkit::TemporaryFolder folder;
    folder.write("config.txt", "127.0.0.1\n1\n"); // where nobody listens
    platform::Process container;
    // With -p and -f the program becomes process 1 of its own namespace, where a signal without a
    // handler is ignored. --kill-child takes it down together with unshare.
    ASSERT_TRUE(
        container.start("unshare", {"-r", "-p", "-f", "--kill-child", PROGRAM}, folder.path().string()));
    const std::string id = std::to_string(container.id());
    // Again and again, since it may not have begun to listen; not for long, since a deaf one never ends.
    for (int tries = 0; tries < 200 && !container.wait(std::chrono::milliseconds(100)); ++tries) {
        // The id known here is that of unshare; the program is its child, and signals have to go
        // to that one.
        std::ifstream children("/proc/" + id + "/task/" + id + "/children");
        if (pid_t client; children >> client) ::kill(client, SIGTERM);
    }
    container.terminate();
    // The handler for SIGTERM in main ends with 0, and unshare passes its child's exit code on.
    EXPECT_EQ(container.exitCode(), 0);
}

} // namespace
