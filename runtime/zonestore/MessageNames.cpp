/*
 * Cuts the kinds of objects out of message names in place, at most one of each kind per message.
 */
#include "runtime/zonestore/MessageNames.h"

#include <string_view>

// The cast matters where char is signed: accented letters would be negative there and fail the
// comparison.
static bool belongsToName(char c) {
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_' ||
           static_cast<unsigned char>(c) >= 0xC0; // letters with accents
}

// The first one that ends a name: "BIG.DOOR" has none.
static void removeKind(R_String& message, std::string_view kind) {
    // "BIG.DOOR.DO" passes its first ".DO", which an O follows, and loses the last one. Text
    // behind a kind stays: "HALL.DO.OPEN" becomes "HALL.OPEN".
    for (std::size_t at = message.find(kind); at != R_String::npos; at = message.find(kind, at + 1)) {
        const std::size_t end = at + kind.size();
        if (end < message.size() && belongsToName(message[end])) continue;
        message.erase(at, kind.size());
        return;
    }
}

void removeObjectKinds(X_LevelDBMessageNames& messages) {
    for (R_String& message : messages) {
        removeKind(message, ".TRIGGER");
        removeKind(message, ".DO");
    }
}
