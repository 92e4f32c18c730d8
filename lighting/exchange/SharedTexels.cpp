/*
 * Finds shared texels by their negative coverage and blends them with their darkest neighbour,
 * then has fillLightmapGutter fill the texels without coverage.
 */
#include "lighting/exchange/SharedTexels.h"

#include "gi/scene/Colour.h"
#include "lighting/exchange/LightmapGutter.h"

namespace GI {

bool hasShared(const ImageIntensityF& coverage) {
    return std::any_of(coverage.pixels(), coverage.pixels() + coverage.pixelCount(),
                       [](float covered) { return covered < 0; });
}

void darkenShared(ImageF& lightMap, const ImageIntensityF& coverage, const ImageIntensity32& stripIDs) {
    const int width = lightMap.width(), height = lightMap.height();
    // Neighbours are read from this copy, so a texel darkened earlier in the loop does not darken
    // the next.
    const ImageF light = lightMap;
    ImageIntensityF isLit(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const float covered = coverage.pixel(x, y);
            // Shared and barely covered texels become 1 as well, so the gutter leaves them alone.
            isLit.pixel(x, y) = covered != 0;
            if (covered >= 0) continue;
            const ColorF& own = light.pixel(x, y);
            ColorF darkest = own;
            for (int j = std::max(y - 1, 0); j <= std::min(y + 1, height - 1); ++j)
                for (int i = std::max(x - 1, 0); i <= std::min(x + 1, width - 1); ++i)
                    if (coverage.pixel(i, j) != 0 && stripIDs.pixel(i, j) == stripIDs.pixel(x, y) &&
                        luminance(light.pixel(i, j)) < luminance(darkest))
                        darkest = light.pixel(i, j);
            // Coverage of -0.25 keeps a quarter of the texel's own light and takes three quarters
            // from the darkest neighbour of the same strip.
            lightMap.pixel(x, y) = own * -covered + darkest * (1 + covered);
        }
    }
    fillLightmapGutter(lightMap, isLit);
}

} // namespace GI
