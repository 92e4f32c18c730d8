#include "gi/net/Message.h"

#include "gi/net/NetException.h"

#include <bit>
#include <cstring>

namespace GI {

static_assert(std::endian::native == std::endian::little, "messages travel in little-endian order");

N_Message::N_Message(std::uint32_t kind, const void* payload, std::size_t size) {
    if (size > MaxLength - sizeof kind) {
        N_throw<N_NetException>("A message of %zu bytes exceeds the limit of %zu bytes", size,
                                MaxLength - sizeof kind);
    }
    m_frame.resize(HeaderSize + size);
    std::uint32_t length = std::uint32_t(sizeof kind + size);
    std::memcpy(m_frame.data(), &length, sizeof length);
    std::memcpy(m_frame.data() + LengthSize, &kind, sizeof kind);
    if (size) std::memcpy(m_frame.data() + HeaderSize, payload, size);
}

std::uint32_t N_Message::getKind() const {
    std::uint32_t kind;
    std::memcpy(&kind, m_frame.data() + LengthSize, sizeof kind);
    return kind;
}

} // namespace GI
