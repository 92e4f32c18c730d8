/*
 * Grows light outwards from covered texels, one ring per pass, each new texel taking the average
 * of its valid neighbours.
 */
#include "lighting/exchange/LightmapGutter.h"

#include "gi/scene/Colour.h"

namespace GI {

void fillLightmapGutter(ImageF& lightMap, const ImageIntensityF& coverage) {
    constexpr int Passes = 16;
    const int width = lightMap.width(), height = lightMap.height();
    ImageIntensity8 valid(width, height);
    // Negative coverage counts as uncovered here, which is why darkenShared passes a map of zeros
    // and ones instead.
    for (std::size_t i = 0; i < valid.pixelCount(); ++i) valid.pixels()[i] = coverage.pixels()[i] > 0.1f;

    bool complete = false;
    for (int pass = 0; pass < Passes && !complete; ++pass) {
        complete = true;
        // Each pass reads from copies; otherwise a texel just filled would feed the next one in
        // the row.
        const ImageF old = lightMap;
        const ImageIntensity8 wasValid = valid;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                if (wasValid.pixel(x, y)) continue;
                complete = false;
                ColorF sum;
                int count = 0;
                for (int j = std::max(y - 1, 0); j <= std::min(y + 1, height - 1); ++j) {
                    for (int i = std::max(x - 1, 0); i <= std::min(x + 1, width - 1); ++i) {
                        if (!wasValid.pixel(i, j)) continue;
                        sum += old.pixel(i, j);
                        ++count;
                    }
                }
                // A later pass may still reach this texel; beyond 16 rings it keeps its old value.
                if (count == 0) continue;
                lightMap.pixel(x, y) = sum * (1 / float(count));
                valid.pixel(x, y) = 1;
            }
        }
    }
}

} // namespace GI
