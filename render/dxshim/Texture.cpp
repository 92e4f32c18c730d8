/*
 * Holds what plain and cube textures have in common: choosing a format, preparing pictures,
 * filling mipmap levels and accounting for memory. Loading goes from loadSource to pixels in
 * memory, then through loadLevels, which shrinks them with halve and passes each level to
 * loadSurface. Each texture enters itself in the shared statistics when it is made and takes
 * itself out when destroyed.
 */
#include "render/dxshim/Texture.h"

#include "platform/direct3d/Utilities.h"
#include "render/dxshim/ColorTexture.h"
#include "render/dxshim/CubeTexture.h"
#include "render/dxshim/Device.h"
#include "render/dxshim/Stats.h"

#include <algorithm>
#include <bit>

static constexpr int largestEdge = 4096;

D::Texture::Texture() { Stats::getInstance()->add(Stats::TextureCount, 1); }

D::Texture::~Texture() {
    Stats::getInstance()->sub(Stats::TextureCount, 1);
    // Still 0 if calculateMemUsage was never reached, so a texture whose construction stopped
    // early subtracts nothing.
    Stats::getInstance()->sub(Stats::TextureBytes, m_memUsage);
}

bool D::Texture::isLegalTextureSize(int size) {
    // The lower bound comes first because the bit test works on unsigned numbers, where the lowest
    // int would pass as a power of two.
    return size >= 1 && size <= largestEdge && std::has_single_bit(unsigned(size));
}

bool D::Texture::isLegalTextureSize(int width, int height) {
    return isLegalTextureSize(width) && isLegalTextureSize(height);
}

void D::Texture::clampMipmapCount(int& count, int width, int height, int depth) {
    const int largest = std::max({width, height, depth});
    // The longest edge decides, since the shorter ones stay at 1 while it shrinks. 256 x 16 has
    // nine levels, as 256 is nine bits wide. If the longest edge isn't legal, the count stays as
    // it was.
    if (isLegalTextureSize(largest)) count = std::min(count, int(std::bit_width(unsigned(largest))));
}

int D::Texture::getBytesPerPixel(D3DFORMAT format) {
    switch (format) {
    case D3DFMT_A8R8G8B8:
    case D3DFMT_X8R8G8B8:
    case D3DFMT_A2B10G10R10:
    case D3DFMT_G16R16:
    case D3DFMT_X8L8V8U8:
    case D3DFMT_Q8W8V8U8:
    case D3DFMT_V16U16:
    case D3DFMT_A2W10V10U10:
    case D3DFMT_D32:
    case D3DFMT_D24S8:
    case D3DFMT_D24X8:
    case D3DFMT_D24X4S4:
    case D3DFMT_INDEX32:
        return 4;
    case D3DFMT_R8G8B8:
        return 3;
    case D3DFMT_R5G6B5:
    case D3DFMT_X1R5G5B5:
    case D3DFMT_A1R5G5B5:
    case D3DFMT_A4R4G4B4:
    case D3DFMT_A8R3G3B2:
    case D3DFMT_X4R4G4B4:
    case D3DFMT_A8P8:
    case D3DFMT_A8L8:
    case D3DFMT_V8U8:
    case D3DFMT_L6V5U5:
    case D3DFMT_D16_LOCKABLE:
    case D3DFMT_D15S1:
    case D3DFMT_D16:
    case D3DFMT_INDEX16:
        return 2;
    case D3DFMT_R3G3B2:
    case D3DFMT_A8:
    case D3DFMT_P8:
    case D3DFMT_L8:
    case D3DFMT_A4L4:
        return 1;
    default:
        return 0;
    }
}

D3DFORMAT D::Texture::getFormat(const D3DFORMAT* candidates, bool cube) {
    const Caps* caps = Device::getInstance()->getCaps();
    // The order of the list is the order of preference. The end mark must be there, as nothing
    // else stops the loop before the throw.
    for (; *candidates != D3DFMT_UNKNOWN; ++candidates)
        if (cube ? caps->checkCubeTextureFormat(*candidates) : caps->checkTextureFormat(*candidates))
            return *candidates;
    R_throw<Exception_UnsupportedTextureFormat>();
}

D3DFORMAT D::Texture::getColorFormat(bool alpha, bool cube) {
    static constexpr D3DFORMAT withAlpha[] = {D3DFMT_A8R8G8B8, D3DFMT_UNKNOWN};
    // Without alpha, a format that has the channel will still do; with alpha, there is no
    // substitute.
    static constexpr D3DFORMAT withoutAlpha[] = {D3DFMT_X8R8G8B8, D3DFMT_A8R8G8B8, D3DFMT_R8G8B8,
                                                 D3DFMT_UNKNOWN};
    return getFormat(alpha ? withAlpha : withoutAlpha, cube);
}

void D::Texture::halve(G_Color* pixels, int& width, int& height) {
    const int halfWidth = std::max(width / 2, 1), halfHeight = std::max(height / 2, 1);
    G_Color* to = pixels;
    // Working in place is possible because writing never overtakes reading: result (x, y) goes to
    // y * halfWidth + x, while its sources start at 2 * y * width + 2 * x.
    for (int y = 0; y < halfHeight; ++y) {
        const G_Color* upper = pixels + std::ptrdiff_t(2 * y) * width;
        // With a single row or column the same pixel is taken twice, so the mean is that of the
        // two pixels left.
        const G_Color* lower = height > 1 ? upper + width : upper;
        for (int x = 0; x < halfWidth; ++x) {
            const int left = 2 * x, right = width > 1 ? left + 1 : left;
            const auto mean = [&](std::uint8_t G_Color::*channel) {
                // The sum is an int and can't overflow a byte; the division rounds down, so 255,
                // 255, 255 and 254 give 254.
                return std::uint8_t((upper[left].*channel + upper[right].*channel + lower[left].*channel +
                                     lower[right].*channel) /
                                    4);
            };
            *to++ = {mean(&G_Color::r), mean(&G_Color::g), mean(&G_Color::b), mean(&G_Color::a)};
        }
    }
    // Changed only now, because the loops still need the old width to find their rows.
    width = halfWidth;
    height = halfHeight;
}

void D::Texture::loadSource(G_Image* image, const std::string& colourFile, const std::string& alphaFile) {
    *image = G_Image(colourFile.c_str());
    if (alphaFile.empty()) return;
    const G_Image alpha(G_Image(alphaFile.c_str()), true);
    *image = G_Image(*image, true);
    // Must come before the copying, which uses one index for both pictures.
    if (alpha.getWidth() != image->getWidth() || alpha.getHeight() != image->getHeight())
        R_throw<Exception_TextureImageSizesDiffer>(colourFile, alphaFile);
    const auto count = std::ptrdiff_t(image->getWidth()) * image->getHeight();
    for (std::ptrdiff_t i = 0; i < count; ++i) image->getPixels()[i].a = alpha.getPixels()[i].r;
    image->setAlpha(true);
}

void D::Texture::loadSurface(IDirect3DSurface9& surface, const G_Color* pixels, int width, int height,
                             bool alpha) {
    const RECT whole{0, 0, width, height};
    // The format without alpha makes Direct3D ignore the fourth byte and treat the pixels as
    // opaque. Rows follow each other without padding, and no filter means no scaling.
    check(D3DXLoadSurfaceFromMemory(&surface, nullptr, pixels, alpha ? D3DFMT_A8R8G8B8 : D3DFMT_X8R8G8B8,
                                    UINT(width) * sizeof(G_Color), &whole, D3DX_FILTER_NONE),
          "D3DXLoadSurfaceFromMemory failed");
}

void D::Texture::loadLevels(Pixels pixels, int width, int height, bool alpha,
                            const std::function<Surface(UINT level)>& surfaceOf) {
    // The texture itself says how many levels to fill. The pixels were passed by value because
    // halve overwrites them.
    for (DWORD level = 0; level < m_texture->GetLevelCount(); ++level) {
        // Halving before loading keeps level 0 as it came: 8 x 2 is followed by 4 x 1, 2 x 1 and 1
        // x 1.
        if (level > 0) halve(pixels.data(), width, height);
        loadSurface(*surfaceOf(level), pixels.data(), width, height, alpha);
    }
}

void D::Texture::calculateMemUsage(int width, int height, int depth, int levels, D3DFORMAT format) {
    const bool isDxt1 = format == D3DFMT_DXT1;
    const bool isBlocks = isDxt1 || format == D3DFMT_DXT2 || format == D3DFMT_DXT3 || format == D3DFMT_DXT4 ||
                          format == D3DFMT_DXT5;
    m_memUsage = 0;
    for (int level = 0; level < levels; ++level) {
        // Compressed formats store whole blocks of 4 x 4 pixels, even for a level of 1 x 1.
        const int smallest = isBlocks ? 4 : 1;
        const int pixels = std::max(width >> level, smallest) * std::max(height >> level, smallest) *
                           std::max(depth >> level, 1);
        // DXT1 takes half a byte per pixel, the other compressed formats one byte. An 8 x 8 DXT1
        // texture with four levels takes 32 + 8 + 8 + 8 = 56 bytes.
        m_memUsage += isDxt1 ? pixels / 2 : isBlocks ? pixels : pixels * getBytesPerPixel(format);
    }
    Stats::getInstance()->add(Stats::TextureBytes, m_memUsage);
}

std::shared_ptr<D::Texture> D::createTexture(const G_Image& image, bool cube, bool mipmaps) {
    // The largest legal edge, 4096, has 13 levels.
    const int levels = mipmaps ? 16 : 1; // more than any texture has
    Texture* texture = cube ? static_cast<Texture*>(R_new<CubeTexture>(&image, true, levels))
                            : R_new<ColorTexture>(&image, true, levels);
    // The deleter has to match R_new; shared_ptr would otherwise use plain delete.
    return {texture, R_delete<Texture>};
}
