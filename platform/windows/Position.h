#pragma once

#include <algorithm>
#include <memory>

// Where a walk through a list stands: it names the element that comes next, so that the one in hand may leave
// the list. Null at the end.
using POSITION = const void*;

template <class List> POSITION firstPosition(const List& list) {
    return list.empty() ? nullptr : std::to_address(list.front());
}

// The element at the position, which moves on; null when it has left the list.
template <class List> auto* nextAt(const List& list, POSITION& position) {
    const auto isNext = [&](const auto& element) { return std::to_address(element) == position; };
    const auto found = std::ranges::find_if(list, isNext);
    position = found == list.end() || found + 1 == list.end() ? nullptr : std::to_address(*(found + 1));
    return found == list.end() ? nullptr : std::to_address(*found);
}
