/*
 * Makes a managed Direct3D texture from a picture in memory or from files. init() hands DDS data
 * to D3DX and has other pictures loaded level by level; either way adopt() takes over the texture
 * and records its real size. surfaceOf() gives loadLevels the surface of each level.
 */
#include "render/dxshim/ColorTexture.h"

#include "platform/direct3d/Utilities.h"
#include "render/dxshim/Device.h"

D::ColorTexture::ColorTexture(const G_Image* image, bool alpha, int mipmaps) { init(*image, alpha, mipmaps); }

D::ColorTexture::ColorTexture(const std::string& colourFile, const std::string& alphaFile, int mipmaps) {
    G_Image image;
    loadSource(&image, colourFile, alphaFile);
    init(image, !alphaFile.empty(), mipmaps);
}

void D::ColorTexture::init(const G_Image& image, bool alpha, int mipmaps) {
    const int width = image.getWidth(), height = image.getHeight();
    if (!isLegalTextureSize(width, height)) R_throw<Exception_IllegalTextureSize>(width, height);
    if (image.isDdsFormat()) {
        // If D3DX cannot read the data, init() runs again on a converted copy, which must no
        // longer be in DDS form, or this would not end. For DDS data, mipmaps counts only on this
        // path.
        if (!loadFile(image)) init(G_Image(image, true), image.hasAlpha(), mipmaps);
        return;
    }

    clampMipmapCount(mipmaps, width, height, 1);
    IDirect3DTexture9* texture = nullptr;
    check(Device::getInstance()->getD3DDevice()->CreateTexture(UINT(width), UINT(height), UINT(mipmaps), 0,
                                                               getColorFormat(alpha, false), D3DPOOL_MANAGED,
                                                               &texture),
          "CreateTexture failed");
    adopt(texture);
    const G_Color* pixels = image.getPixels();
    loadLevels(Pixels(pixels, pixels + std::ptrdiff_t(width) * height), width, height, alpha,
               [&](UINT level) { return surfaceOf(level); });
}

bool D::ColorTexture::loadFile(const G_Image& image) {
    const G_Image::Buffer& file = image.getDdsFile();
    IDirect3DTexture9* texture = nullptr;
    const HRESULT result = D3DXCreateTextureFromFileInMemoryEx(
        Device::getInstance()->getD3DDevice(), file.data(), UINT(file.size()), D3DX_DEFAULT, D3DX_DEFAULT,
        D3DX_DEFAULT, 0, D3DFMT_UNKNOWN, D3DPOOL_MANAGED, D3DX_DEFAULT, D3DX_DEFAULT, &texture);
    // Only invalid data leads to the fallback; other failures go to check().
    if (result == D3DXERR_INVALIDDATA) return false;
    check(result, "D3DXCreateTextureFromFileInMemoryEx failed");
    adopt(texture);
    return true;
}

void D::ColorTexture::adopt(IDirect3DTexture9* texture) {
    // Ownership comes first, so the texture is released even if GetLevelDesc fails.
    m_texture = direct3d::Pointer<IDirect3DBaseTexture9>::adopt(texture);
    D3DSURFACE_DESC description;
    check(texture->GetLevelDesc(0, &description), "GetLevelDesc failed");
    m_width = int(description.Width);
    m_height = int(description.Height);
    calculateMemUsage(m_width, m_height, 1, int(texture->GetLevelCount()), description.Format);
}

D::Texture::Surface D::ColorTexture::surfaceOf(UINT level) const {
    Surface surface;
    // The cast holds because adopt() stores an IDirect3DTexture9. GetSurfaceLevel adds a
    // reference, which passes to the returned Surface.
    check(static_cast<IDirect3DTexture9*>(m_texture.get())->GetSurfaceLevel(level, surface.receive()),
          "GetSurfaceLevel failed");
    return surface;
}
