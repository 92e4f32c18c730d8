#pragma once

#include "render/dxshim/CubeMap.h"

namespace D {

// A cube map from a DDS file that holds one, or from a horizontal strip of six squares.
class CubeTexture final : public CubeMap {
public:
    CubeTexture(const G_Image* image, bool alpha, int mipmaps);
    // The alpha file may be empty: then the texture has none.
    CubeTexture(const std::string& colourFile, const std::string& alphaFile, int mipmaps);

private:
    void init(const G_Image& image, bool alpha, int mipmaps);
    bool loadFile(const G_Image& image); // false for a kind that the device does not know
};

} // namespace D
