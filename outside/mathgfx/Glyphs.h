#pragma once

#include "outside/mathgfx/Image.h"

#include <array>

// The glyphs of a bitmap font: read from a strip, in which they stand side by side, and packed into a picture
// that can be a texture.
//
// The strip's first row marks them in the order of their codes, from 0 on: each is a run of pixels that are
// not black and reaches one column further than its run. The glyphs themselves stand from the third row down.
class G_Glyphs {
public:
    // Where it lies in the picture. The width is 0 for a code that is not in it, as those below the space.
    struct Glyph {
        int x = 0, y = 0, width = 0;
    };

    static constexpr int FIRST_ROW = 2;

    // The picture's edges are powers of two; it is empty when that of the largest edge has not enough room.
    G_Image pack(const G_Image& strip, int largestEdge);

    const Glyph& operator[](char code) const { return m_glyphs[static_cast<unsigned char>(code)]; }
    int getHeight() const { return m_height; } // of each glyph

private:
    std::array<Glyph, 256> m_glyphs;
    int m_height = 0;
};
