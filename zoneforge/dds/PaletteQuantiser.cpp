/*
 * Turns an image into one palette index for each pixel. Pixels are copied into colours that start
 * with red, dithered if asked, and only then used to fill an empty palette, so that it fits the
 * colours that are looked up. A palette with entries stays as it is, which lets several calls
 * share one.
 */
#include "zoneforge/dds/PaletteQuantiser.h"

#include "zoneforge/dds/ColourClusters.h"
#include "zoneforge/dds/NearestColour.h"

#include <tbb/parallel_for.h>

#include <algorithm>

namespace zoneforge {
namespace {

constexpr std::size_t PaletteSize = 256;

// Rounds each channel to its bits and hands what that changed to the pixels to the right and below.
void diffuseErrors(std::vector<PaletteColour>& colours, int width, int height) {
    constexpr PaletteColour bits{4, 4, 4, 8};
    constexpr int scale = 16; // of values in 12 bits
    for (PaletteColour& colour : colours)
        for (int& value : colour) value *= scale;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            PaletteColour* const pixel = &colours[std::size_t(y) * std::size_t(width) + std::size_t(x)];
            for (std::size_t c = 0; c < 4; ++c) {
                // The step is 256 for colours and 16 for alpha, whose values are multiples of 16
                // already, so alpha has no error to hand on. A red of 100 is 1600 here and becomes
                // 1536; of the error of 64 the next pixel gets 32, the one below 16, and two more
                // in that row 8 each.
                const int step = 1 << (12 - bits[c]), value = pixel[0][c];
                pixel[0][c] = (value + (step - 1) / 2) & -step;
                // The last column and row hand on nothing, which keeps the writes below inside the
                // array.
                if (x == width - 1 || y == height - 1) continue;
                const int error = value - pixel[0][c];
                pixel[1][c] += error / 2;
                pixel[width][c] += error / 4;
                if (x >= 1) pixel[width - 1][c] += error / 8;
                if (x >= 3) pixel[width - 3][c] += error / 8;
            }
        }
    // The clamp is needed at the top: 255 is 4080 here, rounds up to 4096 and comes back as 256.
    for (PaletteColour& colour : colours)
        for (int& value : colour) value = std::clamp(value / scale, 0, 255);
}

} // namespace

std::vector<std::uint8_t> quantiseToPalette(const DDSWorkImage& image, std::vector<PaletteColour>& palette,
                                            bool isDithered) {
    std::vector<PaletteColour> colours;
    colours.reserve(image.pixels.size());
    for (const auto& [blue, green, red, alpha] : image.pixels) colours.push_back({red, green, blue, alpha});
    if (isDithered) diffuseErrors(colours, image.width, image.height);

    if (palette.empty()) palette = mergeColours(colours, PaletteSize);
    const NearestColour nearest(palette);
    std::vector<std::uint8_t> indices(colours.size());
    // Rows fill separate parts of the indices and only read the tree, so they need no lock.
    tbb::parallel_for(std::size_t(0), std::size_t(image.height), [&](std::size_t y) {
        const auto width = std::size_t(image.width);
        for (std::size_t i = y * width; i < (y + 1) * width; ++i) indices[i] = nearest.find(colours[i]);
    });
    return indices;
}

} // namespace zoneforge
