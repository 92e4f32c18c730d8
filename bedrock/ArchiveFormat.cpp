#include "bedrock/ArchiveFormat.h"

#include <array>
#include <bit>
#include <cstring>

namespace zas {

namespace {

static_assert(std::endian::native == std::endian::little, "headers and tables are read as they lie");

// tables[k][b] is the check sum of byte b followed by k zero bytes, so that eight bytes go in at one step.
constexpr auto crcTables = [] {
    std::array<std::array<std::uint32_t, 256>, 8> tables{};
    for (std::uint32_t byte = 0; byte < 256; ++byte) {
        std::uint32_t crc = byte;
        for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320u : 0u);
        tables[0][byte] = crc;
    }
    for (std::size_t k = 1; k < 8; ++k)
        for (std::size_t byte = 0; byte < 256; ++byte)
            tables[k][byte] = tables[k - 1][byte] >> 8 ^ tables[0][tables[k - 1][byte] & 0xFF];
    return tables;
}();

// What both directions mix into the byte at a position: a term of the position itself, a rotation that also
// comes from the position, and the series that the seed starts.
class Scrambler {
public:
    explicit Scrambler(std::uint32_t seed) : m_state(static_cast<std::int32_t>(seed ? seed : 1)) {}

    std::uint8_t next() {
        // The product and the difference may pass 32 bits for some seeds; both directions wrap alike.
        const auto quotient = static_cast<std::uint32_t>(m_state / (modulus / multiplier));
        m_state = static_cast<std::int32_t>(static_cast<std::uint32_t>(multiplier) *
                                                static_cast<std::uint32_t>(m_state) -
                                            static_cast<std::uint32_t>(modulus) * quotient);
        return static_cast<std::uint8_t>(m_state);
    }
    static std::uint8_t term(std::size_t position) { return static_cast<std::uint8_t>((position + 23) * 41); }
    static int rotation(std::size_t position) { return static_cast<int>(position % 7); }

private:
    static constexpr std::int32_t multiplier = 39373, modulus = 2147483647;

    std::int32_t m_state;
};

} // namespace

std::uint32_t crc32(std::span<const std::uint8_t> data) {
    std::uint32_t crc = 0xFFFFFFFF;
    const std::uint8_t* at = data.data();
    std::size_t left = data.size();
    for (; left >= 8; left -= 8, at += 8) {
        std::uint32_t low, high;
        std::memcpy(&low, at, 4);
        std::memcpy(&high, at + 4, 4);
        low ^= crc;
        crc = crcTables[7][low & 0xFF] ^ crcTables[6][low >> 8 & 0xFF] ^ crcTables[5][low >> 16 & 0xFF] ^
              crcTables[4][low >> 24] ^ crcTables[3][high & 0xFF] ^ crcTables[2][high >> 8 & 0xFF] ^
              crcTables[1][high >> 16 & 0xFF] ^ crcTables[0][high >> 24];
    }
    for (; left; --left, ++at) crc = crc >> 8 ^ crcTables[0][(crc ^ *at) & 0xFF];
    return ~crc;
}

void scramble(std::span<std::uint8_t> data, std::uint32_t seed) {
    Scrambler scrambler(seed);
    for (std::size_t i = 0; i < data.size(); ++i) {
        const auto mixed = static_cast<std::uint8_t>(data[i] - scrambler.next());
        data[i] = std::rotr(static_cast<std::uint8_t>(mixed ^ Scrambler::term(i)), Scrambler::rotation(i));
    }
}

void unscramble(std::span<std::uint8_t> data, std::uint32_t seed) {
    Scrambler scrambler(seed);
    for (std::size_t i = 0; i < data.size(); ++i) {
        const auto mixed =
            static_cast<std::uint8_t>(std::rotl(data[i], Scrambler::rotation(i)) ^ Scrambler::term(i));
        data[i] = static_cast<std::uint8_t>(mixed + scrambler.next());
    }
}

} // namespace zas
