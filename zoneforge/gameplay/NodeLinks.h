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

    // Removes those for which isKept(from, to) is false. True when there were any.
    template <class Function> bool keepOnly(Function&& isKept) {
        std::size_t removed = 0;
        for (std::size_t from = 0; from < m_links.size(); ++from)
            removed += std::erase_if(m_links[from], [&](std::uint16_t to) { return !isKept(from, to); });
        return removed > 0;
    }
    // Removes links that lead past another node, to which both ends are linked, on an almost straight way.
    void prune(const std::vector<M_Vector3>& places);

private:
    std::vector<std::vector<std::uint16_t>> m_links;
};

} // namespace zoneforge
