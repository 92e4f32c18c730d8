#pragma once

#include "outside/maths/Matrix4x3.h"
#include "outside/maths/Quaternion.h"

#include <cstdint>

// The modelling program's numbers: x to the right, y into the picture, z up. `point * matrix` transforms.
namespace max {

using Point3 = M_Vector3;
using Quat = M_Quaternion;
// Double precision: a bone's place follows from two long products, and what stands still must not tremble.
using Matrix3 = M_Matrix4x3d;

struct Color {
    float r = 0, g = 0, b = 0;

    constexpr Color() = default;
    constexpr Color(float r, float g, float b) : r(r), g(g), b(b) {}
    explicit constexpr Color(std::uint32_t rgb) // 0x00BBGGRR
        : r(float(rgb & 0xFF) / 255), g(float(rgb >> 8 & 0xFF) / 255), b(float(rgb >> 16 & 0xFF) / 255) {}

    constexpr bool operator==(const Color&) const = default;
    constexpr Color operator+(const Color& c) const { return {r + c.r, g + c.g, b + c.b}; }
    constexpr Color operator*(const Color& c) const { return {r * c.r, g * c.g, b * c.b}; }
    constexpr Color operator*(float s) const { return {r * s, g * s, b * s}; }
    constexpr Color& operator+=(const Color& c) { return *this = *this + c; }
};

struct AColor : Color {
    float a = 1;

    constexpr AColor() = default;
    constexpr AColor(float r, float g, float b, float a = 1) : Color(r, g, b), a(a) {}
    constexpr AColor(const Color& color, float a = 1) : Color(color), a(a) {}

    constexpr bool operator==(const AColor&) const = default;
};

// All from 0 to 255. Whiteness is the share of white in the colour, blackness what it lacks of full light.
void HWBttoHSV(int hue, int whiteness, int blackness, int* h, int* s, int* v);
std::uint32_t HSVtoRGB(int h, int s, int v); // 0x00BBGGRR

// A scaling along the axes of a rotation of its own.
struct ScaleValue {
    Point3 s{1, 1, 1};
    Quat q;
};

inline Matrix3 Inverse(Matrix3 m) { return m.invert(); }
Matrix3 RotateXMatrix(double angle);
// Each does its part before what the matrix did until then.
void PreTranslate(Matrix3& m, const Point3& translation);
void PreRotateMatrix(Matrix3& m, const Quat& rotation);
void ApplyScaling(Matrix3& m, const ScaleValue& scaling);

inline float DotProd(const Point3& a, const Point3& b) { return a.dot(b); }
// A zero vector stays zero.
inline Point3 FNormalize(Point3 v) { return v.normalizeSafe(); }

} // namespace max
