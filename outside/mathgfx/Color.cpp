#include "outside/mathgfx/Color.h"

#include <algorithm>
#include <cmath>

// Written so that NaN becomes 0.
static std::uint8_t toByte(float value) {
    return value > 0 ? std::uint8_t(std::min(value, 255.0f)) : std::uint8_t(0);
}

G_Color::G_Color(const G_FColor& color)
    : G_Color(toByte(color.r), toByte(color.g), toByte(color.b), toByte(color.a)) {}

void G_FColor::RGBtoHSV() {
    const float highest = std::max({r, g, b}), spread = highest - std::min({r, g, b});
    float hue = 0;
    if (spread > 0) {
        if (highest == r)
            hue = (g - b) / spread;
        else if (highest == g)
            hue = 2 + (b - r) / spread;
        else
            hue = 4 + (r - g) / spread;
        if (hue < 0) hue += 6;
    }
    r = hue * 60;
    g = spread > 0 ? spread / highest : 0;
    b = highest / 255;
}

void G_FColor::HSVtoRGB() {
    const double hue = r / 60.0, saturation = g, highest = b * 255.0;
    // Around the circle of six sectors each channel is off for two, rises for one, stays for two and falls.
    const auto channel = [=](int start) {
        const double at = std::fmod(hue + start, 6);
        return float(highest - highest * saturation * std::clamp(std::min(at, 4 - at), 0.0, 1.0));
    };
    r = channel(5);
    g = channel(3);
    b = channel(1);
}
