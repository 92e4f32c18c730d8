#include "kavro/commands/lighting/LightmapClipboard.h"

#include "platform/windows/Clipboard.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

TEST(LightmapPictureTest, OnlySidesThatALightmapHas) {
    const auto read = [](int width, int height, WORD bits, std::size_t missing = 0) {
        BITMAPINFOHEADER header{};
        header.biSize = sizeof header;
        header.biWidth = width;
        header.biHeight = height;
        header.biBitCount = bits;
        std::string block(reinterpret_cast<const char*>(&header), sizeof header);
        const int count = std::abs(width * height) * bits / 8;
        for (int i = 0; i < count; ++i) block += char(i * 8 / bits); // the number of the pixel
        return readLightmapPicture(block.data(), block.size() - missing);
    };
    const auto upright = read(8, -16, 32), bottomUp = read(8, 16, 24);
    ASSERT_TRUE(upright && bottomUp);
    EXPECT_EQ(upright->getPixel(1, 2).r, 17);
    EXPECT_EQ(bottomUp->getPixel(1, 13), G_Color(17, 17, 17, 255));
    EXPECT_FALSE(read(12, 8, 32));
    EXPECT_FALSE(read(4, 8, 32));
    EXPECT_FALSE(read(8, 0, 32));
    EXPECT_FALSE(read(8, 8, 16));
    EXPECT_FALSE(read(8, 8, 32, 1));
    EXPECT_FALSE(read(8, 8, 32, 8 * 8 * 4 + 1));
}
