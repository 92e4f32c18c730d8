#pragma once

#include "outside/mathgfx/ImageCollection.h"

#include <memory>
#include <vector>

namespace zoneforge {

// Packs images into maps of a size; the last ones become smaller where little is left.
class LightmapPacking {
public:
    // The last image is placed first: large ones belong there. None is larger than the map.
    // Compressed maps hold blocks of texels, which no two images may share.
    LightmapPacking(const std::vector<G_Image>& images, int mapSize, int blockSize = 1);

    int getMapCount() const { return int(m_maps.size()); }
    const G_ImageCollection& getMap(int index) const { return *m_maps[std::size_t(index)]; }

    struct Place {
        int map = -1;
        unsigned id = 0;
        bool turned = false; // by a quarter
    };
    const Place& getPlace(std::size_t image) const { return m_places[image]; }
    // Where a point of an image, 0 to 1, lies in its map. It keeps so far from the image's border that no
    // neighbour shines in.
    M_Vector2 mapPoint(std::size_t image, const M_Vector2& point) const;

private:
    bool placeIn(int map, std::size_t image);
    bool placeInFullMap(std::size_t image);
    void growSmallMap(std::vector<std::size_t>& waiting);

    const std::vector<G_Image>& m_images;
    std::vector<G_Image> m_whole, m_turned; // as many blocks as they need, as they are and turned
    const int m_mapSize;
    std::vector<std::unique_ptr<G_ImageCollection>> m_maps;
    std::vector<Place> m_places;
    int m_small = -1; // the map that still grows, or none
};

} // namespace zoneforge
