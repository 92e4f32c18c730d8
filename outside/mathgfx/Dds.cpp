/*
 * Reads the header of a DDS file and turns its largest level into plain pixels. The G_DdsHeader
 * constructor refuses kinds and lengths that the decoders cannot handle, and they read without
 * bounds checks of their own. levelSize and faceSize describe the layout, both for that length
 * check and for stepping from face to face. G_decodeDds then picks the block or the plain decoder
 * and places the faces next to each other.
 */
#include "outside/mathgfx/Dds.h"

#include "outside/dds/Blocks.h"
#include "outside/dds/Header.h"
#include "outside/mathgfx/ImageFormats.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

[[noreturn]] void fail(const char* reason) { R_throw<G_ImageLoaderException_DDSDecode>(reason); }

// `from` must point at the face's largest level; it moves on by one block for each 4 x 4 pixels.
// `left` is the column of the image where the face begins.
void decodeBlocks(const G_DdsHeader& header, const std::uint8_t* from, G_Image& image, int left) {
    dds::Block<std::uint8_t> block;
    for (int y = 0; y < header.height; y += 4) {
        for (int x = 0; x < header.width; x += 4, from += dds::blockSize(header.fourCC)) {
            dds::decodeBlock(header.fourCC, from, block);
            // A block is stored whole even where it reaches over the edge. With a width of 6 the
            // second block gives just 2 of its 4 columns.
            const int columns = std::min(4, header.width - x), rows = std::min(4, header.height - y);
            for (int row = 0; row < rows; ++row)
                std::transform(&block[4 * row], &block[4 * row] + columns, &image.getPixel(left + x, y + row),
                               [](const auto& p) { return G_Color(p[0], p[1], p[2], p[3]); });
        }
    }
}

// Stretches the bits under a mask to 0 to 255.
class Channel {
public:
    // A mask of 0 gets shift 0, since countr_zero would give 32 and shifting by that is undefined.
    // Its table then has the single entry 0.
    explicit Channel(std::uint32_t mask) : m_mask(mask), m_shift(mask ? std::countr_zero(mask) : 0) {
        const std::uint32_t highest = mask >> m_shift;
        if (highest > 0xFFFF) fail("A channel of the DDS image has too many bits");
        m_values.resize(highest + 1);
        // Half of the highest value is added to round to the nearest. For the mask 0xF800 the
        // shift is 11 and the highest value 31, so 16 becomes (4080 + 15) / 31 = 132.
        for (std::uint32_t i = 1; i <= highest; ++i)
            m_values[i] = std::uint8_t((i * 255 + highest / 2) / highest);
    }
    std::uint8_t operator()(std::uint32_t pixel) const { return m_values[(pixel & m_mask) >> m_shift]; }

private:
    std::uint32_t m_mask;
    int m_shift;
    // One entry for each number from 0 to the shifted mask, so a masked and shifted pixel stays
    // within it, even if the mask has gaps.
    std::vector<std::uint8_t> m_values;
};

void decodePlain(const G_DdsHeader& header, const std::uint8_t* from, G_Image& image, int left) {
    const int bytes = header.bitsPerPixel / 8;
    // With these masks the bytes lie as blue, green, red, alpha, just as in G_Color, and can be
    // copied. It goes row by row because the image may be several faces wide.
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
            // The lowest byte comes first in the file, whatever the size of the pixel.
            for (int i = 0; i < bytes; ++i) pixel |= std::uint32_t(from[i]) << 8 * i;
            const std::uint8_t r = red(pixel);
            // Luminance is found under the red mask and repeated in the other two channels. Alpha
            // starts at 255 here and stays so when there is no mask for it.
            to[x] = header.luminance ? G_Color(r, r, r) : G_Color(r, green(pixel), blue(pixel));
            if (header.alphaMask) to[x].a = alpha(pixel);
        }
    }
}

} // namespace

G_DdsHeader::G_DdsHeader(std::span<const std::uint8_t> file) {
    using dds::Header;
    const std::optional<Header> fields = Header::read(file);
    if (!fields) fail("The file is no DDS image");
    constexpr std::uint32_t longestSide = 1 << 16;
    // Subtracting 1 makes a side of 0 wrap to the largest unsigned number, so one comparison
    // refuses both 0 and sides above 65536.
    if (fields->width - 1 >= longestSide || fields->height - 1 >= longestSide)
        R_throw<G_ImageException_IllegalSize>(fields->width, fields->height);
    width = int(fields->width);
    height = int(fields->height);

    // The number of halvings down to 1 pixel, the full size included: 9 for a longest side of 256.
    // A larger claim in the file is cut to this, and 0 becomes 1.
    const int levels = std::bit_width(unsigned(std::max(width, height)));
    mipmapCount = fields->flags & Header::HasLevelCount
                      ? int(std::clamp<std::uint32_t>(fields->levelCount, 1, levels))
                      : 1;
    const std::uint32_t faces = fields->caps2 & Header::AllFaces;
    cube = faces || fields->caps2 & Header::CubeMap;
    // A cube map that names no faces is taken to have all six.
    faceCount = !cube ? 1 : faces ? std::popcount(faces) : 6;

    const std::uint32_t flags = fields->pixelFlags;
    // 0 is what later code takes as the sign of plain pixels, so a leftover value without its flag
    // must not get through.
    fourCC = flags & Header::HasFourCC ? fields->fourCC : 0;
    bitsPerPixel = int(fields->bitsPerPixel);
    luminance = flags & Header::Luminance;
    redMask = fields->redMask, greenMask = fields->greenMask, blueMask = fields->blueMask;
    alphaMask = flags & Header::HasAlpha ? fields->alphaMask : 0;
    alpha = fourCC == DXT3 || fourCC == DXT5 || flags & Header::HasAlpha;

    if (flags & Header::HasFourCC) {
        if (fourCC != DXT1 && fourCC != DXT3 && fourCC != DXT5)
            fail("Unsupported compression type (only DXT1, DXT3 and DXT5 are supported)");
    } else if (!(flags & (Header::RGB | Header::Luminance)) ||
               (bitsPerPixel != 8 && bitsPerPixel != 16 && bitsPerPixel != 24 && bitsPerPixel != 32)) {
        fail("The pixels of the DDS image are of a kind that is not supported");
    }
    // Comes last because faceSize needs the sides, the level count and the pixel kind set above.
    if (faceSize() * faceCount > file.size() - size) fail("The DDS image is cut short");
}

std::size_t G_DdsHeader::levelSize(int level) const {
    // The shorter side reaches 0 before the longer one does, but a level keeps at least one pixel
    // each way. Blocks are rounded up: 6 x 6 pixels take 2 x 2 blocks.
    const std::size_t w = std::max(width >> level, 1), h = std::max(height >> level, 1);
    if (fourCC) return (w + 3) / 4 * ((h + 3) / 4) * dds::blockSize(fourCC);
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
    // The step covers a face with its smaller levels, which are skipped. Faces 64 wide start at
    // columns 0, 64, 128 and so on.
    for (int i = 0; i < header.faceCount; ++i, face += header.faceSize())
        (header.fourCC ? decodeBlocks : decodePlain)(header, face, image, i * header.width);
    return image;
}
