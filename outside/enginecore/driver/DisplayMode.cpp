/*
 * Collects what a driver reports about one screen mode and picks from it the pixel formats that
 * textures get. The driver's calls fill the lists; chooseTextureFormats then reads the linked
 * formats, fills the table behind getTextureFormat and logs the result. It has to run after the
 * last format is linked, since a later one leaves the table as it was. The two find functions
 * search the list itself and need no choice beforehand.
 */
#include "outside/enginecore/driver/DisplayMode.h"

#include "outside/enginecore/driver/Device.h"

#include <algorithm>
#include <bit>
#include <string>

P_DisplayMode::P_DisplayMode(int width, int height, int bitsPerPixel, std::uint32_t redMask,
                             std::uint32_t greenMask, std::uint32_t blueMask, unsigned format,
                             bool alphaTextures, bool compressedTextures)
    : m_width(width), m_height(height), m_bitsPerPixel(bitsPerPixel), m_redMask(redMask),
      m_greenMask(greenMask), m_blueMask(blueMask), m_format(format), m_alphaTextures(alphaTextures),
      m_compressedTextures(compressedTextures) {}

static void addOnce(std::vector<int>& values, int value) {
    if (std::find(values.begin(), values.end(), value) == values.end()) values.push_back(value);
}

void P_DisplayMode::addRefreshRate(int hertz) { addOnce(m_refreshRates, hertz); }
void P_DisplayMode::addMultiSampleMode(int samples) { addOnce(m_multiSampleModes, samples); }
// The order counts: the find functions return the first match, and of equally good formats the one
// linked first is chosen. Linking another can move the list's storage, which makes pointers from
// the find functions invalid.
void P_DisplayMode::linkTextureFormat(const P_TextureFormat& format) { m_textureFormats.push_back(format); }
void P_DisplayMode::linkZBufferFormat(int depthBits, int stencilBits, unsigned format) {
    m_depthFormats.push_back({depthBits, stencilBits, format});
}

void P_DisplayMode::setBumpSupport(bool bump, bool withLuminance, bool normalMaps) {
    m_bump = bump;
    m_bumpWithLuminance = withLuminance;
    m_bumpNormalMaps = normalMaps;
}

// Leaves out compressed and bump formats, and those that lack one of the three colours.
static bool isPlain(const P_TextureFormat& format) {
    return format.compression == P_TextureFormat::COMPRESSION_NONE &&
           format.bump == P_TextureFormat::BUMP_NONE && format.redMask && format.greenMask && format.blueMask;
}

// Whether pixels of at least so many bits are better made in the first format than in the second: in the
// smallest that is large enough, and of several in the one whose coarsest channel is finest.
static bool isBetter(const P_TextureFormat& a, const P_TextureFormat& b, int bits) {
    const bool aIsSmall = a.bitsPerPixel < bits, bIsSmall = b.bitsPerPixel < bits;
    if (aIsSmall != bIsSmall) return bIsSmall;
    // When both are large enough the smaller wins; when both are too small the larger does. With
    // 16 bits wanted, 16 beats 32; with 32 wanted, 24 beats 16.
    if (a.bitsPerPixel != b.bitsPerPixel) return (a.bitsPerPixel < b.bitsPerPixel) != aIsSmall;
    const auto coarsest = [](const P_TextureFormat& format) {
        int channel = 32;
        // An absent channel does not count, but alpha does: at 16 bits, 4-4-4-4 gives 4 and beats
        // 1-5-5-5, which gives 1.
        for (const std::uint32_t mask : {format.redMask, format.greenMask, format.blueMask, format.alphaMask})
            if (mask) channel = std::min(channel, std::popcount(mask));
        return channel;
    };
    return coarsest(a) > coarsest(b);
}

void P_DisplayMode::chooseTextureFormats() {
    static constexpr int wantedBits[] = {16, 24, 32};
    for (const PixelSize size : {MINIMUM, NORMAL, MAXIMUM}) {
        // Alpha comes first because the pass without it falls back on that result. If the only
        // plain format has alpha, both entries get it; if none has alpha, the alpha entry is a
        // default P_TextureFormat.
        for (const bool alpha : {true, false}) {
            const P_TextureFormat* best = nullptr;
            for (const P_TextureFormat& format : m_textureFormats)
                if (isPlain(format) && bool(format.alphaMask) == alpha &&
                    (!best || isBetter(format, *best, wantedBits[size])))
                    best = &format;
            // What needs no alpha can have one.
            m_used[size][alpha] = best ? *best : alpha ? P_TextureFormat() : m_used[size][true];
        }
    }

    std::string text = "texture formats:";
    for (const P_TextureFormat& format : m_textureFormats) text += ' ' + std::to_string(format.format);
    text += "\nused texture formats:";
    for (const auto& formats : m_used)
        for (const P_TextureFormat& format : formats) text += ' ' + std::to_string(format.format);
    text += "\n";
    if (supportsDXT1()) text += "DXT1 ";
    if (supportsDXT3()) text += "DXT3 ";
    if (supportsDXT5()) text += "DXT5 ";
    text += supportsDXT1() || supportsDXT3() || supportsDXT5() ? "\n" : "no compression\n";
    P_Device::runtimeVerbose(text.c_str()); // there are many modes
}

const P_TextureFormat* P_DisplayMode::findCompressedFormat(P_TextureFormat::Compression compression) const {
    for (const P_TextureFormat& format : m_textureFormats)
        if (format.compression == compression) return &format;
    return nullptr;
}

const P_TextureFormat* P_DisplayMode::findBumpFormat(P_TextureFormat::Bump bump) const {
    for (const P_TextureFormat& format : m_textureFormats)
        if (format.bump == bump) return &format;
    return nullptr;
}
