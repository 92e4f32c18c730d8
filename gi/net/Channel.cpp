#include "gi/net/Channel.h"

#include <netinet/tcp.h>
#include <sys/epoll.h>
#include <sys/socket.h>
#include <sys/uio.h>

#include <algorithm>
#include <cerrno>

namespace GI {

// A peer that sends faster than the owner takes may be this far ahead.
static constexpr std::size_t UnreadLimit = 16 * 1024 * 1024;
// How long a released channel waits for its peer to take more, or to close its side too.
static constexpr auto LeaveLimit = std::chrono::seconds(10);
static constexpr std::size_t BlocksAtOnce = 256;

N_Channel::N_Channel(N_Network& network, N_Address address, unsigned port,
                     std::chrono::milliseconds resolveLimit)
    : N_Endpoint(network), m_address(std::move(address)), m_port(port), m_resolveLimit(resolveLimit) {}

N_Channel::N_Channel(N_Network& network, N_Descriptor socket, const sockaddr_in& peer)
    : N_Endpoint(network), m_address(peer.sin_addr), m_port(ntohs(peer.sin_port)), m_connected(true),
      m_socket(std::move(socket)) {}

void N_Channel::send(N_Block block) {
    m_outbox.push_back(std::move(block));
    m_network.notice(*this);
}

void N_Channel::release() {
    m_released = true;
    m_network.notice(*this);
}

void N_Channel::addUnread(std::size_t size) {
    m_unread += size;
    if (m_unread >= UnreadLimit) {
        m_paused = true;
        m_reading = false;
    }
}

void N_Channel::removeUnread(std::size_t size) {
    m_unread -= size;
    if (m_paused && m_unread <= UnreadLimit / 2) {
        m_paused = false;
        m_network.notice(*this);
    }
}

void N_Channel::attend() {
    bool released = lookForWork();
    if (m_phase == New && m_socket) startServing();
    if (m_phase == New && !released) return resolve();
    if (m_phase < Serving) {
        if (released) lose();
        return;
    }
    if (released && m_phase == Serving) {
        m_phase = Leaving;
        m_writing = true; // until a look finds nothing more to send
        m_network.setDeadline(*this, Clock::now() + LeaveLimit);
    }
    if (!write()) return lose();
    watchSocket();
}

void N_Channel::handle(std::uint32_t events) {
    if (m_phase == Resolving) return m_address.isResolved() ? connectSocket() : lose();
    if (m_phase == Connecting) {
        int error = 0;
        socklen_t size = sizeof error;
        if (::getsockopt(m_socket.get(), SOL_SOCKET, SO_ERROR, &error, &size) < 0 || error) return lose();
        startServing();
        std::lock_guard lock(N_Network::mutex);
        m_connected = true;
    } else {
        // Anything but room to write, also a broken connection, shows when reading.
        if ((events & ~EPOLLOUT) && !(m_phase == Leaving ? discard() : read(m_socket.get()))) return lose();
        if (events & EPOLLOUT) {
            lookForWork();
            if (!write()) return lose();
        }
    }
    watchSocket();
}

void N_Channel::expire() { lose(); }

void N_Channel::resolve() {
    if (m_address.isResolved()) return connectSocket();
    m_phase = Resolving;
    m_network.watch(*this, m_address.getEvent(), EPOLLIN);
    m_network.setDeadline(*this, Clock::now() + m_resolveLimit);
}

void N_Channel::connectSocket() {
    m_network.setDeadline(*this, Clock::time_point::max());
    m_socket = N_Descriptor(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    sockaddr_in peer = {};
    peer.sin_family = AF_INET;
    peer.sin_port = htons(std::uint16_t(m_port));
    peer.sin_addr = m_address.getIP();
    if (!m_socket || (::connect(m_socket.get(), reinterpret_cast<sockaddr*>(&peer), sizeof peer) < 0 &&
                      errno != EINPROGRESS)) {
        return lose();
    }
    m_phase = Connecting;
    m_network.watch(*this, m_socket.get(), EPOLLOUT);
}

void N_Channel::startServing() {
    m_phase = Serving;
    // Messages are gathered here already: the system need not hold small ones back. And an idle connection to
    // a machine that was switched off is found lost after two minutes instead of never.
    struct {
        int level, name, value;
    } const options[] = {{IPPROTO_TCP, TCP_NODELAY, 1},
                         {SOL_SOCKET, SO_KEEPALIVE, 1},
                         {IPPROTO_TCP, TCP_KEEPIDLE, 60},
                         {IPPROTO_TCP, TCP_KEEPINTVL, 15},
                         {IPPROTO_TCP, TCP_KEEPCNT, 4}};
    for (const auto& option : options) {
        ::setsockopt(m_socket.get(), option.level, option.name, &option.value, sizeof option.value);
    }
}

// Takes over what the owner has changed, and says whether the owner has let go.
bool N_Channel::lookForWork() {
    std::lock_guard lock(N_Network::mutex);
    m_reading = m_released || !m_paused;
    if (m_next == m_blocks.size()) {
        m_blocks.clear();
        m_next = 0;
        m_blocks.swap(m_outbox);
    }
    return m_released;
}

// Hands the system as much as it takes in one call, so that no connection holds up the others. False when
// the connection has broken and nothing is left to read from it.
bool N_Channel::write() {
    if (m_next == m_blocks.size()) {
        m_writing = false;
        if (m_phase == Leaving) ::shutdown(m_socket.get(), SHUT_WR);
        return true;
    }
    iovec places[BlocksAtOnce];
    std::size_t blocks = std::min(m_blocks.size() - m_next, BlocksAtOnce);
    for (std::size_t i = 0; i < blocks; ++i) {
        places[i] = {m_blocks[m_next + i].data(), m_blocks[m_next + i].size()};
    }
    places[0].iov_base = m_blocks[m_next].data() + m_sent;
    places[0].iov_len -= m_sent;

    msghdr message = {};
    message.msg_iov = places;
    message.msg_iovlen = blocks;
    ssize_t count = ::sendmsg(m_socket.get(), &message, MSG_NOSIGNAL);
    if (count < 0 && errno != EAGAIN && errno != EINTR) {
        if (m_phase == Leaving) return false;
        // What the peer has sent before may still wait here. The end of the connection shows behind it.
        ::shutdown(m_socket.get(), SHUT_RDWR);
        m_blocks.clear();
        m_next = m_sent = 0;
        m_writing = false;
        return true;
    }
    if (count > 0 && m_phase == Leaving) m_network.setDeadline(*this, Clock::now() + LeaveLimit);

    m_sent += std::size_t(std::max<ssize_t>(count, 0));
    while (m_next < m_blocks.size() && m_sent >= m_blocks[m_next].size()) {
        m_sent -= m_blocks[m_next].size();
        m_blocks[m_next++] = {};
    }
    if (m_next < m_blocks.size()) m_writing = true;
    return true;
}

bool N_Channel::discard() {
    char unwanted[64 * 1024];
    ssize_t count = ::recv(m_socket.get(), unwanted, sizeof unwanted, 0);
    return count > 0 || (count < 0 && (errno == EAGAIN || errno == EINTR));
}

void N_Channel::lose() {
    m_network.dismiss(*this);
    m_socket.reset();
    m_blocks.clear();
    m_next = 0;
    std::vector<N_Block> unsent; // freed without the lock
    std::lock_guard lock(N_Network::mutex);
    unsent.swap(m_outbox);
    m_connected = false;
    m_lost = true;
    if (!m_released) onLost();
}

void N_Channel::watchSocket() {
    m_network.watch(*this, m_socket.get(), (m_reading ? EPOLLIN : 0u) | (m_writing ? EPOLLOUT : 0u));
}

} // namespace GI
