/*
 * Forwards the calls on surfaces and textures to the Storage that holds their pictures. A surface
 * is a view of one face and level: it remembers both and passes them along, while textures take
 * them as arguments. Plain textures use face 0 throughout. Since a texture and its surfaces share
 * one storage, a level locked through one of them counts as locked for the others and can be
 * unlocked through them.
 */
#include "platform/direct3d/Texture.h"

#include "platform/direct3d/Failure.h"
#include "platform/direct3d/Storage.h"

HRESULT IDirect3DSurface9::GetDesc(D3DSURFACE_DESC* description) const {
    return m_storage->describe(m_level, description);
}

HRESULT IDirect3DSurface9::LockRect(D3DLOCKED_RECT* locked, const RECT* part, DWORD flags) {
    return m_storage->lock(m_face, m_level, locked, part, flags);
}

HRESULT IDirect3DSurface9::UnlockRect() { return m_storage->unlock(m_face, m_level); }

DWORD IDirect3DBaseTexture9::GetLevelCount() const { return m_storage->description().levels; }

D3DRESOURCETYPE IDirect3DBaseTexture9::GetType() const {
    return m_storage->description().isCube ? D3DRTYPE_CUBETEXTURE : D3DRTYPE_TEXTURE;
}

HRESULT IDirect3DTexture9::GetLevelDesc(UINT level, D3DSURFACE_DESC* description) const {
    return m_storage->describe(level, description);
}

HRESULT IDirect3DTexture9::GetSurfaceLevel(UINT level, IDirect3DSurface9** surface) const {
    // Checked here because making a surface does not ask the storage; the locking calls leave the
    // check to it.
    if (!surface || !m_storage->has(0, level)) return direct3d::refuse("no such level");
    *surface = new IDirect3DSurface9(m_storage, 0, level);
    return D3D_OK;
}

HRESULT IDirect3DTexture9::LockRect(UINT level, D3DLOCKED_RECT* locked, const RECT* part, DWORD flags) {
    return m_storage->lock(0, level, locked, part, flags);
}

HRESULT IDirect3DTexture9::UnlockRect(UINT level) { return m_storage->unlock(0, level); }

// No face is asked for, as a level has the same size on all six.
HRESULT IDirect3DCubeTexture9::GetLevelDesc(UINT level, D3DSURFACE_DESC* description) const {
    return m_storage->describe(level, description);
}

HRESULT IDirect3DCubeTexture9::GetCubeMapSurface(D3DCUBEMAP_FACES face, UINT level,
                                                 IDirect3DSurface9** surface) const {
    // The face becomes an unsigned number, so has() turns down anything from 6 upwards.
    if (!surface || !m_storage->has(face, level)) return direct3d::refuse("no such face or level");
    *surface = new IDirect3DSurface9(m_storage, face, level);
    return D3D_OK;
}

HRESULT IDirect3DCubeTexture9::LockRect(D3DCUBEMAP_FACES face, UINT level, D3DLOCKED_RECT* locked,
                                        const RECT* part, DWORD flags) {
    return m_storage->lock(face, level, locked, part, flags);
}

HRESULT IDirect3DCubeTexture9::UnlockRect(D3DCUBEMAP_FACES face, UINT level) {
    return m_storage->unlock(face, level);
}
