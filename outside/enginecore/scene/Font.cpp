/*
 * Builds a font from a picture: the glyphs are packed under an edge limit of 2048, their widths
 * and texture corners go into m_glyphs, and a map and a material are set up to draw them in the
 * colour of the vertices.
 */
#include "outside/enginecore/scene/Font.h"

#include "bedrock/System.h"
#include "outside/mathgfx/Glyphs.h"
#include "outside/mathgfx/ImageException.h"

#include <algorithm>
#include <ranges>

static constexpr int largestEdge = 2048;

P_Font::P_Font(const char* fileName, P_MaterialDefinitions::FILTER_MODE filter) {
    G_Glyphs glyphs;
    const G_Image picture = glyphs.pack(G_Image(G_Image(fileName), true), largestEdge);
    const auto isThere = [&](int code) { return glyphs[char(code)].width > 0; };
    // Stops before the map and material are built when the packed picture is empty or no code has
    // a width.
    if (!picture.getWidth() || std::ranges::none_of(std::views::iota(0, 256), isThere))
        R_throw<G_ImageLoaderException>(R_STR("\"%s\"", fileName), "it holds no font");

    m_lineHeight = float(glyphs.getHeight());
    const M_Vector2 texel(1.0f / picture.getWidth(), 1.0f / picture.getHeight());
    for (int code = 0; code < 256; ++code) {
        const G_Glyphs::Glyph& from = glyphs[char(code)];
        // Stored by code, 0 to 255. Where char is signed, code 200 is -56 as a char, so a lookup
        // by char must convert it first.
        Glyph& glyph = m_glyphs[code];
        glyph.width = float(from.width);
        // In a picture 256 wide, a glyph at x = 32 that is 16 wide runs from 0.125 to 0.1875.
        glyph.topLeft = {from.x * texel.x, from.y * texel.y};
        glyph.bottomRight = {(from.x + from.width) * texel.x, (from.y + glyphs.getHeight()) * texel.y};
    }

    // White letters on black are a mask as well.
    m_map.construct(&picture, picture.hasAlpha() ? nullptr : &picture);
    m_map.setName(fileName);
    m_map.setUsage(P_Map::USAGE_SPRITE);
    m_map.setMipmapCount(1);
    m_map.validate();

    m_material.init(1, 1);
    m_material.addTextureLayer(0, 0, P_Material::BLENDING_TEXTURE_AND_VERTEX_ALPHA, filter,
                               P_Material::ADDRESS_CLAMP);
    m_material.addShadingLayer(P_Material::SHADING_GOURAUD, true);
    m_material.setAlphaSource(P_Material::SOURCE_VERTEX);
    m_material.setDiffuseSource(P_Material::SOURCE_VERTEX);
    m_material.setTexture(0, &m_map);
    // Comes last, and what comes even later stays out of the letters but not out of the gaps between them.
    m_material.setSortPriority(256);
    m_material.enableAlphaTest(true);
    m_material.setAlphaReference(1);
    m_material.complete();
}
