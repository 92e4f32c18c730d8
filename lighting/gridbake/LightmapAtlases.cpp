/*
 * Packs lightmaps into shared float textures. Each lightmap goes into the first atlas with room
 * for it, and its place is remembered by id for lookups and for mapping coordinates. The textures
 * are made afterwards, one for each atlas in the same order, so Place::atlas is also the index of
 * the texture. Lightmaps added later are not in textures that already exist.
 */
#include "lighting/gridbake/LightmapAtlases.h"

#include "render/dxshim/Device.h"
#include "scenedoc/materials/LightmapPool.h"

#include <algorithm>
#include <cmath>

namespace gridbake {

void LightmapAtlases::add(std::uint32_t id) {
    // A lightmap used by many surfaces is stored once.
    if (m_places.contains(id)) return;
    const KV_Lightmap& lightmap = *m_lightmaps.getLightmap(id);
    const int width = std::max(lightmap.width(), 1), height = std::max(lightmap.height(), 1);
    for (std::size_t i = 0;; ++i) {
        // A new atlas is at least as large as the lightmap: one of 600 by 20 gets 600 by 512.
        if (i == m_atlases.size())
            m_atlases.push_back({G_ImageCollection(std::max(Size, width), std::max(Size, height)), {}});
        Atlas& atlas = m_atlases[i];
        // After refusing 64 by 32 an atlas is not asked for 64 by 40, but still for 32 by 64.
        if (width >= atlas.refusedWidth && height >= atlas.refusedHeight) continue;
        if (const unsigned entry = atlas.packer.insert(width, height)) {
            m_places.emplace(id, Place{i, entry});
            atlas.lightmaps.push_back(id);
            return;
        }
        // Noted only if smaller both ways, so the pair stays a size that was really refused.
        if (width <= atlas.refusedWidth && height <= atlas.refusedHeight) {
            atlas.refusedWidth = width;
            atlas.refusedHeight = height;
        }
    }
}

std::vector<direct3d::Pointer<IDirect3DTexture9>> LightmapAtlases::createTextures() const {
    IDirect3DDevice9& device = *D::Device::getInstance()->getD3DDevice();
    std::vector<direct3d::Pointer<IDirect3DTexture9>> textures;
    for (const Atlas& atlas : m_atlases) {
        IDirect3DTexture9** const texture = textures.emplace_back().receive();
        D::check(device.CreateTexture(UINT(atlas.packer.getWidth()), UINT(atlas.packer.getHeight()), 1, 0,
                                      D3DFMT_A32B32G32R32F, D3DPOOL_MANAGED, texture),
                 "Cannot create a texture for lightmaps");
        D3DLOCKED_RECT locked;
        D::check((*texture)->LockRect(0, &locked, nullptr, D3DLOCK_DISCARD), "Cannot write lightmaps");
        for (const std::uint32_t id : atlas.lightmaps) {
            const KV_Lightmap& lightmap = *m_lightmaps.getLightmap(id);
            const G_ImageCollection::Entry& place = *atlas.packer.getEntry(find(id).entry);
            for (int y = 0; y < lightmap.height(); ++y) {
                auto* to = reinterpret_cast<float*>(static_cast<BYTE*>(locked.pBits) +
                                                    std::ptrdiff_t(place.y0 + y) * locked.Pitch) +
                           std::ptrdiff_t(place.x0) * 4;
                for (int x = 0; x < lightmap.width(); ++x) {
                    const G_FColor light = lightmap.getPixel(x, y);
                    for (const float channel : {light.r, light.g, light.b})
                        *to++ = std::isfinite(channel) ? channel / 255 : 0;
                    *to++ = 1;
                }
            }
        }
        D::check((*texture)->UnlockRect(0), "Cannot write lightmaps");
    }
    return textures;
}

} // namespace gridbake
