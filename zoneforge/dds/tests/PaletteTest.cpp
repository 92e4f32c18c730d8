/*
 * Checks the palette quantiser by the error between a picture and what its indices show. An empty
 * palette is filled by the quantiser, while one with entries is used as it stands. Without
 * dithering the tests expect the nearest entry for a pixel; with it, they look at the average over
 * an area instead.
 */
#include "zoneforge/dds/PaletteQuantiser.h"
#include "zoneforge/dds/tests/Textures.h"

#include <random>

using namespace zoneforge;

namespace {

// Mean square of the distance between the picture and what its indices show.
double errorOf(const DDSWorkImage& image, const std::vector<PaletteColour>& palette, const Bytes& indices) {
    double sum = 0;
    for (std::size_t i = 0; i < indices.size(); ++i) {
        const PaletteColour& shown = palette.at(indices[i]);
        const DDSPixel& pixel = image.pixels[i];
        // Palette entries begin with red and pixels with blue, so the index is mirrored for the
        // three colours while alpha stays at 3.
        for (std::size_t c = 0; c < 4; ++c) sum += std::pow(shown[c] - pixel[c == 3 ? 3 : 2 - c], 2);
    }
    return sum / double(indices.size());
}

TEST(Palette, FewColoursStayExact) {
    std::vector<PaletteColour> palette;
    // Blue and green together tell all 256 pixels apart, exactly as many colours as a palette
    // holds.
    const DDSWorkImage image = paint(16, 16, [](int x, int y) {
        return DDSPixel{std::uint8_t(16 * x), std::uint8_t(16 * y), 3, std::uint8_t(x * y)};
    });
    const Bytes indices = quantiseToPalette(image, palette, false);
    EXPECT_EQ(palette.size(), 256u);
    EXPECT_EQ(errorOf(image, palette, indices), 0);
}

TEST(Palette, ManyColoursComeClose) {
    std::mt19937 random(3);
    const DDSWorkImage noise = paint(100, 60, [&](int, int) {
        return DDSPixel{std::uint8_t(random()), std::uint8_t(random()), std::uint8_t(random()), 255};
    });
    struct Case {
        const char* name;
        const DDSWorkImage& image;
        double error;
    };
    // An even grid of as many colours would miss noise by 3 * 40 * 40 / 12.
    const DDSWorkImage slopes = paintSlopes(200, 100);
    // 256 colours give about 6.3 levels a channel, 40 apart, hence the 400 of the grid; noise may
    // miss by half as much again. Slopes use far fewer of the possible colours and get a tighter
    // limit.
    for (const auto& [name, image, error] : {Case{"noise", noise, 600}, Case{"slopes", slopes, 100}}) {
        SCOPED_TRACE(name);
        std::vector<PaletteColour> palette;
        const Bytes indices = quantiseToPalette(image, palette, false);
        EXPECT_LE(palette.size(), 256u);
        EXPECT_GT(palette.size(), 200u);
        EXPECT_LT(errorOf(image, palette, indices), error);

        // Each pixel has the nearest colour.
        for (std::size_t i = 0; i < indices.size(); i += 97) {
            const DDSWorkImage one = paint(1, 1, [&](int, int) { return image.pixels[i]; });
            const double found = errorOf(one, palette, {indices[i]});
            for (int other = 0; other < int(palette.size()); ++other)
                ASSERT_LE(found, errorOf(one, palette, {std::uint8_t(other)}));
        }
    }
}

TEST(Palette, TakesTheOneThatItIsGivenAndDithers) {
    std::vector<PaletteColour> two{{0, 0, 0, 255}, {255, 255, 255, 255}};
    const Bytes indices = quantiseToPalette(paint(2, 1,
                                                  [](int x, int) {
                                                      // Red 250 alone would suggest white, but all
                                                      // channels count: the squared distance is 62662 to
                                                      // black and 121057 to white.
                                                      return DDSPixel{9, 9, std::uint8_t(250 * x), 255};
                                                  }),
                                            two, false);
    EXPECT_EQ(two.size(), 2u);
    EXPECT_EQ(indices, (Bytes{0, 0}));

    std::vector<PaletteColour> dithered;
    // 104 lies halfway between 96 and 112, and the entries are expected to be multiples of 16. No
    // entry can match it, so the average comes out right only if the pixels mix lighter and darker
    // ones.
    const DDSWorkImage grey = paint(64, 64, [](int, int) { return DDSPixel{104, 104, 104, 255}; });
    const Bytes shown = quantiseToPalette(grey, dithered, true);
    double sum = 0;
    for (const std::uint8_t index : shown) sum += dithered[index][0];
    EXPECT_NEAR(sum / double(shown.size()), 104, 2);
    for (const PaletteColour& colour : dithered) EXPECT_TRUE(colour[0] % 16 == 0 && colour[3] == 255);
}

} // namespace
