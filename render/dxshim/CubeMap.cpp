/*
 * Makes or takes over a Direct3D cube texture for the derived classes, which then fill it through
 * surfaceOf, one face and level at a time. Both ways end in adopt, so the size and memory figures
 * come from the texture itself.
 */
#include "render/dxshim/CubeMap.h"

#include "render/dxshim/Device.h"

void D::CubeMap::create(int edge, int mipmaps, D3DFORMAT format) {
    clampMipmapCount(mipmaps, edge, edge, 1);
    IDirect3DCubeTexture9* texture = nullptr;
    check(Device::getInstance()->getD3DDevice()->CreateCubeTexture(UINT(edge), UINT(mipmaps), 0, format,
                                                                   D3DPOOL_MANAGED, &texture),
          "CreateCubeTexture failed");
    adopt(texture);
}

void D::CubeMap::adopt(IDirect3DCubeTexture9* texture) {
    // The pointer takes over the reference that the caller holds, so the caller must not release
    // it.
    m_texture = direct3d::Pointer<IDirect3DBaseTexture9>::adopt(texture);
    D3DSURFACE_DESC description;
    check(texture->GetLevelDesc(0, &description), "GetLevelDesc failed");
    m_width = m_height = int(description.Width);
    // The six faces count as one wide image: an edge of 256 gives 1536 by 256.
    calculateMemUsage(faceCount * m_width, m_height, 1, int(texture->GetLevelCount()), description.Format);
}

D::Texture::Surface D::CubeMap::surfaceOf(int face, UINT level) const {
    Surface surface;
    check(static_cast<IDirect3DCubeTexture9*>(m_texture.get())
              ->GetCubeMapSurface(D3DCUBEMAP_FACES(face), level, surface.receive()),
          "GetCubeMapSurface failed");
    return surface;
}
