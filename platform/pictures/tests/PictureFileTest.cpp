/*
 * Tests reading through the public entry point, with a JPEG made of inks and with damaged files.
 * Every file passes through one helper, which also checks that a reason is given exactly when no
 * picture is.
 */
#include "platform/pictures/PictureFile.h"

#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

static std::optional<pictures::Picture> read(const std::string& file) {
    std::string reason;
    const auto picture =
        pictures::read({reinterpret_cast<const std::uint8_t*>(file.data()), file.size()}, reason);
    EXPECT_EQ(reason.empty(), picture.has_value());
    return picture;
}

TEST(PictureFile, ShowsInksAsColors) {
    const auto picture = read(testkit::readFile(testkit::source("platform/pictures/tests/inks.jpg")));
    ASSERT_TRUE(picture);
    EXPECT_FALSE(picture->hasAlpha);
    // JPEG loses a little, hence the margin of 3; alpha is set, not decoded, and must be exact.
    const auto expectAt = [&](std::size_t i, int red, int green, int blue) {
        const pictures::Pixel& pixel = picture->pixels[i];
        EXPECT_NEAR(pixel.red, red, 3);
        EXPECT_NEAR(pixel.green, green, 3);
        EXPECT_NEAR(pixel.blue, blue, 3);
        EXPECT_EQ(pixel.alpha, 255);
    };
    expectAt(0, 255, 128, 0);
    expectAt(15, 0, 100, 0);
}

TEST(PictureFile, SurvivesDamage) {
    // Its table has more codes than there can be.
    EXPECT_FALSE(read(std::string("\xFF\xD8\xFF\xC4\x10\x03\0", 7) + std::string(5000, '\xFF')));
    // It claims 65,000 x 65,000 pixels.
    std::string vast = testkit::readFile(testkit::source("platform/pictures/tests/inks.jpg"));
    // Past the marker's two bytes, the length's two and one for the precision stand height and
    // width, two bytes each, high byte first: FD E8 is 65,000.
    const std::size_t size = vast.find("\xFF\xC0") + 5;
    vast.replace(size, 4, "\xFD\xE8\xFD\xE8");
    EXPECT_FALSE(read(vast));
    // Its pixels are packed in no known way, of which stb says nothing.
    EXPECT_FALSE(read(
        "\x89PNG\r\n\x1A\n\0\0\0\rIHDR\0\0\0\1\0\0\0\1\b\0\0\0\0....\0\0\0\3IDAT\x78\1\7....\0\0\0\0IEND...."s));
}
