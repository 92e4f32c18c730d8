#pragma once

#include "gi/net/Block.h"

#include <cstdint>

namespace GI {

// One message of the lighting programs: a kind, whose meaning belongs to the programs, and a payload.
class N_Message {
public:
    // The largest kind and payload together that a connection carries.
    static constexpr std::size_t MaxLength = std::size_t(1) << 30;

    // Copies the payload. Throws an N_NetException for one that no connection would carry.
    explicit N_Message(std::uint32_t kind, const void* payload = nullptr, std::size_t size = 0);

    std::uint32_t getKind() const;
    const char* getPayload() const { return m_frame.data() + HeaderSize; }
    std::uint32_t getSize() const { return std::uint32_t(m_frame.size() - HeaderSize); }

    // Where a received message came from.
    std::uint32_t getConnection() const { return m_connection; }

private:
    friend class N_DatagramService;
    friend class N_MessageReader;

    static constexpr std::size_t LengthSize = 4;
    static constexpr std::size_t HeaderSize = 8;

    explicit N_Message(N_Block frame) : m_frame(std::move(frame)) {}

    // The message as it travels: the length of what follows, the kind, the payload.
    N_Block m_frame;
    std::uint32_t m_connection = 0;
};

} // namespace GI
