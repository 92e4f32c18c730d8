#pragma once

#include "zoneforge/dds/PaletteQuantiser.h"

namespace zoneforge {

// Finds the colour of a palette that is closest to another one, through a tree over the palette.
class NearestColour {
public:
    // Of 1 to 256 colours.
    explicit NearestColour(const std::vector<PaletteColour>& palette);
    std::uint8_t find(const PaletteColour& colour) const;

private:
    struct Entry {
        PaletteColour colour;
        std::uint8_t index;
    };
    struct Node {
        PaletteColour lowest, highest;
        std::size_t begin, end;
        std::size_t children = 0; // the first of two, 0 for a leaf
    };
    struct Found {
        int distance;
        std::uint8_t index;
    };

    void build(std::size_t node);
    void search(const Node& node, const PaletteColour& colour, Found& best) const;

    std::vector<Entry> m_entries;
    std::vector<Node> m_nodes;
};

} // namespace zoneforge
