#pragma once

#include <cstdint>

// How a texture's pixels lie in memory.
struct P_TextureFormat {
    enum Compression { COMPRESSION_NONE, DXT1, DXT2, DXT3, DXT4, DXT5 };
    enum Bump { BUMP_NONE, V8U8, L6V5U5, X8L8V8U8, Q8W8V8U8, V16U16, W11V11U10 };

    unsigned format = 0; // the device's own number for it
    int bitsPerPixel = 0;
    std::uint32_t alphaMask = 0, redMask = 0, greenMask = 0, blueMask = 0;
    Compression compression = COMPRESSION_NONE;
    Bump bump = BUMP_NONE;

    bool operator==(const P_TextureFormat&) const = default;
};
