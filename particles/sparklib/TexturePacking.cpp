/*
 * Packs pictures into textures, the widest first. Packer goes through the sorted list once and
 * skips none: makeTexture lets a texture grow, fill lays rows into each new area, and fillRow
 * gives what is left of a row back to fill. The position in the list and the area still to be
 * placed are shared by all three.
 */
#include "particles/sparklib/TexturePacking.h"

#include <algorithm>
#include <tuple>

namespace {

// A texture grows no further when so many of its pixels would stay empty.
constexpr long long MaximumWaste = 65536 / 4;

class Packer {
public:
    explicit Packer(std::vector<PS_PackedPicture>& pictures) : m_pictures(pictures) {
        for (const PS_PackedPicture& picture : pictures) m_remainingArea += area(picture);
    }

    bool isDone() const { return m_next == m_pictures.size(); }
    PS_TextureSize makeTexture(PS_TextureSize limits, bool squareOnly);

private:
    static long long area(const PS_PackedPicture& picture) {
        return (long long)picture.width * picture.height;
    }
    void fill(int left, int top, int width, int height);
    void fillRow(int left, int top, int width);

    std::vector<PS_PackedPicture>& m_pictures;
    std::size_t m_next = 0;
    long long m_remainingArea = 0;
    int m_texture = 0;
};

// The texture starts as large as its first picture and doubles one side after the other.
PS_TextureSize Packer::makeTexture(PS_TextureSize limits, bool squareOnly) {
    // The first picture fits exactly, so each texture takes at least one and the packing comes to
    // an end.
    int width = m_pictures[m_next].width, height = m_pictures[m_next].height;
    fill(0, 0, width, height);
    for (bool widen = true; !isDone(); widen = !widen) {
        const bool widens = widen || squareOnly, heightens = !widen || squareOnly;
        // Doubling one side adds the present area once, doubling both adds it three times.
        const long long added = (long long)width * height * (squareOnly ? 3 : 1);
        // A texture of 256 x 256 would gain 65536 pixels: with 50000 still to place it grows, with
        // 40000 it would waste 25536 and stops.
        if (added - m_remainingArea >= MaximumWaste) break;
        if ((widens && width * 2 > limits.width) || (heightens && height * 2 > limits.height)) break;
        if (widens) {
            fill(width, 0, width, height);
            width *= 2;
        }
        if (heightens) {
            // The width may have doubled just above, so this strip runs below both halves.
            fill(0, height, width, height);
            height *= 2;
        }
    }
    ++m_texture;
    return {width, height};
}

// Lays rows below each other until the next picture does not fit.
void Packer::fill(int left, int top, int width, int height) {
    const int bottom = top + height;
    while (!isDone()) {
        const PS_PackedPicture& first = m_pictures[m_next];
        if (first.width > width || first.height > bottom - top) return;
        const int rowHeight = first.height;
        fillRow(left, top, width);
        top += rowHeight;
    }
}

// Pictures of one size, and smaller ones in what they leave of the row.
void Packer::fillRow(int left, int top, int width) {
    const PS_PackedPicture first = m_pictures[m_next];
    const auto continues = [&] {
        return !isDone() && m_pictures[m_next].width == first.width &&
               m_pictures[m_next].height == first.height;
    };
    for (; continues() && first.width <= width; ++m_next) {
        PS_PackedPicture& picture = m_pictures[m_next];
        picture.texture = m_texture;
        picture.x = left;
        picture.y = top;
        m_remainingArea -= area(picture);
        left += first.width;
        width -= first.width;
    }
    // In a row of 256, one picture of 128 x 128 leaves a square of 128, which takes four of 64 x
    // 64. If the same size goes on, the rest is too narrow for it and fill begins a new row.
    if (!continues()) fill(left, top, width, first.height);
}

} // namespace

std::vector<PS_TextureSize> PS_packPictures(std::vector<PS_PackedPicture>& pictures, PS_TextureSize limits,
                                            bool squareOnly) {
    // A square can be no larger than the shorter limit.
    if (squareOnly) limits.width = limits.height = std::min(limits.width, limits.height);
    // Large pictures come first so that smaller ones can fill the gaps; those of equal size keep
    // their order.
    std::stable_sort(pictures.begin(), pictures.end(), [](const auto& a, const auto& b) {
        return std::tie(a.width, a.height) > std::tie(b.width, b.height);
    });
    Packer packer(pictures);
    std::vector<PS_TextureSize> textures;
    while (!packer.isDone()) textures.push_back(packer.makeTexture(limits, squareOnly));
    return textures;
}
