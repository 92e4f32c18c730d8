/*
 * Reads names in a form fit for display, ties a sent level's file to the share, and sends the
 * share's location without failing when the receiver is gone.
 */
#include "lighting/exchange/Messages.h"

#include "gi/net/NetException.h"
#include "lighting/serverkit/ShareFiles.h"

#include <algorithm>

namespace GI {

std::string readName(BinStream& stream) {
    constexpr std::size_t longest = 260;
    std::string name;
    stream >> name;
    name.resize(std::min(name.size(), longest));
    // Without the cast, bytes from 0x80 up would be negative where char is signed, and be replaced
    // too.
    for (char& c : name)
        if (static_cast<unsigned char>(c) < ' ') c = '?';
    return name;
}

SentLevel readSentLevel(const N_Message& message, std::string_view share) {
    SentLevel level = contentOf<SentLevel>(message);
    level.file = nameInShare(share, level.file);
    if (level.file.empty()) throw StreamError();
    return level;
}

void sendShareLocation(N_DatagramService& service, unsigned connection, const ShareLocation& location) {
    try {
        service.send(messageOf(location), connection);
    } catch (const N_NetException*) { // the editor is gone
    }
}

} // namespace GI
