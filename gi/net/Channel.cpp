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
    : N_Endpoint(network), m_address(peer.sin_addr), m_port(ntohs(peer.sin_port)), m_open(true),
      m_socket(std::move(socket)) {}

void N_Channel::send(N_Block block) {
    if (m_unsent > m_unsentLimit) {
        m_open = false;
    } else {
        m_unsent += block.cost();
        m_outbox.push_back(std::move(block));
    }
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
    if (m_dropped) return lose();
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
        m_open = true;
    } else {
        // Anything but room to write, also a broken connection, shows when reading.
        if ((events & ~EPOLLOUT) && !receive()) return lose();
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
    // Messages are gathered here already: the system need not hold small ones back. And a machine that was
    // switched off is found lost after two to three minutes, whether the connection was idle or something is
    // under way. Without these the system waits for ever, or for a quarter of an hour.
    struct {
        int level, name, value;
    } const options[] = {{IPPROTO_TCP, TCP_NODELAY, 1},   {SOL_SOCKET, SO_KEEPALIVE, 1},
                         {IPPROTO_TCP, TCP_KEEPIDLE, 60}, {IPPROTO_TCP, TCP_KEEPINTVL, 15},
                         {IPPROTO_TCP, TCP_KEEPCNT, 4},   {IPPROTO_TCP, TCP_USER_TIMEOUT, 120'000}};
    for (const auto& option : options) {
        ::setsockopt(m_socket.get(), option.level, option.name, &option.value, sizeof option.value);
    }
}

// Takes over what the owner has changed, and says whether the owner has let go.
bool N_Channel::lookForWork() {
    std::lock_guard lock(N_Network::mutex);
    m_reading = !m_peerFinished && (m_released || !m_paused);
    m_dropped = !m_open;
    if (m_next == m_blocks.size()) {
        m_blocks.clear();
        m_next = 0;
        m_blocks.swap(m_outbox);
    }
    return m_released;
}

// False when the connection is of no use any more.
bool N_Channel::receive() {
    // Whoever has said all is heard of again only when the connection breaks.
    if (m_peerFinished) return false;
    N_Reading reading;
    if (m_phase == Leaving) {
        char unwanted[64 * 1024];
        reading = readingOf(::recv(m_socket.get(), unwanted, sizeof unwanted, 0));
    } else {
        reading = read(m_socket.get());
    }
    if (reading != N_Reading::Ended) return reading == N_Reading::Open;
    if (m_peerGone || (m_phase == Leaving && !m_writing)) return false;
    // Who has asked and closed its side still waits for the answer.
    m_peerFinished = true;
    m_reading = false;
    forgetUnfinished();
    std::lock_guard lock(N_Network::mutex);
    end();
    return true;
}

// Hands the system as much as it takes in one call, so that no connection holds up the others. False when
// nothing is left to write and to read.
bool N_Channel::write() {
    if (m_next == m_blocks.size()) {
        m_writing = false;
        if (m_phase == Leaving) ::shutdown(m_socket.get(), SHUT_WR);
        return m_phase != Leaving || !m_peerFinished;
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
        if (m_phase == Leaving || m_peerFinished) return false;
        // What the peer has sent before may still wait here. The end of the connection shows behind it.
        ::shutdown(m_socket.get(), SHUT_RDWR);
        m_peerGone = true;
        m_blocks.clear();
        m_next = m_sent = 0;
        m_unsent = 0;
        m_writing = false;
        return true;
    }
    if (count > 0 && m_phase == Leaving) m_network.setDeadline(*this, Clock::now() + LeaveLimit);

    m_sent += std::size_t(std::max<ssize_t>(count, 0));
    while (m_next < m_blocks.size() && m_sent >= m_blocks[m_next].size()) {
        m_sent -= m_blocks[m_next].size();
        m_unsent -= m_blocks[m_next].cost();
        m_blocks[m_next++] = {};
    }
    if (m_next < m_blocks.size()) m_writing = true;
    return true;
}

void N_Channel::lose() {
    m_network.dismiss(*this);
    m_socket.reset();
    m_blocks.clear();
    m_next = 0;
    forgetUnfinished();
    std::vector<N_Block> unsent; // freed without the lock
    std::lock_guard lock(N_Network::mutex);
    unsent.swap(m_outbox);
    m_open = false;
    end();
}

// Nothing more will come. The lock is held.
void N_Channel::end() {
    if (!std::exchange(m_ended, true) && !m_released) onEnded();
}

void N_Channel::watchSocket() {
    m_network.watch(*this, m_socket.get(), (m_reading ? EPOLLIN : 0u) | (m_writing ? EPOLLOUT : 0u));
}

} // namespace GI
