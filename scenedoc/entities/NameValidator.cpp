/*
 * Judges the names that users give to entities and remembers the reason for the last refusal.
 * isValidEntityName replaces the stored reason on each call, and getLastNameFaultDescription puts
 * a heading before it, so callers must ask before the next name is checked on the shared instance.
 */
#include "scenedoc/entities/NameValidator.h"

#include "platform/services/DiskPath.h"

#include <algorithm>

KV_NameValidator* KV_NameValidator::instance() {
    static KV_NameValidator validator;
    return &validator;
}

bool KV_NameValidator::isValidEntityName(std::string_view name) {
    std::string folded(name);
    std::ranges::transform(folded, folded.begin(), platform::foldCase);
    const auto isAlphanumeric = [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); };
    const auto isLegal = [&](char c) { return isAlphanumeric(c) || c == '+' || c == '-' || c == '_'; };

    const std::string quoted = '"' + std::string(name) + '"';
    // The tests run on the case-folded copy while the message quotes the name as typed; "door_2"
    // passes, but "_door" fails on its first character.
    if (folded.empty() || !isAlphanumeric(folded[0]) || !std::ranges::all_of(folded, isLegal)) {
        const char* fault = " has illegal character(s) in it!";
        if (name.find('\t') != name.npos) fault = " has a tab character which is illegal in a name!";
        if (name.find(' ') != name.npos) fault = " has a space character which is illegal in a name!";
        m_lastFault = "The name " + quoted + fault;
    } else if (folded == "parent" || folded == "this" ||
               folded == "player") { // words of the paths in messages
        m_lastFault = quoted + " is a reserved keyword!";
    } else {
        m_lastFault.clear();
    }
    return m_lastFault.empty();
}

std::string KV_NameValidator::getLastNameFaultDescription() const {
    return m_lastFault.empty() ? "" : "Naming Error! " + m_lastFault;
}
