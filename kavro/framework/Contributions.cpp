/*
 * Looks up the factory kept under a class name and runs it anew on each call; an unknown name
 * gives null, which the caller has to expect.
 */
#include "kavro/framework/Contributions.h"

KV_Contributions& KV_Contributions::instance() {
    static KV_Contributions contributions;
    return contributions;
}

KV_Command* KV_Contributions::makeCommand(const std::string& className, int first, int second) const {
    const auto found = m_commands.find(className);
    return found == m_commands.end() ? nullptr : found->second(first, second);
}

KV_Mode* KV_Contributions::makeMode(const std::string& className) const {
    const auto found = m_modes.find(className);
    return found == m_modes.end() ? nullptr : found->second();
}
