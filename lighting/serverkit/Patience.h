#pragma once

#include <chrono>
#include <functional>
#include <string>

namespace GI {

// When to try again what the share refuses, and when to give up. A network drive can be away for a while, or
// full, and it shows files late.
class Patience {
public:
    using Clock = std::chrono::steady_clock;
    static constexpr std::chrono::milliseconds Pause{500};

    explicit Patience(Clock::duration limit) : m_limit(limit) {}

    // Whether it is time for an attempt.
    bool isDue() const { return Clock::now() >= m_next; }
    // An attempt has failed. False when there is no use in another one: the first lies too far back.
    bool bearsFailure() {
        const Clock::time_point now = Clock::now();
        m_next = now + Pause;
        if (!isStrained()) m_end = now + m_limit;
        return now < m_end;
    }
    bool isStrained() const { return m_end != Clock::time_point(); } // since an attempt failed
    bool isOver() const { return isStrained() && Clock::now() >= m_end; }

private:
    Clock::duration m_limit;
    Clock::time_point m_next = {}, m_end = {};
};

// How long a step in the share is tried again, unless there is no use in it.
struct Insistence {
    Insistence(
        std::chrono::milliseconds limit, std::function<bool()> isInVain = [] { return false; })
        : limit(limit), isInVain(std::move(isInVain)) {}

    std::chrono::milliseconds limit;
    std::function<bool()> isInVain;
};

// Takes a step in the share, and tries again while it fails. The console says what is waited for: `step` is
// as "write notes.txt". False when nothing is left to hope for, or somebody ends the server meanwhile.
bool insist(const std::string& step, const Insistence& insistence, const std::function<bool()>& take);

} // namespace GI
