#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace dds {

// The codes of compressed pixels. In DXT2 and DXT4 the colours are multiplied by alpha; they are kept so.
enum FourCC : std::uint32_t {
    DXT1 = 0x31545844,
    DXT2 = 0x32545844,
    DXT3 = 0x33545844,
    DXT4 = 0x34545844,
    DXT5 = 0x35545844,
};

// Red, green, blue and alpha: bytes, or floats up to 1. What lies between two colours is cut to a whole byte,
// in floats it is exact.
template <class T> using Pixel = std::array<T, 4>;
template <class T> using Block = std::array<Pixel<T>, 16>; // four rows of four

constexpr std::size_t blockSize(std::uint32_t fourCC) { return fourCC == DXT1 ? 8 : 16; }
template <class T> void decodeBlock(std::uint32_t fourCC, const std::uint8_t* from, Block<T>& block);

} // namespace dds
