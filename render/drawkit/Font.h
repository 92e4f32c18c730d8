#pragma once

#include "outside/maths/Vector2.h"
#include "render/dxshim/ColorTexture.h"

#include <array>
#include <optional>
#include <string>

namespace R {

// A bitmap font, made from a strip of glyphs and packed into a texture.
//
// The strip's first row marks the glyphs in the order of their codes, from 0 on: each is a run of pixels that
// are not black and reaches one column further than its run. The glyphs themselves stand from the third row
// down. Colour and alpha come from two files of the same size.
class Font {
public:
    Font(const std::string& colourFile, const std::string& alphaFile);

    void getGlyphUV(char c, M_Vector2& topLeft, M_Vector2& bottomRight) const;
    // In viewport units (0 to 1 across and down) of a screen of 1024 x 768.
    void getGlyphSize(char c, M_Vector2& size) const;
    float getLineHeight() const;

    D::ColorTexture* getTexture() { return &*m_texture; }

private:
    struct Glyph {
        M_Vector2 topLeft{1, 1}, bottomRight{1, 1}; // in the texture
        int width = 0;                              // in texels
        int x = 0;                                  // in the strip
    };

    void parseGlyphs(const G_Image& strip);
    void buildTexture(const G_Image& strip);
    const Glyph& glyph(char c) const { return m_glyphs[static_cast<unsigned char>(c)]; }

    std::array<Glyph, 256> m_glyphs;
    std::optional<D::ColorTexture> m_texture;
};

} // namespace R
