#include "kavro/geometrytools/BoxTree.h"

#include <cstdint>

namespace {

// Spreads ten bits so that there is room for two others after each.
std::uint32_t spread(std::uint32_t bits) {
    bits = (bits | bits << 16) & 0x030000FF;
    bits = (bits | bits << 8) & 0x0300F00F;
    bits = (bits | bits << 4) & 0x030C30C3;
    return (bits | bits << 2) & 0x09249249;
}

} // namespace

// The boxes come into the order of a curve that fills space: what lies together there lies together in the
// row, and its halves make a tree.
KV_BoxTree::KV_BoxTree(const std::vector<KV_Box>& boxes) {
    if (boxes.empty()) return;
    KV_Box middles;
    const auto middleOf = [](const KV_Box& box) { return box.low + box.high; }; // twice the middle
    for (const KV_Box& box : boxes) middles.include(middleOf(box));
    const M_Vector3d size = middles.high - middles.low;
    const double cell = std::max({size.x, size.y, size.z}) / 1023;
    std::vector<std::pair<std::uint32_t, int>> order;
    order.reserve(boxes.size());
    for (const KV_Box& box : boxes) {
        const M_Vector3d at = middleOf(box) - middles.low;
        std::uint32_t place = 0;
        for (int axis = 0; axis < 3; ++axis)
            place |= spread(cell > 0 ? static_cast<std::uint32_t>(at[axis] / cell) : 0) << axis;
        order.emplace_back(place, static_cast<int>(order.size()));
    }
    std::sort(order.begin(), order.end());
    m_boxes.reserve(boxes.size());
    for (const auto& [place, number] : order) m_boxes.push_back({boxes[number], number});
    m_nodes.reserve(boxes.size());
    build(0, static_cast<int>(boxes.size()));
}

KV_Box KV_BoxTree::build(int first, int count) {
    constexpr int LeafSize = 4;
    const std::size_t at = m_nodes.size();
    m_nodes.push_back({{}, 0, first, count <= LeafSize ? count : 0});
    KV_Box box;
    if (count > LeafSize) {
        box = build(first, count / 2);
        box.include(build(first + count / 2, count - count / 2));
    } else {
        for (int i = first; i < first + count; ++i) box.include(m_boxes[i].box);
    }
    m_nodes[at].box = box;
    m_nodes[at].next = static_cast<int>(m_nodes.size());
    return box;
}
