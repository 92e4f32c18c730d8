/*
 * Checks that badly covered texels take over the light of well covered ones, and that a map
 * without coverage ends up black.
 */
#include "lighting/exchange/LightmapGutter.h"

#include <gtest/gtest.h>

using namespace GI;

TEST(LightmapGutter, spreadsLightFromWhatIsCovered) {
    ImageF map(6, 1);
    ImageIntensityF coverage(6, 1);
    map.pixel(0, 0).r = 8;
    map.pixel(3, 0).r = 2;
    map.pixel(4, 0).r = 99; // hardly covered: its light is left to chance
    coverage.pixel(0, 0) = coverage.pixel(3, 0) = 1;
    coverage.pixel(4, 0) = 0.1f;
    fillLightmapGutter(map, coverage);
    // Texels 1 and 2 each take the nearer light, and the 99 is gone.
    const float expected[] = {8, 8, 2, 2, 2, 2};
    for (int x = 0; x < 6; ++x) EXPECT_EQ(map.pixel(x, 0).r, expected[x]) << x;

    ImageF dark(2, 2);
    fillLightmapGutter(dark, ImageIntensityF(2, 2)); // ends, although nothing is covered
    EXPECT_EQ(dark.pixel(1, 1), ColorF());
}
