#include "outside/enginecore/scene/Font.h"

#include "bedrock/File.h"
#include "outside/mathgfx/ImageException.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

TEST(Font, FindsItsLettersInAStrip) {
    R_File::setArchiveHandling(0);
    const testkit::TemporaryFolder folder;
    // Each letter up to "b" is 4 pixels wide and 6 high, and a letter's code is the red of its pixels.
    G_Image strip(4 * ('b' + 1), 8);
    for (int x = 0; x < strip.getWidth(); ++x) {
        if (x % 4 < 3) strip.getPixel(x, 0) = {1, 0, 0};
        for (int y = 2; y < 8; ++y) strip.getPixel(x, y) = {std::uint8_t(x / 4), 0, 0, 77};
    }
    strip.save((folder / "font.tga").c_str());

    P_Font font((folder / "font.tga").c_str());
    EXPECT_EQ(font.getLineHeight(), 6);
    EXPECT_EQ(font.getGlyph('b').width, 4);
    EXPECT_EQ(font.getGlyph('c').width, 0);
    const G_Image& picture = *font.getMaterial()->getTexture(0)->getImage();
    for (const char letter : {' ', 'a', 'b'}) {
        const P_Font::Glyph& glyph = font.getGlyph(letter);
        const int left = int(glyph.topLeft.x * picture.getWidth()),
                  right = int(glyph.bottomRight.x * picture.getWidth()),
                  bottom = int(glyph.bottomRight.y * picture.getHeight());
        EXPECT_EQ(right - left, 4);
        for (const int x : {left, right - 1})
            EXPECT_EQ(picture.getPixel(x, bottom - 1), G_Color(letter, 0, 0, 77)) << letter;
    }

    G_Image(100, 2).save((folder / "flat.tga").c_str());
    EXPECT_THROW(P_Font((folder / "flat.tga").c_str()), G_ImageException*);
}
