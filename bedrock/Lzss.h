#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// LZSS with a ring of 4096 bytes that starts filled with spaces, matches of 3 to 18 bytes, and one flag byte
// before each eight items. Every function is free of shared state: threads may use them side by side.
namespace lzss {

// "ZA->", the size before and the size after compression; the stream follows.
struct BlockHeader {
    char tag[4] = {'Z', 'A', '-', '>'};
    std::uint32_t size = 0;
    std::uint32_t payloadSize = 0;
};
static_assert(sizeof(BlockHeader) == 12);

// A whole block, header included. Empty when there is none: for no data, and when a size passes 32 bits.
std::vector<std::uint8_t> compressBlock(std::span<const std::uint8_t> data);

// Decodes a stream into `out`; stops at the end of either. Returns how many bytes were written.
std::size_t decode(std::span<const std::uint8_t> stream, std::span<std::uint8_t> out);

// The original size that a block announces, when its header fits the bytes at hand.
std::optional<std::uint32_t> blockSize(std::span<const std::uint8_t> block);

// Decodes a block; false when it does not fill `out` exactly.
bool decompressBlock(std::span<const std::uint8_t> block, std::span<std::uint8_t> out);

// Decodes a stream that arrives in pieces.
class Decoder {
public:
    Decoder();

    // Consumes input from the front of `in` and fills `out` as far as either allows; returns the bytes
    // written. Takes an item only when `in` holds it whole, so the caller keeps what is left and adds to it.
    std::size_t decode(std::span<const std::uint8_t>& in, std::span<std::uint8_t> out);

    // Whether a match still waits for room in the output.
    bool hasPending() const { return m_length > 0; }

private:
    struct Output {
        std::uint8_t *begin, *next, *end;
        std::size_t written() const { return static_cast<std::size_t>(next - begin); }
    };

    void decodeGroups(std::span<const std::uint8_t>& in, Output& to);
    void beginMatch(const std::uint8_t* item, const Output& to);
    void copyMatch(Output& to);

    std::array<std::uint8_t, 4096> m_ring;    // what was written before the output at hand
    std::size_t m_write;                      // where in the ring that output begins
    std::size_t m_distance = 0, m_length = 0; // of the match that waits for room
    unsigned m_flags = 1;                     // those still to come, below a 1 that marks their end
};

} // namespace lzss
