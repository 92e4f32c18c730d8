#include "zoneforge/gameplay/NodeLinks.h"

#include <algorithm>
#include <cmath>

namespace zoneforge {
namespace {

constexpr std::uint16_t Removed = 0xffff;
const float SmallestCosine = std::cos(0.08726647f); // of five degrees

// Where a node's links stand in its list, by target.
using Places = std::vector<std::pair<std::uint16_t, std::uint32_t>>;

Places sortLinks(const std::vector<std::uint16_t>& links) {
    Places places;
    for (std::uint32_t i = 0; i < links.size(); ++i) places.emplace_back(links[i], i);
    std::sort(places.begin(), places.end());
    return places;
}

} // namespace

void NodeLinks::prune(const std::vector<M_Vector3>& places) {
    std::vector<Places> sorted;
    for (const std::vector<std::uint16_t>& links : m_links) sorted.push_back(sortLinks(links));
    // The link's place in the list; null when there is none any more.
    const auto find = [&](std::size_t from, std::uint16_t to) -> std::uint16_t* {
        const auto found = std::lower_bound(sorted[from].begin(), sorted[from].end(), std::pair(to, 0u));
        if (found == sorted[from].end() || found->first != to) return nullptr;
        std::uint16_t& link = m_links[from][found->second];
        return link == Removed ? nullptr : &link;
    };

    struct Way {
        std::uint16_t* link;
        std::uint16_t target;
        M_Vector3 direction;
        float length;
    };
    for (std::size_t node = 0; node < m_links.size(); ++node) {
        std::vector<Way> ways;
        for (std::uint16_t& link : m_links[node]) {
            if (link == Removed) continue;
            const M_Vector3 way = places[link] - places[node];
            ways.push_back({&link, link, M_Vector3(way).normalizeSafe(), way.length()});
        }
        // Most of those behind others go with the first way in their direction, so the list shrinks quickly.
        for (std::size_t i = 0; i < ways.size(); ++i) {
            if (*ways[i].link == Removed) continue;
            for (std::size_t j = 0; j < ways.size() && *ways[i].link != Removed; ++j) {
                if (j == i || *ways[j].link == Removed) continue;
                if (ways[i].direction.dot(ways[j].direction) <= SmallestCosine) continue;
                const bool isFarther = ways[j].length >= ways[i].length;
                const Way &far = isFarther ? ways[j] : ways[i], &near = isFarther ? ways[i] : ways[j];
                if (!find(near.target, far.target)) continue;
                *far.link = Removed;
                if (std::uint16_t* const back = find(far.target, static_cast<std::uint16_t>(node)))
                    *back = Removed;
            }
            std::size_t kept = 0;
            for (std::size_t j = 0; j < ways.size(); ++j) {
                if (*ways[j].link == Removed && j > i) continue;
                ways[kept++] = ways[j];
            }
            ways.resize(kept);
        }
    }
    for (std::vector<std::uint16_t>& links : m_links) std::erase(links, Removed);
}

} // namespace zoneforge
