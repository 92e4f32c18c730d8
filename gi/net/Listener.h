#pragma once

#include "gi/net/Socket.h"

#include <memory>

namespace GI {

// Accepts plain connections on a port, from its construction on.
class N_Listener {
public:
    // Port 0 lets the system choose a free one. A peer for which more than the limit waits is dropped when it
    // is sent still more. Throws an N_NetException when it cannot listen.
    explicit N_Listener(unsigned port, std::size_t unsentLimit = 16 * 1024 * 1024);
    virtual ~N_Listener();
    N_Listener(const N_Listener&) = delete;
    N_Listener& operator=(const N_Listener&) = delete;

    unsigned getPort() const;

    // The next peer that has connected, or none.
    std::unique_ptr<N_Socket> takeAccepted();

private:
    const std::size_t m_unsentLimit;
    struct State;
    std::unique_ptr<State> m_state;
};

} // namespace GI
