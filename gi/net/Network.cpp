#include "gi/net/Network.h"

#include "gi/net/NetException.h"

#include <sys/epoll.h>
#include <sys/eventfd.h>

#include <algorithm>
#include <cerrno>
#include <new>
#include <system_error>

namespace GI {

// How long the end of the network waits for peers to take what was sent to them.
static constexpr auto EndLimit = std::chrono::seconds(2);

std::shared_ptr<N_Network> N_Network::get() {
    static std::weak_ptr<N_Network> current;
    std::lock_guard lock(mutex);
    std::shared_ptr<N_Network> network = current.lock();
    if (!network) current = network = std::make_shared<N_Network>();
    return network;
}

N_Network::N_Network()
    : m_epoll(::epoll_create1(EPOLL_CLOEXEC)), m_wake(::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
    // Edge-triggered, so that nobody has to read the counter back.
    epoll_event event = {.events = EPOLLIN | EPOLLET, .data = {.ptr = nullptr}};
    if (!m_epoll || !m_wake || ::epoll_ctl(m_epoll.get(), EPOLL_CTL_ADD, m_wake.get(), &event) < 0) {
        N_throw<N_NetException_Unavailable>();
    }
    try {
        m_thread = std::thread([this] { run(); });
    } catch (const std::system_error&) {
        N_throw<N_NetException_Unavailable>();
    }
}

N_Network::~N_Network() {
    {
        std::lock_guard lock(mutex);
        m_stopping = true;
    }
    ::eventfd_write(m_wake.get(), 1);
    m_thread.join();
}

void N_Network::notice(N_Endpoint& endpoint) {
    if (endpoint.m_noticed) return;
    m_noticed.push_back(endpoint.shared_from_this());
    endpoint.m_noticed = true;
    if (m_asleep.exchange(false)) ::eventfd_write(m_wake.get(), 1);
}

void N_Network::watch(N_Endpoint& endpoint, int descriptor, std::uint32_t events) {
    // The system reports a broken connection even to those who want to hear nothing: once will do.
    if (!events) events = EPOLLET;
    if (descriptor == endpoint.m_watched && events == endpoint.m_events) return;
    int operation = EPOLL_CTL_MOD;
    if (descriptor != endpoint.m_watched) {
        unwatch(endpoint);
        operation = EPOLL_CTL_ADD;
    }
    epoll_event event = {.events = events, .data = {.ptr = &endpoint}};
    if (::epoll_ctl(m_epoll.get(), operation, descriptor, &event) < 0) throw std::bad_alloc();
    endpoint.m_watched = descriptor;
    endpoint.m_events = events;
}

// To close the descriptor is not enough: a program that is just being started may hold a copy of it.
void N_Network::unwatch(N_Endpoint& endpoint) {
    if (endpoint.m_watched >= 0) ::epoll_ctl(m_epoll.get(), EPOLL_CTL_DEL, endpoint.m_watched, nullptr);
    endpoint.m_watched = -1;
}

void N_Network::setDeadline(N_Endpoint& endpoint, Clock::time_point deadline) {
    m_deadlines.erase({endpoint.m_deadline, &endpoint});
    endpoint.m_deadline = deadline;
    if (deadline != Clock::time_point::max()) m_deadlines.emplace(deadline, &endpoint);
}

void N_Network::dismiss(N_Endpoint& endpoint) {
    unwatch(endpoint);
    setDeadline(endpoint, Clock::time_point::max());
    endpoint.m_dismissed = true;
    // It may be at work just now: it goes at the end of the turn.
    auto node = m_endpoints.extract(&endpoint);
    if (node) m_dismissed.push_back(std::move(node.mapped()));
}

template <class Task> void N_Network::attempt(N_Endpoint& endpoint, Task task) {
    if (endpoint.m_dismissed) return;
    try {
        task();
    } catch (const std::bad_alloc&) {
        endpoint.expire();
    }
}

void N_Network::run() {
    for (;;) {
        bool idle = !attendToNoticed();
        if (m_end != Clock::time_point::max()) {
            bool sending = std::any_of(m_endpoints.begin(), m_endpoints.end(),
                                       [](const auto& entry) { return entry.second->isSending(); });
            if (idle && (!sending || Clock::now() >= m_end)) return;
        }
        waitForEvents(idle);
        expireDeadlines();
        m_dismissed.clear();
    }
}

bool N_Network::attendToNoticed() {
    std::vector<std::shared_ptr<N_Endpoint>> noticed;
    {
        std::lock_guard lock(mutex);
        noticed.swap(m_noticed);
        for (const auto& endpoint : noticed) endpoint->m_noticed = false;
        m_asleep = noticed.empty();
        if (m_stopping && m_end == Clock::time_point::max()) m_end = Clock::now() + EndLimit;
    }
    for (const auto& endpoint : noticed) {
        attempt(*endpoint, [&] {
            m_endpoints.try_emplace(endpoint.get(), endpoint);
            endpoint->attend();
        });
    }
    return !noticed.empty();
}

void N_Network::waitForEvents(bool sleep) {
    int timeout = sleep ? -1 : 0;
    Clock::time_point next = m_deadlines.empty() ? m_end : std::min(m_end, m_deadlines.begin()->first);
    if (sleep && next != Clock::time_point::max()) {
        auto wait = std::chrono::ceil<std::chrono::milliseconds>(next - Clock::now());
        timeout = int(std::clamp<long long>(wait.count(), 0, 60'000));
    }
    epoll_event events[256];
    int count = ::epoll_wait(m_epoll.get(), events, std::size(events), timeout);
    m_asleep = false;
    for (int i = 0; i < count; ++i) {
        auto* endpoint = static_cast<N_Endpoint*>(events[i].data.ptr);
        if (endpoint) attempt(*endpoint, [&] { endpoint->handle(events[i].events); });
    }
}

void N_Network::expireDeadlines() {
    if (m_deadlines.empty()) return;
    Clock::time_point now = Clock::now();
    while (!m_deadlines.empty() && m_deadlines.begin()->first <= now) {
        N_Endpoint& endpoint = *m_deadlines.begin()->second;
        setDeadline(endpoint, Clock::time_point::max());
        endpoint.expire();
    }
}

} // namespace GI
