/*
 * Adds, scales and measures pairs of numbers, at compile time wherever no square root is needed.
 * The arithmetic sits in the binary operators: the assigning ones call them and store the finished
 * result, and the lengths are built on dot. Aliases name the float and double forms, and the
 * checks at the end pin their size.
 */
#pragma once

#include "outside/maths/Scalar.h"

#include <type_traits>

// A point or direction in a plane. Texture coordinates keep u in x and v in y.
template <class T> struct M_Vector2Template {
    T x = 0, y = 0;

    constexpr M_Vector2Template() = default;
    constexpr M_Vector2Template(T x, T y) : x(x), y(y) {}
    // Explicit, so that a double vector does not lose digits by turning into a float one unless
    // the caller writes the conversion.
    template <class U> constexpr explicit M_Vector2Template(const M_Vector2Template<U>& v)
        : x(T(v.x)), y(T(v.y)) {}

    // An index other than 0 gives y; the range is not checked.
    constexpr T& operator[](int i) { return i == 0 ? x : y; }
    constexpr const T& operator[](int i) const { return i == 0 ? x : y; }
    constexpr bool operator==(const M_Vector2Template&) const = default;

    constexpr M_Vector2Template& operator+=(const M_Vector2Template& v) { return *this = *this + v; }
    constexpr M_Vector2Template& operator-=(const M_Vector2Template& v) { return *this = *this - v; }
    constexpr M_Vector2Template& operator*=(T s) { return *this = *this * s; }
    constexpr M_Vector2Template& operator/=(T s) { return *this = *this / s; }

    constexpr M_Vector2Template operator-() const { return {-x, -y}; }
    constexpr M_Vector2Template operator+(const M_Vector2Template& v) const { return {x + v.x, y + v.y}; }
    constexpr M_Vector2Template operator-(const M_Vector2Template& v) const { return {x - v.x, y - v.y}; }
    constexpr M_Vector2Template operator*(T s) const { return {x * s, y * s}; }
    constexpr M_Vector2Template operator/(T s) const { return {x / s, y / s}; }
    friend constexpr M_Vector2Template operator*(T s, const M_Vector2Template& v) { return v * s; }

    constexpr T dot(const M_Vector2Template& v) const { return x * v.x + y * v.y; }
    constexpr T lengthSquared() const { return dot(*this); }
    T length() const { return M_sqrt(lengthSquared()); }

    // Divides by the length without a test: a zero vector becomes NaN.
    M_Vector2Template& normalize() { return *this *= 1 / std::sqrt(lengthSquared()); }
    // As normalize, but a zero vector stays zero.
    M_Vector2Template& normalizeSafe() {
        const T s = std::sqrt(lengthSquared());
        // (3, 4) has the length 5, gets the factor 0.2 and becomes (0.6, 0.8); the length 0 gets
        // the factor 0 instead of a division.
        return *this *= s == 0 ? 0 : 1 / s;
    }
};

template <class T>
constexpr M_Vector2Template<T> lerp(const M_Vector2Template<T>& a, const M_Vector2Template<T>& b, float t) {
    // t is not clamped: between 2 and 6, 0.25 gives 3 and 1.5 gives 8, beyond the end.
    return a + (b - a) * T(t);
}

using M_Vector2 = M_Vector2Template<float>;
using M_Vector2d = M_Vector2Template<double>;

// Holds the layout to two packed floats that can be copied as bytes; another member or a virtual
// method would stop the build here.
static_assert(std::is_trivially_copyable_v<M_Vector2> && sizeof(M_Vector2) == 8);
static_assert(sizeof(M_Vector2d) == 16);
