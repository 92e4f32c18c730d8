#pragma once

#include "gi/net/Message.h"
#include "gi/net/Reading.h"

#include <algorithm>
#include <vector>

namespace GI {

// Cuts the byte stream of one connection back into its messages.
class N_MessageReader {
public:
    using Messages = std::vector<std::unique_ptr<N_Message>>;

    // Takes no message whose kind and payload together are larger.
    explicit N_MessageReader(std::size_t largest = N_Message::MaxLength)
        : m_largest(std::min(largest, N_Message::MaxLength)) {}

    // Reads once from the socket, without waiting, and adds the messages that this completes. The stream is
    // broken, too, when it announces a length that no message has.
    N_Reading read(int socket, Messages& messages);

private:
    N_Reading take(const char* bytes, std::size_t count, Messages& messages);
    void completeMessage(Messages& messages);

    std::size_t m_largest;

    // The open message: the size it announced, 0 while that is incomplete, and how much of it is there.
    std::size_t m_announced = 0;
    std::size_t m_filled = 0;
    // Grows as bytes arrive, never because a length was announced.
    N_Block m_frame;
    char m_length[4] = {};
};

} // namespace GI
