/*
 * Checks how textures are built from images and files, by their level counts, memory use and
 * stored texels, or by drawing them and reading pixels back. Drawing::draw lays a texture over the
 * picture at a scale that makes the device pick one level; cube maps are looked up by direction
 * instead, with the same direction at all three corners. The tests that read counters rely on
 * Screen having cleared them, and on textures giving back their share when they are destroyed.
 */
#include "bedrock/File.h"
#include "render/dxshim/ColorTexture.h"
#include "render/dxshim/CubeTexture.h"
#include "render/dxshim/Material.h"
#include "render/dxshim/NormCube.h"
#include "render/dxshim/VBuffer.h"
#include "render/dxshim/tests/Screen.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <cstring>

static G_Image filled(int width, int height, const G_Color& colour) {
    G_Image image(width, height);
    std::fill_n(image.getPixels(), width * height, colour);
    return image;
}

TEST_F(Screen, TakesTexturesOfLegalSizes) {
    const G_Image image(256, 128);
    // Bytes are compared with this starting value; the inner block ends before the last comparison
    // so that its textures are gone by then.
    const int bytes = count(D::Stats::TextureBytes);
    {
        const D::ColorTexture all(&image, true, 16), two(&image, false, 2);
        EXPECT_EQ(all.getD3DTexture()->GetLevelCount(), 9u);
        // 256 x 128 texels of 4 bytes, a quarter as many at each level down to 2 x 1, then a
        // single one. That makes nine levels, although 16 were allowed.
        EXPECT_EQ(all.getMemUsage(), 4 * (32768 + 8192 + 2048 + 512 + 128 + 32 + 8 + 2 + 1));
        EXPECT_EQ(two.getD3DTexture()->GetLevelCount(), 2u);
        EXPECT_EQ(count(D::Stats::TextureBytes), bytes + all.getMemUsage() + two.getMemUsage());
        EXPECT_EQ(count(D::Stats::TextureCount), 2);

        // Six faces of 64 x 64 side by side, which gives seven levels from 64 down to 1. It comes
        // after the checks of the counters, which it would change.
        const G_Image strip(384, 64);
        const D::CubeTexture cube(&strip, true, 16);
        EXPECT_EQ(cube.getWidth(), 64);
        EXPECT_EQ(cube.getD3DTexture()->GetLevelCount(), 7u);
    }
    EXPECT_EQ(count(D::Stats::TextureBytes), bytes);

    const auto refusal = [](int imageWidth, int imageHeight, bool cube) {
        const G_Image wrong(imageWidth, imageHeight);
        return errorOf([&] { D::createTexture(wrong, cube, true); });
    };
    // In turn: sides that are no powers of two, a side that is too long, an empty image, and a
    // strip that is not six squares.
    EXPECT_EQ(refusal(100, 100, false), "Illegal texture size 100x100");
    EXPECT_EQ(refusal(8192, 1, false), "Illegal texture size 8192x1");
    EXPECT_EQ(refusal(0, 0, false), "Illegal texture size 0x0");
    EXPECT_EQ(refusal(384, 65, true), "Illegal texture size 384x65");
    EXPECT_EQ(count(D::Stats::TextureCount), 0);
}

TEST(Texture, IsHalvedToTheMeanOfFourPixels) {
    G_Color pixels[] = {{0, 0, 0, 0}, {1, 10, 100, 255}, {2, 10, 0, 0}, {4, 11, 0, 0}, // 4 x 2
                        {1, 0, 0, 0}, {1, 0, 0, 0},      {2, 0, 0, 0},  {5, 0, 0, 0}};
    int width = 4, height = 2;
    D::Texture::halve(pixels, width, height);
    EXPECT_EQ(width, 2);
    EXPECT_EQ(height, 1);
    // Red is (0 + 1 + 1 + 1) / 4, rounded down to 0, and alpha 255 / 4 gives 63. The smaller image
    // overwrites the start of the same array.
    EXPECT_EQ(pixels[0], G_Color(0, 2, 25, 63));
    EXPECT_EQ(pixels[1], G_Color(3, 5, 0, 0));
    // With a single row left, two pixels are averaged instead of four: red (0 + 3) / 2 gives 1. A
    // single pixel then stays as it is.
    D::Texture::halve(pixels, width, height);
    EXPECT_EQ(pixels[0], G_Color(1, 3, 12, 31));
    D::Texture::halve(pixels, width, height);
    EXPECT_EQ(width * height, 1);
    EXPECT_EQ(pixels[0], G_Color(1, 3, 12, 31));
}

TEST_F(Screen, TakesAlphaFromASecondFile) {
    R_File::setArchiveHandling(0);
    const testkit::TemporaryFolder folder;
    filled(4, 4, {1, 2, 3}).save((folder / "colour.tga").c_str());
    filled(4, 4, {77, 0, 0}).save((folder / "alpha.tga").c_str());
    filled(4, 8, {77, 0, 0}).save((folder / "tall.tga").c_str());
    G_Image image;
    D::Texture::loadSource(&image, folder / "colour.tga", folder / "alpha.tga");
    // Alpha is the red channel of the second file. The mean of its three channels would be 25.
    EXPECT_EQ(image.getPixel(3, 3), G_Color(1, 2, 3, 77));
    EXPECT_EQ(errorOf([&] { D::ColorTexture(folder / "colour.tga", folder / "tall.tga", 1); }),
              "Texture image files \"" + folder / "colour.tga" + "\" and \"" + folder / "tall.tga" +
                  "\" have different sizes.");
    // The setting outlives the test, so later ones in the same process find it at 1.
    R_File::setArchiveHandling(1);
}

class Drawing : public Screen {
protected:
    // Covers the picture with a texture, laid over it so often that the device takes the given level.
    G_Image draw(D::Texture* texture, int level) {
        D::VBuffer vertices(3, 0, format(0, 1));
        vertices.lock();
        // One triangle that reaches beyond the picture, whose corners are at -1 and 1, covers it
        // without a seam.
        const M_Vector2 corners[] = {{-1, 1}, {3, 1}, {-1, -3}};
        // The texture is shrunk by 2 to the power of the level. With 64 x 64 texels and level 3, u
        // is 512 / 64 = 8, so neighbouring pixels lie 8 texels apart and level 3 fits. Coordinates
        // beyond 1 repeat the texture.
        const float u = float(width << level) / float(texture->getWidth()),
                    v = float(height << level) / float(texture->getHeight());
        for (int i = 0; i < 3; ++i) {
            vertices.setPosition(i, 0, {corners[i].x, corners[i].y, 0});
            // The middle of a pixel, on a whole coordinate, gets the middle of a texel.
            vertices.setUV(i, 0,
                           M_Vector2(((corners[i].x + 1) / 2 + 0.5f / width) * u,
                                     ((1 - corners[i].y) / 2 + 0.5f / height) * v));
        }
        vertices.unlock();
        D::Material material;
        material.setTexture(0, texture);
        material.setTexture(2, texture); // not reached: stage 1 has none
        material.use();
        device->setRenderState(D3DRS_LIGHTING, false);
        begin();
        device->setVBuffer(&vertices);
        device->drawPrimitive(D3DPT_TRIANGLELIST, 0, 1);
        return show();
    }
};

TEST_F(Drawing, FillsEveryLevel) {
    G_Image image(64, 64);
    for (int x = 0; x < 64; ++x)
        for (int y = 0; y < 64; ++y) image.getPixel(x, y) = x % 2 ? G_Color(200, 0, 0) : G_Color(0, 100, 0);
    D::ColorTexture texture(&image, false, 16);
    EXPECT_TRUE(isNear(draw(&texture, 0).getPixel(2, 9), {0, 100, 0}));
    // Only stage 0 was set: the empty stage 1 ends the material's textures before stage 2.
    EXPECT_EQ(count(D::Stats::SetTexture), 1);
    // Red and green columns alternate, so every level from the first on is their mean throughout,
    // down to the single texel of level 6.
    for (int level : {1, 3, 6}) EXPECT_TRUE(isNear(draw(&texture, level).getPixel(5, 9), {100, 50, 0}));
}

TEST_F(Drawing, HandsDdsFilesToTheDevice) {
    // 8 x 8 texels in four blocks: one colour each and no indices.
    std::uint32_t file[32 + 8] = {0x20534444, 124, 0x81007, 8, 8, 32};
    file[19] = 32;
    file[20] = 4;
    file[21] = G_DdsHeader::DXT1;
    file[27] = 0x1000;
    const std::uint32_t colours[] = {0xF800, 0x07E0, 0x001F, 0xFFFF};
    // The data begins after 32 words of header, two words a block. The second word stays zero, so
    // each texel of the block takes the first colour.
    for (int i = 0; i < 4; ++i) file[32 + 2 * i] = colours[i];
    const G_Image image(G_Image::DDS, file, sizeof file);
    D::ColorTexture texture(&image, true, 16);
    EXPECT_EQ(texture.getD3DTexture()->GetLevelCount(), 4u);
    // Four blocks of 8 bytes for 8 x 8 texels. The levels of 4, 2 and 1 texels still need a whole
    // block each.
    EXPECT_EQ(texture.getMemUsage(), 32 + 3 * 8);
    const G_Image shown = draw(&texture, 0);
    EXPECT_TRUE(isNear(shown.getPixel(2, 2), {255, 0, 0}));
    EXPECT_TRUE(isNear(shown.getPixel(6, 2), {0, 255, 0}));
    EXPECT_TRUE(isNear(shown.getPixel(2, 6), {0, 0, 255}));
}

// With red first, which no texture format has; each face of a cube map has its own green.
TEST_F(Drawing, DecodesDdsFilesThatTheDeviceDoesNotKnow) {
    const auto picture = [](int faces) {
        std::vector<std::uint32_t> file{0x20534444, 124, 0x1007, 8, 8};
        file.resize(32);
        file[19] = 32;
        file[20] = 0x41;
        file[22] = 32;
        // Channel 0, red, gets the lowest byte and each further channel the next one up.
        for (int channel = 0; channel < 4; ++channel) file[23 + channel] = 0xFFu << 8 * channel;
        file[28] = faces == 6 ? 0xFE00 : 0;
        // 64 texels a face: red is 0xC8, or 200, and green is 16 times the number of the face.
        for (int face = 0; face < faces; ++face) file.insert(file.end(), 64, 0xFF0000C8 | face << 12);
        return G_Image(G_Image::DDS, file.data(), int(file.size() * sizeof file[0]));
    };
    const G_Image plain = picture(1), faces = picture(6);
    D::ColorTexture texture(&plain, true, 16);
    EXPECT_EQ(texture.getD3DTexture()->GetLevelCount(), 4u);
    EXPECT_TRUE(isNear(draw(&texture, 0).getPixel(5, 9), {200, 0, 0}));

    const D::CubeTexture cube(&faces, true, 16);
    EXPECT_EQ(cube.getWidth(), 8);
    auto* const stored = static_cast<IDirect3DCubeTexture9*>(cube.getD3DTexture());
    D3DLOCKED_RECT locked;
    D::check(stored->LockRect(D3DCUBEMAP_FACE_NEGATIVE_Y, 0, &locked, nullptr, D3DLOCK_READONLY), "LockRect");
    // The negative y face is number 3, so its green is 0x30. Red has moved from the lowest byte to
    // the third, where the device's format has it.
    EXPECT_EQ(*static_cast<const std::uint32_t*>(locked.pBits), 0xFFC83000u);
    stored->UnlockRect(D3DCUBEMAP_FACE_NEGATIVE_Y, 0);
}

// Each face in its own colour, looked up with the direction of the face.
TEST_F(Screen, KnowsTheFacesOfCubes) {
    G_Image strip(6 * 8, 8);
    for (int face = 0; face < 6; ++face)
        strip.copy(filled(8, 8, G_Color(std::uint8_t(40 * face), 0, 255)), 8 * face, 0);
    const D::CubeTexture cube(&strip, true, 16);
    const D::NormCube normals(8, 16);
    // Three texture coordinates a vertex, since a cube map is looked up by a direction.
    D::VBuffer vertices(3, D::VBuffer::Dynamic, format(0, 1, 3));
    device->setRenderState(D3DRS_LIGHTING, false);
    device->setRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    const auto lookUp = [&](const D::Texture& texture, const M_Vector3& direction) {
        // Drawing has to start at the vertex that lock returns.
        const int first = vertices.lock(3);
        const M_Vector3 corners[] = {{-1, 1, 0}, {3, 1, 0}, {-1, -3, 0}};
        for (int i = 0; i < 3; ++i) {
            vertices.setPosition(i, 0, corners[i]);
            vertices.setUV(i, 0, direction);
        }
        vertices.unlock();
        begin();
        device->setTexture(0, &texture);
        device->setVBuffer(&vertices);
        device->drawPrimitive(D3DPT_TRIANGLELIST, first, 1);
        return show().getPixel(0, 0);
    };
    // In Direct3D's order of faces, which is also that of the strip; reds 40 apart tell them apart
    // despite the tolerance of isNear.
    const M_Vector3 directions[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
    for (int face = 0; face < 6; ++face)
        EXPECT_TRUE(isNear(lookUp(cube, directions[face]), G_Color(std::uint8_t(40 * face), 0, 255)));

    // The longest component chooses the face, so these six reach each face once, away from its
    // middle.
    for (const M_Vector3& slanted : {M_Vector3(5, 2, -3), M_Vector3(-4, -1, 2), M_Vector3(1, 9, 4),
                                     M_Vector3(2, -9, 5), M_Vector3(1, -2, 6), M_Vector3(3, 1, -5)}) {
        const G_Color found = lookUp(normals, slanted);
        const M_Vector3 expected = M_Vector3(slanted).normalize();
        // Bytes from 0 to 255 stand for -1 to 1: for (5, 2, -3) x is 0.81, stored as about 231.
        // The tolerance is wide because 8 texels across a face leave steps of 0.25.
        EXPECT_NEAR(found.r / 127.5 - 1, expected.x, 0.15);
        EXPECT_NEAR(found.g / 127.5 - 1, expected.y, 0.15);
        EXPECT_NEAR(found.b / 127.5 - 1, expected.z, 0.15);
    }
}
