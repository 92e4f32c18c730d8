/*
 * Answers nearest-colour queries over four channels with a box tree that stays unchanged once it
 * is built. The constructor numbers the palette's entries, and build halves them again and again,
 * giving each node the tight box around its own colours. find walks down from the root and skips a
 * box that lies farther away than the best entry so far. Equal distances go to the lowest palette
 * index, so the result does not depend on the shape of the tree.
 */
#include "zoneforge/dds/NearestColour.h"

#include <algorithm>
#include <limits>

namespace zoneforge {
namespace {

constexpr std::size_t LeafSize = 4;

// Squared distance, 0 inside the box. A 10 in a channel where the box spans 20 to 30 adds 100.
// With both corners at one colour it is the distance between two colours, which search uses for
// entries.
int distanceToBox(const PaletteColour& colour, const PaletteColour& lowest, const PaletteColour& highest) {
    int sum = 0;
    for (std::size_t c = 0; c < 4; ++c) {
        const int outside = colour[c] - std::clamp(colour[c], lowest[c], highest[c]);
        sum += outside * outside;
    }
    return sum;
}

} // namespace

NearestColour::NearestColour(const std::vector<PaletteColour>& palette) {
    for (std::size_t i = 0; i < palette.size(); ++i) m_entries.push_back({palette[i], std::uint8_t(i)});
    m_nodes.push_back({{}, {}, 0, m_entries.size()});
    build(0);
}

void NearestColour::build(std::size_t at) {
    // A copy and not a reference, because the pushes below and in the recursion can move the
    // vector's contents. It is stored back at the end.
    Node node = m_nodes[at];
    node.lowest = node.highest = m_entries[node.begin].colour;
    for (std::size_t i = node.begin; i < node.end; ++i)
        for (std::size_t c = 0; c < 4; ++c) {
            node.lowest[c] = std::min(node.lowest[c], m_entries[i].colour[c]);
            node.highest[c] = std::max(node.highest[c], m_entries[i].colour[c]);
        }
    if (node.end - node.begin > LeafSize) {
        std::size_t widest = 0;
        for (std::size_t c = 1; c < 4; ++c)
            if (node.highest[c] - node.lowest[c] > node.highest[widest] - node.lowest[widest]) widest = c;
        const std::size_t middle = (node.begin + node.end) / 2;
        const auto entry = [&](std::size_t i) { return m_entries.begin() + std::ptrdiff_t(i); };
        std::nth_element(
            entry(node.begin), entry(middle), entry(node.end), [&](const Entry& a, const Entry& b) {
                return std::pair(a.colour[widest], a.index) < std::pair(b.colour[widest], b.index);
            });
        // The root holds place 0 and is no one's child, which frees 0 to mark a leaf.
        node.children = m_nodes.size();
        m_nodes.push_back({{}, {}, node.begin, middle});
        m_nodes.push_back({{}, {}, middle, node.end});
        build(node.children);
        build(node.children + 1);
    }
    m_nodes[at] = node;
}

void NearestColour::search(const Node& node, const PaletteColour& colour, Found& best) const {
    if (!node.children) {
        for (std::size_t i = node.begin; i < node.end; ++i) {
            const Entry& entry = m_entries[i];
            const int distance = distanceToBox(colour, entry.colour, entry.colour);
            if (distance < best.distance || (distance == best.distance && entry.index < best.index))
                best = {distance, entry.index};
        }
        return;
    }
    const Node *nearer = &m_nodes[node.children], *farther = nearer + 1;
    int near = distanceToBox(colour, nearer->lowest, nearer->highest);
    int far = distanceToBox(colour, farther->lowest, farther->highest);
    if (far < near) {
        std::swap(nearer, farther);
        std::swap(near, far);
    }
    // Equality has to go on, since a box at the best distance may hold an equal match with a lower
    // index.
    if (near <= best.distance) search(*nearer, colour, best);
    if (far <= best.distance) search(*farther, colour, best);
}

std::uint8_t NearestColour::find(const PaletteColour& colour) const {
    Found best{std::numeric_limits<int>::max(), 255};
    search(m_nodes[0], colour, best);
    return best.index;
}

} // namespace zoneforge
