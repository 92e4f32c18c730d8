/*
 * Writes a picture as a DDS texture, either into a byte vector or piece by piece to a callback.
 * The entry function checks the arguments and hands a source to a writer, which goes through the
 * faces and, within each, from the largest level to the smallest. Each level is read from the
 * source or derived from a larger one, then adjusted and encoded by format as DXT blocks, palette
 * indices or packed pixels. All output passes through one method, so the order of the calls is the
 * order of the data.
 */
#include "zoneforge/dds/DDSWriter.h"

#include "zoneforge/dds/DXTEncoder.h"
#include "zoneforge/dds/MipChain.h"
#include "zoneforge/dds/MipEdits.h"
#include "zoneforge/dds/PaletteQuantiser.h"
#include "zoneforge/dds/PixelFormats.h"
#include "zoneforge/dds/TextureSource.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <new>
#include <stdexcept>

namespace zoneforge {
namespace {

constexpr int SmallestBlock = 4;

DXTColour colourWeights(bool isUniform) {
    DXTColour weights = isUniform ? DXTColour{1, 1, 1} : DXTColour{0.309, 0.609, 0.082};
    const double length = std::hypot(weights[0], weights[1], weights[2]);
    // Scales the weights to length 1, so that errors are on the same scale for both sets. The
    // uneven set becomes about 0.449, 0.885 and 0.119.
    for (double& weight : weights) weight /= length;
    return weights;
}

std::uint32_t encodeTypeOf(DDSTextureFormat format) {
    switch (format) {
    case TF_DXT1A:
        return DXT_ALPHA_COMPARE;
    case TF_DXT3:
        return DXT_EXPLICIT_ALPHA;
    case TF_DXT5:
        return DXT_INTERPOLATED_ALPHA;
    default:
        return DXT_OPAQUE;
    }
}

// What a small level lacks to a whole block is black and transparent.
DDSWorkImage fillBlock(const DDSWorkImage& image) {
    // Only a short side grows: 2 by 8 becomes 4 by 8, with the picture in the upper left corner.
    DDSWorkImage block(std::max(image.width, SmallestBlock), std::max(image.height, SmallestBlock));
    for (int y = 0; y < image.height; ++y) std::copy_n(&image.at(0, y), image.width, &block.at(0, y));
    return block;
}

class TextureWriter {
public:
    // The format must be known to findFormat, as its result is used without a check here;
    // writeDDSTexture sees to that. Source and options are held by reference and must outlive the
    // writer.
    TextureWriter(const TextureSource& source, const DDSWriteOptions& options, DDSOutputCallback callback)
        : m_source(source), m_options(options), m_callback(callback), m_format(*findFormat(options.format)),
          m_weights(colourWeights(options.uniformWeights)) {
        // The number of levels down to a single pixel, by the longer side: 256 by 64 gives 9. A
        // requested count of 20 is cut to that, and one of 0 leaves only the picture itself.
        const int all = std::bit_width(unsigned(std::max(source.getWidth(), source.getHeight())));
        if (options.mipMode == MIP_USE_EXISTING) m_levelCount = all;
        if (options.mipMode == MIP_GENERATE) m_levelCount = std::clamp(options.mipCount, 0, all);
    }

    std::vector<std::uint8_t> write() {
        // A callback gets no header, only the levels. The bytes are moved out at the end, so a
        // writer serves for one call.
        if (!m_callback) writeHeader();
        for (int face = 0; face < m_source.getFaceCount(); ++face) writeFace(face);
        return std::move(m_file);
    }

private:
    void writeHeader();
    void writeFace(int face);
    void writeLevel(const DDSWorkImage& image, int level);
    void put(const void* data, int level, std::size_t size) {
        if (m_callback) return m_callback(data, level, int(size));
        const auto* const bytes = static_cast<const std::uint8_t*>(data);
        m_file.insert(m_file.end(), bytes, bytes + size);
    }

    const TextureSource& m_source;
    const DDSWriteOptions& m_options;
    const DDSOutputCallback m_callback;
    const DDSFormatRecord& m_format;
    const DXTColour m_weights;
    int m_levelCount = 0; // 0 when there is only the picture itself
    std::vector<PaletteColour> m_palette;
    std::vector<std::uint8_t> m_file;
};

void TextureWriter::writeHeader() {
    constexpr std::uint32_t plainFlags = 0x81007, levelFlags = 0xA1007, plainCaps = 0x1000,
                            levelCaps = 0x401008;
    const bool hasLevels = m_options.mipMode == MIP_GENERATE || m_options.mipMode == MIP_USE_EXISTING;
    const auto width = std::uint32_t(m_source.getWidth()), height = std::uint32_t(m_source.getHeight());

    // 32 fields of four bytes make 128: the letters and the 124 bytes that the second field
    // announces. They are copied out as they lie in memory, which is the file's order on a
    // little-endian machine.
    std::uint32_t fields[32] = {}; // with the four letters in front
    std::memcpy(&fields[0], "DDS ", 4);
    fields[1] = 124;
    fields[2] = hasLevels ? levelFlags : plainFlags;
    fields[3] = height;
    fields[4] = width;
    // The size of the largest level alone. For DXT it is computed from the sides, so the surface
    // has neither pitch nor pixels.
    fields[5] = m_format.isDXT() ? std::uint32_t(dxtSurfaceSize({int(width), int(height), 0, nullptr},
                                                                encodeTypeOf(m_format.format)))
                                 : width * height * std::uint32_t(m_format.pixelSize);
    fields[7] = std::uint32_t(m_levelCount);
    fields[19] = 32;
    fields[20] = m_format.flags;
    fields[21] = m_format.fourCC;
    fields[22] = m_format.bitCount;
    fields[23] = m_format.redMask;
    fields[24] = m_format.greenMask;
    fields[25] = m_format.blueMask;
    fields[26] = m_format.alphaMask;
    fields[27] = hasLevels ? levelCaps : plainCaps;
    // Six faces make a cube map, and the bits name it and all its sides.
    fields[28] = m_source.getFaceCount() == 6 ? 0xFE00 : 0;
    std::memcpy(&fields[29], "DDSX", 4);
    fields[30] = fields[31] = 0xFFFFFFFF;
    put(fields, 0, sizeof fields);
}

void TextureWriter::writeFace(int face) {
    DDSWorkImage image = m_source.read(face, 0);
    prepareSourceLevel(image, m_options);
    std::vector<DDSWorkImage> chain;
    if (m_options.mipMode == MIP_GENERATE && m_levelCount > 1) {
        // A copy, because the first level is still to be written with the alpha it has. The chain
        // is built before the loop, so dithering the first level doesn't reach the smaller ones
        // made here.
        DDSWorkImage whole = image;
        // What has no alpha of its own is opaque below its border.
        if (!m_source.hasAlpha())
            for (DDSPixel& pixel : whole.pixels) pixel[3] = 255;
        chain = makeMipChain(whole, m_options.mipFilter, m_levelCount - 1);
    }

    // Each face has its own palette, which the first level settles and the smaller ones share.
    m_palette.clear();
    LevelFade fade(m_options);
    for (int level = 0;; ++level) {
        if (m_options.ditherLevels) ditherImage(image, m_options.format);
        writeLevel(image, level);
        // Checked after writing, so a level count of 0 still writes the picture once.
        if (level + 1 >= m_levelCount) return;

        if (m_source.hasLevel(level + 1)) {
            image = m_source.read(face, level + 1);
            prepareSourceLevel(image, m_options);
        } else {
            // The chain starts below the picture, so chain[0] is level 1. Where it has no such
            // level, the image just written is halved, with whatever dithering, border and fading
            // it already has.
            image = std::size_t(level) < chain.size() ? std::move(chain[std::size_t(level)])
                                                      : averageSquares(image, m_options.binaryAlpha);
            drawBorders(image, m_options);
        }
        if (level + 1 >= m_options.fadeStart) fade.apply(image);
        // Comes last, since averaging and fading can leave normals that no longer have length 1.
        if (m_options.normalMap) renormalise(image);
    }
}

void TextureWriter::writeLevel(const DDSWorkImage& image, int level) {
    if (m_format.isDXT()) {
        // Calls itself at most once, as no side is too short after filling.
        if (std::min(image.width, image.height) < SmallestBlock) return writeLevel(fillBlock(image), level);
        const DXTSurface surface{image.width, image.height, image.width * 4, image.pixels[0].data()};
        const std::vector<std::uint8_t> blocks =
            encodeDXTSurface(surface, encodeTypeOf(m_format.format), m_weights);
        return put(blocks.data(), level, blocks.size());
    }
    if (m_format.format == TF_P8) {
        const std::vector<std::uint8_t> indices = quantiseToPalette(image, m_palette, m_options.ditherSource);
        // The palette goes out once for each face, ahead of the first indices. It always has 256
        // entries of four bytes; those not used stay 0.
        if (level == 0) {
            std::array<std::array<std::uint8_t, 4>, 256> stored{};
            for (std::size_t i = 0; i < m_palette.size(); ++i)
                for (std::size_t c = 0; c < 4; ++c) stored[i][c] = std::uint8_t(m_palette[i][c]);
            put(stored.data(), 0, sizeof stored);
        }
        return put(indices.data(), level, indices.size());
    }
    const std::vector<std::uint8_t> packed = packPixels(m_format.format, image);
    put(packed.data(), level, packed.size());
}

} // namespace

int writeDDSTexture(const std::uint8_t* pixels, int width, int height, int pitch,
                    const DDSWriteOptions& options, int channels, std::vector<std::uint8_t>* file,
                    DDSOutputCallback callback) {
    if (!pixels) return DDS_ERR_NO_PIXELS;
    if (channels != 3 && channels != 4) return DDS_ERR_CHANNELS;
    const DDSFormatRecord* const format = findFormat(options.format);
    if (!format) return DDS_ERR_FORMAT;

    const TextureSource source(pixels, width, height, pitch, channels, options);
    // The sign is tested first, because a negative side would turn into a large unsigned number.
    const auto isPowerOf2 = [](int side) { return side > 0 && std::has_single_bit(unsigned(side)); };
    // The size is the one that the source reports, which need not be the one passed in. Sides that
    // are powers of 2 stay so when halved, so each level is made of whole blocks until a side
    // drops below 4.
    if ((format->isDXT() || options.resizeMode != RESIZE_NONE) &&
        !(isPowerOf2(source.getWidth()) && isPowerOf2(source.getHeight())))
        return DDS_ERR_NOT_POW2;
    if (source.getWidth() < 1 || source.getHeight() < 1) return DDS_ERR_NO_PIXELS;

    try {
        const std::vector<std::uint8_t> written = TextureWriter(source, options, callback).write();
        // Added only once everything is written, so running out of memory on the way leaves the
        // caller's vector as it was. With a callback there is nothing to add, and the pieces
        // already handed over stay with it.
        if (file) file->insert(file->end(), written.begin(), written.end());
    } catch (const std::bad_alloc&) {
        R_throw<DDSException>("Not enough memory");
    } catch (const std::length_error&) {
        R_throw<DDSException>("Not enough memory");
    }
    return 0;
}

} // namespace zoneforge
