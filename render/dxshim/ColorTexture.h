#pragma once

#include "render/dxshim/Texture.h"

namespace D {

// A plain texture. DDS images go to the device as they are, with their own format and levels; those of a kind
// that it does not know, such as with red first, are decoded before.
class ColorTexture final : public Texture {
public:
    ColorTexture(const G_Image* image, bool alpha, int mipmaps);
    // The alpha file may be empty: then the texture has none.
    ColorTexture(const std::string& colourFile, const std::string& alphaFile, int mipmaps);

private:
    void init(const G_Image& image, bool alpha, int mipmaps);
    bool loadFile(const G_Image& image); // false for a kind that the device does not know
    void adopt(IDirect3DTexture9* texture);
    Surface surfaceOf(UINT level) const;
};

} // namespace D
