#pragma once

#include "render/dxshim/Texture.h"

namespace D {

// What textures of six square faces share. The faces come in the order +X, -X, +Y, -Y, +Z, -Z.
class CubeMap : public Texture {
protected:
    static constexpr int faceCount = 6;

    void create(int edge, int mipmaps, D3DFORMAT format);
    void adopt(IDirect3DCubeTexture9* texture);
    Surface surfaceOf(int face, UINT level) const;
};

} // namespace D
