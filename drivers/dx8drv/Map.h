#pragma once

#include "outside/enginecore/materials/Map.h"
#include "platform/direct3d/Direct3D8.h"

// The texture of a map. A render target may have a depth surface of its own.
class P_D3DMap : public P_DriverMap {
public:
    ~P_D3DMap() override { release(); }

    void release();

    IDirect3DBaseTexture8* m_texture = nullptr;
    IDirect3DSurface8* m_depthSurface = nullptr;
};
