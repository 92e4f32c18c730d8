#pragma once

#include "outside/mathgfx/Glyphs.h"
#include "outside/maths/Vector2.h"
#include "render/dxshim/ColorTexture.h"

#include <optional>
#include <string>

namespace R {

// A bitmap font in a texture. Colour and alpha of its strip of glyphs come from two files of the same size.
class Font {
public:
    Font(const std::string& colourFile, const std::string& alphaFile);

    void getGlyphUV(char c, M_Vector2& topLeft, M_Vector2& bottomRight) const;
    // In viewport units (0 to 1 across and down) of a screen of 1024 x 768.
    void getGlyphSize(char c, M_Vector2& size) const;
    float getLineHeight() const;

    D::ColorTexture* getTexture() { return &*m_texture; }

private:
    G_Glyphs m_glyphs;
    std::optional<D::ColorTexture> m_texture;
};

} // namespace R
