/*
 * Tells a caller whether to keep waiting for a level, with one Patience for whatever levels it is
 * asked about, renewed when a look succeeds.
 */
#include "lighting/serverkit/LevelArrivals.h"

#include "gi/stream/Console.h"
#include "platform/services/Files.h"

namespace GI {

bool LevelArrivals::isThere(const std::string& levelFile) {
    const std::optional<platform::FileInfo> file = platform::fileInfo(levelFile);
    return file && file->size != 0;
}

bool LevelArrivals::isAwaited(const std::string& levelFile, Patience::Clock::time_point announced,
                              const std::function<bool()>& findsAny) {
    const bool isNew = Patience::Clock::now() - announced < std::chrono::seconds(30);
    // An older level gets no look during the pause after a failure; once the limit is over, each
    // call looks.
    if (!isNew && !m_patience.isDue() && !m_patience.isOver()) return true;
    if (isThere(levelFile) || (!isNew && findsAny())) {
        m_patience = Patience(m_limit);
        return false;
    }
    // A new level's absence costs no patience.
    if (isNew) return true;
    if (!m_patience.isStrained()) consolePrintf("No level can be found. Waiting for the share..\n");
    return m_patience.bearsFailure();
}

} // namespace GI
