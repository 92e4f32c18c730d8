/*
 * Runs N_Listener against plain sockets on the loopback interface, within one process. A typical
 * test opens a listener on port 0, asks it which port it got, connects a Peer there and takes the
 * near end with accept. What the listener brings about on its own thread is awaited with
 * eventually instead of being checked at once. The listener is declared first, so it outlives the
 * sockets that it hands out.
 */
#include "gi/net/Listener.h"

#include "gi/net/tests/Loopback.h"

#include <sys/resource.h>

using namespace GI;
using namespace std::chrono_literals;

namespace {

// Polls takeAccepted, which gives null while no connection waits. After the time limit the test is
// marked as failed and the result is null.
std::unique_ptr<N_Socket> accept(N_Listener& listener) {
    std::unique_ptr<N_Socket> socket;
    EXPECT_TRUE(eventually([&] { return (socket = listener.takeAccepted()) != nullptr; }));
    return socket;
}

TEST(Listener, CarriesPlainBytesBothWays) {
    N_Listener listener(0);
    EXPECT_EQ(listener.takeAccepted(), nullptr);
    Peer browser(listener.getPort());
    std::unique_ptr<N_Socket> socket = accept(listener);
    EXPECT_EQ(socket->getAddress().getText(), "127.0.0.1");
    EXPECT_EQ(socket->getPort(), browser.getPort());
    EXPECT_EQ(socket->receive(), "");

    browser.send("GET / HTTP/1.1\r\n\r\n");
    std::string request;
    EXPECT_TRUE(eventually([&] { return !(request = socket->receive()).empty(); }));
    EXPECT_EQ(request, "GET / HTTP/1.1\r\n\r\n");

    // Exactly the limit of 65536 bytes passes; the "q" makes it 65537, which is refused with an
    // exception.
    std::string page(N_Socket::PacketLimit, 'p');
    EXPECT_EQ(failure([&] { socket->send((page + "q").data(), page.size() + 1); }),
              "Packet 65537 bytes exceeds 65536 byte limit when not using distributed packet mechanism");
    socket->send(page.data(), page.size());
    EXPECT_TRUE(browser.receive(page.size()) == page);
    EXPECT_EQ(socket->getDump().substr(0, 21), "*** N_Socket dump ***");
}

TEST(Listener, DeliversAllThatWasSentBeforeDisconnecting) {
    N_Listener listener(0);
    Peer browser(listener.getPort());
    std::unique_ptr<N_Socket> socket = accept(listener);
    std::string page(N_Socket::PacketLimit, 'p');
    // These are 13,107,200 bytes, and the browser reads none of them until the socket is gone, so
    // the rest has to be delivered without it.
    for (int i = 0; i < 200; ++i) socket->send(page.data(), page.size()); // more than the system buffers
    socket->disconnect();
    EXPECT_FALSE(socket->isConnected());
    socket = nullptr;
    EXPECT_EQ(browser.receive(200 * page.size()).size(), 200 * page.size());
    EXPECT_TRUE(browser.isClosed());
}

TEST(Listener, KeepsWhatAPeerSentBeforeItLeft) {
    N_Listener listener(0);
    std::unique_ptr<N_Socket> socket;
    {
        // The browser closes at the end of this block, so its bytes and its end both precede the
        // first receive.
        Peer browser(listener.getPort());
        browser.send("last words");
        socket = accept(listener);
    }
    std::this_thread::sleep_for(50ms); // by then it is known that the peer has left
    // Unread bytes keep the socket connected; it counts as disconnected once they have been
    // fetched.
    EXPECT_TRUE(socket->isConnected());
    EXPECT_EQ(socket->receive(), "last words");
    EXPECT_TRUE(eventually([&] { return !socket->isConnected(); }));
    socket->send("x", 1); // nobody is there to take it, which is no failure
}

TEST(Listener, AnswersAPeerThatSaysNoMore) {
    N_Listener listener(0);
    Peer browser(listener.getPort());
    browser.send("GET / HTTP/1.0\r\n\r\n");
    browser.finish();
    std::unique_ptr<N_Socket> socket = accept(listener);
    EXPECT_TRUE(eventually([&] { return !socket->receive().empty(); }));
    // The end of the peer's sending is enough to end isConnected, yet what is sent from here on
    // must still arrive.
    EXPECT_TRUE(eventually([&] { return !socket->isConnected(); }));
    std::string page(N_Socket::PacketLimit, 'p');
    for (int i = 0; i < 200; ++i) socket->send(page.data(), page.size());
    socket = nullptr;
    EXPECT_EQ(browser.receive(200 * page.size()).size(), 200 * page.size());
    EXPECT_TRUE(browser.isClosed());
}

TEST(Listener, DropsAPeerThatReadsNothing) {
    N_Listener listener(0, 1'000'000);
    Peer deaf(listener.getPort());
    std::unique_ptr<N_Socket> socket = accept(listener);
    std::string page(N_Socket::PacketLimit, 'p');
    std::size_t sent = 0;
    // Without a disconnection the loop ends after 1526 pages, or 100,007,936 bytes, and the check
    // below fails.
    for (; socket->isConnected() && sent < 100'000'000; sent += page.size())
        socket->send(page.data(), page.size());
    EXPECT_LT(sent, 100'000'000u); // the system, too, holds a few megabytes
}

TEST(Listener, GoesOnAfterTheSystemHadNoDescriptorLeft) {
    N_Listener listener(0);
    Peer witness(listener.getPort());
    std::unique_ptr<N_Socket> witnessed = accept(listener);
    rlimit usual;
    ::getrlimit(RLIMIT_NOFILE, &usual);
    rlimit oneMore = usual;
    // dup returns the lowest free number, and the temporary gives it back at once. If that is 9,
    // the limit becomes 10 and one more descriptor fits. Just the soft limit is lowered, so it can
    // be raised again below.
    oneMore.rlim_cur = rlim_t(N_Descriptor(::dup(0)).get()) + 1;
    ::setrlimit(RLIMIT_NOFILE, &oneMore);
    // This takes the last descriptor. The system completes the connection by itself, so connect
    // succeeds although the listener cannot accept yet.
    Peer browser(listener.getPort());
    EXPECT_FALSE(N_Descriptor(::dup(0)));
    // What the witness says arrives after the listener has run into the limit.
    witness.send("now");
    EXPECT_TRUE(eventually([&] { return !witnessed->receive().empty(); }));
    EXPECT_EQ(listener.takeAccepted(), nullptr);
    ::setrlimit(RLIMIT_NOFILE, &usual);
    // The connection that waited through the shortage is accepted once there is room.
    EXPECT_TRUE(accept(listener)->isConnected());
}

TEST(Listener, ReportsAPortThatItCannotHave) {
    N_Listener listener(0);
    EXPECT_EQ(failure([&] { N_Listener second(listener.getPort()); }),
              "Local address is already bound to other socket: port " + std::to_string(listener.getPort()));
    EXPECT_EQ(failure([] { N_Listener wrong(unsigned(-1)); }), "4294967295 is no port");
}

} // namespace
