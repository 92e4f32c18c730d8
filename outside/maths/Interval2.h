#pragma once

#include <algorithm>

// A stretch of a line, from its minimum to its maximum.
template <class T> struct M_Interval2Template {
    T minimum = 0, maximum = 0;

    constexpr bool operator==(const M_Interval2Template&) const = default;

    // False, with `common` untouched, when the two have no more than an end in common.
    static constexpr bool intersect(const M_Interval2Template& a, const M_Interval2Template& b,
                                    M_Interval2Template& common) {
        if (a.maximum <= b.minimum || b.maximum <= a.minimum) return false;
        common = {std::max(a.minimum, b.minimum), std::min(a.maximum, b.maximum)};
        return true;
    }
};
