/*
 * Does arithmetic on four numbers at once and treats w like the other three, in sums, scaling and
 * the dot product alike. The assigning operators go through the binary ones, so a whole result
 * exists before it is stored. There is no length or normalize here, unlike in the three-part
 * vector it can be built from.
 */
#pragma once

#include "outside/maths/Vector3.h"

// Four numbers: a homogeneous point, a shader constant, a sphere with its radius in w.
template <class T> struct M_Vector4Template {
    T x = 0, y = 0, z = 0, w = 0;

    constexpr M_Vector4Template() = default;
    constexpr M_Vector4Template(T x, T y, T z, T w) : x(x), y(y), z(z), w(w) {}
    // With w = 1 a matrix with a translation moves the vector as a point, with w = 0 it only turns
    // and scales it as a direction.
    constexpr M_Vector4Template(const M_Vector3Template<T>& v, T w) : x(v.x), y(v.y), z(v.z), w(w) {}
    template <class U> constexpr explicit M_Vector4Template(const M_Vector4Template<U>& v)
        : x(T(v.x)), y(T(v.y)), z(T(v.z)), w(T(v.w)) {}

    // Any index other than 0, 1 and 2 gives w; the range is not checked.
    constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    constexpr const T& operator[](int i) const { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    constexpr bool operator==(const M_Vector4Template&) const = default;

    constexpr M_Vector4Template& operator+=(const M_Vector4Template& v) { return *this = *this + v; }
    constexpr M_Vector4Template& operator-=(const M_Vector4Template& v) { return *this = *this - v; }
    constexpr M_Vector4Template& operator*=(T s) { return *this = *this * s; }
    constexpr M_Vector4Template& operator/=(T s) { return *this = *this / s; }

    constexpr M_Vector4Template operator-() const { return {-x, -y, -z, -w}; }
    constexpr M_Vector4Template operator+(const M_Vector4Template& v) const {
        return {x + v.x, y + v.y, z + v.z, w + v.w};
    }
    constexpr M_Vector4Template operator-(const M_Vector4Template& v) const {
        return {x - v.x, y - v.y, z - v.z, w - v.w};
    }
    constexpr M_Vector4Template operator*(T s) const { return {x * s, y * s, z * s, w * s}; }
    constexpr M_Vector4Template operator/(T s) const { return {x / s, y / s, z / s, w / s}; }
    friend constexpr M_Vector4Template operator*(T s, const M_Vector4Template& v) { return v * s; }

    // w counts too: (1, 2, 3, 1) with (0, 1, 0, -1) gives 2 - 1 = 1.
    constexpr T dot(const M_Vector4Template& v) const { return x * v.x + y * v.y + z * v.z + w * v.w; }
};

using M_Vector4 = M_Vector4Template<float>;
using M_Vector4d = M_Vector4Template<double>;

// Four packed floats without padding, which can be copied as bytes.
static_assert(std::is_trivially_copyable_v<M_Vector4> && sizeof(M_Vector4) == 16);
static_assert(sizeof(M_Vector4d) == 32);
