/*
 * Handles the server's side of an editor's messages and watches over the level files they
 * announce. readSentLevel unpacks an announcement, and sendShareLocation tells an editor where to
 * leave its copy. As the announcement may come before the file is complete, hasArrived, canBeLit
 * and isAwaited look at the disk anew on each call.
 */
#include "lighting/serverkit/EditorMessages.h"

#include "gi/net/NetException.h"
#include "gi/stream/MemBinStream.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <algorithm>

namespace GI {

static constexpr std::size_t LongestShownName = 260;

SentLevel readSentLevel(const N_Message& message, std::string_view share) {
    InMemBinStream payload(message.getPayload(), message.getSize(), true);
    SentLevel level;
    payload >> level.file;
    // The name from the message is replaced by one in the share before it is used; an empty result
    // ends the reading.
    level.file = nameInShare(share, level.file);
    if (level.file.empty()) throw StreamError();
    level.submitter = readName(payload);
    level.documentPath = platform::shownName(readName(payload));
    return level;
}

std::string readName(BinStream& payload) {
    std::string name;
    payload >> name;
    name.resize(std::min(name.size(), LongestShownName));
    // The cast matters where char is signed: bytes from 0x80 up would be negative and turn into
    // question marks.
    for (char& c : name)
        if (static_cast<unsigned char>(c) < ' ') c = '?';
    return name;
}

void sendShareLocation(N_DatagramService& service, unsigned connection, std::string_view share,
                       unsigned httpPort) {
    OutMemBinStream payload;
    payload << share << httpPort;
    try {
        service.send(N_Message(SHARE_LOCATION, payload.getData(), payload.getSize()), connection);
    } catch (const N_NetException*) { // the editor is gone
    }
}

bool hasArrived(const std::string& levelFile) {
    const std::optional<platform::FileInfo> file = platform::fileInfo(levelFile);
    return file && file->size != 0;
}

bool canBeLit(const std::string& levelFile) {
    const std::optional<platform::FileInfo> file = platform::fileInfo(levelFile);
    // Halving the free space, not doubling the size, cannot overflow. A level of 100 MB needs 200
    // MB free; when the free space is unknown, the largest number stands in and the level passes.
    if (!file || file->size == 0) return false;
    const std::string folder = levelFile.substr(0, levelFile.find_last_of("/\\"));
    // Neither a level's scene nor the lit level is much larger than the level.
    return platform::freeDiskSpace(folder).value_or(~std::uint64_t(0)) / 2 >= file->size;
}

bool isAwaited(const std::string& levelFile, std::chrono::steady_clock::time_point announced) {
    return std::chrono::steady_clock::now() - announced < std::chrono::seconds(30) && !hasArrived(levelFile);
}

} // namespace GI
