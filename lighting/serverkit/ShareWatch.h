#pragma once

#include "lighting/serverkit/Patience.h"

#include <cstdint>
#include <functional>
#include <string>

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

// Tells a level that somebody has deleted from a share that is away. Then the system may show an empty folder
// under the share's name, but it is another one. A level that is back within seconds was not deleted either:
// another machine has replaced it, or this one remembered a folder that was away.
class DeletionWatch {
public:
    DeletionWatch() = default;                            // of no level
    explicit DeletionWatch(const std::string& levelFile); // while the share is there

    bool isDeleted(); // looks for some seconds until it is sure

private:
    bool isMissing() const;

    std::string m_file, m_folder;             // on the disk
    std::uint64_t m_device = 0, m_number = 0; // of the folder
    bool m_isDeleted = false;
};

} // namespace GI
