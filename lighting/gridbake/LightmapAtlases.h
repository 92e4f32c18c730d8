#pragma once

#include "outside/mathgfx/ImageCollection.h"
#include "platform/direct3d/Texture.h"

#include <climits>
#include <cstdint>
#include <unordered_map>
#include <vector>

class KV_LightmapPoolInterface;

namespace gridbake {

// Brings many lightmaps together in few textures.
class LightmapAtlases {
public:
    struct Place {
        std::size_t atlas;
        unsigned entry;
    };

    explicit LightmapAtlases(const KV_LightmapPoolInterface& lightmaps) : m_lightmaps(lightmaps) {}

    void add(std::uint32_t lightmap); // which the pool holds
    const Place& find(std::uint32_t lightmap) const { return m_places.at(lightmap); }
    M_Vector2 mapUV(const M_Vector2& uv, const Place& place) const {
        return m_atlases[place.atlas].packer.mapUV(uv, place.entry);
    }
    std::vector<direct3d::Pointer<IDirect3DTexture9>> createTextures() const;

private:
    static constexpr int Size = 512;

    struct Atlas {
        G_ImageCollection packer;
        std::vector<std::uint32_t> lightmaps;
        int refusedWidth = INT_MAX, refusedHeight = INT_MAX; // it has no room for this size, nor above it
    };

    const KV_LightmapPoolInterface& m_lightmaps;
    std::vector<Atlas> m_atlases;
    std::unordered_map<std::uint32_t, Place> m_places;
};

} // namespace gridbake
