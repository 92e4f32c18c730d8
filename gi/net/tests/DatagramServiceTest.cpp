#include "gi/net/DatagramService.h"

#include "gi/net/tests/Loopback.h"

#include <dlfcn.h>
#include <netdb.h>

#include <atomic>
#include <cstring>
#include <vector>

using namespace GI;
using namespace std::chrono_literals;

// Stands before the system's resolver, so that the tests need no name server. "hanging.test" is never
// answered; every other name is this machine.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* wanted, addrinfo** found) {
    if (!std::strcmp(name, "hanging.test")) {
        for (;;) ::pause();
    }
    static auto real = reinterpret_cast<decltype(&getaddrinfo)>(::dlsym(RTLD_NEXT, "getaddrinfo"));
    return real("127.0.0.1", service, wanted, found);
}

namespace {

std::unique_ptr<N_Message> next(N_DatagramService& service) {
    std::unique_ptr<N_Message> message;
    EXPECT_TRUE(eventually([&] { return (message = service.receive()) != nullptr; }));
    return message ? std::move(message) : std::make_unique<N_Message>(~0u);
}

std::string payload(const N_Message& message) { return {message.getPayload(), message.getSize()}; }

// The first result that is not 0.
template <class Ask> unsigned await(Ask ask) {
    unsigned result = 0;
    EXPECT_TRUE(eventually([&] { return (result = ask()) != 0; }));
    return result;
}

unsigned connected(N_DatagramService& client, unsigned port, const std::string& host = "127.0.0.1") {
    unsigned connection = client.connect(host, port);
    EXPECT_TRUE(eventually([&] { return client.isConnected(connection); }));
    return connection;
}

TEST(DatagramService, SpeaksLengthFramedMessages) {
    N_DatagramService server;
    Peer peer(openOnFreePort(server));
    unsigned connection = await([&] { return server.acceptConnection(); });
    EXPECT_EQ(server.acceptConnection(), 0u);
    EXPECT_EQ(server.getAddress(connection).getText(), "127.0.0.1");
    EXPECT_EQ(server.getPort(connection), peer.getPort());

    server.send(N_Message(9), connection);
    EXPECT_EQ(peer.receive(8), std::string("\4\0\0\0\11\0\0\0", 8));

    peer.send(frame(2, "") + frame(8, "level"));
    EXPECT_EQ(next(server)->getKind(), 2u);
    auto message = next(server);
    EXPECT_EQ(message->getKind(), 8u);
    EXPECT_EQ(payload(*message), "level");
    EXPECT_EQ(message->getConnection(), connection);
    EXPECT_EQ(server.receive(), nullptr);
}

TEST(DatagramService, ConnectsByNameAndOnlyOnce) {
    N_DatagramService server, client;
    unsigned port = openOnFreePort(server);
    unsigned connection = connected(client, port, "server.test");
    EXPECT_EQ(client.getAddress(connection).getText(), "127.0.0.1");
    EXPECT_EQ(client.connect("server.test", port), connection);
    unsigned other = connected(client, port);
    EXPECT_NE(other, connection);

    client.closeConnection(connection);
    EXPECT_FALSE(client.isConnected(connection));
    EXPECT_EQ(failure([&] { client.closeConnection(connection); }), "No connection.");
    EXPECT_EQ(failure([&] { client.send(N_Message(1), connection); }), "No connection.");
    EXPECT_EQ(failure([&] { client.getPort(connection); }), "No connection.");
    EXPECT_GT(client.connect("server.test", port), other);
    EXPECT_EQ(client.takeDisconnection(), 0u); // it closed the connection itself
    await([&] { return server.takeDisconnection(); });
    EXPECT_EQ(server.takeDisconnection(), 0u);
}

TEST(DatagramService, DoesNotWaitForTheResolver) {
    N_DatagramService client;
    unsigned connection = client.connect("hanging.test", 10000, 20ms);
    client.connect("hanging.test", 10001); // still looking when the service ends
    EXPECT_FALSE(client.isConnected(connection));
    EXPECT_TRUE(eventually([&] {
        return failure([&] { client.send(N_Message(1), connection); }) == "IP address is not resolved yet";
    }));
    EXPECT_EQ(await([&] { return client.takeDisconnection(); }), connection);
    EXPECT_EQ(failure([&] { client.send(N_Message(1), connection); }), "No connection.");
}

TEST(DatagramService, ReportsARefusedConnectionLost) {
    N_DatagramService client;
    unsigned connection = client.connect("127.0.0.1", 1);
    EXPECT_EQ(await([&] { return client.takeDisconnection(); }), connection);
    EXPECT_EQ(failure([&] { client.connect("127.0.0.1", unsigned(-1)); }), "4294967295 is no port");
}

TEST(DatagramService, ReportsALossAfterTheLastMessage) {
    N_DatagramService server;
    {
        Peer editor(openOnFreePort(server));
        editor.send(frame(2, "") + frame(8, "level"));
    }
    unsigned connection = await([&] { return server.acceptConnection(); });
    EXPECT_TRUE(eventually([&] { return !server.isConnected(connection); }));
    EXPECT_EQ(server.takeDisconnection(), 0u);
    EXPECT_EQ(next(server)->getKind(), 2u);
    EXPECT_EQ(server.takeDisconnection(), 0u);
    EXPECT_EQ(next(server)->getKind(), 8u);
    EXPECT_EQ(server.takeDisconnection(), connection);
    EXPECT_EQ(server.takeDisconnection(), 0u);
}

TEST(DatagramService, AnswersAPeerThatSaysNoMore) {
    N_DatagramService server;
    Peer editor(openOnFreePort(server));
    editor.send(frame(2, ""));
    editor.finish();
    unsigned connection = await([&] { return server.acceptConnection(); });
    EXPECT_TRUE(eventually([&] { return !server.isConnected(connection); }));
    std::string share(20'000'000, 's');
    server.send(N_Message(3, share.data(), share.size()), next(server)->getConnection());
    EXPECT_EQ(server.takeDisconnection(), connection);
    EXPECT_TRUE(editor.receive(share.size() + 8) == frame(3, share));
    EXPECT_TRUE(editor.isClosed());
}

TEST(DatagramService, DropsPeersBeyondItsLimits) {
    N_DatagramService server;
    unsigned port = openOnFreePort(server);
    server.open(port, {.message = 1004, .unsent = 1'000'000});
    Peer good(port);
    good.send(frame(1, std::string(1000, 'm')));
    unsigned connection = next(server)->getConnection();

    Peer large(port);
    large.send(frame(1005, 1));
    EXPECT_TRUE(large.isClosed());
    EXPECT_NE(await([&] { return server.takeDisconnection(); }), connection);

    Peer deaf(port);
    deaf.send(frame(1, ""));
    unsigned waiting = next(server)->getConnection();
    std::string scene(100'000, 's');
    std::size_t sent = 0;
    for (; server.isConnected(waiting) && sent < 100'000'000; sent += scene.size())
        server.send(N_Message(1, scene.data(), scene.size()), waiting);
    EXPECT_LT(sent, 100'000'000u); // the system, too, holds a few megabytes
    EXPECT_EQ(await([&] { return server.takeDisconnection(); }), waiting);

    // Whoever reads may get more than that, even at once.
    scene.resize(20'000'000);
    for (int i = 0; i < 3; ++i) {
        good.send(frame(1, ""));
        server.send(N_Message(1, scene.data(), scene.size()), next(server)->getConnection());
        EXPECT_EQ(good.receive(scene.size() + 8).size(), scene.size() + 8);
    }
}

TEST(DatagramService, DeliversWhatWasSentBeforeItCloses) {
    N_DatagramService server;
    unsigned port = openOnFreePort(server);
    std::string scene(20'000'000, 's');
    {
        N_DatagramService client;
        client.send(N_Message(1, scene.data(), scene.size()), connected(client, port));
    }
    EXPECT_TRUE(payload(*next(server)) == scene);
    EXPECT_NE(await([&] { return server.takeDisconnection(); }), 0u);

    server.open(port); // its old port, although connections were open on it a moment ago
    N_DatagramService client;
    connected(client, port);
}

TEST(DatagramService, DeliversItsLastMessageToAPeerThatStillTalks) {
    auto server = std::make_unique<N_DatagramService>();
    std::string scene(3'000'000, 's');
    std::thread end;
    {
        Peer peer(openOnFreePort(*server));
        unsigned connection = await([&] { return server->acceptConnection(); });
        server->send(N_Message(1, scene.data(), scene.size()), connection);
        end = std::thread([&] { server = nullptr; });
        std::this_thread::sleep_for(50ms); // by then the system holds all of it
        std::size_t received = 0, part;
        do {
            peer.offer(frame(9, ""));
            received += part = peer.receive(100'000).size();
        } while (part);
        EXPECT_EQ(received, scene.size() + 8);
    }
    end.join();
}

TEST(DatagramService, ReceivesWhatArrivedBeforeTheConnectionBroke) {
    N_DatagramService server;
    Peer peer(openOnFreePort(server));
    unsigned connection = await([&] { return server.acceptConnection(); });
    // More than the service reads ahead.
    constexpr int Messages = 171;
    for (int i = 0; i < Messages; ++i) peer.send(frame(1, std::string(100'000, 'f')));
    peer.breakOff();
    server.send(N_Message(2), connection); // finds nobody
    for (int i = 0; i < Messages; ++i) ASSERT_EQ(next(server)->getSize(), 100'000u) << i;
    EXPECT_EQ(await([&] { return server.takeDisconnection(); }), connection);
}

TEST(DatagramService, ABrokenPeerLosesItsOwnConnectionAlone) {
    N_DatagramService server, client;
    unsigned port = openOnFreePort(server);
    unsigned connection = connected(client, port);
    await([&] { return server.acceptConnection(); });

    Peer rubbish(port);
    unsigned broken = await([&] { return server.acceptConnection(); });
    rubbish.send("\xFF\xFF\xFF\xFF rubbish");
    EXPECT_TRUE(rubbish.isClosed());
    EXPECT_EQ(await([&] { return server.takeDisconnection(); }), broken);

    // One stops in the middle of a message, one never reads what it is sent.
    Peer silent(port);
    silent.send(frame(1u << 30, 1, "and no more"));
    Peer deaf(port);
    deaf.send(frame(2, ""));
    std::string scene(1'000'000, 's');
    unsigned waiting = next(server)->getConnection();
    for (int i = 0; i < 20; ++i) server.send(N_Message(1, scene.data(), scene.size()), waiting);

    client.send(N_Message(5), connection);
    auto message = next(server);
    EXPECT_EQ(message->getKind(), 5u);
    server.send(N_Message(6), message->getConnection());
    EXPECT_EQ(next(client)->getKind(), 6u);
}

TEST(DatagramService, HoldsBackAPeerThatFloodsIt) {
    N_DatagramService server;
    Peer peer(openOnFreePort(server));
    std::string bytes = frame(1, std::string(100'000, 'f'));
    std::size_t sent = 0;
    while (std::size_t part = peer.offer(bytes.substr(sent % bytes.size()))) {
        sent += part;
        ASSERT_LT(sent, 200'000'000u) << "the service takes everything";
    }
    // It goes on as soon as the program takes messages.
    std::size_t whole = sent / bytes.size();
    for (std::size_t i = 0; i < whole; ++i) ASSERT_EQ(next(server)->getSize(), 100'000u);
    peer.send(bytes.substr(sent % bytes.size()));
    EXPECT_EQ(next(server)->getSize(), 100'000u);
}

TEST(DatagramService, KeepsOrderUnderLoadFromManyThreads) {
    constexpr unsigned Clients = 8, Messages = 500;
    N_DatagramService server;
    unsigned port = openOnFreePort(server);
    std::atomic<unsigned> answered = 0;
    std::vector<std::thread> clients;
    for (unsigned c = 0; c < Clients; ++c) {
        clients.emplace_back([&, c] {
            N_DatagramService client;
            unsigned connection = connected(client, port);
            for (unsigned i = 0; i < Messages; ++i) {
                std::string content(i * 37 % 5000, char('a' + c));
                client.send(N_Message(i, content.data(), content.size()), connection);
            }
            for (unsigned i = 0; i < Messages; ++i) {
                auto answer = next(client);
                if (answer->getKind() == i && payload(*answer) == std::string(i * 37 % 5000, char('a' + c)))
                    ++answered;
            }
        });
    }
    for (unsigned i = 0; i < Clients * Messages; ++i) {
        auto message = next(server);
        unsigned sender = message->getConnection();
        server.send(std::move(*message), sender);
    }
    for (std::thread& client : clients) client.join();
    EXPECT_EQ(answered, Clients * Messages);
    for (unsigned i = 0; i < Clients; ++i) await([&] { return server.takeDisconnection(); });
}

} // namespace
