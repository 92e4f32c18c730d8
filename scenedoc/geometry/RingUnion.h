#pragma once

#include <algorithm>
#include <vector>

// A corner of one of two rings that are joined.
struct RingCorner {
    int ring, corner;
};

// The outline of two convex rings that share a side, which they run along in opposite directions. `inA` gives
// for a corner of b its place in a, or -1; `inB` the reverse. Rings that share nothing give the first one's
// outline.
template <class InA, class InB>
std::vector<RingCorner> uniteRings(int sizeA, int sizeB, const InA& inA, const InB& inB) {
    const int sizes[2] = {sizeA, sizeB};
    const auto twin = [&](const RingCorner& at) { return at.ring == 0 ? inB(at.corner) : inA(at.corner); };

    // From a shared corner the walk could close at once, around nothing but the shared side.
    RingCorner start = {0, 0};
    while (start.corner < sizeA && twin(start) >= 0) ++start.corner;
    if (start.corner == sizeA) {
        start = {1, 0};
        while (start.corner < sizeB && twin(start) >= 0) ++start.corner;
        if (start.corner == sizeB) start = {0, 0};
    }

    std::vector<RingCorner> outline;
    RingCorner at = start;
    do {
        // Both rings have the corner: the other one leads away from the shared side.
        if (const int other = twin(at); other >= 0 && !outline.empty()) at = {1 - at.ring, other};
        outline.push_back(at);
        at.corner = (at.corner + 1) % sizes[at.ring];
    } while ((at.ring != start.ring || at.corner != start.corner) &&
             outline.size() < static_cast<std::size_t>(sizeA + sizeB));
    return outline;
}
