#pragma once

#include <chrono>
#include <memory>
#include <string_view>

namespace platform {

// A lock that its owner may take again, as often as it gives it back.
// A named one is shared by all programs of this user on the machine that use the name, and freed when its
// owner dies.
class Mutex {
public:
    Mutex();
    explicit Mutex(std::string_view name);
    ~Mutex();
    Mutex(const Mutex&) = delete;
    Mutex& operator=(const Mutex&) = delete;

    void lock();
    bool try_lock();
    bool try_lock_for(std::chrono::milliseconds limit);
    void unlock();

private:
    struct State;
    std::shared_ptr<State> m_state;
};

} // namespace platform
