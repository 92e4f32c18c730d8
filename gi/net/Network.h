#pragma once

#include "gi/net/Descriptor.h"

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <mutex>
#include <set>
#include <thread>
#include <unordered_map>
#include <vector>

namespace GI {

class N_Network;

// What the network thread serves: a listening socket or a connection. Its sockets belong to the thread,
// which alone calls the operations below, without the lock.
class N_Endpoint : public std::enable_shared_from_this<N_Endpoint> {
public:
    virtual ~N_Endpoint() = default;

protected:
    friend class N_Network;
    using Clock = std::chrono::steady_clock;

    explicit N_Endpoint(N_Network& network) : m_network(network) {}

    // The owner has changed something and called N_Network::notice.
    virtual void attend() = 0;
    virtual void handle(std::uint32_t events) = 0;
    // The deadline has passed, or memory ran out while one of the others was at work.
    virtual void expire() = 0;
    // There is still something to send, for which the end of the network waits a little.
    virtual bool isSending() const { return false; }

    N_Network& m_network;

private:
    bool m_noticed = false; // under the lock
    bool m_dismissed = false;
    int m_watched = -1;
    std::uint32_t m_events = 0;
    Clock::time_point m_deadline = Clock::time_point::max();
};

// The one thread that moves all bytes of the process. It sleeps while there is nothing to do.
class N_Network {
public:
    using Clock = std::chrono::steady_clock;

    // Guards everything that callers and the network thread share. Held for moments, never while a system
    // call moves data.
    static inline std::mutex mutex;

    // The thread runs as long as somebody holds it. The last holder lets go without the lock, and waits for
    // the thread to end.
    static std::shared_ptr<N_Network> get();

    N_Network();
    ~N_Network();
    N_Network(const N_Network&) = delete;
    N_Network& operator=(const N_Network&) = delete;

    // Has the thread attend to the endpoint, which it serves from the first notice on. The lock is held.
    void notice(N_Endpoint& endpoint);

    // For endpoints, on the network thread.
    void watch(N_Endpoint& endpoint, int descriptor, std::uint32_t events);
    void setDeadline(N_Endpoint& endpoint, Clock::time_point deadline);
    void dismiss(N_Endpoint& endpoint);

private:
    void run();
    void unwatch(N_Endpoint& endpoint);
    bool attendToNoticed();
    void waitForEvents(bool sleep);
    void expireDeadlines();
    template <class Task> void attempt(N_Endpoint& endpoint, Task task);

    N_Descriptor m_epoll;
    N_Descriptor m_wake;
    std::atomic<bool> m_asleep = false;

    // Under the lock.
    std::vector<std::shared_ptr<N_Endpoint>> m_noticed;
    bool m_stopping = false;

    // The thread's own.
    std::unordered_map<N_Endpoint*, std::shared_ptr<N_Endpoint>> m_endpoints;
    std::vector<std::shared_ptr<N_Endpoint>> m_dismissed;
    std::set<std::pair<Clock::time_point, N_Endpoint*>> m_deadlines;
    Clock::time_point m_end = Clock::time_point::max();

    std::thread m_thread;
};

} // namespace GI
