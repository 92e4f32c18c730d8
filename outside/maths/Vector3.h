#pragma once

#include "outside/maths/Scalar.h"

#include <algorithm>
#include <type_traits>

class CString;

// A point or direction in space: x to the right, y up, z forward.
//
// Vectors are rows: `v * matrix` transforms. `a ^ b` is the cross product.
template <class T> struct M_Vector3Template {
    T x = 0, y = 0, z = 0;

    constexpr M_Vector3Template() = default;
    constexpr M_Vector3Template(T x, T y, T z) : x(x), y(y), z(z) {}
    template <class U> constexpr explicit M_Vector3Template(const M_Vector3Template<U>& v)
        : x(T(v.x)), y(T(v.y)), z(T(v.z)) {}

    static constexpr M_Vector3Template zero() { return {0, 0, 0}; }
    static constexpr M_Vector3Template unitX() { return {1, 0, 0}; }
    static constexpr M_Vector3Template unitY() { return {0, 1, 0}; }
    static constexpr M_Vector3Template unitZ() { return {0, 0, 1}; }

    constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }
    constexpr const T& operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }
    constexpr bool operator==(const M_Vector3Template&) const = default;

    constexpr M_Vector3Template& operator+=(const M_Vector3Template& v) { return *this = *this + v; }
    constexpr M_Vector3Template& operator-=(const M_Vector3Template& v) { return *this = *this - v; }
    constexpr M_Vector3Template& operator*=(T s) { return *this = *this * s; }
    constexpr M_Vector3Template& operator/=(T s) { return *this = *this / s; }

    constexpr M_Vector3Template operator-() const { return {-x, -y, -z}; }
    constexpr M_Vector3Template operator+(const M_Vector3Template& v) const {
        return {x + v.x, y + v.y, z + v.z};
    }
    constexpr M_Vector3Template operator-(const M_Vector3Template& v) const {
        return {x - v.x, y - v.y, z - v.z};
    }
    constexpr M_Vector3Template operator*(T s) const { return {x * s, y * s, z * s}; }
    constexpr M_Vector3Template operator/(T s) const { return {x / s, y / s, z / s}; }
    friend constexpr M_Vector3Template operator*(T s, const M_Vector3Template& v) { return v * s; }

    constexpr T dot(const M_Vector3Template& v) const { return x * v.x + y * v.y + z * v.z; }
    constexpr M_Vector3Template operator^(const M_Vector3Template& v) const {
        return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
    }
    // Replaces this vector by its cross product with another.
    constexpr M_Vector3Template& cross(const M_Vector3Template& v) { return *this = *this ^ v; }

    constexpr T lengthSquared() const { return dot(*this); }
    T length() const { return M_sqrt(lengthSquared()); }
    // The largest absolute component.
    T maxNorm() const { return std::max({std::abs(x), std::abs(y), std::abs(z)}); }

    // Divides by the length without a test: a zero vector becomes NaN.
    M_Vector3Template& normalize() { return *this *= 1 / std::sqrt(lengthSquared()); }
    // As normalize, but a zero vector stays zero.
    M_Vector3Template& normalizeSafe() {
        const T s = std::sqrt(lengthSquared());
        return *this *= s == 0 ? 0 : 1 / s;
    }

    // This vector's part along another one; nothing lies along a zero vector.
    constexpr M_Vector3Template projectedOn(const M_Vector3Template& v) const {
        const T squared = v.lengthSquared();
        return squared == 0 ? zero() : v * (dot(v) / squared);
    }

    // "(x, y, z)", each component in the given printf format.
    CString toString(const char* format = "%f") const;
};

// v / s, but the zero vector when s is zero.
template <class T> constexpr M_Vector3Template<T> divideSafe(const M_Vector3Template<T>& v, T s) {
    return v * (s == 0 ? 0 : 1 / s);
}

template <class T>
constexpr M_Vector3Template<T> lerp(const M_Vector3Template<T>& a, const M_Vector3Template<T>& b, float t) {
    return a + (b - a) * T(t);
}

using M_Vector3 = M_Vector3Template<float>;
using M_Vector3d = M_Vector3Template<double>;

static_assert(std::is_trivially_copyable_v<M_Vector3> && sizeof(M_Vector3) == 12);
static_assert(sizeof(M_Vector3d) == 24);
