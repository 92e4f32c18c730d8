/*
 * Cuts the caller's strip into faces and levels and brings each to its final size. Places are
 * worked out from the sizes in the source, while the results have the resized ones. Ask hasLevel
 * before read, which computes where a level starts without checking that the strip reaches that
 * far.
 */
#include "zoneforge/dds/TextureSource.h"

#include "zoneforge/dds/FloatImage.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace zoneforge {
namespace {

int resizeSide(int side, DDSResizeMode mode) {
    if (side < 1) return side;
    const int lower = int(std::bit_floor(unsigned(side))), upper = int(std::bit_ceil(unsigned(side)));
    switch (mode) {
    case RESIZE_NEAREST:
        // 300 is 44 above 256 and 212 below 512, so it becomes 256. 384 lies midway and goes up to
        // 512. For a power of two both are the side itself.
        return side - lower < upper - side ? lower : upper;
    case RESIZE_UP:
        return upper;
    case RESIZE_DOWN:
        return lower;
    default:
        return side;
    }
}

} // namespace

TextureSource::Size TextureSource::Size::operator>>(int level) const {
    return {std::max(width >> level, 1), std::max(height >> level, 1)};
}

// The later members are computed from the earlier ones, so their order in the class has to stay.
// With levels beside it, the largest one takes half of the strip: 8 of 16, which leaves room for 4
// + 2 + 1.
TextureSource::TextureSource(const std::uint8_t* pixels, int width, int height, int pitch, int channels,
                             const DDSWriteOptions& options)
    : m_pixels(pixels), m_pitch(pitch), m_channels(channels),
      m_faceCount(options.textureType == TT_CUBE ? 6 : 1), m_stripWidth(width / m_faceCount),
      m_hasLevels(options.mipMode == MIP_USE_EXISTING), m_sourceSize{m_hasLevels ? m_stripWidth / 2
                                                                                 : m_stripWidth,
                                                                     height},
      m_size{resizeSide(m_sourceSize.width, options.resizeMode), resizeSide(height, options.resizeMode)} {}

bool TextureSource::hasLevel(int level) const {
    if (level == 0) return true;
    if (!m_hasLevels) return false;
    int right = 0;
    // For 2 x 8 pixels in a strip of 4, the widths 2 + 1 + 1 just fit, and a fourth level does
    // not.
    for (int i = 0; i <= level; ++i) right += (m_sourceSize >> i).width;
    return right <= m_stripWidth;
}

DDSWorkImage TextureSource::read(int face, int level) const {
    int left = face * m_stripWidth;
    for (int i = 0; i < level; ++i) left += (m_sourceSize >> i).width;
    const Size from = m_sourceSize >> level, to = m_size >> level;
    DDSWorkImage image(from.width, from.height);
    for (int y = 0; y < from.height; ++y) {
        const std::uint8_t* pixel =
            m_pixels + std::ptrdiff_t(y) * m_pitch + std::ptrdiff_t(left) * m_channels;
        DDSPixel* const row = &image.at(0, y);
        if (hasAlpha()) {
            // Four channels have the layout of a DDSPixel already, so the row is copied whole.
            // Three are filled up with an opaque alpha below.
            std::memcpy(row, pixel, std::size_t(from.width) * sizeof(DDSPixel));
            continue;
        }
        for (int x = 0; x < from.width; ++x, pixel += m_channels)
            row[x] = {pixel[0], pixel[1], pixel[2], 255};
    }
    if (from.width == to.width && from.height == to.height) return image;
    return resampleImageSpline(FloatImage(image), to.width, to.height).toWorkImage();
}

} // namespace zoneforge
