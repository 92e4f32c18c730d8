#pragma once

#include "lighting/serverkit/Patience.h"

#include <functional>

namespace GI {

// Tells a share that is away or full from a single level that is missing there.
class ShareWatch {
public:
    explicit ShareWatch(Patience::Clock::duration limit = std::chrono::minutes(5))
        : m_limit(limit), m_patience(limit) {}

    // `findsLevel` looks among all levels that wait for one that can be lit. While it finds none the share is
    // away or full, and that may pass, until the limit has.
    bool isAway(const std::function<bool()>& findsLevel);

private:
    Patience::Clock::duration m_limit;
    Patience m_patience;
};

} // namespace GI
