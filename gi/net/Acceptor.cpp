/*
 * Opens a listening TCP socket in the constructor and hands its peers to a callback until it is
 * closing. The network object drives it: attend starts the watch or finishes a close, handle takes
 * one peer per event, and expire resumes after a pause. The closing flags, kept under the shared
 * lock, tie the thread that closes to attend.
 */
#include "gi/net/Acceptor.h"

#include "gi/net/NetException.h"

#include <sys/epoll.h>
#include <sys/socket.h>

#include <cerrno>
#include <cstring>

namespace GI {

// How long to leave new peers waiting when the system has no descriptor for them.
static constexpr auto Pause = std::chrono::milliseconds(100);

N_Acceptor::N_Acceptor(N_Network& network, unsigned port, Accepted accepted)
    : N_Endpoint(network), m_socket(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)),
      m_accepted(std::move(accepted)) {
    // Checked before the cast to 16 bits below, which would turn 65536 into 0 and so into a port
    // of the system's choice.
    if (port > 0xFFFF) N_throw<N_NetException>("%u is no port", port);
    if (!m_socket) N_throw<N_NetException_NoTCP>();

    // A server that starts again takes its port back at once.
    int yes = 1;
    ::setsockopt(m_socket.get(), SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(std::uint16_t(port));
    socklen_t size = sizeof address;
    auto* generic = reinterpret_cast<sockaddr*>(&address);
    if (::bind(m_socket.get(), generic, size) < 0 || ::listen(m_socket.get(), SOMAXCONN) < 0 ||
        ::getsockname(m_socket.get(), generic, &size) < 0) {
        if (errno == EADDRINUSE) N_throw<N_NetException_LocalAddressAlreadyInUse>(port);
        N_throw<N_NetException>("Cannot listen on port %u: %s", port, std::strerror(errno));
    }
    // getsockname has overwritten the address, so a request for port 0 ends here as the port that
    // was chosen.
    m_port = ntohs(address.sin_port);
}

void N_Acceptor::close(std::unique_lock<std::mutex>& lock) {
    m_closing = true;
    m_network.notice(*this);
    // The wait gives up the lock, which attend needs to set m_closed.
    m_closedCondition.wait(lock, [this] { return m_closed; });
}

void N_Acceptor::attend() {
    std::unique_lock lock(N_Network::mutex);
    if (!m_closing) {
        lock.unlock();
        m_network.watch(*this, m_socket.get(), EPOLLIN);
        return;
    }
    m_network.dismiss(*this);
    m_socket.reset();
    m_closed = true;
    m_closedCondition.notify_all();
}

void N_Acceptor::handle(std::uint32_t) {
    sockaddr_in peer = {};
    socklen_t size = sizeof peer;
    N_Descriptor socket(
        ::accept4(m_socket.get(), reinterpret_cast<sockaddr*>(&peer), &size, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (socket) {
        std::lock_guard lock(N_Network::mutex);
        // While closing, the new descriptor stays here and is closed when handle returns.
        if (!m_closing) m_accepted(std::move(socket), peer);
    } else if (errno == EMFILE || errno == ENFILE || errno == ENOBUFS || errno == ENOMEM) {
        // The peer stays queued and the socket readable, so no events are asked for until expire.
        m_network.watch(*this, m_socket.get(), 0);
        m_network.setDeadline(*this, Clock::now() + Pause);
    }
}

void N_Acceptor::expire() { m_network.watch(*this, m_socket.get(), EPOLLIN); }

} // namespace GI
