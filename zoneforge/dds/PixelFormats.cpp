/*
 * Describes the texture formats in one table and turns pixels into their stored bytes.
 * ditherPixelToFormat keeps eight bits for each channel but clears the low bits of the colours
 * that it rounds; packPixels then cuts those bits off, so a dithered colour loses nothing more.
 * Without dithering, packing rounds down.
 */
#include "zoneforge/dds/PixelFormats.h"

#include <algorithm>

namespace zoneforge {
namespace {

// The first letter lands in the lowest byte, so that the number spells the name in order when it
// is stored lowest byte first.
constexpr std::uint32_t letters(const char (&name)[5]) {
    return std::uint32_t(name[0]) | std::uint32_t(name[1]) << 8 | std::uint32_t(name[2]) << 16 |
           std::uint32_t(name[3]) << 24;
}

constexpr std::uint32_t HasFourCC = 4, HasPalette = 0x20, HasColours = 0x40, HasColoursAndAlpha = 0x41;
constexpr DDSFormatRecord Formats[] = {
    {TF_DXT1, 0, HasFourCC, letters("DXT1"), 0, 0, 0, 0, 0},
    {TF_DXT1A, 0, HasFourCC, letters("DXT1"), 0, 0, 0, 0, 0},
    {TF_DXT3, 0, HasFourCC, letters("DXT3"), 0x100, 0, 0, 0, 0},
    {TF_DXT5, 0, HasFourCC, letters("DXT5"), 0x200, 0, 0, 0, 0},
    {TF_A4R4G4B4, 2, HasColoursAndAlpha, 0, 16, 0x0F00, 0x00F0, 0x000F, 0xF000},
    {TF_A1R5G5B5, 2, HasColoursAndAlpha, 0, 16, 0x7C00, 0x03E0, 0x001F, 0x8000},
    {TF_R5G6B5, 2, HasColours, 0, 16, 0xF800, 0x07E0, 0x001F, 0},
    {TF_A8R8G8B8, 4, HasColoursAndAlpha, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000},
    {TF_R8G8B8, 3, HasColours, 0, 24, 0xFF0000, 0xFF00, 0xFF, 0},
    {TF_X1R5G5B5, 2, HasColours, 0, 16, 0x7C00, 0x03E0, 0x001F, 0},
    {TF_P8, 1, HasPalette, 0, 8, 0, 0, 0, 0},
    {TF_NVHS, 4, HasFourCC, letters("NVHS"), 32, 0, 0, 0, 0},
    {TF_NVHU, 4, HasFourCC, letters("NVHU"), 32, 0, 0, 0, 0},
};

// Where a value is rounded up, for each eighth of a step: 4 x 4 places, the first in the highest bit. Tiles
// take turns between two sets, so that no regular pattern shows.
constexpr std::uint16_t Patterns[2][7] = {{0x8020, 0xA0A0, 0xA4A1, 0xA5A5, 0xE5B5, 0xF5F5, 0xFDF7},
                                          {0x2080, 0x0505, 0xA1A4, 0xA5A5, 0xB5E5, 0xAFAF, 0xF7FD}};
// One bit for each tile of 4 x 4 pixels in a square of 4 x 4 tiles, so the whole arrangement
// repeats after 16 pixels.
constexpr std::uint16_t Tiles = 0x9DC0;

class Dither {
public:
    Dither(int x, int y)
        : m_place(15 - ((y & 3) * 4 + (x & 3))), m_set(isSet(Tiles, 15 - ((y >> 2 & 3) * 4 + (x >> 2 & 3)))) {
    }

    // For 107 in 5 bits the step is 8, stored is 104 and three eighths are left. The third pattern
    // has 6 of its 16 bits set, so 6 places give 112 and 10 give 104, which is 107 on average.
    std::uint8_t round(std::uint8_t value, int bits, bool otherSet = false) const {
        const int step = 1 << (8 - bits), highest = 256 - step;
        const int stored = value & highest, eighths = (value - stored) * 8 / step;
        // Above the highest value there is no further step: 248 + 8 would wrap round to 0 in a
        // byte.
        if (!eighths || stored == highest) return std::uint8_t(stored);
        return std::uint8_t(stored + step * isSet(Patterns[m_set != otherSet][eighths - 1], m_place));
    }

private:
    static bool isSet(std::uint16_t pattern, int place) { return pattern >> place & 1; }

    int m_place;
    bool m_set;
};

} // namespace

const DDSFormatRecord* findFormat(DDSTextureFormat format) {
    const DDSFormatRecord* const found = std::find_if(
        std::begin(Formats), std::end(Formats), [&](const auto& record) { return record.format == format; });
    return found == std::end(Formats) ? nullptr : found;
}

// Where green alone is passed true, it reads the other pattern set than red and blue. That spreads
// the steps of a grey area over more places, except at four eighths, where both sets are alike.
DDSPixel ditherPixelToFormat(DDSTextureFormat format, DDSPixel pixel, int x, int y) {
    const auto [blue, green, red, alpha] = pixel;
    const Dither dither(x, y);
    switch (format) {
    case TF_DXT1:
    case TF_DXT1A:
    case TF_DXT3:
    case TF_DXT5:
    case TF_R5G6B5:
        // What is opaque stays so.
        return {dither.round(blue, 5), dither.round(green, 6, true), dither.round(red, 5),
                alpha == 255 ? alpha : dither.round(alpha, 5)};
    // The single bit of alpha is cut and not dithered: 127 gives 0, 128 gives 128.
    case TF_A1R5G5B5:
        return {dither.round(blue, 5), dither.round(green, 5), dither.round(red, 5),
                std::uint8_t(alpha & 0x80)};
    case TF_X1R5G5B5:
        return {dither.round(blue, 5), dither.round(green, 5, true), dither.round(red, 5), alpha};
    case TF_A4R4G4B4:
        return {dither.round(blue, 4, true), dither.round(green, 4, true), dither.round(red, 4, true), alpha};
    default:
        return pixel;
    }
}

std::vector<std::uint8_t> packPixels(DDSTextureFormat format, const DDSWorkImage& image) {
    const auto size = std::size_t(findFormat(format)->pixelSize);
    std::vector<std::uint8_t> bytes(image.pixels.size() * size);
    std::uint8_t* to = bytes.data();
    for (const auto& [blue, green, red, alpha] : image.pixels) {
        unsigned value = 0;
        switch (format) {
        case TF_A4R4G4B4:
            value = alpha >> 4 << 12 | red >> 4 << 8 | green >> 4 << 4 | blue >> 4;
            break;
        case TF_A1R5G5B5:
            value = alpha >> 7 << 15 | red >> 3 << 10 | green >> 3 << 5 | blue >> 3;
            break;
        case TF_X1R5G5B5:
            value = red >> 3 << 10 | green >> 3 << 5 | blue >> 3;
            break;
        case TF_R5G6B5:
            // Red 96, green 112 and blue 104 become 12, 28 and 13, together 0x638D.
            value = red >> 3 << 11 | green >> 2 << 5 | blue >> 3;
            break;
        default:
            // The cast keeps an alpha of 128 or more out of the sign bit of an int. For TF_R8G8B8
            // the loop below stops after three bytes and so drops alpha.
            value = unsigned(alpha) << 24 | red << 16 | green << 8 | blue;
        }
        // Shifting writes the lowest byte first whatever the byte order of the machine.
        for (std::size_t i = 0; i < size; ++i) *to++ = std::uint8_t(value >> 8 * i);
    }
    return bytes;
}

} // namespace zoneforge
