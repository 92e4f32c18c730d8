#pragma once

#include "outside/mathgfx/Color.h"

// Colours with channels of 0 to 1, as buffers take them, and the bytes in which they keep them.
inline G_Color P_toBytes(const G_FColor& color) {
    return G_Color(color * 255 + G_FColor(0.5f, 0.5f, 0.5f, 0.5f));
}
inline G_FColor P_fromBytes(const G_Color& color) {
    return {color.r / 255.0f, color.g / 255.0f, color.b / 255.0f, color.a / 255.0f};
}
inline std::uint8_t P_toByte(float channel) { return P_toBytes({0, 0, 0, channel}).a; }
// The colour without its alpha, which stays as it was and reads as 1.
inline G_Color P_withRGB(const G_Color& old, const G_FColor& color) {
    const G_Color bytes = P_toBytes(color);
    return {bytes.r, bytes.g, bytes.b, old.a};
}
inline G_FColor P_getRGB(const G_Color& color) { return P_fromBytes({color.r, color.g, color.b}); }
