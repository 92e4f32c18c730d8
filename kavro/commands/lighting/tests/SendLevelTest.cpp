/*
 * Sends the sample level with sendLevelToLightingServer() and checks what reaches the server, what
 * stays in the share folder and what the user is told. Two tests talk to StandIn, which answers
 * from its own thread on a free local port and can be made to misbehave. The exchange is a query
 * for the share folder, then a file written there, then a message that names the file. The last
 * test starts the real server and client as processes and waits for the lit level.
 */
#include "bedrock/MemoryFile.h"
#include "bedrock/System.h"
#include "gi/net/DatagramService.h"
#include "gi/net/tests/Loopback.h"
#include "kavro/commands/lighting/RenderLightingCommand.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/tests/Editor.h"
#include "lighting/exchange/Messages.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/Process.h"
#include "scenedoc/entities/KavroLevel.h"
#include "testkit/Source.h"

#include <gmock/gmock.h>

#include <QClipboard>
#include <algorithm>
#include <atomic>
#include <thread>

namespace {

using Texts = std::vector<std::string>;

// Speaks as a lighting server does, and takes each level the moment it is told of it.
class StandIn {
public:
    // The answer is the kind of message that comes back to the query for the share. Any kind but
    // SHARE_LOCATION makes this an unexpected server.
    explicit StandIn(std::string share, unsigned answer = GI::SHARE_LOCATION)
        : m_share(std::move(share)), m_answer(answer) {}
    // The thread uses the other members, so it has to be joined before they are destroyed.
    ~StandIn() {
        m_ends = true;
        m_thread.join();
    }

    GI::SentLevel sent;                // as it was told
    std::string level;                 // the bytes that the file had then
    std::atomic<bool> hangsUp = false; // on a level, as on one that it cannot use

private:
    void run() {
        while (!m_ends) {
            if (const std::unique_ptr<GI::N_Message> message = m_service.receive())
                handle(*message);
            else
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
    void handle(const GI::N_Message& message) {
        if (message.getKind() == GI::SHARE_LOCATION_QUERY) {
            const GI::N_Message answer = GI::messageOf(GI::ShareLocation{m_share});
            // Keeps the proper payload and changes just the kind, so the sender has to notice the
            // kind.
            m_service.send(GI::N_Message(m_answer, answer.getPayload(), answer.getSize()),
                           message.getConnection());
        } else if (message.getKind() == GI::NEW_TASK_REQUEST) {
            sent = GI::contentOf<GI::SentLevel>(message);
            // Reads the file while the message is being handled. If the sender told of the level
            // before it had finished writing, the bytes kept here would be incomplete.
            const R_MemoryFile file(sent.file.c_str(), R_MemoryFile::MemoryMethod);
            level.assign(reinterpret_cast<const char*>(file.getAddress()), file.getSize());
            if (hangsUp) m_service.closeConnection(message.getConnection());
        }
    }

    const std::string m_share;
    const unsigned m_answer;
    std::atomic<bool> m_ends = false;
    GI::N_DatagramService m_service;

public:
    // Members are initialised in the order of their declaration: the service, then its port, then
    // the thread. The thread must stay last, because run() starts at once and uses the flag and
    // the opened service.
    const unsigned port = openOnFreePort(m_service);

private:
    std::thread m_thread{[this] { run(); }};
};

class SendLevelTest : public EditorTest {
protected:
    SendLevelTest() { std::filesystem::create_directory(share); }
    static KV_LevelEntity* entity(const char* path) {
        return const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject(path));
    }
    std::size_t filesInShare() const {
        return std::size_t(std::distance(std::filesystem::directory_iterator(share), {}));
    }

    const std::string share = folder / "share";
};

TEST_F(SendLevelTest, TheLevelIsWholeWhenTheServerHearsOfIt) {
    KV_Selection& selection = *document()->accessSelection();
    // Two entities inside the hall and one whole room. In the sent level this must become a
    // selection of the rooms, with the hall in it once.
    for (const char* path : {"::Hall::wp2", "::Store", "::Hall::guard1"}) selection.add(entity(path));
    const KV_EntityList selected = selection.getEntities();
    // Puts something on the undo stack, so that the check below can tell whether sending empties
    // it.
    document()->getUndoStack()->pushSelectionUndo();

    std::string sent;
    {
        const testkit::Messages confirmed{platform::Answer::Yes};
        StandIn server(share);
        ASSERT_TRUE(sendLevelToLightingServer(*document(), "127.0.0.1", server.port, true));
        EXPECT_EQ(server.sent.documentPath, document()->GetTitle().GetString());
        EXPECT_TRUE(server.sent.file.ends_with("__orig_level.lv2"));
        EXPECT_LE(server.sent.submitter.size(), 15u);
        // Copied now, because the second send overwrites it.
        sent = server.level;
        ASSERT_TRUE(sendLevelToLightingServer(*document(), "127.0.0.1", server.port, false));
        EXPECT_EQ(confirmed.texts.size(), 1u);
    }
    // Sending must leave the open document as it was: selection, undo stack and modified flag.
    EXPECT_EQ(selection.getEntities(), selected);
    EXPECT_FALSE(document()->getUndoStack()->isEmpty());
    EXPECT_FALSE(document()->IsModified());
    // Each send writes a file under a name of its own, so the second does not replace the first.
    EXPECT_EQ(filesInShare(), 2u);

    KV_Document level;
    R_MemoryFile file(sent.data(), unsigned(sent.size()), false);
    level.load(file);
    Texts rooms;
    for (const KV_LevelEntity* entity : level.accessSelection()->getEntities())
        rooms.push_back(entity->getName().GetString());
    std::ranges::sort(rooms);
    EXPECT_EQ(rooms, (Texts{"Hall", "Store"}));
}

TEST_F(SendLevelTest, WhatGoesWrongIsTold) {
    const auto send = [&](unsigned port) {
        return sendLevelToLightingServer(*document(), "localhost", port, true);
    };
    const auto text = [](const char* format, unsigned port) {
        return std::string(R_STR(format, "localhost", int(port)));
    };
    // Used in order, one for each message. The third, No, turns down the question about the
    // unknown folder, and the fourth and sixth accept it.
    const testkit::Messages messages{platform::Answer::Ok,  platform::Answer::Ok, platform::Answer::No,
                                     platform::Answer::Yes, platform::Answer::Ok, platform::Answer::Yes};
    // The listener is a temporary that is gone at the end of this statement, which leaves a port
    // where nobody listens.
    const unsigned nobody = GI::N_Listener(0).getPort();
    EXPECT_FALSE(send(nobody));
    EXPECT_EQ(messages.texts.back(), text("Couldn't connect to server '%s' at port %d!\n", nobody));
    {
        const StandIn stranger(share, GI::ALIVE);
        EXPECT_FALSE(send(stranger.port));
        EXPECT_EQ(messages.texts.back(),
                  text("Server '%s' at port %d responded unexpectedly!\n", stranger.port));
    }
    {
        const StandIn server(share);
        EXPECT_FALSE(send(server.port)); // the designer does not know the folder
        EXPECT_EQ(messages.texts.size(), 3u);
    }
    // This folder is never created, so writing the level there must fail.
    const StandIn elsewhere(folder / "missing");
    EXPECT_FALSE(send(elsewhere.port));
    EXPECT_EQ(messages.texts.back(),
              "Couldn't create temp file for transfer in server share '" + (folder / "missing") + "'\n");
    {
        StandIn server(share);
        // By the time the server hangs up the level is in the share. It has to be removed again,
        // as the empty share at the end shows.
        server.hangsUp = true;
        EXPECT_FALSE(send(server.port));
        EXPECT_EQ(messages.texts.back(),
                  text("Server '%s' at port %d didn't take the level!\n", server.port));
    }
    EXPECT_EQ(filesInShare(), 0u);
}

TEST_F(SendLevelTest, TheFarmLightsTheLevel) {
    const unsigned port = portForLater(), httpPort = portForLater();
    folder.write("server/config.txt",
                 "ShareDir=" + share + "\nX_SharedDBDir=" + testkit::source("samples/shareddb") +
                     "\nPort=" + std::to_string(port) + "\nHTTPPort=" + std::to_string(httpPort) + "\n");
    folder.write("client/config.txt", "127.0.0.1\n" + std::to_string(port) + "\n");
    platform::Process server, client;
    ASSERT_TRUE(server.start(SERVER, {}, folder / "server"));
    const testkit::Messages messages; // until the server listens
    // The server needs a while to listen, so the send is repeated until it succeeds. Attempts that
    // fail show messages, which the object above answers.
    ASSERT_TRUE(eventually([&] { return sendLevelToLightingServer(*document(), "127.0.0.1", port, true); }));
    // Started after the level was sent, so the server has to keep the task until a client comes.
    ASSERT_TRUE(client.start(CLIENT, {}, folder / "client"));
    const std::string result = share + "/level_done.lv2";
    KV_OutputWindowController::instance().copyToClipboard(true);
    EXPECT_THAT(
        QApplication::clipboard()->text().toStdString(),
        testing::AllOf(testing::HasSubstr("] Level sent successfully. The lit level will be " + result),
                       testing::HasSubstr("] How far it is: http://127.0.0.1:" + std::to_string(httpPort))));
    // Waits 1200 * 100 ms at most, which is two minutes.
    for (int i = 0; i < 1200 && !GI::hasArrived(result); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    client.terminate();
    server.terminate();

    open(result);
    document()->setRenderingMode(RM_LIGHTMAP_ONLY);
    const QImage lit = picture("lit");
    // Looks at the floor with lightmaps alone on show, so brightness there can come from nothing
    // but the calculated light.
    EXPECT_GT(lit.pixelColor(lit.width() / 2, lit.height() * 7 / 8).green(), 10);
}

} // namespace
