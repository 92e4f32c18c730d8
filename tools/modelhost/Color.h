#pragma once

#include "platform/max/Math.h"

#include <algorithm>
#include <cmath>
#include <vector>

// A scene counts light; pictures, the engine and the colour fields of modelling programs count what people see
// of it, from 0 to 1.
inline double seen(double light) {
    light = std::clamp(light, 0.0, 1.0);
    return light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
}
inline double lightOf(double seen) {
    return seen <= 0.04045 ? seen / 12.92 : std::pow((seen + 0.055) / 1.055, 2.4);
}

inline max::Color seenColor(const std::vector<double>& light) {
    return {float(seen(light[0])), float(seen(light[1])), float(seen(light[2]))};
}
