#pragma once

// A part of the screen, in pixels.
struct P_Rectangle {
    int x = 0, y = 0, width = 0, height = 0;

    constexpr bool operator==(const P_Rectangle&) const = default;
};
