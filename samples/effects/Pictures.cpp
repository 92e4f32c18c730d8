#include "samples/effects/Pictures.h"

#include "bedrock/Maths.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Places run from -1 to 1, with y upwards.
template <class ColorAt> G_Image paint(int size, ColorAt colorAt) {
    G_Image image(size, size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            image.getPixel(x, y) = G_Color(colorAt((2 * x + 1.0f) / size - 1, 1 - (2 * y + 1.0f) / size));
    return image;
}

// 0 at the edge of the picture, so that nobody sees where it ends.
float fade(float distance) {
    const float inside = std::clamp(1 - distance, 0.0f, 1.0f);
    return inside * inside * (3 - 2 * inside);
}

float smokeDensity(int puff, float x, float y) {
    const float distance = std::hypot(x, y);
    const float dents = M_sturbulence(M_Vector3(x * 1.9f, y * 1.9f, 10.5f * float(puff) + 3.2f), 8);
    return fade(distance * 0.8f - dents * 0.7f) * fade(distance) * 0.9f;
}

} // namespace

G_Image paintFlame(int frame) {
    const float angle = 2 * std::numbers::pi_v<float> * float(frame) / FlameFrames;
    // The tongues rise through the noise, which the frames cross in a circle.
    const M_Vector3 time(0.6f * std::cos(angle), 0.6f * std::sin(angle), 0.8f * std::sin(angle));
    return paint(64, [&](float x, float y) {
        const float sway = M_sturbulence(M_Vector3(x * 1.5f, y * 1.1f, 5.3f) + time, 8) * 0.7f;
        const float width = 0.85f - 0.4f * y; // narrower towards the tip
        const float form = std::hypot((x + sway * (0.5f + 0.5f * y)) / width, (y + 0.2f) * 0.75f);
        const float heat = fade(form * 0.9f + sway * 0.4f) * std::min(1.0f, 3 * fade(std::hypot(x, y)));
        return G_FColor(255 * heat, 190 * std::pow(heat, 1.7f), 110 * std::pow(heat, 4.0f));
    });
}

G_Image paintSmoke(int puff) {
    return paint(64, [&](float x, float y) {
        // Thick parts shade what lies below them.
        const float light = smokeDensity(puff, x, y) - smokeDensity(puff, x - 0.1f, y + 0.15f);
        return G_FColor(200, 200, 204) * (0.85f + 0.35f * light);
    });
}

G_Image paintSmokeAlpha(int puff) {
    return paint(64, [&](float x, float y) { return G_FColor(255, 255, 255) * smokeDensity(puff, x, y); });
}

G_Image paintSpark() {
    return paint(16, [](float x, float y) {
        const float glow = fade(std::hypot(x, y));
        return G_FColor(255, 255, 255) * (glow * glow);
    });
}
