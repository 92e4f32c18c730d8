/*
 * Cuts a font strip into glyphs and packs them into a texture picture. findGlyphs reads the marker
 * row and notes where each glyph starts; pack sorts these places, assigns positions with fillRows
 * until a size fits, and then copies the pixels.
 */
#include "outside/mathgfx/Glyphs.h"

#include <algorithm>
#include <vector>

namespace {

// Keeps the start in the strip, as the glyph's own x is for the picture. The pointer leads into
// the glyph table, so sorting places leaves the codes where they are.
struct Place {
    G_Glyphs::Glyph* glyph;
    int stripX;
};

} // namespace

static constexpr int firstPackedCode = ' ';

static std::vector<Place> findGlyphs(const G_Image& strip, std::array<G_Glyphs::Glyph, 256>& glyphs) {
    const auto isBlack = [&](int x) {
        const G_Color& pixel = strip.getPixel(x, 0);
        return pixel.r == 0 && pixel.g == 0 && pixel.b == 0;
    };
    std::vector<Place> places;
    int x = 0;
    for (int code = 0; code < 256; ++code) {
        while (x < strip.getWidth() && isBlack(x)) ++x;
        if (x == strip.getWidth()) break;
        const int start = x;
        while (x < strip.getWidth() && !isBlack(x)) ++x;
        // Runs for codes below the space are passed over, but they must be read to keep the count
        // of codes right.
        if (code < firstPackedCode) continue;
        // One column more than the run: black up to column 4 and again from 12 gives start 5 and
        // width 8.
        glyphs[code].width = x - start + 1;
        places.push_back({&glyphs[code], start});
    }
    return places;
}

// Rows of equal height take the glyphs, the widest first, each into the row that is filled least. A picture
// that turns out too small is doubled and filled anew.
G_Image G_Glyphs::pack(const G_Image& strip, int largestEdge) {
    m_glyphs = {};
    m_height = std::max(strip.getHeight() - FIRST_ROW, 0);
    if (m_height == 0) return {};
    std::vector<Place> places = findGlyphs(strip, m_glyphs);
    std::stable_sort(places.begin(), places.end(),
                     [](const Place& a, const Place& b) { return a.glyph->width > b.glyph->width; });

    std::vector<int> fills;
    const auto fillRows = [&](int height) {
        // One free line goes below each row and one free column after each glyph. Glyphs 12 high
        // in a height of 32 give 32 / 13 = 2 rows.
        fills.assign(std::size_t(height / (m_height + 1)), 0);
        if (fills.empty()) return false;
        for (const Place& place : places) {
            const auto row = std::min_element(fills.begin(), fills.end());
            place.glyph->x = *row;
            place.glyph->y = int(row - fills.begin()) * (m_height + 1);
            *row += place.glyph->width + 1;
            // Rows may be no longer than the picture is high. The width, doubled from 32
            // afterwards, therefore ends no larger than the height.
            if (*row > height) return false;
        }
        return true;
    };
    int height = 32, width = 32;
    while (!fillRows(height)) {
        height *= 2;
        if (height > largestEdge) return {};
    }
    while (width < *std::max_element(fills.begin(), fills.end())) width *= 2;

    G_Image picture(width, height);
    picture.setAlpha(strip.hasAlpha());
    for (const Place& place : places) {
        // The last glyph may reach over the edge of the strip by its one further column.
        const int columns = std::min(place.glyph->width, strip.getWidth() - place.stripX);
        for (int y = 0; y < m_height; ++y)
            std::copy_n(&strip.getPixel(place.stripX, FIRST_ROW + y), columns,
                        &picture.getPixel(place.glyph->x, place.glyph->y + y));
    }
    return picture;
}
