#pragma once

#include "gi/net/Message.h"

#include <vector>

namespace GI {

// Cuts the byte stream of one connection back into its messages.
class N_MessageReader {
public:
    using Messages = std::vector<std::unique_ptr<N_Message>>;

    // Reads once from the socket, without waiting, and adds the messages that this completes. False when
    // nothing will follow: the stream has ended or failed, or it announced a length that no message has.
    bool read(int socket, Messages& messages);

private:
    bool take(const char* bytes, std::size_t count, Messages& messages);
    void completeMessage(Messages& messages);

    // The open message: the size it announced, 0 while that is incomplete, and how much of it is there.
    std::size_t m_announced = 0;
    std::size_t m_filled = 0;
    // Grows as bytes arrive, never because a length was announced.
    N_Block m_frame;
    char m_length[4];
};

} // namespace GI
