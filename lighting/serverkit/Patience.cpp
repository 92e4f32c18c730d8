/*
 * Repeats a step until it succeeds, the limit passes, the server is to stop or the caller's check
 * calls it in vain.
 */
#include "lighting/serverkit/Patience.h"

#include "gi/stream/Console.h"
#include "lighting/serverkit/MainLoop.h"

#include <thread>

namespace GI {

bool insist(const std::string& step, const Insistence& insistence, const std::function<bool()>& take) {
    Patience patience(insistence.limit);
    while (!take()) {
        // Read before bearsFailure(), which sets the strained state, so the message comes once.
        const bool first = !patience.isStrained();
        if (!patience.bearsFailure() || isToStop() || insistence.isInVain()) return false;
        if (first)
            consolePrintf("Couldn't %s: the share is away or full. Trying again; Ctrl+C ends that..\n",
                          step.c_str());
        while (!patience.isDue() && !isToStop()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    if (patience.isStrained()) consolePrintf("..the share works again.\n");
    return true;
}

} // namespace GI
