/*
 * Checks how textures are converted, scaled down and loaded from image files held in memory.
 * Results are read in two ways: by locking a surface and looking at its bytes, or by drawing the
 * texture over the whole picture with the fixture's fill and reading a pixel. The DDS files are
 * built here by a small helper whose pixel bytes follow from their position, so an expected colour
 * can be worked out from its index. The other images are a TGA written out as bytes and a JPEG
 * read from the source tree.
 */
#include "platform/direct3d/tests/Stage.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <cstring>
#include <string>

using direct3d::Pointer;

// Every format that a texture can have keeps four telling colours as well as its bits allow.
TEST_F(Stage, ConvertsFormatsThereAndBack) {
    // Alpha is 0 or 0xFF in all four, so even a single bit can keep it. The blue one has alpha 0,
    // which tells formats with alpha from those that must give 0xFF.
    constexpr DWORD colours[] = {0xFFFF0000, 0xFF00FF00, 0x000000FF, 0xFF848484};
    struct Case {
        D3DFORMAT format;
        // The largest difference allowed in each of red, green and blue. With four bits 0x84
        // becomes 8 and comes back as 0x88, which is 4 off and within 8. Alpha is compared
        // exactly.
        int tolerance;
        bool hasAlpha;
    };
    for (Case test : {Case{D3DFMT_A8R8G8B8, 0, true},
                      {D3DFMT_X8R8G8B8, 0, false},
                      {D3DFMT_R5G6B5, 4, false},
                      {D3DFMT_A1R5G5B5, 4, true},
                      {D3DFMT_A4R4G4B4, 8, true},
                      {D3DFMT_DXT1, 8, false},
                      {D3DFMT_DXT3, 8, true},
                      {D3DFMT_DXT5, 8, true},
                      {D3DFMT_A32B32G32R32F, 0, true}}) {
        for (DWORD colour : colours) {
            // Four by four is one whole block of the DXT formats, and one colour fills it, so any
            // pixel of it can stand for the rest.
            auto texture9 = texture(4, 4, std::vector<DWORD>(16, colour), test.format);
            Pointer<IDirect3DSurface9> stored, plain;
            check(texture9->GetSurfaceLevel(0, stored.receive()));
            check(
                device->CreateOffscreenPlainSurface(4, 4, D3DFMT_A8R8G8B8, D3DPOOL_SCRATCH, plain.receive()));
            // The sizes are equal, so nothing is scaled and only the format changes.
            check(D3DXLoadSurfaceFromSurface(plain.get(), nullptr, stored.get(), nullptr, D3DX_FILTER_NONE));
            D3DLOCKED_RECT locked;
            check(plain->LockRect(&locked, nullptr, D3DLOCK_READONLY));
            const DWORD found = static_cast<const DWORD*>(locked.pBits)[5];
            check(plain->UnlockRect());
            EXPECT_TRUE(isNear(found, colour, test.tolerance)) << test.format;
            EXPECT_EQ(found >> 24, test.hasAlpha ? colour >> 24 : 0xFF) << test.format;
            if (test.format == D3DFMT_A32B32G32R32F) continue;
            // And the picture drawn with it is the same.
            device->SetTexture(0, texture9.get());
            // Blending is off by default, so the colour with alpha 0 is drawn like the others.
            fill();
            EXPECT_TRUE(isNear(pixel(8, 8), colour, test.tolerance)) << test.format;
        }
    }
}

TEST_F(Stage, FillsLevelsWithMeans) {
    Pointer<IDirect3DTexture9> texture9;
    // Zero levels asks for the full chain: 4 by 2, 2 by 1 and 1 by 1.
    check(device->CreateTexture(4, 2, 0, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, texture9.receive()));
    D3DLOCKED_RECT locked;
    check(texture9->LockRect(0, &locked, nullptr, 0));
    const DWORD rows[2][4] = {{0xFF000000, 0xFF400000, 0xFF0000FF, 0xFF0000FF},
                              {0xFF800000, 0xFFC00000, 0xFF0000FF, 0xFF0000FF}};
    // Copied row by row, since Pitch may be more than the 16 bytes of a row.
    for (int y = 0; y < 2; ++y) std::memcpy(static_cast<BYTE*>(locked.pBits) + y * locked.Pitch, rows[y], 16);
    check(texture9->UnlockRect(0));
    check(D3DXFilterTexture(texture9.get(), D3DX_FILTER_BOX));
    check(texture9->LockRect(1, &locked, nullptr, D3DLOCK_READONLY));
    // The left four pixels have red 0, 0x40, 0x80 and 0xC0; their sum 0x180 divided by 4 is 0x60.
    EXPECT_EQ(static_cast<const DWORD*>(locked.pBits)[0], 0xFF600000u);
    EXPECT_EQ(static_cast<const DWORD*>(locked.pBits)[1], 0xFF0000FFu);
    check(texture9->UnlockRect(1));
    check(texture9->LockRect(2, &locked, nullptr, D3DLOCK_READONLY));
    // Made from level 1: red is half of 0x60, and blue is half of 0xFF, 127.5, rounded up to 0x80.
    EXPECT_EQ(*static_cast<const DWORD*>(locked.pBits), 0xFF300080u);
    check(texture9->UnlockRect(2));
}

namespace {

// Pixels as they follow the header; the mask makes it X8R8G8B8 without a code.
std::string dds(DWORD width, DWORD height, DWORD levels, DWORD code, DWORD cube, std::size_t bytes) {
    // The header is 32 words, 128 bytes with the magic word in front, and names the height before
    // the width.
    std::array<DWORD, 32> header{0x20534444, 124, 0x21007, height, width};
    header[7] = levels;
    header[19] = 32;
    // Tells the reader whether the code in word 21 counts or the colour masks in words 23 to 25.
    header[20] = code ? 4 : 0x40;
    header[21] = code;
    if (!code) header[22] = 32, header[23] = 0xFF0000, header[24] = 0xFF00, header[25] = 0xFF;
    header[28] = cube;
    std::string file(reinterpret_cast<const char*>(header.data()), sizeof header);
    // The four bytes of pixel n are all n * 7, cut to a byte. The length is given apart from the
    // sizes in the header, so a file can be made too short on purpose.
    for (std::size_t i = 0; i < bytes; ++i) file += static_cast<char>(i / 4 * 7);
    return file;
}

} // namespace

TEST_F(Stage, LoadsDdsFiles) {
    auto load = [&](const std::string& file, Pointer<IDirect3DTexture9>& texture9) {
        return D3DXCreateTextureFromFileInMemoryEx(
            device.get(), file.data(), static_cast<UINT>(file.size()), D3DX_DEFAULT, D3DX_DEFAULT,
            D3DX_DEFAULT, 0, D3DFMT_UNKNOWN, D3DPOOL_MANAGED, D3DX_DEFAULT, D3DX_DEFAULT, texture9.receive());
    };
    Pointer<IDirect3DTexture9> texture9;
    D3DSURFACE_DESC description;
    // 8 * 4 pixels of 4 bytes are exactly 128.
    check(load(dds(8, 4, 1, 0, 0, 128), texture9));
    EXPECT_EQ(texture9->GetLevelCount(), 4u); // those that the file lacks are made
    check(texture9->GetLevelDesc(0, &description));
    EXPECT_EQ(description.Format, D3DFMT_X8R8G8B8);
    EXPECT_EQ(description.Width, 8u);
    device->SetTexture(0, texture9.get());
    fill();
    // The last column falls on texel 7 of the first row, and 7 * 7 is 49, or 0x31.
    EXPECT_EQ(pixel(width - 1, 0), 0x313131u); // the eighth pixel

    // Level 0 has four blocks of 16 bytes and level 1 has one. The value of D3DFMT_DXT5 is itself
    // the four-letter code that the header wants.
    check(load(dds(8, 8, 2, D3DFMT_DXT5, 0, 64 + 16), texture9));
    check(texture9->GetLevelDesc(1, &description));
    EXPECT_EQ(description.Format, D3DFMT_DXT5);

    Pointer<IDirect3DCubeTexture9> cube;
    const std::string sixFaces = dds(4, 4, 1, 0, 0xFE00, 6 * 64);
    check(D3DXCreateCubeTextureFromFileInMemoryEx(
        device.get(), sixFaces.data(), static_cast<UINT>(sixFaces.size()), D3DX_DEFAULT, D3DX_DEFAULT, 0,
        D3DFMT_UNKNOWN, D3DPOOL_MANAGED, D3DX_DEFAULT, D3DX_DEFAULT, cube.receive()));
    D3DLOCKED_RECT locked;
    check(cube->LockRect(D3DCUBEMAP_FACE_POSITIVE_Y, 0, &locked, nullptr, D3DLOCK_READONLY));
    // Faces follow each other from +X, -X to +Y, so two faces of 16 pixels come before this one.
    EXPECT_EQ(static_cast<const BYTE*>(locked.pBits)[0], static_cast<BYTE>(2 * 16 * 7));
    check(cube->UnlockRect(D3DCUBEMAP_FACE_POSITIVE_Y, 0));

    // Sizes are believed only as far as the file reaches.
    for (const std::string& broken : {dds(8, 4, 1, 0, 0, 127), dds(0x10000, 0x10000, 1, 0, 0, 128),
                                      dds(0x80000001, 1, 1, D3DFMT_DXT1, 0, 64), dds(8, 4, 9, 0, 0, 4096),
                                      dds(8, 4, 1, 0x21212121, 0, 128), dds(0, 4, 1, 0, 0, 128), sixFaces,
                                      std::string("DDS "), std::string("no picture"), std::string()}) {
        // In turn: one byte short; a size of 2^34 bytes, which is 0 in 32 bits; 0x20000001 blocks
        // of 8 bytes, which would shrink to 8 in 32 bits; nine levels where 8 by 4 has four; an
        // unknown code; no width; a cube offered as a flat texture; and three inputs without a
        // full header. The size in the message tells which one failed.
        EXPECT_EQ(load(broken, texture9), D3DXERR_INVALIDDATA) << broken.size();
    }
}

TEST_F(Stage, LoadsPlainImageFiles) {
    // Two pixels, the first row on top: TGA says so with bit 5 of its last header byte.
    const BYTE tga[] = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 2, 0, 24, 0x20, 0x20, 0x40, 0x80, 1, 2, 3};
    Pointer<IDirect3DTexture9> texture9;
    check(D3DXCreateTextureFromFileInMemoryEx(device.get(), tga, sizeof tga, D3DX_DEFAULT, D3DX_DEFAULT,
                                              D3DX_DEFAULT, 0, D3DFMT_UNKNOWN, D3DPOOL_MANAGED, D3DX_DEFAULT,
                                              D3DX_DEFAULT, texture9.receive()));
    device->SetTexture(0, texture9.get());
    fill();
    // TGA stores blue, green, red, so the bytes 0x20, 0x40, 0x80 read 0x804020.
    EXPECT_EQ(pixel(3, 0), 0x804020u);
    // The last line of the picture falls on the second row of the two.
    EXPECT_EQ(pixel(3, height - 1), 0x030201u);

    const std::string jpeg = testkit::readFile(testkit::source("platform/pictures/tests/inks.jpg"));
    check(D3DXCreateTextureFromFileInMemoryEx(device.get(), jpeg.data(), UINT(jpeg.size()), D3DX_DEFAULT,
                                              D3DX_DEFAULT, D3DX_DEFAULT, 0, D3DFMT_UNKNOWN, D3DPOOL_MANAGED,
                                              D3DX_DEFAULT, D3DX_DEFAULT, texture9.receive()));
    device->SetTexture(0, texture9.get());
    fill();
    // pixel has no alpha, so the shift leaves red alone.
    EXPECT_EQ(pixel(0, 0) >> 16, 0xFFu);
    EXPECT_EQ(pixel(width - 1, 0) >> 16, 0u);
}
