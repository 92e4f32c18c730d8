/*
 * Compresses a surface into DXT blocks of 4 x 4 pixels: 8 bytes of colour, behind 8 bytes of alpha
 * where the type asks for them. encodeDXTSurface sizes the output and spreads the rows of blocks
 * over threads, which share one constant BlockEncoder and write to separate parts of the buffer.
 * The encoder gathers a block's pixels, lets fitAlphas and fitColours choose ends and indices, and
 * packs these through a pointer that moves on from the alpha to the colours.
 */
#include "zoneforge/dds/DXTEncoder.h"

#include "zoneforge/dds/AlphaFit.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace zoneforge {
namespace {

class Channel {
public:
    // A mask of 0xFF00 gives a shift of 8 and a highest value of 255. An empty mask gets 1
    // instead, so that the division below stays defined and the channel reads 0.
    explicit Channel(std::uint32_t mask)
        : m_mask(mask), m_shift(mask ? std::countr_zero(mask) : 0), m_highest(mask ? mask >> m_shift : 1) {}
    std::uint32_t bitsOf(std::uint32_t pixel) const { return (pixel & m_mask) >> m_shift; }
    double operator()(std::uint32_t pixel) const { return double(bitsOf(pixel)) / m_highest; }
    // Above which an alpha is opaque.
    std::uint32_t middle() const { return std::uint32_t(std::uint64_t(m_highest) * 128 / 255); }

private:
    std::uint32_t m_mask;
    int m_shift;
    std::uint32_t m_highest;
};

void writeLittle(std::uint64_t value, int bytes, std::uint8_t*& to) {
    for (int i = 0; i < bytes; ++i) *to++ = std::uint8_t(value >> 8 * i);
}

class BlockEncoder {
public:
    BlockEncoder(const DXTSurface& surface, std::uint32_t encodeType, const DXTColour& weights)
        : m_surface(surface), m_type(encodeType), m_weights(weights) {
        for (double& weight : m_weights) weight = std::max(weight, 0.0);
    }

    void encode(int left, int top, std::uint8_t* to) const {
        Block block;
        // Blocks at the right and lower edges hold fewer pixels: a width of 10 leaves 2 columns at
        // left = 8. The other slots stay 0, and has() leaves them out.
        block.columns = std::min(4, m_surface.width - left);
        block.rows = std::min(4, m_surface.height - top);
        for (int y = 0; y < block.rows; ++y)
            for (int x = 0; x < block.columns; ++x) block.pixels[4 * y + x] = pixelAt(left + x, top + y);
        if (m_type & DXT_EXPLICIT_ALPHA)
            writeExplicitAlpha(block, to);
        else if (m_type & DXT_INTERPOLATED_ALPHA)
            writeInterpolatedAlpha(block, to);
        writeColours(block, to);
    }

private:
    struct Block {
        int columns, rows; // inside the surface
        std::array<std::uint32_t, 16> pixels{};

        bool has(int slot) const { return slot % 4 < columns && slot / 4 < rows; }
    };

    std::uint32_t pixelAt(int x, int y) const {
        const std::uint8_t* const row = m_surface.pixels + std::ptrdiff_t(y) * m_surface.pitch;
        if (m_surface.palette) return m_surface.palette[row[x]];
        std::uint32_t pixel;
        std::memcpy(&pixel, row + std::ptrdiff_t(x) * 4, 4);
        return pixel;
    }

    bool isTransparent(std::uint32_t pixel) const {
        switch (m_type & 0xFF) {
        case DXT_COLOUR_KEY: {
            // The key is compared as one number, not channel by channel. Palette entries lose
            // their top byte first; direct pixels are compared with all 32 bits.
            const std::uint32_t value = m_surface.palette ? pixel & 0xFFFFFF : pixel;
            return value >= m_surface.lowestKey && value <= m_surface.highestKey;
        }
        case DXT_ALPHA_COMPARE:
            // With 8 bits of alpha the middle is 128, so that 128 is still transparent and 129 is
            // opaque.
            return m_alpha.bitsOf(pixel) <= m_alpha.middle();
        default:
            return false;
        }
    }

    void writeExplicitAlpha(const Block& block, std::uint8_t*& to) const {
        std::uint64_t bits = 0;
        for (int slot = 0; slot < 16; ++slot)
            if (block.has(slot)) bits |= std::uint64_t(m_alpha(block.pixels[slot]) * 15 + 0.5) << 4 * slot;
        writeLittle(bits, 8, to);
    }

    void writeInterpolatedAlpha(const Block& block, std::uint8_t*& to) const {
        std::array<double, 16> alphas;
        std::size_t count = 0;
        // The fit gets the pixels inside the surface without gaps and returns its indices in that
        // order, so the second loop must skip the same slots and count from 0 again.
        for (int slot = 0; slot < 16; ++slot)
            if (block.has(slot)) alphas[count++] = m_alpha(block.pixels[slot]);
        const DXTAlphaBlock fit =
            fitAlphas({alphas.data(), count}, m_type & DXT_KEEP_ZERO_ALPHA, m_type & DXT_KEEP_FULL_ALPHA);
        std::uint64_t bits = 0;
        count = 0;
        for (int slot = 0; slot < 16; ++slot)
            if (block.has(slot)) bits |= std::uint64_t(fit.indices[count++]) << 3 * slot;
        *to++ = fit.ends[0];
        *to++ = fit.ends[1];
        writeLittle(bits, 6, to);
    }

    void writeColours(const Block& block, std::uint8_t*& to) const;

    const DXTSurface& m_surface;
    const std::uint32_t m_type;
    DXTColour m_weights;
    // These read m_surface while they are initialised, so they must stay declared after it.
    const Channel m_red{m_surface.redMask}, m_green{m_surface.greenMask}, m_blue{m_surface.blueMask},
        m_alpha{m_surface.alphaMask};
};

// A reader tells by the order of the ends whether a block has four colours, or three and transparency.
void BlockEncoder::writeColours(const Block& block, std::uint8_t*& to) const {
    constexpr int Transparent = 3;
    std::array<DXTColour, 16> samples;
    std::array<int, 16> slots;
    std::size_t count = 0;
    for (int slot = 0; slot < 16; ++slot) {
        const std::uint32_t pixel = block.pixels[slot];
        if (!block.has(slot) || isTransparent(pixel)) continue;
        slots[count] = slot;
        samples[count++] = {m_red(pixel), m_green(pixel), m_blue(pixel)};
    }

    DXTColourBlock fit;
    if (count) {
        // A block with its own alpha is read with four colours, so the fit may not choose three.
        // Without it, a transparent pixel needs index 3 and forces three colours, while an opaque
        // block leaves the choice to the fit.
        const bool hasOwnAlpha = m_type & (DXT_EXPLICIT_ALPHA | DXT_INTERPOLATED_ALPHA);
        fit = fitColours({samples.data(), count}, m_weights,
                         hasOwnAlpha                                        ? DXTPalette::Four
                         : count == std::size_t(block.columns * block.rows) ? DXTPalette::ThreeOrFour
                                                                            : DXTPalette::Three);
    } else {
        fit.paletteSize = 3;
    }
    auto& [first, second] = fit.ends;
    // Equal ends would read as three colours even where four were fitted. One end is moved by one
    // and the pixels are pointed at the other: 0x1234 twice under DXT_COLOUR_KEY becomes 0x1235
    // and 0x1234, and index 1 still gives 0x1234.
    if (first == second) {
        const bool isAlphaCompare = (m_type & 0xFF) == DXT_ALPHA_COMPARE;
        ++(isAlphaCompare ? second : first);
        fit.indices.fill(isAlphaCompare ? 0 : 1);
        if (isAlphaCompare) fit.paletteSize = 3;
    }
    // Four colours need the first end to be the greater one, three need the reverse. A swap
    // exchanges indices 0 and 1, and with four colours 2 and 3 as well; with three, index 2 is the
    // middle and stays.
    if ((second < first) == (fit.paletteSize == 3)) {
        std::swap(first, second);
        for (std::uint8_t& index : fit.indices)
            if (index < 2 || fit.paletteSize == 4) index ^= 1;
    }

    std::uint32_t bits = 0;
    for (int slot = 0; slot < 16; ++slot) bits |= std::uint32_t(Transparent) << 2 * slot;
    // XOR replaces the 3 that is already there: for index 1, 3 ^ 1 = 2 and 3 ^ 2 = 1. Slots
    // without a sample keep 3.
    for (std::size_t i = 0; i < count; ++i)
        bits ^= std::uint32_t(Transparent ^ fit.indices[i]) << 2 * slots[i];
    writeLittle(first, 2, to);
    writeLittle(second, 2, to);
    writeLittle(bits, 4, to);
}

std::size_t blockSize(std::uint32_t encodeType) {
    return encodeType & (DXT_EXPLICIT_ALPHA | DXT_INTERPOLATED_ALPHA) ? 16 : 8;
}

} // namespace

std::size_t dxtSurfaceSize(const DXTSurface& surface, std::uint32_t encodeType) {
    return blockSize(encodeType) * ((std::size_t(surface.width) + 3) / 4) *
           ((std::size_t(surface.height) + 3) / 4);
}

std::vector<std::uint8_t> encodeDXTSurface(const DXTSurface& surface, std::uint32_t encodeType,
                                           const DXTColour& weights) {
    const BlockEncoder encoder(surface, encodeType, weights);
    std::vector<std::uint8_t> blocks(dxtSurfaceSize(surface, encodeType));
    const int columns = (surface.width + 3) / 4, rows = (surface.height + 3) / 4;
    tbb::parallel_for(0, rows, [&](int row) {
        std::uint8_t* to = blocks.data() + std::size_t(row) * std::size_t(columns) * blockSize(encodeType);
        for (int column = 0; column < columns; ++column, to += blockSize(encodeType))
            encoder.encode(4 * column, 4 * row, to);
    });
    return blocks;
}

} // namespace zoneforge
