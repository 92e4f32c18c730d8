#pragma once

#include "gi/net/Address.h"
#include "gi/net/Message.h"

#include <chrono>
#include <memory>
#include <string>

namespace GI {

// What a program lets each of its peers cost it in memory. A peer beyond that is dropped.
struct N_Limits {
    // The largest message that it may send, kind and payload together.
    std::size_t message = N_Message::MaxLength;
    // What may wait for it to read, when another message is sent to it. A single one may be larger.
    std::size_t unsent = N_Message::MaxLength;
};

// Exchanges messages with other programs over TCP, as a server, a client or both. Programs hold it or derive
// from it and ask it in their own rhythm: nothing but close waits for the network. Between open and close,
// any number of threads may call it.
//
// Connections are known by numbers that are never 0 and never used again within a run of the program.
class N_DatagramService {
public:
    // As open.
    explicit N_DatagramService(unsigned port = 0, const N_Limits& limits = {});
    virtual ~N_DatagramService();
    N_DatagramService(const N_DatagramService&) = delete;
    N_DatagramService& operator=(const N_DatagramService&) = delete;

    // Closes everything, then listens on the port unless it is 0. Throws an N_NetException when it cannot.
    void open(unsigned port, const N_Limits& limits = {});
    // What was sent still leaves. The last service of a program waits for that, two seconds at the most.
    void close();

    // Returns the connection to this host text and port, or a new one that connects in the background: ask
    // isConnected. One that fails, or whose host has no address after the limit, is reported lost.
    unsigned connect(const std::string& host, unsigned port,
                     std::chrono::milliseconds resolveLimit = std::chrono::seconds(10));
    // False once the peer has closed its side. It is still answered until the disconnection is taken.
    bool isConnected(unsigned connection) const;

    // The peer of a connection. Throw N_NetException_NoConnection for an unknown one.
    N_Address getAddress(unsigned connection) const;
    unsigned getPort(unsigned connection) const;

    // Takes the message over unless it throws: N_NetException_NoConnection when the connection is unknown,
    // lost or not made yet, N_NetException_IPNotResolved when it was lost because its host has no address.
    void send(N_Message&& message, unsigned connection);
    // The oldest message that has arrived whole, or none.
    std::unique_ptr<N_Message> receive();

    // The next connection that a peer has made to this service, or 0.
    unsigned acceptConnection();
    // A connection that was lost or whose peer has closed its side, and is gone with this call, or 0. It is
    // reported after its last message has been received; what was sent still leaves.
    unsigned takeDisconnection();
    // Drops the connection and its messages that were not received; what was sent still leaves. Throws
    // N_NetException_NoConnection for an unknown one.
    void closeConnection(unsigned connection);

private:
    class Connection;
    struct State;
    std::unique_ptr<State> m_state;
};

} // namespace GI
