#pragma once

#include "lighting/serverkit/Patience.h"

#include <functional>

namespace GI {

// Tells a share that is away from a single level that is missing there.
class ShareWatch {
public:
    explicit ShareWatch(Patience::Clock::duration limit = std::chrono::minutes(5))
        : m_limit(limit), m_patience(limit) {}

    // `findsLevel` looks for the copies of all levels that wait. While it finds none the share is away, and
    // it may come back, until the limit has passed.
    bool isAway(const std::function<bool()>& findsLevel);

private:
    Patience::Clock::duration m_limit;
    Patience m_patience;
};

} // namespace GI
