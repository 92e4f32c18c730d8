#pragma once

#include "drivers/dx8drv/DriverCaps.h"

// Finds out what an adapter can do with one type of device. Null when the engine cannot draw with it; throws
// P_DriverException when Direct3D does not answer.
class P_D3DAdapterTest {
public:
    P_D3DAdapterTest(IDirect3D8& direct3D, unsigned adapter, const D3DCAPS8& caps)
        : m_direct3D(direct3D), m_adapter(adapter), m_d3d(caps) {}

    std::unique_ptr<P_D3DDriverCaps> run();

private:
    void readCapabilities(); // Capabilities.cpp
    void readTextures();
    void readOperations();
    void readPixels();

    bool findModes(); // DisplayModes.cpp
    void findWindowMode();
    void fillMode(P_DisplayMode& mode, bool windowed);
    // On a screen of the given format.
    bool canRender(D3DFORMAT display, bool windowed) const;
    bool accepts(D3DFORMAT display, D3DRESOURCETYPE type, D3DFORMAT format, DWORD usage = 0) const;
    bool hasAlphaTextures(D3DFORMAT display) const;
    bool hasCompressedTextures(D3DFORMAT display) const;

    IDirect3D8& m_direct3D;
    const unsigned m_adapter;
    const D3DCAPS8& m_d3d;
    std::unique_ptr<P_D3DDriverCaps> m_caps;
};
