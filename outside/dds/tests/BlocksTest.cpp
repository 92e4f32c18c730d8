/*
 * Decodes one handmade block for each format, as bytes and as floats, and compares the first row
 * of pixels with values worked out beforehand. The same colours serve all cases, so that the
 * formats differ in their alpha and in the order of the two colours.
 */
#include "outside/dds/Blocks.h"

#include <gtest/gtest.h>

#include <string>

// Each row holds the entries 3, 2, 1, 0 of a block's colours.
TEST(Blocks, HoldColoursAndOneOfTwoKindsOfAlpha) {
    // The lengths are given because the texts contain zero bytes. Low byte first, red is 0xF800
    // and blue 0x001F. The index byte 0x1B is 00 01 10 11 in bits, read from the right as 3, 2, 1,
    // 0.
    const std::string red("\x00\xF8", 2), blue("\x1F\x00", 2), indices(4, '\x1B');
    const std::string nibbles("\x10\x32\x54\x76\x98\xBA\xDC\xFE", 8);
    const std::string shades("\xC8\x64\x53\x01\x00\x00\x00\x00", 8); // from 200 to 100: entries 3, 2, 5, 0
    using Row = std::array<dds::Pixel<std::uint8_t>, 4>;
    const Row explicitAlpha = {{{85, 0, 170, 0}, {170, 0, 85, 17}, {0, 0, 255, 34}, {255, 0, 0, 51}}},
              interpolatedAlpha = {
                  {{85, 0, 170, 171}, {170, 0, 85, 185}, {0, 0, 255, 142}, {255, 0, 0, 200}}};
    const struct {
        std::uint32_t fourCC;
        std::string block;
        Row row;
    } cases[] = {
        {dds::DXT1,
         red + blue + indices,
         {{{85, 0, 170, 255}, {170, 0, 85, 255}, {0, 0, 255, 255}, {255, 0, 0, 255}}}},
        {dds::DXT1, blue + red + indices, {{{}, {127, 0, 127, 255}, {255, 0, 0, 255}, {0, 0, 255, 255}}}},
        {dds::DXT2, nibbles + red + blue + indices, explicitAlpha},
        {dds::DXT3, nibbles + red + blue + indices, explicitAlpha},
        {dds::DXT4, shades + red + blue + indices, interpolatedAlpha},
        {dds::DXT5, shades + red + blue + indices, interpolatedAlpha},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(std::string(reinterpret_cast<const char*>(&test.fourCC), 4));
        ASSERT_EQ(test.block.size(), dds::blockSize(test.fourCC));
        const auto* const from = reinterpret_cast<const std::uint8_t*>(test.block.data());
        dds::Block<std::uint8_t> bytes;
        dds::Block<float> floats;
        dds::decodeBlock(test.fourCC, from, bytes);
        dds::decodeBlock(test.fourCC, from, floats);
        for (std::size_t i = 0; i < 4; ++i) {
            EXPECT_EQ(bytes[i], test.row[i]) << i;
            // Bytes are cut and floats are not, so a float lies up to one step above its byte. The
            // middle of that step is expected, with half a step allowed: 171.43 against 171.5.
            for (std::size_t c = 0; c < 4; ++c) EXPECT_NEAR(floats[i][c] * 255, bytes[i][c] + 0.5f, 0.501f);
        }
    }
}
