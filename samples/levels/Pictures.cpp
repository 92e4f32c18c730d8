/*
 * Paints the pictures from formulas and packs them into DDS files. paint() asks a colour function
 * for each pixel; all patterns but glow() repeat in divisors of 64, where noise() wraps too, so
 * opposite edges fit. saveAsDds() writes a header, then the picture and its halvings down to a
 * single pixel.
 */
#include "Pictures.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace {

constexpr int Size = 64;

// The same speckles on every run: -1 to 1.
float noise(int x, int y) {
    // Unsigned, so that overflow wraps by definition. The upper 16 bits, 0 to 65535, become -1 to
    // just under 1.
    std::uint32_t bits = (x % Size) * 374761393u + (y % Size) * 668265263u;
    bits = (bits ^ bits >> 13) * 1274126177u;
    return static_cast<float>(bits >> 16) / 32768 - 1;
}

G_Image paint(G_FColor (*colorAt)(int x, int y)) {
    G_Image image(Size, Size);
    for (int y = 0; y < Size; ++y)
        for (int x = 0; x < Size; ++x) image.getPixel(x, y) = G_Color(colorAt(x, y));
    return image;
}

G_FColor bricks(int x, int y) {
    // Odd rows shift by half a brick. At y = 20, in row 1, x = 48 gives along = 0, which is
    // mortar, and x = 50 gives 2, where the brick begins.
    const int row = y / 16, along = (x + row % 2 * 16) % Size;
    if (y % 16 < 2 || along % 32 < 2) return G_FColor(150, 146, 138) * (1 + 0.05f * noise(x, y));
    return G_FColor(148, 86, 66) * (1 + 0.12f * noise(row, along / 32) + 0.08f * noise(x, y));
}

G_FColor tiles(int x, int y) {
    if (x % 32 == 0 || y % 32 == 0) return {70, 70, 72};
    const bool dark = (x / 32 + y / 32) % 2;
    return (dark ? G_FColor(120, 124, 128) : G_FColor(168, 170, 168)) * (1 + 0.04f * noise(x, y));
}

G_FColor plaster(int x, int y) { return G_FColor(205, 202, 192) * (1 + 0.03f * noise(x, y)); }

G_FColor planks(int x, int y) {
    if (x % 16 == 0) return {60, 42, 26};
    // The first noise shades a whole board, the second draws streaks 8 pixels long.
    return G_FColor(142, 100, 60) * (1 + 0.1f * noise(x / 16, 0) + 0.06f * noise(x, y / 8));
}

G_FColor glow(int x, int y) {
    // 31.5 is the middle of pixels 0 to 63. Full brightness reaches 12.8 pixels out; a corner, at
    // a distance of 0.7, gets half.
    const float distance = std::hypot(x - 31.5f, y - 31.5f) / Size;
    return G_FColor(255, 248, 224) * std::min(1.0f, 1.2f - distance);
}

G_Image halve(const G_Image& image) {
    G_Image half(image.getWidth() / 2, image.getHeight() / 2);
    for (int y = 0; y < half.getHeight(); ++y)
        for (int x = 0; x < half.getWidth(); ++x) {
            G_FColor sum;
            for (int i = 0; i < 4; ++i) sum += image.getPixel(2 * x + i % 2, 2 * y + i / 2);
            half.getPixel(x, y) = G_Color(sum * 0.25f);
        }
    return half;
}

} // namespace

std::vector<std::uint8_t> saveAsDds(G_Image picture) {
    constexpr int bytesPerPixel = 4; // blue, green, red and one that does not count
    // The header states Size, not the picture's own, so the picture must be 64 by 64.
    std::uint32_t header[32] = {0x20534444, 124, 0x2100F, Size, Size, Size * bytesPerPixel};
    // 7 of them: 64, 32, 16, 8, 4, 2 and 1.
    header[7] = std::bit_width(unsigned(Size)); // levels
    header[19] = 32;
    header[20] = 0x40; // plain pixels
    header[22] = 8 * bytesPerPixel;
    header[23] = 0xFF0000;
    header[24] = 0xFF00;
    header[25] = 0xFF;
    header[27] = 0x401008; // a texture with levels
    std::vector<std::uint8_t> file;
    const auto append = [&](const void* data, int size) {
        const auto* const bytes = static_cast<const std::uint8_t*>(data);
        file.insert(file.end(), bytes, bytes + size);
    };
    append(header, sizeof header);
    for (;; picture = halve(picture)) {
        append(picture.getPixels(), bytesPerPixel * picture.getWidth() * picture.getHeight());
        if (picture.getWidth() == 1) return file;
    }
}

G_Image paintBricks() { return paint(bricks); }
G_Image paintTiles() { return paint(tiles); }
G_Image paintPlaster() { return paint(plaster); }
G_Image paintPlanks() { return paint(planks); }
G_Image paintLamp() { return paint(glow); }
