#include "zoneforge/gameplay/NodeLinks.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numeric>
#include <utility>

namespace zoneforge {
namespace {

constexpr std::uint16_t Removed = 0xffff;
const float SmallestCosine = std::cos(0.08726647f); // of five degrees

// A node's links as they were found, by target.
class Targets {
public:
    explicit Targets(const std::vector<std::uint16_t>& links) : m_targets(links) {
        if (std::is_sorted(links.begin(), links.end())) return; // most are
        m_places.resize(links.size());
        std::iota(m_places.begin(), m_places.end(), 0u);
        std::sort(m_places.begin(), m_places.end(),
                  [&](std::uint32_t a, std::uint32_t b) { return links[a] < links[b]; });
        for (std::size_t i = 0; i < links.size(); ++i) m_targets[i] = links[m_places[i]];
    }

    // The link's place in the node's list, or -1.
    int find(std::uint16_t target) const {
        if (m_targets.empty() || target < m_targets.front()) return -1;
        // Numbers without gaps would end here, and in an open room only the node's own is missing.
        const std::size_t end = std::min<std::size_t>(target - m_targets.front() + 1u, m_targets.size());
        std::size_t at = end - 1;
        if (m_targets[at] != target && at > 0) --at;
        if (m_targets[at] != target)
            at = std::size_t(
                std::lower_bound(m_targets.begin(), m_targets.begin() + std::ptrdiff_t(end), target) -
                m_targets.begin());
        if (at == end || m_targets[at] != target) return -1;
        return int(m_places.empty() ? at : m_places[at]);
    }

private:
    std::vector<std::uint16_t> m_targets;
    std::vector<std::uint32_t> m_places; // empty when they are sorted as they are
};

struct Way {
    std::uint16_t* link;
    std::uint16_t target;
    M_Vector3 direction;
    float length;
};

// The ways from a node by their direction, seen from above. Those within five degrees of each other lie in
// the same cell or in neighbours.
class Directions {
public:
    void sort(const std::vector<Way>& ways) {
        m_starts.fill(0);
        for (const Way& way : ways) ++m_starts[cellOf(way) + 1];
        std::partial_sum(m_starts.begin(), m_starts.end(), m_starts.begin());
        std::array<std::uint32_t, Side* Side + 1> next = m_starts;
        m_ways.resize(ways.size());
        for (std::size_t i = 0; i < ways.size(); ++i) m_ways[next[cellOf(ways[i])]++] = std::uint32_t(i);
    }
    template <class Function> void visitNear(const Way& way, Function&& function) const {
        const std::size_t cell = cellOf(way);
        for (const std::size_t row : {cell - Side, cell, cell + Side})
            for (std::uint32_t i = m_starts[row - 1]; i < m_starts[row + 2]; ++i) function(m_ways[i]);
    }

private:
    static constexpr std::size_t Side = 23; // of a tenth each, with an empty one around them

    static std::size_t cellOf(const Way& way) {
        return (1 + std::size_t((way.direction.x + 1) * 10)) * Side + 1 +
               std::size_t((way.direction.z + 1) * 10);
    }

    std::array<std::uint32_t, Side * Side + 1> m_starts;
    std::vector<std::uint32_t> m_ways;
};

} // namespace

void NodeLinks::prune(const std::vector<M_Vector3>& places) {
    const std::vector<Targets> targets(m_links.begin(), m_links.end());
    // The link's place in the list; null when there is none any more.
    const auto find = [&](std::size_t from, std::uint16_t to) -> std::uint16_t* {
        const int place = targets[from].find(to);
        if (place < 0) return nullptr;
        std::uint16_t& link = m_links[from][std::size_t(place)];
        return link == Removed ? nullptr : &link;
    };

    std::vector<Way> ways;
    Directions directions;
    std::vector<std::uint64_t> beside; // a bit for each way
    for (std::size_t node = 0; node < m_links.size(); ++node) {
        ways.clear();
        for (std::uint16_t& link : m_links[node]) {
            if (link == Removed) continue;
            const M_Vector3 way = places[link] - places[node];
            const float length = way.length();
            ways.push_back({&link, link, way * (length == 0 ? 0 : 1 / length), length});
        }
        directions.sort(ways);
        beside.assign(ways.size() / 64 + 1, 0);
        for (std::size_t i = 0; i < ways.size(); ++i) {
            if (*ways[i].link == Removed) continue;
            directions.visitNear(ways[i], [&](std::uint32_t j) {
                if (j != i && *ways[j].link != Removed &&
                    ways[i].direction.dot(ways[j].direction) > SmallestCosine)
                    beside[j / 64] |= std::uint64_t(1) << j % 64;
            });
            bool isGone = false;
            for (std::size_t word = 0; word < beside.size(); ++word)
                for (std::uint64_t bits = std::exchange(beside[word], 0); bits && !isGone; bits &= bits - 1) {
                    const std::size_t j = word * 64 + std::size_t(std::countr_zero(bits));
                    const bool isFarther = ways[j].length >= ways[i].length;
                    const Way &far = isFarther ? ways[j] : ways[i], &near = isFarther ? ways[i] : ways[j];
                    if (!find(near.target, far.target)) continue;
                    *far.link = Removed;
                    if (std::uint16_t* const back = find(far.target, static_cast<std::uint16_t>(node)))
                        *back = Removed;
                    isGone = !isFarther;
                }
        }
    }
    for (std::vector<std::uint16_t>& links : m_links) std::erase(links, Removed);
}

} // namespace zoneforge
