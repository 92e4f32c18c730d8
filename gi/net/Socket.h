#pragma once

#include "gi/net/Address.h"

#include <memory>
#include <string>

namespace GI {
class N_Descriptor;
class N_Network;
} // namespace GI

// A connection that a listener has accepted, as plain bytes in both directions. No operation waits.
class N_Socket {
public:
    // The most that one send takes and that one receive returns.
    static constexpr std::size_t PacketLimit = 65536;

    N_Socket(GI::N_Descriptor socket, const sockaddr_in& peer, std::size_t unsentLimit);
    // Disconnects.
    ~N_Socket();

    const N_Address& getAddress() const;
    unsigned getPort() const;

    // False once the peer has closed its side and all that it sent before is received. It can still be
    // answered then, until this disconnects.
    bool isConnected() const;
    // What was sent still leaves.
    void disconnect();

    // The next bytes as one read from the network delivered them; empty when there are none.
    std::string receive();
    // Throws N_NetException_PacketTooBig above the limit. Without a connection the bytes are dropped, and a
    // peer that leaves more waiting than the listener allows is dropped with them.
    void send(const void* bytes, std::size_t length);

    // The state of the connection as text, for someone who looks for a fault.
    std::string getDump() const;

private:
    class Channel;
    std::shared_ptr<GI::N_Network> m_network;
    std::shared_ptr<Channel> m_channel;
};
