/*
 * Loads a strip of glyphs, packs it into a texture and answers where each character lies in it and
 * how large it is drawn. The constructor must pack first, because the texture is made from the
 * packed picture.
 */
#include "render/drawkit/Font.h"

#include "render/dxshim/Exception.h"

static constexpr int largestEdge = 4096;

R::Font::Font(const std::string& colourFile, const std::string& alphaFile) {
    G_Image source;
    D::Texture::loadSource(&source, colourFile, alphaFile);
    const G_Image strip(source, true);
    if (strip.getHeight() <= G_Glyphs::FIRST_ROW)
        R_throw<D::Exception_IllegalTextureSize>(strip.getWidth(), strip.getHeight());
    const G_Image picture = m_glyphs.pack(strip, largestEdge);
    // A picture without width means that packing failed. There is no real size to report then, so
    // the exception names twice the limit, 8192.
    if (!picture.getWidth()) R_throw<D::Exception_IllegalTextureSize>(2 * largestEdge, 2 * largestEdge);
    m_texture.emplace(&picture, true, 1);
}

// From texel centre to texel centre, as the device lays pixels.
void R::Font::getGlyphUV(char c, M_Vector2& topLeft, M_Vector2& bottomRight) const {
    // A glyph at x = 10 that is 8 wide runs from 10.5 to 18.5 texels, divided by the texture's
    // width.
    const G_Glyphs::Glyph& glyph = m_glyphs[c];
    const auto at = [&](int x, int y) {
        return M_Vector2((float(x) + 0.5f) / float(m_texture->getWidth()),
                         (float(y) + 0.5f) / float(m_texture->getHeight()));
    };
    topLeft = at(glyph.x, glyph.y);
    bottomRight = at(glyph.x + glyph.width, glyph.y + m_glyphs.getHeight());
}

void R::Font::getGlyphSize(char c, M_Vector2& size) const {
    const int width = m_glyphs[c].width;
    // A character without width gets no height either, and getLineHeight takes its height from the
    // space.
    size = {float(width) / 1024, width ? float(m_glyphs.getHeight()) / 768 : 0};
}

float R::Font::getLineHeight() const {
    M_Vector2 size;
    getGlyphSize(' ', size);
    return size.y;
}
