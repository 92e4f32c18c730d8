#pragma once

#include "lighting/serverkit/Patience.h"

#include <functional>
#include <string>

namespace GI {

// Whether the levels that editors have announced are in the share.
//
// A copy may be missing because its editor has not closed the file yet, or because the share is away. Then
// none of the others can be found either, and the next level waits with them instead of failing.
class LevelArrivals {
public:
    explicit LevelArrivals(Patience::Clock::duration patience = std::chrono::minutes(5))
        : m_limit(patience), m_patience(patience) {}

    // True while the next level's copy may still come. `findsAny` looks for those of all levels that wait.
    bool isAwaited(const std::string& levelFile, Patience::Clock::time_point announced,
                   const std::function<bool()>& findsAny);

    static bool isThere(const std::string& levelFile);

private:
    Patience::Clock::duration m_limit;
    Patience m_patience; // with the share
};

} // namespace GI
