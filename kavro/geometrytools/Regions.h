#pragma once

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <vector>

// Things with numbers, such as vertices, that hang together. The lowest number of a region stands for it.
class KV_Regions {
public:
    explicit KV_Regions(std::size_t count) : m_lower(count) { std::iota(m_lower.begin(), m_lower.end(), 0); }

    void join(int a, int b) {
        a = find(a);
        b = find(b);
        m_lower[std::max(a, b)] = std::min(a, b);
    }
    int find(int number) {
        while (m_lower[number] != number) number = m_lower[number] = m_lower[m_lower[number]];
        return number;
    }

private:
    std::vector<int> m_lower; // another one of the same region, or itself
};
