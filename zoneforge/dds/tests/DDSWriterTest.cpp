/*
 * Checks writeDDSTexture from the outside: painted pictures go in, and the tests look at the
 * bytes, the header fields or the pixels read back from the file. plain and withLevels supply
 * starting options, uncompressed unless a test asks otherwise, so that pixels can be compared
 * exactly. load gives a list of faces, each a list of levels, which is why results are indexed by
 * face first. The last test replaces fixed expectations by random options and compares the results
 * of two threads.
 */
#include "outside/mathgfx/Dds.h"
#include "outside/mathgfx/Image.h"
#include "testkit/Errors.h"
#include "zoneforge/dds/tests/Textures.h"

#include <bit>
#include <cstring>
#include <random>
#include <thread>

using namespace zoneforge;
using testing::HasSubstr;

namespace {

DDSWriteOptions plain(DDSTextureFormat format = TF_A8R8G8B8) {
    DDSWriteOptions options;
    options.format = format;
    return options;
}

DDSWriteOptions withLevels(int count, DDSTextureFormat format = TF_A8R8G8B8) {
    DDSWriteOptions options = plain(format);
    options.mipMode = MIP_GENERATE;
    options.mipCount = count;
    return options;
}

// Copies the bytes instead of casting the pointer, since the offset may not be aligned for a
// 32-bit read. The tests expect the lowest byte first.
std::uint32_t word(const Bytes& file, std::size_t at) {
    std::uint32_t value;
    std::memcpy(&value, &file.at(at), 4);
    return value;
}

TEST(DDSWriter, BothReadersShowEveryFormat) {
    struct Case {
        DDSTextureFormat format;
        int colourError, alphaError; // 255 where there is no alpha to compare
    };
    const DDSWorkImage picture = paintSlopes(32, 16);
    // The bounds follow from what packPixels cuts off: up to 7 with 5 bits and up to 15 with 4,
    // hence 8 and 16. One bit of alpha can be wrong by half of the range.
    for (const auto& [format, colourError, alphaError] :
         {Case{TF_DXT1, 16, 255}, Case{TF_DXT3, 16, 9}, Case{TF_DXT5, 16, 3}, Case{TF_A4R4G4B4, 16, 16},
          Case{TF_A1R5G5B5, 8, 128}, Case{TF_R5G6B5, 8, 255}, Case{TF_A8R8G8B8, 0, 0},
          Case{TF_R8G8B8, 0, 255}, Case{TF_X1R5G5B5, 8, 255}}) {
        SCOPED_TRACE(format);
        Bytes file;
        ASSERT_EQ(write(picture, plain(format), file), 0);
        const G_Image decoded = G_decodeDds(G_DdsHeader(file), file);
        // The second reader names its channels, so they are put in the order of a DDSPixel before
        // both results go through the same checks.
        const DDSWorkImage other = paint(decoded.getWidth(), decoded.getHeight(), [&](int x, int y) {
            const G_Color& pixel = decoded.getPixel(x, y);
            return DDSPixel{pixel.b, pixel.g, pixel.r, pixel.a};
        });
        for (const DDSWorkImage& shown : {load(file)[0][0], other}) {
            EXPECT_LE(difference(shown, picture, 0, 2), colourError);
            EXPECT_LE(difference(shown, picture, 3, 3), alphaError);
        }
    }
}

TEST(DDSWriter, FormatsThatOnlyTheGameReads) {
    const DDSWorkImage picture = paintSlopes(8, 8);
    // Behind the 128 bytes of header come 8 x 8 pixels of four bytes. They equal the picture in
    // memory because packPixels writes blue, green, red and alpha in that order.
    for (const auto& [format, name] : {std::pair(TF_NVHS, "NVHS"), std::pair(TF_NVHU, "NVHU")}) {
        Bytes file;
        ASSERT_EQ(write(picture, plain(format), file), 0);
        EXPECT_EQ(std::memcmp(&file.at(84), name, 4), 0);
        ASSERT_EQ(file.size(), 128 + 256u);
        EXPECT_EQ(std::memcmp(&file[128], picture.pixels.data(), 256), 0);
    }

    // Few enough colours to keep them all; smaller levels take them from the same palette.
    Bytes file;
    ASSERT_EQ(write(picture, withLevels(2, TF_P8), file), 0);
    // The header, a palette of 256 entries of four bytes, then one index for each pixel of 8 x 8
    // and of 4 x 4.
    ASSERT_EQ(file.size(), 128 + 1024 + 64 + 16u);
    const auto shown = [&](std::size_t at) {
        // Palette entries start with red and a DDSPixel with blue, so 0 and 2 change places.
        const std::uint8_t* const colour = &file[128 + 4 * file[at]];
        return DDSPixel{colour[2], colour[1], colour[0], colour[3]};
    };
    for (std::size_t i = 0; i < 64; ++i) EXPECT_EQ(shown(128 + 1024 + i), picture.pixels[i]);
    // A pixel of the second level mixes neighbours on the slope and then takes a colour from the
    // palette, so its green is only near that of the corner.
    EXPECT_NEAR(shown(128 + 1024 + 64)[1], picture.at(0, 0)[1], 30);
}

TEST(DDSWriter, HeaderTellsWhatFollows) {
    Bytes file{7};
    ASSERT_EQ(write(paintSlopes(64, 32), {}, file), 0);
    // 64 x 32 pixels are 16 x 8 blocks of 8 bytes. The same 1024 stands in the header at 20.
    ASSERT_EQ(file.size(), 1 + 128 + 8 * 16 * 8u) << "appended to what was there";
    file.erase(file.begin());
    // Pairs of an offset from the start of the file and the value there: 4 holds the size of the
    // header, 12 the height, 16 the width and 28 the number of levels. The flags at 8 tell which
    // fields are in use.
    const std::pair<std::size_t, std::uint32_t> fields[] = {
        {4, 124}, {8, 0x81007},   {12, 32}, {16, 64}, {20, 1024},        {28, 0},          {76, 32},
        {80, 4},  {108, 0x1000u}, {112, 0}, {88, 0},  {120, 0xFFFFFFFF}, {124, 0xFFFFFFFF}};
    for (const auto& [at, value] : fields) EXPECT_EQ(word(file, at), value) << at;
    EXPECT_EQ(std::memcmp(&file[0], "DDS ", 4) + std::memcmp(&file[84], "DXT1", 4) +
                  std::memcmp(&file[116], "DDSX", 4),
              0);

    // 16 x 16 pixels have five levels down to 1 x 1, so 10 becomes 5. For 0 and -4 the header says
    // 0 although the largest level is written, hence the max below. The flags gain 0x20000, for
    // the number of levels, in all four cases.
    for (const auto& [asked, written] : {std::pair(3, 3u), {10, 5u}, {0, 0u}, {-4, 0u}}) {
        Bytes levels;
        ASSERT_EQ(write(paintSlopes(16, 16), withLevels(asked), levels), 0);
        EXPECT_EQ(word(levels, 8), 0xA1007u);
        EXPECT_EQ(word(levels, 28), written);
        EXPECT_EQ(load(levels)[0].size(), std::max(written, 1u));
    }
}

TEST(DDSWriter, CubeMapsHoldSixFacesWithTheirLevels) {
    // Blue differs by 40 from one face to the next, far more than the tolerance of 4, so faces in
    // the wrong order would show.
    const auto colourOf = [](int face) { return DDSPixel{std::uint8_t(40 * face), 100, 200, 255}; };
    const DDSWorkImage strip = paint(6 * 8, 8, [&](int x, int) { return colourOf(x / 8); });
    for (const DDSTextureFormat format : {TF_A8R8G8B8, TF_DXT1}) {
        // Faces of 8 x 8 have exactly four levels: 8, 4, 2 and 1.
        DDSWriteOptions options = withLevels(4, format);
        options.textureType = TT_CUBE;
        Bytes file;
        ASSERT_EQ(write(strip, options, file), 0);
        const auto faces = load(file);
        ASSERT_EQ(faces.size(), 6u);
        for (int face = 0; face < 6; ++face) {
            const auto& levels = faces[std::size_t(face)];
            ASSERT_EQ(levels.size(), 4u);
            // A face of one colour must keep it at each level. DXT1 is allowed 4, as its block
            // ends have just 5 or 6 bits for a channel.
            for (const DDSWorkImage& level : levels)
                EXPECT_LE(difference(level, paint(level.width, level.height,
                                                  [&](int, int) { return colourOf(face); })),
                          format == TF_DXT1 ? 4 : 0);
        }
    }

    // Faces are resized each by itself.
    DDSWriteOptions options;
    options.textureType = TT_CUBE;
    options.resizeMode = RESIZE_UP;
    Bytes file;
    // Faces of 5 x 5 go up to 8 x 8. Resampling the strip in one piece would mix the colours where
    // two faces meet.
    ASSERT_EQ(write(paint(6 * 5, 5, [&](int x, int) { return colourOf(x / 5); }), options, file), 0);
    const auto faces = load(file);
    ASSERT_EQ(faces.size(), 6u);
    for (int face = 0; face < 6; ++face)
        EXPECT_LE(
            difference(faces[std::size_t(face)][0], paint(8, 8, [&](int, int) { return colourOf(face); })),
            4);
}

// Each has a colour of its own. Where there is no room for the last ones, they are made.
TEST(DDSWriter, TakesLevelsThatExist) {
    for (const auto& [width, height] : {std::pair(8, 8), {8, 2}, {7, 5}, {2, 8}, {1, 8}}) {
        SCOPED_TRACE(testing::Message() << width << " x " << height);
        const auto colourOf = [](int level) { return DDSPixel{std::uint8_t(50 * level), 9, 8, 255}; };
        DDSWorkImage strip(2 * width, height);
        // The number of levels down to 1 x 1: four for a longer side of 8, three for 7.
        const int count = std::bit_width(unsigned(std::max(width, height)));
        int left = 0, room = 0;
        // Lays the levels out as TextureSource looks for them, from left to right and at least one
        // pixel wide. With 2 x 8 the widths 2, 1 and 1 fill the strip of 4, so room ends at 3
        // while count is 4.
        for (; room < count && left + std::max(width >> room, 1) <= 2 * width; ++room) {
            for (int y = 0; y < std::max(height >> room, 1); ++y)
                for (int x = 0; x < std::max(width >> room, 1); ++x) strip.at(left + x, y) = colourOf(room);
            left += std::max(width >> room, 1);
        }
        DDSWriteOptions options = plain();
        options.mipMode = MIP_USE_EXISTING;
        Bytes file;
        ASSERT_EQ(write(strip, options, file), 0);
        const auto levels = load(file)[0];
        ASSERT_EQ(levels[0].width, width);
        ASSERT_EQ(int(levels.size()), count);
        // A missing level is made from the last one that exists, and as that has a single colour,
        // the colour repeats. For 1 x 8 there is room for two, so levels 2 and 3 show the colour
        // of level 1.
        for (int level = 0; level < count; ++level)
            EXPECT_EQ(levels[std::size_t(level)].at(0, 0), colourOf(std::min(level, room - 1)));
    }
}

TEST(DDSWriter, ResizesToPowersOfTwo) {
    struct Case {
        int side;
        DDSResizeMode mode;
        int resized;
    };
    // Covers both sides of the middle between two powers, the middle itself with 384, which goes
    // up, and 64, which has to stay.
    for (const auto& [side, mode, resized] :
         {Case{300, RESIZE_NEAREST, 256}, Case{300, RESIZE_UP, 512}, Case{300, RESIZE_DOWN, 256},
          Case{384, RESIZE_NEAREST, 512}, Case{64, RESIZE_UP, 64}, Case{3, RESIZE_UP, 4},
          Case{3, RESIZE_DOWN, 2}, Case{5, RESIZE_DOWN, 4}}) {
        SCOPED_TRACE(testing::Message() << side << " to " << resized);
        DDSWriteOptions options = plain();
        options.resizeMode = mode;
        // A straight slope stays one, from corner to corner.
        const auto slope = [](int count) {
            // Dividing by count - 1 puts 0 in the first column and 200 in the last for any width.
            // The height of 4 is a power of two already, so just the width changes.
            return paint(count, 4, [&](int x, int) {
                return DDSPixel{std::uint8_t(200.0 * x / (count - 1) + 0.5), 50, 60, 255};
            });
        };
        EXPECT_LE(difference(writeAndLoad(slope(side), options), slope(resized)), 2);
    }
}

// Each case runs on one colour, which makes the expected values easy to work out. For normalMap,
// 191 is 63 of 127 above the zero at 128, about half the full length. The largest level keeps it,
// and the next one shows 254 because directions get their full length back there.
TEST(DDSWriter, OptionsChangePixels) {
    // An alpha of 126 is just below half, so binaryAlpha has to turn it into 0.
    const DDSPixel grey{100, 100, 100, 126};
    struct Case {
        const char* name;
        std::function<void(DDSWriteOptions&)> choose;
        DDSPixel from;
        DDSPixel corner, middle, secondLevel; // of 8 x 8 pixels, and of the middle of the next level
    };
    const Case cases[] = {
        {"nothing", [](DDSWriteOptions&) {}, grey, grey, grey, grey},
        {"swapRedBlue",
         [](auto& o) { o.swapRedBlue = true; },
         {1, 2, 3, 4},
         {3, 2, 1, 4},
         {3, 2, 1, 4},
         {3, 2, 1, 4}},
        {"binaryAlpha",
         [](auto& o) { o.binaryAlpha = true; },
         grey,
         {100, 100, 100, 0},
         {100, 100, 100, 0},
         {100, 100, 100, 0}},
        {"alphaBorder", [](auto& o) { o.alphaBorder = true; }, grey, {100, 100, 100, 0}, grey, grey},
        {"colourBorder, which swapped channels leave alone",
         [](auto& o) {
             // Entry 0 of the border colour is blue, as in a pixel. Swapping does nothing to grey,
             // so a 9 that turned up in red would mean that the border had been swapped as well.
             o.colourBorder = o.swapRedBlue = true;
             o.borderColour[0] = 9;
         },
         grey,
         {9, 0, 0, 126},
         grey,
         grey},
        {"fadeColour",
         [](auto& o) {
             // Entry 2 is red. A quarter of the way from 100 to 200 is 125, and from 100 to 0 it
             // is 75. The largest level does not fade.
             o.fadeColour = true;
             o.fadeColourValue[2] = 200;
             o.fadeAmount = 25;
         },
         grey,
         grey,
         grey,
         {75, 75, 125, 126}},
        {"fadeAlpha",
         [](auto& o) {
             // Halfway from 126 to 226 is 176, and the colours stay as they are.
             o.fadeAlpha = true;
             o.fadeAlphaValue = 226;
             o.fadeAmount = 50;
         },
         grey,
         grey,
         grey,
         {100, 100, 100, 176}},
        {"a later fadeStart",
         [](auto& o) {
             // With this start the second level is still too early to fade, so all three places
             // stay grey.
             o.fadeColour = true;
             o.fadeAmount = 50;
             o.fadeStart = 2;
         },
         grey, grey, grey, grey},
        {"dudvMap",
         [](auto& o) {
             // Green and red go halfway to 0, while blue keeps its 100.
             o.fadeColour = o.dudvMap = true;
             o.fadeAmount = 50;
         },
         grey,
         grey,
         grey,
         {100, 50, 50, 126}},
        {"normalMap",
         [](auto& o) { o.normalMap = true; },
         {191, 128, 128, 7},
         {191, 128, 128, 7},
         {191, 128, 128, 7},
         {254, 128, 128, 7}},
        {"normalMap that fades to flat",
         [](auto& o) {
             // A complete fade replaces the direction: full red gives way to full blue, and alpha
             // keeps its 7.
             o.fadeColour = o.normalMap = true;
             o.fadeAmount = 100;
         },
         {128, 128, 255, 7},
         {128, 128, 255, 7},
         {128, 128, 255, 7},
         {254, 127, 127, 7}},
    };
    for (const Case& option : cases) {
        SCOPED_TRACE(option.name);
        DDSWriteOptions options = withLevels(2);
        option.choose(options);
        Bytes file;
        ASSERT_EQ(write(paint(8, 8, [&](int, int) { return option.from; }), options, file), 0);
        const auto levels = load(file)[0];
        ASSERT_EQ(levels.size(), 2u);
        // The corner at (7, 0) lies on the border and (4, 4) does not. Neither does (1, 1) in the
        // second level of 4 x 4, so a border is expected in the corner alone.
        EXPECT_EQ(levels[0].at(7, 0), option.corner);
        EXPECT_EQ(levels[0].at(4, 4), option.middle);
        EXPECT_EQ(levels[1].at(1, 1), option.secondLevel);
    }
}

TEST(DDSWriter, DitheringKeepsTheBrightnessOfAnArea) {
    const auto meanOf = [](const DDSWorkImage& image, std::size_t channel) {
        double sum = 0;
        for (const DDSPixel& pixel : image.pixels) sum += pixel[channel];
        return sum / double(image.pixels.size());
    };
    struct Case {
        DDSTextureFormat format;
        std::array<int, 3> steps; // between the values of blue, green and red
    };
    // With steps of 16, 107 is 96 and 11 more, which Dither takes as five eighths, or 10. The mean
    // is then 106, and scaled by 255 / 240 it is about 1.1 too low, still within the 1.5 allowed
    // below.
    constexpr int Colour[] = {107, 110, 102};
    for (const auto& [format, steps] :
         {Case{TF_R5G6B5, {8, 4, 8}}, Case{TF_A1R5G5B5, {8, 8, 8}}, Case{TF_X1R5G5B5, {8, 8, 8}},
          Case{TF_A4R4G4B4, {16, 16, 16}}, Case{TF_A8R8G8B8, {1, 1, 1}}, Case{TF_DXT5, {1, 1, 1}}})
        for (const bool isSource : {false, true}) {
            // Either switch has to keep the mean by itself, although just one level is written
            // here.
            DDSWriteOptions options = plain(format);
            (isSource ? options.ditherSource : options.ditherLevels) = true;
            const DDSWorkImage shown = writeAndLoad(paint(64, 64,
                                                          [](int, int) {
                                                              return DDSPixel{107, 110, 102, 255};
                                                          }),
                                                    options);
            // The highest value that can be stored, 256 less a step, is shown as 255.
            for (std::size_t c = 0; c < 3; ++c)
                EXPECT_NEAR(meanOf(shown, c), Colour[c] * 255.0 / (256 - steps[c]), 1.5) << format;
            // Opaque pixels have to stay fully opaque, since a dithered alpha would leave holes in
            // a solid area.
            EXPECT_EQ(shown.at(5, 5)[3], 255);
        }
}

TEST(DDSWriter, FiltersKeepWhatSmallerLevelsCanShow) {
    // One colour shows whether the weights of a filter add up to one, at the edges too.
    const DDSWorkImage constant = paint(32, 16, [](int, int) { return DDSPixel{10, 120, 250, 255}; });
    // Waves that are long enough for the next level, and stripes that are not.
    const auto wave = [](int side, bool hasStripes) {
        return paint(side, side, [=](int x, int y) {
            // The half pixel measures from pixel centres, so that waves painted at 64 and at 32
            // pixels line up.
            const double angle = 2 * 3.14159265 * (x + 0.5) / side;
            // Adds 30 or takes it away like a chessboard, which cancels out in each square of four
            // pixels. Blue stays between 18 and 238, so the cast does not wrap.
            const double stripe = hasStripes ? (x + y) % 2 * 60 - 30 : 0;
            return DDSPixel{std::uint8_t(128 + 80 * std::cos(angle) + stripe), 90, 90, 255};
        });
    };
    // 12345 is none of the named filters, and has to give usable levels all the same.
    for (const int filter : {int(FILTER_BOX), int(FILTER_CUBIC), int(FILTER_FREQUENCY), int(FILTER_KAISER),
                             int(FILTER_KAISER_SQUARED), 12345}) {
        SCOPED_TRACE(filter);
        DDSWriteOptions options = withLevels(6);
        options.mipFilter = filter;
        Bytes file;
        ASSERT_EQ(write(constant, options, file), 0);
        const auto levels = load(file)[0];
        ASSERT_EQ(levels.size(), 6u);
        for (const DDSWorkImage& level : levels)
            EXPECT_LE(difference(level, paint(level.width, level.height,
                                              [&](int, int) { return constant.at(0, 0); })),
                      1);
        // The spline passes through single pixels, so it keeps the stripes.
        const int error =
            difference(writeAndLoad(wave(64, filter != FILTER_CUBIC), options, 1), wave(32, false));
        EXPECT_LE(error, 12);
    }
}

TEST(DDSWriter, RefusesWhatItCannotWrite) {
    const DDSWorkImage image = paintSlopes(24, 24);
    const std::uint8_t* const pixels = image.pixels[0].data();
    Bytes file;
    // The pitch of 96 bytes is a full row of the picture, 24 pixels of four bytes, whatever part
    // of it a call asks for.
    const auto writeAs = [&](int width, int height, const DDSWriteOptions& options, int channels = 4) {
        return writeDDSTexture(pixels, width, height, 96, options, channels, &file);
    };
    EXPECT_EQ(writeDDSTexture(nullptr, 4, 4, 16, {}, 4, &file), DDS_ERR_NO_PIXELS);
    EXPECT_EQ(writeAs(4, 4, {}, 2), DDS_ERR_CHANNELS);
    // The default format needs powers of two, and this is checked before empty sizes: a width of 0
    // gives DDS_ERR_NOT_POW2 here and DDS_ERR_NO_PIXELS with an uncompressed format.
    EXPECT_EQ(writeAs(24, 8, {}), DDS_ERR_NOT_POW2);
    EXPECT_EQ(writeAs(0, 8, {}), DDS_ERR_NOT_POW2);
    EXPECT_EQ(writeAs(0, 8, plain()), DDS_ERR_NO_PIXELS);
    EXPECT_EQ(writeAs(8, -8, plain()), DDS_ERR_NO_PIXELS);
    EXPECT_EQ(writeAs(8, 8, plain(DDSTextureFormat(9))), DDS_ERR_FORMAT);
    DDSWriteOptions cube;
    cube.textureType = TT_CUBE;
    // 8 / 6 is 1, which is a power of two, while 18 / 6 is 3 and fails below. This call succeeds
    // and fills the file, which is cleared so that the check at the end covers the failures after
    // it.
    EXPECT_EQ(writeAs(8, 8, cube), 0) << "faces of 1 x 8";
    file.clear();
    EXPECT_EQ(writeAs(18, 8, cube), DDS_ERR_NOT_POW2);

    DDSWriteOptions frequency = withLevels(3);
    frequency.mipFilter = FILTER_FREQUENCY;
    // The frequency filter reports a side that it cannot take by an exception and not by a result.
    // 16 would do, 24 does not.
    EXPECT_THAT(testkit::errorOf<DDSException>([&] { writeAs(24, 16, frequency); }),
                HasSubstr("NumSamples=24 is not power of two"));
    // There are no pixels behind these sizes, so the exception has to come before any are read.
    EXPECT_EQ(testkit::errorOf<DDSException>([&] { writeAs(0x7FFFFFFF, 0x7FFFFFFF, plain()); }),
              "Not enough memory");
    EXPECT_TRUE(file.empty());
}

TEST(DDSWriter, HandsSurfacesToACallback) {
    // The callback captures nothing, so what it records has to be static. Clearing it keeps a
    // repeated run of the test independent.
    static std::vector<std::pair<int, int>> surfaces;
    surfaces.clear();
    const DDSWorkImage image = paintSlopes(12, 2);
    DDSWriteOptions options = withLevels(2, TF_P8);
    options.textureType = TT_CUBE;
    EXPECT_EQ(writeDDSTexture(image.pixels[0].data(), 12, 2, 48, options, 4, nullptr,
                              [](const void*, int level, int size) { surfaces.emplace_back(level, size); }),
              0);
    std::vector<std::pair<int, int>> wanted;
    // Each face of 2 x 2 pixels hands over its own palette of 1024 bytes as level 0, then four
    // indices, then the single one of level 1. No file is needed for this.
    for (int face = 0; face < 6; ++face) wanted.insert(wanted.end(), {{0, 1024}, {0, 4}, {1, 1}});
    EXPECT_EQ(surfaces, wanted);
}

// Any options for any picture: an error or a file that both readers take, and the same one on every thread.
TEST(DDSWriter, RandomOptions) {
    // The fixed seed makes a failing round come up again in the next run.
    std::mt19937 random(11);
    const auto oneOf = [&](std::initializer_list<int> values) {
        return values.begin()[random() % values.size()];
    };
    int written = 0;
    for (int round = 0; round < 300; ++round) {
        DDSWriteOptions o;
        o.resizeMode = DDSResizeMode(random() % 5);
        o.mipMode = DDSMipMode(oneOf({31, 32, 33, 0}));
        // Very large and negative numbers, here and for the fades below, have to be limited by the
        // writer without upsetting its arithmetic.
        o.mipCount = oneOf({0, 1, 2, 9, -1, 1 << 30});
        o.mipFilter = oneOf({0, 0x86, 0x87, 0x88, 0x89});
        for (bool* flag :
             {&o.binaryAlpha, &o.normalMap, &o.dudvMap, &o.alphaBorder, &o.colourBorder, &o.fadeColour,
              &o.fadeAlpha, &o.ditherSource, &o.ditherLevels, &o.uniformWeights, &o.swapRedBlue})
            *flag = random() % 3 == 0;
        o.fadeAlphaValue = oneOf({0, 255, -1 << 30, 1 << 30});
        o.fadeAmount = oneOf({0, 30, 100, 1 << 30, -1 << 30});
        o.fadeStart = oneOf({0, 1, -5, 1 << 30});
        o.textureType = DDSTextureType(oneOf({80, 81, 0}));
        o.format = DDSTextureFormat(9 + random() % 15);
        // About half of the sides are sure to be powers of two up to 16, so that formats with
        // blocks get past the size check often enough. The others go up to 20.
        const auto side = [&] { return random() % 2 ? 1 << random() % 5 : int(1 + random() % 20); };
        const int height = side(), width = o.textureType == TT_CUBE ? 6 * height : side();
        // Up to two spare bytes behind each row reveal code that takes width times channels for
        // the pitch.
        const int channels = oneOf({3, 4}), pitch = width * channels + int(random() % 3);
        Bytes pixels(std::size_t(pitch * height));
        // About a third of the bytes are 255, so that opaque alpha and full colours are common.
        for (std::uint8_t& byte : pixels) byte = std::uint8_t(random() % 3 ? random() : 255);

        Bytes files[2];
        int results[2] = {};
        // Each run writes to its own file and result. The exception has to be caught in here,
        // because one that leaves a thread's function ends the program; it counts as result 1.
        const auto run = [&](int i) {
            try {
                results[i] = writeDDSTexture(pixels.data(), width, height, pitch, o, channels, &files[i]);
            } catch (DDSException*) {
                results[i] = 1;
            }
        };
        // Both runs overlap on purpose, so that tables built on first use and work spread over
        // threads cannot change the bytes unnoticed.
        std::thread other(run, 1);
        run(0);
        other.join();
        ASSERT_EQ(results[0], results[1]);
        ASSERT_EQ(files[0], files[1]);
        // A call that fails must leave nothing behind, not even a header.
        if (results[0]) {
            EXPECT_TRUE(files[0].empty());
            continue;
        }
        ++written;
        if (o.format == TF_P8 || o.format == TF_NVHS || o.format == TF_NVHU) continue;
        SCOPED_TRACE(testing::Message() << "round " << round << ": " << width << " x " << height);
        // The sizes that the second reader derives from the header have to account for the whole
        // file: all faces and 128 bytes of header.
        EXPECT_EQ(G_DdsHeader(files[0]).faceSize() * std::size_t(G_DdsHeader(files[0]).faceCount) + 128,
                  files[0].size());
        // The width was chosen for square faces. With existing levels half of each strip belongs
        // to the smaller ones, so the faces are not square and load is not asked to read them.
        if (o.textureType != TT_CUBE || o.mipMode != MIP_USE_EXISTING) load(files[0]);
    }
    // Guards the test itself: if nearly all rounds ended in errors, the checks above would prove
    // little.
    EXPECT_GT(written, 100);
}

} // namespace
