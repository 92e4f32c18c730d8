#pragma once

#include "platform/max/Math.h"

#include <algorithm>
#include <cmath>
#include <vector>

// A scene counts light. Pictures, the engine and the colour fields of modelling programs count how bright
// people see it: a fifth of the light looks half as bright. Both go from 0 to 1.
inline double brightnessOf(double light) {
    light = std::clamp(light, 0.0, 1.0);
    return light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
}
inline double lightOf(double brightness) {
    return brightness <= 0.04045 ? brightness / 12.92 : std::pow((brightness + 0.055) / 1.055, 2.4);
}

inline max::Color colorOf(const std::vector<double>& light) {
    return {float(brightnessOf(light[0])), float(brightnessOf(light[1])), float(brightnessOf(light[2]))};
}
