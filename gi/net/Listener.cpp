#include "gi/net/Listener.h"

#include "gi/net/Acceptor.h"

#include <deque>

namespace GI {

struct N_Listener::State {
    explicit State(unsigned port)
        : acceptor(std::make_shared<N_Acceptor>(*network, port,
                                                [this](N_Descriptor socket, const sockaddr_in& peer) {
                                                    accepted.emplace_back(std::move(socket), peer);
                                                })) {}

    std::shared_ptr<N_Network> network = N_Network::get();
    std::deque<std::pair<N_Descriptor, sockaddr_in>> accepted; // under the lock
    std::shared_ptr<N_Acceptor> acceptor;
};

N_Listener::N_Listener(unsigned port, std::size_t unsentLimit)
    : m_unsentLimit(unsentLimit), m_state(std::make_unique<State>(port)) {
    std::lock_guard lock(N_Network::mutex);
    m_state->network->notice(*m_state->acceptor);
}

N_Listener::~N_Listener() {
    std::unique_lock lock(N_Network::mutex);
    m_state->acceptor->close(lock);
}

unsigned N_Listener::getPort() const { return m_state->acceptor->getPort(); }

std::unique_ptr<N_Socket> N_Listener::takeAccepted() {
    std::unique_lock lock(N_Network::mutex);
    if (m_state->accepted.empty()) return nullptr;
    auto [socket, peer] = std::move(m_state->accepted.front());
    m_state->accepted.pop_front();
    lock.unlock();
    return std::make_unique<N_Socket>(std::move(socket), peer, m_unsentLimit);
}

} // namespace GI
