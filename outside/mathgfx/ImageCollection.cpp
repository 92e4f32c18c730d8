/*
 * Packs many small images into one large picture and maps their texture coordinates into it. The
 * list of free rectangles starts with the whole area; insert takes the best fitting one and puts
 * back what is left over. Entries are kept in the order they came, and an id is the position in
 * that list plus one.
 */
#include "outside/mathgfx/ImageCollection.h"

#include <limits>

G_ImageCollection::G_ImageCollection(int width, int height) : m_width(width), m_height(height) {
    if (width <= 0 || height <= 0 || width > std::numeric_limits<int>::max() / height)
        R_throw<G_ImageException_IllegalSize>(width, height);
    m_unusedTexels = width * height;
    m_free.push_back({0, 0, width, height});
}

unsigned G_ImageCollection::insert(int width, int height) {
    if (width <= 0 || height <= 0) return ID_None;

    // How many times the wanted area a free rectangle holds; an exact fit beats everything.
    const auto score = [=](const Entry& free) -> long long {
        if (free.width() == width && free.height() == height) return 1;
        // The lower score wins. For 10 x 10, a free 10 x 15 scores 2 + 1 = 3 and a free 20 x 20
        // scores 2 + 4 = 6.
        return 2 + (long long)free.width() * free.height() / ((long long)width * height);
    };
    auto best = m_free.rend();
    // Goes from the newest rectangle to the oldest; on equal scores the newer one stays.
    for (auto free = m_free.rbegin(); free != m_free.rend(); ++free)
        if (width <= free->width() && height <= free->height() &&
            (best == m_free.rend() || score(*free) < score(*best)))
            best = free;
    if (best == m_free.rend()) return ID_None;

    // `room` is a copy because the erase below ends the life of what `best` points to.
    const Entry room = *best, entry = {room.x0, room.y0, room.x0 + width, room.y0 + height};
    m_free.erase(std::next(best).base());
    // Up to three pieces remain. A 30 x 20 entry in a room of 100 x 50 leaves 30 x 30 below, 70 x
    // 20 beside and 70 x 30 at the corner.
    const bool below = entry.y1 < room.y1, beside = entry.x1 < room.x1;
    if (below) m_free.push_back({entry.x0, entry.y1, entry.x1, room.y1});
    if (beside) m_free.push_back({entry.x1, entry.y0, room.x1, entry.y1});
    if (below && beside) m_free.push_back({entry.x1, entry.y1, room.x1, room.y1});
    m_entries.push_back(entry);
    m_unusedTexels -= width * height;
    return unsigned(m_entries.size());
}

unsigned G_ImageCollection::insert(const G_Image& image) {
    const unsigned id = insert(image.getWidth(), image.getHeight());
    if (id != ID_None) {
        // Called for its effect: it creates the picture if there is none yet, and the copy needs
        // its pixels.
        getImage();
        m_image.copy(image, m_entries[id - 1].x0, m_entries[id - 1].y0);
    }
    return id;
}

const G_ImageCollection::Entry* G_ImageCollection::getEntry(unsigned id) const {
    // An id of 0 wraps to the largest unsigned number and so fails the same comparison as one that
    // is too high.
    return id - 1 < m_entries.size() ? &m_entries[id - 1] : nullptr;
}

M_Vector2 G_ImageCollection::mapUV(const M_Vector2& uv, unsigned id) const {
    const Entry* entry = getEntry(id);
    if (!entry) R_throw<G_ImageCollectionException_NoSuchID>(id);
    // For an entry 64 wide at x0 = 32 in a picture 256 wide, u = 0.5 becomes (32 + 32) / 256 =
    // 0.25.
    return {float((entry->width() * double(uv.x) + entry->x0) / m_width),
            float((entry->height() * double(uv.y) + entry->y0) / m_height)};
}

const G_Image& G_ImageCollection::getImage() const {
    // The pixels are allocated on first use, so a collection that just hands out places does
    // without them.
    if (!m_image.getPixels()) m_image = G_Image(m_width, m_height);
    return m_image;
}
