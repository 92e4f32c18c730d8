/*
 * Scales pictures to icon size by averaging blocks of pixels, makes chequered squares and blends
 * one picture over another. Scaling splits the source into one block for each target pixel and
 * leaves the averaging to a helper.
 */
#include "scenedoc/materials/IconImage.h"

#include <algorithm>

namespace {

// The mean of a block of pixels.
G_Color mean(const G_Image& image, int left, int top, int right, int bottom) {
    // In 64 bits, so that large blocks cannot overflow the sums.
    std::uint64_t r = 0, g = 0, b = 0, a = 0;
    for (int y = top; y < bottom; ++y) {
        const G_Color* pixel = &image.getPixel(left, y);
        for (int x = left; x < right; ++x, ++pixel) {
            r += pixel->r;
            g += pixel->g;
            b += pixel->b;
            a += pixel->a;
        }
    }
    const std::uint64_t count = std::uint64_t(right - left) * (bottom - top);
    const auto channel = [count](std::uint64_t sum) {
        // Adding half the count rounds to the nearest value: 10 and 11 give (21 + 1) / 2 = 11.
        return static_cast<std::uint8_t>((sum + count / 2) / count);
    };
    return {channel(r), channel(g), channel(b), channel(a)};
}

} // namespace

G_Image createIconImage(const G_Image& source, int width, int height) {
    G_Image icon(width, height);
    // There is nothing to average, so the icon stays as it was created.
    if (source.getWidth() == 0 || source.getHeight() == 0) return icon;
    // Each pixel covers at least one of the source.
    const auto edge = [](int i, int size, int sourceSize) {
        // Ten pixels into four gives the edges 0, 2, 5, 7, 10: blocks differ in size but leave no
        // gap.
        return static_cast<int>(std::int64_t(i) * sourceSize / size);
    };
    for (int y = 0; y < height; ++y) {
        const int top = edge(y, height, source.getHeight());
        // When enlarging, two edges can coincide: 2 pixels into 4 gives 0, 0, 1, 1, 2. An empty
        // block would divide by zero.
        const int bottom = std::max(edge(y + 1, height, source.getHeight()), top + 1);
        for (int x = 0; x < width; ++x) {
            const int left = edge(x, width, source.getWidth());
            const int right = std::max(edge(x + 1, width, source.getWidth()), left + 1);
            icon.getPixel(x, y) = mean(source, left, top, right, bottom);
        }
    }
    return icon;
}

G_Image createChequeredImage(int size, const G_Color& first, const G_Color& second) {
    G_Image squares(size, size);
    // Bit 3 changes every 8 pixels, and the colour depends on whether it differs between x and y:
    // (8, 0) gets the second, (8, 8) the first.
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) squares.getPixel(x, y) = (x ^ y) & 8 ? second : first;
    return squares;
}

void drawOver(G_Image& target, const G_Image& source) {
    const auto blend = [](std::uint8_t under, std::uint8_t over, int alpha) {
        // Adding 127 rounds to the nearest value. Alpha 0 keeps the lower pixel exactly and 255
        // replaces it.
        return static_cast<std::uint8_t>((under * (255 - alpha) + over * alpha + 127) / 255);
    };
    for (int y = 0; y < target.getHeight(); ++y)
        for (int x = 0; x < target.getWidth(); ++x) {
            G_Color& under = target.getPixel(x, y);
            // Read at the target's coordinates, so the source must be at least as large.
            const G_Color& over = source.getPixel(x, y);
            under = {blend(under.r, over.r, over.a), blend(under.g, over.g, over.a),
                     blend(under.b, over.b, over.a)};
        }
}
