#pragma once

#include "gi/net/Descriptor.h"
#include "gi/net/Listener.h"
#include "gi/net/NetException.h"
#include "testkit/Errors.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include <chrono>
#include <string>
#include <thread>

// Waits for something that another thread brings about; false when it does not happen.
template <class Condition> bool eventually(Condition condition) {
    auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2); // a busy machine is slow
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    return true;
}

// The text of the failure that the task throws.
template <class Task> std::string failure(Task task) { return testkit::errorOf<GI::N_NetException>(task); }

// Opens the service on a port that is free, and returns it.
template <class Service> unsigned openOnFreePort(Service& service) {
    for (;;) {
        unsigned port = GI::N_Listener(0).getPort();
        try {
            service.open(port);
            return port;
        } catch (const GI::N_NetException_LocalAddressAlreadyInUse*) { // another program was quicker
        }
    }
}

// For a program that listens a little later. What the system calls free may have gone to another one by then,
// so this is none of the ports that it gives away itself.
inline unsigned portForLater() {
    static unsigned next = unsigned(::getpid()) * 8;
    for (;;) {
        const unsigned port = 10'000 + next++ % 20'000;
        try {
            const GI::N_Listener isFree(port);
            return port;
        } catch (const GI::N_NetException_LocalAddressAlreadyInUse*) {
        }
    }
}

// A program on the other side that does as it likes with its bytes.
class Peer {
public:
    explicit Peer(unsigned port) : m_socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_port = htons(std::uint16_t(port));
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        EXPECT_EQ(::connect(m_socket.get(), reinterpret_cast<sockaddr*>(&address), size), 0);
        ::getsockname(m_socket.get(), reinterpret_cast<sockaddr*>(&address), &size);
        m_port = ntohs(address.sin_port);
    }

    unsigned getPort() const { return m_port; }

    void send(const std::string& bytes) {
        EXPECT_EQ(::send(m_socket.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL), ssize_t(bytes.size()));
    }
    // Closes the sending side alone.
    void finish() { ::shutdown(m_socket.get(), SHUT_WR); }
    // Sends what the other side takes without delay, and returns how much that was.
    std::size_t offer(const std::string& bytes) {
        pollfd room = {m_socket.get(), POLLOUT, 0};
        if (::poll(&room, 1, 500) != 1) return 0;
        return std::size_t(std::max<ssize_t>(
            ::send(m_socket.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT), 0));
    }
    // Up to this many bytes; fewer when the other side closes or stays silent.
    std::string receive(std::size_t count) {
        std::string bytes;
        char block[65536];
        pollfd data = {m_socket.get(), POLLIN, 0};
        while (bytes.size() < count && ::poll(&data, 1, 30'000) == 1) {
            ssize_t part = ::recv(m_socket.get(), block, std::min(sizeof block, count - bytes.size()), 0);
            if (part <= 0) break;
            bytes.append(block, std::size_t(part));
        }
        return bytes;
    }
    // The other side has closed the connection, without another byte, and before it would give up on this
    // one.
    bool isClosed() {
        pollfd data = {m_socket.get(), POLLIN, 0};
        char byte;
        return ::poll(&data, 1, 8'000) == 1 && ::recv(m_socket.get(), &byte, 1, 0) <= 0;
    }
    // Ends the connection without a farewell, once all that was sent has reached the other machine.
    void breakOff() {
        int underWay = 0;
        EXPECT_TRUE(
            eventually([&] { return ::ioctl(m_socket.get(), TIOCOUTQ, &underWay) == 0 && underWay == 0; }));
        linger none = {1, 0};
        ::setsockopt(m_socket.get(), SOL_SOCKET, SO_LINGER, &none, sizeof none);
        m_socket.reset();
    }

private:
    GI::N_Descriptor m_socket;
    unsigned m_port = 0;
};

// A message as it travels.
inline std::string frame(std::uint32_t length, std::uint32_t kind, const std::string& payload = {}) {
    std::string bytes(reinterpret_cast<const char*>(&length), 4);
    return bytes.append(reinterpret_cast<const char*>(&kind), 4) + payload;
}
inline std::string frame(std::uint32_t kind, const std::string& payload) {
    return frame(std::uint32_t(4 + payload.size()), kind, payload);
}
