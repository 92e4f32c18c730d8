#include "outside/mathgfx/Dds.h"

#include "outside/mathgfx/ImageFormats.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace {

[[noreturn]] void fail(const char* reason) { R_throw<G_ImageLoaderException_DDSDecode>(reason); }

G_Color from565(unsigned c) {
    const unsigned r = c >> 11, g = c >> 5 & 63, b = c & 31;
    return {std::uint8_t(r << 3 | r >> 2), std::uint8_t(g << 2 | g >> 4), std::uint8_t(b << 3 | b >> 2)};
}

G_Color blend(G_Color a, G_Color b, int aWeight, int bWeight) {
    const auto channel = [=](int x, int y) {
        return std::uint8_t((x * aWeight + y * bWeight) / (aWeight + bWeight));
    };
    return {channel(a.r, b.r), channel(a.g, b.g), channel(a.b, b.b)};
}

using Block = std::array<G_Color, 16>; // four rows of four pixels

// Two colours and, for each pixel, two bits that choose between them and two (or one and transparency) that
// lie between. Only DXT1 knows the second form.
void decodeColours(const std::uint8_t* from, bool dxt1, Block& block) {
    const unsigned c0 = G_little16(from), c1 = G_little16(from + 2);
    std::array<G_Color, 4> palette = {from565(c0), from565(c1)};
    if (c0 > c1 || !dxt1) {
        palette[2] = blend(palette[0], palette[1], 2, 1);
        palette[3] = blend(palette[0], palette[1], 1, 2);
    } else {
        palette[2] = blend(palette[0], palette[1], 1, 1);
    }
    std::uint32_t indices = G_little32(from + 4);
    for (G_Color& pixel : block) {
        pixel = palette[indices & 3];
        indices >>= 2;
    }
}

std::uint64_t little64(const std::uint8_t* from) {
    return G_little32(from) | std::uint64_t(G_little32(from + 4)) << 32;
}

void decodeExplicitAlpha(const std::uint8_t* from, Block& block) {
    std::uint64_t alphas = little64(from);
    for (G_Color& pixel : block) {
        pixel.a = std::uint8_t((alphas & 15) * 17);
        alphas >>= 4;
    }
}

void decodeInterpolatedAlpha(const std::uint8_t* from, Block& block) {
    const int a0 = from[0], a1 = from[1], steps = a0 > a1 ? 7 : 5;
    std::array<std::uint8_t, 8> palette = {from[0], from[1]};
    for (int i = 1; i < steps; ++i) palette[i + 1] = std::uint8_t(((steps - i) * a0 + i * a1) / steps);
    if (steps == 5) palette[7] = 255;

    std::uint64_t indices = little64(from) >> 16;
    for (G_Color& pixel : block) {
        pixel.a = palette[indices & 7];
        indices >>= 3;
    }
}

void decodeBlocks(const G_DdsHeader& header, const std::uint8_t* from, G_Image& image, int left) {
    const auto decodeAlpha =
        header.fourCC == G_DdsHeader::DXT3 ? decodeExplicitAlpha : decodeInterpolatedAlpha;
    Block block;
    for (int y = 0; y < header.height; y += 4) {
        for (int x = 0; x < header.width; x += 4) {
            if (header.fourCC == G_DdsHeader::DXT1) {
                decodeColours(from, true, block);
                from += 8;
            } else {
                decodeColours(from + 8, false, block);
                decodeAlpha(from, block);
                from += 16;
            }
            const int columns = std::min(4, header.width - x), rows = std::min(4, header.height - y);
            for (int row = 0; row < rows; ++row)
                std::copy_n(&block[4 * row], columns, &image.getPixel(left + x, y + row));
        }
    }
}

// Stretches the bits under a mask to 0 to 255.
class Channel {
public:
    explicit Channel(std::uint32_t mask) : m_mask(mask), m_shift(mask ? std::countr_zero(mask) : 0) {
        const std::uint32_t highest = mask >> m_shift;
        if (highest > 0xFFFF) fail("A channel of the DDS image has too many bits");
        m_values.resize(highest + 1);
        for (std::uint32_t i = 1; i <= highest; ++i)
            m_values[i] = std::uint8_t((i * 255 + highest / 2) / highest);
    }
    std::uint8_t operator()(std::uint32_t pixel) const { return m_values[(pixel & m_mask) >> m_shift]; }

private:
    std::uint32_t m_mask;
    int m_shift;
    std::vector<std::uint8_t> m_values;
};

void decodePlain(const G_DdsHeader& header, const std::uint8_t* from, G_Image& image, int left) {
    const int bytes = header.bitsPerPixel / 8;
    if (bytes == 4 && header.redMask == 0xFF0000 && header.greenMask == 0xFF00 && header.blueMask == 0xFF &&
        header.alphaMask == 0xFF000000) {
        for (int y = 0; y < header.height; ++y, from += std::size_t(header.width) * 4)
            std::memcpy(static_cast<void*>(&image.getPixel(left, y)), from, std::size_t(header.width) * 4);
        return;
    }

    const Channel red(header.redMask), green(header.greenMask), blue(header.blueMask),
        alpha(header.alphaMask);
    for (int y = 0; y < header.height; ++y) {
        G_Color* to = &image.getPixel(left, y);
        for (int x = 0; x < header.width; ++x, from += bytes) {
            std::uint32_t pixel = 0;
            for (int i = 0; i < bytes; ++i) pixel |= std::uint32_t(from[i]) << 8 * i;
            const std::uint8_t r = red(pixel);
            to[x] = header.luminance ? G_Color(r, r, r) : G_Color(r, green(pixel), blue(pixel));
            if (header.alphaMask) to[x].a = alpha(pixel);
        }
    }
}

} // namespace

G_DdsHeader::G_DdsHeader(std::span<const std::uint8_t> file) {
    if (file.size() < size || G_little32(file.data()) != 0x20534444 || G_little32(&file[4]) != 124)
        fail("The file is no DDS image");
    const auto field = [&](std::size_t offset) { return G_little32(&file[offset]); };

    constexpr std::uint32_t hasMipmapCount = 0x20000;
    constexpr std::uint32_t anyCubeFlag = 0xFE00, anyFace = 0xFC00;
    constexpr std::uint32_t alphaPixels = 1, hasFourCC = 4, rgb = 0x40, isLuminance = 0x20000;
    const std::uint32_t flags = field(8), pixelFlags = field(80), caps2 = field(112);

    const std::uint32_t claimedHeight = field(12), claimedWidth = field(16);
    constexpr std::uint32_t longestSide = 1 << 16;
    if (claimedWidth - 1 >= longestSide || claimedHeight - 1 >= longestSide)
        R_throw<G_ImageException_IllegalSize>(claimedWidth, claimedHeight);
    width = int(claimedWidth);
    height = int(claimedHeight);

    const int levels = std::bit_width(unsigned(std::max(width, height)));
    mipmapCount = flags & hasMipmapCount ? int(std::clamp<std::uint32_t>(field(28), 1, levels)) : 1;
    cube = caps2 & anyCubeFlag;
    faceCount = !cube ? 1 : caps2 & anyFace ? std::popcount(caps2 & anyFace) : 6;

    fourCC = pixelFlags & hasFourCC ? field(84) : 0;
    bitsPerPixel = int(field(88));
    luminance = pixelFlags & isLuminance;
    redMask = field(92), greenMask = field(96), blueMask = field(100);
    alphaMask = pixelFlags & alphaPixels ? field(104) : 0;
    alpha = fourCC == DXT3 || fourCC == DXT5 || pixelFlags & alphaPixels;

    if (pixelFlags & hasFourCC) {
        if (fourCC != DXT1 && fourCC != DXT3 && fourCC != DXT5)
            fail("Unsupported compression type (only DXT1, DXT3 and DXT5 are supported)");
    } else if (!(pixelFlags & (rgb | isLuminance)) ||
               (bitsPerPixel != 8 && bitsPerPixel != 16 && bitsPerPixel != 24 && bitsPerPixel != 32)) {
        fail("The pixels of the DDS image are of a kind that is not supported");
    }
    if (faceSize() * faceCount > file.size() - size) fail("The DDS image is cut short");
}

std::size_t G_DdsHeader::levelSize(int level) const {
    const std::size_t w = std::max(width >> level, 1), h = std::max(height >> level, 1);
    if (fourCC) return (w + 3) / 4 * ((h + 3) / 4) * (fourCC == DXT1 ? 8 : 16);
    return w * h * std::size_t(bitsPerPixel / 8);
}

std::size_t G_DdsHeader::faceSize(int firstLevel) const {
    std::size_t sum = 0;
    for (int level = firstLevel; level < mipmapCount; ++level) sum += levelSize(level);
    return sum;
}

G_Image G_decodeDds(const G_DdsHeader& header, std::span<const std::uint8_t> file) {
    G_Image image(header.width * header.faceCount, header.height);
    image.setAlpha(header.alpha);
    const std::uint8_t* face = file.data() + G_DdsHeader::size;
    for (int i = 0; i < header.faceCount; ++i, face += header.faceSize())
        (header.fourCC ? decodeBlocks : decodePlain)(header, face, image, i * header.width);
    return image;
}
