#include "lighting/serverkit/ShareWatch.h"

#include "gi/stream/Console.h"

namespace GI {

bool ShareWatch::isAway(const std::function<bool()>& findsLevel) {
    if (!m_patience.isDue() && !m_patience.isOver()) return true;
    if (findsLevel()) {
        m_patience = Patience(m_limit);
        return false;
    }
    if (!m_patience.isStrained()) consolePrintf("The share is away or full. Waiting for it..\n");
    return m_patience.bearsFailure();
}

} // namespace GI
