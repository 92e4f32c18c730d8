#pragma once

#include "outside/mathgfx/Image.h"
#include "platform/direct3d/Texture.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace D {

// A picture that the device can draw with. Edges are powers of two up to 4096.
class Texture {
public:
    virtual ~Texture();
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;

    int getWidth() const { return m_width; }
    int getHeight() const { return m_height; }
    int getMemUsage() const { return m_memUsage; } // in bytes
    IDirect3DBaseTexture9* getD3DTexture() const { return m_texture.get(); }

    static bool isLegalTextureSize(int size);
    static bool isLegalTextureSize(int width, int height);
    // Lowers a count to the levels that there are down to 1 x 1.
    static void clampMipmapCount(int& count, int width, int height, int depth);
    static int getBytesPerPixel(D3DFORMAT format); // 0 for formats without whole pixels
    // The first of a list, ended by D3DFMT_UNKNOWN, that the device supports.
    static D3DFORMAT getFormat(const D3DFORMAT* candidates, bool cube);
    // Makes a picture half as large, in place. An edge of 1 stays.
    static void halve(G_Color* pixels, int& width, int& height);
    // The alpha file may be empty; its red channel becomes the alpha of the colours.
    static void loadSource(G_Image* image, const std::string& colourFile, const std::string& alphaFile);

protected:
    using Pixels = std::vector<G_Color, R_Allocator<G_Color>>;
    using Surface = direct3d::Pointer<IDirect3DSurface9>;

    Texture();

    // For pictures of 32-bit pixels.
    static D3DFORMAT getColorFormat(bool alpha, bool cube);
    // Fills as many levels as the texture has, each from the one above it.
    void loadLevels(Pixels pixels, int width, int height, bool alpha,
                    const std::function<Surface(UINT level)>& surfaceOf);
    static void loadSurface(IDirect3DSurface9& surface, const G_Color* pixels, int width, int height,
                            bool alpha);
    // Sets the memory use and counts it.
    void calculateMemUsage(int width, int height, int depth, int levels, D3DFORMAT format);

    direct3d::Pointer<IDirect3DBaseTexture9> m_texture;
    int m_width = 0, m_height = 0;

private:
    int m_memUsage = 0;
};

// Makes a texture with an alpha channel: a cube map or a plain one, with all levels or only the first. The
// level library asks the program for such a function (KV_RenderTexture::setFactory).
std::shared_ptr<Texture> createTexture(const G_Image& image, bool cube, bool mipmaps);

} // namespace D
