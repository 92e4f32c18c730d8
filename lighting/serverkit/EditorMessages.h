#pragma once

#include "gi/net/DatagramService.h"
#include "gi/stream/BinStream.h"

#include <chrono>
#include <cstdint>
#include <string>
#include <string_view>

// How an editor hands a level to a lighting server: it asks for the share, leaves a copy of the level there
// and announces it.
namespace GI {

// The kinds of messages. Texts in them are those of BinStream.
enum EditorMessageKind : std::uint32_t {
    SHARE_LOCATION_QUERY = 2, // editor
    SHARE_LOCATION = 3,       // server: the share, and the port of its pages, which not every server adds
    NEW_TASK_REQUEST = 8, // editor: the level's copy in the share, the machine's name, the level's own path
};

// For a server's peers. Messages are a few names, and nobody has more than some of them waiting.
constexpr N_Limits ServerLimits = {.message = 1 << 16, .unsent = 1 << 20};

struct SentLevel {
    std::string file; // in the share, whatever folder the message names
    std::string submitter, documentPath;
};

// Throws a StreamError when the message names no level.
SentLevel readSentLevel(const N_Message& message, std::string_view share);
// A name for people, on the console and the status page. The end of a very long one is left out.
std::string readName(BinStream& payload);

void sendShareLocation(N_DatagramService& service, unsigned connection, std::string_view share,
                       unsigned httpPort);

// Whether a level can be read in the share. An empty file only keeps its name.
bool hasArrived(const std::string& levelFile);
// Whether it is there, with room beside it for what a server makes of it.
bool canBeLit(const std::string& levelFile);
// Editors announce a level before they have closed its file. True while it may still come.
bool isAwaited(const std::string& levelFile, std::chrono::steady_clock::time_point announced);

} // namespace GI
