#pragma once

#include <cstdint>
#include <cstring>
#include <optional>
#include <span>

namespace dds {

// As it stands at the beginning of a file. The faces follow, each with its levels from the largest down.
struct Header {
    enum Flags : std::uint32_t { HasLevelCount = 0x20000 };
    enum PixelFlags : std::uint32_t {
        HasAlpha = 0x1,
        AlphaOnly = 0x2,
        HasFourCC = 0x4,
        RGB = 0x40,
        Luminance = 0x20000
    };
    enum Caps2 : std::uint32_t { CubeMap = 0x200, AllFaces = 0xFC00 };

    std::uint32_t mark, size, flags, height, width, pitch, depth, levelCount, unused[11];
    std::uint32_t pixelSize, pixelFlags, fourCC, bitsPerPixel, redMask, greenMask, blueMask, alphaMask;
    std::uint32_t caps, caps2, moreUnused[3];

    // Nothing when the file begins in another way. What the fields claim is for the reader to check.
    static std::optional<Header> read(std::span<const std::uint8_t> file) {
        Header header;
        if (file.size() < sizeof header) return {};
        std::memcpy(&header, file.data(), sizeof header);
        if (header.mark != 0x20534444 || header.size != 124) return {};
        return header;
    }
};
static_assert(sizeof(Header) == 128);

} // namespace dds
