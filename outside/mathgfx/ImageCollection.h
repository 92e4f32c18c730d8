#pragma once

#include "outside/mathgfx/Image.h"
#include "outside/mathgfx/ImageException.h"
#include "outside/maths/Vector2.h"

#include <optional>
#include <vector>

class G_ImageCollectionException_NoSuchID : public G_ImageException {
public:
    explicit G_ImageCollectionException_NoSuchID(unsigned id) {
        setError("The image collection holds no image %u", id);
    }
};

// Packs rectangles into one of a given size: many lightmaps into one texture.
//
// Each insertion takes the free rectangle that fits best and cuts what is left of it into up to three. That
// wastes little when the large ones come first.
class G_ImageCollection {
public:
    static constexpr unsigned ID_None = 0;

    // Half-open: x1 and y1 lie just outside.
    struct Entry {
        int x0, y0, x1, y1;
        int width() const { return x1 - x0; }
        int height() const { return y1 - y0; }
    };

    G_ImageCollection(int width, int height);

    int getWidth() const { return m_width; }
    int getHeight() const { return m_height; }
    int getUnusedTexels() const { return m_unusedTexels; }

    // Takes room and returns its number, or ID_None when there is none left of that size.
    unsigned insert(int width, int height);
    // The same, and draws the image there.
    unsigned insert(const G_Image& image);

    // Null for an unknown number.
    const Entry* getEntry(unsigned id) const;
    // Coordinates (0 to 1) within an entry become those within the whole.
    M_Vector2 mapUV(const M_Vector2& uv, unsigned id) const;

    // The whole picture, black and transparent where nothing was drawn.
    const G_Image& getImage() const;

private:
    int m_width, m_height;
    int m_unusedTexels;
    std::vector<Entry> m_free;    // the newest last
    std::vector<Entry> m_entries; // by number, from 1
    mutable G_Image m_image;      // made when it is first needed: some collections only pack
};
