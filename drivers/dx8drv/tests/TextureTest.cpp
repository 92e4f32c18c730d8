/*
 * Puts pictures and files into textures of the device and checks both what the texture is, its
 * format, levels and bytes, and how a pane that carries it looks. The fixture binds one map to the
 * material of a pane that fills the view. A test gives the map a picture with construct(), and
 * validate() then brings it into the device, before compress() or a draw makes use of it. Settings
 * such as usage, kind or scaling take effect with the next validate() too. Files to load come from
 * compress() or are put together by makeDds().
 */
#include "drivers/dx8drv/Format.h"
#include "drivers/dx8drv/Map.h"
#include "drivers/dx8drv/tests/Screen.h"
#include "outside/enginecore/materials/MaterialHelpers.h"
#include "testkit/Errors.h"

#include <algorithm>
#include <array>
#include <utility>

namespace {

struct Texture : Screen {
    Texture() {
        start();
        EXPECT_TRUE(P_MaterialHelpers::makeTexture(&material, P_Material::FILTER_BILINEAR));
        material.setTexture(0, &map);
        // At distance p, with p the projection's horizontal scale, the pane's edge at x = 1 lands
        // at p / p = 1, the edge of the view.
        pane.setPosition(0, 0, camera.getProjectionMatrix()[0].x); // fills the view
        pane.addTo(&scene);
    }
    // The callback is static, so it would reach the maps of later tests.
    ~Texture() override { P_Map::m_scalingCallback = nullptr; }

    G_Color getMiddle() { return draw(scene, camera).getPixel(SIZE / 2, SIZE / 2); }

    // What the map holds in the device, compressed.
    G_Image compress() {
        // A result of 0 means that nothing was converted, so this needs a map that is validated
        // and not compressed yet.
        EXPECT_GT(map.convertToDDS(), 0u);
        G_Image image;
        driver.DRV_getCompressedImage(map, image);
        return image;
    }

    P_Map map;
    P_Material material;
    P_Scene scene;
    P_Camera camera;
    Pane pane{&material};
};

G_Image makeRamp(int size, bool alpha) {
    G_Image image = makePicture(size, size, [=](int x, int y) {
        return G_Color(std::uint8_t(x * 255 / size), std::uint8_t(y * 255 / size), 100, alpha ? 128 : 255);
    });
    image.setAlpha(alpha);
    return image;
}

// The file of such a picture. The pixels' size in bits and the masks of red, green and blue tell their
// format.
G_Image makeDds(std::uint32_t width, std::uint32_t height, std::uint32_t format,
                const std::array<std::uint32_t, 4>& bitsAndMasks, const void* pixels) {
    std::uint32_t header[32] = {0x20534444, 124, 0x1007, height, width};
    header[19] = 32; // the size of what follows
    header[20] = format;
    std::ranges::copy(bitsAndMasks, header + 22);
    const auto *const bytes = reinterpret_cast<const std::uint8_t*>(header),
                      *const content = static_cast<const std::uint8_t*>(pixels);
    std::vector<std::uint8_t> file(bytes, bytes + sizeof header);
    // The caller's pixels must hold this many bytes: 16 for 4 x 4 at 8 bits, 64 at 32 bits.
    file.insert(file.end(), content, content + width * height * bitsAndMasks[0] / 8);
    return {G_Image::DDS, file.data(), int(file.size())};
}

} // namespace

TEST_F(Texture, IsCompressedAndComesBackAsAFile) {
    const G_Image ramp = makeRamp(32, false);
    map.construct(&ramp, nullptr);
    map.validate();
    const G_Image plain = draw(scene, camera);
    EXPECT_EQ(map.m_device.mipmapCount, 6);

    const G_Image file = compress();
    // Eight bytes for each block of 4 x 4: 32 x 32 has 8 x 8 = 64 blocks, and the levels of 2 and
    // 1 still take a whole one. That makes 87 blocks, 696 bytes.
    EXPECT_EQ(map.m_device.bytes, 8u * (64 + 16 + 4 + 1 + 1 + 1));
    EXPECT_EQ(map.convertToDDS(), 0u); // it is already
    EXPECT_EQ(file.getDdsHeader()->fourCC, G_DdsHeader::DXT1);
    EXPECT_EQ(file.getDdsHeader()->mipmapCount, 6);
    EXPECT_LE(getDifference(G_Image(file, true), ramp), 20);
    EXPECT_LE(getDifference(draw(scene, camera), plain), 20);

    // The file makes the same texture, with alpha too.
    P_Map loaded(&file, nullptr);
    loaded.validate();
    EXPECT_TRUE(loaded.m_device.compressed);
    EXPECT_EQ(loaded.m_device.mipmapCount, 6);
    const G_Image transparent = makeRamp(16, true);
    map.construct(&transparent, nullptr);
    map.validate();
    EXPECT_EQ(compress().getDdsHeader()->fourCC, G_DdsHeader::DXT3);
}

TEST_F(Texture, IsCompressedWhateverItsSize) {
    // None of these fills its blocks: 3 x 5 needs 1 x 2 of them and 130 x 2 needs 33 x 1. One
    // plain colour must still come back exactly.
    for (const auto& [width, height] : {std::pair(1, 1), {3, 5}, {10, 6}, {130, 2}}) {
        const G_Image plain = makePicture(width, height, [](int, int) { return G_Color(0, 255, 0); });
        map.construct(&plain, nullptr);
        map.validate();
        const G_Image file(compress(), true);
        EXPECT_EQ(file.getWidth(), width);
        EXPECT_EQ(getDifference(file, plain), 0);
    }
}

TEST_F(Texture, LoadsFilesWithoutTheLevelsThatAreTooLarge) {
    const G_Image ramp = makeRamp(64, false);
    map.construct(&ramp, nullptr);
    map.validate();
    const G_Image file = compress();
    P_Map::m_scalingCallback = [](const P_Map&, int& width, int& height) { width = height = 16; };
    P_Map small(&file, nullptr);
    small.validate();
    // From 64 down to 1 the file has 7 levels; without 64 and 32 there remain 16, 8, 4, 2 and 1.
    EXPECT_EQ(small.m_device.mipmapCount, 5);
    P_Map::m_scalingCallback = [](const P_Map&, int& width, int&) { width = 0; };
    small.validate();
    // Asked for 0, the map keeps one level; asked for 4096 below, it gets the 7 that the file has.
    EXPECT_EQ(small.m_device.mipmapCount, 1);
    P_Map::m_scalingCallback = [](const P_Map&, int& width, int&) { width = 4096; };
    small.validate();
    EXPECT_EQ(small.m_device.mipmapCount, 7);
}

// A device without compressed textures unpacks them.
TEST_F(Texture, IsUnpackedForADeviceThatCannotRead) {
    const G_Image ramp = makeRamp(32, false);
    map.construct(&ramp, nullptr);
    map.validate();
    const G_Image file = compress();
    auto& mode = const_cast<P_DisplayMode&>(*driver.getScreenMode().mode);
    const P_DisplayMode before = mode;
    // The driver's own mode is overwritten in place by one that knows only the two formats linked
    // below, from which chooseTextureFormats() then picks. The file had to be compressed before
    // this, and the old mode is put back at the end.
    mode = P_DisplayMode(0, 0, 32, 0xFF0000, 0xFF00, 0xFF, D3DFMT_X8R8G8B8, true, false);
    for (const D3DFORMAT format : {D3DFMT_A8R8G8B8, D3DFMT_X8R8G8B8})
        mode.linkTextureFormat(describeTextureFormat(format));
    mode.chooseTextureFormats();
    P_Map unpacked(&file, nullptr);
    unpacked.validate();
    EXPECT_FALSE(unpacked.m_device.compressed);
    EXPECT_EQ(unpacked.m_device.format.bitsPerPixel, 32);
    EXPECT_EQ(unpacked.convertToDDS(), 0u);
    mode = before;
}

TEST_F(Texture, ShowsGreyFilesToo) {
    const std::vector<std::uint8_t> pixels(16, 70);
    const G_Image grey = makeDds(4, 4, 0x20000, {8, 0xFF}, pixels.data());
    map.construct(&grey, nullptr);
    map.validate();
    // The single grey byte must reach red, green and blue; the pane's diffuse of 128 leaves it at
    // 70.
    EXPECT_EQ(getMiddle(), G_Color(70, 70, 70));
}

TEST_F(Texture, GivesAndTakesPixels) {
    const G_Image ramp = makeRamp(8, false);
    map.construct(&ramp, nullptr);
    map.setBitsPerTexel(P_Map::BITS_MINIMUM);
    map.validate();
    EXPECT_EQ(map.m_device.format.bitsPerPixel, 16);
    const P_TextureFormat format = describeTextureFormat(D3DFMT_A8R8G8B8);
    std::vector<std::uint32_t> pixels(64, 0xFF00FF00), read(64);
    driver.DRV_convertMap(map, 0, format, pixels.data(), 32, 8, 8);
    driver.DRV_unconvertMap(map, 0, format, read.data(), 32, 8, 8);
    // Channels that are full or empty survive 16 bits unchanged; values between them could come
    // back rounded.
    EXPECT_EQ(read, pixels);
    EXPECT_THROW(driver.DRV_convertMap(map, 9, format, pixels.data(), 32, 8, 8), P_DriverException*);
    // Only level 0 was replaced, and it is the one seen, as 8 pixels are stretched over 64.
    EXPECT_EQ(getMiddle(), G_Color(0, 255, 0));
    map.convertToDDS();
    EXPECT_THROW(driver.DRV_convertMap(map, 0, format, pixels.data(), 32, 8, 8), P_DriverException*);
}

TEST_F(Texture, GivesLightAllOfItsBits) {
    const G_Image ramp = makeRamp(8, true);
    map.construct(&ramp, nullptr);
    map.setBitsPerTexel(P_Map::BITS_MINIMUM);
    for (const int usage : {P_Map::USAGE_TEXTURE, P_Map::USAGE_LIGHTMAP}) {
        map.setUsage(usage);
        map.validate();
        // The picture has alpha both times, but as a light map its texture spends no bits on it,
        // which leaves them to the colours.
        EXPECT_EQ(map.m_device.format.alphaMask == 0, usage == P_Map::USAGE_LIGHTMAP);
    }
}

TEST_F(Texture, HoldsTheSlopesOfABumpMap) {
    const G_Image slopes = makePicture(4, 4, [](int x, int) { return G_Color(x < 2 ? 128 : 255, 0, 128); });
    const G_Image file = makeDds(4, 4, 0x40, {32, 0xFF0000, 0xFF00, 0xFF}, slopes.getPixels());
    for (const G_Image* const image : {&slopes, &file}) {
        map.construct(image, nullptr);
        map.setKind(P_Map::BUMP);
        map.validate();
        D3DLOCKED_RECT locked;
        auto& texture =
            static_cast<IDirect3DTexture8&>(*static_cast<P_D3DMap&>(*map.getDriverMap()).m_texture);
        ASSERT_EQ(texture.LockRect(0, &locked, nullptr, D3DLOCK_READONLY), D3D_OK);
        const auto* const pairs = static_cast<const std::int8_t*>(locked.pBits);
        // Slopes are stored as signed bytes, 128 less than the colour: red 128 becomes 0 and 255
        // becomes 127, while green 0 ends at the bottom of the range. Index 6 is the red of the
        // fourth pixel.
        EXPECT_EQ(pairs[0], 0);
        EXPECT_LE(pairs[1], -127);
        EXPECT_EQ(pairs[6], 127);
        texture.UnlockRect(0);
    }
}

// Level on the left, uphill on the right.
TEST_F(Texture, IsMovedByTheBumpMapBelowIt) {
    const auto load = [](P_Map& map, P_Map::Kind kind, const G_Image& picture) {
        map.construct(&picture, nullptr);
        map.setKind(kind);
        map.validate();
    };
    const G_Image slopes = makePicture(2, 1, [](int x, int) { return G_Color(x ? 255 : 128, 128, 128); });
    P_Map bumps, shiny, picture;
    load(map, P_Map::ORDINARY, makeRamp(SIZE, false));
    load(bumps, P_Map::BUMP, slopes);
    load(shiny, P_Map::LUMINANCE_BUMP, slopes);
    load(picture, P_Map::ORDINARY, slopes);
    material.init(2, 1);
    for (const int layer : {0, 1})
        material.addTextureLayer(layer, 0,
                                 layer ? P_Material::BLENDING_MULTIPLY : P_Material::BLENDING_OPAQUE,
                                 P_Material::FILTER_NONE, P_Material::ADDRESS_WRAP);
    material.complete();
    material.setTexture(0, &bumps);
    material.setTexture(1, &map);

    const auto expect = [&](int left, int right) {
        const G_Image drawn = draw(scene, camera);
        EXPECT_NEAR(drawn.getPixel(SIZE / 4, 8).r, left, 3);
        EXPECT_NEAR(drawn.getPixel(SIZE * 3 / 4, 8).r, right, 3);
    };
    // The ramp has one pixel for each pixel of the window, so red at 16 is 16 * 255 / 64 = 63 and
    // at 48 it is 191. The right half slopes, which moves the reading 2 pixels on, about 8 more.
    expect(64, 191 + 8); // a 32nd of the picture further
    material.setTexture(0, &shiny);
    expect(64 / 2, (191 + 8) / 2);
    material.setTexture(0, &picture); // and back
    // As an ordinary picture the slopes multiply: red 128 halves the left, 255 leaves the right as
    // it is, and nothing moves.
    expect(64 / 2, 191);
    material.setTexture(0, &bumps);
    expect(64, 191 + 8);
    accessCaps().simultaneousTextures = 1;
    // The material has already been drawn with the old capability, so what was set up for it must
    // go before the new one counts.
    P_MaterialInfo::freeDeviceParts();
    expect(64, 191); // better than its slopes as colours
}

TEST_F(Texture, SurvivesShadersThatAreWrong) {
    const G_Image ramp = makeRamp(8, false);
    map.construct(&ramp, nullptr);
    map.validate();
    EXPECT_THAT(testkit::errorOf([&] { material.setPixelShader("wrong", "ps.1.1\nnonsense r0\n"); }),
                testing::AllOf(testing::StartsWith("Pixel shader error: "), testing::EndsWith("in wrong")));
    EXPECT_THAT(testkit::errorOf([&] { material.setVertexShader("wrong", "vs.1.1\nmov oPos, q7\n", {}); }),
                testing::StartsWith("Vertex shader error: "));
    material.setPixelShader("blue", "ps.1.1\ndef c0, 0, 0, 1, 1\nmov r0, c0\n");
    EXPECT_EQ(getMiddle(), G_Color(0, 0, 255));
    // Shows the vertex colour alone, so that the next shader's oD0 can be read from the picture.
    material.setPixelShader("colour", "ps.1.1\nmov r0, v0\n");

    // The registers go by their usual names: 0 the position, 5 the colour, 7 the first texture coordinates.
    const P_VertexFormat format = pane.getTriangleMesh(0)->getVertexFormat();
    material.setVertexShader("coordinates", "vs.1.1\nm4x4 oPos, v0, c0\nmul oD0, v5, v7.xxxx\n", format);
    // The diffuse of 128 times the horizontal coordinate, 0.5 in the middle, gives 64.
    EXPECT_NEAR(getMiddle().r, 64, 3);
    for (int start = 0; start < 2; ++start) {
        driver.setWindowMode(nullptr, SIZE, SIZE, 0); // which assembles them anew
        EXPECT_NEAR(getMiddle().r, 64, 3);
    }
}
