#pragma once

#include "zoneforge/dds/PaletteQuantiser.h"

#include <memory>

namespace zoneforge {

// Counts the colours of a picture and merges those that lie closest together, weighted by how many pixels
// have them. Colours lie in a tree of small leaves, so that only neighbours are compared.
class ColourClusters {
public:
    void add(const PaletteColour& colour, std::int64_t pixels = 1);
    void reduceTo(std::size_t limit);
    std::size_t size() const { return m_count; }
    std::vector<PaletteColour> getColours() const;

private:
    struct Cluster {
        PaletteColour colour;
        std::int64_t pixels;
    };
    // Colours whose component is at most the threshold lie in the lower child.
    struct Node {
        std::vector<Cluster> clusters; // of a leaf
        std::size_t component = 0;
        int threshold = 0;
        std::unique_ptr<Node> lower, higher;
    };
    // Two clusters of a leaf, and how much the picture loses when they become one.
    struct Merge {
        double cost;
        Node* leaf;
        std::size_t first, second;
    };

    void insert(Node& node, const Cluster& cluster);
    static void split(Node& leaf);
    void joinSmallLeaves(Node& node);
    template <class Visitor> static void visitLeaves(Node& node, const Visitor& visitor);

    std::unique_ptr<Node> m_root = std::make_unique<Node>();
    std::size_t m_count = 0;
};

} // namespace zoneforge
