/*
 * Answers questions about Direct3D pixel formats from one constant table. Each row of the table
 * gives the size, channel masks, compression, bump kind and depth and stencil masks of a format,
 * and three small builders fill in the rows that have no colour masks. The functions at the end go
 * through find(), so a new format needs no more than a new row here.
 */
#include "drivers/dx8drv/Format.h"

#include <algorithm>
#include <iterator>

namespace {

// Rows are filled by position, so the order of the fields matters. The defaults at the end let a
// plain colour row stop after its blue mask.
struct Layout {
    D3DFORMAT format;
    int bitsPerPixel;
    // Bits within the pixel read as one integer: 0x7E0, the green of D3DFMT_R5G6B5, covers bits 5
    // to 10.
    std::uint32_t alpha, red, green, blue;
    P_TextureFormat::Compression compression = P_TextureFormat::COMPRESSION_NONE;
    P_TextureFormat::Bump bump = P_TextureFormat::BUMP_NONE;
    std::uint32_t depth = 0, stencil = 0;
};

constexpr Layout depth(D3DFORMAT format, int bitsPerPixel, std::uint32_t depth, std::uint32_t stencil) {
    return {format, bitsPerPixel, 0, 0, 0, 0, P_TextureFormat::COMPRESSION_NONE, P_TextureFormat::BUMP_NONE,
            depth,  stencil};
}
// Blocks have no mask for a single pixel, so the size is an average: DXT1 keeps 4 x 4 pixels in 8
// bytes, which makes 64 / 16 = 4 bits.
constexpr Layout compressed(D3DFORMAT format, int bitsPerPixel, P_TextureFormat::Compression compression) {
    return {format, bitsPerPixel, 0, 0, 0, 0, compression};
}
constexpr Layout bump(D3DFORMAT format, int bitsPerPixel, P_TextureFormat::Bump bump) {
    return {format, bitsPerPixel, 0, 0, 0, 0, P_TextureFormat::COMPRESSION_NONE, bump};
}

constexpr Layout layouts[] = {
    {D3DFMT_R8G8B8, 24, 0, 0xFF0000, 0xFF00, 0xFF},
    {D3DFMT_A8R8G8B8, 32, 0xFF000000, 0xFF0000, 0xFF00, 0xFF},
    {D3DFMT_X8R8G8B8, 32, 0, 0xFF0000, 0xFF00, 0xFF},
    {D3DFMT_R5G6B5, 16, 0, 0xF800, 0x7E0, 0x1F},
    {D3DFMT_X1R5G5B5, 16, 0, 0x7C00, 0x3E0, 0x1F},
    {D3DFMT_A1R5G5B5, 16, 0x8000, 0x7C00, 0x3E0, 0x1F},
    {D3DFMT_A4R4G4B4, 16, 0xF000, 0xF00, 0xF0, 0xF},
    {D3DFMT_X4R4G4B4, 16, 0, 0xF00, 0xF0, 0xF},
    {D3DFMT_R3G3B2, 8, 0, 0xE0, 0x1C, 0x3},
    {D3DFMT_A8R3G3B2, 16, 0xFF00, 0xE0, 0x1C, 0x3},
    compressed(D3DFMT_DXT1, 4, P_TextureFormat::DXT1),
    compressed(D3DFMT_DXT2, 8, P_TextureFormat::DXT2),
    compressed(D3DFMT_DXT3, 8, P_TextureFormat::DXT3),
    compressed(D3DFMT_DXT4, 8, P_TextureFormat::DXT4),
    compressed(D3DFMT_DXT5, 8, P_TextureFormat::DXT5),
    bump(D3DFMT_V8U8, 16, P_TextureFormat::V8U8),
    bump(D3DFMT_L6V5U5, 16, P_TextureFormat::L6V5U5),
    bump(D3DFMT_X8L8V8U8, 32, P_TextureFormat::X8L8V8U8),
    bump(D3DFMT_Q8W8V8U8, 32, P_TextureFormat::Q8W8V8U8),
    bump(D3DFMT_V16U16, 32, P_TextureFormat::V16U16),
    bump(D3DFMT_W11V11U10, 32, P_TextureFormat::W11V11U10),
    depth(D3DFMT_D16, 16, 0xFFFF, 0),
    depth(D3DFMT_D16_LOCKABLE, 16, 0xFFFF, 0),
    depth(D3DFMT_D15S1, 16, 0xFFFE, 0x1),
    depth(D3DFMT_D32, 32, 0xFFFFFFFF, 0),
    depth(D3DFMT_D24X8, 32, 0xFFFFFF00, 0),
    depth(D3DFMT_D24S8, 32, 0xFFFFFF00, 0xFF),
    depth(D3DFMT_D24X4S4, 32, 0xFFFFFF00, 0xF),
};

// The fallback is static because a reference to it is returned. It is value-initialised, which
// gives the zeros that callers get for a format without a row.
const Layout& find(D3DFORMAT format) {
    static constexpr Layout unknown{};
    const Layout* const found = std::ranges::find(layouts, format, &Layout::format);
    return found == std::end(layouts) ? unknown : *found;
}

} // namespace

int getBitsPerPixel(D3DFORMAT format) { return find(format).bitsPerPixel; }
std::uint32_t getAlphaMask(D3DFORMAT format) { return find(format).alpha; }
std::uint32_t getRedMask(D3DFORMAT format) { return find(format).red; }
std::uint32_t getGreenMask(D3DFORMAT format) { return find(format).green; }
std::uint32_t getBlueMask(D3DFORMAT format) { return find(format).blue; }
std::uint32_t getZMask(D3DFORMAT format) { return find(format).depth; }
std::uint32_t getStencilMask(D3DFORMAT format) { return find(format).stencil; }

// The format comes from the argument and not from the row, so one without a row keeps its own
// value beside 0 bits. Depth and stencil masks are not passed on.
P_TextureFormat describeTextureFormat(D3DFORMAT format) {
    const Layout& layout = find(format);
    return {format,       layout.bitsPerPixel, layout.alpha,       layout.red,
            layout.green, layout.blue,         layout.compression, layout.bump};
}
