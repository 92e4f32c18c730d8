/*
 * Tests G_Image from reading through decompression to saving and copying. The ordinary formats are
 * read from fixture files that all show the picture computed by expected, while DDS files are put
 * together in memory by dds. Damaged versions of both kinds then go through the same decoders.
 * Exceptions are thrown as pointers, so the tests catch and expect pointer types.
 */
#include "outside/mathgfx/Image.h"

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "outside/mathgfx/ImageException.h"
#include "testkit/Errors.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cstring>
#include <tuple>

static std::string fixture(const std::string& name) {
    return testkit::readFile(testkit::source("outside/mathgfx/tests/images/") + name);
}

static G_Image decode(G_Image::Format format, const std::string& file) {
    return G_Image(format, file.data(), int(file.size()));
}

// What the picture of the fixtures shows.
static G_Color expected(int x, int y) {
    // The upper rows hold long runs, the middle ones a gradient without equal neighbours, and the
    // lower ones stripes 7 wide, so packed formats meet both runs and single pixels.
    if (y < 2) return x < 13 ? G_Color(255, 0, 0) : G_Color(0, 0, 255);
    if (y < 4) return G_Color(x * 12, y * 60, 255 - x * 12);
    return x / 7 % 2 ? G_Color(0, 255, 0) : G_Color(16, 32, 48);
}

static const struct {
    const char* file;
    // The largest difference allowed in a channel. Only the JPEG file needs one, because its
    // compression loses detail.
    int tolerance;
} pictures[] = {{"plain.tga", 0},   {"packed.tga", 0}, {"palette.tga", 0}, {"colour.bmp", 0},
                {"palette.bmp", 0}, {"colour.pcx", 0}, {"palette.pcx", 0}, {"colour.jpg", 12}};

TEST(Image, ReadsEveryFormat) {
    for (const auto& picture : pictures) {
        SCOPED_TRACE(picture.file);
        const G_Image image = decode(G_Image::determineImageFormat(picture.file), fixture(picture.file));
        ASSERT_EQ(image.getWidth(), 21);
        ASSERT_EQ(image.getHeight(), 6);
        EXPECT_FALSE(image.hasAlpha());
        for (int y = 0; y < 6; ++y)
            for (int x = 0; x < 21; ++x) {
                const G_Color have = image.getPixel(x, y), want = expected(x, y);
                EXPECT_NEAR(have.r, want.r, picture.tolerance) << x << ' ' << y;
                EXPECT_NEAR(have.g, want.g, picture.tolerance) << x << ' ' << y;
                EXPECT_NEAR(have.b, want.b, picture.tolerance) << x << ' ' << y;
                EXPECT_EQ(have.a, 255);
            }
    }
}

// A DDS file whose data is given; `caps2` 0xFE00 makes it a cube map.
static std::string dds(int width, int height, int levels, const char* fourCC, std::uint32_t caps2,
                       const std::string& data) {
    // The header takes 128 bytes, with the height before the width. A null fourCC gives
    // uncompressed pixels of 16 bits.
    std::uint32_t header[32] = {0x20534444, 124, 0x21007, std::uint32_t(height), std::uint32_t(width)};
    header[7] = levels;
    header[19] = 32;
    header[28] = caps2;
    if (fourCC) {
        header[20] = 4;
        std::memcpy(&header[21], fourCC, 4);
    } else { // five bits a channel and one for alpha
        header[20] = 0x41, header[22] = 16;
        header[23] = 0x7C00, header[24] = 0x3E0, header[25] = 0x1F, header[26] = 0x8000;
    }
    return std::string(reinterpret_cast<const char*>(header), sizeof header) + data;
}

// Colours of 5, 6 and 5 bits with the low byte first: 0xF800 and 0x001F. The lengths are given
// because a zero byte would end the string.
static const std::string red("\x00\xF8", 2), blue("\x1F\x00", 2);

// Every file cut anywhere, and every byte of it replaced, either gives an image or the library's exception.
TEST(Image, SurvivesBrokenFiles) {
    std::vector<std::pair<G_Image::Format, std::string>> files;
    for (const auto& picture : pictures)
        files.emplace_back(G_Image::determineImageFormat(picture.file), fixture(picture.file));
    // Levels of 8, 4, 2 and 1 pixels a side take 4 + 1 + 1 + 1 = 7 blocks of 16 bytes.
    files.emplace_back(G_Image::DDS, dds(8, 8, 4, "DXT5", 0, std::string(7 * 16, '\x5A')));
    // Each of the six faces has 16 + 4 + 1 = 21 pixels of 2 bytes, so 42 bytes.
    files.emplace_back(G_Image::DDS, dds(4, 4, 3, nullptr, 0xFE00, std::string(6 * 42, '\x5A')));
    for (auto& [format, file] : files) {
        const auto attempt = [&](const std::string& broken) {
            try {
                // DDS data stays compressed when it is loaded. The plain copy makes the
                // decompression run on the damaged bytes as well.
                const G_Image plain(decode(format, broken), true);
                return true;
            } catch (G_ImageException*) {
                return false;
            }
        };
        for (std::size_t length = 0; length < file.size(); ++length) {
            const bool whole = attempt(file.substr(0, length));
            // A file that lacks more than 100 bytes must be refused; with a smaller loss either
            // outcome is accepted.
            EXPECT_FALSE(whole && length + 100 < file.size()) << format << ' ' << length;
        }
        for (std::size_t at = 0; at < file.size(); ++at)
            for (char value : {'\0', '\x7F', '\xFF'}) {
                std::string broken = file;
                broken[at] = value;
                // The result does not matter, since a changed byte may still leave a valid
                // picture. Any other exception would fail the test.
                attempt(broken);
            }
    }
}

TEST(Image, DecompressesDds) {
    // Red and blue in this order give a transparent fourth colour in DXT1 only when the first is the smaller.
    const std::string indices("\x1B\x1B\x1B\x1B", 4); // each row 3, 2, 1, 0
    // Four bits a pixel, the low half first: 0x10 0x32 gives 0, 1, 2, 3, and times 17 that is 0,
    // 17, 34, 51.
    const std::string explicitAlpha("\x10\x32\x54\x76\x98\xBA\xDC\xFE", 8);
    // The ends 255 and 0, then three bits a pixel from the lowest up. The first row has the
    // indices 0, 2, 0, 1; index 2 gives (6 * 255 + 0) / 7 = 218.
    const std::string blendedAlpha("\xFF\x00\x10\x32\x54\x76\x98\xBA", 8);
    const G_Color r(255, 0, 0), b(0, 0, 255);
    const struct {
        const char* fourCC;
        std::string block;
        std::array<G_Color, 4> row;
        bool alpha;
    } cases[] = {
        {"DXT1", red + blue + indices, {G_Color(85, 0, 170), G_Color(170, 0, 85), b, r}, false},
        {"DXT1", blue + red + indices, {G_Color(0, 0, 0, 0), G_Color(127, 0, 127), r, b}, false},
        {"DXT3",
         explicitAlpha + blue + red + indices,
         {G_Color(170, 0, 85, 0), G_Color(85, 0, 170, 17), G_Color(255, 0, 0, 34), G_Color(0, 0, 255, 51)},
         true},
        {"DXT5",
         blendedAlpha + red + blue + indices,
         {G_Color(85, 0, 170, 255), G_Color(170, 0, 85, 218), G_Color(0, 0, 255, 255), G_Color(255, 0, 0, 0)},
         true},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.fourCC);
        // The picture is smaller than its only block, so the surplus columns and rows have to be
        // dropped.
        const G_Image image = decode(G_Image::DDS, dds(3, 2, 1, test.fourCC, 0, test.block));
        EXPECT_TRUE(image.isDdsFormat());
        EXPECT_EQ(image.hasAlpha(), test.alpha);
        EXPECT_EQ(image.getPixels(), nullptr);
        const G_Image plain(image, true);
        ASSERT_FALSE(plain.isDdsFormat());
        ASSERT_EQ(plain.getWidth(), 3);
        for (int x = 0; x < 3; ++x) {
            const G_Color have = plain.getPixel(x, 1), want = test.row[x];
            EXPECT_EQ(std::tie(have.r, have.g, have.b), std::tie(want.r, want.g, want.b)) << x;
        }
        // Alpha is compared in the first row because it differs from row to row in the DXT3 and
        // DXT5 blocks, whereas the colour indices are the same in each.
        for (int x = 0; x < 3; ++x) EXPECT_EQ(plain.getPixel(x, 0).a, test.row[x].a) << x;
    }
    EXPECT_EQ(testkit::errorOf<G_ImageLoaderException_DDSDecode>(
                  [] { decode(G_Image::DDS, dds(4, 4, 1, "DXT2", 0, std::string(64, 0))); }),
              "Unsupported compression type (only DXT1, DXT3 and DXT5 are supported)");
}

TEST(Image, PeelsLevelsOffEachFaceOfACubeMap) {
    std::string data;
    for (char face = 0; face < 6; ++face)
        for (int pixel = 0; pixel < 16 + 4 + 1; ++pixel) {
            // The levels of a face follow one another: 16 pixels, then 4, then 1.
            const int level = pixel < 16 ? 0 : pixel < 20 ? 1 : 2;
            data += char(face * 4); // blue
            // The top bit is alpha and the level lands in the five red bits, so each pixel tells
            // its face and its level.
            data += char(0x80 | level * 4);
        }
    const G_Image cube = decode(G_Image::DDS, dds(4, 4, 3, nullptr, 0xFE00, data));
    ASSERT_TRUE(cube.getDdsHeader()->cube);
    // The last level always stays: peeling 9 off 3 gives the same as peeling 2.
    for (int peeled : {0, 1, 2, 9}) {
        const G_Image smaller = cube.peelMipmapsFromDDS(peeled);
        const int level = std::min(peeled, 2), side = 4 >> level;
        EXPECT_EQ(smaller.getDdsHeader()->mipmapCount, 3 - level);
        // As a plain image the faces stand side by side in one row.
        const G_Image strip(smaller, true);
        ASSERT_EQ(strip.getWidth(), 6 * side);
        ASSERT_EQ(strip.getHeight(), side);
        // The five bits are scaled to 255 and rounded: face 5 stores 20, and (20 * 255 + 15) / 31
        // = 165.
        for (int face = 0; face < 6; ++face)
            EXPECT_EQ(strip.getPixel(face * side, side - 1),
                      G_Color(level * 8, 0, (face * 4 * 255 + 15) / 31));
    }
}

TEST(Image, SavesWhatItLoadsAgain) {
    G_Image image(5, 3);
    // Every pixel differs in all channels, alpha included, so swapped rows or channels would show.
    for (int i = 0; i < 15; ++i) image.getPixels()[i] = G_Color(i, 100 + i, 200 + i, 255 - i);

    File->setArchiveHandling(0); // names are ordinary paths
    const testkit::TemporaryFolder folder;
    // The capital letters check that the case of the extension does not matter.
    const std::string file = folder / "Picture.TGA";
    image.save(file.c_str());
    const G_Image back(file.c_str());
    ASSERT_EQ(back.getWidth(), 5);
    EXPECT_TRUE(std::equal(image.getPixels(), image.getPixels() + 15, back.getPixels()));

    // A file stands where the path needs a folder, so it cannot be opened for writing.
    EXPECT_THROW(image.save((file + "/no folder.tga").c_str()), G_ImageException*);
    // JPEG can be read but not saved.
    EXPECT_THROW(image.save((folder / "picture.jpg").c_str()), G_ImageException*);
    EXPECT_THROW(G_Image::determineImageFormat("notes.txt"), G_ImageException_UnknownImageFormat*);
    // A dot in the name of a folder does not start an extension.
    EXPECT_THROW(G_Image::determineImageFormat("folder.tga/notes"), G_ImageException_UnknownImageFormat*);

    // Three bytes are less than a TGA header. The message must also name the file, which the
    // decoder is not told.
    folder.write("broken.tga", "abc");
    EXPECT_THAT(testkit::errorOf<G_ImageException>([&] { G_Image((folder / "broken.tga").c_str()); }),
                testing::HasSubstr("broken.tga"));
}

TEST(Image, CopiesWithinItsBounds) {
    G_Image target(4, 4), source(3, 2);
    std::fill_n(source.getPixels(), 6, G_Color(9, 9, 9));
    // Draws on a fresh copy each time, so the calls do not add up.
    const auto covered = [&](int x, int y) {
        G_Image drawn = target;
        drawn.copy(source, x, y);
        return std::count(drawn.getPixels(), drawn.getPixels() + 16, G_Color(9, 9, 9));
    };
    EXPECT_EQ(covered(1, 2), 6);
    // Only columns 0 and 1 of row 0 remain inside.
    EXPECT_EQ(covered(-1, -1), 2);
    EXPECT_EQ(covered(3, 3), 1);
    // At the limits of int, adding the size of the source to the position would overflow.
    for (int outside : {-9, 4, INT_MAX, INT_MIN}) EXPECT_EQ(covered(outside, outside), 0);
    EXPECT_THROW(G_Image(-1, 5), G_ImageException*);
    // Each side fits an int, but the 2^40 pixels do not.
    EXPECT_THROW(G_Image(1 << 20, 1 << 20), G_ImageException*);
}
