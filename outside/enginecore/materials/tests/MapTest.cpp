/*
 * Checks how P_Map takes pictures from memory, files and streams, and what it reports of them
 * afterwards. Several tests construct the same map twice, to show that nothing of the former
 * picture remains or, after a failure, that it is kept.
 */
#include "outside/enginecore/materials/Map.h"

#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "outside/mathgfx/ImageException.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <cstring>

// A picture of one colour that is marked as having no alpha, so that alpha in a map made from it
// can only come from the mask.
static G_Image filled(int width, int height, const G_Color& color) {
    G_Image image(width, height);
    std::fill_n(image.getPixels(), width * height, color);
    image.setAlpha(false);
    return image;
}

TEST(Map, TakesItsAlphaFromASecondPicture) {
    const G_Image colours = filled(4, 2, {10, 20, 30});
    G_Image mask = filled(2, 1, {255, 255, 255});
    // The mask is half as large as the colours, so its right pixel covers columns 2 and 3 of the
    // map. Alpha is the mean of the mask's channels: (0 + 90 + 0) / 3 = 30.
    mask.getPixel(1, 0) = {0, 90, 0};
    P_Map map(&colours, &mask);
    EXPECT_TRUE(map.hasAlpha());
    EXPECT_EQ(map.getImage()->getPixel(1, 1), G_Color(10, 20, 30, 255));
    EXPECT_EQ(map.getImage()->getPixel(2, 1), G_Color(10, 20, 30, 30));

    map.construct(&colours, nullptr);
    EXPECT_FALSE(map.hasAlpha());
    map.construct(nullptr, nullptr);
    EXPECT_EQ(map.getImage(), nullptr);
    map.validate(); // nothing is what it shows
    EXPECT_TRUE(map.isValidated());
}

TEST(Map, LoadsFilesByName) {
    R_File::setArchiveHandling(0);
    const testkit::TemporaryFolder folder;
    filled(4, 2, {10, 20, 30}).save((folder / "wall.tga").c_str());
    filled(4, 2, {7, 7, 7}).save((folder / "mask.tga").c_str());
    const P_Map map((folder / "wall.tga").c_str(), (folder / "mask.tga").c_str());
    EXPECT_EQ(map.getName(), folder / "wall.tga");
    EXPECT_EQ(map.getWidth(), 4);
    EXPECT_EQ(map.getImage()->getPixel(0, 0), G_Color(10, 20, 30, 7));
    EXPECT_ANY_THROW(P_Map((folder / "nothing.tga").c_str(), nullptr));
}

TEST(Map, ReadsExactlyItsPartOfAStream) {
    const G_Image::Buffer picture = filled(4, 2, {10, 20, 30}).saveBuffer(G_Image::TGA);
    const int size = int(picture.size());
    R_MemoryFile file;
    file.write(picture.data(), size);
    // The numbers stand right behind each block, so reading them back proves that construct took
    // exactly the given size.
    file << 42;
    file.write("no picture", 10);
    file << 43;
    file.toRead();

    P_Map map;
    int next = 0;
    map.construct(G_Image::TGA, file, size);
    file >> next;
    EXPECT_EQ(next, 42);
    EXPECT_EQ(map.getWidth(), 4);
    // Even a failed load moves past its ten bytes, and the map keeps its former picture.
    EXPECT_THROW(map.construct(G_Image::TGA, file, 10), G_ImageException*);
    file >> next;
    EXPECT_EQ(next, 43);
    EXPECT_EQ(map.getWidth(), 4);
    // The stream is at its end by now, so even one byte is too much.
    for (const int wrong : {-1, 1, 1 << 30})
        EXPECT_THROW(map.construct(G_Image::TGA, file, wrong), R_MemoryFileException_DataError*) << wrong;
}

// The smallest cube map: six faces of one pixel.
TEST(Map, KnowsCubeMaps) {
    // The pixels start at byte 128, and six of them at 32 bits take 24 bytes.
    G_Image::Buffer file(128 + 6 * 4);
    const auto store = [&](int offset, std::uint32_t value) { std::memcpy(&file[offset], &value, 4); };
    store(0, 0x20534444);
    store(4, 124);
    store(12, 1);
    store(16, 1);
    store(80, 0x41); // colours with alpha
    store(88, 32);
    store(92, 0xFF0000);
    store(96, 0xFF00);
    store(100, 0xFF);
    store(104, 0xFF000000);
    store(112, 0xFE00);
    const G_Image sky(G_Image::DDS, file.data(), int(file.size()));
    P_Map map(&sky, nullptr);
    EXPECT_EQ(map.getKind(), P_Map::CUBE);
    EXPECT_TRUE(map.getImage()->isDdsFormat());

    const G_Image wall = filled(4, 2, {10, 20, 30});
    map.construct(&wall, nullptr);
    EXPECT_EQ(map.getKind(), P_Map::ORDINARY);
}
