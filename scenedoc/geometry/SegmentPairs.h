#pragma once

#include "outside/maths/Vector2.h"

#include <algorithm>
#include <cstddef>
#include <vector>

// Calls with the numbers i < j of every pair of segments whose bounding boxes come within a margin of each
// other, and ends when a call answers false. `ends(i, end)` gives a segment's points.
template <class Ends, class Function>
bool forEachNearPair(std::size_t count, double margin, const Ends& ends, Function&& function) {
    using Point = M_Vector2d;
    struct Span {
        double start, end; // across the sweep
        Point low, high;
        std::size_t segment;
    };
    std::vector<Span> spans;
    spans.reserve(count);
    for (std::size_t i = 0; i < count; ++i) {
        const Point &a = ends(i, 0), &b = ends(i, 1);
        // The sweep runs askew, since the sides of rooms stand in rows along both axes.
        const double atA = a.x * 0.8 + a.y * 0.6, atB = b.x * 0.8 + b.y * 0.6;
        spans.push_back({std::min(atA, atB),
                         std::max(atA, atB) + 2 * margin,
                         {std::min(a.x, b.x), std::min(a.y, b.y)},
                         {std::max(a.x, b.x) + margin, std::max(a.y, b.y) + margin},
                         i});
    }
    const bool sorted = count > 32; // for a few, looking at all pairs is quicker
    if (sorted)
        std::sort(spans.begin(), spans.end(), [](const Span& a, const Span& b) { return a.start < b.start; });
    for (auto one = spans.begin(); one != spans.end(); ++one)
        for (auto other = one + 1; other != spans.end() && !(sorted && other->start > one->end); ++other)
            if (one->low.x <= other->high.x && other->low.x <= one->high.x && one->low.y <= other->high.y &&
                other->low.y <= one->high.y &&
                !function(std::min(one->segment, other->segment), std::max(one->segment, other->segment)))
                return false;
    return true;
}
