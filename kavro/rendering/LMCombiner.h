#pragma once

#include "outside/maths/Vector2.h"
#include "scenedoc/materials/LightmapBorder.h"
#include "scenedoc/materials/RenderTexture.h"

#include <memory>
#include <unordered_map>
#include <vector>

class KV_Mesh;
class KV_Polygon;

// Packs the lightmaps of a mesh into few textures, so that it is drawn in few batches. The mesh itself never
// learns of it: its coordinates are turned into those of the combined texture when vertices are written.
class LMCombiner {
public:
    struct Placement {
        KV_RenderTexture* texture = nullptr;
        M_Vector2 min, max;        // where the lightmap's corners (0, 0) and (1, 1) lie
        int width = 0, height = 0; // of the lightmap, in texels
        M_Vector2 map(const M_Vector2& uv) const {
            const float x = KV_keepInLightmap(uv.x, width), y = KV_keepInLightmap(uv.y, height);
            return {min.x + (max.x - min.x) * x, min.y + (max.y - min.y) * y};
        }
    };

    void combine(const KV_Mesh& mesh);                      // anew
    const Placement* find(const KV_Polygon* polygon) const; // null when it has no lightmap

    static int lightmapAtlasSize(const KV_Mesh& mesh); // 0 when there is nothing to combine

private:
    std::vector<std::unique_ptr<KV_RenderTexture>> m_textures;
    std::unordered_map<const KV_Polygon*, Placement> m_placement;
};
