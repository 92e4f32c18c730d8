/*
 * Gives one polygon a new texel density and decides what it shows until it is lit again: one
 * colour, the old picture resampled, or no lightmap. Both cases that make a picture build it in
 * full first and then hand it to the same storing step, which takes care that other users of a
 * shared lightmap keep theirs. The old lightmap may be absent, and the resampling case then ends
 * like the one without a picture.
 */
#include "kavro/commands/lighting/LightmapResolution.h"

#include "scenedoc/document/Document.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"

namespace {

// Each texel takes the old one that lies under its middle.
GI::ImageF rescale(const KV_Lightmap& from, int width, int height) {
    // In whole numbers the middle of texel x is (2x + 1) / (2 * width) of the way across. From 4
    // texels to 2 this takes old texels 1 and 3, from 2 to 4 it takes 0, 0, 1, 1. The fraction
    // stays below 1, so the index never reaches the old width or height.
    GI::ImageF image(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image.pixel(x, y) = from.pixel(from.width() * (2 * x + 1) / (2 * width),
                                           from.height() * (2 * y + 1) / (2 * height));
    return image;
}

void store(KV_Polygon& polygon, const GI::ImageF& image, bool passThrough) {
    KV_LightmapPool& pool = *polygon.getParent()->getDocument()->accessLightmapPool();
    KV_LightmapMapping& mapping = polygon.m_lightmapMapping;
    KV_Lightmap* lightmap = pool.getLightmap(mapping.getLightmapID());
    // Only a lightmap that no other surface refers to is overwritten in place. Otherwise the
    // reference is given up while the mapping still holds the old ID, and taken again once the new
    // ID is in.
    if (!lightmap || lightmap->getRefCount() > 1) {
        polygon.referenceLightmap(false);
        const std::uint32_t id = pool.getNextFreeID();
        lightmap = pool.allocateNew(id);
        mapping.setValidLightmapID(id);
        polygon.referenceLightmap(true);
    }
    lightmap->setValidLightmap(image);
    lightmap->setPassThrough(passThrough);
    lightmap->setDirty();
}

} // namespace

void setLightmapResolution(KV_Polygon& polygon, float resolution, const KV_NewLightmap& lightmap) {
    KV_LightmapMapping& mapping = polygon.m_lightmapMapping;
    const KV_Lightmap* const old =
        polygon.getParent()->getDocument()->getLightmaps()->getLightmap(mapping.getLightmapID());
    mapping.setResolution(resolution);

    if (lightmap.kind == KV_NewLightmap::SolidColor) {
        mapping.initialFitLightmap(&polygon, false);
        // Every texel is the same, so a fixed size will do whatever the resolution. The channels
        // are copied unscaled: 102 becomes 102.0.
        GI::ImageF image(8, 8);
        for (std::size_t i = 0; i < image.pixelCount(); ++i)
            image.pixels()[i] = {float(lightmap.color.r), float(lightmap.color.g), float(lightmap.color.b)};
        store(polygon, image, false);
    } else if (lightmap.kind == KV_NewLightmap::Rescaled && old && old->pixelCount() > 0) {
        int width, height;
        M_PlanarSpace3d unused; // the picture lies as it did
        KV_LightmapMapping::determineLightmapSize(&polygon, resolution, width, height, unused);
        // The resampled picture is a copy, so the store may overwrite the very lightmap it was
        // read from.
        store(polygon, rescale(*old, width, height), old->isPassThrough());
    } else {
        polygon.referenceLightmap(false);
        mapping.setLightmapID(KV_LightmapMapping::NoLightmap);
        mapping.initialFitLightmap(&polygon, true);
    }
}
