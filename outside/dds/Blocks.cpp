/*
 * Unpacks one compressed block of four by four pixels into bytes or floats. decodeBlock() chooses
 * the decoders by the format's code; each builds a small palette and then takes the pixels'
 * indices from one number, lowest bits first. The colour decoder fills all four channels, so alpha
 * has to be decoded after it to replace its own channel.
 */
#include "outside/dds/Blocks.h"

#include <cstring>
#include <type_traits>

namespace dds {

namespace {

// Copying allows for an address that is not aligned. The bytes are taken in the machine's order,
// which must be little-endian like the format.
template <class T> T read(const std::uint8_t* from) {
    T number;
    std::memcpy(&number, from, sizeof number);
    return number;
}

// A number of so many bits, whose highest value stands for a full channel.
template <class T> T channel(unsigned value, int bits) {
    // For bytes the high bits are repeated below, so that the highest value gives 255: with 5
    // bits, 31 becomes 248 | 7, and 16 becomes 128 | 4 = 132. The shifts need between 4 and 8
    // bits.
    if constexpr (std::is_same_v<T, float>)
        return float(value) / float((1 << bits) - 1);
    else
        return T(value << (8 - bits) | value >> (2 * bits - 8));
}

// Bytes are calculated as int and so do not overflow; the division cuts off the rest. From 200 to
// 100, step 2 of 7 gives 1200 / 7 = 171.
template <class T> T between(T a, T b, int step, int steps) {
    if constexpr (std::is_same_v<T, float>)
        return a + (b - a) * (float(step) / float(steps));
    else
        return T((a * (steps - step) + b * step) / steps);
}
template <class T> Pixel<T> between(const Pixel<T>& a, const Pixel<T>& b, int step, int steps) {
    Pixel<T> pixel;
    for (std::size_t i = 0; i < pixel.size(); ++i) pixel[i] = between(a[i], b[i], step, steps);
    return pixel;
}

template <class T> Pixel<T> from565(unsigned c) {
    return {channel<T>(c >> 11, 5), channel<T>(c >> 5 & 63, 6), channel<T>(c & 31, 5), channel<T>(255, 8)};
}

// Two colours and, for each pixel, two bits that choose between them and two (or one and transparency) that
// lie between. Only DXT1 knows the second form.
template <class T> void decodeColours(const std::uint8_t* from, bool dxt1, Block<T>& block) {
    const auto first = read<std::uint16_t>(from), second = read<std::uint16_t>(from + 2);
    std::array<Pixel<T>, 4> palette = {from565<T>(first), from565<T>(second)};
    // The packed numbers themselves are compared. In DXT1 two equal ones take the second form.
    if (first > second || !dxt1) {
        palette[2] = between(palette[0], palette[1], 1, 3);
        palette[3] = between(palette[0], palette[1], 2, 3);
    } else {
        palette[2] = between(palette[0], palette[1], 1, 2);
        palette[3] = {};
    }
    auto indices = read<std::uint32_t>(from + 4);
    for (Pixel<T>& pixel : block) {
        pixel = palette[indices & 3];
        indices >>= 2;
    }
}

template <class T> void decodeExplicitAlpha(const std::uint8_t* from, Block<T>& block) {
    auto alphas = read<std::uint64_t>(from);
    for (Pixel<T>& pixel : block) {
        pixel[3] = channel<T>(alphas & 15, 4);
        alphas >>= 4;
    }
}

template <class T> void decodeInterpolatedAlpha(const std::uint8_t* from, Block<T>& block) {
    const int steps = from[0] > from[1] ? 7 : 5;
    std::array<T, 8> palette = {channel<T>(from[0], 8), channel<T>(from[1], 8)};
    // Fills the entries 2 to 7 with seven steps, or 2 to 5 with five, which leaves 6 and 7 for the
    // fixed values.
    for (int i = 1; i < steps; ++i) palette[std::size_t(i) + 1] = between(palette[0], palette[1], i, steps);
    if (steps == 5) palette[6] = 0, palette[7] = channel<T>(255, 8);

    // Shifting out the two end values leaves 48 bits, three for each pixel. Reading eight bytes
    // from the third on would run into the colours.
    auto indices = read<std::uint64_t>(from) >> 16;
    for (Pixel<T>& pixel : block) {
        pixel[3] = palette[indices & 7];
        indices >>= 3;
    }
}

} // namespace

template <class T> void decodeBlock(std::uint32_t fourCC, const std::uint8_t* from, Block<T>& block) {
    if (fourCC == DXT1) return decodeColours(from, true, block);
    decodeColours(from + 8, false, block);
    if (fourCC == DXT2 || fourCC == DXT3)
        decodeExplicitAlpha(from, block);
    else
        decodeInterpolatedAlpha(from, block);
}
// The template's body is known only in this file, so a further pixel type needs a line here to
// link.
template void decodeBlock(std::uint32_t, const std::uint8_t*, Block<std::uint8_t>&);
template void decodeBlock(std::uint32_t, const std::uint8_t*, Block<float>&);

} // namespace dds
