#pragma once

#include "outside/maths/Vector3.h"

#include <algorithm>
#include <cstdint>
#include <vector>

namespace zoneforge {

// Who can reach whom. Each node's list keeps the order in which its links were found.
class NodeLinks {
public:
    explicit NodeLinks(std::size_t nodes) : m_links(nodes) {
        // Thousands of lists that grow little by little slow down the tests between them.
        for (std::vector<std::uint16_t>& links : m_links) links.reserve(std::min<std::size_t>(nodes, 2048));
    }

    void add(std::size_t from, std::size_t to) { m_links[from].push_back(static_cast<std::uint16_t>(to)); }
    const std::vector<std::uint16_t>& get(std::size_t node) const { return m_links[node]; }
    void clear() { m_links.assign(m_links.size(), {}); }

    // Removes links that lead past another node, to which both ends are linked, on an almost straight way.
    void prune(const std::vector<M_Vector3>& places);

private:
    std::vector<std::vector<std::uint16_t>> m_links;
};

} // namespace zoneforge
