#include "zoneforge/dds/ColourClusters.h"

#include <algorithm>

namespace zoneforge {
namespace {

constexpr std::size_t LeafSize = 8, SmallLeaf = 4;

} // namespace

void ColourClusters::add(const PaletteColour& colour, std::int64_t pixels) {
    insert(*m_root, {colour, pixels});
}

void ColourClusters::insert(Node& root, const Cluster& cluster) {
    Node* node = &root;
    for (;;) {
        while (node->lower)
            node =
                cluster.colour[node->component] <= node->threshold ? node->lower.get() : node->higher.get();
        for (Cluster& known : node->clusters)
            if (known.colour == cluster.colour) {
                known.pixels += cluster.pixels;
                return;
            }
        if (node->clusters.size() < LeafSize) break;
        split(*node);
    }
    node->clusters.push_back(cluster);
    ++m_count;
}

void ColourClusters::split(Node& leaf) {
    int widest = -1;
    for (std::size_t c = 0; c < 4; ++c) {
        const auto [low, high] = std::minmax_element(
            leaf.clusters.begin(), leaf.clusters.end(),
            [&](const Cluster& a, const Cluster& b) { return a.colour[c] < b.colour[c]; });
        if (high->colour[c] - low->colour[c] <= widest) continue;
        widest = high->colour[c] - low->colour[c];
        leaf.component = c;
        leaf.threshold = (high->colour[c] + low->colour[c]) / 2;
    }
    leaf.lower = std::make_unique<Node>();
    leaf.higher = std::make_unique<Node>();
    for (const Cluster& cluster : leaf.clusters)
        (cluster.colour[leaf.component] <= leaf.threshold ? leaf.lower : leaf.higher)
            ->clusters.push_back(cluster);
    leaf.clusters.clear();
}

template <class Visitor> void ColourClusters::visitLeaves(Node& node, const Visitor& visitor) {
    if (!node.lower) return visitor(node);
    visitLeaves(*node.lower, visitor);
    visitLeaves(*node.higher, visitor);
}

void ColourClusters::joinSmallLeaves(Node& node) {
    if (!node.lower) return;
    joinSmallLeaves(*node.lower);
    joinSmallLeaves(*node.higher);
    const auto isSmall = [](const Node& child) { return !child.lower && child.clusters.size() < SmallLeaf; };
    if (!isSmall(*node.lower) && !isSmall(*node.higher)) return;
    if (!isSmall(*node.lower)) std::swap(node.lower, node.higher);
    const std::vector<Cluster> moved = std::move(node.lower->clusters);
    Node sibling = std::move(*node.higher);
    node = std::move(sibling);
    m_count -= moved.size();
    for (const Cluster& cluster : moved) insert(node, cluster);
}

void ColourClusters::reduceTo(std::size_t limit) {
    while (m_count > limit) {
        joinSmallLeaves(*m_root);
        std::vector<Merge> merges;
        visitLeaves(*m_root, [&](Node& leaf) {
            Merge cheapest{0, nullptr, 0, 0};
            for (std::size_t i = 0; i < leaf.clusters.size(); ++i)
                for (std::size_t j = i + 1; j < leaf.clusters.size(); ++j) {
                    const Cluster &a = leaf.clusters[i], &b = leaf.clusters[j];
                    double distance = 0;
                    for (std::size_t c = 0; c < 4; ++c)
                        distance += double(a.colour[c] - b.colour[c]) * double(a.colour[c] - b.colour[c]);
                    const double cost =
                        double(a.pixels) * double(b.pixels) / double(a.pixels + b.pixels) * distance;
                    if (!cheapest.leaf || cost < cheapest.cost) cheapest = {cost, &leaf, i, j};
                }
            if (cheapest.leaf) merges.push_back(cheapest);
        });
        // Only the cheaper half, since merging makes others cheaper than the rest.
        const std::size_t wanted = std::min(m_count - limit, std::max<std::size_t>(merges.size() / 2, 1));
        std::stable_sort(merges.begin(), merges.end(),
                         [](const Merge& a, const Merge& b) { return a.cost < b.cost; });
        for (std::size_t i = 0; i < wanted; ++i) {
            const auto& [cost, leaf, first, second] = merges[i];
            Cluster& kept = leaf->clusters[first];
            const Cluster gone = leaf->clusters[second];
            for (std::size_t c = 0; c < 4; ++c)
                kept.colour[c] = int((kept.pixels * kept.colour[c] + gone.pixels * gone.colour[c]) /
                                     (kept.pixels + gone.pixels));
            kept.pixels += gone.pixels;
            leaf->clusters.erase(leaf->clusters.begin() + std::ptrdiff_t(second));
            --m_count;
        }
    }
}

std::vector<PaletteColour> ColourClusters::getColours() const {
    std::vector<PaletteColour> colours;
    visitLeaves(*m_root, [&](const Node& leaf) {
        for (const Cluster& cluster : leaf.clusters) colours.push_back(cluster.colour);
    });
    return colours;
}

} // namespace zoneforge
