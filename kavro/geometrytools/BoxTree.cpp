#include "kavro/geometrytools/BoxTree.h"

#include <numeric>

KV_BoxTree::KV_BoxTree(std::vector<KV_Box> boxes) : m_boxes(std::move(boxes)), m_order(m_boxes.size()) {
    std::iota(m_order.begin(), m_order.end(), 0);
    m_nodes.reserve(m_boxes.size());
    if (!m_boxes.empty()) build(0, static_cast<int>(m_boxes.size()));
}

void KV_BoxTree::build(int first, int count) {
    constexpr int LeafSize = 4;
    const std::size_t at = m_nodes.size();
    KV_Box box, middles;
    const auto middleOf = [&](int i) { return m_boxes[i].low + m_boxes[i].high; }; // twice the middle
    for (int i = first; i < first + count; ++i) {
        box.include(m_boxes[m_order[i]]);
        middles.include(middleOf(m_order[i]));
    }
    m_nodes.push_back({box, 0, first, count <= LeafSize ? count : 0});
    if (count > LeafSize) {
        const M_Vector3d size = middles.high - middles.low;
        const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
        const auto begin = m_order.begin() + first;
        std::nth_element(begin, begin + count / 2, begin + count, [&](int a, int b) {
            const double atA = middleOf(a)[axis], atB = middleOf(b)[axis];
            return atA < atB || (atA == atB && a < b);
        });
        build(first, count / 2);
        build(first + count / 2, count - count / 2);
    }
    m_nodes[at].next = static_cast<int>(m_nodes.size());
}
