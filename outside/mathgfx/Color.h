#pragma once

#include <cstdint>

struct G_FColor;

// An 8-bit colour as textures store it: blue, green, red, alpha.
struct G_Color {
    std::uint8_t b = 0, g = 0, r = 0, a = 0;

    constexpr G_Color() = default;
    constexpr G_Color(std::uint8_t r, std::uint8_t g, std::uint8_t b, std::uint8_t a = 255)
        : b(b), g(g), r(r), a(a) {}
    // Each channel is held within 0 to 255 and cut to a whole number.
    explicit G_Color(const G_FColor& color);

    constexpr bool operator==(const G_Color&) const = default;
};
static_assert(sizeof(G_Color) == 4);

// A colour of four floats, as a rule on the scale 0 to 255.
struct G_FColor {
    float r = 0, g = 0, b = 0, a = 0;

    constexpr G_FColor() = default;
    constexpr G_FColor(float r, float g, float b, float a = 255) : r(r), g(g), b(b), a(a) {}
    constexpr G_FColor(const G_Color& color) : r(color.r), g(color.g), b(color.b), a(color.a) {}

    constexpr bool operator==(const G_FColor&) const = default;
    constexpr G_FColor operator+(const G_FColor& c) const { return {r + c.r, g + c.g, b + c.b, a + c.a}; }
    constexpr G_FColor operator-(const G_FColor& c) const { return {r - c.r, g - c.g, b - c.b, a - c.a}; }
    constexpr G_FColor operator*(float s) const { return {r * s, g * s, b * s, a * s}; }
    constexpr G_FColor& operator+=(const G_FColor& c) { return *this = *this + c; }
    constexpr G_FColor& operator*=(float s) { return *this = *this * s; }

    // In place, alpha untouched: red, green and blue on the scale 0 to 255 become the hue in degrees (0 up to
    // 360), the saturation (0 to 1) and the value (0 to 1, above it for colours brighter than 255), and back.
    void RGBtoHSV();
    void HSVtoRGB();
};
static_assert(sizeof(G_FColor) == 16);
