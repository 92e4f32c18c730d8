/*
 * Packs the lightmaps of a mesh into square textures and records for each polygon where its own
 * has gone. combine() gets the side from lightmapAtlasSize(), fills one collection after another,
 * and makes a texture of each. The textures belong to the combiner, so combining again invalidates
 * what find() returned before.
 */
#include "kavro/rendering/LMCombiner.h"

#include "bedrock/System.h"
#include "outside/mathgfx/ImageCollection.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/materials/RenderTexture.h"

#include <algorithm>
#include <bit>
#include <cmath>

// Null covers polygons without an id, exit polygons, and lightmaps that are not found or empty.
// Measuring and packing both ask here, so they count the same polygons.
static KV_Lightmap* lightmapOf(const KV_Mesh& mesh, const KV_Polygon& polygon) {
    const std::uint32_t id = polygon.m_lightmapMapping.getLightmapID();
    if (id == KV_LightmapMapping::NoLightmap || polygon.isExitPolygon()) return nullptr;
    KV_Lightmap* const lightmap = mesh.getDocument()->accessLightmaps()->getLightmap(id);
    return lightmap && !lightmap->isEmpty() ? lightmap : nullptr;
}

int LMCombiner::lightmapAtlasSize(const KV_Mesh& mesh) {
    std::uint64_t area = 0;
    for (const KV_Polygon& polygon : mesh.m_polygons)
        if (const KV_Lightmap* const lightmap = lightmapOf(mesh, polygon))
            area += std::uint64_t(lightmap->width()) * std::uint64_t(lightmap->height());
    if (area == 0) return 0;
    // A tenth is added for gaps in the packing. Ten lightmaps of 32 by 32 make 10240 texels, a
    // side of 106 with the tenth, and 128 as the next power of two.
    const auto side = static_cast<unsigned>(std::lround(std::sqrt(1.1f * static_cast<float>(area))));
    return static_cast<int>(std::clamp(std::bit_ceil(side), 8u, 256u));
}

const LMCombiner::Placement* LMCombiner::find(const KV_Polygon* polygon) const {
    const auto found = m_placement.find(polygon);
    return found == m_placement.end() ? nullptr : &found->second;
}

void LMCombiner::combine(const KV_Mesh& mesh) {
    m_textures.clear();
    m_placement.clear();
    Sys->verbose("LMCombiner: start mesh, poly count = %d\n", static_cast<int>(mesh.m_polygons.count()));
    const int atlas = lightmapAtlasSize(mesh);
    KV_LightmapCurve& curve = *mesh.getDocument()->accessLightmaps()->getLightmapCurve();
    auto polygon = mesh.m_polygons.begin();
    const auto end = mesh.m_polygons.end();
    for (int factor = 1; atlas > 0 && polygon != end;) {
        G_ImageCollection collection(factor * atlas, factor * atlas);
        std::vector<Placement*> placed;
        for (; polygon != end; ++polygon) {
            KV_Lightmap* const lightmap = lightmapOf(mesh, *polygon);
            if (!lightmap) continue;
            lightmap->lock();
            // The curve is shared by the whole document, so its scale is set for this polygon
            // right before the image is made.
            curve.setScale(KV_LightmapCurve::getEqualization(&*polygon));
            const std::unique_ptr<G_Image> image = lightmap->getImage(curve);
            lightmap->unlock();
            const unsigned id = collection.insert(*image);
            // Leaves without advancing, so this polygon is tried again in the next collection.
            if (id == G_ImageCollection::ID_None) break; // full: the next texture goes on here
            Placement& place = m_placement[&*polygon];
            place.min = collection.mapUV({0, 0}, id);
            place.max = collection.mapUV({1, 1}, id);
            place.width = image->getWidth();
            place.height = image->getHeight();
            // Pointers to elements of an unordered_map stay valid while it grows, so they can be
            // kept until the texture exists.
            placed.push_back(&place);
        }
        if (placed.empty()) {
            // Not even an empty collection had room, so the side doubles, say from 256 to 512, and
            // stays so for the rest of the mesh. At the end of the polygons the loop simply
            // finishes.
            if (polygon != end) factor *= 2; // one that is larger than the whole texture
            continue;
        }
        const G_Image& image = collection.getImage();
        Sys->verbose("LMCombiner: Creating %d x %d lightmap with %d polys\n", image.getWidth(),
                     image.getHeight(), static_cast<int>(placed.size()));
        m_textures.push_back(std::make_unique<KV_RenderTexture>(image, false));
        for (Placement* place : placed) place->texture = m_textures.back().get();
    }
    Sys->verbose("LMCombiner: done\n\n");
}
