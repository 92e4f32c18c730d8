#pragma once

#include "outside/maths/Matrix3.h"

template <class T> struct M_Plane3Template;

// A placement in space: three rotation rows and a translation row. `point * m` transforms a point,
// `direction * m.rotation` a direction.
template <class T> struct M_Matrix4x3Template {
    M_Matrix3Template<T> rotation;
    M_Vector3Template<T> translation;

    constexpr M_Matrix4x3Template() = default;
    constexpr M_Matrix4x3Template(const M_Matrix3Template<T>& rotation,
                                  const M_Vector3Template<T>& translation)
        : rotation(rotation), translation(translation) {}
    template <class U> constexpr explicit M_Matrix4x3Template(const M_Matrix4x3Template<U>& m)
        : rotation(m.rotation), translation(m.translation) {}

    static constexpr M_Matrix4x3Template identity() { return {}; }

    // Rows 0 to 2 are the rotation, row 3 the translation.
    constexpr M_Vector3Template<T>& operator[](int row) { return row == 3 ? translation : rotation[row]; }
    constexpr const M_Vector3Template<T>& operator[](int row) const {
        return row == 3 ? translation : rotation[row];
    }
    constexpr bool operator==(const M_Matrix4x3Template&) const = default;

    // this := this * other: first what this matrix does, then what the other does.
    constexpr M_Matrix4x3Template& operator*=(const M_Matrix4x3Template& m) { return *this = *this * m; }
    constexpr M_Matrix4x3Template operator*(const M_Matrix4x3Template& m) const {
        return {rotation * m.rotation, translation * m};
    }

    constexpr M_Matrix4x3Template operator+(const M_Matrix4x3Template& m) const {
        return {rotation + m.rotation, translation + m.translation};
    }
    constexpr M_Matrix4x3Template operator-(const M_Matrix4x3Template& m) const {
        return {rotation - m.rotation, translation - m.translation};
    }
    constexpr M_Matrix4x3Template operator*(T s) const { return {rotation * s, translation * s}; }

    // Divides by the determinant without a test, as the 3x3 matrix does.
    constexpr M_Matrix4x3Template& invert() {
        rotation.invert();
        translation = -(translation * rotation);
        return *this;
    }

    // Becomes the rotation about an axis through the origin.
    M_Matrix4x3Template& makeRotation(const M_Vector3Template<T>& axis, float angle) {
        rotation.makeRotation(axis, angle);
        translation = {};
        return *this;
    }

    // Becomes the reflection about a plane, whose normal must have unit length. Defined in Plane3.h.
    M_Matrix4x3Template& makeMirror(const M_Plane3Template<T>& plane);
};

template <class T>
constexpr M_Vector3Template<T> operator*(const M_Vector3Template<T>& v, const M_Matrix4x3Template<T>& m) {
    return v * m.rotation + m.translation;
}

template <class T>
constexpr M_Vector3Template<T>& operator*=(M_Vector3Template<T>& v, const M_Matrix4x3Template<T>& m) {
    return v = v * m;
}

using M_Matrix4x3 = M_Matrix4x3Template<float>;
using M_Matrix4x3d = M_Matrix4x3Template<double>;

static_assert(std::is_trivially_copyable_v<M_Matrix4x3> && sizeof(M_Matrix4x3) == 48);
static_assert(sizeof(M_Matrix4x3d) == 96);
