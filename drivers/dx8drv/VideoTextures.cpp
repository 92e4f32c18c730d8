/*
 * Cuts a picture into tiles, gives each a managed texture, has a callback fill them and draws them
 * side by side as one enlarged picture. The constructor fixes the layout once. load and draw walk
 * the same list, so a tile's place in the frame decides both which pixels it is asked to hold and
 * where it lands on the screen.
 */
#include "drivers/dx8drv/VideoTextures.h"

#include "drivers/dx8drv/D3D.h"

#include <bit>
#include <cstring>

// A picture of 640 by 480 gives three columns and two rows. The last column is 128 wide; the last
// row is 224 high and lies in textures 256 high, so part of those stays unused.
P_D3DVideoTextures::P_D3DVideoTextures(IDirect3DDevice8& device, int width, int height) : m_device(device) {
    for (int y = 0; y < height; y += TILE) {
        for (int x = 0; x < width; x += TILE) {
            Tile tile{{}, x, y, std::min(TILE, width - x), std::min(TILE, height - y), 0, 0};
            tile.textureWidth = int(std::bit_ceil(unsigned(tile.width)));
            tile.textureHeight = int(std::bit_ceil(unsigned(tile.height)));
            // Managed ones outlast the loss of the device.
            P_D3D::check("CreateTexture",
                         device.CreateTexture(UINT(tile.textureWidth), UINT(tile.textureHeight), 1, 0,
                                              D3DFMT_X8R8G8B8, D3DPOOL_MANAGED, tile.texture.receive()));
            m_tiles.push_back(std::move(tile));
        }
    }
}

bool P_D3DVideoTextures::load(const Fill& fill) {
    for (Tile& tile : m_tiles) {
        D3DLOCKED_RECT locked;
        if (FAILED(tile.texture->LockRect(0, &locked, nullptr, 0))) return false;
        const bool filled = fill(locked.pBits, locked.Pitch, tile.x, tile.y, tile.width, tile.height);
        // The last pixels once more: enlarged, the edge takes a share of what lies behind it.
        auto* const rows = static_cast<std::uint8_t*>(locked.pBits);
        // Pixels have four bytes here, so the one behind the row starts at width * 4. Columns go
        // first, because the row copied below then carries the doubled corner pixel with it.
        if (tile.width < tile.textureWidth)
            for (int y = 0; y < tile.height; ++y) {
                auto* const end = rows + std::ptrdiff_t(y) * locked.Pitch + tile.width * 4;
                std::memcpy(end, end - 4, 4);
            }
        if (tile.height < tile.textureHeight) {
            auto* const end = rows + std::ptrdiff_t(tile.height) * locked.Pitch;
            std::memcpy(end, end - locked.Pitch, std::size_t(tile.textureWidth) * 4);
        }
        // The texture is unlocked before the callback's answer counts, so a refused fill leaves no
        // tile locked. Tiles filled before a failure keep their new pixels.
        if (FAILED(tile.texture->UnlockRect(0)) || !filled) return false;
    }
    return true;
}

void P_D3DVideoTextures::draw(float x, float y, float scale) const {
    struct Vertex {
        float x, y, z, rhw, u, v;
    };
    for (const Tile& tile : m_tiles) {
        // Pixels are counted from their middles, texels from their corners.
        const float left = x + float(tile.x) * scale - 0.5f, top = y + float(tile.y) * scale - 0.5f;
        const float right = left + float(tile.width) * scale, bottom = top + float(tile.height) * scale;
        // The share of the texture that holds picture: 224 rows in a height of 256 give v = 0.875.
        const float u = float(tile.width) / float(tile.textureWidth),
                    v = float(tile.height) / float(tile.textureHeight);
        const Vertex strip[] = {{left, top, 0, 1, 0, 0},
                                {right, top, 0, 1, u, 0},
                                {left, bottom, 0, 1, 0, v},
                                {right, bottom, 0, 1, u, v}};
        m_device.SetTexture(0, tile.texture.get());
        m_device.DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, strip, sizeof(Vertex));
    }
}
