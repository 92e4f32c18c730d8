/*
 * Turns rows of pixels from one layout of channels into another. Layouts that agree are copied row
 * by row; otherwise each channel gets a table, and each pixel is split by the source's masks and
 * joined again from four entries. The entries are already shifted into the target's place, so a
 * channel costs the inner loop only a mask, a shift and a look-up.
 */
#include "outside/enginecore/driver/Driver.h"

#include <bit>
#include <cstring>
#include <vector>

namespace {

// What each value of a source's channel becomes in the target's pixel.
class Channel {
public:
    Channel(std::uint32_t from, std::uint32_t to, std::uint32_t missing)
        : m_mask(from), m_shift(from ? std::countr_zero(from) : 0) {
        // In 64 bits, so that neither the size of the table nor the product below overflows with a
        // wide mask.
        const std::uint64_t highest = from >> m_shift;
        const int targetShift = to ? std::countr_zero(to) : 0;
        const std::uint64_t targetHighest = to >> targetShift;
        m_values.resize(highest + 1);
        // Without this channel in the source the mask is zero and each pixel reads entry 0. All
        // ones, as given for alpha, become the target's full mask.
        if (!highest) m_values[0] = missing & to;
        // Adding half the divisor rounds to the nearest: 16 of 31 becomes (16 * 255 + 15) / 31 =
        // 132 of 255. Entry 0 is zero from the resize.
        for (std::uint64_t i = 1; i <= highest; ++i)
            m_values[i] = std::uint32_t((i * targetHighest + highest / 2) / highest) << targetShift;
    }
    std::uint32_t operator()(std::uint32_t pixel) const { return m_values[(pixel & m_mask) >> m_shift]; }

private:
    std::uint32_t m_mask;
    int m_shift;
    std::vector<std::uint32_t> m_values;
};

} // namespace

void P_Driver::convertTexture(const P_TextureFormat& sourceFormat, const void* source, int sourcePitch,
                              const P_TextureFormat& targetFormat, void* target, int targetPitch, int width,
                              int height) {
    const int sourceBytes = sourceFormat.bitsPerPixel / 8, targetBytes = targetFormat.bitsPerPixel / 8;
    const auto* from = static_cast<const std::uint8_t*>(source);
    auto* to = static_cast<std::uint8_t*>(target);
    // A target without alpha ignores those bits, so a different alpha mask alone needs no
    // conversion.
    const bool same = sourceBytes == targetBytes && sourceFormat.redMask == targetFormat.redMask &&
                      sourceFormat.greenMask == targetFormat.greenMask &&
                      sourceFormat.blueMask == targetFormat.blueMask &&
                      (sourceFormat.alphaMask == targetFormat.alphaMask || !targetFormat.alphaMask);
    if (same) {
        for (int y = 0; y < height; ++y, from += sourcePitch, to += targetPitch)
            std::memcpy(to, from, std::size_t(width) * sourceBytes);
        return;
    }

    const Channel red(sourceFormat.redMask, targetFormat.redMask, 0),
        green(sourceFormat.greenMask, targetFormat.greenMask, 0),
        blue(sourceFormat.blueMask, targetFormat.blueMask, 0),
        alpha(sourceFormat.alphaMask, targetFormat.alphaMask, ~0u); // opaque
    for (int y = 0; y < height; ++y, from += sourcePitch, to += targetPitch) {
        const std::uint8_t* sourcePixel = from;
        std::uint8_t* targetPixel = to;
        for (int x = 0; x < width; ++x) {
            std::uint32_t pixel = 0;
            // The lowest byte comes first, which also reads pixels of three bytes without touching
            // the next one.
            for (int i = 0; i < sourceBytes; ++i) pixel |= std::uint32_t(*sourcePixel++) << 8 * i;
            pixel = red(pixel) | green(pixel) | blue(pixel) | alpha(pixel);
            for (int i = 0; i < targetBytes; ++i) *targetPixel++ = std::uint8_t(pixel >> 8 * i);
        }
    }
}
