#include "render/drawkit/Font.h"

#include "render/dxshim/Exception.h"

#include <algorithm>
#include <vector>

static constexpr int firstGlyphRow = 2, firstPackedCode = 32;

R::Font::Font(const std::string& colourFile, const std::string& alphaFile) {
    G_Image source;
    D::Texture::loadSource(&source, colourFile, alphaFile);
    const G_Image strip(source, true);
    if (strip.getHeight() <= firstGlyphRow)
        R_throw<D::Exception_IllegalTextureSize>(strip.getWidth(), strip.getHeight());
    parseGlyphs(strip);
    buildTexture(strip);
}

void R::Font::parseGlyphs(const G_Image& strip) {
    const auto isBlack = [&](int x) {
        const G_Color& pixel = strip.getPixel(x, 0);
        return pixel.r == 0 && pixel.g == 0 && pixel.b == 0;
    };
    int x = 0;
    for (Glyph& glyph : m_glyphs) {
        while (x < strip.getWidth() && isBlack(x)) ++x;
        if (x == strip.getWidth()) return;
        glyph.x = x;
        while (x < strip.getWidth() && !isBlack(x)) ++x;
        glyph.width = x - glyph.x + 1;
    }
}

// Rows of equal height take the glyphs, the widest first, each into the row that is filled least. A texture
// that turns out too small is doubled and filled anew.
void R::Font::buildTexture(const G_Image& strip) {
    const int glyphHeight = strip.getHeight() - firstGlyphRow;
    struct Place {
        Glyph* glyph;
        int x, y;
    };
    std::vector<Place> places;
    for (std::size_t code = firstPackedCode; code < m_glyphs.size(); ++code)
        if (m_glyphs[code].width > 1) places.push_back({&m_glyphs[code], 0, 0});
    std::stable_sort(places.begin(), places.end(),
                     [](const Place& a, const Place& b) { return a.glyph->width > b.glyph->width; });

    std::vector<int> fills;
    const auto fillRows = [&](int height) {
        fills.assign(std::size_t(height / (glyphHeight + 1)), 0);
        if (fills.empty()) return false;
        for (Place& place : places) {
            const auto row = std::min_element(fills.begin(), fills.end());
            place.x = *row;
            place.y = int(row - fills.begin()) * (glyphHeight + 1);
            *row += place.glyph->width + 1;
            if (*row > height) return false;
        }
        return true;
    };
    int height = 32, width = 32;
    while (!fillRows(height)) {
        height *= 2;
        if (!D::Texture::isLegalTextureSize(height)) R_throw<D::Exception_IllegalTextureSize>(height, height);
    }
    while (width < *std::max_element(fills.begin(), fills.end())) width *= 2;

    G_Image image(width, height);
    for (const Place& place : places) {
        Glyph& glyph = *place.glyph;
        // The last glyph may reach over the edge of the strip by its one further column.
        const int columns = std::min(glyph.width, strip.getWidth() - glyph.x);
        for (int y = 0; y < glyphHeight; ++y)
            std::copy_n(&strip.getPixel(glyph.x, firstGlyphRow + y), columns,
                        &image.getPixel(place.x, place.y + y));
        // From texel centre to texel centre, as the device lays pixels.
        const auto at = [&](int x, int y) {
            return M_Vector2((float(x) + 0.5f) / float(width), (float(y) + 0.5f) / float(height));
        };
        glyph.topLeft = at(place.x, place.y);
        glyph.bottomRight = at(place.x + glyph.width, place.y + glyphHeight);
    }
    m_texture.emplace(&image, true, 1);
}

void R::Font::getGlyphUV(char c, M_Vector2& topLeft, M_Vector2& bottomRight) const {
    topLeft = glyph(c).topLeft;
    bottomRight = glyph(c).bottomRight;
}

void R::Font::getGlyphSize(char c, M_Vector2& size) const {
    const M_Vector2 covered = glyph(c).bottomRight - glyph(c).topLeft;
    size = {covered.x * float(m_texture->getWidth()) / 1024, covered.y * float(m_texture->getHeight()) / 768};
}

float R::Font::getLineHeight() const {
    M_Vector2 size;
    getGlyphSize(' ', size);
    return size.y;
}
