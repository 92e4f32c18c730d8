#pragma once

#include "render/dxshim/Texture.h"

namespace D {

// A plain texture. DDS images go to the device as they are, with their own format and levels.
class ColorTexture final : public Texture {
public:
    ColorTexture(const G_Image* image, bool alpha, int mipmaps);
    // The alpha file may be empty: then the texture has none.
    ColorTexture(const std::string& colourFile, const std::string& alphaFile, int mipmaps);

private:
    void init(const G_Image& image, bool alpha, int mipmaps);
    void loadFile(const G_Image& image);
    void adopt(IDirect3DTexture9* texture);
    Surface surfaceOf(UINT level) const;
};

} // namespace D
