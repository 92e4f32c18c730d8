/*
 * Tests how pixels are converted between layouts and how a display mode picks its texture formats.
 * The conversions mostly send one pixel through a small helper, and one case uses two padded rows
 * to check the pitches. The choice of formats is tested on a mode with many formats linked and on
 * one with a single format, both times linking first and choosing afterwards.
 */
#include "outside/enginecore/driver/Driver.h"

#include <gtest/gtest.h>

namespace {

P_TextureFormat format(unsigned number, int bits, std::uint32_t alpha, std::uint32_t red, std::uint32_t green,
                       std::uint32_t blue) {
    // Follows the order of the fields in P_TextureFormat, with alpha before red; compression and
    // bump keep their defaults of none.
    return {number, bits, alpha, red, green, blue};
}
const P_TextureFormat r8g8b8 = format(20, 24, 0, 0xFF0000, 0xFF00, 0xFF);
const P_TextureFormat a8r8g8b8 = format(21, 32, 0xFF000000, 0xFF0000, 0xFF00, 0xFF);
const P_TextureFormat x8r8g8b8 = format(22, 32, 0, 0xFF0000, 0xFF00, 0xFF);
const P_TextureFormat r5g6b5 = format(23, 16, 0, 0xF800, 0x7E0, 0x1F);
const P_TextureFormat a1r5g5b5 = format(25, 16, 0x8000, 0x7C00, 0x3E0, 0x1F);
const P_TextureFormat a4r4g4b4 = format(26, 16, 0xF000, 0xF00, 0xF0, 0xF);
const P_TextureFormat r3g3b2 = format(27, 8, 0, 0xE0, 0x1C, 3);
const P_TextureFormat v8u8{.format = 60, .bitsPerPixel = 16, .bump = P_TextureFormat::V8U8};
const P_TextureFormat dxt3{.format = 3, .bitsPerPixel = 8, .compression = P_TextureFormat::DXT3};

template <class Target, class Source>
Target convert(const P_TextureFormat& sourceFormat, Source source, const P_TextureFormat& targetFormat) {
    Target target = 0;
    // With a single row the pitch is never used to reach another one, so the size of the pixel
    // will do.
    P_Driver::convertTexture(sourceFormat, &source, sizeof source, targetFormat, &target, sizeof target, 1,
                             1);
    return target;
}

} // namespace

TEST(TextureFormat, IsConvertedChannelByChannel) {
    EXPECT_EQ(convert<std::uint16_t>(a8r8g8b8, 0x80FF7F00u, r5g6b5), 0xFBE0); // 127 of 255 is 31 of 63
    // Green is 0 and stays 0, while red and blue go from 31 of 31 to 255. The source has no alpha,
    // so the result is opaque.
    EXPECT_EQ(convert<std::uint32_t>(r5g6b5, std::uint16_t(0xF81F), a8r8g8b8), 0xFFFF00FFu);
    // Four bits widen by 255 / 15 = 17, which doubles each hex digit: 1 becomes 0x11.
    EXPECT_EQ(convert<std::uint32_t>(a4r4g4b4, std::uint16_t(0x1234), a8r8g8b8), 0x11223344u);
    EXPECT_EQ(convert<std::uint8_t>(x8r8g8b8, 0x00FF00FFu, r3g3b2), 0xE3);
    // These layouts differ in alpha alone, so the pixel is copied whole and its top byte is still
    // 0x12; the mask leaves that byte out of the comparison.
    EXPECT_EQ(convert<std::uint32_t>(a8r8g8b8, 0x12345678u, x8r8g8b8) & 0xFFFFFF, 0x345678u);
    EXPECT_EQ(convert<std::uint32_t>(x8r8g8b8, 0x12345678u, a8r8g8b8), 0xFF345678u);

    // Rows may be longer than their pixels.
    const std::uint8_t rows[] = {1, 2, 3, 4, 5, 6, 0, 0, 7, 8, 9, 10, 11, 12, 0, 0};
    std::uint32_t pixels[4];
    // Each source row has two pixels of 3 bytes and 2 bytes of padding, hence a pitch of 8. The
    // target's 8 are two pixels of 4 bytes with none.
    P_Driver::convertTexture(r8g8b8, rows, 8, a8r8g8b8, pixels, 8, 2, 2);
    EXPECT_EQ(pixels[1], 0xFF060504u);
    // The first pixel of the second row is made of the bytes 7, 8 and 9; a pitch taken from the
    // width would begin at the zeros instead.
    EXPECT_EQ(pixels[2], 0xFF090807u);
}

TEST(DisplayMode, ChoosesTextureFormatsBySize) {
    P_DriverCaps caps;
    P_DisplayMode& mode = caps.linkMode(640, 480, 32, 0xFF0000, 0xFF00, 0xFF, 22, true, false);
    for (const auto& linked : {a8r8g8b8, x8r8g8b8, r5g6b5, a1r5g5b5, a4r4g4b4, r3g3b2, v8u8, dxt3})
        mode.linkTextureFormat(linked);
    mode.chooseTextureFormats();
    // The smallest choice stops at 16 bits, although r3g3b2 with 8 bits was linked as well.
    EXPECT_EQ(mode.getTextureFormat(P_DisplayMode::MINIMUM, false), r5g6b5);
    EXPECT_EQ(mode.getTextureFormat(P_DisplayMode::MINIMUM, true),
              a4r4g4b4); // one bit of alpha is too coarse
    EXPECT_EQ(mode.getTextureFormat(P_DisplayMode::NORMAL, false), x8r8g8b8);
    EXPECT_EQ(mode.getTextureFormat(P_DisplayMode::MAXIMUM, true), a8r8g8b8);
    EXPECT_TRUE(mode.supportsDXT3());
    EXPECT_FALSE(mode.supportsDXT1());
    EXPECT_EQ(*mode.findBumpFormat(P_TextureFormat::V8U8), v8u8);

    // A device that offers little still gives every map something.
    P_DisplayMode& poor = caps.linkWindowMode(16, 0xF800, 0x7E0, 0x1F, 23, true, false);
    poor.linkTextureFormat(a4r4g4b4);
    poor.chooseTextureFormats();
    EXPECT_EQ(poor.getTextureFormat(P_DisplayMode::MAXIMUM, false), a4r4g4b4);
    EXPECT_EQ(caps.findMode(640, 480, 32, 0xFF0000, 0xFF00, 0xFF), &mode);
    // The window mode has this depth and these masks, but it must not be found when a size is
    // asked for.
    EXPECT_EQ(caps.findMode(640, 480, 16, 0xF800, 0x7E0, 0x1F), nullptr);
}
