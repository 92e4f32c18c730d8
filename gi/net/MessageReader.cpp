#include "gi/net/MessageReader.h"

#include <sys/uio.h>

#include <algorithm>
#include <cstring>

namespace GI {

static constexpr std::size_t FirstBlock = 64 * 1024;

N_Reading N_MessageReader::read(int socket, Messages& messages) {
    // The rest of a large message goes straight to its place; what follows it, or many small messages at
    // once, to the stack.
    char spare[128 * 1024];
    std::size_t room = m_announced ? m_frame.size() - m_filled : 0;
    iovec places[] = {{room ? m_frame.data() + m_filled : nullptr, room}, {spare, sizeof spare}};
    ssize_t count = ::readv(socket, places, 2);
    if (count <= 0) return readingOf(count);

    std::size_t placed = std::min(std::size_t(count), room);
    m_filled += placed;
    if (m_announced) completeMessage(messages);
    return take(spare, std::size_t(count) - placed, messages);
}

N_Reading N_MessageReader::take(const char* bytes, std::size_t count, Messages& messages) {
    while (count) {
        if (!m_announced) {
            std::size_t part = std::min(count, sizeof m_length - m_filled);
            std::memcpy(m_length + m_filled, bytes, part);
            m_filled += part;
            bytes += part;
            count -= part;
            if (m_filled < sizeof m_length) return N_Reading::Open;

            std::uint32_t length;
            std::memcpy(&length, m_length, sizeof length);
            if (length < N_Message::HeaderSize - N_Message::LengthSize || length > m_largest)
                return N_Reading::Broken;
            m_announced = N_Message::LengthSize + length;
            m_frame.resize(std::min(m_announced, FirstBlock));
            std::memcpy(m_frame.data(), m_length, sizeof m_length);
        }
        std::size_t part = std::min(count, m_frame.size() - m_filled);
        std::memcpy(m_frame.data() + m_filled, bytes, part);
        m_filled += part;
        bytes += part;
        count -= part;
        completeMessage(messages);
    }
    return N_Reading::Open;
}

// Hands the message over when all of it is there, else makes sure that there is room for more.
void N_MessageReader::completeMessage(Messages& messages) {
    if (m_filled == m_announced) {
        messages.emplace_back(new N_Message(std::move(m_frame)));
        m_announced = m_filled = 0;
    } else if (m_filled == m_frame.size()) {
        m_frame.resize(std::min(m_announced, 2 * m_filled));
    }
}

} // namespace GI
