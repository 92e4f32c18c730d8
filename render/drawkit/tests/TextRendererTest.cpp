/*
 * Draws texts with a font of solid blocks and compares whole pictures, written as strings of one
 * character per pixel, with rectangles worked out by hand. draw() renders what was queued since
 * the last call, and block() gives the expected string in the same layout. At scale 16 a letter
 * covers 4 x 6 of the 64 x 48 pixels, which most numbers here build on. Other tests count draw
 * calls or load the programs' font.
 */
#include "render/drawkit/TextRenderer.h"

#include "bedrock/File.h"
#include "render/drawkit/Camera.h"
#include "render/drawkit/Font.h"
#include "render/dxshim/tests/Screen.h"
#include "testkit/TemporaryFolder.h"

#include <set>
#include <tuple>

// A font of blocks, 4 x 6 texels each in one colour, so that every pixel of a text is known.
static R::Font makeBlocks(const G_Color& colour) {
    G_Image colours(4 * 128, 8), alpha(4 * 128, 8);
    for (int x = 0; x < colours.getWidth(); ++x) {
        // Row 0 marks the letters: three coloured texels and a black one make a cell 4 wide. Row 1
        // is left alone, and the 6 rows from 2 on hold the letters.
        colours.getPixel(x, 0) = x % 4 == 3 ? G_Color(0, 0, 0) : G_Color(9, 0, 0);
        for (int y = 2; y < 8; ++y) {
            colours.getPixel(x, y) = colour;
            alpha.getPixel(x, y) = {255, 255, 255};
        }
    }
    const testkit::TemporaryFolder folder;
    R_File::setArchiveHandling(0); // it lies anywhere
    colours.save((folder / "colours.tga").c_str());
    alpha.save((folder / "alpha.tga").c_str());
    return R::Font(folder / "colours.tga", folder / "alpha.tga");
}

class TextRenderer : public Screen {
protected:
    TextRenderer() {
        texts.setFont(&white);
        texts.setScale(16); // one texel to a pixel
    }

    // The pixels that are not black, as rows of letters.
    std::string draw() {
        begin();
        texts.render(&camera);
        const G_Image image = show();
        std::string rows;
        for (int y = 0; y < height; ++y) {
            std::string row;
            for (int x = 0; x < width; ++x) {
                const G_Color& pixel = image.getPixel(x, y);
                // Only red is told apart: 130 becomes '5', 251 and more '#', and a pixel with no
                // red but some other colour '0'.
                row += pixel == G_Color(0, 0, 0) ? ' ' : pixel.r > 250 ? '#' : char('0' + pixel.r / 26);
            }
            rows += row + '\n';
        }
        return rows;
    }

    // The same for one rectangle.
    static std::string block(int left, int top, int right, int bottom) {
        std::string rows;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x <= width; ++x)
                rows += x == width ? '\n' : x >= left && x < right && y >= top && y < bottom ? '#' : ' ';
        return rows;
    }

    unsigned draws() const { return device->getD3DDevice()->counters().draws; }

    // Declared before texts and so destroyed after it, since the renderer was given its address.
    R::Font white = makeBlocks({255, 255, 255});
    R::Camera camera;
    R::TextRenderer texts;
};

TEST_F(TextRenderer, PutsThePivotOnThePosition) {
    const M_Vector2 middle(0.5f, 0.5f); // pixel 32, 24
    // "ab" is 8 x 6 pixels, so centred on 32, 24 it starts at 32 - 4 and 24 - 3.
    const struct {
        R::TextRenderer::Pivot pivot;
        int left, top;
    } cases[] = {{R::TextRenderer::Center, 28, 21},
                 {R::TextRenderer::TopLeft, 32, 24},
                 {R::TextRenderer::TopRight, 24, 24},
                 {R::TextRenderer::BottomLeft, 32, 18},
                 {R::TextRenderer::BottomRight, 24, 18}};
    device->setRenderState(D3DRS_FILLMODE, D3DFILL_WIREFRAME); // left behind by what was drawn before
    for (const auto& test : cases) {
        texts.drawText(middle, "ab", test.pivot);
        EXPECT_EQ(draw(), block(test.left, test.top, test.left + 8, test.top + 6)) << test.pivot;
    }
    // In the world, where the camera looks, and behind it.
    texts.drawText(M_Vector3(0, 0, 20), "ab", R::TextRenderer::TopLeft);
    // Projected without regard to its side, this point would also land in the middle and fill
    // columns 24 to 31. The block expected below has only the first text, still 8 x 6 at distance
    // 20.
    texts.drawText(M_Vector3(0, 0, -20), "ab", R::TextRenderer::TopRight);
    EXPECT_EQ(draw(), block(32, 24, 40, 30));
    EXPECT_EQ(draw(), block(0, 0, 0, 0)); // they are forgotten
}

// The device's picture stands for one of the camera's form, so that letters in a wider one are narrower here.
TEST_F(TextRenderer, KeepsTheFormOfLettersInEveryPicture) {
    const M_Vector2 middle(0.5f, 0.5f);
    // At 0.75, the form of the 64 x 48 picture, nothing is squeezed. A wider camera keeps the
    // height and narrows letters: 8 * 0.375 / 0.75 = 4. A taller one keeps the width and flattens
    // them: 6 * 0.75 / 1.5 = 3.
    for (const auto& [aspect, width, height] : {std::tuple(0.375f, 4, 6), {0.75f, 8, 6}, {1.5f, 8, 3}}) {
        camera.setAspectRatio(aspect);
        texts.drawText(middle, "ab", R::TextRenderer::TopLeft);
        EXPECT_EQ(draw(), block(32, 24, 32 + width, 24 + height)) << aspect;
    }
}

TEST_F(TextRenderer, WritesSpacesAndLines) {
    texts.drawText(M_Vector2(0, 0), "a b\n\nc", R::TextRenderer::TopLeft);
    std::string expected = block(0, 0, 12, 18);
    // Blank are the second cell of the first line, the whole second line and what follows the c.
    // Each row has width + 1 characters because of its newline.
    for (int y = 0; y < 18; ++y)
        for (int x = 0; x < 12; ++x)
            if (y / 6 == 1 || (y < 6 ? x / 4 == 1 : x >= 4))
                expected[std::size_t(y) * (width + 1) + std::size_t(x)] = ' ';
    EXPECT_EQ(draw(), expected);
}

TEST_F(TextRenderer, KeepsFontColourAndScaleOfEachText) {
    R::Font red = makeBlocks({255, 0, 0});
    texts.drawText(M_Vector2(0, 0), "a", R::TextRenderer::TopLeft);
    texts.setColor({255, 0, 255});
    texts.setScale(32);
    texts.drawText(M_Vector2(0.5f, 0), "a", R::TextRenderer::TopLeft);
    texts.setFont(&red);
    texts.drawText(M_Vector2(0, 0.5f), "a", R::TextRenderer::TopLeft);
    texts.setFont(nullptr);
    texts.drawText(M_Vector2(0, 0), "nothing", R::TextRenderer::TopLeft);
    begin();
    const unsigned before = draws();
    texts.render(&camera);
    // One draw serves both texts in the white font, despite their colours and scales, and one the
    // red font; the text without a font adds none.
    EXPECT_EQ(draws(), before + 2);
    const G_Image image = show();
    EXPECT_TRUE(isNear(image.getPixel(1, 1), {255, 255, 255}));
    EXPECT_TRUE(isNear(image.getPixel(5, 1), {0, 0, 0}));
    // At scale 32 this letter covers columns 32 to 39; at 16 it would end at 35.
    EXPECT_TRUE(isNear(image.getPixel(38, 1), {255, 0, 255}));
    // The magenta still set, multiplied by the red of the font, leaves red.
    EXPECT_TRUE(isNear(image.getPixel(1, 25), {255, 0, 0}));
}

TEST_F(TextRenderer, DrawsLongTextsInBatches) {
    const auto drawsOf = [&](std::initializer_list<int> lengths) {
        for (int length : lengths) {
            // Its last letter alone stands in the picture.
            std::string text(std::size_t(length), 'a');
            texts.drawText(M_Vector2(1, 0), text, R::TextRenderer::TopRight);
        }
        begin();
        const unsigned before = draws();
        texts.render(&camera);
        // This pixel belongs to the last letter, so the last batch must have been drawn.
        EXPECT_TRUE(isNear(show().getPixel(62, 3), {255, 255, 255}));
        return draws() - before;
    };
    EXPECT_EQ(drawsOf({2047}), 1u);
    EXPECT_EQ(drawsOf({2048}), 2u);
    // A draw holds 2047 letters, so this is 2047 + 2047 + 906.
    EXPECT_EQ(drawsOf({5000}), 3u);
    EXPECT_EQ(drawsOf({1000, 1047}), 1u);
    EXPECT_EQ(drawsOf({1500, 1500, 500}), 2u); // texts stay whole where they can
}

TEST_F(TextRenderer, WritesWithTheFontOfThePrograms) {
    R::Font font(FONT ".pcx", FONT ".tga");
    const D::ColorTexture* texture = font.getTexture();
    EXPECT_LE(texture->getWidth() * texture->getHeight(), 256 * 256);
    M_Vector2 size;
    font.getGlyphSize('a', size);
    EXPECT_FLOAT_EQ(size.x, 8 / 1024.f);
    EXPECT_FLOAT_EQ(font.getLineHeight(), 15 / 768.f);

    // Every letter leaves its own trace.
    texts.setFont(&font);
    std::set<std::string> shapes;
    for (int c = 33; c < 127; ++c) {
        texts.drawText(M_Vector2(0.5f, 0.5f), std::string(1, char(c)), R::TextRenderer::Center);
        shapes.insert(draw());
    }
    EXPECT_EQ(shapes.size(), 94u);
    EXPECT_FALSE(shapes.contains(block(0, 0, 0, 0)));
}

TEST_F(TextRenderer, RefusesStripsThatHoldNoFont) {
    const testkit::TemporaryFolder folder;
    const auto load = [&](int stripWidth, int stripHeight) {
        G_Image strip(stripWidth, stripHeight);
        for (int x = 0; x < stripWidth; x += 2) strip.getPixel(x, 0) = {255, 255, 255};
        strip.save((folder / "strip.tga").c_str());
        return errorOf([&] { R::Font(folder / "strip.tga", folder / "strip.tga"); });
    };
    EXPECT_EQ(load(100, 2), "Illegal texture size 100x2");
    // Below the two upper rows 4198 remain, more than 4096, and the next power of two is 8192.
    EXPECT_EQ(load(100, 4200), "Illegal texture size 8192x8192"); // no texture is high enough for one letter
}
