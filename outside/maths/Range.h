#pragma once

// What lies between two values, both ends included: one side of a bounding box.
template <class T> struct M_Range {
    T minimum = 0, maximum = 0;

    // Ranges that only touch at an end do not overlap.
    constexpr bool overlaps(const M_Range& other) const {
        return other.maximum > minimum && maximum > other.minimum;
    }
    constexpr bool operator==(const M_Range&) const = default;
};
