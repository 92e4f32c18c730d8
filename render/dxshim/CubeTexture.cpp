/*
 * Fills a cube map either straight from a DDS file in memory or from the pixels of a strip. Both
 * constructors lead to init, which checks the size first, then tries loadFile for DDS images and
 * cuts the faces out of all others.
 */
#include "render/dxshim/CubeTexture.h"

#include "platform/direct3d/Utilities.h"
#include "render/dxshim/Device.h"

D::CubeTexture::CubeTexture(const G_Image* image, bool alpha, int mipmaps) { init(*image, alpha, mipmaps); }

D::CubeTexture::CubeTexture(const std::string& colourFile, const std::string& alphaFile, int mipmaps) {
    G_Image image;
    loadSource(&image, colourFile, alphaFile);
    init(image, !alphaFile.empty(), mipmaps);
}

void D::CubeTexture::init(const G_Image& image, bool alpha, int mipmaps) {
    const int width = image.getWidth(), edge = image.getHeight();
    // For DDS the size is checked as it stands. A strip with an edge of 64 must be exactly 384
    // wide.
    const bool isLegal = image.isDdsFormat() ? isLegalTextureSize(width, edge)
                                             : isLegalTextureSize(edge) && width == faceCount * edge;
    if (!isLegal) R_throw<Exception_IllegalTextureSize>(width, edge);
    if (image.isDdsFormat()) {
        // When the device refuses the file, init starts again with a converted image, size check
        // included. Alpha then follows the image, not the argument.
        if (!loadFile(image)) init(G_Image(image, true), image.hasAlpha(), mipmaps);
        return;
    }

    create(edge, mipmaps, getColorFormat(alpha, true));
    for (int face = 0; face < faceCount; ++face) {
        Pixels pixels;
        pixels.reserve(std::size_t(edge) * std::size_t(edge));
        for (int y = 0; y < edge; ++y) {
            // Face 2 with an edge of 64 takes columns 128 to 191 of each row.
            const G_Color* row = &image.getPixel(face * edge, y);
            pixels.insert(pixels.end(), row, row + edge);
        }
        loadLevels(std::move(pixels), edge, edge, alpha, [&](UINT level) { return surfaceOf(face, level); });
    }
}

bool D::CubeTexture::loadFile(const G_Image& image) {
    const G_Image::Buffer& file = image.getDdsFile();
    IDirect3DCubeTexture9* texture = nullptr;
    const HRESULT result = D3DXCreateCubeTextureFromFileInMemoryEx(
        Device::getInstance()->getD3DDevice(), file.data(), UINT(file.size()), D3DX_DEFAULT, D3DX_DEFAULT, 0,
        D3DFMT_UNKNOWN, D3DPOOL_MANAGED, D3DX_DEFAULT, D3DX_DEFAULT, &texture);
    // This one result means fallback to the caller; other failures throw.
    if (result == D3DXERR_INVALIDDATA) return false;
    check(result, "D3DXCreateCubeTextureFromFileInMemoryEx failed");
    adopt(texture);
    return true;
}
