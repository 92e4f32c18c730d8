#pragma once

#include "platform/direct3d/Format.h"

#include <array>
#include <vector>

// Inside this library: what the formats look like in memory, and how pictures get from one to another.
namespace direct3d {

struct Channel {
    BYTE shift = 0, bits = 0; // 0 bits: the format lacks it
    bool isSigned = false;
};

struct PixelFormat {
    enum class Kind { Channels, Float, Blocks, Depth };

    D3DFORMAT format;
    Kind kind;
    UINT bytes; // of a pixel or a block of 4 x 4
    Channel red, green, blue, alpha;
    bool luminance = false; // red stands for all three colours

    // How OpenGL keeps it; 0 when no texture can have the format. Pictures cross to OpenGL and back in the
    // carrier's layout, the format's own for the common ones.
    unsigned internalFormat = 0;
    D3DFORMAT carrier = D3DFMT_UNKNOWN;

    // Of rows and pictures without gaps.
    UINT rowBytes(UINT width) const {
        return kind == Kind::Blocks ? (width / 4 + (width % 4 != 0)) * bytes : width * bytes;
    }
    UINT rows(UINT height) const { return kind == Kind::Blocks ? height / 4 + (height % 4 != 0) : height; }
};

const PixelFormat* findFormat(D3DFORMAT format); // null for one that holds no picture

using Colour = std::array<float, 4>; // red, green, blue, alpha

struct Image {
    UINT width = 0, height = 0;
    std::vector<Colour> pixels;

    Image(UINT width, UINT height) : width(width), height(height), pixels(std::size_t(width) * height) {}
};

// A picture in memory, rows from the top down.
struct PixelView {
    const PixelFormat* format;
    const BYTE* data;
    std::size_t pitch;
    UINT width, height;
};
struct PixelTarget {
    const PixelFormat* format;
    BYTE* data;
    std::size_t pitch;
    UINT width, height;
};

bool isSameLayout(const PixelFormat& from, const PixelFormat& to); // the bytes can be taken as they are
void copyPixels(const PixelView& from, const PixelTarget& to); // of the same size, between any two formats
Image decodePixels(const PixelView& from);
void encodePixels(const Image& from, const PixelTarget& to);

// Every target pixel is the mean of the area that it covers; where the picture grows, it is interpolated.
Image resize(const Image& from, UINT width, UINT height);
Image resizeNearest(const Image& from, UINT width, UINT height);

} // namespace direct3d
