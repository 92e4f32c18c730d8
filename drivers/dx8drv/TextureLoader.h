#pragma once

#include "outside/enginecore/driver/DisplayMode.h"
#include "outside/enginecore/materials/Map.h"
#include "platform/direct3d/Direct3D8.h"

// Makes the texture of a map from its picture, and tells the map what it became. Throws P_DriverException.
class P_D3DTextureLoader {
public:
    P_D3DTextureLoader(IDirect3DDevice8& device, const P_DisplayMode& mode, D3DPOOL pool, P_Map& map)
        : m_device(device), m_mode(mode), m_pool(pool), m_map(map) {}

    IDirect3DBaseTexture8* load(const G_Image& image);

private:
    void checkKind() const;

    // A DDS file goes to the device as it is, but for levels that are larger than wanted.
    IDirect3DBaseTexture8* loadDds(const G_Image& image);
    P_TextureFormat chooseDdsFormat(const G_DdsHeader& header) const;
    int countUnwantedLevels(const G_Image& image) const;

    IDirect3DBaseTexture8* DRV_createAndLoadTexture(const G_Image& image);
    IDirect3DBaseTexture8* loadCube(const G_Image& image);
    P_TextureFormat chooseFormat() const;
    void loadSurface(IDirect3DSurface8& surface, const G_Color* pixels, int pitch) const;

    IDirect3DDevice8& m_device;
    const P_DisplayMode& m_mode;
    const D3DPOOL m_pool;
    P_Map& m_map;
};

// All levels and faces of a texture as a DDS file.
G_Image P_saveCompressedTexture(IDirect3DBaseTexture8& texture);
