#pragma once

#include <cstddef>

namespace GI {

// The base of every failure of the network layer. A failure is thrown with N_throw as a pointer to the one
// instance that its class has in the throwing thread, caught as `N_NetException*` and never deleted.
class N_NetException {
public:
    explicit N_NetException(const char* format, ...) __attribute__((format(printf, 2, 3)));
    virtual ~N_NetException() = default;

    // Overwritten by the next failure of the same class.
    const char* getErrorMessage() const { return m_text; }

private:
    char m_text[256];
};

template <class Error, class... Arguments> [[noreturn]] void N_throw(const Arguments&... arguments) {
    thread_local Error instance(arguments...);
    instance = Error(arguments...);
    throw &instance;
}

// The connection is unknown, lost or not made yet.
class N_NetException_NoConnection : public N_NetException {
public:
    N_NetException_NoConnection() : N_NetException("No connection.") {}
};

class N_NetException_IPNotResolved : public N_NetException {
public:
    N_NetException_IPNotResolved() : N_NetException("IP address is not resolved yet") {}
};

class N_NetException_LocalAddressAlreadyInUse : public N_NetException {
public:
    explicit N_NetException_LocalAddressAlreadyInUse(unsigned port)
        : N_NetException("Local address is already bound to other socket: port %u", port) {}
};

class N_NetException_PacketTooBig : public N_NetException {
public:
    N_NetException_PacketTooBig(std::size_t size, std::size_t limit)
        : N_NetException(
              "Packet %zu bytes exceeds %zu byte limit when not using distributed packet mechanism", size,
              limit) {}
};

// The system has no room for the network thread or what it needs.
class N_NetException_Unavailable : public N_NetException {
public:
    N_NetException_Unavailable() : N_NetException("WINSOCK: Network subsystem is unavailable") {}
};

class N_NetException_NoTCP : public N_NetException {
public:
    N_NetException_NoTCP() : N_NetException("TCP protocol not found") {}
};

} // namespace GI
