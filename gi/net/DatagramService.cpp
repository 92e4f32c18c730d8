/*
 * Keeps numbered TCP connections and one queue of the messages that arrive on them. The network
 * thread reads messages and puts them into the shared State, from which the program's calls take
 * them; both sides hold the network's lock for it. A connection that ends is put on the lost list
 * once its last message has been received, and takeDisconnection then removes it. Connections and
 * the acceptor's callback refer to the State by its address, so close swaps its contents and
 * leaves the object in place.
 */
#include "gi/net/DatagramService.h"

#include "gi/net/Acceptor.h"
#include "gi/net/Channel.h"
#include "gi/net/MessageReader.h"
#include "gi/net/NetException.h"

#include <deque>
#include <set>

namespace GI {

// All of it under the lock.
struct N_DatagramService::State {
    N_Limits limits;
    std::shared_ptr<N_Network> network;
    std::shared_ptr<N_Acceptor> acceptor;
    std::unordered_map<unsigned, std::shared_ptr<Connection>> connections;
    // Also holds messages of connections that have been closed since; receive passes over them.
    std::deque<std::unique_ptr<N_Message>> messages;
    // Numbers rise, so the first is the oldest.
    std::set<unsigned> accepted;
    // May still name connections that closeConnection has removed; takeDisconnection passes over
    // those.
    std::deque<unsigned> lost;

    unsigned add(std::shared_ptr<Connection> connection);
    Connection& find(unsigned connection) const;
    void remove(unsigned connection);
};

class N_DatagramService::Connection final : public N_Channel {
public:
    template <class... Arguments> Connection(State& service, Arguments&&... arguments)
        : N_Channel(*service.network, std::forward<Arguments>(arguments)...), m_service(service),
          m_reader(service.limits.message) {
        // Comes in time because add gives the first notice only after construction.
        setUnsentLimit(service.limits.unsent);
    }

    unsigned getNumber() const { return m_number; }
    void messageTaken(const N_Message& message) {
        // Must match what deliver has added: a frame of 1000 bytes counts as 1128 both times. So
        // receive calls this before it gives the message away.
        removeUnread(message.m_frame.cost());
        --m_waiting;
        if (hasEnded() && !m_waiting) m_service.lost.push_back(m_number);
    }

private:
    N_Reading read(int socket) override {
        // Reads without the lock, so that the program's calls need not wait for it. Only whole
        // batches are handed over under the lock.
        N_Reading reading = m_reader.read(socket, m_messages);
        if (!m_messages.empty()) {
            std::lock_guard lock(N_Network::mutex);
            if (!isReleased()) deliver();
            // deliver has moved the messages out and left empty pointers, which the next read
            // would otherwise deliver again.
            m_messages.clear();
        }
        return reading;
    }
    // Nothing is read after this, so the new reader needs no message limit.
    void forgetUnfinished() override { m_reader = N_MessageReader(); }

    void deliver() {
        for (auto& message : m_messages) {
            message->m_connection = m_number;
            addUnread(message->m_frame.cost());
            ++m_waiting;
            m_service.messages.push_back(std::move(message));
        }
    }

    void onEnded() override {
        // With messages still waiting, messageTaken reports the loss instead. If two wait, the
        // first receive leaves one and the second brings the count to 0 and adds the number.
        if (!m_waiting) m_service.lost.push_back(m_number);
    }

    // Left alone once the connection is released.
    State& m_service;
    const unsigned m_number = nextNumber();
    std::size_t m_waiting = 0;

    N_MessageReader m_reader;
    N_MessageReader::Messages m_messages;

    static unsigned nextNumber() {
        // Shared by all services, so a number from one is not mistaken for a connection of
        // another. The first is 1, which leaves 0 to mean none.
        static std::atomic<unsigned> last = 0;
        return ++last;
    }
};

unsigned N_DatagramService::State::add(std::shared_ptr<Connection> connection) {
    unsigned number = connection->getNumber();
    // Sets the connection going. It comes before the move, which empties the pointer.
    network->notice(*connection);
    connections.emplace(number, std::move(connection));
    return number;
}

N_DatagramService::Connection& N_DatagramService::State::find(unsigned connection) const {
    auto found = connections.find(connection);
    if (found == connections.end()) N_throw<N_NetException_NoConnection>();
    return *found->second;
}

void N_DatagramService::State::remove(unsigned connection) {
    // find throws for an unknown number before anything has changed.
    find(connection).release();
    connections.erase(connection);
    accepted.erase(connection);
}

N_DatagramService::N_DatagramService(unsigned port, const N_Limits& limits)
    : m_state(std::make_unique<State>()) {
    open(port, limits);
}

N_DatagramService::~N_DatagramService() { close(); }

void N_DatagramService::open(unsigned port, const N_Limits& limits) {
    // Fetched before close, so that the network does not end with the old state only to be started
    // again.
    std::shared_ptr<N_Network> network = N_Network::get();
    close();
    std::shared_ptr<N_Acceptor> acceptor;
    if (port) {
        // Made after close, which has freed the port in case the new one is the same. If this
        // throws, the service stays closed.
        acceptor = std::make_shared<N_Acceptor>(
            *network, port, [state = m_state.get()](N_Descriptor socket, const sockaddr_in& peer) {
                state->accepted.insert(
                    state->add(std::make_shared<Connection>(*state, std::move(socket), peer)));
            });
    }
    std::lock_guard lock(N_Network::mutex);
    m_state->limits = limits;
    m_state->network = std::move(network);
    m_state->acceptor = std::move(acceptor);
    // Comes last: from here on peers may arrive, and the callback needs the limits and the network
    // set above.
    if (m_state->acceptor) m_state->network->notice(*m_state->acceptor);
}

void N_DatagramService::close() {
    State old;
    {
        std::unique_lock lock(N_Network::mutex);
        // Gives up the lock while it waits, so peers may still be added. Afterwards none come, and
        // the loop below reaches every connection.
        if (m_state->acceptor) m_state->acceptor->close(lock);
        for (const auto& entry : m_state->connections) entry.second->release();
        std::swap(old, *m_state);
        // Kept for a connect that follows without another open.
        m_state->limits = old.limits;
    }
    // The old state goes without the lock, since the network may end with it.
}

unsigned N_DatagramService::connect(const std::string& host, unsigned port,
                                    std::chrono::milliseconds resolveLimit) {
    if (!port || port > 0xFFFF) N_throw<N_NetException>("%u is no port", port);
    // Declared before the lock, so it is let go only after the unlocking, as in close.
    std::shared_ptr<N_Network> network = N_Network::get();
    std::lock_guard lock(N_Network::mutex);
    if (!m_state->network) m_state->network = network;
    for (const auto& [number, connection] : m_state->connections) {
        if (!connection->hasEnded() && connection->getPort() == port &&
            connection->getAddress().getHost() == host) {
            return number;
        }
    }
    return m_state->add(std::make_shared<Connection>(*m_state, N_Address(host), port, resolveLimit));
}

bool N_DatagramService::isConnected(unsigned connection) const {
    std::lock_guard lock(N_Network::mutex);
    auto found = m_state->connections.find(connection);
    return found != m_state->connections.end() && found->second->isConnected();
}

N_Address N_DatagramService::getAddress(unsigned connection) const {
    std::lock_guard lock(N_Network::mutex);
    return m_state->find(connection).getAddress();
}

unsigned N_DatagramService::getPort(unsigned connection) const {
    std::lock_guard lock(N_Network::mutex);
    return m_state->find(connection).getPort();
}

void N_DatagramService::send(N_Message&& message, unsigned connection) {
    std::lock_guard lock(N_Network::mutex);
    Connection& channel = m_state->find(connection);
    // Asked first, since a connection lost this way is not sendable either and would get the less
    // exact exception.
    if (channel.hasEnded() && !channel.getAddress().isResolved()) N_throw<N_NetException_IPNotResolved>();
    if (!channel.isSendable()) N_throw<N_NetException_NoConnection>();
    // Does not throw when too much waits, but drops the connection. With a limit of 1000, a first
    // frame of 900 bytes is queued at a cost of 1028; if that still waits, the next send finds the
    // limit passed.
    channel.send(std::move(message.m_frame));
}

std::unique_ptr<N_Message> N_DatagramService::receive() {
    std::lock_guard lock(N_Network::mutex);
    while (!m_state->messages.empty()) {
        std::unique_ptr<N_Message> message = std::move(m_state->messages.front());
        m_state->messages.pop_front();
        auto sender = m_state->connections.find(message->getConnection());
        if (sender == m_state->connections.end()) continue;
        // May put the sender on the lost list, if it has ended and this was its last message.
        sender->second->messageTaken(*message);
        return message;
    }
    return nullptr;
}

unsigned N_DatagramService::acceptConnection() {
    std::lock_guard lock(N_Network::mutex);
    if (m_state->accepted.empty()) return 0;
    return m_state->accepted.extract(m_state->accepted.begin()).value();
}

unsigned N_DatagramService::takeDisconnection() {
    std::lock_guard lock(N_Network::mutex);
    while (!m_state->lost.empty()) {
        unsigned connection = m_state->lost.front();
        m_state->lost.pop_front();
        if (!m_state->connections.contains(connection)) continue;
        // Also strikes the number from accepted, so a connection reported lost is not offered as
        // new later.
        m_state->remove(connection);
        return connection;
    }
    return 0;
}

void N_DatagramService::closeConnection(unsigned connection) {
    std::lock_guard lock(N_Network::mutex);
    m_state->remove(connection);
}

} // namespace GI
