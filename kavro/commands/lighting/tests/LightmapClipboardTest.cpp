/*
 * Builds bitmaps in memory and checks which of them readLightmapPicture() accepts and where their
 * pixels end up.
 */
#include "kavro/commands/lighting/LightmapClipboard.h"

#include "platform/windows/Clipboard.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

TEST(LightmapPictureTest, OnlySidesThatALightmapHas) {
    KV_LightmapPool lightmaps;
    lightmaps.allocateNew(7)->create(5, 3);
    const auto read = [&](int width, int height, WORD bits, std::size_t missing = 0) {
        BITMAPINFOHEADER header{};
        header.biSize = sizeof header;
        header.biWidth = width;
        header.biHeight = height;
        header.biBitCount = bits;
        std::string block(reinterpret_cast<const char*>(&header), sizeof header);
        for (int row = 0; row < std::abs(height); ++row) {
            // i * 8 / bits is the pixel that byte i belongs to: with 24 bits, byte 5 is in pixel
            // 1.
            for (int i = 0; i < width * bits / 8; ++i) block += char(row * width + i * 8 / bits); // the pixel
            while (block.size() % 4) block += '\xff';
        }
        return readLightmapPicture(block.data(), block.size() - missing, lightmaps);
    };
    const auto upright = read(8, -16, 32), bottomUp = read(8, 16, 24);
    ASSERT_TRUE(upright && bottomUp);
    // Stored row 2, pixel 1 holds 2 * 8 + 1 = 17. Bottom-up, that row is 15 - 2 = 13 from the top.
    EXPECT_EQ(upright->getPixel(1, 2).r, 17);
    EXPECT_EQ(bottomUp->getPixel(1, 13), G_Color(17, 17, 17, 255));
    // Accepted because the pool has a lightmap of 5 by 3.
    const auto ofTheLevel = read(5, 3, 24); // its rows do not end at a multiple of four bytes
    ASSERT_TRUE(ofTheLevel);
    EXPECT_EQ(ofTheLevel->getPixel(4, 0), G_Color(14, 14, 14, 255));
    EXPECT_FALSE(read(3, 5, 32));
    EXPECT_FALSE(read(12, 8, 32));
    EXPECT_FALSE(read(4, 8, 32));
    EXPECT_FALSE(read(8, 0, 32));
    EXPECT_FALSE(read(8, 8, 16));
    EXPECT_FALSE(read(8, 8, 32, 1));
    // Cuts off the pixels and one byte of the header.
    EXPECT_FALSE(read(8, 8, 32, 8 * 8 * 4 + 1));
}
