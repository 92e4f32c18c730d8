/*
 * Converts pictures between the pixel layouts listed in one constant table, and scales them.
 * findFormat hands out pointers into that table, and views and targets carry such a pointer as
 * their format. copyPixels picks the cheapest way: plain byte copies for equal layouts, groups of
 * four rows spread over threads where compressed blocks are involved, and otherwise one row at a
 * time through floats. decodePixels and encodePixels go through a whole Image of floats instead,
 * which is what the resizing functions take and return, so a caller scales between the two.
 */
#include "platform/direct3d/Pixels.h"

#include "outside/dds/Blocks.h"

#include <epoxy/gl.h>
#include <stb/stb_dxt.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <future>
#include <thread>

namespace direct3d {

namespace {

using Kind = PixelFormat::Kind;

constexpr Channel none{};

constexpr Channel signedBits(BYTE shift, BYTE bits) { return {shift, bits, true}; }

constexpr PixelFormat colour(D3DFORMAT format, UINT bytes, Channel red, Channel green, Channel blue,
                             Channel alpha = none, unsigned internalFormat = 0,
                             D3DFORMAT carrier = D3DFMT_UNKNOWN) {
    return {format, Kind::Channels, bytes, red, green, blue, alpha, false, internalFormat, carrier};
}

// The single brightness sits in red, and luminance tells decodeRow to spread it over all three
// colours and encodeRow to mix them back into it. OpenGL gets such pictures expanded to four bytes
// a pixel.
constexpr PixelFormat grey(D3DFORMAT format, UINT bytes, Channel luminance, Channel alpha = none) {
    return {format, Kind::Channels, bytes, luminance, none, none, alpha, true, GL_RGBA8, D3DFMT_A8R8G8B8};
}

// Here bytes counts a block of 4 x 4 pixels, so offsets have to be worked out with rowBytes and
// rows, not from the width and height directly.
constexpr PixelFormat blocks(D3DFORMAT format, UINT bytes, unsigned internalFormat) {
    return {format, Kind::Blocks, bytes, none, none, none, none, false, internalFormat, format};
}

constexpr PixelFormat depth(D3DFORMAT format, UINT bytes) {
    return {format, Kind::Depth, bytes, none, none, none, none, false, GL_DEPTH24_STENCIL8, format};
}

// Bump formats call their channels V and U: U is red, V green. What they lack reads as 1. OpenGL keeps them
// in half floats, which hold eight signed bits exactly and can be read back everywhere.
constexpr PixelFormat formats[] = {
    colour(D3DFMT_A8R8G8B8, 4, {16, 8}, {8, 8}, {0, 8}, {24, 8}, GL_RGBA8, D3DFMT_A8R8G8B8),
    colour(D3DFMT_X8R8G8B8, 4, {16, 8}, {8, 8}, {0, 8}, none, GL_RGB8, D3DFMT_X8R8G8B8),
    colour(D3DFMT_R8G8B8, 3, {16, 8}, {8, 8}, {0, 8}),
    colour(D3DFMT_R5G6B5, 2, {11, 5}, {5, 6}, {0, 5}, none, GL_RGB8, D3DFMT_X8R8G8B8),
    colour(D3DFMT_X1R5G5B5, 2, {10, 5}, {5, 5}, {0, 5}, none, GL_RGB8, D3DFMT_X8R8G8B8),
    colour(D3DFMT_A1R5G5B5, 2, {10, 5}, {5, 5}, {0, 5}, {15, 1}, GL_RGBA8, D3DFMT_A8R8G8B8),
    colour(D3DFMT_A4R4G4B4, 2, {8, 4}, {4, 4}, {0, 4}, {12, 4}, GL_RGBA8, D3DFMT_A8R8G8B8),
    colour(D3DFMT_X4R4G4B4, 2, {8, 4}, {4, 4}, {0, 4}, none, GL_RGB8, D3DFMT_X8R8G8B8),
    colour(D3DFMT_R3G3B2, 1, {5, 3}, {2, 3}, {0, 2}),
    colour(D3DFMT_A8R3G3B2, 2, {5, 3}, {2, 3}, {0, 2}, {8, 8}),
    colour(D3DFMT_A8, 1, none, none, none, {0, 8}, GL_RGBA8, D3DFMT_A8R8G8B8),
    colour(D3DFMT_A2B10G10R10, 4, {0, 10}, {10, 10}, {20, 10}, {30, 2}),
    colour(D3DFMT_G16R16, 4, {0, 16}, {16, 16}, none),
    grey(D3DFMT_L8, 1, {0, 8}),
    grey(D3DFMT_A8L8, 2, {0, 8}, {8, 8}),
    grey(D3DFMT_A4L4, 1, {0, 4}, {4, 4}),
    colour(D3DFMT_V8U8, 2, signedBits(0, 8), signedBits(8, 8), none, none, GL_RGBA16F, D3DFMT_A32B32G32R32F),
    colour(D3DFMT_L6V5U5, 2, signedBits(0, 5), signedBits(5, 5), {10, 6}, none, GL_RGBA16F,
           D3DFMT_A32B32G32R32F),
    colour(D3DFMT_X8L8V8U8, 4, signedBits(0, 8), signedBits(8, 8), {16, 8}, none, GL_RGBA16F,
           D3DFMT_A32B32G32R32F),
    colour(D3DFMT_Q8W8V8U8, 4, signedBits(0, 8), signedBits(8, 8), signedBits(16, 8), signedBits(24, 8),
           GL_RGBA16F, D3DFMT_A32B32G32R32F),
    colour(D3DFMT_V16U16, 4, signedBits(0, 16), signedBits(16, 16), none),
    colour(D3DFMT_W11V11U10, 4, signedBits(0, 10), signedBits(10, 11), signedBits(21, 11)),
    colour(D3DFMT_A2W10V10U10, 4, signedBits(0, 10), signedBits(10, 10), signedBits(20, 10), {30, 2}),
    {D3DFMT_A32B32G32R32F, Kind::Float, 16, none, none, none, none, false, GL_RGBA32F, D3DFMT_A32B32G32R32F},
    blocks(D3DFMT_DXT1, 8, GL_COMPRESSED_RGBA_S3TC_DXT1_EXT),
    blocks(D3DFMT_DXT2, 16, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT),
    blocks(D3DFMT_DXT3, 16, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT),
    blocks(D3DFMT_DXT4, 16, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT),
    blocks(D3DFMT_DXT5, 16, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT),
    depth(D3DFMT_D16_LOCKABLE, 2),
    depth(D3DFMT_D32, 4),
    depth(D3DFMT_D15S1, 2),
    depth(D3DFMT_D24S8, 4),
    depth(D3DFMT_D24X8, 4),
    depth(D3DFMT_D24X4S4, 4),
    depth(D3DFMT_D16, 2),
};

// Every quotient i / 255, worked out at compile time, so that the common formats need a lookup for
// a channel and no division.
constexpr auto brightness = [] {
    std::array<float, 256> result{};
    for (int i = 0; i < 256; ++i) result[i] = static_cast<float>(i) / 255;
    return result;
}();

// The channel must have at least one bit, or the division is by zero; callers test bits first.
// Unsigned values are divided by the largest one: 31 in five bits gives 1.
float decode(DWORD pixel, Channel channel) {
    DWORD mask = (1u << channel.bits) - 1;
    DWORD value = pixel >> channel.shift & mask;
    if (!channel.isSigned) return static_cast<float>(value) / static_cast<float>(mask);
    int half = 1 << (channel.bits - 1);
    // Undoes two's complement: in eight bits half is 128, so 0xFF becomes 255 - 256 = -1.
    int number = static_cast<int>(value) - (value & half ? 2 * half : 0);
    // The lowest number has no positive counterpart: -128 / 127 lies just below -1 and is raised
    // to it, so that -128 and -127 both read as -1.
    return std::max(-1.0f, static_cast<float>(number) / static_cast<float>(half - 1));
}

// The inverse of decode, with the result already shifted into place, so that channels can be
// joined with |. Values out of range are clamped, not wrapped: 1.5 in eight bits gives 255.
DWORD encode(float value, Channel channel) {
    DWORD mask = (1u << channel.bits) - 1;
    // Clamping lets a NaN through, and turning one into an integer is undefined, so it has to go
    // first.
    if (!(value == value)) value = 0; // not a number
    if (!channel.isSigned) {
        return static_cast<DWORD>(std::clamp(value, 0.0f, 1.0f) * static_cast<float>(mask) + 0.5f)
               << channel.shift;
    }
    // mask >> 1 is the largest positive number, 127 for eight bits, so -1 becomes -127 and the
    // pattern for -128 is not produced.
    float scaled = std::clamp(value, -1.0f, 1.0f) * static_cast<float>(mask >> 1);
    // floor rounds negative numbers to the nearest as well, where a bare cast would cut towards
    // zero: -0.3 scales to -38.1, then -37.6, and floor gives -38. The mask drops the sign bits
    // above the channel, leaving 0xDA.
    return (static_cast<DWORD>(static_cast<int>(std::floor(scaled + 0.5f))) & mask) << channel.shift;
}

BYTE toByte(float value) { return static_cast<BYTE>(encode(value, {0, 8})); }

// A byte for each channel: nearly all pictures.
bool isPlain(const PixelFormat& format) {
    return format.format == D3DFMT_A8R8G8B8 || format.format == D3DFMT_X8R8G8B8;
}

// Turns a row of pixels into floats. Blocks must not come here, since one of them spans four rows;
// decodePixels sends them elsewhere.
void decodeRow(const PixelFormat& format, const BYTE* from, Colour* to, UINT width) {
    // This format holds four floats in the order of Colour, so the row is copied whole, values
    // beyond 0 to 1 included.
    if (format.kind == Kind::Float) {
        std::memcpy(to, from, std::size_t(width) * sizeof(Colour));
        return;
    }
    if (isPlain(format)) {
        // Joined to the fourth byte with |, 255 makes the pixel opaque whatever that byte holds,
        // and 0 leaves the alpha as it is. This spares a branch for each pixel.
        const BYTE opaque = format.alpha.bits ? 0 : 255;
        for (UINT x = 0; x < width; ++x, from += 4)
            to[x] = {brightness[from[2]], brightness[from[1]], brightness[from[0]],
                     brightness[from[3] | opaque]};
        return;
    }
    bool isBump = format.red.isSigned;
    // A format with alpha alone is black, one that lacks a colour channel has it full.
    float missing = format.red.bits ? 1.0f : 0.0f;
    for (UINT x = 0; x < width; ++x, from += format.bytes, ++to) {
        DWORD pixel = 0;
        // The formats that get here have at most four bytes. Shorter ones fill the low bytes and
        // the rest stays 0, so the shifts in the table hold for all of them.
        std::memcpy(&pixel, from, format.bytes);
        float red = format.red.bits ? decode(pixel, format.red) : missing;
        // Alpha starts as 1 and is replaced below if the format has one, so L8 comes out opaque
        // and A8L8 does not have to.
        if (format.luminance) {
            *to = {red, red, red, 1};
        } else {
            *to = {red, format.green.bits ? decode(pixel, format.green) : missing,
                   format.blue.bits ? decode(pixel, format.blue) : missing, 1};
        }
        if (format.alpha.bits) (*to)[3] = decode(pixel, format.alpha);
        if (isBump && !format.alpha.bits) (*to)[3] = 1;
    }
}

// The counterpart of decodeRow. Channels that the format lacks are dropped, and bits that belong
// to no channel are written as 0.
void encodeRow(const PixelFormat& format, const Colour* from, BYTE* to, UINT width) {
    if (format.kind == Kind::Float) {
        std::memcpy(to, from, std::size_t(width) * sizeof(Colour));
        return;
    }
    if (isPlain(format)) {
        const bool hasAlpha = format.alpha.bits;
        for (UINT x = 0; x < width; ++x, to += 4, ++from) {
            const auto& [red, green, blue, alpha] = *from;
            // In memory the lowest byte of the pixel comes first, which is blue.
            to[0] = toByte(blue), to[1] = toByte(green), to[2] = toByte(red);
            to[3] = hasAlpha ? toByte(alpha) : 0;
        }
        return;
    }
    for (UINT x = 0; x < width; ++x, to += format.bytes, ++from) {
        const auto& [red, green, blue, alpha] = *from;
        DWORD pixel = 0;
        if (format.luminance) {
            // The weights add up to 1, so white stays at full brightness and a grey that was
            // spread over three colours returns to its old value.
            pixel |= encode(0.2125f * red + 0.7154f * green + 0.0721f * blue, format.red);
        } else {
            if (format.red.bits) pixel |= encode(red, format.red);
            if (format.green.bits) pixel |= encode(green, format.green);
            if (format.blue.bits) pixel |= encode(blue, format.blue);
        }
        if (format.alpha.bits) pixel |= encode(alpha, format.alpha);
        // Copies just the bytes of this pixel; a whole DWORD would run into the next pixel, and
        // past the end of the row at the last one.
        std::memcpy(to, &pixel, format.bytes);
    }
}

using ByteBlock = std::array<BYTE, 64>; // red, green, blue, alpha

// Compresses 16 pixels into 8 bytes for DXT1 and 16 for the others, where the alpha half comes
// before the colour half.
void encodeBlock(D3DFORMAT format, const ByteBlock& pixels, BYTE* to) {
    bool explicitAlpha = format == D3DFMT_DXT2 || format == D3DFMT_DXT3;
    bool interpolatedAlpha = format == D3DFMT_DXT4 || format == D3DFMT_DXT5;
    if (explicitAlpha) {
        for (int i = 0; i < 8; ++i) {
            // Rounds eight bits to four: 255 gives 15, and 128 gives 2047 / 255 = 8. The earlier
            // pixel of a pair goes into the low half of the byte.
            auto nibble = [&](int pixel) { return (pixels[4 * pixel + 3] * 15 + 127) / 255; };
            to[i] = static_cast<BYTE>(nibble(2 * i) | nibble(2 * i + 1) << 4);
        }
        // The alpha is written, so the compressor is told of none and puts the 8 bytes of colour
        // behind it.
        to += 8;
    }
    stb_compress_dxt_block(to, pixels.data(), interpolatedAlpha, STB_DXT_HIGHQUAL);
}

// Asks for the bytes of each pixel. Those beyond the edge repeat it.
template <class Read> void encodeBlocks(const PixelTarget& to, Read read) {
    // Sizes need not be multiples of four. With a width of 6 the second block reads columns 4, 5,
    // 5, 5, so no foreign colour is drawn into the compression. The pitch is that of a row of
    // blocks.
    for (UINT y = 0; y < to.height; y += 4) {
        for (UINT x = 0; x < to.width; x += 4) {
            ByteBlock block;
            for (UINT i = 0; i < 16; ++i)
                read(std::min(x + i % 4, to.width - 1), std::min(y + i / 4, to.height - 1), &block[4 * i]);
            encodeBlock(to.format->format, block, to.data + y / 4 * to.pitch + x / 4 * to.format->bytes);
        }
    }
}

} // namespace

// The pointer leads into the constant table and stays valid for the whole run. A format has one
// entry, so equal pointers mean equal formats, which isSameLayout relies on.
const PixelFormat* findFormat(D3DFORMAT format) {
    const auto* found = std::find_if(std::begin(formats), std::end(formats),
                                     [&](const PixelFormat& entry) { return entry.format == format; });
    return found == std::end(formats) ? nullptr : found;
}

Image decodePixels(const PixelView& from) {
    Image image(from.width, from.height);
    if (from.format->kind != Kind::Blocks) {
        for (UINT y = 0; y < from.height; ++y) {
            decodeRow(*from.format, from.data + y * from.pitch, &image.pixels[std::size_t(y) * from.width],
                      from.width);
        }
        return image;
    }
    dds::Block<float> block;
    for (UINT y = 0; y < from.height; y += 4) {
        for (UINT x = 0; x < from.width; x += 4) {
            dds::decodeBlock(from.format->format, from.data + y / 4 * from.pitch + x / 4 * from.format->bytes,
                             block);
            // A block always decodes to 16 pixels, but at the right and lower edges just those
            // inside the picture are kept: with a height of 6, the blocks at y = 4 give two rows.
            for (UINT i = 0; i < std::min(4u, from.height - y); ++i) {
                std::copy_n(&block[4 * i], std::min(4u, from.width - x),
                            &image.pixels[std::size_t(y + i) * from.width + x]);
            }
        }
    }
    return image;
}

// The image is indexed with the target's width, so both must have the same size.
void encodePixels(const Image& from, const PixelTarget& to) {
    if (to.format->kind != Kind::Blocks) {
        for (UINT y = 0; y < to.height; ++y) {
            encodeRow(*to.format, &from.pixels[std::size_t(y) * to.width], to.data + y * to.pitch, to.width);
        }
        return;
    }
    encodeBlocks(to, [&](UINT x, UINT y, BYTE* bytes) {
        const Colour& pixel = from.pixels[std::size_t(y) * to.width + x];
        for (int c = 0; c < 4; ++c) bytes[c] = toByte(pixel[c]);
    });
}

namespace {

// Converts one strip for copyPixels, where either side may be compressed. A plain source implies a
// compressed target, since one of the two always is, and its bytes can then go to the compressor
// without a detour through floats.
void copyBlocks(const PixelView& from, const PixelTarget& to) {
    if (!isPlain(*from.format)) return encodePixels(decodePixels(from), to);
    const BYTE opaque = from.format->alpha.bits ? 0 : 255;
    encodeBlocks(to, [&](UINT x, UINT y, BYTE* bytes) {
        const BYTE* const pixel = from.data + y * from.pitch + std::size_t(x) * 4;
        bytes[0] = pixel[2], bytes[1] = pixel[1], bytes[2] = pixel[0], bytes[3] = pixel[3] | opaque;
    });
}

// Compressing takes longer than all else that happens to a picture, so each processor takes a part of a large
// one. The rows are handed out by fours, since a picture takes sixteen bytes a pixel in between.
template <class Work> void shareRows(UINT width, UINT height, const Work& work) {
    constexpr std::uint64_t WorthAThread = 256 * 256;
    // A part for every 65536 pixels, but no more than there are processors: 512 x 512 gives up to
    // 4, and 128 x 128 rounds down to 0 and is raised to 1. The number of processors may be
    // reported as 0, which would put the upper bound below the lower one.
    const auto parts = static_cast<UINT>(std::clamp<std::uint64_t>(
        std::uint64_t(width) * height / WorthAThread, 1, std::max(std::thread::hardware_concurrency(), 1u)));
    // Parts take turns: with 4 of them, part 1 does the rows from 4, 20, 36 and so on. No two get
    // the same rows, so their writes need no lock. The last strip may have fewer than four rows.
    const auto takePart = [&](UINT part) {
        for (UINT y = part * 4; y < height; y += parts * 4) work(y, std::min(4u, height - y));
    };
    std::vector<std::future<void>> others; // where no thread can be had, they are done in the end
    for (UINT part = 1; part < parts; ++part)
        others.push_back(std::async(std::launch::async | std::launch::deferred, takePart, part));
    // The calling thread does the first part itself, so a small picture starts no thread at all.
    takePart(0);
    // Waits for parts on other threads, runs those that were deferred, and passes on what they
    // threw. The parts hold references to locals of this call, so it must not return before they
    // end.
    for (std::future<void>& other : others) other.get();
}

} // namespace

// One way only: the fourth byte of X8R8G8B8 is ignored, so an alpha may stay in it, but that byte
// taken as alpha could make the picture transparent. The other direction goes through decodeRow,
// which sets alpha to 1.
bool isSameLayout(const PixelFormat& from, const PixelFormat& to) {
    return &from == &to || (from.format == D3DFMT_A8R8G8B8 && to.format == D3DFMT_X8R8G8B8);
}

void copyPixels(const PixelView& from, const PixelTarget& to) {
    if (isSameLayout(*from.format, *to.format)) {
        // Copies the pixels without the gap that a larger pitch leaves, and for blocks counts rows
        // of blocks: a height of 6 gives 2.
        UINT bytes = to.format->rowBytes(to.width);
        for (UINT y = 0; y < to.format->rows(to.height); ++y) {
            std::memcpy(to.data + y * to.pitch, from.data + y * from.pitch, bytes);
        }
    } else if (from.format->kind == Kind::Blocks || to.format->kind == Kind::Blocks) {
        // y is a multiple of four, so rows(y) finds the exact start of the strip on either side:
        // for y = 8 that is row 2 of blocks or row 8 of pixels.
        shareRows(from.width, from.height, [&](UINT y, UINT rows) {
            copyBlocks(
                {from.format, from.data + from.format->rows(y) * from.pitch, from.pitch, from.width, rows},
                {to.format, to.data + to.format->rows(y) * to.pitch, to.pitch, to.width, rows});
        });
    } else {
        // One row of floats serves for the whole picture, which keeps the memory small. Both sides
        // must have the same width.
        std::vector<Colour> row(from.width);
        for (UINT y = 0; y < from.height; ++y) {
            decodeRow(*from.format, from.data + y * from.pitch, row.data(), from.width);
            encodeRow(*to.format, row.data(), to.data + y * to.pitch, to.width);
        }
    }
}

namespace {

// How much of each source pixel goes into one target pixel, along one axis.
struct Share {
    // The weights for one target pixel add up to 1, but for rounding, so an even area keeps its
    // colour.
    UINT pixel;
    float weight;
};

// For each target pixel, the source pixels that it draws on. from must not be 0, as the clamping
// below needs its bounds in order.
std::vector<std::vector<Share>> shares(UINT from, UINT to) {
    std::vector<std::vector<Share>> result(to);
    double scale = static_cast<double>(from) / to;
    for (UINT i = 0; i < to; ++i) {
        if (scale <= 1) {
            // Growing, the centre of the target pixel is found in the source and its two
            // neighbours are mixed. From 2 to 4, pixel 1 lies at 1.5 * 0.5 - 0.5 = 0.25 and takes
            // 0.75 of pixel 0 and 0.25 of pixel 1. The clamp makes the outermost pixels copies of
            // the edge.
            double centre = std::clamp((i + 0.5) * scale - 0.5, 0.0, from - 1.0);
            UINT left = static_cast<UINT>(centre);
            auto right = static_cast<float>(centre - left);
            result[i].push_back({left, 1 - right});
            // At the last source pixel right is 0, so left + 1 does not leave the picture.
            if (right > 0) result[i].push_back({left + 1, right});
        } else {
            // Shrinking, the target pixel covers a stretch of the source. From 3 to 2, the first
            // covers 0 to 1.5 and takes 2/3 of pixel 0 and 1/3 of pixel 1. Rounding could carry
            // the end past the picture, hence the min.
            double begin = i * scale, end = std::min((i + 1) * scale, static_cast<double>(from));
            for (auto pixel = static_cast<UINT>(begin); pixel < end; ++pixel) {
                double covered = std::min(end, pixel + 1.0) - std::max(begin, static_cast<double>(pixel));
                if (covered > 1e-9) result[i].push_back({pixel, static_cast<float>(covered / (end - begin))});
            }
        }
    }
    return result;
}

void add(Colour& sum, const Colour& colour, float weight) {
    for (int i = 0; i < 4; ++i) sum[i] += colour[i] * weight;
}

} // namespace

// What nearly all levels are.
static Image halve(const Image& from) {
    Image result(from.width / 2, from.height / 2);
    for (UINT y = 0; y < result.height; ++y) {
        // The same as the general way with weights of a half on both axes, but without the lists
        // and the picture in between.
        const Colour* upper = &from.pixels[std::size_t(2 * y) * from.width];
        const Colour* lower = upper + from.width;
        Colour* to = &result.pixels[std::size_t(y) * result.width];
        for (UINT x = 0; x < result.width; ++x, upper += 2, lower += 2, ++to)
            for (int i = 0; i < 4; ++i)
                (*to)[i] = ((upper[0][i] + upper[1][i]) + (lower[0][i] + lower[1][i])) * 0.25f;
    }
    return result;
}

// Works along the rows first and then down the columns, which needs far fewer products than whole
// areas would. The images start out at zero, as add sums into them.
Image resize(const Image& from, UINT width, UINT height) {
    // Both sides must halve exactly. A picture of 4 x 1 that becomes 2 x 1 takes the general way,
    // since it has no second row to average.
    if (from.width == 2 * width && from.height == 2 * height) return halve(from);
    auto columns = shares(from.width, width), rows = shares(from.height, height);
    Image narrowed(width, from.height), result(width, height);
    for (UINT y = 0; y < from.height; ++y) {
        for (UINT x = 0; x < width; ++x) {
            for (const Share& share : columns[x]) {
                add(narrowed.pixels[std::size_t(y) * width + x],
                    from.pixels[std::size_t(y) * from.width + share.pixel], share.weight);
            }
        }
    }
    for (UINT y = 0; y < height; ++y) {
        for (const Share& share : rows[y]) {
            for (UINT x = 0; x < width; ++x) {
                add(result.pixels[std::size_t(y) * width + x],
                    narrowed.pixels[std::size_t(share.pixel) * width + x], share.weight);
            }
        }
    }
    return result;
}

// Takes values over unmixed, so none appears in the result that the source lacks.
Image resizeNearest(const Image& from, UINT width, UINT height) {
    Image result(width, height);
    for (UINT y = 0; y < height; ++y) {
        // The centre of the target row, in whole numbers: from 4 rows to 2, row 0 gives 1 * 4 / 4
        // = 1 and row 1 gives 3. The result stays below the source height, and 64 bits keep the
        // product from overflowing.
        UINT sourceY =
            static_cast<UINT>((std::uint64_t(y) * 2 + 1) * from.height / (2 * std::uint64_t(height)));
        for (UINT x = 0; x < width; ++x) {
            UINT sourceX =
                static_cast<UINT>((std::uint64_t(x) * 2 + 1) * from.width / (2 * std::uint64_t(width)));
            result.pixels[std::size_t(y) * width + x] =
                from.pixels[std::size_t(sourceY) * from.width + sourceX];
        }
    }
    return result;
}

} // namespace direct3d
