#pragma once

#include "gi/net/DatagramService.h"
#include "gi/stream/MemBinStream.h"
#include "platform/services/DiskPath.h"

#include <cstdint>
#include <string>
#include <string_view>

// What lighting servers, their clients and editors say to each other.
namespace GI {

enum MessageKind : std::uint32_t {
    CLIENTREPORTING = 0,
    CELL_TASK = 1,     // to a client
    CELL_FINISHED = 1, // from a client
    SHARE_LOCATION_QUERY = 2,
    SHARE_LOCATION = 3,
    SERVER_CLIENT_REINIT = 6, // to a client: forget the cell
    SERVER_CLIENT_KICK = 7,   // to a client: end
    NEW_TASK_REQUEST = 8,
    ALIVE = 9,
    IGNORED = 10,
};

// --- What they hold. Programs of other versions send them, too: a new field goes to the end, and may be
// missing.

// A name for people, on the console and the status page. The end of a very long one is left out.
std::string readName(BinStream& stream);

// A server's answer to an editor that wants to hand over a level.
struct ShareLocation {
    static constexpr MessageKind Kind = SHARE_LOCATION;
    std::string share;
    unsigned httpPort = 0; // of the server's pages; not every server says it

    void write(BinStream& stream) const { stream << share << httpPort; }
    void read(BinStream& stream) {
        stream >> share;
        if (stream.holds(1, sizeof httpPort)) stream >> httpPort;
    }
};

// An editor has left a copy of a level in the share.
struct SentLevel {
    static constexpr MessageKind Kind = NEW_TASK_REQUEST;
    std::string file;         // the copy
    std::string submitter;    // the editor's machine
    std::string documentPath; // the level itself

    void write(BinStream& stream) const { stream << file << submitter << documentPath; }
    void read(BinStream& stream) {
        stream >> file;
        submitter = readName(stream);
        documentPath = platform::shownName(readName(stream));
    }
};

// A client begins, or is back.
struct ClientReport {
    static constexpr MessageKind Kind = CLIENTREPORTING;
    std::string name;        // of its machine
    std::uint32_t speed = 0; // MHz

    void write(BinStream& stream) const { stream << name << speed; }
    void read(BinStream& stream) {
        name = readName(stream);
        stream >> speed;
    }
};

// A client is to light a cell.
struct CellTask {
    static constexpr MessageKind Kind = CELL_TASK;
    std::string share, file;    // as the server calls them
    std::uint32_t dispatch = 0; // with which the name of the answer begins

    void write(BinStream& stream) const { stream << share << file << dispatch; }
    void read(BinStream& stream) { stream >> share >> file >> dispatch; }
};

// A client has lit its cell.
struct CellResult {
    static constexpr MessageKind Kind = CELL_FINISHED;
    std::string file;

    void write(BinStream& stream) const { stream << file; }
    void read(BinStream& stream) { stream >> file; }
};

// A client is still at work. Nobody asks for the zeros.
struct SignOfLife {
    static constexpr MessageKind Kind = ALIVE;

    void write(BinStream& stream) const { stream << 0u << 0u << 0u; }
};

template <class Content> N_Message messageOf(const Content& content) {
    OutMemBinStream payload;
    payload << content;
    return N_Message(Content::Kind, payload.getData(), payload.getSize());
}
// Throws a StreamError when not all of it is there.
template <class Content> Content contentOf(const N_Message& message) {
    InMemBinStream payload(message.getPayload(), message.getSize(), true);
    Content content;
    payload >> content;
    return content;
}

// For a server's peers. Messages are a few names, and nobody has more than some of them waiting.
constexpr N_Limits ServerLimits = {.message = 1 << 16, .unsent = 1 << 20};

// The level's file lies in this server's share, whatever folder the message names. Throws a StreamError when
// it names no level.
SentLevel readSentLevel(const N_Message& message, std::string_view share);

void sendShareLocation(N_DatagramService& service, unsigned connection, const ShareLocation& location);

} // namespace GI
