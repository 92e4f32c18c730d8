#pragma once

#include "platform/direct3d/Format.h"
#include "platform/direct3d/Object.h"

#include <memory>

namespace direct3d {
class Core;
class Storage;
} // namespace direct3d

enum D3DCUBEMAP_FACES : DWORD {
    D3DCUBEMAP_FACE_POSITIVE_X = 0,
    D3DCUBEMAP_FACE_NEGATIVE_X = 1,
    D3DCUBEMAP_FACE_POSITIVE_Y = 2,
    D3DCUBEMAP_FACE_NEGATIVE_Y = 3,
    D3DCUBEMAP_FACE_POSITIVE_Z = 4,
    D3DCUBEMAP_FACE_NEGATIVE_Z = 5,
};

struct D3DSURFACE_DESC {
    D3DFORMAT Format;
    DWORD Usage;
    D3DPOOL Pool;
    UINT Width, Height;
};

// Rows run from the top down; compressed formats count a row of 4 x 4 blocks as one.
struct D3DLOCKED_RECT {
    INT Pitch;
    void* pBits;
};

// One picture: a render target, a level of a texture, a face of a cube map or plain memory.
class IDirect3DSurface9 final : public direct3d::Object {
public:
    HRESULT GetDesc(D3DSURFACE_DESC* description) const;

    // Without a rectangle the whole picture. A lock that may write costs an upload when it ends.
    HRESULT LockRect(D3DLOCKED_RECT* locked, const RECT* part, DWORD flags);
    HRESULT UnlockRect();

    direct3d::Storage& storage() const { return *m_storage; }
    UINT face() const { return m_face; }
    UINT level() const { return m_level; }

private:
    friend class direct3d::Core;
    friend class IDirect3DDevice9;
    friend class IDirect3DTexture9;
    friend class IDirect3DCubeTexture9;
    IDirect3DSurface9(std::shared_ptr<direct3d::Storage> storage, UINT face, UINT level)
        : m_storage(std::move(storage)), m_face(face), m_level(level) {}

    std::shared_ptr<direct3d::Storage> m_storage;
    UINT m_face, m_level;
};

class IDirect3DBaseTexture9 : public direct3d::Object {
public:
    DWORD GetLevelCount() const;
    D3DRESOURCETYPE GetType() const;
    void PreLoad() const {} // what is written lies in the device's memory already

    const std::shared_ptr<direct3d::Storage>& storage() const { return m_storage; }

protected:
    explicit IDirect3DBaseTexture9(std::shared_ptr<direct3d::Storage> storage)
        : m_storage(std::move(storage)) {}

    std::shared_ptr<direct3d::Storage> m_storage;
};

class IDirect3DTexture9 final : public IDirect3DBaseTexture9 {
public:
    HRESULT GetLevelDesc(UINT level, D3DSURFACE_DESC* description) const;
    HRESULT GetSurfaceLevel(UINT level, IDirect3DSurface9** surface) const;
    HRESULT LockRect(UINT level, D3DLOCKED_RECT* locked, const RECT* part, DWORD flags);
    HRESULT UnlockRect(UINT level);

private:
    friend class IDirect3DDevice9;
    using IDirect3DBaseTexture9::IDirect3DBaseTexture9;
};

class IDirect3DCubeTexture9 final : public IDirect3DBaseTexture9 {
public:
    HRESULT GetLevelDesc(UINT level, D3DSURFACE_DESC* description) const;
    HRESULT GetCubeMapSurface(D3DCUBEMAP_FACES face, UINT level, IDirect3DSurface9** surface) const;
    HRESULT LockRect(D3DCUBEMAP_FACES face, UINT level, D3DLOCKED_RECT* locked, const RECT* part,
                     DWORD flags);
    HRESULT UnlockRect(D3DCUBEMAP_FACES face, UINT level);

private:
    friend class IDirect3DDevice9;
    using IDirect3DBaseTexture9::IDirect3DBaseTexture9;
};
