/*
 * Changes pictures on their way to becoming levels: it prepares the source, draws borders,
 * dithers, averages squares of pixels, brings normals back to unit length and fades. The functions
 * work in place, apart from averageSquares, which returns a new picture. LevelFade carries its
 * strength from one call to the next, so it must get the levels in order, once each.
 */
#include "zoneforge/dds/MipEdits.h"

#include "zoneforge/dds/PixelFormats.h"

#include <algorithm>
#include <cmath>

namespace zoneforge {
namespace {

// Cuts off the fraction; the blends in LevelFade add 0.5 beforehand to round.
std::uint8_t toByte(double value) { return std::uint8_t(std::clamp(value, 0.0, 255.0)); }

std::uint8_t toBinaryAlpha(int alpha) { return alpha < 127 ? 0 : 255; }

std::array<double, 3> decodeNormal(const DDSPixel& pixel) {
    return {pixel[2] * 2 / 255.0 - 1, pixel[1] * 2 / 255.0 - 1, pixel[0] * 2 / 255.0 - 1};
}

DDSPixel encodeNormal(std::uint8_t alpha, std::array<double, 3> normal) {
    const double squared = normal[0] * normal[0] + normal[1] * normal[1] + normal[2] * normal[2];
    // A fade can bring a normal to nothing: (0, 0, -1), half kept, gives -0.5 + 0.5 = 0. It then
    // has no direction and is left undivided.
    if (squared > 1e-12)
        for (double& value : normal) value /= std::sqrt(squared);
    const auto store = [](double value) { return toByte((value + 1) * 127.5); };
    return {store(normal[2]), store(normal[1]), store(normal[0]), alpha};
}

} // namespace

void prepareSourceLevel(DDSWorkImage& image, const DDSWriteOptions& options) {
    if (options.swapRedBlue)
        for (DDSPixel& pixel : image.pixels) std::swap(pixel[0], pixel[2]);
    // Borders come after the swap and the dithering, so their colour is stored as given.
    if (options.ditherSource) ditherImage(image, options.format);
    drawBorders(image, options);
    if (options.binaryAlpha)
        for (DDSPixel& pixel : image.pixels) pixel[3] = toBinaryAlpha(pixel[3]);
}

void drawBorders(DDSWorkImage& image, const DDSWriteOptions& options) {
    if (!options.alphaBorder && !options.colourBorder) return;
    const auto draw = [&](int x, int y) {
        DDSPixel& pixel = image.at(x, y);
        if (options.alphaBorder) pixel[3] = 0;
        if (options.colourBorder) std::copy_n(options.borderColour, 3, pixel.begin());
    };
    for (int x = 0; x < image.width; ++x) draw(x, 0), draw(x, image.height - 1);
    for (int y = 0; y < image.height; ++y) draw(0, y), draw(image.width - 1, y);
}

void ditherImage(DDSWorkImage& image, DDSTextureFormat format) {
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x)
            image.at(x, y) = ditherPixelToFormat(format, image.at(x, y), x, y);
}

DDSWorkImage averageSquares(const DDSWorkImage& image, bool binaryAlpha) {
    DDSWorkImage half(std::max(image.width / 2, 1), std::max(image.height / 2, 1));
    for (int y = 0; y < half.height; ++y)
        for (int x = 0; x < half.width; ++x) {
            // A side of 1 has no neighbour, so its pixel counts twice. Of a longer odd side the
            // last pixel drops out: 5 becomes 2, made from 0 to 3.
            const int right = std::min(2 * x + 1, image.width - 1),
                      below = std::min(2 * y + 1, image.height - 1);
            DDSPixel& pixel = half.at(x, y);
            for (std::size_t c = 0; c < 4; ++c)
                pixel[c] = std::uint8_t((image.at(2 * x, 2 * y)[c] + image.at(right, 2 * y)[c] +
                                         image.at(2 * x, below)[c] + image.at(right, below)[c]) /
                                        4);
            // Judged after averaging: two pixels of 255 and two of 0 give 127, which becomes 255.
            if (binaryAlpha) pixel[3] = toBinaryAlpha(pixel[3]);
        }
    return half;
}

void renormalise(DDSWorkImage& image) {
    for (DDSPixel& pixel : image.pixels) pixel = encodeNormal(pixel[3], decodeNormal(pixel));
}

LevelFade::LevelFade(const DDSWriteOptions& options)
    : m_options(options), m_keptByLevel(std::clamp(1 - options.fadeAmount * 0.01, 0.0, 1.0)),
      m_kept(m_keptByLevel) {}

void LevelFade::apply(DDSWorkImage& image) {
    const double kept = m_kept, added = 1 - m_kept;
    for (DDSPixel& pixel : image.pixels) {
        if (m_options.fadeColour && m_options.dudvMap) {
            // Green and red shrink towards 0, and blue stays as it is.
            for (const std::size_t c : {1, 2}) pixel[c] = toByte(pixel[c] * kept + 0.5);
        } else if (m_options.fadeColour && m_options.normalMap) {
            // Towards a flat surface.
            const auto [x, y, z] = decodeNormal(pixel);
            pixel = encodeNormal(pixel[3], {x * kept, y * kept, z * kept + added});
        } else if (m_options.fadeColour) {
            // A 200 that fades to 100 with 0.75 kept becomes 150 + 25 + 0.5, stored as 175.
            for (std::size_t c = 0; c < 3; ++c)
                pixel[c] = toByte(pixel[c] * kept + m_options.fadeColourValue[c] * added + 0.5);
        }
        if (m_options.fadeAlpha) pixel[3] = toByte(m_options.fadeAlphaValue * added + pixel[3] * kept + 0.5);
    }
    // At 25 per cent the kept share runs 0.75, 0.5625, 0.42. fadeStart is not looked at here: the
    // first call already fades.
    m_kept *= m_keptByLevel;
}

} // namespace zoneforge
