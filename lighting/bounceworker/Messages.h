#pragma once

#include <cstdint>

namespace GI {

// The kinds of message between the lighting server and its calculation clients.
enum MessageKind : std::uint32_t {
    CLIENTREPORTING = 0,      // to the server: the computer's name, its MHz
    CELL_TASK = 1,            // to the client: the shared folder, the cell's file, an id for the result
    CELL_FINISHED = 1,        // to the server: the result's file
    SERVER_CLIENT_REINIT = 6, // to the client: drop the cell
    SERVER_CLIENT_KICK = 7,   // to the client: end
    ALIVE = 9,                // to the server: three zeros
};

} // namespace GI
