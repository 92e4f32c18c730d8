/*
 * Builds a small strip of letters as a picture file, loads it as a font and checks the glyphs
 * found, the pictures refused and the mesh that a text becomes. Each pixel carries the code of its
 * letter, so a glyph that points at the wrong place in the texture shows up by its colour. Texts
 * are laid out when the scene is rendered, so the mesh is read after that.
 */
#include "outside/enginecore/scene/Font.h"

#include "bedrock/File.h"
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/enginecore/scene/Text.h"
#include "outside/mathgfx/ImageException.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// In the strip each letter up to "b" is 4 pixels wide and 6 high, and a letter's code is the red of its
// pixels.
struct Font : testing::Test {
    Font() {
        R_File::setArchiveHandling(0);
        // One cell for each code from 0 to "b", 99 in all. Row 0 holds the marks, row 1 stays
        // empty and rows 2 to 7 hold the letters.
        G_Image strip(4 * ('b' + 1), 8);
        for (int x = 0; x < strip.getWidth(); ++x) {
            // The mark covers 3 of the 4 pixels; the gap after it separates one letter from the
            // next.
            if (x % 4 < 3) strip.getPixel(x, 0) = {1, 0, 0};
            for (int y = 2; y < 8; ++y) strip.getPixel(x, y) = {std::uint8_t(x / 4), 0, 0, 77};
        }
        strip.save((folder / "font.tga").c_str());
    }

    const testkit::TemporaryFolder folder;
};

} // namespace

TEST_F(Font, FindsItsLettersInAStrip) {
    P_Font font((folder / "font.tga").c_str());
    EXPECT_EQ(font.getLineHeight(), 6);
    EXPECT_EQ(font.getGlyph('b').width, 4);
    // A letter past the end of the strip has no width and so takes no room in a text.
    EXPECT_EQ(font.getGlyph('c').width, 0);
    const G_Image& picture = *font.getMaterial()->getTexture(0)->getImage();
    for (const char letter : {' ', 'a', 'b'}) {
        const P_Font::Glyph& glyph = font.getGlyph(letter);
        // Glyph corners are fractions of the texture, so its size turns them back into pixels.
        const int left = int(glyph.topLeft.x * picture.getWidth()),
                  right = int(glyph.bottomRight.x * picture.getWidth()),
                  bottom = int(glyph.bottomRight.y * picture.getHeight());
        EXPECT_EQ(right - left, 4);
        // Looks at the first and the last column, where a glyph shifted by a pixel would show its
        // neighbour.
        for (const int x : {left, right - 1})
            EXPECT_EQ(picture.getPixel(x, bottom - 1), G_Color(letter, 0, 0, 77)) << letter;
    }

    // Four pictures that make no font: one with too few rows, one without marks, one whose mark
    // has no gap, and one whose letters are too high. The exception is thrown as a pointer.
    G_Image tooFlat(100, 2), black(100, 100), white = black, tooHigh(100, 2100);
    std::ranges::fill_n(white.getPixels(), 100 * 100, G_Color(255, 255, 255));
    for (int x = 0; x < 100; x += 2) tooHigh.getPixel(x, 0) = {255, 255, 255};
    for (const G_Image& picture : {tooFlat, black, white, tooHigh}) {
        picture.save((folder / "none.tga").c_str());
        EXPECT_THROW(P_Font((folder / "none.tga").c_str()), G_ImageException*) << picture.getHeight();
    }
}

TEST_F(Font, LaysOutTexts) {
    P_Font font((folder / "font.tga").c_str());
    P_Scene scene;
    P_Camera camera;
    P_Text text(&font, P_BitmapInterface::TOP_RIGHT);
    text.addTo(&scene);
    text.setScreenPosition(640, 20);
    text.setText("ab\nc a"); // there is no "c"
    // Two letters of 4 across and two lines of 6 down; "c" adds nothing to the second line.
    EXPECT_EQ(text.getSize(), M_Vector2(8, 12));
    scene.render(&camera);

    const P_TriangleMesh& mesh = *text.getTriangleMesh(0);
    ASSERT_EQ(mesh.getVertexCount(), 4 * 4u); // "a", "b", the space and "a"
    // Each letter has four vertices and two triangles, so triangle 7 is the second of the fourth
    // letter, which owns vertices 12 to 15.
    EXPECT_EQ(mesh.getTriangleBuffer().getVertexIndex(7, 2), 15);
    // With its right edge at 640, a text 8 wide begins at 632, and "b" follows at 636.
    EXPECT_EQ(mesh.getVertexBuffer().getPosition(4), M_Vector3(636, 20, 0));
    // The lower right corner of the last letter: 20 + 2 * 6 = 32.
    EXPECT_EQ(mesh.getVertexBuffer().getPosition(12 + 2), M_Vector3(640, 32, 0));
    std::string licence;
    for (int line = 0; line < 10'000; ++line) licence += "ab\n"; // more than a mesh could hold
    text.setText(licence.c_str());
    scene.render(&camera);
    EXPECT_EQ(text.getTriangleMesh(0)->getVertexCount(), 4 * 2 * 77u); // down to the edge of the screen
    text.setText("");
    scene.render(&camera);
    EXPECT_EQ(text.getTriangleMesh(0)->getVertexCount(), 0u);
}
