#pragma once

#include "outside/enginecore/materials/Map.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/maths/Vector2.h"

#include <array>

// The letters of texts, from a picture that holds them in a row, as `makefont` makes it of an outline font.
// "Images/fixedsys.tga" beside the programs is one.
class P_Font {
public:
    struct Glyph {
        M_Vector2 topLeft, bottomRight; // in the texture
        float width = 0; // in pixels of the screen of 640 x 480; 0 for a letter that is missing
    };

    // Throws G_ImageException when the file is no such picture.
    explicit P_Font(const char* fileName,
                    P_MaterialDefinitions::FILTER_MODE filter = P_MaterialDefinitions::FILTER_NONE);
    P_Font(const P_Font&) = delete;
    P_Font& operator=(const P_Font&) = delete;

    const Glyph& getGlyph(char letter) const { return m_glyphs[static_cast<unsigned char>(letter)]; }
    float getLineHeight() const { return m_lineHeight; }
    P_Material* getMaterial() { return &m_material; }

private:
    std::array<Glyph, 256> m_glyphs;
    float m_lineHeight = 0;
    P_Map m_map;
    P_Material m_material;
};
