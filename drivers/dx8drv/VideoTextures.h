#pragma once

#include "platform/direct3d/Direct3D8.h"

#include <functional>
#include <vector>

// A film's picture on the screen, in square tiles: the device may have no texture as large as a frame.
class P_D3DVideoTextures {
public:
    static constexpr int TILE = 256;

    // Throws P_DriverException when the device has no room for them.
    P_D3DVideoTextures(IDirect3DDevice8& device, int width, int height);

    // Has each tile filled with its part of the frame, from the given corner on. False ends it.
    using Fill = std::function<bool(void* pixels, int pitch, int x, int y, int width, int height)>;
    bool load(const Fill& fill);

    // With its top left corner at a place on the screen, enlarged. The states are up to the caller.
    void draw(float x, float y, float scale) const;

private:
    struct Tile {
        direct3d::Pointer<IDirect3DTexture8> texture;
        int x, y, width, height;         // of the frame
        int textureWidth, textureHeight; // a power of two
    };

    IDirect3DDevice8& m_device;
    std::vector<Tile> m_tiles;
};
