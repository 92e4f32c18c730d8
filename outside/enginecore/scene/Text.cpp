/*
 * Draws a string as one quad per letter, all in a single mesh with the font's material. setText
 * runs the layout once just to measure the text and stores its size. executeVisible follows the
 * camera each time, but rebuilds the mesh only after a change, with the same layout and just the
 * letters that touch the screen.
 */
#include "outside/enginecore/scene/Text.h"

#include "outside/enginecore/geometry/TriangleMesh.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Font.h"
#include "outside/enginecore/scene/Scene.h"

#include <algorithm>

P_Text::P_Text(P_Font* font, int referencePoint)
    : P_VirtualObject(1), P_BitmapInterface(referencePoint), m_font(font) {
    P_VertexFormat format;
    format.setHasPosition();
    format.setHasDiffuseAndAlpha();
    format.setTextureCoordinateCount(1);
    createTriangleMesh(0, font->getMaterial(), format);
}

// Hands out each letter with its place in the text, and answers the text's size.
template <class Visit> static M_Vector2 layOut(const std::string& text, const P_Font& font, Visit visit) {
    M_Vector2 pen;
    float width = 0;
    for (const char letter : text) {
        if (letter == '\n') {
            // A line break returns to the left edge and goes down one line; the widest line so far
            // stays in width.
            pen = {0, pen.y + font.getLineHeight()};
            continue;
        }
        const P_Font::Glyph& glyph = font.getGlyph(letter);
        // A missing letter has width 0, so it is not handed out and takes no room.
        if (glyph.width > 0) visit(glyph, pen);
        pen.x += glyph.width;
        width = std::max(width, pen.x);
    }
    // The last line counts too: with a line height of 16, a text with one line break is 32 high,
    // and an empty one is still 16.
    return {width, pen.y + font.getLineHeight()};
}

void P_Text::setText(const char* text) {
    if (m_text == text) return;
    m_text = text;
    const M_Vector2 size = layOut(m_text, *m_font, [](const P_Font::Glyph&, const M_Vector2&) {});
    setSize(size.x, size.y);
}

bool P_Text::executeVisible() {
    setObjectToWorldMatrix(getScreenToWorldMatrix(*getScene()->getCamera()));
    if (!takeChanged()) return true;

    // Only the letters on the screen: a mesh holds 16384, and licences and credits are longer.
    const M_Vector2 topLeft = getTopLeft();
    // Used twice, first to count and then to fill. Both passes must choose the same letters, or
    // the quads would not match the number allocated.
    const auto layOutSeen = [&](auto visit) {
        layOut(m_text, *m_font, [&](const P_Font::Glyph& glyph, const M_Vector2& place) {
            const M_Vector2 start = topLeft + place,
                            end = start + M_Vector2(glyph.width, m_font->getLineHeight());
            // A letter partly on the screen is kept whole; one that ends exactly at 0 or starts
            // exactly at the far edge is dropped.
            if (end.x > 0 && end.y > 0 && start.x < P_Camera::SCREEN_WIDTH &&
                start.y < P_Camera::SCREEN_HEIGHT)
                visit(glyph, start, end);
        });
    };
    unsigned letters = 0;
    layOutSeen([&](const P_Font::Glyph&, const M_Vector2&, const M_Vector2&) { ++letters; });
    P_TriangleMesh& mesh = *getTriangleMesh(0);
    allocateQuads(mesh, letters);
    letters = 0;
    layOutSeen([&](const P_Font::Glyph& glyph, const M_Vector2& start, const M_Vector2& end) {
        const M_Vector2 &from = glyph.topLeft, &to = glyph.bottomRight;
        // In whole pixels, the last of which would otherwise show what lies beside the letter in the font.
        const M_Vector2 corner = alignToPixels(start);
        // The size is the difference of two aligned corners, so the right and lower edges lie on
        // whole pixels as well. Texture corners go round from top left by way of top right and
        // bottom right to bottom left.
        setQuad(mesh, letters++, corner, alignToPixels(end) - corner,
                {from, {to.x, from.y}, to, {from.x, to.y}});
    });
    return true;
}
