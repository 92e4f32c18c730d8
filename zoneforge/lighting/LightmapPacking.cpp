/*
 * Distributes images over square maps and tells where a point of an image ends up. The constructor
 * does all the placing: it opens as many full maps as the texels need at least, then takes images
 * from the end of the list and tries the full maps before the small one. When nothing fits, a
 * small map is opened, or the present one is emptied and doubled, and its images wait again.
 * mapPoint() later repeats the same padding and turning for coordinates.
 */
#include "zoneforge/lighting/LightmapPacking.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace zoneforge {
namespace {

constexpr int SmallestMap = 16;

G_Image turn(const G_Image& image) {
    // A square gains nothing by turning; the empty image tells placeIn() not to try.
    if (image.getWidth() == image.getHeight()) return {};
    G_Image turned(image.getHeight(), image.getWidth());
    for (int y = 0; y < image.getHeight(); ++y)
        for (int x = 0; x < image.getWidth(); ++x)
            turned.getPixel(image.getHeight() - 1 - y, x) = image.getPixel(x, y);
    return turned;
}

// With its last texels repeated up to whole blocks.
G_Image fillBlocks(const G_Image& image, int blockSize) {
    // With blocks of 4, 10 texels become (10 + 3) / 4 * 4 = 12.
    const auto roundUp = [blockSize](int texels) { return (texels + blockSize - 1) / blockSize * blockSize; };
    G_Image filled(roundUp(image.getWidth()), roundUp(image.getHeight()));
    for (int y = 0; y < filled.getHeight(); ++y)
        for (int x = 0; x < filled.getWidth(); ++x)
            filled.getPixel(x, y) =
                image.getPixel(std::min(x, image.getWidth() - 1), std::min(y, image.getHeight() - 1));
    return filled;
}

// Bilinear filtering reads up to half a texel beyond a point.
float keepInside(float at, int texels) {
    const float margin = 0.5f / float(texels);
    return std::clamp(at, margin, 1 - margin);
}

int texelsOf(const G_Image& image) { return image.getWidth() * image.getHeight(); }

} // namespace

LightmapPacking::LightmapPacking(const std::vector<G_Image>& images, int mapSize, int blockSize)
    : m_images(images), m_mapSize(mapSize), m_places(images.size()) {
    std::int64_t left = 0;
    std::vector<std::size_t> waiting;
    for (std::size_t i = 0; i < images.size(); ++i) {
        m_whole.push_back(fillBlocks(images[i], blockSize));
        m_turned.push_back(turn(m_whole[i]));
        left += texelsOf(m_whole[i]);
        waiting.push_back(i);
    }
    const auto addMap = [this](int size) {
        m_maps.push_back(std::make_unique<G_ImageCollection>(size, size));
    };
    const std::int64_t mapTexels = std::int64_t(mapSize) * mapSize;
    // Rounded up: 70000 texels need two maps of 256 x 256, no images need none.
    for (std::int64_t i = 0; i < (left + mapTexels - 1) / mapTexels; ++i) addMap(mapSize);

    while (!waiting.empty()) {
        const std::size_t image = waiting.back();
        waiting.pop_back();
        if (placeInFullMap(image) || (m_small >= 0 && placeIn(m_small, image))) {
            left -= texelsOf(m_whole[image]);
            continue;
        }
        waiting.push_back(image);
        if (m_small >= 0) {
            // Must come before growSmallMap(), which clears the places that tell what the small
            // map held.
            for (std::size_t i = 0; i < images.size(); ++i)
                if (m_places[i].map == m_small) left += texelsOf(m_whole[i]);
            growSmallMap(waiting);
            continue;
        }
        // The waiting image is still counted in left. With 5000 texels left the root gives 71, and
        // the side becomes 128.
        const int needed = std::max({SmallestMap, int(std::ceil(std::sqrt(double(left)))),
                                     m_whole[image].getWidth(), m_whole[image].getHeight()});
        const int size = std::min(int(std::bit_ceil(unsigned(needed))), mapSize);
        if (size < mapSize) m_small = int(m_maps.size());
        addMap(size);
    }
}

bool LightmapPacking::placeIn(int map, std::size_t image) {
    G_ImageCollection& collection = *m_maps[std::size_t(map)];
    unsigned id = collection.insert(m_whole[image]);
    const bool turned = id == G_ImageCollection::ID_None && m_turned[image].getWidth();
    if (turned) id = collection.insert(m_turned[image]);
    if (id == G_ImageCollection::ID_None) return false;
    m_places[image] = {map, id, turned};
    return true;
}

bool LightmapPacking::placeInFullMap(std::size_t image) {
    for (int map = 0; map < getMapCount(); ++map)
        if (map != m_small && placeIn(map, image)) return true;
    return false;
}

// To twice its shorter side; what it held is placed anew.
void LightmapPacking::growSmallMap(std::vector<std::size_t>& waiting) {
    std::unique_ptr<G_ImageCollection>& map = m_maps[std::size_t(m_small)];
    int width = map->getWidth(), height = map->getHeight();
    (width <= height ? width : height) *= 2;
    map = std::make_unique<G_ImageCollection>(width, height);
    for (std::size_t i = m_places.size(); i-- > 0;)
        if (m_places[i].map == m_small) {
            m_places[i] = {};
            waiting.push_back(i);
        }
    // Keeps the highest index at the back, where the constructor takes the next image.
    std::sort(waiting.begin(), waiting.end());
    if (width == m_mapSize && height == m_mapSize) m_small = -1;
}

M_Vector2 LightmapPacking::mapPoint(std::size_t image, const M_Vector2& point) const {
    const Place& place = m_places[image];
    const G_Image &own = m_images[image], &whole = m_whole[image];
    // Scales from the image to its padded form: for 10 texels padded to 12, a point at 1 is held
    // at 0.95 and becomes 9.5 / 12, the middle of the last real texel.
    M_Vector2 inside(keepInside(point.x, own.getWidth()) * float(own.getWidth()) / float(whole.getWidth()),
                     keepInside(point.y, own.getHeight()) * float(own.getHeight()) /
                         float(whole.getHeight()));
    // Follows turn(): in a 4 x 2 image the middle of texel (3, 0), at (0.875, 0.25), goes to
    // (0.75, 0.875), the middle of texel (1, 3).
    if (place.turned) inside = {1 - inside.y, inside.x};
    return m_maps[std::size_t(place.map)]->mapUV(inside, place.id);
}

} // namespace zoneforge
