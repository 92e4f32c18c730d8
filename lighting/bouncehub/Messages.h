#pragma once

#include "lighting/serverkit/EditorMessages.h"

namespace GI {

// The kinds of messages between the calculation server and its clients, beside those of the editor. Texts and
// numbers in them are those of BinStream.
enum MessageKind : std::uint32_t {
    CLIENTREPORTING = 0,      // client: its machine's name, its speed in MHz (u32)
    CELL_TASK = 1,            // to a client: the share, the cell file, the number of the dispatch (u32)
    CELL_FINISHED = 1,        // client: the file with the result
    SERVER_CLIENT_REINIT = 6, // to a client: forget the cell
    SERVER_CLIENT_KICK = 7,   // to a client: end
    ALIVE = 9,                // client, while it lights a cell: three zeros (u32)
    IGNORED = 10,
};

} // namespace GI
