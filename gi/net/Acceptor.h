#pragma once

#include "gi/net/Network.h"

#include <netinet/in.h>

#include <condition_variable>
#include <functional>

namespace GI {

// A listening socket on all local addresses.
class N_Acceptor final : public N_Endpoint {
public:
    // Takes over each accepted peer, on the network thread and with the lock held.
    using Accepted = std::function<void(N_Descriptor socket, const sockaddr_in& peer)>;

    // Port 0 lets the system choose a free one. Listens from the first notice on.
    N_Acceptor(N_Network& network, unsigned port, Accepted accepted);

    unsigned getPort() const { return m_port; }

    // Returns when the port is free again and no peer will be handed over any more.
    void close(std::unique_lock<std::mutex>& lock);

private:
    void attend() override;
    void handle(std::uint32_t events) override;
    void expire() override;

    N_Descriptor m_socket;
    unsigned m_port = 0;
    Accepted m_accepted;

    // Under the lock.
    bool m_closing = false;
    bool m_closed = false;
    std::condition_variable m_closedCondition;
};

} // namespace GI
